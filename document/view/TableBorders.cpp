// The borders of a table's cells. Where two cells meet, the heavier border is drawn; equal ones run through, and
// corners are filled.
#include <algorithm>
#include <map>

#include "document/view/BorderLines.h"
#include "document/view/PagePainter.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/settings/ViewOptions.h"

namespace {

// A piece of one side of a cell; From and To lie along the line.
struct TSegment {
  int From, To;
  TBorder Border;
  const TTableCell* Cell;
  TBorderLines Lines;
  bool Turned;  // its outer edge is the right or lower one
  bool Raised;  // its middle pixel lies above the place: below, it would hide the accents of capitals

  int Thickness() const { return std::max(1, Lines.Thickness()); }
  int Start() const { return -((Thickness() + Raised) / 2); }  // from its place
};
using TGridLines = std::map<int, std::vector<TSegment>>;  // by the pixel row or column

// Above 0 when a is drawn over b. Grid lines, where there is no border, give way to everything.
int Compare(const TSegment& a, const TSegment& b) { return CompareBorderWeight(a.Border, b.Border, a.Cell, b.Cell); }

// Leaves pieces that don't overlap.
void Resolve(std::vector<TSegment>& line) {
  std::sort(line.begin(), line.end(), [](const TSegment& a, const TSegment& b) { return a.From < b.From; });
  std::vector<int> cuts;
  for (const TSegment& segment : line) {
    cuts.push_back(segment.From);
    cuts.push_back(segment.To);
  }
  std::sort(cuts.begin(), cuts.end());
  cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());

  std::vector<TSegment> result;
  std::vector<const TSegment*> here;
  auto next = line.begin();
  for (size_t i = 0; i + 1 < cuts.size(); i++) {
    std::erase_if(here, [&](const TSegment* segment) { return segment->To <= cuts[i]; });
    for (; next != line.end() && next->From <= cuts[i]; ++next) here.push_back(&*next);
    const TSegment* best = nullptr;
    for (const TSegment* segment : here) {
      if (!best || Compare(*segment, *best) > 0) best = segment;
    }
    if (!best) continue;
    if (!result.empty() && result.back().To == cuts[i] && result.back().Border == best->Border) {
      result.back().To = cuts[i + 1];
    } else {
      result.push_back(*best);
      result.back().From = cuts[i];
      result.back().To = cuts[i + 1];
    }
  }
  line = std::move(result);
}

// The visible borders on both sides of a place of a line. Either may be missing.
struct TMeeting {
  const TSegment *Before = nullptr, *Behind = nullptr;

  const TSegment* Thicker() const {
    return !Before || (Behind && Behind->Thickness() > Before->Thickness()) ? Behind : Before;
  }
};

TMeeting FindAt(const TGridLines& lines, int position, int at) {
  TMeeting found;
  const auto line = lines.find(position);
  if (line == lines.end()) return found;
  for (const TSegment& segment : line->second) {
    if (!segment.Border.IsVisible()) continue;
    if (segment.From < at && at <= segment.To) found.Before = &segment;
    if (segment.From <= at && at < segment.To) found.Behind = &segment;
  }
  return found;
}

// How far one of a border's lines reaches from the place where the border ends at another one. It stops at the first
// line that it comes to; round a corner each line of one border leads to one of the other.
int ReachAt(const TMeeting& other, int line, int count, bool atStart) {
  const TSegment* met = other.Thicker();
  if (!met) return 0;
  const TBorderLines& lines = met->Lines;
  int passed = 0;
  if (!other.Before || !other.Behind) passed = count == 1 ? lines.Count - 1 : other.Before ? line : count - 1 - line;
  passed = std::min(passed, lines.Count - 1);
  const int thickness = lines.Thickness(), edge = met->Start();
  const int reach = met->Turned == atStart ? lines.Inner(passed) : thickness - lines.Outer(lines.Count - 1 - passed);
  return atStart ? edge + thickness - reach : edge + reach;
}

// The line between a cell and the row above or below it, as that one has it.
TBorder LineOfNeighbour(TDocModel& doc, const TCellBox& cell, TBorderSide side) {
  const TTable& table = doc.GetTable(cell.CellRange.Start.Par);
  const int row = side == sideTop ? cell.Row->RowNumber - 1 : cell.MergeLastRow + 1;
  if (row < 0 || row >= static_cast<int>(table.Rows.size())) return {};
  const TTableRow& other = *table.Rows[static_cast<size_t>(row)].Row;
  const int index = other.FindColumn(cell.Cell()->RightEdge);
  return index < 0 ? TBorder()
                   : other.Cells[static_cast<size_t>(index)].Borders[side == sideTop ? sideBottom : sideTop];
}

}  // namespace

void TPagePainter::PaintBorders(TTableBox& table, const std::vector<TCellPlace>& cells, bool dimmed) {
  const bool gridlines = doc_.ShowsGridlines || (OnScreen() && !doc_.PrintPreview && ViewOptions.Flags & voGridlines);
  TGridLines across, down;
  LONG top = INT_MAX, bottom = INT_MIN;
  for (const TCellPlace& place : cells) {
    top = std::min(top, place.Rect.top);
    bottom = std::max(bottom, place.Rect.bottom);
  }
  for (const TCellPlace& place : cells) {
    const TTableCell* cell = place.Cell->Cell();
    if (!cell) continue;
    const RECT& r = place.Rect;
    const auto add = [&](TGridLines& lines, int position, int from, int to, TBorderSide side) {
      // Where a page cuts the table, both parts have the line that perhaps only one of the two rows names.
      const bool isCut = (side == sideTop && table.PreviousPart && r.top == top) ||
                         (side == sideBottom && table.NextPart && r.bottom == bottom);
      const TBorder border = isCut && cell->Borders[side].Style != Unset && !cell->Borders[side].IsVisible()
                                 ? LineOfNeighbour(doc_, *place.Cell, side)
                                 : cell->Borders[side];
      const bool drawn = border.Style == Unset ? !OnScreen() : border.IsVisible() || gridlines;
      if (from >= to || !drawn) return;
      const bool turned = side == sideRight || side == sideBottom;
      const bool raised = OnScreen() && &lines == &across;
      lines[position].push_back({from, to, border, cell, MeasureBorder(doc_, border), turned, raised});
    };
    add(down, r.left, r.top, r.bottom, sideLeft);
    add(down, r.right, r.top, r.bottom, sideRight);
    add(across, r.top, r.left, r.right, sideTop);
    add(across, r.bottom, r.left, r.right, sideBottom);
  }
  for (TGridLines* lines : {&across, &down}) {
    for (auto& [position, line] : *lines) Resolve(line);
  }

  struct TBar {
    TSegment Segment;
    int Position;
    bool Vertical;
  };
  std::vector<TBar> bars;
  for (const bool vertical : {false, true}) {
    for (const auto& [position, line] : vertical ? down : across) {
      for (const TSegment& segment : line) bars.push_back({segment, position, vertical});
    }
  }
  std::stable_sort(bars.begin(), bars.end(),
                   [](const TBar& a, const TBar& b) { return Compare(a.Segment, b.Segment) < 0; });

  for (const TBar& bar : bars) {
    const TSegment& s = bar.Segment;
    const int thickness = s.Thickness(), low = bar.Position + s.Start(), high = low + thickness;
    const RECT rect = bar.Vertical ? RECT{low, s.From, high, s.To} : RECT{s.From, low, s.To, high};
    if (IsOutside(rect, 5 + thickness)) continue;
    const auto along = [&](int from, int to, int offset) {
      const int at = bar.Position + offset;
      return bar.Vertical ? RECT{at, from, at + 1, to} : RECT{from, at, to, at + 1};
    };
    if (s.Border.Style == Unset) {  // in a sample: the cells that it stands for differ here
      for (int i = -4; i <= 4; i++) {
        Fill(along(s.From + 1, s.To - 1, i), ColorManager->AdaptColor(0x010101 * (228 + 6 * std::abs(i))));
      }
    } else if (s.Border.IsVisible()) {
      const bool automatic = s.Border.Color == AutoColor || dimmed;
      const COLORREF color = automatic ? AutoTextColor(dimmed) : ColorManager->AdaptColor(s.Border.Color);
      const TGridLines& others = bar.Vertical ? across : down;
      const TMeeting start = FindAt(others, s.From, bar.Position), end = FindAt(others, s.To, bar.Position);
      const RECT& first = cells[0].Rect;
      for (int i = 0; i < s.Lines.Count; i++) {
        const int line = s.Turned ? s.Lines.Count - 1 - i : i;
        const int at = low + (s.Turned ? thickness - s.Lines.Inner(line) : s.Lines.Outer(line));
        const int to = at + s.Lines.Inner(line) - s.Lines.Outer(line);
        const int from = s.From + ReachAt(start, i, s.Lines.Count, true);
        const int until = s.To + ReachAt(end, i, s.Lines.Count, false);
        FillBorder({bar.Vertical ? RECT{at, from, to, until} : RECT{from, at, until, to}, color, s.Border.Style,
                    bar.Vertical, static_cast<int>(bar.Vertical ? first.top : first.left)});
      }
    } else if (!OnScreen()) {
      for (int at = s.From; at < s.To; at += 2) Fill(along(at, at + 1, 0), ColorManager->AdaptColor(0x808080));
    } else if (bar.Vertical) {
      screen_->DrawPatternVLine(low, s.From, s.To - 1, TServiceBitmap::SparseDots, ColorManager->AdaptColor(0x808080));
    } else {
      screen_->DrawPatternHLine(s.From, s.To - 1, low, TServiceBitmap::SparseDots, ColorManager->AdaptColor(0x808080));
    }
  }
}
