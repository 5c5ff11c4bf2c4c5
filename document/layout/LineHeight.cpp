// What a line needs once its characters are placed: their alignment between the margins, and its height.
#include "document/layout/LineFormatter.h"
#include "document/model/BorderThickness.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"
#include "foundation/settings/GeneralOptions.h"

namespace {

int32_t GetTextHeight(const TPar& par, int32_t ascent, int32_t textAscent, int32_t descent) {
  const int32_t spacing = par.Format[ppLineSpacing];
  const int32_t height = ToTwips(ascent + descent);
  if (par.Format[ppLineSpacingMultiple] != 0) {
    // Only the height of the text is multiplied, not that of pictures and raised letters.
    const int32_t extra = spacing == 240 ? 0 : MulDiv(ToTwips(textAscent + descent), spacing - 240, 240);
    // Spacing below 240 makes the extra negative, so a floor of 1 keeps the line from vanishing.
    return std::max(1, height + extra);
  }
  // Negative spacing is an exact height, even if the characters are taller; positive spacing is a
  // minimum, and 0 leaves the natural height.
  return spacing < 0 ? -spacing : std::max(height, spacing);
}

// Whether the paragraph begins here, as the reader sees it.
bool IsFirstTextLine(const TLine& line) {
  const auto& lines = line.Par->Lines;
  if (line.Has(lfJoinedPrevious)) return true;
  if (line.FirstCode == scSectionBreak || line.FirstCode == scColumnBreak || line.FirstCode == scPageBreak)
    return false;
  if (line.Index == 0 || line.Has(lfFirstRow)) return true;
  // The second line counts as the first when the one before holds just a drop cap or a lone break.
  return line.Index == 1 && (lines[0]->Has(lfDropCapLine) || (lines[0]->CharCount == 1 && lines[0]->EndsWithBreak()));
}

}  // namespace

int32_t TLine::GetSpaceAbove() const {
  const TPar* par = Par;
  if (par->Has(pfGenerated) || !IsFirstTextLine(*this)) return 0;
  int32_t space = par->SpaceBefore;
  if (par->Format[ppBorders] > 0) {
    const int index = par->GetIndex();
    int first, last;
    par->Doc->GetBorderGroupRange(index, first, last);
    // Only the first paragraph of a border group draws its top side; the others draw the side
    // between, so a shared border isn't counted twice.
    const TBorder& border = GetBorderSet(par->Format[ppBorders])[index == first ? sideTop : sideBetween];
    if (border.IsVisible()) space += BorderThickness(border) + border.Space;
  }
  return space;
}

// Takes the ascents as arguments, so a height can be worked out without changing the line. A list
// number can raise the ascents, but not the descent.
int32_t GetRowHeight(const TLine& line, int32_t ascent, int32_t textAscent, int32_t descent) {
  if (line.ShowsListNumber()) {
    const TLine& number = *line.Par->NumberPar->Lines[0];
    ascent = std::max(ascent, number.Ascent);
    textAscent = std::max(textAscent, number.TextAscent);
  }
  return GetTextHeight(*line.Par, ascent, textAscent, descent) + line.GetSpaceAbove();
}

void TLine::SetHeight() {
  if (Has(lfDropCapLine)) {
    const int32_t offset = Par->GetDropCap()->DropCap.VerticalOffset;
    // A negative offset is an exact height for the drop cap, in place of its own.
    Height = (offset < 0 ? -offset : ToTwips(Ascent + Descent)) + GetSpaceAbove();
    return;
  }
  if (ShowsListNumber()) {
    const TLine& number = *Par->NumberPar->Lines[0];
    // The raised ascents are stored in the line, not just used for its height; GetRowHeight takes
    // the same maximum again, which changes nothing.
    Ascent = std::max(Ascent, number.Ascent);
    TextAscent = std::max(TextAscent, number.TextAscent);
  }
  Height = GetRowHeight(*this, Ascent, TextAscent, Descent);
  if (IsLastOfPar() || Has(lfLastRow)) Height += Par->GetBorderBelow() + Par->SpaceAfter;
}

// --- Alignment

void TLineFormatter::AlignPiece(TLine& line) {
  // One more than the characters: the last boundary is the right edge of the line.
  xs_.resize(static_cast<size_t>(line.CharCount) + 1);
  line.Positions.Read(xs_);
  Align(line);
  line.Positions.Assign(xs_);
}

void TLineFormatter::Align(const TLine& line) {
  // Without a width limit there is no right margin to align to.
  if (line.CharCount == 0 || line.Width >= NoWidthLimit || line.Has(lfDropCapLine)) return;
  int32_t alignment = par_.Format[ppAlignment];
  if (line.Has(lfHorizontalRule)) {
    const TContentItem item = par_.Content.ItemAt(par_.CharToUnit(line.FirstChar));
    const TShape* rule = item.IsTag(tkShape) ? TShape::FromHandle(item.Value) : nullptr;
    alignment = rule ? rule->Props.GetProp(spRuleAlign) : 0;
    if (alignment < paLeft || alignment > paRight) alignment = paLeft;
  }
  if (alignment == paLeft) return;

  const std::u16string_view text(text_.data() + line.FirstChar, static_cast<size_t>(line.CharCount));
  int32_t end = line.CharCount;  // of what is seen
  while (end > 0 && text[static_cast<size_t>(end) - 1] >= scParEnd && text[static_cast<size_t>(end) - 1] <= scPageBreak)
    end--;
  while (end > 0 && text[static_cast<size_t>(end) - 1] == u' ') end--;
  int32_t* const x = xs_.data();
  // Trailing breaks and blanks hang over the margin, so room is measured from the last visible
  // character. An overfull line gets 0 and isn't pushed to the left.
  const int32_t room = std::max(0, ToMeasure(line.Width) - x[end]);
  if (alignment != paJustify) {
    const int32_t shift = alignment == paCenter ? room / 2 : room;
    for (int32_t i = 0; i <= line.CharCount; i++) x[i] += shift;
    return;
  }
  // The last line of a justified paragraph stays as it is.
  if (line.EndChar() >= par_.Length()) return;
  if (text.back() == scLineBreak && !(GeneralOptions.FlagsDOn & goJustifyBrokenLines)) return;

  // The blanks between the words behind the last tab grow.
  int32_t from = 0;
  // Leading blanks keep their width, so an indent made of them doesn't grow.
  while (from < end && (text[static_cast<size_t>(from)] == u' ' || text[static_cast<size_t>(from)] == scNoBreakSpace))
    from++;
  for (int32_t i = from; i < end; i++) {
    // Stretching in front of a tab would move the text off its tab stop.
    if (text[static_cast<size_t>(i)] == scTab) from = i + 1;
  }
  const auto grows = [&](int32_t i) {
    if (text[static_cast<size_t>(i)] == u' ') return true;
    return text[static_cast<size_t>(i)] == scNoBreakSpace && (GeneralOptions.FlagsDOn & goStretchNoBreakSpaces) &&
           std::u16string_view(u"!,.:;?").find(text[static_cast<size_t>(i) + 1]) == std::u16string_view::npos;
  };
  int32_t blanks = 0, met = 0;
  // Stops before the last visible character, so looking at the one behind a no-break space stays
  // within the text.
  for (int32_t i = from; i < end - 1; i++) blanks += grows(i) ? 1 : 0;
  if (blanks == 0) return;
  int32_t shift = 0;
  for (int32_t i = from + 1; i < line.CharCount; i++) {
    // The shift is worked out from the total each time, so rounding errors don't add up: 100 over
    // 3 blanks gives 33, 67 and 100. Once all are met, trailing blanks don't grow.
    if (met < blanks && grows(i - 1)) shift = MulDiv(++met, room, blanks);
    x[i] += shift;
  }
  x[line.CharCount] += shift;
}
