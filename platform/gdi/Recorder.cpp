/*
 * Turns drawing into calls of a RecordWriter, which puts them into a file format. FollowClip goes
 * ahead of the records, so that the writer knows the clip region they are drawn under. Paths are
 * flattened to polygons and text is kept as text if the writer can take it, else it becomes a
 * filled path. What fits none of these is painted into an image by Paint and recorded as a
 * picture. Paths, text and pictures are multiplied by `fineness` before they are rounded to whole
 * numbers.
 */
#include "platform/gdi/Recorder.h"

#include <QPainter>

#include "platform/gdi/Raster.h"

int Recorder::Caps(int index) const {
  switch (index) {
    case HORZRES:
      return pixels_.cx;
    case VERTRES:
      return pixels_.cy;
    // Millimetres, rounded down: 215900 micrometers give 215.
    case HORZSIZE:
      return micrometers_.cx / 1000;
    case VERTSIZE:
      return micrometers_.cy / 1000;
    case TECHNOLOGY:
      return DT_METAFILE;
    default:
      return ScreenCaps(index);
  }
}

// Writes a clip record only when the region differs from the last one written. The whole of Bounds
// is passed on as an empty region instead of a huge rectangle.
void Recorder::FollowClip(HDC dc) {
  if (dc->Visible() == clip_) return;
  clip_ = dc->Visible();
  writer_->Clip(clip_ == QRegion(Bounds()) ? QRegion() : clip_);
}

void Recorder::FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) {
  if (area.isEmpty() || (brush.style == BS_NULL && operation == PATCOPY)) return;
  FollowClip(dc);
  writer_->Area(area, brush, operation);
}

void Recorder::DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) {
  FollowClip(dc);
  // Curves become lines that are finer than any pixel.
  QTransform finer = QTransform::fromScale(fineness, fineness);
  QList<QPolygon> polygons;
  // The path is scaled up before it is flattened, so the curves are split finely enough for
  // sixteenths of a pixel.
  for (const QPolygonF& polygon : path.toSubpathPolygons(finer)) polygons << polygon.toPolygon();
  if (polygons.isEmpty()) return;
  if (fill && fill->style != BS_NULL) writer_->Polygons(polygons, path.fillRule() == Qt::WindingFill, *fill);
  if (outline) {
    // The square root of the determinant is the mean scale of both axes: 2 across and 8 down give
    // 4. A pen of width 2 at scale 1.5 is recorded as 48.
    double scale = std::sqrt(std::abs(dc->ToDevice().determinant()));
    writer_->Lines(polygons, *outline, static_cast<int>(std::lround(outline->width * scale * fineness)));
  }
}

void Recorder::DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) {
  FollowClip(dc);
  // A record holds an upright rectangle only, so turned or slanted pictures are painted first.
  if (place.type() > QTransform::TxScale) {
    Paint(dc, [&](QPainter& painter) {
      painter.setTransform(place, true);
      painter.drawImage(QRectF(0, 0, 1, 1), picture.image, picture.area);
    });
    return;
  }
  QImage image = picture.image.copy(picture.area);
  if (place.m11() < 0 || place.m22() < 0) image = image.mirrored(place.m11() < 0, place.m22() < 0);
  QRectF area = place.mapRect(QRectF(0, 0, 1, 1));
  // Rounding the edges and taking the size from them lets adjoining pictures share an edge.
  QPoint from(qRound(area.left() * fineness), qRound(area.top() * fineness));
  writer_->Image(
      QRect(from, QSize(qRound(area.right() * fineness) - from.x(), qRound(area.bottom() * fineness) - from.y())),
      image, operation);
}

void Recorder::DrawRun(HDC dc, const TextRun& run) {
  FollowClip(dc);
  // Glyphs without their letters have no place in a file: another machine's font numbers them otherwise.
  if (!run.text.empty() && WriteText(run)) return;
  QPainterPath shapes;
  // With this rule glyphs that overlap stay filled where odd-even filling would leave holes.
  shapes.setFillRule(Qt::WindingFill);
  for (const PlacedGlyph& glyph : run.glyphs)
    shapes.addPath(
        OutlineOf(*glyph.look, run.space, glyph.glyph).translated(run.origin + run.space.Map(glyph.x, -glyph.rise)));
  Brush ink;
  ink.color = run.color;
  DrawPath(dc, shapes, &ink, nullptr);
}

// Describes the run with a font whose sizes count in sixteenths of a pixel. Returns false if the
// writer can't store the text, and DrawRun then falls back to outlines.
bool Recorder::WriteText(const TextRun& run) {
  std::u16string_view text = run.text;
  double across = std::hypot(run.space.xx, run.space.xy) * fineness,
         down = std::hypot(run.space.yx, run.space.yy) * fineness;
  LOGFONTW font = run.font->description;
  const FontLook& look = LookOf(*run.font);
  // A negative height means the em size and not the cell's height. It is at least 1, as 0 would
  // ask for a default size.
  font.lfHeight = -static_cast<LONG>(std::max(1L, std::lround(look.em * down)));
  double stretch = look.stretch * across / down;
  // Width 0 keeps the font's own proportions, for a stretch within one percent of 1. Otherwise it
  // is the average character width: 1024 of 2048 units at an em of 320 and a stretch of 1.5 give
  // 240.
  font.lfWidth =
      std::abs(stretch - 1) < 0.01
          ? 0
          : static_cast<LONG>(std::lround(look.face->averageWidth * look.em * down / look.face->unitsPerEm * stretch));
  // In tenths of a degree, counterclockwise: a baseline that runs straight up has xx = 0 and a
  // negative xy, which gives 900.
  font.lfEscapement = font.lfOrientation =
      static_cast<LONG>(std::lround(std::atan2(-run.space.xy, run.space.xx) * 1800 / 3.14159265358979));
  font.lfUnderline = font.lfStrikeOut = 0;  // recorded as areas

  std::vector<int> advances(text.size());
  double at = 0;
  int written = 0;
  // FindCharacter moves i past the character; if that takes several units, the later ones keep an
  // advance of 0.
  for (int i = 0; i < static_cast<int>(text.size());) {
    int start = i;
    CharacterLook character = FindCharacter(look, text.data(), static_cast<int>(text.size()), i);
    if (!run.advances)
      at += character.advance;
    else
      for (int unit = start; unit < i; ++unit) at += run.advances[unit];
    // Rounds the running total and not the single advance, so errors don't add up: three steps of
    // 5.4 are written as 5, 6 and 5.
    int end = static_cast<int>(std::lround(at * across));
    advances[static_cast<size_t>(start)] = end - written;
    written = end;
  }
  return writer_->Text(run, font, (run.origin * fineness).toPoint(), advances);
}

void Recorder::Paint(HDC dc, const std::function<void(QPainter&)>& draw) {
  // Kept as a picture of what shows.
  QRect area = dc->Visible().boundingRect() & QRect(0, 0, pixels_.cx, pixels_.cy);
  QImage image(area.size(), QImage::Format_ARGB32_Premultiplied);
  // Nothing is visible, or the image couldn't be made.
  if (image.isNull()) return;
  image.fill(0);
  QPainter painter(&image);
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  painter.translate(-area.topLeft());
  draw(painter);
  painter.end();
  // Only where something was drawn.
  QRect used;
  // In this format a fully transparent pixel is 0, so comparing whole pixels finds the first and
  // last drawn ones of a row.
  for (int y = 0; y < image.height(); ++y) {
    auto row = reinterpret_cast<const uint32_t*>(image.constScanLine(y));
    int first = 0, last = image.width() - 1;
    while (first <= last && !row[first]) ++first;
    while (last > first && !row[last]) --last;
    if (first <= last) used |= QRect(QPoint(first, y), QPoint(last, y));
  }
  if (used.isEmpty()) return;
  // An area at (10, 10) whose drawing starts at (3, 2) is placed at (208, 192). The clip follows
  // only now, so an empty drawing leaves no record.
  QPoint at = (area.topLeft() + used.topLeft()) * fineness;
  FollowClip(dc);
  writer_->Image(QRect(at, used.size() * fineness), image.copy(used), SRCCOPY);
}
