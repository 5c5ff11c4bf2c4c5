// Pens, brushes, fonts, bitmaps and palettes, as the drawing functions see them.
//
// An object lives until it has been deleted and no context holds it any more: so one that is deleted while selected
// does no harm.
#pragma once

#include <memory>
#include <vector>

#include "platform/gdi/Pixels.h"

struct HGDIOBJ_ : std::enable_shared_from_this<HGDIOBJ_> {
  const UINT type;  // OBJ_
  bool stock = false;

  explicit HGDIOBJ_(UINT kind) : type(kind) {}
  virtual ~HGDIOBJ_() = default;
  virtual int Describe(int size, void* data) const = 0;  // GetObjectW

  std::shared_ptr<HGDIOBJ_> creator;  // itself, until DeleteObject
};

struct Pen : HGDIOBJ_ {
  UINT style = PS_SOLID;
  double width = 0;  // logical units; 0: one pixel
  COLORREF color = 0;
  // Pens of metafiles may have these.
  bool geometric = false;          // dashes grow with the width, and gaps stay empty
  int cap = 0, join = 0;           // 0 round, 1 square or bevel, 2 flat or mitre
  std::vector<double> dashes;      // for style PS_USERSTYLE
  std::shared_ptr<HGDIOBJ_> fill;  // a brush that colours a broad line

  Pen() : HGDIOBJ_(OBJ_PEN) {}
  int Describe(int size, void* data) const override;
};
constexpr UINT PS_USERSTYLE = 7;

struct Brush : HGDIOBJ_ {
  UINT style = BS_SOLID;
  COLORREF color = 0;
  int hatch = 0;
  // A pattern, as pixels 0xFFRRGGBB; a monochrome one takes the context's colours (0: text, 1: background).
  int patternWidth = 0, patternHeight = 0;
  bool monochrome = false;
  std::vector<uint32_t> pattern;

  Brush() : HGDIOBJ_(OBJ_BRUSH) {}
  int Describe(int size, void* data) const override;
};

struct FontLook;
struct Font : HGDIOBJ_ {
  LOGFONTW description;
  mutable std::shared_ptr<const FontLook> look;  // found at the first use; see LookOf in Fonts.h

  Font() : HGDIOBJ_(OBJ_FONT) {}
  int Describe(int size, void* data) const override;
};

struct Bitmap : HGDIOBJ_ {
  Pixels pixels;
  std::unique_ptr<uint8_t[]> memory;
  bool section = false;  // made by CreateDIBSection
  BITMAPINFOHEADER header;

  Bitmap() : HGDIOBJ_(OBJ_BITMAP) {}
  int Describe(int size, void* data) const override;
  bool IsMonochrome() const { return !section && pixels.depth == 1; }
};
// Zeroed pixels with whole 32-bit units a row, or nullptr when the size is not to be had.
std::shared_ptr<Bitmap> NewBitmap(int width, int height, int depth);

struct Palette : HGDIOBJ_ {
  std::vector<PALETTEENTRY> entries;

  Palette() : HGDIOBJ_(OBJ_PAL) {}
  int Describe(int size, void* data) const override;
};

// Gives an object to the program as a handle.
HGDIOBJ Publish(std::shared_ptr<HGDIOBJ_> object);

template <class T>
std::shared_ptr<T> ObjectAs(HGDIOBJ handle) {
  if (!handle) return nullptr;
  return std::dynamic_pointer_cast<T>(handle->shared_from_this());
}
