// A ruler as it looks in one state: where its parts lie, what is under a point, and the picture of it.
// Places along the ruler are pixels, lengths twips.
#pragma once

#include <optional>
#include <string>

#include "foundation/graphics/Canvas.h"
#include "foundation/managers/Tabs.h"
#include "ui/docwindow/rulers/RulerState.h"

// clang-format off
enum TRulerZone : uint8_t {
  rzNone, rzTabKind,
  rzLeftMargin, rzLeftMarginEdge, rzText, rzRightMarginEdge, rzRightMargin,
  rzFirstIndent, rzHangingIndent, rzLeftIndent, rzRightIndent,  // the left one is the box under the hanging one
  rzTabStop, rzTextColumn,                                      // above and below the text's strip
  rzTopMargin, rzTopMarginEdge, rzBottomMargin, rzBottomMarginEdge,
  rzColumnGap, rzColumnEnd, rzColumnWidth, rzColumnStart,       // the width is set by a grip in the gap's middle
  rzTableCell,
};
// clang-format on

struct TRulerHit {
  TRulerZone Zone = rzNone;
  int Offset = 0;     // of the point from the exact line of what it is on
  int Index = Unset;  // of the tab stop, or of the column before the gap
};

// What the mouse adds to the picture.
struct TRulerMarks {
  std::optional<TIndents> IndentsBefore;  // of a drag
  int DraggedTab = -1;
  int32_t DraggedTabPos = Unset;  // Unset: it would be removed
  int32_t NewTabPos = Unset;      // that a click would add
  bool operator==(const TRulerMarks&) const = default;
};

int GetRulerThickness();

class TRulerFace {
 public:
  explicit TRulerFace(const TRulerState& state);

  int TextStart, TextEnd;  // between the margins; on the vertical one, perhaps a header's or footer's band
  TColumnExtent Column;    // the caret's

  int ToPixels(int32_t twips) const { return MulDiv(twips, state_.Dpi, 1440); }
  int32_t ToTwips(int pixels) const { return MulDiv(pixels, 1440, state_.Dpi); }
  // Indents and tab stops count from the left edge of the caret's column or cell, the right indent from its right edge.
  int PlaceOf(int32_t length) const { return TextStart + ToPixels(Column.Start + state_.CellLeftInset + length); }
  int32_t LengthAt(int place) const { return ToTwips(place - TextStart) - Column.Start - state_.CellLeftInset; }
  int32_t GetParWidth() const { return Column.Width - state_.CellLeftInset - state_.CellRightInset; }
  int PlaceOfRightIndent(int32_t indent) const { return PlaceOf(GetParWidth() - indent); }
  std::pair<int, int> GetGap(int column) const;  // behind it
  const TTabTable& GetTabs() const { return TabManager->GetTable(state_.Tabs); }

  TRulerHit HitTest(POINT point) const;
  std::string GetHint(const TRulerHit& hit) const;
  void Paint(TCanvas& canvas, const TRulerMarks& marks = {}) const;  // RulerPainting.cpp

 private:
  struct TMetrics;
  static TMetrics Metrics();
  RECT InStrip(int from, int to) const;
  RECT GetTabRect(int place, TTabKind kind) const;
  TRulerHit HitMargins(POINT point) const;
  void HitGaps(POINT point, TRulerHit& hit) const;
  void HitMarkers(POINT point, TRulerHit& hit) const;
  std::string GetMarginHint(TRulerZone zone) const;

  void PaintScale(TCanvas& canvas) const;
  void PaintGaps(TCanvas& canvas) const;
  void PaintTabs(TCanvas& canvas, const TRulerMarks& marks) const;
  void PaintTab(TCanvas& canvas, const RECT& rect, TTabKind kind, TColorRole role) const;
  void PaintIndents(TCanvas& canvas, const TIndents& indents, bool greyLeft, bool greyRight) const;
  void PaintSelector(TCanvas& canvas) const;

  const TRulerState& state_;
};

// Pixels, at the screen's scale.
struct TRulerFace::TMetrics {
  int Line, StripTop, StripBottom, EdgeReach, GapEdgeReach, Grip, MarkerWidth, MarkerHeight, BoxHeight;
};
