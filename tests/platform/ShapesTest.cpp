// Shapes, regions and clipping, looked at pixel by pixel.
#include <gtest/gtest.h>

#include <cstring>

#include "tests/platform/Sheet.h"

// Each case draws on a fresh sheet of 6 by 4 pixels, whose art has a line per row, with # for ink
// and a dot for blank. Being fresh, it carries no pen, clip or origin over from the case before.
TEST(Shapes, GridLinesAndBoxesGiveExactPixels) {
  struct {
    const char* what;
    void (*draw)(HDC);
    const char* art;
  } cases[] = {
      {"lines leave out their last point",
       [](HDC dc) {
         // The first line paints columns 1 to 4; the corner at 5 comes from the second, which
         // starts there. The last runs leftwards and leaves out column 0.
         MoveToEx(dc, 1, 1, nullptr);
         LineTo(dc, 5, 1);
         LineTo(dc, 5, 3);
         MoveToEx(dc, 3, 3, nullptr);
         LineTo(dc, 0, 3);
       },
       "......\n.#####\n.....#\n.###..\n"},
      {"a rectangle leaves out right and bottom", [](HDC dc) { Rectangle(dc, 0, 0, 5, 4); },
       "#####.\n#...#.\n#...#.\n#####.\n"},
      {"without a pen it is one smaller",
       [](HDC dc) {
         SelectObject(dc, GetStockObject(NULL_PEN));
         SelectObject(dc, GetStockObject(BLACK_BRUSH));
         // Without an outline, 5 by 4 shrinks to 4 by 3 pixels.
         Rectangle(dc, 0, 0, 5, 4);
       },
       "####..\n####..\n####..\n......\n"},
      {"fill and frame",
       [](HDC dc) {
         RECT rect{1, 0, 5, 3};
         FrameRect(dc, &rect, GetStockObject(BLACK_BRUSH));
         // The box reaches below the sheet, and what lies outside is dropped.
         rect = {2, 3, 4, 9};
         FillRect(dc, &rect, GetStockObject(BLACK_BRUSH));
       },
       ".####.\n.#..#.\n.####.\n..##..\n"},
      {"a polygon along the grid",
       [](HDC dc) {
         // The outline does paint the points at column 4 and row 3, unlike the right and bottom of
         // a rectangle.
         POINT points[] = {{1, 0}, {4, 0}, {4, 3}, {1, 3}};
         Polygon(dc, points, 4);
       },
       ".####.\n.#..#.\n.#..#.\n.####.\n"},
      {"a broad line",
       [](HDC dc) {
         HPEN pen = CreatePen(PS_SOLID, 2, 0);
         SelectObject(dc, pen);
         // Both ends lie off the sheet, so that their rounding doesn't show. A width of 2 around y
         // = 2 fills rows 1 and 2.
         MoveToEx(dc, -9, 2, nullptr);
         LineTo(dc, 20, 2);
         DeleteObject(pen);
       },
       "......\n######\n######\n......\n"},
      {"clipping to what two rectangles leave",
       [](HDC dc) {
         IntersectClipRect(dc, 1, 0, 6, 4);
         // Takes columns 2 and 3 of rows 1 and 2 out of a clip that begins at column 1.
         ExcludeClipRect(dc, 2, 1, 4, 3);
         RECT all{0, 0, 6, 4};
         FillRect(dc, &all, GetStockObject(BLACK_BRUSH));
       },
       ".#####\n.#..##\n.#..##\n.#####\n"},
      {"window and viewport origins",
       [](HDC dc) {
         // The window's origin is taken off and the viewport's added: x 10 to 12 becomes 1 to 3,
         // and y 10 becomes 2.
         SetWindowOrgEx(dc, 10, 10, nullptr);
         SetViewportOrgEx(dc, 1, 2, nullptr);
         RECT rect{10, 10, 12, 11};
         FillRect(dc, &rect, GetStockObject(BLACK_BRUSH));
       },
       "......\n......\n.##...\n......\n"},
  };
  for (const auto& test : cases)
    for (int depth : {1, 8, 24, 32}) {
      Sheet sheet(6, 4, depth);
      test.draw(sheet.DC);
      EXPECT_EQ(sheet.Art(), test.art) << test.what << " on " << depth << " bits";
    }
}

TEST(Shapes, FocusFrameDrawnTwiceVanishes) {
  Sheet sheet(12, 9);
  std::string before = sheet.Art();
  RECT rect{1, 1, 10, 7};
  DrawFocusRect(sheet.DC, &rect);
  // Shows that the first call did draw, without which the last comparison would prove nothing.
  EXPECT_NE(sheet.Art(), before);
  DrawFocusRect(sheet.DC, &rect);
  EXPECT_EQ(sheet.Art(), before);
}

TEST(Shapes, SavedStateComesBack) {
  Sheet sheet(6, 2);
  HRGN region = CreateRectRgn(0, 0, 2, 2);
  SelectClipRgn(sheet.DC, region);
  int saved = SaveDC(sheet.DC);
  // A second level on top: going back to the first drops both, so restoring the same number again
  // fails.
  SaveDC(sheet.DC);
  SelectClipRgn(sheet.DC, nullptr);
  SetTextColor(sheet.DC, 0x123456);
  SelectObject(sheet.DC, GetStockObject(BLACK_BRUSH));
  ASSERT_TRUE(RestoreDC(sheet.DC, saved));
  EXPECT_FALSE(RestoreDC(sheet.DC, saved));
  EXPECT_EQ(GetTextColor(sheet.DC), 0u);
  EXPECT_EQ(GetCurrentObject(sheet.DC, OBJ_BRUSH), GetStockObject(WHITE_BRUSH));
  RECT all{0, 0, 6, 2};
  // The fill covers the whole sheet, but the restored clip lets through two columns.
  FillRect(sheet.DC, &all, GetStockObject(BLACK_BRUSH));
  EXPECT_EQ(sheet.Art(), "##....\n##....\n");
  DeleteObject(region);
}

TEST(Regions, CombineAndListTheirRectangles) {
  HRGN a = CreateRectRgn(0, 0, 10, 10), b = CreateRectRgn(5, 5, 15, 15), result = CreateRectRgn(0, 0, 0, 0);
  // Two squares of 100 share 5 by 5: 25 in common, 100 + 100 - 25 = 175 together, 150 in just one
  // and 75 in the first alone. Copying takes the first and ignores the second.
  struct {
    int mode, kind;
    int64_t area;
  } cases[] = {{RGN_AND, SIMPLEREGION, 25},
               {RGN_OR, COMPLEXREGION, 175},
               {RGN_XOR, COMPLEXREGION, 150},
               {RGN_DIFF, COMPLEXREGION, 75},
               {RGN_COPY, SIMPLEREGION, 100}};
  for (const auto& test : cases) {
    EXPECT_EQ(CombineRgn(result, a, b, test.mode), test.kind);
    // The size comes first, then the data, as a header with its rectangles behind it.
    std::vector<char> bytes(GetRegionData(result, 0, nullptr));
    auto data = reinterpret_cast<RGNDATA*>(bytes.data());
    ASSERT_EQ(GetRegionData(result, static_cast<DWORD>(bytes.size()), data), bytes.size());
    // Areas only add up when nothing overlaps.
    int64_t area = 0;
    for (DWORD i = 0; i < data->rdh.nCount; ++i)
      area += int64_t{data->Buffer[i].right - data->Buffer[i].left} * (data->Buffer[i].bottom - data->Buffer[i].top);
    EXPECT_EQ(area, test.area) << test.mode;
  }
  // The result may be one of its own sources. This empties a, so it has to follow the table above,
  // which still needs it.
  EXPECT_EQ(CombineRgn(a, a, a, RGN_DIFF), NULLREGION);

  // A five-pointed star: its middle counts only when winding.
  POINT star[] = {{50, 0}, {80, 95}, {2, 36}, {98, 36}, {20, 95}};
  // The outline goes twice around the middle: not zero, so inside when winding, but even, so
  // outside when alternating. The point at (50, 20) lies in the top tip, which is circled once and
  // counts as inside.
  HRGN winding = CreatePolygonRgn(star, 5, WINDING), alternate = CreatePolygonRgn(star, 5, ALTERNATE);
  EXPECT_TRUE(PtInRegion(winding, 50, 50));
  EXPECT_FALSE(PtInRegion(alternate, 50, 50));
  EXPECT_TRUE(PtInRegion(alternate, 50, 20));
  for (HRGN region : {a, b, result, winding, alternate}) DeleteObject(region);
}
