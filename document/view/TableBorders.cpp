// The borders of a table's cells. Where two cells meet, the heavier border is drawn; equal ones run through, and
// corners are filled.
#include <algorithm>
#include <map>

#include "document/view/PagePainter.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/settings/ViewOptions.h"

namespace {

// A piece of one side of a cell; From and To lie along the line.
struct TSegment {
  int From, To;
  TBorder Border;
  const TTableCell* Cell;
  int Thickness;
};
using TBorderLines = std::map<int, std::vector<TSegment>>;  // by the pixel row or column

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

// How thick the line at `position` is where another one at `at` meets it.
int ThicknessAt(const TBorderLines& lines, int position, int at) {
  const auto line = lines.find(position);
  int thickness = 0;
  if (line == lines.end()) return 0;
  for (const TSegment& segment : line->second) {
    if (segment.From <= at && at <= segment.To && segment.Border.IsVisible()) {
      thickness = std::max(thickness, segment.Thickness);
    }
  }
  return thickness;
}

}  // namespace

void TPagePainter::PaintBorders(TTableBox& table, const std::vector<TCellPlace>& cells, bool dimmed) {
  const bool gridlines = doc_.ShowsGridlines || (OnScreen() && !doc_.PrintPreview && ViewOptions.Flags & voGridlines);
  TBorderLines across, down;
  for (const TCellPlace& place : cells) {
    const TTableCell* cell = place.Cell->Cell();
    if (!cell) continue;
    const RECT& r = place.Rect;
    const auto add = [&](TBorderLines& lines, int position, int from, int to, TBorderSide side) {
      const TBorder& border = cell->Borders[side];
      const bool drawn = border.Style == Unset ? !OnScreen() : border.IsVisible() || gridlines;
      if (from >= to || !drawn) return;
      const int pixels = &lines == &down ? doc_.TwipsToPixelsX(border.Width) : doc_.TwipsToPixelsY(border.Width);
      lines[position].push_back({from, to, border, cell, border.IsVisible() ? std::max(1, pixels) : 1});
    };
    add(down, r.left, r.top, r.bottom, sideLeft);
    add(down, r.right, r.top, r.bottom, sideRight);
    add(across, r.top, r.left, r.right, sideTop);
    add(across, r.bottom, r.left, r.right, sideBottom);
  }
  for (TBorderLines* lines : {&across, &down}) {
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
      for (TSegment segment : line) {
        const TBorderLines& crossing = vertical ? across : down;
        const int before = std::min(segment.Thickness, ThicknessAt(crossing, segment.From, position));
        const int behind = std::min(segment.Thickness, ThicknessAt(crossing, segment.To, position));
        segment.From -= before / 2;
        segment.To += behind - behind / 2;
        bars.push_back({segment, position, vertical});
      }
    }
  }
  std::stable_sort(bars.begin(), bars.end(),
                   [](const TBar& a, const TBar& b) { return Compare(a.Segment, b.Segment) < 0; });

  for (const TBar& bar : bars) {
    const TSegment& s = bar.Segment;
    const int low = bar.Position - s.Thickness / 2, high = low + s.Thickness;
    const RECT rect = bar.Vertical ? RECT{low, s.From, high, s.To} : RECT{s.From, low, s.To, high};
    if (IsOutside(rect)) continue;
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
      Fill(rect, automatic ? AutoTextColor(dimmed) : ColorManager->AdaptColor(s.Border.Color));
    } else if (!OnScreen()) {
      for (int at = s.From; at < s.To; at += 2) Fill(along(at, at + 1, 0), ColorManager->AdaptColor(0x808080));
    } else if (bar.Vertical) {
      screen_->DrawPatternVLine(low, s.From, s.To - 1, TServiceBitmap::SparseDots, ColorManager->AdaptColor(0x808080));
    } else {
      screen_->DrawPatternHLine(s.From, s.To - 1, low, TServiceBitmap::SparseDots, ColorManager->AdaptColor(0x808080));
    }
  }
}
