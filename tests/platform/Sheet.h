// A bitmap to draw on in tests, and its pixels as rows of letters.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "platform/Gdi.h"

// A memory context with its own bitmap selected, white from the start. The sheet owns both handles
// for as long as it lives, and the reading methods go through the context, so they work at any
// depth.
class Sheet {
 public:
  Sheet(int width, int height, int depth = 32) : width_(width), height_(height) {
    BITMAPINFO info{};
    info.bmiHeader.biWidth = width;
    // A negative height puts the top row first in Bits.
    info.bmiHeader.biHeight = -height;
    info.bmiHeader.biBitCount = static_cast<WORD>(depth);
    if (depth <= 8) {
      // Ten 32-bit words are the 40 bytes of the header; the colour table follows it as an even
      // ramp from black to white. At depth 4 the step is 0xFFFFFF / 15 = 0x111111, so entry 15 is
      // white.
      std::vector<uint32_t> header(10 + (1u << depth));
      for (uint32_t i = 0; i < 1u << depth; ++i) header[10 + i] = i * (0xFFFFFF / ((1u << depth) - 1));
      std::memcpy(header.data(), &info.bmiHeader, 40);
      bitmap_ = CreateDIBSection(nullptr, reinterpret_cast<BITMAPINFO*>(header.data()), DIB_RGB_COLORS, &Bits);
    } else {
      bitmap_ = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &Bits);
    }
    Old = SelectObject(DC, bitmap_);
    RECT all{0, 0, width, height};
    FillRect(DC, &all, GetStockObject(WHITE_BRUSH));
  }
  ~Sheet() {
    DeleteDC(DC);
    DeleteObject(bitmap_);
  }
  // A copy would delete the same context and bitmap a second time.
  Sheet(const Sheet&) = delete;

  // "." for white, "#" for black, "+" for anything between.
  std::string Art() const {
    std::string art;
    int saved = SaveDC(DC);
    // A test may have left a clip region or a mapping behind. They are put aside here so that x
    // and y mean pixels, and RestoreDC brings them back.
    SelectClipRgn(DC, nullptr);
    SetMapMode(DC, MM_TEXT);
    SetWindowOrgEx(DC, 0, 0, nullptr);
    SetViewportOrgEx(DC, 0, 0, nullptr);
    // A row takes width + 1 characters with its line end, which matters to whoever computes
    // offsets into the result.
    for (int y = 0; y < height_; ++y, art += '\n')
      for (int x = 0; x < width_; ++x) {
        COLORREF color = GetPixel(DC, x, y);
        art += color == 0xFFFFFF ? '.' : color == 0 ? '#' : '+';
      }
    RestoreDC(DC, saved);
    return art;
  }
  // The columns and rows that hold ink.
  RECT Ink() const {
    // Starts inside out, so that the first inked pixel sets all four sides. A blank sheet returns
    // it as it is, with left greater than right. Right and bottom are exclusive.
    RECT ink{width_, height_, 0, 0};
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x)
        if (GetPixel(DC, x, y) != 0xFFFFFF)
          ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), std::max(ink.bottom, y + 1)};
    return ink;
  }
  void SetFont(const char16_t* face, int height, int weight = FW_NORMAL, BYTE quality = DEFAULT_QUALITY) {
    LOGFONTW font;
    font.lfHeight = height;
    font.lfWeight = weight;
    font.lfQuality = quality;
    std::u16string_view name = face;
    std::copy(name.begin(), name.end(), font.lfFaceName);
    HFONT made = CreateFontIndirectW(&font);
    SelectObject(DC, made);
    DeleteObject(made);  // it lives as long as it is selected
  }

  // Initialised before the constructor's body runs, which already selects the bitmap into it.
  HDC DC = CreateCompatibleDC(nullptr);
  void* Bits = nullptr;
  HGDIOBJ Old = nullptr;

 private:
  int width_, height_;
  HBITMAP bitmap_ = nullptr;
};

// The context keeps the font for as long as it is selected.
inline void UseFont(HDC dc, const LOGFONTW& description) {
  const HFONT font = CreateFontIndirectW(&description);
  SelectObject(dc, font);
  DeleteObject(font);
}
