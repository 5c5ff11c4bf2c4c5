/*
 * Turns the chapters of a prepared book into XHTML pages, style classes and picture files,
 * gathered in one TWrittenChapters. Run first surveys the whole document for base formats and for
 * lists that need their own labels, then writes one page for a chapter and the merged ones behind
 * it. The base walk calls the overrides here for paragraphs, text, pictures and links, and their
 * markup collects in out_ until the page is closed. Anchors of paragraphs that aren't shown wait
 * in pending_ for the next place that can carry them.
 */
#include "formats/interchange/epub/ChapterWriter.h"

#include <algorithm>

#include "document/model/BorderThickness.h"
#include "document/model/Pictures.h"
#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/Names.h"
#include "formats/interchange/html/Walk.h"
#include "formats/pictures/PictureExport.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

namespace epub {
namespace {

constexpr std::pair<int32_t, const char*> NumberTypes[] = {
    {nsArabic, "decimal"},           {nsUpperRoman, "upper-roman"},   {nsLowerRoman, "lower-roman"},
    {nsUpperLetters, "upper-alpha"}, {nsLowerLetters, "lower-alpha"}, {nsLeadingZero, "decimal-leading-zero"}};
constexpr const char* BulletTypes[] = {"disc", "circle", "square"};

// FileNumber is the index that TBook gave the field. An XML id can't begin with a digit, hence the
// letter.
std::string AnchorId(const TField& anchor) { return "a" + std::to_string(anchor.FileNumber); }

class TChapterWriter : html::TWalk {
 public:
  TChapterWriter(const TBook& book, const std::vector<TChapter>& chapters)
      : TWalk(*book.Doc, Unset), book_(book), chapters_(chapters) {
    lineBreak_ = "<br/>";
    noBreakSpace_ = "\u00A0";
    languageName_ = "xml:lang";
    pageLanguage_ = book.LanguageCode();
  }

  // Works once, as it moves the result out. If the second of three chapters is merged, the first
  // page runs to the end of the second chapter and the third gets its own.
  TWrittenChapters Run() {
    Survey();
    for (auto first = chapters_.begin(); first != chapters_.end();) {
      const auto end = std::find_if_not(first + 1, chapters_.end(), [](const TChapter& next) { return next.Merged; });
      WriteEbookChapter(*first, end[-1].Last);
      first = end;
    }
    written_.Styles.Outdent = outdent_;
    return std::move(written_);
  }

 private:
  int LevelOf(int par) const { return std::min(html::HeadingLevel(doc_, par), LevelCount - 1); }

  void Survey() {
    std::array<TFrequencyMemList<TCharFormat>, LevelCount> formats;
    for (int par = 0; par <= doc_.GetStoryEnd(stEndnotes); par++) {
      for (const TFormatRun& run : RunsOf(par)) {
        // Weighted by length: as the base of its level, a format over 900 positions beats ten
        // others over 50 each.
        formats[static_cast<size_t>(LevelOf(par))].Add(NormalizeEbookCharFormat(run.Format), run.Item.Length());
      }
      const TPar& text = *doc_.Pars[par];
      // A later item behind a paragraph that isn't of its list; a reader that numbers by itself
      // would begin again at 1 there.
      const bool apart = text.ListNumber > 1 && (par == 0 || doc_.Pars[par - 1]->GetList() != text.GetList());
      // Affects numbers alone: ListTypeOf answers for bullets before it looks at this set. One
      // such item bars the whole list.
      if (text.NumberPar && (text.CountedLevel > 0 || text.Format[ppFirstIndent] >= 0 || apart))
        irregular_.insert(text.GetList());
      if (text.NumberPar && floats_.MayStandBeside(par)) besideFloats_.insert(text.GetList());
    }
    for (int level = 0; level < LevelCount; level++) {
      if (const TCharFormat* base = formats[static_cast<size_t>(level)].MostFrequent())
        written_.Styles.SetBase(level, *base);
    }
    for (const TChapter& chapter : chapters_) {
      if (chapter.Merged) merged_[chapter.First] = chapter.Anchor();
    }
  }

  void WriteEbookChapter(const TChapter& chapter, int last) {
    chapter_ = &chapter;
    isCover_ = chapter.Picture && book_.Cover && doc_.GetShapeAt({chapter.Last, 0}) == book_.Cover;
    if (isCover_) written_.CoverPage = chapter.File;
    WritePars(chapter.First, last);
    // Anchors still waiting belong to this file, and links name it, so they can't go over to the
    // next. An empty body gets a paragraph too, as XHTML 1.1 wants a block in it.
    if (!pending_.empty() || out_.empty()) {
      Write("<p>");
      WritePending();
      Write("</p>\r\n");
    }
    const std::string head =
        "<?xml version=\"1.0\" encoding=\"utf-8\"?>\r\n"
        "<!DOCTYPE html PUBLIC \"-//W3C//DTD XHTML 1.1//EN\" \"http://www.w3.org/TR/xhtml11/DTD/xhtml11.dtd\">\r\n"
        "<html xmlns=\"http://www.w3.org/1999/xhtml\" xml:lang=\"" +
        book_.LanguageCode() +
        "\">\r\n<head>\r\n"
        "<meta http-equiv=\"Content-Type\" content=\"application/xhtml+xml; charset=utf-8\"/>\r\n"
        "<meta name=\"Generator\" content=\"" +
        GetProgramAndVersion() +
        "\"/>\r\n"
        "<link rel=\"stylesheet\" type=\"text/css\" href=\"" +
        (isCover_ ? "cover.css" : "style.css") +
        "\"/>\r\n"
        "<title>" +
        html::EscapeAttribute(chapter.PageTitle) + "</title>\r\n</head>\r\n<body>\r\n";
    written_.Pages.push_back({chapter.File, head + std::exchange(out_, {}) + "</body>\r\n</html>"});
  }

  // --- Paragraphs

  void PassOver(int par) override {
    // The text is dropped but not its anchors, so that links to them still arrive, at the next
    // paragraph shown.
    for (const auto& [kind, handle] : doc_.Pars[par]->Content.FieldTags()) {
      const TField& field = *TField::FromHandle(handle);
      if (kind == tkFieldBegin && IsAnchor(field)) pending_.push_back(AnchorId(field));
    }
  }

  void WritePending() {
    for (const std::string& id : std::exchange(pending_, {})) WriteAnchor(id);
  }

  void WritePar(int par) override {
    if (merged_.contains(par)) pending_.push_back(merged_[par]);
    if (book_.IsSilent(par)) return PassOver(par);
    const TPar& text = *doc_.Pars[par];
    TParFormat format = html::ResolvedParFormat(doc_, par);
    if (chapter_->Picture) OverrideParProps(format, {{ppSpaceBefore, 0}, {ppSpaceAfter, 0}});
    const TShape* shape = text.GetChar(0) == scShape ? doc_.GetShapeAt({par, 0}) : nullptr;
    if (shape && shape->IsHorizontalRule()) return WriteRule(par, *shape, format);

    level_ = LevelOf(par);
    const bool relative = format[ppLineSpacingMultiple] == 0 && format[ppLineSpacing] > 0;
    lineSpacing_ = relative ? format[ppLineSpacing] : Unset;
    // Opens and closes list elements and reads level_, so it must run after the level is set and
    // before the paragraph's own tag is written. Without a type the paragraph keeps its label as
    // text.
    const char* type = EnterList(text);
    const std::string tag = type ? "li" : TagOf(level_);
    TStyleSheet& styles = written_.Styles;
    const std::string clear = KeepClearOfFloats(par, format);
    const std::string look = type       ? styles.ItemClass(format, type, clear)
                             : isCover_ ? "p0"
                                        : styles.ParClass(level_, format, clear);
    const int32_t language = LanguageOf(RunsOf(par));
    Write("<" + tag + " class=\"" + look + "\"" + SayLanguage(language, pageLanguage_) + ">");
    parLanguage_ = TagOfLanguage(language);
    WritePending();
    WriteRuns(par, !type);
    // Readers collapse a paragraph without text; the no-break space keeps its height.
    if (!text.NumberPar && text.OnlyBreaksBefore(text.Length() - 1)) Put(RunsOf(par).back().Format, "&nbsp;");
    Write("</" + tag + ">\r\n");
  }

  void WriteRule(int par, const TShape& rule, const TParFormat& format) {
    EndLists();
    PassOver(par);
    // An hr can hold no anchors, and inline ones may not stand directly in the body, so they
    // become empty blocks in front of it.
    for (const std::string& id : std::exchange(pending_, {})) Write("<div id=\"" + id + "\"></div>");
    const std::string spaces =
        ";margin-top:" + Length(format[ppSpaceBefore]) + ";margin-bottom:" + Length(format[ppSpaceAfter]);
    Write("<hr class=\"" + written_.Styles.Class("hr", RuleCss(rule) + spaces) + "\"/>\r\n");
  }

  // --- Lists. Those that a reader can number as the document does are left to it; all others keep their labels.

  const char* ListTypeOf(const TPar& par) const {
    if (GeneralOptions.FlagsDOff & goEbookManualLists || level_ != 0 || !par.NumberPar) return nullptr;
    const int32_t alignment = par.Format[ppAlignment];
    if (alignment == paCenter || alignment == paRight) return nullptr;  // a reader would leave the number at the left
    if (besideFloats_.contains(par.GetList())) return nullptr;          // and put it on a picture there
    const TListLevel& level = par.GetList()->Level(par.CountedLevel);
    if (IsBulletStyle(level.NumberStyle)) {
      // A single character from a symbol font, or a picture, can give way to the reader's own
      // bullet; a dash from a text font stays a label. The kind changes with the level, and level
      // 3 begins again with a disc.
      const bool symbol = level.NumberText.size() == 1 && FontManager->FontOf(level.CharFormat)->Symbol;
      return symbol || level.PictureBullet ? BulletTypes[par.CountedLevel % 3] : nullptr;
    }
    // The text has to be the level's own number, placeholder 0, and a full stop, as in "1.", which
    // is what an ol shows by itself.
    const bool plain = level.Start == 1 && level.NumberText == std::u16string{0, u'.'} && level.Follow == followTab;
    // An ol counts on only while it is open. Item 3 behind a plain paragraph finds the list closed
    // and keeps its label.
    const bool goesOn = par.ListNumber == 1 || (numbered_ == par.GetList() && !lists_.empty());
    const auto type = std::ranges::find(NumberTypes, level.NumberStyle, &std::pair<int32_t, const char*>::first);
    return plain && goesOn && !irregular_.contains(par.GetList()) && type != std::end(NumberTypes) ? type->second
                                                                                                   : nullptr;
  }

  // Brings the open lists to the depth of the paragraph. They stay open if the same numbered list
  // goes on or if bullets follow bullets; another list, or a number that begins again at 1, closes
  // them all, so that a new ol starts. A paragraph without a type has depth 0 and ends them too.
  const char* EnterList(const TPar& par) {
    const char* type = ListTypeOf(par);
    const TAutoList* numbered = type && par.GetList()->IsNumberedLevel(par.CountedLevel) ? par.GetList() : nullptr;
    const size_t depth = type ? par.CountedLevel + 1u : 0;
    LeaveLists(numbered == numbered_ && !(numbered && par.ListNumber == 1) ? depth : 0);
    numbered_ = numbered;
    while (lists_.size() < depth) {
      // A list may hold only items, so a nested one needs an item around it: from level 0 to level
      // 2 two such pairs are opened. LeaveLists closes that item together with its list.
      if (!lists_.empty()) Write("<li class=\"linone\">");
      Write(std::string("<") + lists_.emplace_back(numbered ? "ol" : "ul") + ">\r\n");
    }
    return type;
  }

  void LeaveLists(size_t depth) {
    for (; lists_.size() > depth; lists_.pop_back()) {
      Write(std::string("</") + lists_.back() + (lists_.size() > 1 ? "></li>\r\n" : ">\r\n"));
    }
  }
  void EndLists() override { LeaveLists(0); }

  // --- Text

  TTags TagsOf(const TCharFormat& whole) override {
    TCharFormat format = NormalizeEbookCharFormat(whole);
    if (dropCap_) format[cpOffset] = 0;
    const std::string look = isCover_ ? "" : written_.Styles.RunClass(level_, format, dropCap_ ? Unset : lineSpacing_);
    const std::string said =
        (look.empty() ? "" : " class=\"" + look + "\"") + SayLanguage(whole[cpLanguage], parLanguage_);
    return said.empty() ? TTags() : TTags{"<span" + said + ">", "</span>"};
  }

  // Few readers can make capitals.
  void WriteText(const TCharFormat& format, std::u16string_view text) override {
    // Capitals can depend on the language, as that of the Turkish i does.
    const TSortLocaleScope language(static_cast<LCID>(format[cpLanguage]));
    if (format[cpAllCaps] == 1) return TWalk::WriteText(format, UpperCaseW(text));
    if (format[cpSmallCaps] != 1) return TWalk::WriteText(format, text);
    TCharFormat smaller = format;
    smaller[cpSize] = format[cpSize] * 80 / 100;
    while (!text.empty()) {
      const bool lower = IsLowerCaseCharW(text[0]);
      // The end of the stretch of equal case. It holds at least the first character, so the loop
      // gets on. "Abc" in size 20 becomes "A" in 20 and "BC" in 16.
      const auto end = std::ranges::find_if(text, [&](char16_t c) { return IsLowerCaseCharW(c) != lower; });
      TWalk::WriteText(lower ? smaller : format, UpperCaseW({text.begin(), end}));
      text = {end, text.end()};
    }
  }

  std::string SpecialText(int par, int32_t offset, const TFormatRun& run) override {
    constexpr const char *Indent = "\u00A0\u00A0\u00A0\u00A0",  // readers drop blanks there
        *Gap = "\u00A0\u00A0\u00A0 ";                           // columns stay apart, and lines can break
    const uint32_t code = run.Item.Value;
    if (code == scTab) return offset < 0 ? " " : lineStart_ ? Indent : Gap;
    // Something besides the paragraph end has to follow: with a length of 10, a break at 7 parts
    // words, while one at 8 has just the end behind it and vanishes.
    const bool partsWords = code == scColumnBreak && !lineStart_ && offset + 2 < doc_.GetParLength(par);
    return code == scLineBreak || partsWords ? lineBreak_ : "";
  }

  // --- Pictures

  // Answers its name. Equal ones share a file.
  std::string AddPicture(std::string bytes, std::u16string_view extension) {
    std::vector<TFile>& files = written_.Pictures;
    const auto known = std::ranges::find(files, bytes, &TFile::Bytes);
    if (known != files.end()) return known->Name;
    return files.emplace_back(TFile{"img" + std::to_string(++pictureCount_) + WideToUtf8(extension), std::move(bytes)})
        .Name;
  }

  std::string ShapeElement(int par, TShape& shape, SIZE pixels, const std::string& css) override {
    html::TPictureData picture = shape.IsHorizontalRule() ? html::TPictureData() : html::WebPictureOf(shape);
    const SIZE own = shape.Graphic->GetPixelSize();
    if (picture.Bytes.empty() || own.cx == 0) return {};
    // The cover is stored as JPEG under a fixed name, past the search for equal files. If TBook
    // made a copy for the front, the picture in the text is another shape and goes through
    // AddPicture.
    if (&shape == book_.Cover) written_.Pictures.push_back({"cover.jpg", PictureFileBytes(shape, pfJpeg)});
    const std::string name =
        &shape == book_.Cover ? "cover.jpg" : AddPicture(std::move(picture.Bytes), picture.Extension);
    std::string element = "<img src=\"images/" + name + "\"";
    if (shape.IsInline() && shape.Props.UniformScale && (chapter_->Picture || doc_.IsInTable(par))) {
      // On a page of its own a picture of 600 by 800 fills the height and one of 800 by 600 the
      // width; in a table it is the width for both.
      const bool upright = chapter_->Picture && pixels.cx < pixels.cy;
      element += upright ? " style=\"height:100%;max-width:100%\"" : " style=\"width:100%;max-height:100%\"";
    } else {
      // The style sheet keeps the proportions of the file: a stretched picture has to say its height.
      const bool stretched = std::abs(pixels.cy - MulDiv(pixels.cx, own.cy, own.cx)) > 1;
      const std::string style = (stretched ? "height:" + std::to_string(pixels.cy) + "px;" : "") + css;
      if (!style.empty()) element += " style=\"" + style + "\"";
      if (pixels.cx != own.cx) element += " width=\"" + std::to_string(pixels.cx) + "\"";
      if (pixels.cy != own.cy) element += " height=\"" + std::to_string(pixels.cy) + "\"";
    }
    const std::u16string text = shape.Props.GetAlternativeText();
    return element + " alt=\"" + (text.empty() ? name : html::EscapeAttribute(text)) + "\"/>";
  }

  std::string SymbolElement(std::string png) override {
    const std::string name = AddPicture(std::move(png), u".png");
    return "<img src=\"images/" + name + "\" alt=\"" + name + "\"/>";
  }

  // --- Links

  std::string IdOf(const TField& anchor) override { return AnchorId(anchor); }

  std::string AddressOf(const TField& anchor) override {
    const std::string address = AddressInBook(book_, chapters_, anchor);
    // Within the same file just the fragment is left, as in "#a12"; the # in the test keeps a
    // longer file name from matching.
    return address.starts_with(chapter_->File + "#") ? address.substr(chapter_->File.size()) : address;
  }

  std::string AddressOf(const THyperlink& link) override {
    if (link.Target.empty()) {
      const TField* bookmark = doc_.FindBookmark(link.Anchor);
      return bookmark ? AddressOf(*bookmark) : "";
    }
    constexpr std::string_view Allowed[] = {"http", "mailto:", "tel:"};  // checkers of books complain about others
    const std::string address = html::WebAddress(link.Target);
    const auto begins = [&](std::string_view start) { return address.starts_with(start); };
    if (std::ranges::none_of(Allowed, begins)) return {};
    return address.find('#') != address.npos ? address : address + html::ForeignFragment(link.Anchor);
  }

  std::string NoteNumber(const TField& reference) override {
    // The marks in the references are used unless the option asks for one count through the book
    // or a reference has none.
    const bool continuous = LoadSaveOptions.Flags & lfEbookContinuousNotes || reference.MarkText.empty();
    const std::string number = continuous ? ContinuousNumber(reference) : html::HtmlEscapeText(reference.MarkText);
    return LoadSaveOptions.Flags & lfEbookNoteBraces ? "{" + number + "}" : number;
  }

  // --- Borders and tables

  std::string Length(int32_t twips) override { return TwipsToEm(twips); }
  std::string LengthInText(int32_t twips) override { return TwipsToEm(twips, written_.Styles.SizeOf(level_)); }

  std::string BorderToCss(std::string_view name, const TBorder& border) override {
    if (!border.IsVisible()) return std::string(name) + ":none;";
    // Without a color CSS takes that of the text.
    const std::string color = border.Color < 0 ? "" : " " + html::HtmlColorName(border.Color);
    return std::string(name) + ":" + Length(BorderThickness(border)) + " " + BorderStyleName(border.Style) + color +
           ";";
  }

  std::string CellLook(std::string css) override {
    return " class=\"" + written_.Styles.Class("td", std::move(css)) + "\"";
  }

  const TBook& book_;
  const std::vector<TChapter>& chapters_;
  TWrittenChapters written_;
  std::map<int, std::string> merged_;     // the anchors of chapters within a file, by paragraph
  std::set<const TAutoList*> irregular_;  // with levels, without a hanging number, or with text between the items
  std::set<const TAutoList*> besideFloats_;
  int pictureCount_ = 0;

  const TChapter* chapter_ = nullptr;
  bool isCover_ = false;
  std::vector<std::string> pending_;  // anchors that wait for a paragraph that is shown
  std::vector<const char*> lists_;    // the elements that are open
  // The numbered list whose ol is open; null for bullets and outside lists.
  const TAutoList* numbered_ = nullptr;
  int level_ = 0;
  int32_t lineSpacing_ = Unset;
};

}  // namespace

std::string AddressInBook(const TBook& book, const std::vector<TChapter>& chapters, const TField& anchor) {
  // The chapters must be in order: with the last paragraphs 4, 9 and 20, paragraph 5 falls into
  // the second. A merged chapter answers with its own File, which has to name the page that it
  // shares.
  const auto chapter =
      std::ranges::lower_bound(chapters, book.Doc->GetFieldRange(anchor).Start.Par, {}, &TChapter::Last);
  return chapter == chapters.end() ? "" : chapter->File + "#" + AnchorId(anchor);
}

TWrittenChapters WriteEbookChapters(const TBook& book, const std::vector<TChapter>& chapters) {
  return TChapterWriter(book, chapters).Run();
}

}  // namespace epub
