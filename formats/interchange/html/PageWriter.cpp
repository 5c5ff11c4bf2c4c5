/*
 * Writes a document, or a piece of it for the clipboard, as one HTML page, and saves a document as
 * a web page with its pictures. The writer first finds the commonest paragraph and character
 * formats and puts them in a style rule; later each paragraph and run states only where it
 * differs, so these defaults must be ready before the body starts. The base class walks through
 * the text and asks the overrides here for tags, tabs, pictures, links and tables. They share the
 * defaults, the languages and the measures of the current line and table. The clipboard gets no
 * rule, so there the formats are spelt out more fully.
 */
#include "formats/interchange/html/PageWriter.h"
#include "editing/text/Languages.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "document/layout/Line.h"
#include "document/model/BorderThickness.h"
#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/Names.h"
#include "formats/interchange/html/RightTabs.h"
#include "formats/interchange/html/Walk.h"
#include "foundation/files/Files.h"
#include "foundation/files/LinkedFile.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"

namespace html {
namespace {

// A twip is a twentieth of a point: 250 give "12.5pt". Zero needs no unit in CSS.
std::string TwipsToCssPoints(int32_t twips) { return twips == 0 ? "0" : DecimalNumber(twips * 0.05, 2) + "pt"; }

std::string ParFormatToCss(const TParFormat& format) {
  constexpr const char* Alignments[] = {"left", "center", "right", "justify"};
  std::string css;
  // An Unset property writes nothing, so a format reduced to its differences yields just these.
  const auto add = [&](TParProp prop, std::string_view name, const auto& value) {
    if (format[prop] != Unset) AddCssDecl(css, name, value(format[prop]));
  };
  add(ppFirstIndent, "text-indent", TwipsToCssPoints);
  add(ppLeftIndent, "margin-left", TwipsToCssPoints);
  // A negative spacing is a fixed height: -240 gives "12pt". A positive one is a share of
  // WholeSize and becomes a factor without a unit, which the browser applies to the font size of
  // each element.
  add(ppLineSpacing, "line-height", [&](int32_t spacing) {
    return format[ppLineSpacingMultiple] == 1 ? "normal"
           : spacing < 0                      ? TwipsToCssPoints(-spacing)
                                              : DecimalNumber(spacing / double{WholeSize}, 3);
  });
  add(ppRightIndent, "margin-right", TwipsToCssPoints);
  add(ppAlignment, "text-align", [&](int32_t alignment) { return Alignments[alignment & 3]; });
  add(ppPageBreakBefore, "page-break-before", [](int32_t on) { return on ? "always" : "auto"; });
  add(ppSpaceBefore, "margin-top", TwipsToCssPoints);
  add(ppSpaceAfter, "margin-bottom", TwipsToCssPoints);
  return css;
}

// withTags: what a tag can say is left to that.
std::string CharFormatToCss(const TCharFormat& format, bool withTags) {
  std::string css;
  const auto add = [&](TCharProp prop, std::string_view name, bool hasTag, const auto& value) {
    // A value of 0 is written even where a tag exists: no tag can take away the bold that the
    // page's rule sets, but "font-weight:normal" can.
    if (format[prop] != Unset && !(hasTag && withTags && format[prop] != 0)) AddCssDecl(css, name, value(format[prop]));
  };
  const auto either = [](const char* off, const char* on) { return [=](int32_t value) { return value ? on : off; }; };
  // Single quotes, because the declarations of paragraphs and runs stand in a style attribute with
  // double ones.
  add(cpFont, "font-family", false, [&](int32_t) { return CssFontFamily(format, '\''); });
  // Sizes are in half-points, ten twips each: 24 gives 240 twips, "12pt".
  add(cpSize, "font-size", false, [](int32_t size) { return TwipsToCssPoints(size * 10); });
  add(cpBold, "font-weight", true, either("normal", "bold"));
  add(cpItalic, "font-style", true, either("normal", "italic"));
  add(cpSmallCaps, "font-variant", false, either("normal", "small-caps"));
  add(cpAllCaps, "text-transform", false, either("none", "uppercase"));
  add(cpColor, "color", false, HtmlColorName);
  add(cpHighlight, "background", false, HtmlColorName);
  add(cpVertPos, "vertical-align", true, [](int32_t place) {
    return place == 0 ? "baseline" : place == vpSuperscript ? "super" : "sub";
  });
  add(cpSpacing, "letter-spacing", false, TwipsToCssPoints);
  add(cpOffset, "vertical-align", true,
      [](int32_t points) { return points ? TwipsToCssPoints(points * 20) : "baseline"; });
  return css;
}

// What a page can show of it.
TCharFormat Reduced(TCharFormat format) {
  // Bold stands in for a shadow, black for raised or sunken letters, and a single line for a
  // double strikeout. The comparisons with 1 keep Unset from counting as on.
  if (format[cpShadow] == 1) format[cpBold] = 1;
  if (format[cpEmboss] == 1 || format[cpEngrave] == 1) format[cpColor] = 0;
  if (format[cpDoubleStrikeout] == 1) format[cpStrikeout] = 1;
  // These have no declaration in CharFormatToCss. The language becomes an attribute, which TagsOf
  // takes from the format before this reduction.
  for (const TCharProp prop : {cpLanguage, cpCharStyle, cpKerning}) format[prop] = Unset;
  return format;
}

// One object writes one page: its state isn't reset, and Run moves the text out at the end. It
// keeps references to the pictures and options, which must outlive it.
class TPageWriter : TWalk {
 public:
  TPageWriter(TDoc& doc, TPictureFolder& pictures, const TPageOptions& options)
      : TWalk(doc, options.BackColor), pictures_(pictures), options_(options) {
    keepsRight_ = !options.ForClipboard;  // word processors can't
  }

  std::string Run() {
    if (!options_.ForClipboard) Write("<!DOCTYPE html>\r\n");
    const int32_t language = options_.ForClipboard ? Unset : GetDominantLanguage(doc_);
    Write("<html" + SayLanguage(language, "") + ">\r\n");
    // WritePar hands this to SayLanguage as the language around a paragraph, so it must be set
    // before the body is written.
    pageLanguage_ = TagOfLanguage(language);
    // PrepareHtmlDefaults also sets the formats with which paragraphs and runs are compared, so it
    // has to run before the first of them, for the clipboard too.
    WriteHtmlHead(PrepareHtmlDefaults());
    Write("<body");
    if (options_.BackColor >= 0) Write(" bgcolor=" + HtmlColorName(options_.BackColor));
    // A picture that is missing or can't be read gives no bytes, and the page goes without it.
    if (const std::string bytes = LoadFileBytes(options_.BackPicture); !bytes.empty()) {
      Write(" background=\"" + pictures_.AddPicture(bytes, LowerCaseW(ExtractFileExt(options_.BackPicture))) + "\"");
    }
    Write(">\r\n");
    // The marks go round the whole body here. For a piece within a paragraph, WritePar sets them
    // inside the element instead.
    const bool whole = options_.ForClipboard && !options_.WithinPar;
    if (whole) out_.append(StartFragment).append("\r\n\r\n");
    for (const TStory story : {stMainText, stFootnotes, stEndnotes}) {
      if (doc_.StoryCounts[story] == 0) continue;
      if (story != stMainText) Write("<p>&nbsp;</p>\r\n<hr align=\"left\" size=\"1\" width=\"33%\">\r\n");
      WritePars(doc_.GetStoryStart(story), doc_.GetStoryEnd(story));
    }
    if (whole) Write("\r\n" + std::string(EndFragment) + "\r\n");
    Write("</body>\r\n</html>");
    constexpr int32_t UsualMargin = 120;  // what a browser leaves at the edge
    // How far tables stand out to the left is known only after the last one, so the padding goes
    // into the head afterwards. A table 300 twips out gives "15pt". Without a style rule there is
    // no place for it.
    if (outdent_ > UsualMargin && rulesEnd_ > 0) out_.insert(rulesEnd_, "body{padding-left:" + Length(outdent_) + "}");
    return std::move(out_);
  }

 private:
  // Answers the declarations of the page's rule. A piece that goes into another page leaves that rule and the page's
  // language behind, and so has none.
  std::string PrepareHtmlDefaults() {
    TFrequencyMemList<TParFormat> pars;
    TFrequencyMemList<TCharFormat> chars;
    for (int par = 0; par <= doc_.GetStoryEnd(stEndnotes); par++) {
      pars.Add(ResolvedParFormat(doc_, par), 1);
      // Paragraphs count once each, but runs by their length, so one long run outweighs several
      // short ones of another format.
      for (const TFormatRun& run : RunsOf(par)) chars.Add(Reduced(run.Format), run.Item.Length());
    }
    TCharFormat plain = Reduced(DefaultCharFormat());
    // Unset here means that the rule below states font, size and colour, whatever they are; equal
    // values would be dropped. The same holds for the spaces around paragraphs, where browsers
    // have margins of their own.
    plain[cpFont] = plain[cpSize] = plain[cpColor] = Unset;
    TParFormat unspaced = DefaultParFormat();
    for (const TParProp prop : {ppSpaceBefore, ppSpaceAfter}) unspaced.Set(prop, Unset);
    pars_ = options_.ForClipboard ? unspaced : *pars.MostFrequent();
    chars_ = options_.ForClipboard ? plain : *chars.MostFrequent();
    // CharFormatToCss has no declaration for these lines. If they stayed in the defaults, a run
    // with them would count as equal and lose its tag, and the rule wouldn't draw them either.
    chars_[cpStrikeout] = chars_[cpUnderline] = 0;
    chars_[cpHighlight] = AutoColor;
    if (options_.ForClipboard) return {};

    // Copies, as the defaults themselves must stay complete for the comparisons in WritePar and
    // TagsOf.
    TParFormat parRule = pars_;
    TCharFormat charRule = chars_;
    UnsetEqualParProps(parRule, unspaced);
    UnsetEqualCharProps(charRule, plain);
    return ParFormatToCss(parRule) + ";" + CharFormatToCss(charRule, false);
  }

  void WriteHtmlHead(const std::string& rule) {
    const TSaveAsWeb_Info& info = options_.Info;
    Write("<head>\r\n<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">\r\n");
    Write("<meta name=Generator content=\"" + GetProgramAndVersion() + "\">\r\n");
    if (!info.Title.empty()) Write("<title>" + HtmlEscapeText(info.Title) + "</title>\r\n");
    if (!info.Author.empty()) Write("<meta name=\"Author\" content=\"" + EscapeAttribute(info.Author) + "\">\r\n");
    if (!info.Keywords.empty())
      Write("<meta name=\"keywords\" content=\"" + EscapeAttribute(info.Keywords) + "\">\r\n");
    if (!rule.empty()) {
      Write("<style>p,h1,h2,h3,h4,h5,h6{" + rule + "}");
      // Just in front of the closing tag, so that Run can still add a rule for the body there.
      rulesEnd_ = out_.size();
      Write("</style>\r\n");
    }
    Write("</head>\r\n");
  }

  // --- Paragraphs and their text

  void WritePar(int par) override {
    TParFormat format = ResolvedParFormat(doc_, par);
    format.Set(ppFirstIndent, format[ppFirstIndent] + GetAmountShift(doc_, par));
    // Gets the whole format, before the next line takes out what the page's rule says already.
    const std::string clear = KeepClearOfFloats(par, format);
    UnsetEqualParProps(format, pars_);
    std::string css = ParFormatToCss(format);
    if (!clear.empty()) css += (css.empty() ? "" : ";") + clear;
    const TShape* shape = doc_.Pars[par]->GetChar(0) == scShape ? doc_.GetShapeAt({par, 0}) : nullptr;
    std::string tag = shape && shape->IsHorizontalRule() ? "div" : "p";  // a rule would end a "p"
    if (const int level = HeadingLevel(doc_, par); tag == "p" && level > 0) {
      constexpr int Deepest = 6;
      tag = "h" + std::to_string(std::min(level, Deepest));
      // The runs inside state their weight as a difference from the defaults, so the heading must
      // start from the same weight.
      AddCssDecl(css, "font-weight", chars_[cpBold] == 1 ? "bold" : "normal");  // browsers make headings bold
    }
    const int32_t language = LanguageOf(RunsOf(par));
    Write("<" + tag + SayLanguage(language, pageLanguage_) + (css.empty() ? ">" : " style=\"" + css + "\">"));
    // A piece pasted into another paragraph leaves this element behind, so its runs can't rely on
    // the language given here.
    parLanguage_ = options_.WithinPar ? "" : TagOfLanguage(language);
    if (options_.WithinPar) out_ += StartFragment;
    WriteRuns(par, true);
    // A length of 1 is the paragraph mark alone, and a browser would give an empty element no
    // height. A number in front is content enough. The underline is taken off so that the blank
    // doesn't show a line.
    if (doc_.GetParLength(par) == 1 && !doc_.Pars[par]->NumberPar) {
      TCharFormat mark = RunsOf(par).back().Format;
      mark[cpUnderline] = ulNone;
      Put(mark, "&nbsp;");
    }
    Write(options_.WithinPar ? EndFragment : "");
    Write("</" + tag + ">\r\n");
  }

  TTags TagsOf(const TCharFormat& whole) override {
    TCharFormat format = Reduced(whole);
    // A run without a colour of its own would take that of the page's rule, so black is stated.
    if (format[cpColor] == Unset && chars_[cpColor] != Unset) format[cpColor] = 0;
    if (symbol_) {
      const std::u16string font = ParseSymbolField(symbol_->Code).Font;
      if (!font.empty() && format[cpFont] != Unset)
        format[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(font)->Handle());
    }
    UnsetEqualCharProps(format, chars_);
    for (const TCharProp prop : {cpColor, cpUnderline}) {
      // What matches the usual look of links is left to the link's own element; LinkStyle states
      // the differences there.
      if (link_ && format[prop] == EditOptions.HLinkFormat[prop]) format[prop] = Unset;
    }
    if (dropCap_) format[cpOffset] = Unset;

    TTags tags;
    const auto add = [&](const std::string& name, const std::string& css = {}, const std::string& language = {}) {
      tags.Open += "<" + name + language + (css.empty() ? ">" : " style=\"" + css + "\">");
      // Closing tags go in at the front, so the element opened last is closed first, as nesting
      // demands.
      tags.Close.insert(0, "</" + name + ">");
    };
    // A 0 opens no tag; CharFormatToCss has written it into the span.
    const auto has = [&](TCharProp prop) { return format[prop] != Unset && format[prop] != 0; };
    const std::string css = CharFormatToCss(format, true), language = SayLanguage(whole[cpLanguage], parLanguage_);
    if (!css.empty() || !language.empty()) add("span", css, language);
    for (const auto& [prop, name] : {std::pair{cpBold, "b"}, {cpItalic, "i"}, {cpStrikeout, "s"}, {cpUnderline, "u"}}) {
      if (has(prop)) add(name);
    }
    if (has(cpVertPos)) {
      add(format[cpVertPos] == vpSuperscript ? "sup" : "sub");
      // Four fifths of the size: 24 half-points are 240 twips, and 24 * 8 is 192, "9.6pt".
      add("span", "font-size:" + TwipsToCssPoints(whole[cpSize] * 8) + ";");
    }
    if (has(cpOffset)) {  // browsers would make it small
      add(format[cpOffset] > 0 ? "sup" : "sub",
          "font-size:100%;vertical-align:" + TwipsToCssPoints(format[cpOffset] * 20) + ";");
    }
    return tags;
  }

  std::string SpecialText(int par, int32_t offset, const TFormatRun& run) override {
    const uint32_t code = run.Item.Value;
    if (code == scLineBreak) return lineBreak_;
    if (code == scColumnBreak || code == scPageBreak) {
      const bool behindNumber = doc_.Pars[par]->NumberPar && doc_.Pars[par]->OnlyBreaksBefore(offset);
      return behindNumber ? "" : lineBreak_;  // on paper, the number comes behind the break too
    }
    return code == scTab ? TabFill(par, offset, run.Format) : code == scOptionalHyphen ? "&shy;" : "";
  }

  // A tab becomes as many blanks, or characters of its leader, as make it as wide as it is on paper. What they are too
  // wide or too narrow, the next tab of the line makes good: columns of tabs stay below each other.
  std::string TabFill(int index, int32_t offset, const TCharFormat& format) {
    // A negative offset means the gap between the paragraph's number and its text; it is measured
    // from the end of the label to the line's first character.
    const TPar& par = *doc_.Pars[index];
    const TLine& line = LineOfChar(doc_, index, std::max(0, offset));
    const int32_t at = std::clamp(offset - line.FirstChar, 0, std::max(0, line.CharCount - 1));
    const double start = offset < 0 ? LabelEnd(index) : line.GetTwipsX(at);
    const int32_t end = line.GetTwipsX(offset < 0 ? 0 : at + 1);
    const TTabStop stop =
        offset < 0 ? par.NumberPar->Lines[0]->GetTabStop(par.NumberPar->Length() - 1) : line.GetTabStop(at);
    const char leader = " .-__.."[std::min<int>(stop.Leader, 6)];
    // The excess belongs to one line, so it is dropped when another line or a label begins.
    if (offset < 0 || filledLine_ != std::pair(index, line.FirstChar)) excess_ = 0;
    filledLine_ = {index, line.FirstChar};
    // At least one twip, so that a character without width can't cause a division by zero.
    const double width = std::max(1.0, WidthOf(format, leader)), room = end - start - excess_;
    const int count = std::max(1, static_cast<int>(std::lround(room / width)));
    // With blanks of 60 twips and a gap of 1000, 17 blanks are 20 too wide. A second gap of 1000
    // then counts as 980 and gets 16, which leaves -20 for the next.
    excess_ = count * width - room;
    std::string fill;
    for (int i = 0; i < count; i++) {
      if (leader == ' ')
        fill += "&nbsp;";
      else
        fill += leader;
    }
    return fill;
  }

  static double WidthOf(const TCharFormat& format, char32_t code) {  // twips
    constexpr int32_t Height = 2000;
    // Measured at a large height, where rounding hardly matters, then scaled to the size in twips:
    // 1000 units wide at size 24 are 1000 * 240 / 2000 = 120 twips.
    return FontManager->SelectFont(format, Height).GetCharWidth(code) * format[cpSize] * 10.0 / Height;
  }

  // Adds up the label's pictures, at their scale in percent, and its characters, starting from
  // where its line starts.
  double LabelEnd(int par) {
    const TPar& label = *doc_.Pars[par]->NumberPar;
    double x = label.Lines[0]->GetTwipsX(0);
    for (const TFormatRun& run : RunsOf(par, true)) {
      if (run.Item.IsTag(tkShape))
        x += MulDiv(TShape::FromHandle(run.Item.Value)->Props.NaturalWidth, label.PictureScale, 100);
      for (const char16_t c : run.Item.Text) x += WidthOf(run.Format, c);
    }
    return x;
  }

  // --- Pictures

  std::string ShapeElement(int par, TShape& shape, SIZE pixels, const std::string& css) override {
    if (shape.IsHorizontalRule()) return "<hr style=\"" + RuleCss(shape) + "\">";
    // A shape is converted the first time it is met; after that its address is reused. One that
    // gave no picture keeps an empty address and isn't tried again.
    const auto [address, fresh] = addresses_.try_emplace(&shape);
    if (const TPictureData picture = fresh ? WebPictureOf(shape) : TPictureData(); !picture.Bytes.empty()) {
      address->second = pictures_.AddPicture(picture.Bytes, picture.Extension);
    }
    if (address->second.empty()) return {};
    const std::string start =
        "<img alt=\"" + EscapeAttribute(shape.Props.GetAlternativeText()) + "\" src=\"" + address->second + "\"";
    if (shape.Props.UniformScale && doc_.IsInTable(par)) return start + " style=\"width:100%;max-height:100%\">";
    return start + (css.empty() ? "" : " style=\"" + css + "\"") + " width=\"" + std::to_string(pixels.cx) +
           "\" height=\"" + std::to_string(pixels.cy) + "\">";
  }

  std::string SymbolElement(std::string png) override {
    return "<img alt=\"\" src=\"" + pictures_.AddSymbol(png) + "\">";
  }

  // --- Links

  std::string IdOf(const TField& anchor) override {
    // Also the source of the address below, so a link and its target can't drift apart.
    return anchor.Kind == fkBookmark ? EscapeAttribute(anchor.Code) : "_" + std::to_string(anchor.FileNumber);
  }
  std::string AddressOf(const TField& anchor) override { return "#" + IdOf(anchor); }

  std::string AddressOf(const THyperlink& link) override {
    if (link.Target.empty()) {
      const TField* bookmark = doc_.FindBookmark(link.Anchor);
      // The bookmark's own Code is taken where there is one, because IdOf makes the id from it. An
      // anchor that isn't found is still written.
      return link.Anchor.empty() ? "" : "#" + HtmlUrlPath(bookmark ? bookmark->Code : link.Anchor);
    }
    std::string target = SiteAddress(link.Target);
    const TFileInfo file = target.empty() ? TFileInfo() : GetFileInfo(FindLinkedFile(link.Target, doc_.FileName));
    // A target such as "/a" can be a path on the site or on this disk. If a file is there, it is
    // treated as a file; a folder doesn't count.
    if (target.empty() || (file.Exists && !file.Folder)) {
      target = IsFileTarget(link.Target) ? FileAddress(link.Target) : WebAddress(link.Target);
    }
    return target.empty() ? target : target + ForeignFragment(link.Anchor);
  }

  std::string FileAddress(const std::u16string& target) const {
    std::u16string file = UrlToFile(target);
    if (file.empty()) file = FindLinkedFile(target, doc_.FileName);
    if (!file.starts_with(u'/')) return HtmlUrlPath(file);
    // Without a folder for the page there is nothing to be relative to, so the full path is
    // written.
    if (options_.Folder.empty()) return "file://" + HtmlUrlPath(FullPath(file));
    const std::filesystem::path path = NativePath(FullPath(file));
    // Compares the paths by their text: from "/x/out", "/x/pics/a.png" becomes "../pics/a.png".
    return HtmlUrlPath(PathFromNative(path.lexically_relative(NativePath(FullPath(options_.Folder))).string()));
  }

  // Links that look as links do in the document take the browser's look.
  std::string LinkStyle(TCharFormat format) override {
    const TCharFormat& usual = EditOptions.HLinkFormat;
    if (toc_) format[cpColor] = usual[cpColor], format[cpUnderline] = usual[cpUnderline];
    const bool struck = Reduced(format)[cpStrikeout] == 1, underlined = format[cpUnderline] != ulNone;
    std::string css;
    // Negative colours count as 0, black, on both sides, so two ways of having no colour don't
    // make a difference.
    if (std::max(0, format[cpColor]) != std::max(0, usual[cpColor])) {
      AddCssDecl(css, "color", HtmlColorName(std::max(0, format[cpColor])));
    }
    if (struck || format[cpUnderline] != usual[cpUnderline])
      AddCssDecl(css, "text-decoration", DecorationName(underlined, struck));
    return css.empty() ? css : " style=\"" + css + "\"";
  }

  std::string NoteNumber(const TField& reference) override { return ContinuousNumber(reference); }

  // --- Borders and tables

  std::string Length(int32_t twips) override { return TwipsToCssPoints(twips); }

  std::string BorderToCss(std::string_view name, const TBorder& border) override {
    if (!border.IsVisible()) return std::string(name) + ":none;";
    // From bsOutset on, the colour is left to the browser.
    const std::string color = border.Style >= bsOutset ? "" : " " + HtmlColorName(std::max(0, border.Color));
    return std::string(name) + ":" + Length(BorderThickness(border)) + " " + BorderStyleName(border.Style) + color +
           ";";
  }

  std::string TableCss(const TRowFormat& first, int32_t left, int32_t width) override {
    // Must be set before the cells of the table ask for their widths; 0 makes them use points.
    relativeTo_ = first.PreferredWidth > 0 ? width : 0;
    std::string css = first.Alignment == paLeft && left != 0 ? ";margin-left:" + Length(left) : "";
    if (first.Alignment == paLeft) {
      origin_ = 0;
      outdent_ = std::max(outdent_, -left);
    }
    // The preferred width is in fiftieths of a percent: 5000 gives "100%".
    css += ";width:" + (relativeTo_ ? std::to_string(first.PreferredWidth / 50) + "%" : Length(width));
    if (first.Alignment == paLeft) return css;
    // An automatic margin on the left alone pushes the table to the right edge; one on both sides
    // centres it.
    return css + ";margin-left:auto;margin-right:" + (first.Alignment == paCenter ? "auto" : "0");
  }

  std::string CellWidthToCss(int32_t width) override {
    // In a table of 9600 twips, a cell of 2400 gets "25%".
    return "width:" + (relativeTo_ ? DecimalNumber(width * 100.0 / relativeTo_, 2) + "%" : Length(width)) +
           ";box-sizing:border-box;";  // its padding is part of it
  }
  std::string CellLook(std::string css) override { return " style=\"" + css + "\""; }

  TPictureFolder& pictures_;
  const TPageOptions& options_;
  TParFormat pars_;  // what the page's rule says
  TCharFormat chars_;
  size_t rulesEnd_ = 0;                 // in out_; 0 without rules
  int32_t relativeTo_ = 0;              // the width of a table whose cells have percentages
  std::pair<int, int32_t> filledLine_;  // paragraph and first character of the line with the last tab
  double excess_ = 0;                   // twips by which its text stands further right than on paper
  std::map<const TShape*, std::string> addresses_;
};

}  // namespace

std::string WriteHtml(TDoc& copy, TPictureFolder& pictures, const TPageOptions& options) {
  return TPageWriter(copy, pictures, options).Run();
}

}  // namespace html

TSaveAsWeb_Info ProposeWebInfo(TDocFiles& doc) {
  const TDocProps& props = doc.Props;
  std::u16string title = props.Title;
  TrimSpacesW(title);
  // A title of mere blanks counts as none and is made from the text. The order of the values is
  // that of the fields of TSaveAsWeb_Info.
  return {title.empty() ? doc.MakeTitleFromText(u"", true) : title, props.Keywords, props.Author};
}

void ExportWebPage(TDocFiles& doc, const std::u16string& fileName, const TSaveAsWeb_Info& info) {
  const TSaveAsWebOptions& chosen = SaveAsWebOptions;
  html::TPictureFolder pictures = html::TPictureFolder::ForPage(fileName, chosen.SepFldr, chosen.BkImg);
  html::TPageOptions options{false, info, chosen.BkClr, chosen.BkImg, ExtractFilePath(FullPath(fileName))};
  // Every page has a title; browsers, too, show the file's name for one that has none.
  TrimSpacesW(options.Info.Title);
  // "report.html" gives the title "report". The change is made in the options' own copy; the
  // caller's info stays as it is.
  if (options.Info.Title.empty()) options.Info.Title = ChangeFileExt(ExtractFileName(fileName), u"");
  // The copy of the document is a temporary that lives until this statement ends, long enough for
  // the writer.
  SaveExportedFile(fileName, html::WriteHtml(*html::MakeExportCopy(doc), pictures, options));
  // Comes last, so it isn't reached if writing or saving the page throws.
  pictures.Keep();
}
