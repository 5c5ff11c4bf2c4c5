// A context that keeps its drawing as records. What a picture needs is boiled down to a few things: areas, polygons,
// lines, text and pictures. Each metafile format has a writer for them.
#pragma once

#include "platform/gdi/Context.h"

// Coordinates count in sixteenths of a device pixel.
class RecordWriter {
 public:
  virtual ~RecordWriter() = default;
  virtual void Clip(const QRegion& region) = 0;  // device pixels
  virtual void Area(const QRect& area, const Brush& brush, DWORD operation) = 0;
  virtual void Polygons(const QList<QPolygon>& polygons, bool winding, const Brush& brush) = 0;
  virtual void Lines(const QList<QPolygon>& lines, const Pen& pen, int width) = 0;
  // False when the format lacks some of the letters: they are then drawn as shapes.
  virtual bool Text(const TextRun& run, const LOGFONTW& font, QPoint origin, const std::vector<int>& advances) = 0;
  virtual void Image(const QRect& place, const QImage& image, DWORD operation) = 0;
};

class Recorder : public Output {
 public:
  static constexpr int fineness = 16;

  Recorder(std::unique_ptr<RecordWriter> writer, SIZE pixels, SIZE micrometers)
      : writer_(std::move(writer)), pixels_(pixels), micrometers_(micrometers) {}

  int Caps(int index) const override;
  QRect Bounds() const override { return QRect(-(1 << 20), -(1 << 20), 1 << 21, 1 << 21); }
  void DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) override;
  void FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) override;
  void DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) override;
  void DrawRun(HDC dc, const TextRun& run) override;
  void Paint(HDC dc, const std::function<void(QPainter&)>& draw) override;

  RecordWriter& Writer() { return *writer_; }

 private:
  void FollowClip(HDC dc);
  bool WriteText(const TextRun& run);

  std::unique_ptr<RecordWriter> writer_;
  SIZE pixels_, micrometers_;
  QRegion clip_ = Bounds();
};
