/*
 * Checks conversions between units, drawing into a memory bitmap, ISO dates and the listing of a
 * font's characters. The fixture starts graphics and fixes the resolution at 96 pixels per inch,
 * on which the expected measures depend. Drawing results are read back from the pixels as rows of
 * text, with # for a pixel that is not black.
 */
#include <gtest/gtest.h>

#include "foundation/graphics/FontCodePoints.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/graphics/ServiceBitmap.h"
#include "foundation/text/IsoDates.h"
#include "foundation/text/Units.h"

class ScreenTest : public testing::Test {
 protected:
  ScreenTest() {
    StartGraphics();
    ScreenPixelsPerInch = 96;
  }
};

TEST_F(ScreenTest, Measures) {
  EXPECT_EQ(TwipsToPixels(1440), 96);
  // A pixel is 1440 / 96 = 15 twips, so 7 rounds down to nothing and 8 rounds up to one.
  EXPECT_EQ(TwipsToPixels(7), 0);
  EXPECT_EQ(TwipsToPixels(8), 1);
  EXPECT_EQ(PixelsToTwips(96), 1440);
  EXPECT_EQ(TwipsToPixelsZoom(1440, 150), 144);
  // 24 half-points are 12 points, and 12 * 96 / 72 = 16; a negative height asks for the character
  // height rather than the cell height.
  EXPECT_EQ(HalfPointsToFontHeight(24), -16);
  EXPECT_EQ(ScalePercent(33, 150), 50);
  EXPECT_EQ(GetPaperSizeName(1, false), "A4 (210 x 297 mm)");
  EXPECT_EQ(GetPaperSizeName(1, true), "A4 (297 x 210 mm)");
  EXPECT_EQ(GetPaperSizeName(CustomPaper, true), "Taille personnalisée");
}

TEST_F(ScreenTest, TheServiceBitmapClipsAndDraws) {
  TServiceBitmap bitmap;
  const auto row = [&](int y, int width) {
    std::string text;
    for (int x = 0; x < width; ++x) text += (bitmap.Bits[y * bitmap.Width + x] & 0xFFFFFF) ? '#' : '.';
    return text;
  };
  bitmap.DrawPatternHLine(0, 8, 2, TServiceBitmap::SparseDots, White);
  EXPECT_EQ(row(2, 10), "#..#..#...");
  bitmap.DrawPatternHLine(-2, 8, 3, TServiceBitmap::SparseDots, White);  // the pattern starts outside
  // The dots fall at -2, 1, 4 and 7, so clipping must not restart the pattern at 0.
  EXPECT_EQ(row(3, 10), ".#..#..#..");
  bitmap.FrameRect({1, 5, 5, 8}, White);
  EXPECT_EQ(row(5, 6) + row(6, 6) + row(7, 6), ".####..#..#..####.");
  // One past the right edge would be the first pixel of row 1 in Bits, which is checked below.
  bitmap.SetPixel(bitmap.Width, 0, White);
  bitmap.FillArea(5, 20, 5, 30, White);
  bitmap.FillArea(-10, -10, 2, 1, RGB(255, 0, 0));
  EXPECT_EQ(row(0, 4) + row(1, 4), "##......");
  EXPECT_EQ(bitmap.Bits[0] & 0xFFFFFF, 0xFF0000u);
  // Row 10 lies outside these bounds, so the fill must leave it dark.
  bitmap.Bounds = {0, 0, 3, 3};
  bitmap.FillArea(0, 10, 5, 20, White);
  EXPECT_EQ(row(10, 4), "....");
}

TEST_F(ScreenTest, IsoDates) {
  const auto moment = IsoTextToDateTime("2024-03-05T07:08:09Z");
  ASSERT_TRUE(moment);
  EXPECT_EQ(DateTimeToIsoText(*moment), "2024-03-05T07:08:09Z");
  EXPECT_EQ(IsoTextToDateTime("20240305T070809"), moment);
  EXPECT_EQ(IsoTextToDateTime("2024-03-05T07:08:09.123Z"), moment);
  EXPECT_TRUE(IsoTextToDateTime("2024-02-29T00:00:00Z"));
  for (const char* wrong : {"", "20240305", "2024035T070809", "2023-02-29T07:08:09Z", "2024-13-05T07:08:09Z",
                            "2024-03-05T25:08:09Z", "2024-03-05Tab:08:09Z", "2024-03-05T07:08Z"})
    EXPECT_FALSE(IsoTextToDateTime(wrong)) << wrong;
}

TEST_F(ScreenTest, CodePointsOfAFont) {
  const HDC dc = CreateCompatibleDC(nullptr);
  LOGFONTW font;
  font.lfHeight = -20;
  std::u16string(u"Liberation Sans").copy(font.lfFaceName, LF_FACESIZE - 1);
  const HFONT handle = CreateFontIndirectW(&font);
  const HGDIOBJ before = SelectObject(dc, handle);
  const std::vector<char32_t> codes = GetFontCodePoints(dc);
  // The old object goes back first, because a font should not be deleted while it is selected.
  SelectObject(dc, before);
  DeleteObject(handle);
  DeleteDC(dc);
  EXPECT_TRUE(std::is_sorted(codes.begin(), codes.end()));
  EXPECT_EQ(codes.front(), U' ');
  for (const char32_t code : {U'A', U'é', U'€', U'Ω', U'Ж'})
    EXPECT_TRUE(std::binary_search(codes.begin(), codes.end(), code)) << static_cast<int>(code);
  EXPECT_FALSE(std::binary_search(codes.begin(), codes.end(), U'\x85'));
  EXPECT_FALSE(std::binary_search(codes.begin(), codes.end(), U'中'));
}
