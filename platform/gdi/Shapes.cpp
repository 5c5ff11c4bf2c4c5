// Lines and shapes. What lies along the pixel grid gives exactly the pixels that one expects; everything else is
// smooth.
#include <QPainter>

#include "platform/gdi/Raster.h"

namespace {

// One factor for lengths such as pen widths, even if the axes differ: 2 across and 8 down give 4.
// Mirroring doesn't change it.
double Scale(HDC dc) {
  const QTransform& map = dc->ToDevice();
  return std::sqrt(std::abs(map.determinant()));
}

bool Outlined(HDC dc) { return dc->pen->style != PS_NULL; }
// Pens that come out as one pixel wide and may be drawn as runs of pixels. Geometric pens are left
// out, however narrow they are.
bool IsThin(HDC dc) {
  return dc->pen->style <= PS_DASHDOTDOT && !dc->pen->geometric && dc->pen->width * Scale(dc) < 1.5;
}
bool Filled(HDC dc) { return dc->brush->style != BS_NULL; }

BOOL Draw(HDC dc, const QPainterPath& path, bool fill = true) {
  DrawShape(dc, path, fill);
  return 1;
}

QPolygonF OnDevice(HDC dc, const POINT* points, int count) {
  QPolygonF polygon;
  polygon.reserve(count);
  for (int i = 0; i < count; ++i) polygon << dc->ToDevice().map(QPointF(points[i].x, points[i].y));
  return polygon;
}

// Lines that all run along the grid are moved onto it: drawn between pixels they would look grey.
bool SnapToGrid(QPolygonF& line) {
  constexpr double close = 0.01;
  // One slanting step is enough to refuse, and then no point has been moved.
  for (int i = 1; i < line.size(); ++i)
    if (std::abs(line[i].x() - line[i - 1].x()) > close && std::abs(line[i].y() - line[i - 1].y()) > close)
      return false;
  // Halves go the same way on both sides of zero, so distances stay: -0.5 and 0.5 become 0 and 1.
  for (QPointF& point : line) point = QPointF(std::floor(point.x() + 0.5), std::floor(point.y() + 0.5));
  return true;
}

// Dashes and gaps of a thin line, in pixels.
const std::vector<double>& Dashes(UINT style) {
  // Dash and gap lengths in turn, indexed by the pen style; a solid line has none. Styles past
  // PS_DASHDOTDOT count as solid.
  static const std::vector<double> all[] = {{}, {18, 6}, {3, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};
  return all[style <= PS_DASHDOTDOT ? style : PS_SOLID];
}

// Draws thin lines along the grid as rows and columns of pixels. The last point stays free. False for other pens.
bool DrawRuns(HDC dc, const QPolygonF& line) {
  // Expects points that SnapToGrid has accepted, since the runs below are rectangles one pixel
  // thick.
  if (!IsThin(dc)) return false;
  Brush ink, ground;
  ink.color = dc->pen->color;
  ground.color = dc->backColor;
  DWORD operation = OperationOf(dc->mix);
  const std::vector<double>& dashes = Dashes(dc->pen->style);
  // These two live outside the loop over the segments, so the dashes go on round corners. With 18
  // and 6, a side of 20 pixels ends 2 pixels into a gap, and the next side starts with the other
  // 4.
  size_t dash = 0;
  int left = dashes.empty() ? INT32_MAX : static_cast<int>(dashes[0]);  // pixels of this dash or gap
  for (int i = 1; i < line.size(); ++i) {
    QPoint from = line[i - 1].toPoint(), way = line[i].toPoint() - from;
    int length = std::max(std::abs(way.x()), std::abs(way.y()));
    // Repeated points would otherwise lead to a division by zero.
    if (!length) continue;
    QPoint step = way / length;
    for (int done = 0; done < length;) {
      int pixels = std::min(length - done, left);
      // Uniting the first and last pixel works in any direction: 3 pixels leftwards from x = 10
      // give 8 to 10.
      QRect run = QRect(from + step * done, QSize(1, 1)) | QRect(from + step * (done + pixels - 1), QSize(1, 1));
      if (dash % 2 == 0)
        dc->output->FillArea(dc, run, ink, operation);
      else if (dc->backMode == OPAQUE)
        dc->output->FillArea(dc, run, ground, operation);
      done += pixels;
      left -= pixels;
      if (!left) left = static_cast<int>(dashes[dash = (dash + 1) % dashes.size()]);
    }
  }
  return true;
}

// The area of a shape's box. The outline runs inside it; without one the last row and column stay free.
struct Box {
  QRectF area;
  bool turned;  // by the context's coordinates
};
Box BoxOf(HDC dc, int left, int top, int right, int bottom) {
  const QTransform& map = dc->ToDevice();
  QRectF logical = QRectF(QPointF(left, top), QPointF(right, bottom)).normalized();
  // When turned, the box stays in logical units and DrawBox maps the finished path instead.
  if (map.type() > QTransform::TxScale) return {logical, true};
  QRectF area = map.mapRect(logical);
  area = QRectF(QPointF(qRound(area.left()), qRound(area.top())), QPointF(qRound(area.right()), qRound(area.bottom())));
  // Moves the middle of the line inwards so that its outer edge stays in the box. For 0 to 20 and
  // width 5 the inset is 2, which leaves 2 to 17 after the last adjustment. PaintPath adds 0.5,
  // and half the width on both sides reaches from 0 to 20 again.
  if (dc->pen->style == PS_INSIDEFRAME) {
    double inset = std::floor((std::max(1.0, dc->pen->width * Scale(dc)) - 1) / 2);
    area.adjust(inset, inset, -inset, -inset);
  }
  return {area.adjusted(0, 0, -1, -1), false};
}

BOOL DrawBox(HDC dc, const Box& box, const std::function<void(QPainterPath&, const QRectF&)>& add) {
  // A box without any pixels counts as drawn. One that is a single pixel wide has width 0 here and
  // goes on.
  if (box.area.width() < 0 || box.area.height() < 0) return 1;
  QPainterPath path;
  add(path, box.area);
  return Draw(dc, box.turned ? dc->ToDevice().map(path) : path);
}

}  // namespace

// A null brush or pen tells the output to leave out that part; if both are missing it isn't
// called.
void DrawShape(HDC dc, const QPainterPath& path, bool fill) {
  const Brush* brush = fill && Filled(dc) ? dc->brush.get() : nullptr;
  const Pen* pen = Outlined(dc) ? dc->pen.get() : nullptr;
  if (brush || pen) dc->output->DrawPath(dc, path, brush, pen);
}

QBrush ToQt(HDC dc, const Brush& brush) {
  auto color = [](COLORREF c) { return QColor(GetRValue(c), GetGValue(c), GetBValue(c)); };
  if (brush.style == BS_NULL) return Qt::NoBrush;
  if (brush.style == BS_SOLID) return color(brush.color);
  QBrush made;
  if (brush.style == BS_HATCHED) {
    // In the order of the hatch numbers, as in the table of bit rows that Raster uses.
    static constexpr Qt::BrushStyle styles[] = {Qt::HorPattern,   Qt::VerPattern,   Qt::FDiagPattern,
                                                Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    made = QBrush(color(brush.color), styles[brush.hatch]);
  } else {
    QImage image(brush.patternWidth, brush.patternHeight, QImage::Format_RGB32);
    for (int y = 0; y < image.height(); ++y)
      for (int x = 0; x < image.width(); ++x) {
        uint32_t pixel = brush.pattern[static_cast<size_t>(y * image.width() + x)];
        // In a monochrome pattern black stands for the text colour and the rest for the
        // background, as they are when the brush is used.
        image.setPixel(x, y, !brush.monochrome ? pixel : PixelOf(pixel & 0xFFFFFF ? dc->backColor : dc->textColor));
      }
    made.setTextureImage(image);
  }
  return made;
}

void FillPath(QPainter& painter, HDC dc, const QPainterPath& path, const Brush& brush) {
  // On paper a pattern is as coarse as on the screen.
  int finer = std::max(1, GetDeviceCaps(dc, LOGPIXELSX) / std::max(1, ScreenCaps(LOGPIXELSX)));
  if (brush.style == BS_SOLID || finer == 1) {
    painter.setBrushOrigin(dc->brushOrigin.x, dc->brushOrigin.y);
    painter.fillPath(path, ToQt(dc, brush));
    return;
  }
  // The painter is enlarged and the path shrunk by the same factor, so the shape keeps its size
  // and only the pattern grows. 600 dots per inch on paper against 96 on the screen give a factor
  // of 6.
  painter.save();
  painter.setRenderHint(QPainter::NonCosmeticBrushPatterns);
  painter.scale(finer, finer);
  painter.fillPath(QTransform::fromScale(1.0 / finer, 1.0 / finer).map(path), ToQt(dc, brush));
  painter.restore();
}

void PaintPath(QPainter& painter, HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline,
               bool smooth) {
  painter.setRenderHint(QPainter::Antialiasing, smooth);
  double width = outline ? std::max(1.0, outline->width * Scale(dc)) : 0;
  // A line of one pixel runs through the middles of pixels, one of two pixels between them.
  double middle = outline && std::lround(width) % 2 ? 0.5 : 0;
  QPainterPath shape = path.translated(middle, middle);
  shape.setFillRule(path.fillRule());
  if (fill) {
    // Qt draws only the lines of a hatch, so an opaque background has to be filled in beneath them
    // first.
    if (fill->style == BS_HATCHED && dc->backMode == OPAQUE) {
      Brush ground;
      ground.color = dc->backColor;
      FillPath(painter, dc, shape, ground);
    }
    FillPath(painter, dc, shape, *fill);
  }
  if (!outline) return;
  // One that runs round all that can be seen takes long to draw, and shows nothing.
  const QRectF seen = painter.transform().inverted().mapRect(QRectF(painter.viewport()));
  const double reach = width / 2 + 1;
  const QRectF near = seen.adjusted(-reach, -reach, reach, reach);
  if (shape.controlPointRect().contains(near) && shape.contains(near)) return;

  QPen pen(outline->fill
               ? ToQt(dc, static_cast<const Brush&>(*outline->fill))
               : QBrush(QColor(GetRValue(outline->color), GetGValue(outline->color), GetBValue(outline->color))),
           width);
  static constexpr Qt::PenCapStyle caps[] = {Qt::RoundCap, Qt::SquareCap, Qt::FlatCap};
  static constexpr Qt::PenJoinStyle joins[] = {Qt::RoundJoin, Qt::BevelJoin, Qt::SvgMiterJoin};
  // Flat ends keep a thin line from reaching past its end points. For wider pens, cap and join
  // serve as indices and have to be 0 to 2.
  bool thin = width < 1.5;
  pen.setCapStyle(thin ? Qt::FlatCap : caps[outline->cap]);
  pen.setJoinStyle(thin ? Qt::MiterJoin : joins[outline->join]);
  std::vector<double> pattern;
  // Pens wider than 1 that aren't geometric are drawn solid for the standard dash styles.
  if (outline->width <= 1 || outline->geometric) pattern = Dashes(outline->style);
  if (outline->style == PS_USERSTYLE) pattern = outline->dashes;
  if (!pattern.empty()) {
    if (outline->geometric && outline->style != PS_USERSTYLE) {
      // QPen counts dashes in line widths. The table's 18 and 6 thus become 6 and 2 widths for a
      // geometric pen.
      for (double& length : pattern) length /= 3;
    } else {
      // A solid line in the background colour goes beneath, to show in the gaps. Its pen is copied
      // before the dashes are set.
      if (dc->backMode == OPAQUE && !outline->geometric) {
        QPen ground = pen;
        ground.setBrush(QColor(GetRValue(dc->backColor), GetGValue(dc->backColor), GetBValue(dc->backColor)));
        painter.strokePath(shape, ground);
      }
      double unit = (outline->style == PS_USERSTYLE ? Scale(dc) : std::max(1.0, Scale(dc))) / width;
      for (double& length : pattern) length *= unit;
    }
    if (pen.capStyle() != Qt::FlatCap && outline->geometric) pen.setCapStyle(Qt::FlatCap);
    pen.setDashPattern(QList<qreal>(pattern.begin(), pattern.end()));
  }
  painter.strokePath(shape, pen);
}

BOOL MoveToEx(HDC dc, int x, int y, POINT* old) {
  if (!dc) return 0;
  if (old) *old = dc->position;
  dc->position = {x, y};
  return 1;
}

BOOL LineTo(HDC dc, int x, int y) {
  if (!dc) return 0;
  // Takes the old position before the next line replaces it. The position moves even if the pen
  // draws nothing.
  POINT points[] = {dc->position, {x, y}};
  dc->position = {x, y};
  return Polyline(dc, points, 2);
}

BOOL Polyline(HDC dc, const POINT* points, int count) {
  if (!dc || count < 2) return 0;
  if (!Outlined(dc)) return 1;
  QPolygonF line = OnDevice(dc, points, count);
  // The order matters, as DrawRuns relies on the snapped points. If the pen is too wide for runs,
  // the snapped line is drawn as a path.
  if (SnapToGrid(line) && DrawRuns(dc, line)) return 1;
  QPainterPath path;
  path.addPolygon(line);
  return Draw(dc, path, false);
}

BOOL Polygon(HDC dc, const POINT* points, int count) { return PolyPolygon(dc, points, &count, 1); }

BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons) {
  if (!dc || polygons < 1) return 0;
  QPainterPath path;
  path.setFillRule(dc->polygonFill == WINDING ? Qt::WindingFill : Qt::OddEvenFill);
  std::vector<QPolygonF> outlines;
  bool grid = Outlined(dc);
  for (int i = 0; i < polygons; points += counts[i++]) {
    // Nothing has been drawn yet, so one polygon that is too short cancels the whole call.
    if (counts[i] < 2) return 0;
    QPolygonF polygon = OnDevice(dc, points, counts[i]);
    // Repeats the first point, so that the closing side is snapped and drawn like the others.
    polygon << polygon.first();
    // &= evaluates its right side even when grid is already false, so the later polygons are
    // snapped too.
    grid &= SnapToGrid(polygon);
    path.addPolygon(polygon);
    path.closeSubpath();
    outlines.push_back(std::move(polygon));
  }
  if (grid && IsThin(dc)) {
    // The fill goes first, or it would cover parts of the outline.
    if (Filled(dc)) dc->output->DrawPath(dc, path, dc->brush.get(), nullptr);
    for (const QPolygonF& outline : outlines) DrawRuns(dc, outline);
    return 1;
  }
  return Draw(dc, path);
}

BOOL Rectangle(HDC dc, int left, int top, int right, int bottom) {
  if (!dc) return 0;
  Box box = BoxOf(dc, left, top, right, bottom);
  bool thin = dc->pen->style == PS_SOLID && IsThin(dc);
  // Turned boxes, wide pens and dashed ones need a path.
  if (box.turned || (Outlined(dc) && !thin))
    return DrawBox(dc, box, [](QPainterPath& path, const QRectF& area) { path.addRect(area); });
  // Along the grid: filled as pixels, then four runs of them.
  QRect area = box.area.toRect();
  DWORD operation = OperationOf(dc->mix);
  if (!thin) {
    if (Filled(dc)) dc->output->FillArea(dc, area, *dc->brush, operation);
    return 1;
  }
  // The fill leaves out the outline's pixels, so a mix such as XOR doesn't meet the same pixel
  // twice. For 0 to 10 the outline lies on 0 and 9, and the fill covers 1 to 8.
  if (Filled(dc) && area.width() > 1 && area.height() > 1)
    dc->output->FillArea(dc, area.adjusted(1, 1, 0, 0), *dc->brush, operation);
  Brush ink;
  ink.color = dc->pen->color;
  int x = area.left(), y = area.top(), width = area.width(), height = area.height();
  if (width < 0 || height < 0) return 1;
  // The upright sides leave out the corners, and a box one pixel high or wide drops its second
  // side, so no pixel is drawn twice. A box from 0 to 10 has rows of 10 pixels and columns of 8.
  for (QRect side : {QRect(x, y, width + 1, 1), QRect(x, y + height, width + 1, height ? 1 : 0),
                     QRect(x, y + 1, 1, height - 1), QRect(x + width, y + 1, width ? 1 : 0, height - 1)})
    if (!side.isEmpty()) dc->output->FillArea(dc, side, ink, operation);
  return 1;
}

BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int ellipseWidth, int ellipseHeight) {
  if (!dc) return 0;
  Box box = BoxOf(dc, left, top, right, bottom);
  // The radii have to be in the box's units, which are logical ones if it is turned. An ellipse
  // width of 20 at scale 2 gives a radius of 20 pixels.
  double scale = box.turned ? 1 : Scale(dc);
  return DrawBox(dc, box, [=](QPainterPath& path, const QRectF& area) {
    path.addRoundedRect(area, std::abs(ellipseWidth) * scale / 2, std::abs(ellipseHeight) * scale / 2);
  });
}

BOOL Ellipse(HDC dc, int left, int top, int right, int bottom) {
  if (!dc) return 0;
  return DrawBox(dc, BoxOf(dc, left, top, right, bottom),
                 [](QPainterPath& path, const QRectF& area) { path.addEllipse(area); });
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color) { return SetPixelV(dc, x, y, color) ? color : CLR_INVALID; }

BOOL SetPixelV(HDC dc, int x, int y, COLORREF color) {
  if (!dc) return 0;
  Brush ink;
  ink.color = color;
  POINT point{x, y};
  LPtoDP(dc, &point, 1);
  // A point outside the clip is reported as a failure, which SetPixel turns into CLR_INVALID.
  if (!dc->Visible().contains(QPoint(point.x, point.y))) return 0;
  dc->output->FillArea(dc, QRect(point.x, point.y, 1, 1), ink, PATCOPY);
  return 1;
}

COLORREF GetPixel(HDC dc, int x, int y) {
  // Only a Raster has pixels to read; a Recorder, for one, gives CLR_INVALID.
  auto* raster = dc ? dynamic_cast<Raster*>(dc->output.get()) : nullptr;
  if (!raster) return CLR_INVALID;
  POINT point{x, y};
  LPtoDP(dc, &point, 1);
  if (!dc->Visible().contains(QPoint(point.x, point.y))) return CLR_INVALID;
  uint32_t pixel = 0;
  raster->Target().Read(point.x + raster->Origin().x(), point.y + raster->Origin().y(), 1, &pixel);
  // Swaps red and blue and drops the fourth byte: 0xFF112233 becomes 0x332211.
  return ColorOf(pixel);
}
