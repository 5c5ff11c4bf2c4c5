// The picture of a ruler: the strip with its scale, and on the horizontal one cells, gaps, tab stops and indents.
#include "foundation/graphics/DrawUtils.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/docwindow/rulers/RulerFace.h"
#include "ui/framework/Screen.h"

namespace {

// One for each TMeasureUnit.
constexpr struct TScale {
  int Step;  // hundredths of the unit between numbers
  int LeastStepPixels, Divisions;
  bool HalfTicks;
} Scales[] = {{100, 16, 4, true}, {100, 16, 8, true}, {3600, 20, 6, false}, {600, 16, 6, false}, {2000, 16, 10, true}};
constexpr int LeastTickPixels = 6, LeastDefaultTabPixels = 10;

// The small font of the numbers, for as long as they are drawn.
class TNumberFont {
 public:
  TNumberFont(HDC dc, bool upright, COLORREF color) : dc_(dc), saved_(SaveDC(dc)) {
    LOGFONTW font{.lfHeight = -LookPixels(10), .lfEscapement = upright ? 900 : 0, .lfOrientation = upright ? 900 : 0};
    GetInterfaceFont().FaceName.copy(font.lfFaceName, LF_FACESIZE - 1);
    SelectObject(dc, font_ = CreateFontIndirectW(&font));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, color);
  }
  ~TNumberFont() {
    RestoreDC(dc_, saved_);
    DeleteObject(font_);
  }
  TNumberFont(const TNumberFont&) = delete;
  TNumberFont& operator=(const TNumberFont&) = delete;

 private:
  const HDC dc_;
  const int saved_;
  HFONT font_;
};

}  // namespace

void TRulerFace::Paint(TCanvas& canvas, const TRulerMarks& marks) const {
  const auto fill = [&](TColorRole role, const RECT& rect) { canvas.FillRectWithColor(state_.Colors[role], rect); };
  fill(crRuler, {0, 0, state_.Size.cx, state_.Size.cy});
  if (!state_.IsDraft() && !state_.HidesWhiteSpace) fill(crRulerMargins, InStrip(state_.PageStart, state_.PageEnd));
  fill(crRulerCenter, InStrip(TextStart, TextEnd));
  PaintScale(canvas);
  if (state_.Vertical) return;
  for (const auto& [from, to] : state_.CellBounds) {
    const int start = PlaceOf(from - state_.CellLeftInset);
    fill(crRulerMargins, InStrip(start, std::max(start + Look().Line, PlaceOf(to - state_.CellLeftInset))));
  }
  PaintGaps(canvas);
  if (!state_.RowEndOnly) {
    if (marks.IndentsBefore) PaintIndents(canvas, *marks.IndentsBefore, true, true);
    PaintIndents(canvas, state_.Indents, state_.MixedLeft, state_.MixedRight);
    PaintTabs(canvas, marks);
  }
  PaintSelector(canvas);
}

// Numbers and ticks count in both directions from where the text begins.
void TRulerFace::PaintScale(TCanvas& canvas) const {
  const TScale& scale = Scales[state_.Unit];
  const auto pixels = [&](int hundredths) { return ToPixels(UnitToTwips(hundredths, state_.Unit)); };
  int step = scale.Step, divisions = scale.Divisions;
  while (pixels(step) < LookPixels(scale.LeastStepPixels)) step *= 2;
  while (divisions > 1 && pixels(scale.Step / divisions) < LookPixels(LeastTickPixels)) {
    divisions = divisions == 6 ? 2 : divisions / 2;
  }
  const bool vertical = state_.Vertical, margins = !state_.IsDraft() && !state_.HidesWhiteSpace;
  const int origin = TextStart + ToPixels(Column.Start), length = vertical ? state_.Size.cy : state_.Size.cx;
  const int from = margins ? state_.PageStart : TextStart, to = margins ? state_.PageEnd : TextEnd;
  const RECT strip = InStrip(from, to);
  const int middle = vertical ? (strip.left + strip.right) / 2 : (strip.top + strip.bottom) / 2;

  std::vector<int> taken;  // numbers give way to markers
  if (!vertical && !state_.RowEndOnly) {
    taken = {PlaceOf(state_.Indents.Left), PlaceOfRightIndent(state_.Indents.Right)};
    for (const TTabStop& stop : GetTabs()) taken.push_back(PlaceOf(stop.Position));
  }

  const HDC dc = canvas.GetHandle();
  const COLORREF ink = state_.Colors[crRulerText];
  const TNumberFont font(dc, vertical, ink);
  for (const int direction : {1, -1}) {
    for (int n = 1;; n++) {
      const int at = origin + direction * ToPixels(UnitToTwips(n * step, state_.Unit) / divisions);
      if (direction > 0 ? at >= std::min(to, length + LookPixels(8)) : at <= std::max(from, -LookPixels(8))) break;
      if (n % divisions != 0) {
        const int size = LookPixels(scale.HalfTicks && 2 * (n % divisions) == divisions ? 5 : 2);
        const int near = middle - size / 2, end = at + Look().Line;
        FillRectWithColor(dc, vertical ? RECT{near, at, near + size, end} : RECT{at, near, end, near + size},
                          MixColors(state_.Colors[crRulerCenter], ink, 170));
        continue;
      }
      const std::u16string text = Utf8ToWide(std::to_string(n / divisions * step / 100));
      SIZE size;
      GetTextExtentPoint32W(dc, text.data(), static_cast<int>(text.size()), &size);
      if (at + size.cx / 2 > to + LookPixels(2) || at - size.cx / 2 < from - LookPixels(2)) continue;
      if (std::ranges::any_of(taken, [&](int place) { return std::abs(place - at) < size.cx / 2 + LookPixels(4); }))
        continue;
      const int across = middle - size.cy / 2;
      TextOutW(dc, vertical ? across : at - size.cx / 2, vertical ? at + size.cx / 2 : across, text.data(),
               static_cast<int>(text.size()));
    }
  }
}

void TRulerFace::PaintGaps(TCanvas& canvas) const {
  const TMetrics metrics = Metrics();
  for (int column = 0; column + 1 < state_.Section.ColumnCount; column++) {
    const auto [start, end] = GetGap(column);
    canvas.FillRectWithColor(state_.Colors[crRuler], InStrip(start - metrics.GapEdgeReach, end + metrics.GapEdgeReach));
    canvas.FillRectWithColor(state_.Colors[crRulerMargins], InStrip(start, end));
    if (state_.Section.EqualWidth || end - start <= metrics.Grip) continue;
    const int left = (start + end - metrics.Grip) / 2;
    const int top = (metrics.StripTop + metrics.StripBottom - metrics.Grip + 1) / 2;
    for (int x = left; x < left + metrics.Grip; x += 2 * metrics.Line) {
      for (int y = top; y < top + metrics.Grip; y += 2 * metrics.Line) {
        canvas.FillRectWithColor(state_.Colors[crRulerCenter], {x, y, x + metrics.Line, y + metrics.Line});
      }
    }
  }
}

// --- Tab stops

void TRulerFace::PaintTab(TCanvas& canvas, const RECT& rect, TTabKind kind, TColorRole role) const {
  const int stroke = 2 * Look().Line;
  const auto fill = [&](const RECT& part) { canvas.FillRectWithColor(state_.Colors[role], part); };
  const int stem = kind == tkRight                         ? rect.right - stroke
                   : kind == tkCenter || kind == tkDecimal ? (rect.left + rect.right - stroke) / 2
                                                           : rect.left;
  fill({stem, rect.top, stem + stroke, rect.bottom});
  fill({rect.left, rect.bottom - stroke, rect.right, rect.bottom});
  if (kind == tkDecimal) fill({rect.right - stroke, rect.top, rect.right, rect.top + stroke});
}

void TRulerFace::PaintTabs(TCanvas& canvas, const TRulerMarks& marks) const {
  const auto paint = [&](int32_t position, TTabKind kind, TColorRole role) {
    if (position != Unset) PaintTab(canvas, GetTabRect(PlaceOf(position), kind), kind, role);
  };
  int32_t last = 0;
  for (int i = 0; i < GetTabs().Count(); i++) {
    const TTabStop& stop = GetTabs()[i];
    paint(stop.Position, stop.Kind, i == marks.DraggedTab ? crGreyTabStops : crTabStops);
    if (i == marks.DraggedTab) paint(marks.DraggedTabPos, stop.Kind, crTabStops);
    last = std::max(last, stop.Position);
  }
  paint(marks.NewTabPos, TTabKind(state_.TabKind), crNewTabStops);

  const int32_t width = state_.DefaultTabWidth;
  if (state_.Tabs == Unset || ToPixels(width) < LookPixels(LeastDefaultTabPixels)) return;
  const int top = Metrics().StripBottom + Look().Line;
  for (int32_t stop = (last / width + 1) * width; stop <= GetParWidth(); stop += width) {
    canvas.FillRectWithColor(state_.Colors[crGreyTabStops],
                             {PlaceOf(stop), top, PlaceOf(stop) + Look().Line, top + LookPixels(3)});
  }
}

void TRulerFace::PaintSelector(TCanvas& canvas) const {
  RECT square{0, 0, GetRulerThickness(), GetRulerThickness()};
  canvas.FillRectWithColor(state_.Colors[crRuler], square);
  const auto kind = TTabKind(state_.TabKind);
  RECT glyph = GetTabRect(0, kind);
  OffsetRect(&glyph, (square.right - glyph.left - glyph.right) / 2, (square.bottom - glyph.top - glyph.bottom) / 2);
  InflateRect(&square, -LookPixels(3), -LookPixels(3));
  FillRoundRect(canvas.GetHandle(), square, Look().Radius, state_.Colors[crRulerCenter], state_.Colors[crRulerMargins]);
  PaintTab(canvas, glyph, kind, crTabStops);
}

// --- Indents

void TRulerFace::PaintIndents(TCanvas& canvas, const TIndents& indents, bool greyLeft, bool greyRight) const {
  const TMetrics metrics = Metrics();
  const int half = metrics.MarkerWidth / 2, middle = metrics.StripBottom - metrics.MarkerHeight;
  const auto draw = [&](bool grey, std::initializer_list<POINT> points) {
    canvas.Pen.SetColor(state_.Colors[grey ? crGreyTabStops : crRulerText]);
    canvas.Brush.SetColor(MixColors(state_.Colors[crRulerMargins], state_.Colors[crRulerCenter], grey ? 0 : 170));
    Polygon(canvas.GetHandle(), points.begin(), static_cast<int>(points.size()));
  };
  const auto pentagon = [&](bool grey, int x, int tip, int base) {
    const int shoulder = tip + (base > tip ? half : -half);
    draw(grey, {{x, tip}, {x + half, shoulder}, {x + half, base}, {x - half, base}, {x - half, shoulder}});
  };
  const int left = PlaceOf(indents.Left), base = metrics.StripBottom - 1, box = base + metrics.BoxHeight - 1;
  pentagon(greyLeft, PlaceOf(indents.Left + indents.First), middle - 1, middle - metrics.MarkerHeight);
  pentagon(greyLeft, left, middle, base);
  draw(greyLeft, {{left - half, base}, {left + half, base}, {left + half, box}, {left - half, box}});
  pentagon(greyRight, PlaceOfRightIndent(indents.Right), middle, base);
}
