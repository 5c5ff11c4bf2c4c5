#include "ui/docwindow/rulers/RulerFace.h"

#include "platform/Look.h"

namespace {

constexpr int32_t ShownWhiteSpace = 100;  // twips above and below a page that is cropped

bool Holds(const RECT& rect, POINT point) { return PtInRect(&rect, point); }

std::string WithLength(std::string_view text, int32_t twips) {
  return std::string(text) + " (" + FormatMeasurement(twips) + ")";
}

std::string Differing(bool mixed, std::string_view what) {
  return mixed ? " (les paragraphes sélectionnés ont des valeurs différentes pour les " + std::string(what) + ")" : "";
}

}  // namespace

int GetRulerThickness() { return LookPixels(24); }

TRulerFace::TMetrics TRulerFace::Metrics() {
  const int top = LookPixels(5), bottom = top + LookPixels(13);
  return {.Line = Look().Line,
          .StripTop = top,
          .StripBottom = bottom,
          .EdgeReach = LookPixels(3),
          .GapEdgeReach = LookPixels(2),
          .Grip = LookPixels(7),
          .MarkerWidth = std::max(9, LookPixels(7)) | 1,
          .MarkerHeight = std::max(8, (bottom - LookPixels(3)) / 2),
          .BoxHeight = std::max(6, LookPixels(5))};
}

TRulerFace::TRulerFace(const TRulerState& state)
    : Column(GetColumnExtent(state.Section, state.PageSetup, state.Column)), state_(state) {
  const TPageSetup& page = state.PageSetup;
  if (!state.Vertical) {
    TextStart = state.PageStart + ToPixels(state.IsDraft() ? state.DraftMargin : page.Left);
    TextEnd = TextStart + ToPixels(page.TextWidth());
  } else if (state.HidesWhiteSpace) {
    TextStart = state.PageStart + ToPixels(ShownWhiteSpace);
    TextEnd = state.PageEnd - ToPixels(ShownWhiteSpace);
  } else {
    std::pair band{page.Top, page.Height - page.Bottom};
    if (state.Edited == TRulerState::Header) band = {page.HeaderDistance, std::max(page.Top, page.HeaderDistance)};
    if (state.Edited == TRulerState::Footer) {
      band = {page.Height - std::max(page.Bottom, page.FooterDistance), page.Height - page.FooterDistance};
    }
    TextStart = state.PageStart + ToPixels(band.first);
    TextEnd = state.PageStart + ToPixels(band.second);
  }
}

RECT TRulerFace::InStrip(int from, int to) const {
  const TMetrics metrics = Metrics();
  to = std::max(from, to);
  return state_.Vertical ? RECT{metrics.StripTop, from, metrics.StripBottom + metrics.Line, to}
                         : RECT{from, metrics.StripTop, to, metrics.StripBottom};
}

std::pair<int, int> TRulerFace::GetGap(int column) const {
  const TColumnExtent extent = GetColumnExtent(state_.Section, state_.PageSetup, column);
  const int32_t end = extent.Start + extent.Width;
  return {TextStart + ToPixels(end), TextStart + ToPixels(end + extent.Spacing)};
}

RECT TRulerFace::GetTabRect(int place, TTabKind kind) const {
  const int stroke = 2 * Look().Line, bottom = Metrics().StripBottom;
  const bool centred = kind == tkCenter || kind == tkDecimal;
  const int width = kind == tkBar ? stroke : (LookPixels(centred ? 8 : 6) + 1) & ~1;
  const int left = place - (centred ? (width - stroke) / 2 : kind == tkRight ? width - stroke : 0);
  return {left, bottom - LookPixels(6), left + width, bottom};
}

// --- What lies under a point. Later tests win.

TRulerHit TRulerFace::HitTest(POINT point) const {
  if (state_.Vertical) return state_.HidesWhiteSpace ? TRulerHit() : HitMargins(point);
  if (point.x < GetRulerThickness()) return {rzTabKind};
  TRulerHit hit = HitMargins(point);
  if (state_.IsDraft() && hit.Zone != rzText) hit = {};
  if (hit.Zone == rzNone && point.x >= TextStart && point.x < TextEnd) hit = {rzTextColumn};
  for (const auto& [from, to] : state_.CellBounds) {
    const int start = PlaceOf(from - state_.CellLeftInset), end = PlaceOf(to - state_.CellLeftInset);
    if (Holds(InStrip(start, std::max(end, start + Look().Line)), point)) hit = {rzTableCell};
  }
  HitGaps(point, hit);
  if (!state_.RowEndOnly) HitMarkers(point, hit);
  return hit;
}

TRulerHit TRulerFace::HitMargins(POINT point) const {
  const bool vertical = state_.Vertical;
  const int at = vertical ? point.y : point.x, reach = Metrics().EdgeReach;
  if (Holds(InStrip(TextStart, TextEnd), point)) return {rzText};
  if (Holds(InStrip(TextStart - reach, TextStart), point)) {
    return {vertical ? rzTopMarginEdge : rzLeftMarginEdge, at - TextStart};
  }
  if (Holds(InStrip(TextEnd, TextEnd + reach), point)) {
    return {vertical ? rzBottomMarginEdge : rzRightMarginEdge, at - TextEnd};
  }
  if (Holds(InStrip(state_.PageStart, TextStart), point)) return {vertical ? rzTopMargin : rzLeftMargin};
  if (Holds(InStrip(TextEnd, state_.PageEnd), point)) return {vertical ? rzBottomMargin : rzRightMargin};
  return {};
}

void TRulerFace::HitGaps(POINT point, TRulerHit& hit) const {
  const TMetrics metrics = Metrics();
  for (int column = 0; column + 1 < state_.Section.ColumnCount; column++) {
    const auto [start, end] = GetGap(column);
    if (!Holds(InStrip(start - metrics.GapEdgeReach, end + metrics.GapEdgeReach), point)) continue;
    const int fromMiddle = point.x - (start + end) / 2;
    if (point.x < start + metrics.GapEdgeReach) {
      hit = {rzColumnEnd, point.x - start, column};
    } else if (point.x >= end - metrics.GapEdgeReach) {
      hit = {rzColumnStart, point.x - end, column};
    } else {
      const bool grip = !state_.Section.EqualWidth && std::abs(fromMiddle) <= metrics.Grip / 2 + 1;
      hit = {grip ? rzColumnWidth : rzColumnGap, fromMiddle, column};
    }
    return;
  }
}

void TRulerFace::HitMarkers(POINT point, TRulerHit& hit) const {
  const TMetrics metrics = Metrics();
  const TIndents& indents = state_.Indents;
  const int bottom = metrics.StripBottom, middle = bottom - metrics.MarkerHeight, tip = LookPixels(2);
  const struct {
    TRulerZone Zone;
    int Place, Top, Bottom;
  } markers[] = {
      {rzFirstIndent, PlaceOf(indents.Left + indents.First), middle - metrics.MarkerHeight, middle - tip},
      {rzHangingIndent, PlaceOf(indents.Left), middle + tip, bottom},
      {rzLeftIndent, PlaceOf(indents.Left), bottom, bottom + metrics.BoxHeight},
      {rzRightIndent, PlaceOfRightIndent(indents.Right), middle + tip, bottom},
  };
  for (const auto& marker : markers) {
    const int offset = point.x - marker.Place;
    if (std::abs(offset) > metrics.MarkerWidth / 2 || point.y < marker.Top || point.y >= marker.Bottom) continue;
    hit = {marker.Zone, offset};
    break;
  }
  for (int i = 0; i < GetTabs().Count(); i++) {
    const int place = PlaceOf(GetTabs()[i].Position);
    if (!Holds(GetTabRect(place, GetTabs()[i].Kind), point)) continue;
    hit = {rzTabStop, point.x - place, i};
    break;
  }
}

// --- Hints

std::string TRulerFace::GetMarginHint(TRulerZone zone) const {
  const TPageSetup& page = state_.PageSetup;
  const bool left = zone == rzLeftMargin || zone == rzLeftMarginEdge;
  const std::string name = !page.MirrorMargins       ? (left ? "marge gauche" : "marge droite")
                           : left == state_.Mirrored ? "marge extérieure de la page"
                                                     : "marge intérieure de la page";
  if (zone == rzLeftMarginEdge || zone == rzRightMarginEdge) return "modifie la " + name;
  return WithLength(name, left ? page.Left : page.Right);
}

std::string TRulerFace::GetHint(const TRulerHit& hit) const {
  const TPageSetup& page = state_.PageSetup;
  const TIndents& indents = state_.Indents;
  const bool header = state_.Edited == TRulerState::Header, footer = state_.Edited == TRulerState::Footer;
  switch (hit.Zone) {
    case rzTabKind:
      return "sélecteur de tabulations";
    case rzLeftMargin:
    case rzLeftMarginEdge:
    case rzRightMarginEdge:
    case rzRightMargin:
      return GetMarginHint(hit.Zone);
    case rzFirstIndent:
      return (indents.First == 0  ? "retrait de 1ère ligne : " + FormatMeasurement(0)
              : indents.First < 0 ? WithLength("retrait de 1ère ligne négatif", -indents.First)
                                  : WithLength("retrait de 1ère ligne positif", indents.First)) +
             Differing(state_.MixedLeft, "retraits de première ligne positif/négatif");
    case rzHangingIndent:
    case rzLeftIndent:
      return WithLength("retrait gauche", indents.Left) + (state_.MixedLeft ? " " : "") +
             Differing(state_.MixedLeft, "retraits gauches");
    case rzRightIndent:
      return WithLength("retrait droit", indents.Right) + Differing(state_.MixedRight, "retraits droits");
    case rzTabStop:
      return WithLength("position du taquet", GetTabs()[hit.Index].Position);
    case rzTopMargin:
      return footer ? "" : WithLength("marge haute", header ? page.HeaderDistance : page.Top);
    case rzTopMarginEdge:
      return "modifie la marge haute";
    case rzBottomMargin:
      return header ? "" : WithLength("marge basse", footer ? page.FooterDistance : page.Bottom);
    case rzBottomMarginEdge:
      return "modifie la marge basse";
    case rzColumnGap:
      return "Espacement des colonnes : " + FormatMeasurement(GetColumnExtent(state_.Section, page, hit.Index).Spacing);
    case rzColumnEnd:
    case rzColumnStart:
      return "modifie l'espacement des colonnes";
    case rzColumnWidth:
      return "modifie la largeur de la colonne";
    default:
      return {};
  }
}
