/*
 * Makes the drawing objects, describes them to callers and keeps the shared stock and system ones.
 * The Create functions check a description, copy it into a new object and hand it to Publish,
 * which makes the object own itself until DeleteObject ends that. Stock objects take another way:
 * static tables own them, and their flag makes DeleteObject leave them alone. The system colours
 * and their brushes are two tables that have to change together.
 */
#include "platform/gdi/Objects.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/gdi/Fonts.h"

namespace {

// Shared by the Describe methods. Without a buffer it returns the full length; otherwise it copies
// what fits and returns that count, so 16 bytes into a buffer of 10 give 10. A negative size
// counts as 0.
int Copy(const void* description, size_t length, int size, void* data) {
  if (!data) return static_cast<int>(length);
  size_t count = std::min(length, static_cast<size_t>(std::max(size, 0)));
  std::memcpy(data, description, count);
  return static_cast<int>(count);
}

// Takes ownership of a freshly made object. The creator stays empty, so the object lives just as
// long as the table that holds the result.
template <class T>
std::shared_ptr<T> Stock(HGDIOBJ_* object) {
  object->stock = true;
  return std::shared_ptr<T>(static_cast<T*>(object));
}

std::shared_ptr<Brush> StockBrush(UINT style, COLORREF color) {
  auto brush = new Brush;
  brush->style = style;
  brush->color = color;
  return Stock<Brush>(brush);
}

std::shared_ptr<Pen> StockPen(UINT style, COLORREF color) {
  auto pen = new Pen;
  pen->style = style;
  pen->color = color;
  return Stock<Pen>(pen);
}

// The face must be shorter than lfFaceName, as nothing here checks its length. A negative height
// means the height of the characters without internal leading.
std::shared_ptr<Font> StockFont(const char16_t* face, int height, BYTE family) {
  auto font = new Font;
  font->description.lfHeight = height;
  font->description.lfPitchAndFamily = family;
  std::u16string_view name = face;
  std::copy(name.begin(), name.end(), font->description.lfFaceName);
  return Stock<Font>(font);
}

// Indexed by the COLOR_ constants. Index 25 has no colour, and its 0 keeps those after it in
// place.
std::array<COLORREF, 31> systemColors = {RGB(200, 200, 200), RGB(0, 0, 0),
                                         RGB(153, 180, 209), RGB(191, 205, 219),
                                         RGB(240, 240, 240), RGB(255, 255, 255),
                                         RGB(100, 100, 100), RGB(0, 0, 0),
                                         RGB(0, 0, 0),       RGB(0, 0, 0),
                                         RGB(180, 180, 180), RGB(244, 247, 252),
                                         RGB(171, 171, 171), RGB(0, 120, 215),
                                         RGB(255, 255, 255), RGB(240, 240, 240),
                                         RGB(160, 160, 160), RGB(109, 109, 109),
                                         RGB(0, 0, 0),       RGB(0, 0, 0),
                                         RGB(255, 255, 255), RGB(105, 105, 105),
                                         RGB(227, 227, 227), RGB(0, 0, 0),
                                         RGB(255, 255, 225), 0,
                                         RGB(0, 102, 204),   RGB(185, 209, 234),
                                         RGB(215, 228, 242), RGB(0, 120, 215),
                                         RGB(240, 240, 240)};

// Built at the first call from the colours of that moment. From then on a change to systemColors
// doesn't reach the brushes by itself.
std::array<std::shared_ptr<Brush>, 31>& SystemBrushes() {
  static std::array<std::shared_ptr<Brush>, 31> brushes = [] {
    std::array<std::shared_ptr<Brush>, 31> made;
    for (size_t i = 0; i < made.size(); ++i) made[i] = StockBrush(BS_SOLID, systemColors[i]);
    return made;
  }();
  return brushes;
}

}  // namespace

// A fractional width loses its fraction here: 2.5 is reported as 2.
int Pen::Describe(int size, void* data) const {
  LOGPEN description{style, {static_cast<LONG>(width), 0}, color};
  return Copy(&description, sizeof description, size, data);
}

int Brush::Describe(int size, void* data) const {
  LOGBRUSH description{style, color, static_cast<uintptr_t>(hatch)};
  return Copy(&description, sizeof description, size, data);
}

int Font::Describe(int size, void* data) const { return Copy(&description, sizeof description, size, data); }

// Gives just the number of entries, as a WORD, and not the entries themselves.
int Palette::Describe(int size, void* data) const {
  WORD count = static_cast<WORD>(entries.size());
  return Copy(&count, sizeof count, size, data);
}

// A section can be described in two ways: as a DIBSECTION or by its leading BITMAP alone. Other
// bitmaps have the BITMAP only, with rows counted in 16-bit units and no pointer to their pixels.
int Bitmap::Describe(int size, void* data) const {
  DIBSECTION description;
  description.dsBm = {0,
                      pixels.width,
                      pixels.height,
                      static_cast<LONG>(RowBytes(pixels.width, pixels.depth, section ? 32 : 16)),
                      1,
                      static_cast<WORD>(pixels.depth),
                      section ? memory.get() : nullptr};
  description.dsBmih = header;
  if (header.biCompression == BI_BITFIELDS) std::copy_n(pixels.masks, 3, description.dsBitfields);
  // A section asked without a buffer answers with the larger size; a buffer too small for that
  // gets the BITMAP, not a cut DIBSECTION.
  bool whole = section && (!data || size >= static_cast<int>(sizeof description));
  return Copy(&description, whole ? sizeof description : sizeof description.dsBm, size, data);
}

std::shared_ptr<Bitmap> NewBitmap(int width, int height, int depth) {
  constexpr int64_t most = int64_t{1} << 31;
  // The sides are limited before they are multiplied, which keeps the product within 64 bits. At
  // 32 bits a pixel, 16384 by 32768 comes to exactly 2^31 bytes and is still allowed; one more row
  // is not.
  if (width <= 0 || height <= 0 || width > 1 << 20 || height > 1 << 20 || RowBytes(width, depth) * height > most)
    return nullptr;
  auto bitmap = std::make_shared<Bitmap>();
  Pixels& pixels = bitmap->pixels;
  pixels.width = width;
  pixels.height = height;
  pixels.depth = depth;
  pixels.stride = RowBytes(width, depth);
  // Without nothrow, a lack of memory would throw instead of reaching the test below. The final
  // parentheses zero the pixels.
  bitmap->memory.reset(new (std::nothrow) uint8_t[static_cast<size_t>(pixels.stride * height)]());
  if (!bitmap->memory) return nullptr;
  pixels.top = bitmap->memory.get();
  if (depth <= 8) pixels.colors = StandardColors(depth);
  return bitmap;
}

// The object holds a reference to itself, so it stays alive while the program has just a raw
// handle. That cycle must be broken by DeleteObject, or the object is never freed. Null passes
// through, so a failed creation can be published directly.
HGDIOBJ Publish(std::shared_ptr<HGDIOBJ_> object) {
  if (!object) return nullptr;
  HGDIOBJ handle = object.get();
  handle->creator = std::move(object);
  return handle;
}

// The table is made at the first call and keeps its objects, so the same index gives the same
// handle each time. Slots that aren't filled, such as 9, give null, as do indexes out of range.
HGDIOBJ GetStockObject(int index) {
  static const std::array<std::shared_ptr<HGDIOBJ_>, 18> objects = [] {
    std::array<std::shared_ptr<HGDIOBJ_>, 18> made;
    int greys[] = {255, 192, 128, 64, 0};
    // The stock numbers 0 to 4 run from white to black, which fixes the order of the greys.
    for (size_t i = 0; i < 5; ++i) made[i] = StockBrush(BS_SOLID, RGB(greys[i], greys[i], greys[i]));
    made[NULL_BRUSH] = StockBrush(BS_NULL, 0);
    made[WHITE_PEN] = StockPen(PS_SOLID, 0xFFFFFF);
    made[BLACK_PEN] = StockPen(PS_SOLID, 0);
    made[NULL_PEN] = StockPen(PS_NULL, 0);
    for (size_t i : {OEM_FIXED_FONT, ANSI_FIXED_FONT, SYSTEM_FIXED_FONT})
      made[i] = StockFont(u"Courier New", -13, FF_MODERN);
    for (size_t i : {ANSI_VAR_FONT, SYSTEM_FONT, DEVICE_DEFAULT_FONT, DEFAULT_GUI_FONT})
      made[i] = StockFont(u"", -13, FF_SWISS);
    auto palette = new Palette;
    for (RGBQUAD color : StandardColors(4))
      palette->entries.push_back({color.rgbRed, color.rgbGreen, color.rgbBlue, 0});
    made[DEFAULT_PALETTE] = Stock<Palette>(palette);
    return made;
  }();
  return index < 0 || index >= static_cast<int>(objects.size()) ? nullptr : objects[static_cast<size_t>(index)].get();
}

// Drops the object's hold on itself. If nothing else holds it, it is destroyed here and the handle
// dangles; if a context still does, it goes when that lets go. Stock objects stay, yet the call
// succeeds.
BOOL DeleteObject(HGDIOBJ object) {
  if (!object) return 0;
  if (!object->stock) object->creator.reset();
  return 1;
}

int GetObjectW(HGDIOBJ object, int size, void* data) { return object ? object->Describe(size, data) : 0; }

HPEN CreatePen(int style, int width, COLORREF color) {
  LOGPEN pen{static_cast<UINT>(style), {width, 0}, color};
  return CreatePenIndirect(&pen);
}

// A negative style given to CreatePen becomes a huge unsigned number and is refused here too.
// PS_USERSTYLE is also beyond the limit, as a LOGPEN has no room for dashes. Negative widths
// become 0, the pen of one pixel.
HPEN CreatePenIndirect(const LOGPEN* description) {
  if (description->lopnStyle > PS_INSIDEFRAME) return nullptr;
  auto pen = std::make_shared<Pen>();
  pen->style = description->lopnStyle;
  pen->width = std::max(0, description->lopnWidth.x);
  pen->color = description->lopnColor;
  return Publish(pen);
}

HBRUSH CreateSolidBrush(COLORREF color) {
  LOGBRUSH brush{BS_SOLID, color, 0};
  return CreateBrushIndirect(&brush);
}

// What lbHatch means depends on the style: a hatch number, a bitmap handle or nothing. Solid and
// null brushes pass through without further checks.
HBRUSH CreateBrushIndirect(const LOGBRUSH* description) {
  auto brush = std::make_shared<Brush>();
  brush->style = description->lbStyle;
  brush->color = description->lbColor;
  if (brush->style == BS_HATCHED) {
    if (description->lbHatch > HS_DIAGCROSS) return nullptr;
    brush->hatch = static_cast<int>(description->lbHatch);
  } else if (brush->style == BS_PATTERN) {
    auto bitmap = ObjectAs<Bitmap>(reinterpret_cast<HGDIOBJ>(description->lbHatch));
    if (!bitmap) return nullptr;
    const Pixels& pixels = bitmap->pixels;
    brush->patternWidth = pixels.width;
    brush->patternHeight = pixels.height;
    brush->monochrome = bitmap->IsMonochrome();
    // The pattern is a copy, row after row without gaps, so the bitmap may be deleted or drawn on
    // later without changing the brush. For 8 by 8 pixels, row 2 starts at 16.
    brush->pattern.resize(static_cast<size_t>(pixels.width) * static_cast<size_t>(pixels.height));
    for (int y = 0; y < pixels.height; ++y)
      pixels.Read(0, y, pixels.width, brush->pattern.data() + static_cast<ptrdiff_t>(y) * pixels.width);
  } else if (brush->style > BS_PATTERN) {
    return nullptr;
  }
  return Publish(brush);
}

HFONT CreateFontIndirectW(const LOGFONTW* description) {
  auto font = std::make_shared<Font>();
  font->description = *description;
  // Ends the name even if the caller filled the whole array.
  font->description.lfFaceName[LF_FACESIZE - 1] = 0;
  return Publish(font);
}

// An index out of range gives 0, which can't be told from black.
COLORREF GetSysColor(int index) {
  return index < 0 || index >= static_cast<int>(systemColors.size()) ? 0 : systemColors[static_cast<size_t>(index)];
}

// The table keeps ownership: the caller gets a shared stock brush that needn't be deleted.
HBRUSH GetSysColorBrush(int index) {
  if (index < 0 || index >= static_cast<int>(systemColors.size())) return nullptr;
  return SystemBrushes()[static_cast<size_t>(index)].get();
}

// Stops at the first bad index, but the colours set before it stay changed.
BOOL SetSysColors(int count, const int* indexes, const COLORREF* colors) {
  for (int i = 0; i < count; ++i) {
    if (indexes[i] < 0 || indexes[i] >= static_cast<int>(systemColors.size())) return 0;
    size_t index = static_cast<size_t>(indexes[i]);
    // Both tables change at once, so brushes already handed out take the new colour under the same
    // handle.
    systemColors[index] = SystemBrushes()[index]->color = colors[i];
  }
  return 1;
}

// The description must really hold palNumEntries entries, as they are copied on the strength of
// that number.
HPALETTE CreatePalette(const LOGPALETTE* description) {
  auto palette = std::make_shared<Palette>();
  palette->entries.assign(description->palPalEntry, description->palPalEntry + description->palNumEntries);
  return Publish(palette);
}
