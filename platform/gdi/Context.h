// What a device context remembers, and where its drawing goes.
//
// A drawing function checks its arguments, turns logical coordinates into the device's pixels and calls the context's
// output. There are four: pixels (Raster.h), pages of a printer or PDF (platform/printing), and the two metafile
// formats.
#pragma once

#include <QImage>
#include <QPainterPath>
#include <QRegion>
#include <QTransform>
#include <functional>
#include <optional>
#include <string_view>

#include "platform/gdi/Fonts.h"
#include "platform/gdi/Objects.h"

class QPainter;

// How font space (one logical unit to the right, one down) lies on the device, in pixels.
struct TextSpace {
  double xx = 1, xy = 0, yx = 0, yy = 1;  // right: (xx, xy); down: (yx, yy)
  QPointF Map(double x, double y) const { return {x * xx + y * yx, x * xy + y * yy}; }
  bool IsUpright() const { return xy == 0 && yx == 0; }
  bool operator==(const TextSpace&) const = default;
};

// One character at its place: so many logical units along the line from the run's origin, and above it.
struct PlacedGlyph {
  const FontLook* look;
  unsigned glyph;
  double x;
  char32_t code;  // what it says; 0 when unknown
  float rise = 0;
};
struct TextRun {
  const Font* font;
  COLORREF color = 0;
  std::u16string_view text;         // empty when glyphs were given instead
  const int* advances = nullptr;    // logical units, one for each unit of the text
  std::vector<PlacedGlyph> glyphs;  // those with ink
  double width = 0;                 // logical
  QPointF origin;                   // on the baseline, in device pixels
  TextSpace space;
};

// Pixels to be drawn somewhere.
struct Picture {
  QImage image;  // Format_RGB32, or ARGB32_Premultiplied with transparency
  QRect area;    // the part of it
  bool smooth = false;
};

// A glyph's outline in pixels, y downwards.
QPainterPath OutlineOf(const FontLook& look, const TextSpace& space, unsigned glyph);

class Output {
 public:
  virtual ~Output() = default;

  virtual int Caps(int index) const = 0;
  virtual QRect Bounds() const = 0;  // of what can be drawn on, in device pixels

  // All coordinates are device pixels. Nothing is drawn outside the context's visible region.
  virtual void DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) = 0;
  virtual void FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) = 0;
  // `place` maps the unit square to the device.
  virtual void DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) = 0;
  virtual void DrawRun(HDC dc, const TextRun& run) = 0;
  virtual void Paint(HDC dc, const std::function<void(QPainter&)>& draw) = 0;

  virtual HBITMAP SelectBitmap(const std::shared_ptr<Bitmap>&) { return nullptr; }  // the one it replaces
  virtual std::shared_ptr<Bitmap> SelectedBitmap() const { return nullptr; }
};

// What SaveDC saves.
struct ContextState {
  std::shared_ptr<Pen> pen;
  std::shared_ptr<Brush> brush;
  std::shared_ptr<Font> font;
  std::shared_ptr<Palette> palette;

  COLORREF textColor = 0, backColor = 0xFFFFFF;
  int backMode = OPAQUE, mix = R2_COPYPEN, polygonFill = ALTERNATE, stretchMode = BLACKONWHITE;
  UINT textAlign = 0;
  POINT position, brushOrigin;

  int mapMode = MM_TEXT;
  POINT windowOrigin, viewportOrigin;
  SIZE windowExtent{1, 1}, viewportExtent{1, 1};
  QTransform world;              // before the mapping, while a metafile plays
  QTransform device;             // after it: where the metafile's device lies on this one
  std::optional<QRegion> clip;   // device pixels
  std::optional<QRegion> frame;  // never left, whatever the clip region is
};

struct HDC_ : ContextState {
  std::unique_ptr<Output> output;
  std::vector<ContextState> saved;
  HWND window = nullptr;

  // Logical to device pixels.
  const QTransform& ToDevice() const;
  void MappingChanged() { mapped_ = false; }
  // Where drawing shows, in device pixels.
  const QRegion& Visible() const;
  void ClipChanged() { visible_.reset(); }

 private:
  mutable QTransform toDevice_;
  mutable bool mapped_ = false;
  mutable std::optional<QRegion> visible_;
};

HDC NewContext(std::unique_ptr<Output> output);

// Draws a path in device pixels with the context's pen and, if asked to, its brush.
void DrawShape(HDC dc, const QPainterPath& path, bool fill);

// Sets the extents that belong to a mapping mode on a device of that size.
void SetMapping(ContextState& state, int mode, SIZE pixels, SIZE micrometers);

int ScreenCaps(int index);

struct HRGN_ {
  QRegion region;
};

inline QRect ToRect(const RECT& rect) {
  return QRect(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}
inline RECT FromRect(const QRect& rect) {
  return {rect.left(), rect.top(), rect.left() + rect.width(), rect.top() + rect.height()};
}
