// Bitmaps of all depths, and copies between them.
#include <gtest/gtest.h>

#include <cstring>

#include "tests/platform/Sheet.h"

// Checks copies between bitmaps by drawing a few pixels, running one GDI call and reading the
// result back. It covers raster operations, one-bit masks, overlapping copies, bitmaps made from
// bits in memory, packed rows, stretching and blending. The tests share nothing; each makes its
// own sheets, and several count on a new sheet being white.
TEST(Bitmaps, RasterOperations) {
  // Pattern, source and destination are chosen so that every combination of bits occurs.
  constexpr int pattern = 0xF0, source = 0xCC, dest = 0xAA;
  for (DWORD operation :
       {SRCCOPY, SRCPAINT, SRCAND, SRCINVERT, SRCERASE, NOTSRCCOPY, NOTSRCERASE, MERGECOPY, MERGEPAINT, PATCOPY,
        PATPAINT, PATINVERT, DSTINVERT, BLACKNESS, WHITENESS, DWORD{0x00E20746}, DWORD{0x00B8074A}}) {
    Sheet from(1, 1), to(1, 1);
    SetPixel(from.DC, 0, 0, RGB(source, source, source));
    SetPixel(to.DC, 0, 0, RGB(dest, dest, dest));
    HBRUSH brush = CreateSolidBrush(RGB(pattern, pattern, pattern));
    SelectObject(to.DC, brush);
    // SRCAND, for example, gives 0xCC & 0xAA = 0x88, which is the third byte of 0x008800C6.
    BitBlt(to.DC, 0, 0, 1, 1, from.DC, 0, 0, operation);
    // With these three values the result is the operation's own number.
    EXPECT_EQ(GetRValue(GetPixel(to.DC, 0, 0)), operation >> 16 & 0xFF) << std::hex << operation;
    DeleteObject(brush);
  }
}

TEST(Bitmaps, OneBitMasksTakeAndGiveColors) {
  Sheet picture(3, 1), target(3, 1);
  SetPixel(picture.DC, 1, 0, RGB(255, 0, 255));
  HDC mask = CreateCompatibleDC(nullptr);
  HBITMAP bits = CreateBitmap(3, 1, 1, 1, nullptr);
  SelectObject(mask, bits);
  // When colors go to one bit, the source's background color decides: pixels of just that color
  // become 1, all others 0.
  SetBkColor(picture.DC, RGB(255, 0, 255));
  BitBlt(mask, 0, 0, 3, 1, picture.DC, 0, 0, SRCCOPY);
  EXPECT_EQ(GetPixel(mask, 0, 0), 0u);
  EXPECT_EQ(GetPixel(mask, 1, 0), 0xFFFFFFu);
  // The other way round the target's colors count: 0 takes its text color and 1 its background
  // color.
  SetTextColor(target.DC, RGB(1, 2, 3));
  SetBkColor(target.DC, RGB(4, 5, 6));
  BitBlt(target.DC, 0, 0, 3, 1, mask, 0, 0, SRCCOPY);
  EXPECT_EQ(GetPixel(target.DC, 0, 0), RGB(1, 2, 3));
  EXPECT_EQ(GetPixel(target.DC, 1, 0), RGB(4, 5, 6));

  // Keep the destination where the mask is 1, copy the source where it is 0.
  Sheet other(3, 1);
  for (int x = 0; x < 3; ++x) SetPixel(other.DC, x, 0, RGB(9, 9, 9));
  // The first operation of MAKEROP4 holds where the mask is 1, and 0x00AA0029 leaves the
  // destination as it is. The mask's only 1 is in the middle, so the 9, 9, 9 survives there.
  MaskBlt(other.DC, 0, 0, 3, 1, picture.DC, 0, 0, bits, 0, 0, MAKEROP4(0x00AA0029, SRCCOPY));
  EXPECT_EQ(GetPixel(other.DC, 0, 0), 0xFFFFFFu);
  EXPECT_EQ(GetPixel(other.DC, 1, 0), RGB(9, 9, 9));
  DeleteDC(mask);
  DeleteObject(bits);
}

// Source and target overlap, so a copy in the wrong order would read pixels that it has already
// overwritten. Each pixel starts with its own number, y * 8 + x + 1, which shows where it came
// from: after a move by (1, 0), the pixel at (2, 1) must hold 10, the number of (1, 1).
TEST(Bitmaps, CopyOntoItselfInEveryDirection) {
  for (auto [dx, dy] : {std::pair(1, 0), std::pair(-1, 0), std::pair(0, 1), std::pair(0, -1), std::pair(1, 1)}) {
    Sheet sheet(8, 8);
    for (int i = 0; i < 64; ++i) SetPixel(sheet.DC, i % 8, i / 8, static_cast<COLORREF>(i + 1));
    BitBlt(sheet.DC, 1 + dx, 1 + dy, 6, 6, sheet.DC, 1, 1, SRCCOPY);
    for (int y = 1; y < 7; ++y)
      for (int x = 1; x < 7; ++x)
        ASSERT_EQ(GetPixel(sheet.DC, x + dx, y + dy), static_cast<COLORREF>(y * 8 + x + 1)) << dx << ' ' << dy;
  }
}

TEST(Bitmaps, SectionsShowTheirBits) {
  struct {
    int depth, height;
    std::vector<uint8_t> row;  // two pixels: red, then blue
  } cases[] = {{32, 2, {0, 0, 255, 0, 255, 0, 0, 0}},
               {24, 2, {0, 0, 255, 255, 0, 0}},
               {24, -2, {0, 0, 255, 255, 0, 0}},
               {16, 2, {0x00, 0x7C, 0x1F, 0x00}},
               {8, 2, {1, 2}},
               {4, -2, {0x12}}};
  for (const auto& test : cases) {
    // Ten 32-bit words are the 40 bytes of the header, and up to 256 palette entries follow, so
    // header[10] is entry 0.
    std::vector<uint32_t> header(10 + 256);
    BITMAPINFOHEADER info;
    info.biWidth = 2;
    info.biHeight = test.height;
    info.biBitCount = static_cast<WORD>(test.depth);
    std::memcpy(header.data(), &info, 40);
    // Entries 1 and 2 are red and blue, for the depths that use a palette; entry 0 stays black.
    header[11] = 0xFF0000;
    header[12] = 0x0000FF;
    void* bits = nullptr;
    HBITMAP bitmap = CreateDIBSection(nullptr, reinterpret_cast<BITMAPINFO*>(header.data()), DIB_RGB_COLORS, &bits);
    ASSERT_TRUE(bitmap && bits);
    // The first row in memory is the top one only with a negative height.
    std::copy(test.row.begin(), test.row.end(), static_cast<uint8_t*>(bits));
    HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, bitmap);
    // Only one row was filled: the top one with a negative height, else the bottom one. The other
    // is still zero and must read as black.
    int y = test.height < 0 ? 0 : 1;
    EXPECT_EQ(GetPixel(dc, 0, y), RGB(255, 0, 0)) << test.depth;
    EXPECT_EQ(GetPixel(dc, 1, y), RGB(0, 0, 255)) << test.depth;
    EXPECT_EQ(GetPixel(dc, 0, 1 - y), 0u);
    DIBSECTION section;
    EXPECT_EQ(GetObjectW(bitmap, sizeof section, &section), static_cast<int>(sizeof section));
    EXPECT_EQ(section.dsBm.bmBits, bits);
    EXPECT_EQ(section.dsBmih.biHeight, test.height);

    // Out again with 24 bits, the bottom row first.
    BITMAPINFO wanted{};
    wanted.bmiHeader.biWidth = 2;
    wanted.bmiHeader.biHeight = 2;
    wanted.bmiHeader.biBitCount = 24;
    // Two pixels of 3 bytes take 6, and rows are padded to a multiple of 4, so each of the two
    // rows has 8.
    uint8_t rows[16] = {};
    EXPECT_EQ(GetDIBits(dc, bitmap, 0, 2, rows, &wanted, DIB_RGB_COLORS), 2);
    // If the colored row is the bottom one it comes out first, else second. Bytes go blue, green,
    // red, so [2] is the red of the first pixel and [3] the blue of the second.
    const uint8_t* red = rows + (y ? 0 : 8);
    EXPECT_EQ(red[2], 255);
    EXPECT_EQ(red[3], 255);
    DeleteDC(dc);
    DeleteObject(bitmap);
  }
}

TEST(Bitmaps, PackedRows) {
  // Four by two: the bottom row 1 1 1 2, then a jump over one pixel, then 2 2.
  std::vector<uint32_t> header(10 + 256);
  BITMAPINFOHEADER info;
  info.biWidth = 4;
  info.biHeight = 2;
  info.biBitCount = 8;
  info.biCompression = BI_RLE8;
  const uint8_t packed[] = {3, 1, 1, 2, 0, 0, 0, 2, 1, 0, 2, 2, 0, 1};
  info.biSizeImage = sizeof packed;
  std::memcpy(header.data(), &info, 40);
  // Entry 0 is white, entry 2 blue, and entry 1 stays black. Pixels that the packed data jumps
  // over keep index 0, so they show as white, the dots in the expected picture.
  header[10] = 0xFFFFFF;
  header[12] = 0x0000FF;
  auto bitmapInfo = reinterpret_cast<BITMAPINFO*>(header.data());
  HBITMAP bitmap = CreateDIBitmap(nullptr, &bitmapInfo->bmiHeader, CBM_INIT, packed, bitmapInfo, DIB_RGB_COLORS);
  ASSERT_TRUE(bitmap);
  Sheet sheet(4, 2);
  SelectObject(sheet.DC, bitmap);
  EXPECT_EQ(sheet.Art(), ".++.\n###+\n");
  // A bitmap has to be out of the context before it is deleted.
  SelectObject(sheet.DC, sheet.Old);
  DeleteObject(bitmap);
}

TEST(Bitmaps, StretchingIsSmoothAndTheSameInParts) {
  Sheet from(50, 40), whole(123, 77), parts(123, 77), small(5, 4);
  for (int i = 0; i < 2000; ++i) SetPixel(from.DC, i % 50, i / 50, static_cast<COLORREF>(i * 7919 % 0x1000000));
  SetStretchBltMode(whole.DC, HALFTONE);
  SetStretchBltMode(parts.DC, HALFTONE);
  SetStretchBltMode(small.DC, HALFTONE);
  StretchBlt(whole.DC, 0, 0, 123, 77, from.DC, 0, 0, 50, 40, SRCCOPY);
  // Each round asks for the whole stretch but lets only a strip 31 wide through. The strips start
  // at 0, 31, 62 and 93 and cover the width of 123 together. A result that depended on the
  // clipping would show at the seams.
  for (int x = 0; x < 123; x += 31) {
    HRGN part = CreateRectRgn(x, 0, x + 31, 77);
    SelectClipRgn(parts.DC, part);
    StretchBlt(parts.DC, 0, 0, 123, 77, from.DC, 0, 0, 50, 40, SRCCOPY);
    DeleteObject(part);
  }
  EXPECT_EQ(std::memcmp(whole.Bits, parts.Bits, 123 * 77 * 4), 0);

  // Ten by ten pixels become their average.
  StretchBlt(small.DC, 0, 0, 5, 4, from.DC, 0, 0, 50, 40, SRCCOPY);
  int sum = 0;
  // The small picture is a tenth of the size, so its pixel (1, 2) stands for columns 10 to 19 and
  // rows 20 to 29.
  for (int i = 0; i < 100; ++i) sum += GetRValue(GetPixel(from.DC, 10 + i % 10, 20 + i / 10));
  // One more or less is allowed for rounding, as sum / 100 drops the fraction.
  EXPECT_NEAR(GetRValue(GetPixel(small.DC, 1, 2)), sum / 100, 1);

  // Mirrored with a negative width.
  Sheet mirrored(50, 40);
  // Column x comes from 49 - x, so 3 shows 46. The size stays the same, so no pixels are mixed.
  StretchBlt(mirrored.DC, 50, 0, -50, 40, from.DC, 0, 0, 50, 40, SRCCOPY);
  EXPECT_EQ(GetPixel(mirrored.DC, 3, 5), GetPixel(from.DC, 46, 5));
}

TEST(Bitmaps, BlendsByOpacity) {
  Sheet from(2, 1), to(2, 1);
  auto pixels = static_cast<uint32_t*>(from.Bits);
  // The color is already multiplied by its opacity: red is 0x80 because the opacity is. Over
  // white, red gives 128 + 127 = 255, while green keeps only the 127 of the background.
  pixels[0] = 0x80800000;  // half red
  pixels[1] = 0;           // nothing
  AlphaBlend(to.DC, 0, 0, 2, 1, from.DC, 0, 0, 2, 1, {});
  EXPECT_NEAR(GetGValue(GetPixel(to.DC, 0, 0)), 127, 1);
  EXPECT_EQ(GetRValue(GetPixel(to.DC, 0, 0)), 255);
  EXPECT_EQ(GetPixel(to.DC, 1, 0), 0xFFFFFFu);
}
