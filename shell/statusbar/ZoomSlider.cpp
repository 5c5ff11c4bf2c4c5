/*
 * Converts between zoom and position on the slider, finds the part under the mouse and paints it.
 * The two halves have different scales, 10 to 100 % on the left and 100 to 500 % on the right, and
 * GetThumbX and ZoomAt must stay each other's inverse.
 */
#include "shell/statusbar/ZoomSlider.h"

#include "platform/Look.h"

namespace {

constexpr int ButtonWidth = 20, ThumbRadius = 5, SnapDistance = 3;
constexpr int FineStep = 5;  // below 100 %

}  // namespace

int TZoomSlider::GetHalfTrack() const {
  // At least 1, because ZoomAt divides by it even when the bar is very narrow.
  return std::max(1, static_cast<int>(Rect.right - Rect.left) / 2 - LookPixels(ButtonWidth + ThumbRadius));
}

int TZoomSlider::GetThumbX() const {
  const int zoom = std::clamp(Zoom, Least, Most);
  // With a half track of 100 pixels, 300 % stands 200 * 100 / 400 = 50 pixels right of the middle.
  return GetMiddle() + (zoom - 100) * GetHalfTrack() / (zoom < 100 ? 100 - Least : Most - 100);
}

int TZoomSlider::ZoomAt(int x) const {
  const int distance = x - GetMiddle(), half = GetHalfTrack();
  if (std::abs(distance) <= LookPixels(SnapDistance)) return 100;
  if (distance < 0) return std::max(Least, (Least + (100 - Least) * (half + distance) / half) / FineStep * FineStep);
  // The extra pixel makes up for the fraction GetThumbX cuts off: with a half track of 100, 130 %
  // stands at 7, which would give 128 and so 120; with 8 it gives 132 and so 130.
  return std::min(Most, (100 + (Most - 100) * (distance + 1) / half) / Step * Step);
}

TZoomSlider::TPart TZoomSlider::PartAt(int x) const {
  if (x < Rect.left + LookPixels(ButtonWidth)) return Out;
  if (x >= Rect.right - LookPixels(ButtonWidth)) return In;
  return std::abs(x - GetThumbX()) <= LookPixels(ThumbRadius) ? Thumb : Track;
}

void TZoomSlider::Paint(TCanvas& canvas, TPart hot, TPart pressed) const {
  const HDC dc = canvas.GetHandle();
  const int button = LookPixels(ButtonWidth), y = (Rect.top + Rect.bottom) / 2;
  const RECT out{Rect.left, Rect.top, Rect.left + button, Rect.bottom};
  const RECT in{Rect.right - button, Rect.top, Rect.right, Rect.bottom};
  for (const auto& [box, part] : {std::pair(out, Out), std::pair(in, In)}) {
    DrawFlatFace(dc, box, pressed == part ? lsPressed : hot == part ? lsHot : lsNormal);
    const int half = LookPixels(7), x = (box.left + box.right) / 2;
    const RECT sign{x - half, y - half, x + half, y + half};
    DrawSign(dc, sign, {{4, 8}, {12, 8}}, 1.5f, Look().Text);
    if (part == In) DrawSign(dc, sign, {{8, 4}, {8, 12}}, 1.5f, Look().Text);
  }
  const int middle = GetMiddle(), half = GetHalfTrack(), line = std::max(1, LookPixels(2));
  canvas.FillRectWithColor(Look().Border, {middle - half, y - line / 2, middle + half, y - line / 2 + line});
  canvas.FillRectWithColor(Look().Border, {middle, y - LookPixels(4), middle + 1, y + LookPixels(4)});
  // The thumb comes last, to lie over the track.
  const int x = GetThumbX(), radius = LookPixels(ThumbRadius);
  FillCircle(dc, {x - radius, y - radius, x + radius, y + radius},
             hot == Thumb || pressed == Thumb ? Look().AccentHot : Look().Accent, Look().Window);
}
