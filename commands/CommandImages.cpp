// The pictures of commands: icons of the theme, and small drawings where a picture says exactly what will happen.
#include "commands/CommandImages.h"

#include <algorithm>

#include "foundation/graphics/Bitmap.h"
#include "platform/Look.h"
#include "platform/Resources.h"
#include "ui/ObjectCommandIds.h"
#include "ui/framework/Glyphs.h"

namespace {

// Indexed by id - cmFirstWrap, so it needs one entry for each of the seven wrap commands that
// GetSample lets through. The third command, index 2, gets sample 4.
constexpr int WrapSamples[] = {0, 1, 4, 5, 6, 2, 3};  // by command

bool IsIn(int id, int first, int count) { return id >= first && id < first + count; }

TBitmap* GetSample(int id) {
  if (IsIn(id, cmFirstWrap, 7)) return &GetWrapSample(WrapSamples[id - cmFirstWrap]);
  if (IsIn(id, cmFirstPicturePlace, 9)) return &GetPositionSample(id - cmFirstPicturePlace);
  return nullptr;
}

// A cell with two lines of text where they will stand.
void DrawCellAlignment(HDC dc, const RECT& box, int place, COLORREF color) {
  // Place counts the nine positions row by row: 5 gives 5 % 3 = 2, the right, and 5 / 3 = 1, the
  // middle.
  const int line = Look().Line, step = 3 * line, width = (box.right - box.left) / 2;
  FillRoundRect(dc, box, 0, CLR_NONE, color);
  const int left = place % 3 == 0   ? box.left + step
                   : place % 3 == 1 ? (box.left + box.right - width) / 2
                                    : box.right - step - width;
  const int height = step + line;
  const int top = place / 3 == 0   ? box.top + step
                  : place / 3 == 1 ? (box.top + box.bottom - height) / 2
                                   : box.bottom - step - height;
  for (const int y : {top, top + step}) FillRoundRect(dc, {left, y, left + width, y + line}, 0, color, color);
}

// What is disabled also loses its colours.
TPicture32 Faded(TPicture32 picture, int opacity, bool grey) {
  // The picture came in by value, so the one that LoadIconPicture lends is not changed.
  for (uint32_t& pixel : picture.Pixels) {
    // The mean of the three colours, times 0x010101, fills all three; alpha stays. 200, 100 and 0
    // become 100 each.
    if (grey)
      pixel = (pixel & 0xFF000000) | ((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF)) / 3 * 0x010101;
    constexpr uint32_t everyOther = 0x00FF00FF;
    const auto factor = static_cast<uint32_t>(opacity);
    // Two channels are scaled in one multiplication, with a free byte above each for the product.
    // An opacity of 256 changes nothing, 96 turns 255 into 95, and more than 256 can spill into
    // the next channel. Alpha shrinks like the colours.
    pixel = ((pixel & everyOther) * factor >> 8 & everyOther) | ((pixel >> 8 & everyOther) * factor & ~everyOther);
  }
  return picture;
}

}  // namespace

bool HasCommandImage(int id) {
  return IsIn(id, cmFirstWrap, 7) || IsIn(id, cmFirstPicturePlace, 9) || IsIn(id, cmFirstCellAlignment, 9) ||
         FindResource("icons22", std::to_string(id)).data();
}

bool DrawCommandImage(TCanvas& canvas, const RECT& box, int id, bool enabled) {
  return DrawCommandImage(canvas, box, id, enabled, enabled ? Opaque : Opaque * 3 / 8);
}

// Samples and cell alignments are tried before the icons and take no account of opacity. False
// means that nothing was drawn.
bool DrawCommandImage(TCanvas& canvas, const RECT& box, int id, bool enabled, int opacity) {
  if (TBitmap* sample = GetSample(id)) {
    // The sample is as large as the box allows, in its own proportions.
    const int width = box.right - box.left, height = box.bottom - box.top;
    // A square sample in a box of 40 by 20 gives w = min(40, 20) and h = min(20, 40), so 20 by 20.
    const int w = std::min(width, height * sample->GetWidth() / sample->GetHeight());
    const int h = std::min(height, width * sample->GetHeight() / sample->GetWidth());
    const int left = (box.left + box.right - w) / 2, top = (box.top + box.bottom - h) / 2;
    canvas.StretchDraw({left, top, left + w, top + h}, sample);
    return true;
  }
  const COLORREF text = Look().Text;
  if (IsIn(id, cmFirstCellAlignment, 9)) {
    DrawCellAlignment(canvas.GetHandle(), box, id - cmFirstCellAlignment, enabled ? text : Look().GrayText);
    return true;
  }
  // A COLORREF has red in its lowest byte; here red goes to bits 16 to 23 and blue to the lowest.
  const uint32_t textColor = static_cast<uint32_t>(GetRValue(text) << 16 | GetGValue(text) << 8 | GetBValue(text));
  const int size = std::min(box.right - box.left, box.bottom - box.top);
  const TPicture32& picture = LoadIconPicture(std::to_string(id), size, textColor);
  if (picture.IsEmpty()) return false;
  const int x = (box.left + box.right - size) / 2, y = (box.top + box.bottom - size) / 2;
  DrawPicture(canvas.GetHandle(), x, y, Faded(picture, opacity, !enabled));
  return true;
}
