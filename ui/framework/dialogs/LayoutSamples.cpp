// Small pages with a picture in the text, and a picture on the page: drawn large, then reduced.
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Colors.h"
#include "platform/Look.h"
#include "ui/framework/Glyphs.h"

namespace {

constexpr int PictureWidth = 240, PictureHeight = 220;

std::unique_ptr<TBitmap> wrapSamples[7], positionSamples[9];

// The parts of a text line that a wrap style leaves, from left to right, for the lines 2 to 7; the others are whole.
struct TSpan {
  int Left, Right;
};
using TSpans = std::vector<TSpan>;
TSpans GetLineSpans(int style, int line) {
  constexpr int Left = 20, Right = 380;
  if (line < 2 || line > 7 || style >= 5) return {{Left, Right}};
  switch (style) {
    case 0:
      return line == 7 ? TSpans{{274, Right}} : TSpans{};
    case 1:
      return {{Left, 70}, {330, Right}};
    case 4:
      return {};
  }
  constexpr TSpan outline[] = {{80, 310}, {80, 315}, {90, 310}, {93, 302}, {108, 290}, {108, 290}};
  const TSpan around = outline[line - 2];
  TSpans spans{{Left, around.Left}, {around.Right, Right}};
  if (style == 3 && line == 2) spans.insert(spans.begin() + 1, {165, 235});  // through: between the ears too
  return spans;
}

void DrawSamplePicture(TCanvas& canvas, int left, int top) {
  DrawPicture(canvas.GetHandle(), left, top, LoadVectorPicture("pictures", "Cat", PictureWidth, PictureHeight));
}

// The samples go when the colour mode has become another.
const TColorPalette& CurrentPalette() {
  static std::array<COLORREF, 3> drawnWith;
  const TColorPalette& palette = ColorManager->ActivePalette();
  const std::array colors{palette[crPaper], palette[crRulerMargins], palette[crPageOutline]};
  if (std::exchange(drawnWith, colors) != colors) FreeLayoutSamples();
  return palette;
}

TBitmap& Reduce(std::unique_ptr<TBitmap>& sample, TBitmap& page, int width, int height) {
  sample = page.ResizedCopy(LookPixels(width), LookPixels(height), true);
  return *sample;
}

}  // namespace

TBitmap& GetWrapSample(int style) {
  const TColorPalette& palette = CurrentPalette();
  std::unique_ptr<TBitmap>& sample = wrapSamples[style];
  if (sample) return *sample;
  TBitmap page(400, 400, pf24bit);
  TCanvas& canvas = page.GetCanvas();
  canvas.FillRectWithColor(palette[crPaper], {0, 0, 400, 400});
  const int left = style == 0 ? 25 : (400 - PictureWidth) / 2, top = (400 - PictureHeight) / 2;
  if (style == 5) DrawSamplePicture(canvas, left, top);  // behind the text
  for (int line = 0; line < 10; ++line) {
    for (const TSpan span : GetLineSpans(style, line))
      canvas.FillRectWithColor(palette[crRulerMargins], {span.Left, 25 + 37 * line, span.Right, 40 + 37 * line});
  }
  if (style != 5) DrawSamplePicture(canvas, left, top);
  return Reduce(sample, page, 36, 36);
}

TBitmap& GetPositionSample(int position) {
  const TColorPalette& palette = CurrentPalette();
  std::unique_ptr<TBitmap>& sample = positionSamples[position];
  if (sample) return *sample;
  TBitmap page(600, 800, pf24bit);
  TCanvas& canvas = page.GetCanvas();
  canvas.FillRectWithColor(palette[crPaper], {0, 0, 600, 800});
  for (int line = 0; line < 12; ++line)
    canvas.FillRectWithColor(palette[crRulerMargins], {80, 75 + 57 * line, 520, 95 + 57 * line});

  const int lefts[] = {80, 80 + (440 - PictureWidth) / 2, 520 - PictureWidth};
  const int tops[] = {75, (800 - PictureHeight) / 2, 725 - PictureHeight};
  const int left = lefts[position / 3], top = tops[position % 3];
  RECT around{left, top, left + PictureWidth, top + PictureHeight};
  InflateRect(&around, PictureWidth / 4, PictureHeight / 4);
  canvas.FillRectWithColor(palette[crPaper], around);
  DrawSamplePicture(canvas, left, top);

  TBitmap& result = Reduce(sample, page, 40, 56);
  result.GetCanvas().Brush.SetColor(palette[crPageOutline]);
  result.GetCanvas().FrameRect({0, 0, result.GetWidth(), result.GetHeight()});
  return result;
}

void FreeLayoutSamples() {
  for (auto& sample : wrapSamples) sample.reset();
  for (auto& sample : positionSamples) sample.reset();
}
