// Drop caps: the first characters of a paragraph, marked, and made as large as some of its lines together.
// Everything is measured in the layout's units, 16 to a pixel.
#include "editing/formatting/DropCaps.h"

#include <algorithm>
#include <ranges>

#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Measures.h"
#include "foundation/text/Tables.h"
#include "platform/GlyphMetrics.h"
#include "platform/Nls.h"

namespace {

// Sizes are multiplied by this before they become pixels, and results divided by it at the end, so
// that fractions of a pixel aren't lost in between.
constexpr int Fine = 16;
constexpr int32_t SmallestSize = 2, LargestSize = 2000;

TSharedFont& FontAt(const TCharFormat& format, int32_t size) {
  return FontManager->SelectFont(format, HalfPointsToFontHeight(Fine * size, MeasuringDpi));
}

// The highest and lowest reach of all characters together: extents of 700 above and 0 below, and
// of 500 and 150, give 700 and 150. Characters without an extent are passed over.
GLYPHEXTENT MeasureInk(std::u16string_view text, const TCharFormat& format, int32_t size) {
  GLYPHEXTENT all;
  for (const char16_t c : text) {
    GLYPHEXTENT one;
    if (!GetGlyphExtent(FontAt(format, size).Handle, c, one)) continue;
    all = {std::max(all.above, one.above), std::max(all.below, one.below)};
  }
  return all;
}

// The text beside the drop cap.
struct TTextMeasures {
  int32_t Target = 0;  // from the top of the first line's capitals to the baseline of the last line
  // Both belong to the font in force at the end of the paragraph.
  int32_t Leading = 0, Descent = 0;
};

TTextMeasures MeasureText(TPar& par, int32_t count, int lines) {
  TCharFormat format = par.GetPlainFormat(count + 1);
  int32_t height = FontAt(format, format[cpSize]).Height;
  // The tallest font anywhere behind the drop cap decides the height of a line, while format ends
  // up as that of the paragraph's end.
  for (int32_t unit = par.CharToUnit(count); unit < par.Content.UnitCount();) {
    const TContentItem item = par.Content.ItemAt(unit);
    unit = item.EndUnit();
    if (!item.IsProp()) continue;
    format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    height = std::max(height, FontAt(format, format[cpSize]).Height);
  }
  const int32_t spacing = par.Format[ppLineSpacing];
  int32_t pitch;
  if (par.Format[ppLineSpacingMultiple] == 1) {
    // A spacing of 240 leaves the height as it is. At 360 a height of 320 gives a pitch of 320 +
    // 320 * 120 / 240 = 480.
    pitch = std::max(1, height + MulDiv(height, spacing - 240, 240));
  } else {
    const int32_t asked = TwipsToPixels(Fine * std::abs(spacing), MeasuringDpi);
    // A negative spacing is exact and replaces the height even when that is greater; a positive
    // one is a minimum.
    pitch = height = spacing < 0 ? asked : std::max(height, asked);
  }
  const TSharedFont& closing = FontAt(format, format[cpSize]);
  // Some fonts claim more room above their letters than their lines have: it ends where the capitals begin.
  const int32_t room = closing.Ascent - MeasureInk(u"H", format, format[cpSize]).above;
  const int32_t leading = std::min<int32_t>(closing.Metrics.tmInternalLeading, room);
  // Three lines with pitch and height 320, a leading of 40 and a descent of 60 give 640 + 320 - 40
  // - 60 = 860.
  return {(lines - 1) * pitch + height - leading - closing.Descent, leading, closing.Descent};
}

// Gives the format the largest size whose ink stays within the lines, and both their places.
void MeasureDropCap(TPar& par, int32_t count, TCharFormat& format, TDropCap& record) {
  const TTextMeasures text = MeasureText(par, count, record.Lines);
  const std::u16string letters = par.GetText().substr(0, static_cast<size_t>(count));
  TCharFormat whole = par.GetPlainFormat(0);
  // The letters are measured in the look they will have: that of the paragraph's beginning, with
  // the drop cap's own properties over it.
  OverrideCharProps(whole, format);
  const auto fits = [&](int32_t size) {
    const GLYPHEXTENT ink = MeasureInk(letters, whole, size);
    // Letters that leave no ink can't be measured by it, so the ascent of their font has to stay
    // within the lines instead.
    return ink.above + ink.below > 0 ? ink.above + ink.below < text.Target : FontAt(whole, size).Ascent < text.Target;
  };
  const auto sizes = std::views::iota(SmallestSize, LargestSize + 1);
  // A binary search, which relies on fits being true up to some size and false from there on. If 2
  // to 60 fit, the point lies at index 59, and 1 + 59 gives 60.
  const int32_t size =
      SmallestSize - 1 + static_cast<int32_t>(std::ranges::partition_point(sizes, fits) - sizes.begin());
  // Not even the smallest size fits: format and record keep the values they came with.
  if (size < SmallestSize) return;
  const GLYPHEXTENT ink = MeasureInk(letters, whole, size);
  const int32_t depth = ink.below + text.Descent / 2, height = text.Leading + ink.above + depth;
  format[cpSize] = size;
  // The offset is the depth less a fifth of the height, and may be negative. Dividing by Fine * 20
  // takes out the finer units and turns twips into points at once.
  format[cpOffset] = MulDiv(PixelsToTwips(depth - MulDiv(height, 20, 100), MeasuringDpi), 1, Fine * 20);
  record.VerticalOffset = -(PixelsToTwips(height, MeasuringDpi) / Fine);
}

bool CanStandInDropCap(char16_t c) { return c > scNoBreakHyphen || c == scTab || c == scNoBreakSpace; }

bool CanHaveDropCap(const TDocModel& doc, int par, int32_t count) {
  // Something must remain behind the drop cap, if only the paragraph mark. The test of the length
  // also keeps the loop below within the text.
  if (count == 0 || par > doc.GetStoryEnd(stMainText) || doc.IsInTable(par) || doc.GetParLength(par) <= count)
    return false;
  const std::u16string text = doc.Pars[par]->GetText();
  return std::all_of(text.begin(), text.begin() + count, CanStandInDropCap);
}

void MarkDropCap(TDocEditing& doc, int par, int32_t count, const TDropCap& record, const TCharFormat& format) {
  doc.InvalidateFromPar(par);
  TField* field = doc.NewField(fkDropCap);
  field->DropCap = record;
  // The marks take up no offsets, so 0 to count still covers the same letters in the call that
  // follows.
  doc.InsertFieldMarks(*field, MakeParFragment(par, 0, count), TDocEditing::LastMark, TDocEditing::LastMark);
  doc.FormatParText(par, 0, count, format);
}

// The units of its first character, with the quotation mark or dash in front of a letter.
int32_t FirstCharLength(const TPar& par) {
  // In "— Bob" the dash, the blank and the B make 3 units. When no letter or digit follows the
  // signs, the count begins again at 0 and takes the first character alone.
  int32_t at = 0;
  const auto isSign = [](char16_t c) { return QuoteChars.Contains(c) || c == u'–' || c == u'—'; };
  while (isSign(par.GetChar(at)) || (at > 0 && BlankOrTabChars.Contains(par.GetChar(at)))) at++;
  if (!IsCharAlphaNumericW(par.GetChar(at))) at = 0;
  // A character outside the basic plane takes two units, which must not be separated.
  return at + ((par.GetChar(at) & 0xFC00) == 0xD800 ? 2 : 1);
}

void BuildDropCap(TDocEditing& doc, int par, const TDropCapRequest& request) {
  TField* old = doc.Pars[par]->GetDropCap();
  const TCharFormat first = doc.Pars[par]->GetPlainFormat(0);
  // An existing drop cap keeps its whole format, while a new one takes only the font of the text,
  // or the requested one.
  TCharFormat format = old ? first : TCharFormat{{cpFont, first[cpFont]}};
  if (!request.Font.empty()) format[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(request.Font)->Handle());
  TDropCap record = old ? old->DropCap : TDropCap{dpDropped, 3};
  if (request.Position != Unset) record.Position = static_cast<uint8_t>(request.Position);
  // Limited before the cast, so that the value fits the small field: 300 becomes 20 and doesn't
  // wrap around.
  if (request.Lines != Unset) record.Lines = static_cast<uint8_t>(std::clamp(request.Lines, 1, 20));
  if (request.Distance != Unset) record.Distance = static_cast<int16_t>(std::clamp(request.Distance, 0, INT16_MAX));
  const int32_t count = old ? doc.GetFieldRange(*old).End.Offset : FirstCharLength(*doc.Pars[par]);
  // Format, record and count have been read by now, because this deletes the field and gives the
  // letters the look of the text behind them.
  if (old) RemoveDropCap(doc, *old);
  // An old drop cap that is no longer possible here stays removed. A new one isn't made of a blank
  // or control character.
  if (!CanHaveDropCap(doc, par, count) || (!old && doc.Pars[par]->GetChar(0) <= u' ')) return;
  MeasureDropCap(*doc.Pars[par], count, format, record);
  MarkDropCap(doc, par, count, record, format);
}

}  // namespace

// An empty request keeps position, lines and distance and only measures anew. The paragraph must
// have a drop cap, or BuildDropCap would make one.
void FitDropCap(TDocEditing& doc, int par) { BuildDropCap(doc, par, {}); }

TCharFormat FormatBesideDropCap(TDocEditing& doc, int par) {
  const TField* dropCap = doc.Pars[par]->GetDropCap();
  return dropCap ? doc.Pars[par]->GetPlainFormat(doc.GetFieldRange(*dropCap).End.Offset + 1) : TCharFormat();
}

void LetDropCapFollow(TDocEditing& doc, int par, const TCharFormat& before) {
  const TField* dropCap = doc.Pars[par]->GetDropCap();
  if (!dropCap) return;
  const TCharFormat letters = doc.Pars[par]->GetPlainFormat(0), text = FormatBesideDropCap(doc, par);
  TCharFormat request = text;
  for (int prop = 0; prop < CharPropCount; prop++) {
    // Where the letters already differed from the text, they keep their own value. If both were
    // black and the text is now red, the letters turn red as well; letters that were blue stay
    // blue.
    if (letters[TCharProp(prop)] != before[TCharProp(prop)]) request[TCharProp(prop)] = Unset;
  }
  // These two come from measuring and never from the text.
  request[cpSize] = request[cpOffset] = Unset;
  UnsetEqualCharProps(request, letters);
  if (!request.IsClear()) doc.FormatParText(par, 0, doc.GetFieldRange(*dropCap).End.Offset, request);
  // Other properties don't lead to a new fit, since the size of the lines hangs on font and size.
  if (text[cpFont] != before[cpFont] || text[cpSize] != before[cpSize]) FitDropCap(doc, par);
}

namespace {

// What has the size of a drop cap gets that of the text behind it.
void TakeSizeOfText(TContent& content, const TCharFormat& letters, const TCharFormat& text) {
  for (const TContentItem& item : content) {
    // Compared by value: with letters in 120 and text in 24, a tag of 120 becomes 24, while one of
    // 28 was set on its own and stays.
    const bool large = (item.IsTag(cpSize) || item.IsTag(cpOffset)) &&
                       static_cast<int32_t>(item.Value) == letters[TCharProp(item.Kind)];
    if (large) content.SetValue(item.Unit, static_cast<uint32_t>(text[TCharProp(item.Kind)]));
  }
}

bool HoldsBlank(const TContent& content) {
  return std::any_of(content.begin(), content.end(),
                     [](const TContentItem& item) { return item.IsText() && item.Text.find(u' ') != item.Text.npos; });
}

}  // namespace

TSavedDropCap KeepDropCapBehind(TDocEditing& doc, const TDocPos& pos, TTextBlock& block) {
  const TField* dropCap = doc.Pars[pos.Par]->GetDropCap();
  if (!dropCap || pos >= doc.GetFieldRange(*dropCap).End) return {};
  // Both formats must be read while the drop cap exists, since SaveDropCapForEdit below removes
  // it.
  const TCharFormat letters = doc.Pars[pos.Par]->GetPlainFormat(0);
  const TCharFormat text = FormatBesideDropCap(doc, pos.Par);
  if (pos.Offset == 0) {
    const bool joins = std::all_of(block.Tail.begin(), block.Tail.end(), [](const TContentItem& item) {
      return item.IsText() || item.Length() == 0 || CanStandInDropCap(item.PlainText());
    });
    // What can't stand in a drop cap gets a paragraph of its own instead of coming in front of the
    // letters.
    if (!joins) block.EndPar();
    for (TTextBlock::TBlockPar& above : block.Pars) TakeSizeOfText(above.Content, letters, text);
  }
  // Without a blank the drop cap stays in place and nothing is saved. With one it is taken out, to
  // be rebuilt by BeginWithDropCap after the insertion.
  if (!HoldsBlank(block.Tail)) return {};
  TakeSizeOfText(block.Tail, letters, text);
  return SaveDropCapForEdit(doc, pos);
}

void BeginWithDropCap(TDocEditing& doc, int par, TSavedDropCap saved) {
  if (saved.Par < 0) return;
  saved.Par = par;
  // The saved paragraph and count describe the text before the edit, so both are replaced before
  // restoring.
  saved.Count = FirstCharLength(*doc.Pars[par]);
  RestoreDropCapAfterEdit(doc, saved);
  // Restoring may be refused, and FitDropCap would then make a new drop cap.
  if (doc.Pars[par]->GetDropCap()) FitDropCap(doc, par);
}

TDocPos BeforeDropCap(TDocEditing& doc, const TDocPos& pos) {
  const TField* dropCap = doc.Pars[pos.Par]->GetDropCap();
  // In "Away" with a drop cap of 0-1 the position 1 becomes 0. When the letters are all of the
  // text, the position behind them stays.
  const bool beside = dropCap && pos == doc.GetFieldRange(*dropCap).End && pos.Offset < doc.GetParLength(pos.Par) - 1;
  return beside ? TDocPos{pos.Par, 0} : pos;
}

TFragment WithDropCap(TDocEditing& doc, TFragment range) {
  // An empty range is a mere position and doesn't move.
  if (range.Start < range.End) range.Start = BeforeDropCap(doc, range.Start);
  return range;
}

void TDocEditing::FormatDropCaps(const TList<TField*>& dropCaps, const TDropCapRequest& request) {
  std::vector<int> pars;
  // Paragraphs are collected instead of fields, because BuildDropCap deletes each old field and
  // makes another.
  for (const TField* dropCap : dropCaps) pars.push_back(GetFieldRange(*dropCap).Start.Par);
  if (pars.empty()) {
    for (const TFragment& range : NewSelectionFragment(*this)) pars.push_back(range.Start.Par);
    pars.erase(std::unique(pars.begin(), pars.end()), pars.end());
  }
  for (const int par : pars) BuildDropCap(*this, par, request);
}

void RemoveDropCap(TDocEditing& doc, TField& dropCap) {
  const TFragment range = doc.GetFieldRange(dropCap);
  // Read before the field goes: the letters get the look of the text behind them, and so lose
  // their size and offset.
  const TCharFormat following = doc.Pars[range.End.Par]->GetPlainFormat(range.End.Offset + 1);
  doc.InvalidateFromPar(range.Start.Par);
  doc.DeleteField(dropCap);
  if (range.Start.Par == range.End.Par && !IsFragmentEmpty(range)) {
    doc.FormatParText(range.Start.Par, range.Start.Offset, range.End.Offset, following);
  }
}

void RemoveInvalidDropCaps(TDocEditing& doc, int first, int last) {
  for (const int par : {first, last}) {
    if (par >= doc.Pars.Count()) continue;
    doc.Pars[par]->Normalize();
    if (!doc.Pars[par]->Has(pfFields)) continue;
    // Collected first, because removing a drop cap changes the content that is being walked
    // through.
    std::vector<TField*> dropCaps;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      if (field && field->Kind == fkDropCap) dropCaps.push_back(field);
    }
    for (TField* dropCap : dropCaps) {
      const auto [start, end] = doc.GetFieldRange(*dropCap);
      // Valid is only the first drop cap of a paragraph, beginning at its start and ending within
      // it, over characters that may stand in one.
      const bool valid =
          dropCap == dropCaps[0] && start.Offset == 0 && end.Par == par && CanHaveDropCap(doc, par, end.Offset);
      if (!valid) RemoveDropCap(doc, *dropCap);
    }
  }
}

namespace {

void RemoveDropCaps(TDocEditing& doc) {
  const TList<TField*> dropCaps = doc.GetSelectionContext().DropCaps;
  for (TField* dropCap : dropCaps) RemoveDropCap(doc, *dropCap);
}

}  // namespace

TSavedDropCap SaveDropCapForEdit(TDocEditing& doc, const TDocPos& pos) {
  TField* dropCap = doc.Pars[pos.Par]->GetDropCap();
  if (!dropCap || pos >= doc.GetFieldRange(*dropCap).End) return {};
  // Everything needed to restore it is copied before the removal deletes the field and changes the
  // letters' format.
  const TSavedDropCap saved{pos.Par, dropCap->End.Offset, dropCap->DropCap, doc.Pars[pos.Par]->GetPlainFormat(0)};
  RemoveDropCap(doc, *dropCap);
  return saved;
}

void RestoreDropCapAfterEdit(TDocEditing& doc, const TSavedDropCap& saved) {
  // A paragraph below 0 means that nothing was saved, so callers can pass on any result without a
  // test.
  if (saved.Par < 0 || !CanHaveDropCap(doc, saved.Par, saved.Count) || doc.Pars[saved.Par]->GetDropCap()) return;
  // The saved size is used as it was; a caller whose lines have changed must call FitDropCap
  // afterwards.
  MarkDropCap(doc, saved.Par, saved.Count, saved.Record, saved.Format);
}

// --- The actions

void TDocActions::FormatDropCaps(const TList<TField*>& dropCaps, const TDropCapRequest& request) {
  Run(daDropCaps, [&] { doc_.FormatDropCaps(dropCaps, request); });
}

void TDocActions::RemoveDropCaps() {
  // The leading colons reach the function above; without them the name would mean this method.
  Run(daDropCaps, [&] { ::RemoveDropCaps(doc_); });
}
