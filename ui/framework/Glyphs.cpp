/*
 * Draws the small signs by their number and turns 32-bit pictures into icons. DrawGlyph looks up
 * the picture's name, has it drawn in the text colour of the look and fades it when disabled.
 * Pixels are premultiplied by their opacity here, with the opacity in the top byte; both
 * FadedPicture and CreateIconFrom depend on that.
 */
#include "ui/framework/Glyphs.h"

#include "platform/Look.h"

namespace {

// The TGlyph value is the index, so both lists must keep the same order.
constexpr std::string_view names[GlyphCount] = {
    "Folder",        "FolderOpen",    "Drive",          "DriveRemovable", "DriveNetwork",  "SoundNone",
    "Sound",         "SoundOff",      "OwnSound",       "OwnSoundOff",    "RecoveryCopy",  "Recovered",
    "Encrypted",     "Spelling",      "SpellingErrors", "SpellingOff",    "SpellingWait1", "SpellingWait2",
    "SpellingWait3", "ColorModeAuto", "ColorModeLight", "ColorModeDark",  "ColorModeOwn",  "Edit",
    "RemoveFormat",  "IntoStyle",     "Delete",         "ListFragments",  "HideFragments", "Replace",
    "Options",       "Help",          "Close"};

}  // namespace

TPicture32 FadedPicture(const TPicture32& picture) {
  TPicture32 faded = picture;
  // The mask drops the bit that each byte receives from its neighbour: 0xFF804020 becomes
  // 0x7F402010.
  for (uint32_t& pixel : faded.Pixels) pixel = pixel >> 1 & 0x7F7F7F7F;  // premultiplied: half of everything
  return faded;
}

void DrawGlyph(TCanvas& canvas, const RECT& box, int index, bool enabled) {
  if (index < 0 || index >= GlyphCount) return;
  const int size = LookPixels(16);
  const COLORREF text = Look().Text;
  // A COLORREF has red in its lowest byte, while the picture wants blue there.
  const uint32_t textColor = static_cast<uint32_t>(GetRValue(text) << 16 | GetGValue(text) << 8 | GetBValue(text));
  const TPicture32& picture = LoadVectorPicture("glyphs", names[index], size, size, textColor);
  const int x = (box.left + box.right - size) / 2, y = (box.top + box.bottom - size) / 2;
  DrawPicture(canvas.GetHandle(), x, y, enabled ? picture : FadedPicture(picture));
}

HICON CreateIconFrom(const TPicture32& picture) {
  if (picture.IsEmpty()) return nullptr;
  BITMAPINFO info{};
  info.bmiHeader.biWidth = picture.Width;
  // Negative means that the top row comes first, as in Pixels, so one index serves both.
  info.bmiHeader.biHeight = -picture.Height;
  info.bmiHeader.biBitCount = 32;
  void* bits = nullptr;
  ICONINFO icon;
  icon.hbmColor = CreateDIBSection(ScreenDC, &info, DIB_RGB_COLORS, &bits);
  for (size_t i = 0; i < picture.Pixels.size(); ++i) {
    // Icons want the colours as they are, not multiplied by the opacity.
    const uint32_t pixel = picture.Pixels[i], opacity = pixel >> 24;
    // Dividing by the opacity restores the colour: 64 at opacity 128 becomes 127. Fully
    // transparent pixels skip the division by zero and stay 0.
    uint32_t plain = opacity << 24;
    for (int shift = 0; opacity && shift < 24; shift += 8)
      plain |= std::min<uint32_t>(255, (pixel >> shift & 255) * 255 / opacity) << shift;
    static_cast<uint32_t*>(bits)[i] = plain;
  }
  const HICON result = CreateIconIndirect(&icon);
  // CreateIconIndirect has made its own copy of the bitmap.
  DeleteObject(icon.hbmColor);
  return result;
}
