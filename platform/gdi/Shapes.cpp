// Lines and shapes. What lies along the pixel grid gives exactly the pixels that one expects; everything else is
// smooth.
#include <QPainter>

#include "platform/gdi/Raster.h"

namespace {

double Scale(HDC dc) {
  const QTransform& map = dc->ToDevice();
  return std::sqrt(std::abs(map.determinant()));
}

bool Outlined(HDC dc) { return dc->pen->style != PS_NULL; }
bool Filled(HDC dc) { return dc->brush->style != BS_NULL; }

// Draws a path given in device pixels with the context's pen and brush.
BOOL Draw(HDC dc, const QPainterPath& path, bool fill = true) {
  const Brush* brush = fill && Filled(dc) ? dc->brush.get() : nullptr;
  const Pen* pen = Outlined(dc) ? dc->pen.get() : nullptr;
  if (brush || pen) dc->output->DrawPath(dc, path, brush, pen);
  return 1;
}

QPolygonF OnDevice(HDC dc, const POINT* points, int count) {
  QPolygonF polygon;
  polygon.reserve(count);
  for (int i = 0; i < count; ++i) polygon << dc->ToDevice().map(QPointF(points[i].x, points[i].y));
  return polygon;
}

// The area of a shape's box. The outline runs inside it; without one the last row and column stay free.
struct Box {
  QRectF area;
  bool turned;  // by the context's coordinates
};
Box BoxOf(HDC dc, int left, int top, int right, int bottom) {
  const QTransform& map = dc->ToDevice();
  QRectF logical = QRectF(QPointF(left, top), QPointF(right, bottom)).normalized();
  if (map.type() > QTransform::TxScale) return {logical, true};
  QRectF area = map.mapRect(logical);
  area = QRectF(QPointF(qRound(area.left()), qRound(area.top())), QPointF(qRound(area.right()), qRound(area.bottom())));
  if (dc->pen->style == PS_INSIDEFRAME) {
    double inset = std::floor((std::max(1.0, dc->pen->width * Scale(dc)) - 1) / 2);
    area.adjust(inset, inset, -inset, -inset);
  }
  return {area.adjusted(0, 0, -1, -1), false};
}

BOOL DrawBox(HDC dc, const Box& box, const std::function<void(QPainterPath&, const QRectF&)>& add) {
  if (box.area.width() < 0 || box.area.height() < 0) return 1;
  QPainterPath path;
  add(path, box.area);
  return Draw(dc, box.turned ? dc->ToDevice().map(path) : path);
}

}  // namespace

QBrush ToQt(HDC dc, const Brush& brush) {
  auto color = [](COLORREF c) { return QColor(GetRValue(c), GetGValue(c), GetBValue(c)); };
  if (brush.style == BS_NULL) return Qt::NoBrush;
  if (brush.style == BS_SOLID) return color(brush.color);
  QBrush made;
  if (brush.style == BS_HATCHED) {
    static constexpr Qt::BrushStyle styles[] = {Qt::HorPattern,   Qt::VerPattern,   Qt::FDiagPattern,
                                                Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    return QBrush(color(brush.color), styles[brush.hatch]);
  }
  QImage image(brush.patternWidth, brush.patternHeight, QImage::Format_RGB32);
  for (int y = 0; y < image.height(); ++y)
    for (int x = 0; x < image.width(); ++x) {
      uint32_t pixel = brush.pattern[static_cast<size_t>(y * image.width() + x)];
      image.setPixel(x, y, !brush.monochrome ? pixel : PixelOf(pixel & 0xFFFFFF ? dc->backColor : dc->textColor));
    }
  made.setTextureImage(image);
  return made;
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
    painter.setBrushOrigin(dc->brushOrigin.x, dc->brushOrigin.y);
    if (fill->style == BS_HATCHED && dc->backMode == OPAQUE) {
      Brush ground;
      ground.color = dc->backColor;
      painter.fillPath(shape, ToQt(dc, ground));
    }
    painter.fillPath(shape, ToQt(dc, *fill));
  }
  if (!outline) return;

  QPen pen(outline->fill
               ? ToQt(dc, static_cast<const Brush&>(*outline->fill))
               : QBrush(QColor(GetRValue(outline->color), GetGValue(outline->color), GetBValue(outline->color))),
           width);
  static constexpr Qt::PenCapStyle caps[] = {Qt::RoundCap, Qt::SquareCap, Qt::FlatCap};
  static constexpr Qt::PenJoinStyle joins[] = {Qt::RoundJoin, Qt::BevelJoin, Qt::SvgMiterJoin};
  bool thin = width < 1.5;
  pen.setCapStyle(thin ? Qt::FlatCap : caps[outline->cap]);
  pen.setJoinStyle(thin ? Qt::MiterJoin : joins[outline->join]);
  // Dashes and gaps in pixels of a thin line.
  static const std::vector<double> dashes[] = {{}, {18, 6}, {3, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};
  std::vector<double> pattern;
  if (outline->style >= PS_DASH && outline->style <= PS_DASHDOTDOT && (thin || outline->geometric))
    pattern = dashes[outline->style];
  if (outline->style == PS_USERSTYLE) pattern = outline->dashes;
  if (!pattern.empty()) {
    if (outline->geometric && outline->style != PS_USERSTYLE) {
      for (double& length : pattern) length /= 3;
    } else {
      if (dc->backMode == OPAQUE && !outline->geometric) {
        QPen ground = pen;
        ground.setBrush(QColor(GetRValue(dc->backColor), GetGValue(dc->backColor), GetBValue(dc->backColor)));
        painter.strokePath(shape, ground);
      }
      double unit = outline->style == PS_USERSTYLE ? Scale(dc) / width : 1 / width;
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
  POINT points[] = {dc->position, {x, y}};
  dc->position = {x, y};
  return Polyline(dc, points, 2);
}

BOOL Polyline(HDC dc, const POINT* points, int count) {
  if (!dc || count < 2) return 0;
  if (!Outlined(dc)) return 1;
  QPolygonF line = OnDevice(dc, points, count);
  // Thin lines along the grid are rows and columns of pixels; the last point stays free.
  bool grid = dc->pen->style == PS_SOLID && dc->pen->width * Scale(dc) < 1.5 && !dc->pen->fill;
  for (int i = 0; i < count; ++i) {
    line[i] = QPointF(std::floor(line[i].x() + 0.5), std::floor(line[i].y() + 0.5));
    if (i) grid &= line[i].x() == line[i - 1].x() || line[i].y() == line[i - 1].y();
  }
  if (!grid) {
    QPainterPath path;
    path.addPolygon(line);
    return Draw(dc, path, false);
  }
  Brush ink;
  ink.color = dc->pen->color;
  for (int i = 1; i < count; ++i) {
    QPoint from = line[i - 1].toPoint(), to = line[i].toPoint();
    if (from == to) continue;
    QRect run = QRect(from, to).normalized();
    if (from.y() == to.y())
      run = from.x() < to.x() ? run.adjusted(0, 0, -1, 0) : run.adjusted(1, 0, 0, 0);
    else
      run = from.y() < to.y() ? run.adjusted(0, 0, 0, -1) : run.adjusted(0, 1, 0, 0);
    dc->output->FillArea(dc, run, ink, OperationOf(dc->mix));
  }
  return 1;
}

BOOL PolyBezier(HDC dc, const POINT* points, DWORD count) {
  if (!dc || count < 4 || count % 3 != 1) return 0;
  QPolygonF curve = OnDevice(dc, points, static_cast<int>(count));
  QPainterPath path(curve[0]);
  for (int i = 1; i < curve.size(); i += 3) path.cubicTo(curve[i], curve[i + 1], curve[i + 2]);
  return Draw(dc, path, false);
}

BOOL Polygon(HDC dc, const POINT* points, int count) { return PolyPolygon(dc, points, &count, 1); }

BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons) {
  if (!dc || polygons < 1) return 0;
  QPainterPath path;
  path.setFillRule(dc->polygonFill == WINDING ? Qt::WindingFill : Qt::OddEvenFill);
  for (int i = 0; i < polygons; points += counts[i++]) {
    if (counts[i] < 2) return 0;
    path.addPolygon(OnDevice(dc, points, counts[i]));
    path.closeSubpath();
  }
  return Draw(dc, path);
}

BOOL Rectangle(HDC dc, int left, int top, int right, int bottom) {
  if (!dc) return 0;
  Box box = BoxOf(dc, left, top, right, bottom);
  bool thin = dc->pen->style == PS_SOLID && dc->pen->width * Scale(dc) < 1.5;
  if (box.turned || (Outlined(dc) && !thin))
    return DrawBox(dc, box, [](QPainterPath& path, const QRectF& area) { path.addRect(area); });
  // Along the grid: filled as pixels, then four runs of them.
  QRect area = box.area.toRect();
  DWORD operation = OperationOf(dc->mix);
  if (!thin) {
    if (Filled(dc)) dc->output->FillArea(dc, area, *dc->brush, operation);
    return 1;
  }
  if (Filled(dc) && area.width() > 1 && area.height() > 1)
    dc->output->FillArea(dc, area.adjusted(1, 1, 0, 0), *dc->brush, operation);
  Brush ink;
  ink.color = dc->pen->color;
  int x = area.left(), y = area.top(), width = area.width(), height = area.height();
  if (width < 0 || height < 0) return 1;
  for (QRect side : {QRect(x, y, width + 1, 1), QRect(x, y + height, width + 1, height ? 1 : 0),
                     QRect(x, y + 1, 1, height - 1), QRect(x + width, y + 1, width ? 1 : 0, height - 1)})
    if (!side.isEmpty()) dc->output->FillArea(dc, side, ink, operation);
  return 1;
}

BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int ellipseWidth, int ellipseHeight) {
  if (!dc) return 0;
  Box box = BoxOf(dc, left, top, right, bottom);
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
  if (!dc->Visible().contains(QPoint(point.x, point.y))) return 0;
  dc->output->FillArea(dc, QRect(point.x, point.y, 1, 1), ink, PATCOPY);
  return 1;
}

COLORREF GetPixel(HDC dc, int x, int y) {
  auto* raster = dc ? dynamic_cast<Raster*>(dc->output.get()) : nullptr;
  if (!raster) return CLR_INVALID;
  POINT point{x, y};
  LPtoDP(dc, &point, 1);
  if (!dc->Visible().contains(QPoint(point.x, point.y))) return CLR_INVALID;
  uint32_t pixel = 0;
  raster->Target().Read(point.x + raster->Origin().x(), point.y + raster->Origin().y(), 1, &pixel);
  return ColorOf(pixel);
}
