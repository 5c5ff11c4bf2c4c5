// Fonts, pens, brushes and what is drawn with them on bitmaps.
#include <gtest/gtest.h>

#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/managers/Formats.h"

namespace {

// GetRow delivers 32-bit pixels with red and blue the other way round from a COLORREF, hence the
// swap before comparing. Only exact matches count, so a blended edge pixel is neither black nor
// white here.
int CountPixels(const TBitmap& bitmap, COLORREF color) {
  int count = 0;
  std::vector<uint32_t> row(static_cast<size_t>(bitmap.GetWidth()));
  for (int y = 0; y < bitmap.GetHeight(); y++) {
    bitmap.GetRow(y, row.data());
    count += static_cast<int>(std::count(row.begin(), row.end(), SwapRedBlue(color)));
  }
  return count;
}

TEST(Graphics, EqualDescriptionsShareAHandle) {
  TFont a, b;
  a.SetNameW(u"Arial");
  b.SetNameW(u"Arial");
  a.SetHeight(-16);
  b.SetHeight(-16);
  int changes = 0;
  // Only the new colour may fire this; setting the height it already has must not.
  b.OnChange = [&] { changes++; };
  b.SetColor(0xFF);
  EXPECT_EQ(changes, 1);
  b.SetHeight(-16);
  b.SetNameW(u"");
  EXPECT_EQ(changes, 1);
  // The colours differ by now and the handles are still equal, so colour is not part of what a
  // font handle is shared by. Style is, as the bold case shows.
  EXPECT_EQ(a.GetHandle(), b.GetHandle());
  b.SetStyle(fsBold);
  EXPECT_NE(a.GetHandle(), b.GetHandle());
  EXPECT_EQ(FontDataFromHandle(b.GetHandle()).Style, fsBold);
  TBrush brush;
  brush.SetColor(0xFF);
  // Colour and style are coupled: clearing the brush resets its colour to white, and giving it a
  // colour makes it solid again.
  brush.SetStyle(bsClear);
  EXPECT_EQ(brush.GetColor(), White);
  brush.SetColor(0xFF);
  EXPECT_EQ(brush.GetStyle(), bsSolid);
}

TEST(Canvas, DrawsOnBitmapsOfEveryFormat) {
  for (const TPixelFormat format : {pfDevice, pf1bit, pf4bit, pf8bit, pf15bit, pf16bit, pf24bit, pf32bit}) {
    TBitmap bitmap(60, 30, format);
    TCanvas& canvas = bitmap.GetCanvas();
    canvas.FillRectWithColor(Black, {0, 0, 10, 5});
    canvas.MoveTo(20, 10);
    canvas.LineTo(30, 10);
    canvas.SetPixel(40, 10, Black);
    // 10 x 5 filled pixels, 10 from the line and 1 set singly make 61. The line covers x = 20 to
    // 29, as LineTo leaves out its end point.
    EXPECT_EQ(CountPixels(bitmap, Black), 61) << format;
    EXPECT_EQ(canvas.GetPixel(5, 2), Black);
    canvas.Brush.SetStyle(bsClear);
    // Counting the white that is lost, not the black that is gained, also catches smoothed glyph
    // edges. The clear brush keeps the text background from being painted.
    const int white = CountPixels(bitmap, White);
    canvas.TextOutW(0, 10, u"A");
    EXPECT_LT(CountPixels(bitmap, White), white - 10) << format;
  }
}

TEST(Canvas, CopiesShareTheirPixelsUntilOneChanges) {
  TBitmap first(10, 10), second;
  // The pen position is set before the pixels are shared and used after it, so the line must still
  // start at 0 and cover x = 0 to 4.
  first.GetCanvas().MoveTo(0, 0);
  second.Assign(&first);
  EXPECT_EQ(first.ReadScanLine(0), second.ReadScanLine(0));
  first.GetCanvas().LineTo(5, 0);
  EXPECT_EQ(CountPixels(first, Black), 5);
  EXPECT_EQ(CountPixels(second, Black), 0);
  // All 200 pixels are white only if the added columns are filled with white too.
  second.SetSize(20, 10);
  EXPECT_EQ(CountPixels(second, White), 200);
}

TEST(Canvas, LeavesOutOrReplacesAColour) {
  TBitmap source(4, 4, pf24bit), dest(12, 4, pf24bit);
  source.GetCanvas().FillRectWithColor(0xFF, {0, 0, 2, 4});
  dest.GetCanvas().FillRectWithColor(0xFF00, {0, 0, 12, 4});
  source.SetTransparent(true);  // red, as its bottom left corner
  // Columns 0 and 1 of the source are red and skipped, so the green below stays; columns 2 and 3
  // are copied.
  dest.GetCanvas().Draw(0, 0, &source);
  EXPECT_EQ(dest.GetCanvas().GetPixel(0, 0), 0xFF00u);
  EXPECT_EQ(dest.GetCanvas().GetPixel(3, 0), White);
  dest.GetCanvas().Brush.SetColor(0xFF0000);
  dest.GetCanvas().CopyReplacingColor({4, 0, 8, 4}, source, 0xFF, {0, 0, 4, 4});
  EXPECT_EQ(dest.GetCanvas().GetPixel(4, 0), 0xFF0000u);
  EXPECT_EQ(dest.GetCanvas().GetPixel(7, 0), White);
  // With a solid brush the red pixels took the brush colour; with a clear one they are left out
  // and the destination shows through.
  dest.GetCanvas().Brush.SetStyle(bsClear);
  dest.GetCanvas().CopyReplacingColor({8, 0, 12, 4}, source, 0xFF, {0, 0, 4, 4});
  EXPECT_EQ(dest.GetCanvas().GetPixel(8, 0), 0xFF00u);
}

TEST(Canvas, ShortensTextsThatDoNotFit) {
  TBitmap bitmap(10, 10);
  TCanvas& canvas = bitmap.GetCanvas();
  const std::u16string text = u"Une longue phrase 😀😀";
  const int width = canvas.TextWidthW(text);
  EXPECT_EQ(canvas.EllipsizeTextW(text, width), text);
  // Room 0 cannot hold even the dots, yet they are still returned, so the width check exempts it.
  for (const int room : {0, width / 3, width - 1}) {
    const std::u16string cut = canvas.EllipsizeTextW(text, room);
    EXPECT_TRUE(cut.ends_with(u"...")) << room;
    EXPECT_TRUE(room == 0 || canvas.TextWidthW(cut) <= room) << room;
    // Looks at the unit just before the dots: a high surrogate there would mean an emoji was cut
    // in half. If only the dots are left, the index becomes 0 and reads a dot.
    EXPECT_NE(cut[std::max<size_t>(cut.size(), 4) - 4] & 0xFC00, 0xD800) << room;
  }
}

TEST(DrawUtils, Geometry) {
  RECT rect{0, 0, 10, 10};
  // Rectangles that merely touch at x = 10 have no area in common.
  EXPECT_FALSE(IntersectRectInPlace(rect, {10, 0, 20, 10}));
  rect = {0, 0, 10, 10};
  EXPECT_TRUE(IntersectRectInPlace(rect, {5, 5, 20, 20}));
  EXPECT_EQ(rect, (RECT{5, 5, 10, 10}));
  // A distance equal to the limit still counts as near. Next, (14, 0) lies on the extended line
  // but 4 from its end, so it is not; last, a segment of no length is treated as a point, about
  // 2.8 away.
  EXPECT_TRUE(IsPointNearSegment({5, 3}, {0, 0}, {10, 0}, 3));
  EXPECT_FALSE(IsPointNearSegment({14, 0}, {0, 0}, {10, 0}, 3));
  EXPECT_TRUE(IsPointNearSegment({2, 2}, {0, 0}, {0, 0}, 3));
}

TEST(DrawUtils, EveryUnderlineHasAPreview) {
  std::vector<std::string> seen;
  for (const int kind :
       {ulNone, ulSingle, ulWords, ulDouble, ulDotted, ulThick, ulDash, ulDotDash, ulDotDotDash, ulWave, ulDottedHeavy,
        ulDashHeavy, ulDotDashHeavy, ulDotDotDashHeavy, ulWaveHeavy, ulLongDash, ulDoubleWave, ulLongDashHeavy}) {
    TBitmap bitmap(120, 20, pf24bit);
    bitmap.GetCanvas().Brush.SetColor(Black);
    DrawUnderlinePreview(bitmap.GetCanvas(), {5, 0, 115, 20}, kind, false);
    TMemoryStream stream;
    bitmap.SaveToStream(stream);
    // Each saved bitmap must differ from those of all earlier kinds, so no two underlines look
    // alike.
    EXPECT_EQ(std::count(seen.begin(), seen.end(), stream.Bytes()), 0) << kind;
    seen.emplace_back(stream.Bytes());
    EXPECT_LT(CountPixels(bitmap, White), 120 * 20 - 20) << kind;
  }
}

}  // namespace
