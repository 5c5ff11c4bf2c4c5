/*
 * Writes the paragraphs of a document as HTML into out_. WritePars parts tables from text,
 * WriteBoxed puts borders and shading round paragraphs, and WriteRuns sends label and text through
 * WriteItems. There, field tags open and close links, notes and drop caps, and link_, toc_,
 * dropCap_, suppressed_ and hyperlink_ remember what is open. Put adds text and keeps a format's
 * tags open as long as they fit; Write closes them first, so markup that must not stand inside
 * them goes through Write. The functions at the end work out the CSS.
 */
#include "formats/interchange/html/Walk.h"

#include <algorithm>

#include "document/model/FieldTypes.h"
#include "document/model/SymbolText.h"
#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/Names.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "platform/Nls.h"
#include "platform/SymbolFonts.h"

namespace html {
namespace {

bool EndsLine(char16_t code) { return code >= scParEnd && code <= scPageBreak; }
int CountLetters(const TFormatRun& run) {
  return run.Item.IsText() ? static_cast<int>(std::ranges::count_if(run.Item.Text, IsCharAlphaW)) : 0;
}
TField* FieldOf(const TFormatRun& run) { return run.Item.IsField() ? TField::FromHandle(run.Item.Value) : nullptr; }

}  // namespace

TWalk::TWalk(TDoc& doc, TDocColor paper) : doc_(doc), floats_(doc), paper_(paper), rows_(doc) {
  doc.UpdateFieldIndex();
  int32_t counts[2] = {};
  for (TField* field : doc.Fields) {
    if (field->IsField(ftHyperlink)) {
      // Notes the later paragraphs that a link reaches into, where WriteRuns takes it up again. A
      // field that ends right at a paragraph's beginning doesn't count there.
      for (int par = field->Start.Par + 1; TDocPos{par, 0} < field->End; par++) hyperlinks_.try_emplace(par, field);
    }
    if (field->Kind != fkNoteRef || !(field->Flags & ffAutoNumber) || !field->Related) continue;
    // Footnotes and endnotes have a count each, which runs through the whole document. Only
    // references with automatic numbers take part.
    field->Counter = ++counts[field->Related->Endnote];
  }
}

// Relies on the Counter that the constructor has set. The number style is that of the first
// section, wherever the note stands.
std::string TWalk::ContinuousNumber(const TField& reference) {
  const TSection& first = *doc_.Sections[0];
  const bool endnote = reference.Related && reference.Related->Endnote;
  const TNoteOptions& options = endnote ? first.EndnoteOptions : first.FootnoteOptions;
  return HtmlEscapeText(NumberToTextByStyle(reference.Counter, options.NumberStyle));
}

// --- Paragraphs

void TWalk::WritePars(int first, int last) {
  while (first <= last) {
    int end = first;
    if (doc_.IsInTable(first)) {
      const TTable table = doc_.GetTable(first);
      WriteTable(table);
      // A table is written whole, even if it reaches beyond last. max makes sure that the loop
      // moves on.
      end = std::max(first, table.Last);
    } else {
      while (end < last && !doc_.IsInTable(end + 1)) end++;
      WriteBoxed(first, end);
    }
    first = end + 1;
  }
}

// Paragraphs with the same borders stand in one box.
void TWalk::WriteBoxed(int first, int last) {
  const auto writeBetween = [&](const std::string& markup) {
    // A box or shaded block must not begin or end inside a list that is still open.
    EndLists();
    Write(markup + "\r\n");
  };
  // The last paragraph of the present box; a paragraph beyond it stands outside.
  int boxEnd = -1;
  bool mixed = false;  // its paragraphs have several colours, and fill the room up to the borders themselves
  for (int par = first; par <= last; par++) {
    const TParFormat& format = doc_.Pars[par]->Format;
    const TBorderSet& set = GetBorderSet(format[ppBorders]);
    const std::array spaces = {set[sideLeft].Space, set[sideTop].Space, set[sideRight].Space, set[sideBottom].Space};
    const std::string fill = format[ppShading] >= 0 ? "background:" + HtmlColorName(format[ppShading]) : "";
    const bool beginsBox = par > boxEnd && format[ppBorders] > 0;
    if (beginsBox) {
      mixed = false;
      // Finds the end of the box before its start tag is written, as mixed decides whether the box
      // or its paragraphs carry padding and colour.
      for (boxEnd = par; boxEnd < last && doc_.IsGroupedWithNext(boxEnd, ppBorders); boxEnd++) {
        mixed |= doc_.Pars[boxEnd + 1]->Format[ppShading] != format[ppShading];
      }
      writeBetween("<div style=\"" + BordersToCss(set.Borders) + (mixed ? "" : PaddingToCss(spaces)) +
                   FrameIndentsToCss(format) + FrameSpacesToCss(par, boxEnd) + (mixed ? "" : fill) + "\">");
    } else if (par <= boxEnd && set[sideBetween].IsVisible()) {
      writeBetween("<div style=\"" + BorderToCss("border-top", set[sideBetween]) +
                   "padding-bottom:" + Length(set[sideBetween].Space) + "\"></div>");
    }
    std::string css;
    if (par > boxEnd && !fill.empty()) css = fill + ";" + FrameIndentsToCss(format);
    if (par <= boxEnd && mixed) {
      // Only the first paragraph gets the space at the top and only the last that at the bottom,
      // so the colours between them touch.
      css = PaddingToCss({spaces[sideLeft], beginsBox ? spaces[sideTop] : 0, spaces[sideRight],
                          par == boxEnd ? spaces[sideBottom] : 0}) +
            fill;
    }
    if (!css.empty()) writeBetween("<div style=\"" + css + "\">");
    const TPar& text = *doc_.Pars[par];
    // Keeps the furthest that text reaches out to the left: with left_ at 0, a frame indent of
    // -300 gives 300. A paragraph with nothing but its mark doesn't count.
    if (text.Length() > 1) outdent_ = std::max(outdent_, -(left_ + FrameIndent(format)));
    const bool breakAlone =
        text.Length() == 1 && text.EndsWithMark(scSectionBreak);  // it takes no room on paper either
    // Fields in it may still hold anchors or pictures.
    if (!breakAlone || !text.Content.FieldTags().empty()) WritePar(par);
    if (!css.empty()) writeBetween("</div>");
    if (par == boxEnd) writeBetween("</div>");
  }
  EndLists();
}

int32_t TWalk::LanguageOf(const std::vector<TFormatRun>& runs) {
  TFrequencyMemList<int32_t> languages;
  // Weighed by letters, so a long run outweighs several short ones, and digits and signs count for
  // nothing.
  for (const TFormatRun& run : runs) languages.Add(run.Format[cpLanguage], CountLetters(run));
  const int32_t* language = languages.MostFrequent();
  return language ? *language : Unset;
}

std::string TWalk::TagOfLanguage(int32_t language) {
  // The standard tag for content that is in no language.
  if (language == NoProofing) return "zxx";
  const std::string tag = language > 0 ? LcidToLangTag(static_cast<LCID>(language)) : "";
  return !tag.empty() && IsCharAlphaW(static_cast<char16_t>(tag[0])) ? tag : "";  // else it is a bare number
}

std::string TWalk::SayLanguage(int32_t language, std::string_view around) const {
  const std::string tag = TagOfLanguage(language);
  // The hyphen keeps "fr" from matching a longer code that merely begins with the same letters.
  // The other way round, "fr" within "fr-FR" is written.
  const bool same = tag == around || tag.starts_with(std::string(around) + "-");  // "fr-FR" in "fr"
  return tag.empty() || same ? "" : std::string(" ") + languageName_ + "=\"" + tag + "\"";
}

std::vector<TFormatRun> TWalk::RunsOf(int par, bool label) {
  const TPar& owner = *doc_.Pars[par];
  if (label && !owner.NumberPar) return {};
  TDocColor background = owner.Format[ppShading];
  // The paragraph's own shading goes first, then that of its cell, then the paper.
  if (const TTableRow* row = background < 0 && doc_.IsInTable(par) ? doc_.GetTableRow(par) : nullptr) {
    const int cell = doc_.GetCellIndex(par);
    if (cell < row->CellCount()) background = row->Cells[static_cast<size_t>(cell)].Shading;
  }
  if (background < 0) background = paper_;
  const auto readableOn = [](TDocColor behind) {
    return behind < 0 ? Unset : static_cast<TDocColor>(PickReadableTextColor(0, static_cast<COLORREF>(behind)));
  };
  const TPar& text = label ? *owner.NumberPar : owner;
  std::vector<TFormatRun> runs = SplitIntoRuns(text, 0, text.Length());
  const int32_t language = LanguageOf(label ? SplitIntoRuns(owner, 0, owner.Length()) : runs);
  for (TFormatRun& run : runs) {
    // A label, and runs without letters, take the paragraph's language, so that a number or a
    // comma doesn't need a tag of its own.
    if (label || CountLetters(run) == 0) run.Format[cpLanguage] = language;
    if (run.Format[cpColor] >= 0) continue;
    // An automatic colour is replaced by one that can be read on the highlight or, without one, on
    // the background.
    const TDocColor highlight = run.Format[cpHighlight], color = readableOn(highlight >= 0 ? highlight : background);
    run.Format[cpColor] = color == 0 && background < 0 ? Unset : color;  // black goes without saying
  }
  return runs;
}

void TWalk::WriteRuns(int par, bool withLabel) {
  const std::vector<TFormatRun> runs = RunsOf(par);
  // A paragraph that hangs beside floats has had them written by KeepClearOfFloats, in front of
  // its own element.
  if (!HangsBesideFloats(par)) WriteFloating(par, false);
  if (keepsRight_) rightTabs_ = FindRightTabs(doc_, par);
  BeginLine();
  if (withLabel) WriteItems(par, RunsOf(par, true), true);
  const auto begun = hyperlinks_.find(par);
  hyperlink_ = begun == hyperlinks_.end() ? nullptr : begun->second;
  WriteItems(par, runs, false);
  // Nothing may stay open beyond the paragraph's end. A link that goes on is found again through
  // hyperlinks_.
  if (dropCap_) EndField(*dropCap_);
  EndLink();
  WriteFloating(par, true);
  EndLine();
}

bool TWalk::HangsBesideFloats(int par) const {
  // WriteRuns and KeepClearOfFloats both ask this and must get the same answer, or pictures would
  // be written twice or not at all. So it reads the paragraph's own format, not the copy that is
  // changed there.
  TPar& text = *doc_.Pars[par];
  return text.Format[ppFirstIndent] < 0 && floats_.MayStandBeside(par) && !text.GetDropCap();
}

// A letter that is higher than its text, and nothing else that floats: the next paragraph begins below it.
bool TWalk::EndsBelowDropCap(int par) const {
  TPar& text = *doc_.Pars[par];
  return text.GetDropCap() && std::ranges::none_of(text.Content.FieldTags(), [](const auto& tag) {
           return TField::FromHandle(tag.second)->Shape;
         });
}

std::string TWalk::KeepClearOfFloats(int par, TParFormat& format) {
  const std::string clear = floats_.ClearOf(par);
  // A flow-root holds its floats inside, so its height includes the letter.
  if (EndsBelowDropCap(par)) return clear + (clear.empty() ? "" : ";") + "display:flow-root";
  if (!HangsBesideFloats(par)) return clear;
  const size_t start = out_.size();
  WriteFloating(par, false);
  // The start tag is put in afterwards, so that no empty div appears when nothing floats here.
  if (out_.size() > start) {
    out_.insert(start, clear.empty() ? "<div>" : "<div style=\"" + clear + "\">");
    Write("</div>\r\n");
  }
  const int32_t hanging = -format[ppFirstIndent];
  // The hanging part moves from the margin into the padding: a left indent of 500 with a first
  // line at -300 becomes 200 and 300. The whole box then keeps beside the float, with the first
  // line inside it.
  format.Set(ppLeftIndent, format[ppLeftIndent] - hanging);
  return "display:flow-root;padding-left:" + LengthInText(hanging);
}

void TWalk::WriteFloating(int par, bool underText) {
  for (const auto& [kind, handle] : doc_.Pars[par]->Content.FieldTags()) {
    const TField& anchor = *TField::FromHandle(handle);
    // Pictures that lie on another one are written by PictureElement together with that one.
    if (kind != tkFieldBegin || !anchor.Shape || floats_.LiesOnAnother(*anchor.Shape)) continue;
    if (floats_.StandsUnderText(*anchor.Shape) != underText) continue;
    const std::string element = PictureElement(par, *anchor.Shape, ShownPixels(*anchor.Shape));
    if (element.empty()) continue;
    if (!anchor.Code.empty()) BeginHyperlink(anchor);
    Write(element);
    EndLink();
  }
}

std::string TWalk::PictureElement(int par, TShape& picture, SIZE pixels) {
  const std::vector<TShape*> lying = floats_.LyingOn(picture);
  // With others lying on it, the place goes to the span around them all, and the picture itself
  // gets none.
  const std::string place = picture.IsInline() ? "" : FloatCss(picture);
  std::string element = ShapeElement(par, picture, pixels, lying.empty() ? place : "");
  if (lying.empty() || element.empty()) return element;
  // Links can't be nested in HTML, so a picture on a linked one loses its own link.
  const bool linked = link_ || (picture.AnchorField && !picture.AnchorField->Code.empty());
  for (TShape* each : lying) {
    const std::u16string& code = each->AnchorField->Code;
    const std::string address = linked || code.empty() ? "" : AddressOf(ParseHyperlinkField(code));
    // Calls itself, as pictures may lie on this one in turn.
    const std::string shown = PictureElement(par, *each, ShownPixels(*each));
    element += address.empty() ? shown : "<a href=\"" + address + "\">" + shown + "</a>";
    outdent_ = std::max(outdent_, floats_.OutdentOf(*each));
  }
  return "<span style=\"position:relative;display:inline-block;width:fit-content;line-height:0;text-indent:0" +
         (place.empty() ? "" : ";" + place) + "\">" + element + "</span>";
}

void TWalk::WriteItems(int par, const std::vector<TFormatRun>& runs, bool label) {
  int32_t offset = 0;
  lineStart_ = true;
  // The offset moves on in the loop's head, so that items skipped with continue are counted too.
  for (auto run = runs.begin(); run != runs.end(); offset += run->Item.Length(), ++run) {
    const TContentItem& item = run->Item;
    if (item.IsField()) {
      // A field's tags take the format of the next item that is no field tag, such as the first
      // text of a link, or their own if none follows.
      const auto shown = std::find_if(run, runs.end(), [](const TFormatRun& next) { return !next.Item.IsField(); });
      const TCharFormat& format = (shown == runs.end() ? run : shown)->Format;
      if (item.Kind == tkFieldBegin)
        BeginField(*FieldOf(*run), format);
      else
        EndField(*FieldOf(*run));
      continue;
    }
    // Field tags are still handled above; otherwise EndField couldn't end the suppression.
    if (suppressed_) continue;
    if (item.IsTag(tkChar) && item.Value == scTab) {
      // The tab goes together with the number behind it, and all up to the end of that field is
      // left out.
      suppressed_ = NeedlessNumberBehind(&*run, runs.data() + runs.size());
      if (suppressed_ || (!label && WriteRightTab(par, offset, run->Format))) continue;
    }
    if (hyperlink_ && !link_ && !label && (item.IsText() || !EndsLine(item.PlainText()))) {
      BeginHyperlink(*hyperlink_, LinkStyle(run->Format));  // goes on behind a paragraph's or a drop cap's edge
    }
    if (item.IsText() && IsSymbolFormat(run->Format)) {
      WriteSymbols(*run);
    } else if (item.IsText()) {
      std::u16string_view text = item.Text;
      // Browsers drop blanks at the beginning of a line, so each becomes one that stays.
      for (; lineStart_ && text.starts_with(u' '); text.remove_prefix(1)) Put(run->Format, noBreakSpace_);
      WriteText(run->Format, text);
    } else if (item.IsTag(tkShape)) {
      TShape& shape = *TShape::FromHandle(item.Value);
      const int32_t scale = label ? doc_.Pars[par]->NumberPar->PictureScale : 0;
      const SIZE bullet = {MulDiv(shape.Props.NaturalWidth, scale, 1500),
                           MulDiv(shape.Props.NaturalHeight, scale, 1500)};
      Put(run->Format, PictureElement(par, shape, label ? bullet : ShownPixels(shape)));
    } else if (item.IsTag(tkChar)) {
      std::string text = item.Value == scNoBreakSpace    ? noBreakSpace_
                         : item.Value == scNoBreakHyphen ? "\u2011"
                         : item.Value != scNoteMark      ? SpecialText(par, label ? -1 : offset, *run)
                         : reference_                    ? NoteNumber(*reference_)
                                                         : "";
      // A line with nothing on it has no height.
      const bool emptyLine = text == lineBreak_ && EndsLine(doc_.Pars[par]->GetChar(offset + 1));
      // Kept apart, since text may be emptied on the next line, while a new line must still begin
      // below.
      const bool endsLine = text == lineBreak_;
      if (endsLine && EndLine()) text.clear();
      Put(run->Format, emptyLine ? text + noBreakSpace_ : text);
      if (endsLine) BeginLine();
    }
    // Blanks and tabs leave lineStart_ as it was; a break sets it, and other content clears it.
    if (item.IsText() ? item.Text.find_first_not_of(u' ') != item.Text.npos : item.PlainText() != scTab)
      lineStart_ = !item.IsText() && EndsLine(item.PlainText());
  }
}

void TWalk::WriteText(const TCharFormat& format, std::u16string_view text) { Put(format, HtmlEscapeText(text)); }

// The reader won't have the font: what is no character elsewhere becomes a picture.
void TWalk::WriteSymbols(const TFormatRun& run) {
  const TCharFormat& format = run.Format;
  TCharFormat anyFont = format;
  // The character is found in other fonts, while under the symbol font's name it might show as
  // something else.
  anyFont[cpFont] = Unset;
  for (const char16_t code : run.Item.Text) {
    if (const char32_t character = CharacterOfSymbol(FontManager->FontOf(format)->Name, code)) {
      std::string text;
      AppendUtf8(text, character);
      Put(anyFont, HtmlEscapeText(Utf8ToWide(text)));
      continue;
    }
    const auto [symbol, fresh] =
        symbols_.try_emplace({code, format[cpFont], format[cpSize], format[cpBold], format[cpItalic], format[cpColor]});
    if (fresh) symbol->second = SymbolElement(DrawSymbol(format, code));
    Write(symbol->second);
  }
}

void TWalk::Put(const TCharFormat& format, std::string_view markup) {
  if (markup.empty()) return;
  if (runFormat_ != format) {
    TTags tags = TagsOf(format);
    // Formats may differ and still have the same tags; the element then stays open.
    if (tags.Open != run_.Open) out_ += run_.Close + tags.Open;
    run_ = std::move(tags);
    runFormat_ = format;
  }
  out_ += markup;
}

void TWalk::Write(std::string_view markup) {
  // run_ and runFormat_ are emptied together, so the next Put opens its tags anew. Even an empty
  // markup has this effect, which BeginField and EndField use for symbols.
  out_ += std::exchange(run_, {}).Close;
  runFormat_.reset();
  out_ += markup;
}

// --- Fields

bool TWalk::IsAnchor(const TField& field) {
  return field.Kind == fkNote || field.Kind == fkNoteRef || (field.Kind == fkBookmark && !(field.Flags & ffHidden));
}

void TWalk::WriteAnchor(std::string_view id) {
  // Within a link the anchor has to be a span, as HTML allows no a element inside another.
  Write((link_ ? "<span id=\"" : "<a id=\"") + std::string(id) + (link_ ? "\"></span>" : "\"></a>"));
}

// Entries of a table of contents that are links need none. Some programs put the whole entry into the number's field.
const TField* TWalk::NeedlessNumberBehind(const TFormatRun* tab, const TFormatRun* end) const {
  // Skips the text behind the tab. The field counts if it begins right behind the tab, or if its
  // end comes next, which means that tab and number both lie inside it.
  const TFormatRun* next = std::find_if(tab + 1, end, [](const TFormatRun& run) { return !run.Item.IsText(); });
  if (!toc_ || !link_ || next == end || !next->Item.IsField() || !FieldOf(*next)->IsField(ftPageRef)) return nullptr;
  return next == tab + 1 || next->Item.Kind == tkFieldEnd ? FieldOf(*next) : nullptr;
}

void TWalk::BeginField(const TField& field, const TCharFormat& format) {
  // Comes before all else, so that links find their target even when the field itself shows
  // nothing.
  if (IsAnchor(field)) WriteAnchor(IdOf(field));
  // At the beginning of a line the field may hold the whole entry, so it is left out only when
  // something stands before it.
  if (toc_ && link_ && !lineStart_ && field.IsField(ftPageRef)) {
    suppressed_ = &field;
  } else if (field.Kind == fkNote) {
    // Within a note this is the reference in the text that leads to it, from which the note's mark
    // takes its number and its way back.
    reference_ = field.Related;
  } else if (field.Kind == fkNoteRef && field.Related) {
    reference_ = &field;
    BeginLink(field, AddressOf(*field.Related));
  } else if (field.Kind == fkNoteMark && reference_) {
    BeginLink(field, AddressOf(*reference_));
  } else if (field.Kind == fkDropCap && !dropCap_) {
    // The link would otherwise begin outside the span and end inside it. WriteItems opens it again
    // with the first letter.
    EndLink();
    Write("<span style=\"" + DropCapCss(field, format) + "\">");
    dropCap_ = &field;
  } else if (field.IsField(ftToc)) {
    toc_ = &field;
  } else if (field.IsField(ftSymbol)) {
    Write("");
    symbol_ = &field;
  } else if (field.IsField(ftHyperlink)) {
    // The outer link stays when another begins inside it.
    if (!hyperlink_) hyperlink_ = &field;
    BeginHyperlink(field, LinkStyle(format));
  } else if (field.HasHyperlinkSwitch() && field.IsField(ftPageRef)) {
    BeginLink(field, AddressOf(THyperlink{.Anchor = ParseBookmarkRefField(field.Code).Bookmark}), LinkStyle(format));
  } else if (const TField* note = field.IsField(ftNoteRef) ? field.GetReferencedNote(doc_) : nullptr) {
    if (field.HasHyperlinkSwitch() && note->Related) BeginLink(field, AddressOf(*note->Related), LinkStyle(format));
    // Notes with a mark of their own, and references that ask for a relative position, keep the
    // text stored in the field. Otherwise the number is written anew and the stored one
    // suppressed.
    if (!(note->Flags & ffAutoNumber) || ParseBookmarkRefField(field.Code).RelativePosition) return;
    Put(format, NoteNumber(*note));
    suppressed_ = &field;
  }
}

void TWalk::EndField(const TField& field) {
  // The link was opened inside the drop cap's span, so it has to close before it.
  if (&field == link_ || &field == dropCap_) EndLink();
  if (&field == dropCap_) Write("</span>");
  if (&field == symbol_) Write("");
  for (const TField** open : {&toc_, &symbol_, &dropCap_, &suppressed_, &hyperlink_}) {
    // Compared by address, so the end of an inner field leaves the outer one open.
    if (*open == &field) *open = nullptr;
  }
}

void TWalk::BeginLink(const TField& field, const std::string& address, const std::string& attributes) {
  // The first link wins. A field that is refused here doesn't become link_, so its end closes
  // nothing.
  if (link_ || address.empty()) return;
  Write("<a href=\"" + address + "\"" + attributes + ">");
  link_ = &field;
}

void TWalk::BeginHyperlink(const TField& field, const std::string& attributes) {
  const THyperlink link = ParseHyperlinkField(field.Code);
  const std::string title = link.Tooltip.empty() ? "" : " title=\"" + EscapeAttribute(link.Tooltip) + "\"";
  BeginLink(field, AddressOf(link), title + attributes);
}

void TWalk::EndLink() {
  if (link_) Write("</a>");
  link_ = nullptr;
}

// --- Declarations that both write

const char* TWalk::BorderStyleName(int32_t style) {
  // In the order of the constants from bsEmboss to bsInset, which index it below.
  constexpr const char* Raised[] = {"ridge", "groove", "outset", "inset"};
  if (style == bsDouble || (style >= bsTriple && style < bsWave) || style == bsDoubleWave) return "double";
  if (style == bsDotted || style == bsDotDotDash) return "dotted";
  if (style >= bsEmboss && style <= bsInset) return Raised[style - bsEmboss];
  return style >= bsDashed && style <= bsDashDotStroked && style != bsWave ? "dashed" : "solid";
}

std::string TWalk::BordersToCss(std::span<const TBorder> borders) {
  // Only the first four are sides of the box; the set also holds the border between paragraphs.
  if (std::count(borders.begin(), borders.begin() + 4, borders[0]) == 4) return BorderToCss("border", borders[0]);
  return BorderToCss("border-left", borders[sideLeft]) + BorderToCss("border-right", borders[sideRight]) +
         BorderToCss("border-top", borders[sideTop]) + BorderToCss("border-bottom", borders[sideBottom]);
}

std::string TWalk::PaddingToCss(std::array<int32_t, 4> sides) {
  std::string css = "padding:" + Length(sides[sideTop]);
  if (std::ranges::count(sides, sides[0]) < 4) {
    // CSS wants top, right, bottom, left, which is why the sides are named here one by one.
    for (const TBorderSide side : {sideRight, sideBottom, sideLeft}) css += " " + Length(sides[side]);
  }
  return css + ";";
}

std::string TWalk::FrameIndentsToCss(const TParFormat& format) {
  std::string css;
  if (const int32_t left = FrameIndent(format)) css += "margin-left:" + Length(left) + ";";
  if (const int32_t right = format[ppRightIndent]) css += "margin-right:" + Length(right) + ";";
  return css;
}

std::string TWalk::FrameSpacesToCss(int first, int last) {
  std::string css;
  if (const int32_t space = SpaceBeside(doc_, first, ppSpaceBefore)) css += "margin-top:" + Length(space) + ";";
  if (const int32_t space = SpaceBeside(doc_, last, ppSpaceAfter)) css += "margin-bottom:" + Length(space) + ";";
  return css;
}

// The letters stand on the last of the lines beside them, and keep out of the next one. The height of their own line
// does that, as browsers put text into the middle of a line.
std::string TWalk::DropCapCss(const TField& field, const TCharFormat& letters) {
  constexpr int32_t Height = 1000;
  const TDocPos end = doc_.GetFieldRange(field).End;
  TPar& par = *doc_.Pars[end.Par];
  const TCharFormat text = par.GetPlainFormat(end.Offset + 1);
  const auto measure = [](const TCharFormat& format, int below) {  // Ascent, and Descent so many times, in twips
    const TSharedFont& font = FontManager->SelectFont(format, Height);
    // Measured at a height of 1000 and scaled to the real size. cpSize counts half points, so 24
    // gives 240 twips.
    return MulDiv(font.Ascent + below * font.Descent, format[cpSize] * 10, Height);
  };
  const TParFormat look = ResolvedParFormat(doc_, end.Par);
  const int32_t spacing = look[ppLineSpacing], lines = std::max<int32_t>(1, field.DropCap.Lines);
  const int32_t pitch = look[ppLineSpacingMultiple] == 1 ? measure(text, 1)
                        : spacing < 0                    ? -spacing
                                                         : MulDiv(text[cpSize] * 10, spacing, WholeSize);
  // A browser sets the baseline at half the line height plus half of ascent less descent. This
  // makes the letters' baseline equal to that of text line n, and doubles both sides. With 3 lines
  // of 280, and differences of 120 for the text and 500 for the letters, it is 1400 + 120 - 500 =
  // 1020.
  const int32_t lineHeight = (2 * lines - 1) * pitch + measure(text, -1) - measure(letters, -1);
  // Half a line short, so that rounding can't push the next line aside: 3 lines of 280 give 700,
  // while the third begins at 560 and the fourth at 840.
  return "float:left;margin-right:" + LengthInText(field.DropCap.Distance) +
         ";height:" + LengthInText(lines * pitch - pitch / 2) + ";line-height:" + LengthInText(std::max(0, lineHeight));
}

std::string TWalk::FloatCss(const TShape& shape) {
  if (floats_.LiesOnAnother(shape)) return floats_.PlaceOnAnother(shape);
  const auto distance = [&](TShapeProp side) { return Length(shape.Props.GetProp(side) / EmuPerTwip); };
  const TShapeAlign side = floats_.SideOf(shape);
  const bool between = shape.Props.WrapKind == wkTopBottom;
  const std::string clear = floats_.ClearOf(shape);
  // The margin is 0 towards the side where the picture stands. For a block between the lines, auto
  // on the other side holds it there, and auto on both centres it.
  const std::string right = side == saFar ? "0" : between ? "auto" : distance(spWrapDistRight);
  const std::string left = side == saNear ? "0" : between ? "auto" : distance(spWrapDistLeft);
  return std::string(between         ? "display:block"
                     : side == saFar ? "float:right"
                                     : "float:left") +
         ";margin:" + distance(spWrapDistTop) + " " + right + " " + distance(spWrapDistBottom) + " " + left +
         (clear.empty() ? "" : ";" + clear);
}

std::string TWalk::RuleCss(const TShape& rule) {
  constexpr int32_t UsualHeight = 30, Highest = 31680;
  const TShapeProps& props = rule.Props;
  const int32_t share = props.GetProp(spRulePercent), width = props.GetProp(spRuleWidth);
  const int32_t height = props.GetProp(spRuleHeight), alignment = props.GetProp(spRuleAlign);
  // share is in tenths of a percent: 500 gives a width of 50% and margins of 25%.
  const std::string margin = std::to_string((100 - share / 10) / 2) + "%";
  std::string css = "width:";
  // A share outside 1% to 100% gives way to the width in twips, and without that the rule takes
  // the whole line.
  css += share >= 10 && share <= 1000
             ? std::to_string(share / 10) + "%;margin-left:" + margin + ";margin-right:" + margin
         : width >= 1 ? Length(width)
                      : "100%";
  css += ";height:" + Length(height < 2 || height > Highest ? UsualHeight : height);
  css += ";background:" + HtmlColorName(props.GetProp(spFillColor)) + ";border:0";
  // These margins come last and so override those that centre a rule with a share. Any alignment
  // but left and centre counts as right.
  if (alignment == paLeft) return css + ";text-align:left;margin-left:0";
  return alignment == paCenter ? css : css + ";text-align:right;margin-left:auto;margin-right:0";
}

}  // namespace html
