// Drawing on pixels: a bitmap in memory, a window's surface, or (the screen itself) on nothing.
#pragma once

#include "platform/gdi/Context.h"

struct Surface;

class Raster : public Output {
 public:
  Raster() = default;
  Raster(Surface* surface, QPoint origin, const QRegion& visible);

  int Caps(int index) const override;
  QRect Bounds() const override;
  void DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) override;
  void FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) override;
  void DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) override;
  void DrawRun(HDC dc, const TextRun& run) override;
  void Paint(HDC dc, const std::function<void(QPainter&)>& draw) override;
  HBITMAP SelectBitmap(const std::shared_ptr<Bitmap>& bitmap) override;
  std::shared_ptr<Bitmap> SelectedBitmap() const override { return bitmap_; }

  // A raster operation on an area. The source's first pixel lies at sourceAt; where the mask (Format_Mono, from maskAt)
  // is 1, the first operation counts, else the second.
  void Combine(HDC dc, const QRect& area, const Brush& brush, DWORD operation, const QImage* source = nullptr,
               QPoint sourceAt = {}, const QImage* mask = nullptr, QPoint maskAt = {}, DWORD otherwise = 0);

  // The pixels behind the context, and where its (0, 0) lies on them. Without pixels their width is 0.
  Pixels Target() const;
  QPoint Origin() const { return origin_; }
  void Touched(const QRect& area);  // in the target's pixels

 private:
  std::shared_ptr<Bitmap> bitmap_;
  Surface* surface_ = nullptr;
  QPoint origin_;
  QRegion visible_;
};

// A part of some pixels as rows of 0xFFRRGGBB, whatever their layout; changes are written back at the end.
class WorkArea {
 public:
  WorkArea(const Pixels& pixels, const QRect& area, bool forPainter = false);
  ~WorkArea();
  WorkArea(const WorkArea&) = delete;

  uint32_t* Row(int y) { return first_ + (y - area_.top()) * stride_ - area_.left(); }  // [x] counts from the left edge
  QImage Image();                                                                       // the area, for a QPainter

 private:
  const Pixels& pixels_;
  QRect area_;
  std::vector<uint32_t> copy_;
  uint32_t* first_;
  ptrdiff_t stride_;
};

// `part` of a picture as it looks when `area` of it is stretched to `size`. Smooth averages pixels and blends them.
QImage Stretched(const QImage& image, const QRect& area, QSize size, const QRect& part, bool smooth);

// Draws a path with a painter in device pixels, following the context's settings. Without smoothing, edges are sharp.
void PaintPath(QPainter& painter, HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline, bool smooth);
QBrush ToQt(HDC dc, const Brush& brush);
void FillPath(QPainter& painter, HDC dc, const QPainterPath& path, const Brush& brush);

// The raster operation that a mix mode of pens and brushes is.
DWORD OperationOf(int mix);
