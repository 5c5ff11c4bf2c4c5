#include "document/layout/Line.h"

#include "document/layout/DocLayout.h"
#include "document/layout/LineFormatter.h"

namespace {

bool IsPageBreak(char16_t code) { return code == scPageBreak || code == scColumnBreak; }

}  // namespace

TLine::~TLine() { Detach(); }

void TLine::Detach() {
  if (!Box) return;
  TList<TLine*>& lines = Box->Lines;
  lines.Delete(BoxIndex);
  for (int i = BoxIndex; i < lines.Count(); i++) lines[i]->BoxIndex = i;
  Box = nullptr;
}

void TLine::TakePlaceOf(TLine& old) {
  Box = std::exchange(old.Box, nullptr);
  BoxIndex = old.BoxIndex;
  if (Box) Box->Lines[BoxIndex] = this;
  Top = old.Top;
  LineNumber = old.LineNumber;
  Flags |= old.Flags & lfPlacement;
}

bool TLine::IsLastOfPar() const { return Par->Lines.Last() == this; }

// --- Breaks

bool TLine::EndsWithBreak() const {
  return IsPageBreak(LastCode) || LastCode == scLineBreak || Has(lfBreakBeforeMark);
}

bool TLine::EndsWithPageBreak() const {
  if (LastCode != scSectionBreak) return IsPageBreak(LastCode) || Has(lfBreakBeforeMark);
  const TSection* section = Par->GetSectionBreak();
  return section && section->Format.BreakKind != sbContinuous;
}

bool TLine::IsBreakOnly() const { return CharCount == 1 && EndsWithPageBreak(); }

bool TLine::HasVisibleContent() const {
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
  const auto begin = std::partition_point(ranges.begin(), ranges.end(),
                                          [&](const TFragment& range) { return range.End <= own.Start; });
  const auto end =
      std::partition_point(begin, ranges.end(), [&](const TFragment& range) { return range.Start < own.End; });
  first = static_cast<int>(begin - ranges.begin());
  last = static_cast<int>(end - ranges.begin()) - 1;
  return begin != end;
}

void TLine::CollectFieldRanges(bool endnotes, std::unique_ptr<TCompoundFragment>& fragments) const {
  const TContent& content = Par->Content;
  // References in a drop cap count with the first row beside it.
  const bool behindDropCap = !endnotes && Index == 1 && Par->Lines[0]->Has(lfDropCapLine);
  for (int32_t unit = behindDropCap ? 0 : FirstUnit; unit < EndUnit(); unit = content.ItemAt(unit).EndUnit()) {
    const TContentItem item = content.ItemAt(unit);
    const TField* ref = item.IsTag(tkFieldEnd) ? TField::FromHandle(item.Value) : nullptr;
    if (!ref || ref->Kind != fkNoteRef || !ref->Related || ref->Related->Endnote != endnotes) continue;
    const TFragment note = Par->Doc->GetFieldRange(*ref->Related);
    if (!fragments) {
      fragments = std::make_unique<TCompoundFragment>(note);
    } else if (note.Start.Par == fragments->Last().End.Par + 1) {
      fragments->Last().End = note.End;
    } else {
      fragments->Gather(note);
    }
  }
}

TTabStop TLine::GetTabStop(int32_t n) const {
  TLineFormatter formatter(*Par);
  return FindTabStop(*Par, Index, formatter.ToTwips(Positions[n] + 1));
}

// --- On the screen

// Widths in whole pixels, as the text is drawn, that never stray from the layout by more than about a pixel: blanks and
// tabs take up the difference, or else single characters.
void TLine::UpdateZoomedWidths() {
  const int32_t zoom = Par->Doc->Zoom;
  std::vector<uint16_t>& widths = Par->WidthCache;
  if (widths.size() != static_cast<size_t>(Par->Length()) || Par->WidthZoom != zoom) {
    widths.assign(static_cast<size_t>(Par->Length()), 0);
    Par->WidthZoom = zoom;
    for (TLine* line : Par->Lines) line->Flags &= ~uint32_t{lfZoomedWidths};
  }
  if (Has(lfZoomedWidths)) return;
  Flags |= lfZoomedWidths;

  TLine zoomed(Par);
  zoomed.Index = Index;
  zoomed.Flags = Flags;
  zoomed.Width = Width;
  TLineFormatter formatter(*Par, zoom);
  formatter.StartAt(*this);
  formatter.EndUnit = EndUnit();
  formatter.NeverBreak = true;
  formatter.Format(zoomed);
  formatter.Align(zoomed);

  const bool justified = Par->Format[ppAlignment] == paJustify;
  const bool loose = Par->Format[ppAlignment] == paLeft || Par->Format[ppAlignment] == paCenter;
  const int64_t tolerance = int64_t{16} * zoom * (loose ? 2 : 1);
  const std::u16string& text = formatter.Text();
  int32_t x = MulDiv(Positions[0], zoom, 1600);
  const int64_t startError = int64_t{1600} * x - int64_t{zoom} * Positions[0];
  Left = MulDiv(Positions[0], 1, 16);
  for (int32_t i = 0; i < std::min(CharCount, zoomed.CharCount); i++) {
    const char16_t code = text[static_cast<size_t>(FirstChar + i)];
    const char16_t previous = i > 0 ? text[static_cast<size_t>(FirstChar + i) - 1] : u'\0';
    uint16_t* width = &widths[static_cast<size_t>(FirstChar + i)];
    const int32_t start = x;
    if (code == scTab || (justified && (code == u' ' || code == scNoBreakSpace))) {
      x = std::max(x, MulDiv(Positions[i + 1], zoom, 1600));
    } else {
      x += zoomed.Positions[i + 1] - zoomed.Positions[i];
      const int64_t error = int64_t{1600} * x - int64_t{zoom} * Positions[i + 1] - startError;
      const bool afterBlank = previous == u' ' || previous == scNoBreakSpace;
      if (i > 0 && error >= (afterBlank ? int64_t{16} * zoom : tolerance) && width[-1] > 0) {
        width[-1]--;
        *width = static_cast<uint16_t>(x - start);
        x--;
        continue;
      }
      if (i > 0 && error <= -tolerance) {
        width[-1]++;
        *width = static_cast<uint16_t>(x - start);
        x++;
        continue;
      }
    }
    *width = static_cast<uint16_t>(std::clamp(x - start, 0, 0xFFFF));
  }
}

int32_t TLine::GetCharX(int32_t n) {
  UpdateZoomedWidths();
  int32_t width = 0;
  for (int32_t i = 0; i < n; i++) width += Par->WidthCache[static_cast<size_t>(FirstChar + i)];
  return Left + MulDiv(width, 100, Par->Doc->Zoom);
}

int32_t TLine::CharIndexAtX(int32_t x) {
  int32_t before = 0;
  for (int32_t k = 0; k < CharCount; k++) {
    const int32_t here = GetCharX(k);
    if (here >= x) return k > 0 && x - before < here - x ? k - 1 : k;
    before = here;
  }
  return IsLastOfPar() ? std::max(0, CharCount - 1) : CharCount;
}

void TLine::GetColumnBlockChars(int32_t low, int32_t high, int32_t& from, int32_t& to) {
  from = to = 0;
  if (low > high) std::swap(low, high);
  if (low == high) return;
  const int32_t count = IsLastOfPar() ? std::max(0, CharCount - 1) : CharCount;
  const auto x = [&](int32_t k) { return Par->Doc->ScaleByZoom(GetCharX(k)); };
  while (from < count && (x(from + 1) < low || (x(from) < low && low - x(from) >= x(from + 1) - low))) from++;
  to = from;
  while (to < count && x(to) <= high && !(x(to + 1) > high && x(to + 1) - high >= high - x(to))) to++;
}

int32_t TLine::GetPixelHeight() const {
  const TDocModel& doc = *Par->Doc;
  int32_t height = doc.TwipsToPixelsY(Height);
  if (Box && !Has(lfDropCapLine)) {
    int next = BoxIndex + 1;
    while (next < Box->Lines.Count() && Box->Lines[next]->Has(lfBesideShape) && !Box->Lines[next]->Has(lfRowStart))
      next++;
    if (next < Box->Lines.Count()) {
      const int32_t distance = doc.TwipsToPixelsY(Box->Lines[next]->Top) - doc.TwipsToPixelsY(Top);
      if (height < distance) height++;
    }
  }
  return std::max(1, height);
}
