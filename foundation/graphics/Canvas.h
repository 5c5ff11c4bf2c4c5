// The drawing surface of the whole program: a device context with a font, a pen and a brush, which are selected when an
// operation needs them. Whoever owns the device context makes and frees it.
#pragma once

#include "foundation/graphics/Graphics.h"

class TBitmap;
class TGraphic;

class TCanvas : public TPersistent {
 public:
  TCanvas();
  explicit TCanvas(HDC handle) : TCanvas() { SetHandle(handle); }
  ~TCanvas() override;
  TCanvas(const TCanvas&) = delete;
  TCanvas& operator=(const TCanvas&) = delete;

  TFont Font;
  TPen Pen;
  TBrush Brush;
  std::function<void()> OnChange, OnChanging;  // after and before each drawing operation

  HDC GetHandle();  // with font, pen and brush selected
  void SetHandle(HDC handle);
  void UnselectObjects();            // the device context can then be freed or given back
  static void UnselectAllObjects();  // of every canvas

  void FillRect(const RECT& rect);
  void FillRectWithColor(TColor color, const RECT& rect);
  void FrameRect(const RECT& rect);  // one pixel, in the brush's colour
  void FrameRectThick(const RECT& rect);
  void DrawFocusRect(const RECT& rect);
  void MoveTo(int x, int y);
  void LineTo(int x, int y);  // the end point is left out
  void Polyline(const POINT* points, int lastIndex);
  COLORREF GetPixel(int x, int y);
  void SetPixel(int x, int y, TColor color);
  RECT GetClipRect();

  void TextOutW(int x, int y, std::u16string_view text);
  void TextOut(int x, int y, std::string_view text);                         // UTF-8
  void TextRectW(const RECT& rect, int x, int y, std::u16string_view text);  // clipped to rect, over its background
  SIZE TextExtentW(std::u16string_view text);
  SIZE TextExtent(std::string_view text);
  int TextWidthW(std::u16string_view text) { return TextExtentW(text).cx; }
  int TextWidth(std::string_view text) { return TextExtent(text).cx; }
  int TextHeight() { return TextExtentW(u"A").cy; }
  int TextTopInRect(const RECT& rect);  // where a line stands in the middle of rect
  std::u16string EllipsizeTextW(std::u16string_view text, int maxWidth);

  void Draw(int x, int y, TGraphic* graphic);
  void StretchDraw(const RECT& rect, TGraphic* graphic);
  void CopyRect(const RECT& destRect, TCanvas& source, const RECT& sourceRect);
  // Stretches a part of the bitmap here. Pixels of the given colour take the brush, or are left out if it is clear.
  void CopyReplacingColor(const RECT& destRect, TBitmap& bitmap, TColor color, const RECT& sourceRect);

 protected:
  enum TState : uint8_t { csHandle = 1, csFont = 2, csPen = 4, csBrush = 8, csAll = 15 };
  virtual void Changed();
  virtual void Changing();
  virtual void CreateHandle() {}  // calls SetHandle with a device context
  void RequireState(int required);

 private:
  class TDrawing;
  void Deselect(TState part, int stockObject);
  HDC handle_ = nullptr;
  int state_ = 0;
};
