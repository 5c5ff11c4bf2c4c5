/*
 * Answers questions about a finished line: how it ends, which row and characters it has, which
 * notes it refers to and where it stands on the screen. Line and box point to each other, so
 * removing or replacing a line goes through Detach or TakePlaceOf, which change both sides. Hit
 * tests compare rounded pixels and not the measuring units.
 */
#include "document/layout/Line.h"

#include "document/layout/DocLayout.h"
#include "document/layout/LineFormatter.h"
#include "document/layout/LineItems.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"

namespace {

bool IsPageBreak(char16_t code) { return code == scPageBreak || code == scColumnBreak; }

}  // namespace

TLine::~TLine() { Detach(); }

void TLine::Detach() {
  if (!Box) return;
  TPointers<TLine>& lines = Box->Lines;
  lines.Delete(BoxIndex);
  // The lines behind close the gap, so their stored indices have to follow, or a later Detach
  // would delete a wrong line.
  for (int i = BoxIndex; i < lines.Count(); i++) lines[i]->BoxIndex = i;
  Box = nullptr;
}

void TLine::TakePlaceOf(TLine& old) {
  // With its Box cleared, the old line's destructor finds nothing to detach and leaves the new
  // line in its place.
  Box = std::exchange(old.Box, nullptr);
  BoxIndex = old.BoxIndex;
  if (Box) Box->Lines[BoxIndex] = this;
  Top = old.Top;
  LineNumber = old.LineNumber;
  Flags |= old.Flags & lfPlacement;
}

bool TLine::IsLastOfPar() const { return Par->Lines.Last() == this; }

// --- Breaks

bool TLine::EndsWithBreak() const { return IsPageBreak(LastCode) || LastCode == scLineBreak || Has(lfBreakBeforeMark); }

bool TLine::EndsWithPageBreak() const {
  if (LastCode != scSectionBreak) return IsPageBreak(LastCode) || Has(lfBreakBeforeMark);
  const TSection* section = Par->GetSectionBreak();
  return section && section->Format.BreakKind != sbContinuous;
}

// A break in front of the paragraph mark shares its line with the mark, so two characters are
// expected there and one otherwise.
bool TLine::IsBreakOnly() const { return CharCount == 1 + Has(lfBreakBeforeMark) && EndsWithPageBreak(); }

bool TLine::HasVisibleContent() const {
  // A later line qualifies when nothing but breaks stand before it, so a list number isn't lost to
  // a leading page break.
  if (Index != 0 && !Par->OnlyBreaksBefore(FirstChar)) return false;
  return !IsPageBreak(FirstCode) || IsBreakBeforeMark(*Par, FirstChar);
}

bool TLine::ShowsListNumber() const {
  return Par->NumberPar && Par->NumberPar->GetLineCount() > 0 && !Has(lfDropCapLine) && HasVisibleContent();
}

bool TLine::HasRelativePicture(TBox* box) const {
  if (!Has(lfRelativePicture) || Par->Format[ppInTable] == 1) return false;
  const TBox* column = box->GetPageContainer();
  return column && column->ColumnIndex == -1 && Par->Doc->GetStory(Par->GetIndex()) == stMainText;
}

// --- Its row and its range

TLine* TLine::FirstOfRow() {
  int i = Index;
  while (i > 0 && Par->Lines[i - 1]->Row == Row) i--;
  return Par->Lines[i];
}

TLine* TLine::LastOfRow() {
  int i = Index;
  while (i + 1 < Par->GetLineCount() && Par->Lines[i + 1]->Row == Row) i++;
  return Par->Lines[i];
}

TFragment TLine::GetFragment() const { return MakeParFragment(Par->GetIndex(), FirstChar, EndChar()); }

bool TLine::FindSelectedFragments(const TCompoundFragment& ranges, int& first, int& last) const {
  const TFragment own = GetFragment();
  // Both searches halve the list, so the ranges must be sorted and may not overlap; with no hit,
  // last becomes first - 1.
  const auto begin = std::partition_point(ranges.begin(), ranges.end(),
                                          [&](const TFragment& range) { return range.End <= own.Start; });
  const auto end =
      std::partition_point(begin, ranges.end(), [&](const TFragment& range) { return range.Start < own.End; });
  first = static_cast<int>(begin - ranges.begin());
  last = static_cast<int>(end - ranges.begin()) - 1;
  return begin != end;
}

// Calls back for each reference to a note that ends in the line. Those in a drop cap count with the first row beside
// it.
static void ForNoteRefs(const TLine& line, bool endnotes, const auto& act) {
  if (!line.Par->Has(pfFields)) return;
  // The second line then starts its walk at unit 0, and so covers the drop cap's units and its
  // own.
  const bool behindDropCap = !endnotes && line.Index == 1 && line.Par->Lines[0]->Has(lfDropCapLine);
  for (int32_t unit = behindDropCap ? 0 : line.FirstUnit; unit < line.EndUnit();) {
    const TContentItem item = LineItemAt(line, unit);
    unit = item.EndUnit();
    const TField* ref = item.IsTag(tkFieldEnd) ? TField::FromHandle(item.Value) : nullptr;
    if (ref && ref->Kind == fkNoteRef && ref->Related && ref->Related->Endnote == endnotes) act(*ref);
  }
}

const TField* TLine::GetLastNoteRef(bool endnote) const {
  const TField* last = nullptr;
  ForNoteRefs(*this, endnote, [&](const TField& ref) { last = &ref; });
  return last;
}

void TLine::CollectFieldRanges(bool endnotes, std::unique_ptr<TCompoundFragment>& fragments) const {
  ForNoteRefs(*this, endnotes, [&](const TField& ref) {
    const TFragment note = Par->Doc->GetFieldRange(*ref.Related);
    if (!fragments) {
      fragments = std::make_unique<TCompoundFragment>(note);
    } else if (note.Start.Par == fragments->Last().End.Par + 1) {
      // Notes in neighbouring paragraphs grow into one range: one that ends in paragraph 7 takes
      // in a note that starts in 8.
      fragments->Last().End = note.End;
    } else {
      fragments->Gather(note);
    }
  });
}

// Outside generated paragraphs AddTab searches from the same one unit behind the tab's start; both
// must agree on the stop.
TTabStop TLine::GetTabStop(int32_t n) const { return FindTabStop(*Par, Index, ToTwips(Positions[n] + 1)); }

// --- On the screen

int32_t TDocLayout::MeasureToPixels(int32_t measure) const { return MulDiv(measure, DpiX, 16 * MeasuringDpi); }
int32_t TLine::GetPixelX(int32_t n) const {
  return static_cast<const TDocLayout*>(Par->Doc)->MeasureToPixels(Positions[n]);
}
int32_t TLine::GetTwipsX(int32_t n) const { return ToTwips(Positions[n]); }

int32_t TLine::CharIndexAtX(int32_t pixelX) const {
  int32_t k = 0;
  while (k < CharCount && GetPixelX(k) < pixelX) k++;
  // Between boundaries at 10 and 20, pixel 14 goes back to 10, while 15 stays at 20, as a tie does
  // not step back.
  if (k > 0 && GetPixelX(k) > pixelX && pixelX - GetPixelX(k - 1) < GetPixelX(k) - pixelX) k--;
  // Behind a break the text goes on elsewhere.
  const int32_t marks = Has(lfBreakBeforeMark) ? 2 : IsLastOfPar() || EndsWithBreak() ? 1 : 0;
  // On a last line of 5 characters, mark included, the result is at most 4.
  return std::min(k, std::max(0, CharCount - marks));
}

void TLine::GetColumnBlockChars(int32_t low, int32_t high, int32_t& from, int32_t& to) const {
  from = to = 0;
  if (low > high) std::swap(low, high);
  if (low == high) return;
  const int32_t count = IsLastOfPar() ? std::max(0, CharCount - 1) : CharCount;
  // At either bound a character counts when more than half of it lies on the inner side. For one
  // from 10 to 20, low 14 takes it and 15 doesn't; high 16 takes it and 15 doesn't.
  const auto x = [&](int32_t k) { return GetPixelX(k); };
  while (from < count && (x(from + 1) < low || (x(from) < low && low - x(from) >= x(from + 1) - low))) from++;
  to = from;
  while (to < count && x(to) <= high && !(x(to + 1) > high && x(to + 1) - high >= high - x(to))) to++;
}

int32_t TLine::GetPixelHeight() const {
  const auto& doc = static_cast<const TDocLayout&>(*Par->Doc);
  int32_t height = doc.TwipsToPixelsY(Height);
  if (Box && !Has(lfDropCapLine)) {
    int next = BoxIndex + 1;
    while (next < Box->Lines.Count() && Box->Lines[next]->Has(lfBesideShape) && !Box->Lines[next]->Has(lfRowStart))
      next++;
    if (next < Box->Lines.Count()) {
      // Height and tops are rounded apart, which can leave one pixel between rows. One is added at
      // most, so a real gap stays.
      const int32_t distance = doc.TwipsToPixelsY(Box->Lines[next]->Top) - doc.TwipsToPixelsY(Top);
      if (height < distance) height++;
    }
  }
  return std::max(1, height);
}
