// The vocabulary of the window system: its numbers, handles and small records.
// Every other header of this folder builds on these, and nothing else does the counting of bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using BOOL = int;
using WCHAR = char16_t;
using ATOM = uint16_t;
using LANGID = uint16_t;
using LCID = uint32_t;
using COLORREF = uint32_t;  // 0x00BBGGRR

using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

// A handle is a pointer to something only the platform layer can look into; each kind is its own type.
#define PLATFORM_HANDLE(name) using name = struct name##_*
PLATFORM_HANDLE(HWND);
PLATFORM_HANDLE(HMENU);
PLATFORM_HANDLE(HDC);
PLATFORM_HANDLE(HRGN);
PLATFORM_HANDLE(HCURSOR);
PLATFORM_HANDLE(HICON);
PLATFORM_HANDLE(HENHMETAFILE);
PLATFORM_HANDLE(HMONITOR);
PLATFORM_HANDLE(HHOOK);
#undef PLATFORM_HANDLE

// Pens, brushes, fonts, bitmaps and palettes are selected into device contexts through one type.
using HGDIOBJ = struct HGDIOBJ_*;
using HPEN = HGDIOBJ;
using HBRUSH = HGDIOBJ;
using HFONT = HGDIOBJ;
using HBITMAP = HGDIOBJ;
using HPALETTE = HGDIOBJ;

struct POINT {
  LONG x = 0, y = 0;
  bool operator==(const POINT&) const = default;
};

struct SIZE {
  LONG cx = 0, cy = 0;
  bool operator==(const SIZE&) const = default;
};

// Right and bottom lie outside.
struct RECT {
  LONG left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const RECT&) const = default;
};

constexpr void OffsetRect(RECT* rect, int dx, int dy) {
  *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
}
constexpr void InflateRect(RECT* rect, int dx, int dy) {
  *rect = {rect->left - dx, rect->top - dy, rect->right + dx, rect->bottom + dy};
}
constexpr bool IsRectEmpty(const RECT* rect) { return rect->left >= rect->right || rect->top >= rect->bottom; }
constexpr bool PtInRect(const RECT* rect, POINT point) {
  return point.x >= rect->left && point.x < rect->right && point.y >= rect->top && point.y < rect->bottom;
}
// Both leave an empty rectangle of zeros, and say false, when nothing remains.
constexpr bool IntersectRect(RECT* result, const RECT* a, const RECT* b) {
  RECT common{a->left > b->left ? a->left : b->left, a->top > b->top ? a->top : b->top,
              a->right < b->right ? a->right : b->right, a->bottom < b->bottom ? a->bottom : b->bottom};
  *result = IsRectEmpty(&common) ? RECT{} : common;
  return !IsRectEmpty(result);
}
constexpr bool UnionRect(RECT* result, const RECT* a, const RECT* b) {
  RECT first = IsRectEmpty(a) ? *b : *a, second = IsRectEmpty(b) ? first : *b;
  RECT both{first.left < second.left ? first.left : second.left, first.top < second.top ? first.top : second.top,
            first.right > second.right ? first.right : second.right,
            first.bottom > second.bottom ? first.bottom : second.bottom};
  *result = IsRectEmpty(&both) ? RECT{} : both;
  return !IsRectEmpty(result);
}

// number * numerator / denominator, formed in 64 bits and rounded to the nearest, halves away from zero.
// -1 for a denominator of 0 and for a result beyond 32 bits.
constexpr int MulDiv(int number, int numerator, int denominator) {
  if (denominator == 0) return -1;
  int64_t product = int64_t{number} * numerator, divisor = denominator;
  if (divisor < 0) product = -product, divisor = -divisor;
  int64_t result = (product + (product < 0 ? -divisor / 2 : divisor / 2)) / divisor;
  return result > INT32_MAX || result < INT32_MIN ? -1 : static_cast<int>(result);
}

constexpr WORD LOWORD(uintptr_t value) { return static_cast<WORD>(value); }
constexpr WORD HIWORD(uintptr_t value) { return static_cast<WORD>(value >> 16); }
constexpr BYTE LOBYTE(uintptr_t value) { return static_cast<BYTE>(value); }
constexpr BYTE HIBYTE(uintptr_t value) { return static_cast<BYTE>(value >> 8); }
constexpr DWORD MAKELONG(int low, int high) {
  return static_cast<DWORD>(static_cast<WORD>(low)) | static_cast<DWORD>(static_cast<WORD>(high)) << 16;
}
constexpr COLORREF RGB(int red, int green, int blue) {
  return static_cast<COLORREF>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}
constexpr BYTE GetRValue(COLORREF color) { return static_cast<BYTE>(color); }
constexpr BYTE GetGValue(COLORREF color) { return static_cast<BYTE>(color >> 8); }
constexpr BYTE GetBValue(COLORREF color) { return static_cast<BYTE>(color >> 16); }
