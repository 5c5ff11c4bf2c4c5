// Regions, and the clip region of a context.
#include <algorithm>
#include <cstring>

#include "platform/gdi/Context.h"

namespace {

int Kind(const QRegion& region) {
  return region.isEmpty() ? NULLREGION : region.rectCount() == 1 ? SIMPLEREGION : COMPLEXREGION;
}

// RGN_COPY ends in the default case and gives `a`, so `b` may then be empty.
QRegion Combined(const QRegion& a, const QRegion& b, int mode) {
  switch (mode) {
    case RGN_AND:
      return a & b;
    case RGN_OR:
      return a | b;
    case RGN_XOR:
      return a ^ b;
    case RGN_DIFF:
      return a - b;
    default:
      return a;
  }
}

// Accepts corners in either order. The right and bottom edges are excluded, while QRect takes its
// last pixel, hence the - 1: 30 and 10 become pixels 10 to 29. Equal edges give an empty
// rectangle.
QRect Ordered(int left, int top, int right, int bottom) {
  return QRect(QPoint(std::min(left, right), std::min(top, bottom)),
               QPoint(std::max(left, right) - 1, std::max(top, bottom) - 1));
}

// A rectangle in logical units as a region of the device.
QRegion OnDevice(HDC dc, int left, int top, int right, int bottom) {
  const QTransform& map = dc->ToDevice();
  // Without rotation the result is an exact rectangle; otherwise the four mapped corners form a
  // polygon.
  if (map.type() <= QTransform::TxScale) {
    QRectF area = map.mapRect(QRectF(QPointF(left, top), QPointF(right, bottom)));
    // Very large coordinates are cut off first, because the rounded value has to fit an int.
    const auto edge = [](double place) { return qRound(std::clamp(place, -1e9, 1e9)); };
    return Ordered(edge(area.left()), edge(area.top()), edge(area.right()), edge(area.bottom()));
  }
  return QRegion(map.map(QPolygonF(QRectF(QPointF(left, top), QPointF(right, bottom)))).toPolygon());
}

int Clip(HDC dc, const QRegion& region, int mode) {
  // A context without a clip counts as clipped to the whole output, so that excluding an area has
  // something to take it from. ClipChanged has to come before Visible is asked for the result.
  dc->clip = mode == RGN_COPY ? region : Combined(dc->clip ? *dc->clip : QRegion(dc->output->Bounds()), region, mode);
  dc->ClipChanged();
  return Kind(dc->Visible());
}

}  // namespace

// The caller owns the region and frees it with DeleteObject.
HRGN CreateRectRgn(int left, int top, int right, int bottom) { return new HRGN_{Ordered(left, top, right, bottom)}; }

HRGN CreateRectRgnIndirect(const RECT* rect) { return CreateRectRgn(rect->left, rect->top, rect->right, rect->bottom); }

HRGN CreatePolygonRgn(const POINT* points, int count, int fillMode) {
  // A count of 0 is allowed and makes an empty region.
  if (count < 0) return nullptr;
  QPolygon polygon;
  for (int i = 0; i < count; ++i) polygon << QPoint(points[i].x, points[i].y);
  return new HRGN_{QRegion(polygon, fillMode == WINDING ? Qt::WindingFill : Qt::OddEvenFill)};
}

BOOL DeleteObject(HRGN region) {
  delete region;
  return region != nullptr;
}

int CombineRgn(HRGN result, HRGN a, HRGN b, int mode) {
  // `b` may be missing only for RGN_COPY. `result` may be the same region as `a` or `b`, as the
  // combination is finished before it is assigned.
  if (!result || !a || (mode != RGN_COPY && !b)) return ERROR_REGION;
  result->region = Combined(a->region, b ? b->region : QRegion(), mode);
  return Kind(result->region);
}

int OffsetRgn(HRGN region, int dx, int dy) {
  if (!region) return ERROR_REGION;
  region->region.translate(dx, dy);
  return Kind(region->region);
}

int GetRgnBox(HRGN region, RECT* box) {
  if (!region) return ERROR_REGION;
  *box = FromRect(region->region.boundingRect());
  return Kind(region->region);
}

BOOL PtInRegion(HRGN region, int x, int y) { return region && region->region.contains(QPoint(x, y)); }

// Meant to be called twice: without a buffer it returns the bytes needed, then it fills one of
// that size. Three rectangles need the header and 3 * sizeof(RECT). A buffer that is too small
// gives 0 and stays untouched.
DWORD GetRegionData(HRGN region, DWORD size, RGNDATA* data) {
  if (!region) return 0;
  DWORD count = static_cast<DWORD>(region->region.rectCount());
  DWORD needed = static_cast<DWORD>(sizeof(RGNDATAHEADER) + count * sizeof(RECT));
  if (!data) return needed;
  if (size < needed) return 0;
  data->rdh = {sizeof(RGNDATAHEADER), RDH_RECTANGLES, count, static_cast<DWORD>(count * sizeof(RECT)),
               FromRect(region->region.boundingRect())};
  std::transform(region->region.begin(), region->region.end(), data->Buffer, FromRect);
  return needed;
}

int SelectClipRgn(HDC dc, HRGN region) { return ExtSelectClipRgn(dc, region, RGN_COPY); }

// Regions are in device pixels here, unlike the rectangles of IntersectClipRect and
// ExcludeClipRect. A null region with RGN_COPY removes the clip, which is not the same as an empty
// region, under which nothing shows.
int ExtSelectClipRgn(HDC dc, HRGN region, int mode) {
  if (!dc || (!region && mode != RGN_COPY)) return ERROR_REGION;
  if (region) return Clip(dc, region->region, mode);
  dc->clip.reset();
  dc->ClipChanged();
  return Kind(dc->Visible());
}

int IntersectClipRect(HDC dc, int left, int top, int right, int bottom) {
  return dc ? Clip(dc, OnDevice(dc, left, top, right, bottom), RGN_AND) : ERROR_REGION;
}

int ExcludeClipRect(HDC dc, int left, int top, int right, int bottom) {
  return dc ? Clip(dc, OnDevice(dc, left, top, right, bottom), RGN_DIFF) : ERROR_REGION;
}

int GetClipBox(HDC dc, RECT* box) {
  if (!dc) return ERROR_REGION;
  QRectF area = dc->Visible().boundingRect();
  // Back in logical units the box is rounded outwards, so that it covers all that is visible: at
  // scale 2 the device edges 3 and 9 become 1.5 and 4.5, then 1 and 5.
  area = dc->ToDevice().inverted().mapRect(area);
  *box = {static_cast<LONG>(std::floor(area.left())), static_cast<LONG>(std::floor(area.top())),
          static_cast<LONG>(std::ceil(area.right())), static_cast<LONG>(std::ceil(area.bottom()))};
  return Kind(dc->Visible());
}

BOOL RectVisible(HDC dc, const RECT* rect) {
  // Tests against the region itself, so a rectangle in a gap between its parts doesn't count as
  // visible.
  return dc && dc->Visible().intersects(OnDevice(dc, rect->left, rect->top, rect->right, rect->bottom));
}
