/*
 * Draws on a device context and selects font, pen and brush when an operation first needs them;
 * state_ records what is in place. A drawing operation usually makes a TDrawing, which announces
 * the change, has RequireState supply what is missing and reports the change when it is destroyed.
 * A new setting of Font, Pen or Brush takes the old object out through OnChange, so the next
 * operation selects it afresh. Measuring and reading call RequireState alone and announce nothing.
 * SetHandle puts stock objects back before it lets go of a context.
 */
#include "foundation/graphics/Canvas.h"

#include "foundation/graphics/Bitmap.h"
#include "foundation/text/Encoding.h"

namespace {

std::vector<TCanvas*>& Canvases() {
  static auto& canvases = *new std::vector<TCanvas*>;  // outlives every canvas
  return canvases;
}

constexpr int BorderThickness = 1;

}  // namespace

// Brackets one drawing operation: Changing before it, Changed after it.
class TCanvas::TDrawing {
 public:
  TDrawing(TCanvas& canvas, int required) : canvas_(canvas) {
    // The order matters: Changing may take the context away, as a bitmap with shared pixels does,
    // and RequireState then fetches the new one.
    canvas_.Changing();
    canvas_.RequireState(required);
  }
  // Changed runs handlers that may throw, which would end the program in an ordinary destructor. A
  // TDrawing made as an argument lives to the end of the statement, so this comes after the
  // drawing.
  ~TDrawing() noexcept(false) { canvas_.Changed(); }
  operator HDC() const { return canvas_.handle_; }

 private:
  TCanvas& canvas_;
};

TCanvas::TCanvas() {
  Font.OnChange = [this] { Deselect(csFont, SYSTEM_FONT); };
  Pen.OnChange = [this] { Deselect(csPen, BLACK_PEN); };
  Brush.OnChange = [this] { Deselect(csBrush, NULL_BRUSH); };
  Canvases().push_back(this);
}

TCanvas::~TCanvas() {
  // Done while font, pen and brush still exist, so that none is destroyed while selected. The
  // context itself is not freed.
  SetHandle(nullptr);
  std::erase(Canvases(), this);
}

void TCanvas::UnselectAllObjects() {
  for (TCanvas* canvas : Canvases()) canvas->UnselectObjects();
}

void TCanvas::Changed() {
  if (OnChange) OnChange();
}

void TCanvas::Changing() {
  if (OnChanging) OnChanging();
}

// The same handle keeps its selections. A new one starts with none recorded, so the parts are
// selected again when needed.
void TCanvas::SetHandle(HDC handle) {
  if (handle == handle_) return;
  UnselectObjects();
  handle_ = handle;
  state_ = handle ? csHandle : 0;
}

// The caller may draw with the result, so Changing comes first; no Changed follows.
HDC TCanvas::GetHandle() {
  Changing();
  RequireState(csAll);
  return handle_;
}

void TCanvas::RequireState(int required) {
  // Leaves just the missing parts: handle and brush make 9, and with the handle in place (1) that
  // leaves 8.
  const int needed = required & ~state_;
  if (!needed) return;
  if (needed & csHandle) CreateHandle();
  // CreateHandle may bring nothing. Nothing is recorded then, and the next operation tries again.
  if (!handle_) return;
  if (needed & csFont) {
    SelectObject(handle_, Font.GetHandle());
    SetTextColor(handle_, ColorToRGB(Font.GetColor()));
  }
  if (needed & csPen) {
    SelectObject(handle_, Pen.GetHandle());
    SetROP2(handle_, R2_COPYPEN);
  }
  if (needed & csBrush) {
    const bool clear = Brush.GetStyle() == bsClear;
    SelectObject(handle_, Brush.GetHandle());
    SetBkColor(handle_, ColorToRGB(Brush.GetColor()) ^ (clear ? White : 0));
    // With a clear brush, what lies behind text and between hatch lines shows through.
    SetBkMode(handle_, clear ? TRANSPARENT : OPAQUE);
  }
  state_ |= needed;
}

// A stock object takes the place of the canvas's own, which can then be deleted. A part that isn't
// selected is left alone.
void TCanvas::Deselect(TState part, int stockObject) {
  if (!(state_ & part)) return;
  SelectObject(handle_, GetStockObject(stockObject));
  state_ &= ~part;
}

void TCanvas::UnselectObjects() {
  Deselect(csPen, BLACK_PEN);
  Deselect(csBrush, NULL_BRUSH);
  Deselect(csFont, SYSTEM_FONT);
}

void TCanvas::FillRect(const RECT& rect) { ::FillRect(TDrawing(*this, csHandle | csBrush), &rect, Brush.GetHandle()); }

void TCanvas::FillRectWithColor(TColor color, const RECT& rect) {
  Brush.SetColor(color);
  FillRect(rect);
}

void TCanvas::FrameRect(const RECT& rect) {
  ::FrameRect(TDrawing(*this, csHandle | csBrush), &rect, Brush.GetHandle());
}

void TCanvas::FrameRectThick(const RECT& rect) {
  TDrawing dc(*this, csHandle | csBrush);
  for (int i = 0; i < BorderThickness; i++) {
    // Each further round would draw a frame one pixel further in.
    const RECT inner{rect.left + i, rect.top + i, rect.right - i, rect.bottom - i};
    ::FrameRect(dc, &inner, Brush.GetHandle());
  }
}

void TCanvas::DrawFocusRect(const RECT& rect) { ::DrawFocusRect(TDrawing(*this, csHandle | csBrush), &rect); }

void TCanvas::MoveTo(int x, int y) {
  Changing();  // a bitmap that must make its pixels its own would lose the position later
  RequireState(csHandle);
  MoveToEx(handle_, x, y, nullptr);
}

// Starts where the context's position was left by MoveTo or the line before.
void TCanvas::LineTo(int x, int y) { ::LineTo(TDrawing(*this, csHandle | csPen), x, y); }

// Takes the index of the last point, not a count: 3 draws through four points.
void TCanvas::Polyline(const POINT* points, int lastIndex) {
  ::Polyline(TDrawing(*this, csHandle | csPen | csBrush), points, lastIndex + 1);
}

COLORREF TCanvas::GetPixel(int x, int y) {
  RequireState(csHandle);
  return ::GetPixel(handle_, x, y);
}

void TCanvas::SetPixel(int x, int y, TColor color) {
  SetPixelV(TDrawing(*this, csHandle | csPen), x, y, ColorToRGB(color));
}

RECT TCanvas::GetClipRect() {
  RequireState(csHandle);
  RECT rect;
  GetClipBox(handle_, &rect);
  return rect;
}

void TCanvas::TextOutW(int x, int y, std::u16string_view text) {
  ::TextOutW(TDrawing(*this, csHandle | csFont | csBrush), x, y, text.data(), static_cast<int>(text.size()));
}

void TCanvas::TextOut(int x, int y, std::string_view text) { TextOutW(x, y, Utf8ToWide(text)); }

void TCanvas::TextRectW(const RECT& rect, int x, int y, std::u16string_view text) {
  // ETO_OPAQUE fills the whole rectangle with the background colour, not just the part behind the
  // letters.
  const UINT options = ETO_CLIPPED | (Brush.GetStyle() == bsClear ? 0 : ETO_OPAQUE);
  ExtTextOutW(TDrawing(*this, csHandle | csFont | csBrush), x, y, options, &rect, text.data(),
              static_cast<UINT>(text.size()), nullptr);
}

SIZE TCanvas::TextExtentW(std::u16string_view text) {
  RequireState(csHandle | csFont);
  SIZE size;
  GetTextExtentPoint32W(handle_, text.data(), static_cast<int>(text.size()), &size);
  return size;
}

SIZE TCanvas::TextExtent(std::string_view text) { return TextExtentW(Utf8ToWide(text)); }

int TCanvas::TextTopInRect(const RECT& rect) { return (rect.top + rect.bottom - TextHeight()) / 2; }

// Only as much of the text is measured as there is room for.
std::u16string TCanvas::EllipsizeTextW(std::u16string_view text, int maxWidth) {
  const auto fits = [&](size_t length, int width) { return TextWidthW(text.substr(0, length)) <= width; };
  // Doubles until the beginning of the text is too wide or the text ends: 32, 64, 128 and so on.
  size_t tooLong = 32;
  while (tooLong < text.size() && fits(tooLong, maxWidth)) tooLong *= 2;
  tooLong = std::min(tooLong, text.size());
  if (tooLong == text.size() && fits(tooLong, maxWidth)) return std::u16string(text);
  const int room = maxWidth - TextWidthW(u"...");
  size_t kept = 0;
  // Halves the range between a length that fits beside the dots, or 0, and one that doesn't, until
  // they are neighbours. If there is no room even for one character, the dots stand alone.
  while (kept + 1 < tooLong) {
    const size_t middle = (kept + tooLong) / 2;
    (fits(middle, room) ? kept : tooLong) = middle;
  }
  // For example, 0xD83D & 0xFC00 is 0xD800: the first half of a pair whose second half was cut
  // away.
  if (kept > 0 && (text[kept - 1] & 0xFC00) == 0xD800) kept--;  // no half of a pair stays
  return std::u16string(text.substr(0, kept)) + u"...";
}

void TCanvas::Draw(int x, int y, TGraphic* graphic) {
  if (!graphic || graphic->IsEmpty()) return;
  TDrawing dc(*this, csHandle);
  // These colour monochrome bitmaps.
  SetBkColor(dc, ColorToRGB(Brush.GetColor()));
  SetTextColor(dc, ColorToRGB(Font.GetColor()));
  graphic->Draw(*this, {x, y, x + graphic->GetWidth(), y + graphic->GetHeight()});
}

void TCanvas::StretchDraw(const RECT& rect, TGraphic* graphic) {
  if (!graphic) return;
  TDrawing dc(*this, csAll);
  graphic->Draw(*this, rect);
}

void TCanvas::CopyRect(const RECT& dest, TCanvas& source, const RECT& from) {
  // Between black and white and colour, GDI uses the text and background colours of the target or
  // the background colour of the source. That is why the font and brush are needed here and the
  // brush there.
  TDrawing dc(*this, csHandle | csFont | csBrush);
  source.RequireState(csHandle | csBrush);
  StretchBlt(dc, dest.left, dest.top, dest.right - dest.left, dest.bottom - dest.top, source.handle_, from.left,
             from.top, from.right - from.left, from.bottom - from.top, SRCCOPY);
}

void TCanvas::CopyReplacingColor(const RECT& destRect, TBitmap& bitmap, TColor color, const RECT& sourceRect) {
  TDrawing dc(*this, csHandle | csBrush);
  // Filled beforehand, so the brush shows where DrawWithout leaves pixels out.
  if (Brush.GetStyle() == bsSolid) ::FillRect(dc, &destRect, Brush.GetHandle());
  bitmap.DrawWithout(ColorToRGB(color), dc, destRect, sourceRect);
}
