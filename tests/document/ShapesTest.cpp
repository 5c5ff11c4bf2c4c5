/*
 * Checks shapes from their stored properties to their pixels: which properties are kept, how a
 * natural size and a scale give the size shown, how picture data is copied and drawn, and how a
 * wrap outline is traced. The size tests need only numbers in Props, while the picture tests make
 * their own bitmaps and let the shape's Graphic load or scale them. Comparisons of pixels and
 * outlines allow a small difference for rounding.
 */
#include <gtest/gtest.h>

#include "document/model/Pictures.h"
#include "document/model/ShapeSize.h"
#include "document/model/WrapOutline.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/graphics/PNG.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"
#include "tests/helpers/DocBuilder.h"

TEST(Shapes, PropertiesAtTheirDefaultAreNotKept) {
  TShapeProps props;
  props.SetProp(spPosH, 2);
  // Writing back the value just read still stores an entry, which is why the count is three. It
  // was set second but is listed first, so the list does not follow the order of the calls.
  props.SetProp(spLockAspectRatio, props.GetProp(spLockAspectRatio));
  props.SetProp(spFillColor, 255);
  EXPECT_EQ(props.Props().size(), 3u);
  EXPECT_EQ(props.Props()[0].first, spLockAspectRatio);
  props.SetProp(spPosH, 0);
  props.SetProp(spFillColor, Unset);
  EXPECT_EQ(props.Props().size(), 1u);
}

TEST(Shapes, AnEmptyPictureHasASizeAndNoDivisionByZero) {
  TDocModel doc;
  TShape shape(doc);
  // Without a natural size there is nothing to divide by, and the scale stays at 100. Below, the
  // height is still zero, and the width alone gives 1000 / 4000 = 25 percent.
  shape.FitScale({1000, 1000});
  EXPECT_EQ(shape.Props.ScaleX, 100);
  shape.Props.NaturalWidth = 4000;
  shape.FitScale({1000, 1000});
  EXPECT_EQ(shape.Props.ScaleX, 25);
  EXPECT_EQ(shape.Graphic->Load(), nullptr);
}

TEST(Shapes, ALargePictureFillsItsRoom) {
  constexpr SIZE room{1300, 14000};
  const struct {
    SIZE Natural, Shown;
  } cases[] = {{{80000, 60000}, {1300, 975}},
               {{19200, 14400}, {1300, 975}},
               {{240000, 60000}, {1300, 325}},
               {{6000, 240000}, {350, 14000}},
               {{1300, 900}, {1300, 900}}};
  for (const auto& [natural, shown] : cases) {
    TDocModel doc;
    TShape shape(doc);
    shape.Props.NaturalWidth = natural.cx;
    shape.Props.NaturalHeight = natural.cy;
    // The tighter side decides: 80000 by 60000 is bound by the width, 1300 * 60000 / 80000 = 975,
    // and 6000 by 240000 by the height, 14000 * 6000 / 240000 = 350. A picture that already fits
    // is not enlarged.
    shape.FitScale(room);
    EXPECT_EQ(shape.GetSize(), shown) << natural.cx;
  }
}

TEST(Shapes, APictureGetsTheSizeAskedForAndKeepsItsOwnAsNearAsItCan) {
  const struct {
    SIZE Natural, Shown;
    int32_t Scale;
  } cases[] = {{{60000, 40005}, {4500, 3000}, 8}, {{60000, 40005}, {1984, 1323}, 3}, {{3000, 1500}, {1500, 750}, 50},
               {{480, 480}, {1984, 1984}, 413},   {{480, 240}, {20000, 10}, 1000},   {{1, 1}, {31680, 1}, 1000}};
  for (const auto& [natural, shown, scale] : cases) {
    TDocModel doc;
    TShape shape(doc);
    shape.Props.NaturalWidth = natural.cx;
    shape.Props.NaturalHeight = natural.cy;
    SetShownSize(shape.Props, shown.cx, shown.cy);
    EXPECT_EQ(shape.GetSize(), shown) << shown.cx;
    // The tolerance is a whole-number division, so a scale of 8 must match exactly while 413 may
    // be off by 8. For 20000 from 480 the scale would be over 4000 percent; it ends near 1000 and
    // the size must still be exact.
    EXPECT_NEAR(shape.Props.ScaleX, scale, scale / 50) << shown.cx;
  }
}

TEST(Shapes, FillPictureAndCopy) {
  TDocModel doc;
  TShape shape(doc);
  shape.Props.SetProp(spFillColor, 0x0000FF);
  shape.MakeFillPicture();
  const auto copy = CopyShape(shape, doc);
  // The copy has a file of its own, so deleting that file below leaves the original's alone.
  EXPECT_NE(copy->Graphic->FileName(), shape.Graphic->FileName());
  EXPECT_TRUE(copy->Graphic->SameData(*shape.Graphic));
  DeleteFileW(copy->Graphic->FileName());  // as who tidies the temporary folder
  const auto bitmap = copy->Graphic->GetBitmap();
  ASSERT_EQ(bitmap->GetWidth(), 1);
  // The colour keeps red in its low byte, while a scan line stores blue first and red third.
  EXPECT_EQ(bitmap->ReadScanLine(0)[2], 255);  // red
  EXPECT_EQ(bitmap->ReadScanLine(0)[0], 0);
}

TEST(Shapes, TheCopyInTheSizeShownLooksLikeThePicture) {
  constexpr int side = 60;
  TPNGImage png;
  png.SetPixelFormat24();
  png.SetSize(side, side);
  std::vector<uint8_t> alpha;
  // Blue varies along each row, and alpha rises by 4 per row from 0 to 236, so both scaling and
  // blending show in the result.
  for (int i = 0; i < side * side; i++) {
    png.GetScanLine(i / side)[i % side * 3] = static_cast<uint8_t>(i % 256);
    alpha.push_back(static_cast<uint8_t>(i / side * 4));
  }
  png.SetAlpha(alpha);
  TMemoryStream stream;
  png.SaveToStream(stream);
  TDocModel doc;
  TShape shape(doc);
  shape.Graphic->Kind = pkPng;
  shape.Graphic->StoreData(stream.Bytes());
  const RECT all{0, 0, 10, 12};
  TBitmap direct(all.right, all.bottom, pf24bit), copied(all.right, all.bottom, pf24bit);
  // The picture is partly transparent, so both bitmaps need the same ground before it is drawn.
  for (TBitmap* bitmap : {&direct, &copied}) {
    bitmap->GetCanvas().Brush.SetColor(0x00C0FF);
    bitmap->GetCanvas().FillRect(all);
  }
  shape.Graphic->Load()->Draw(direct.GetCanvas(), all);
  TGraphic* shown = shape.Graphic->GetShown({all.right, all.bottom});
  ASSERT_EQ(shown->GetWidth(), all.right);
  shown->Draw(copied.GetCanvas(), all);
  for (int y = 0; y < all.bottom; y++) {
    for (int x = 0; x < all.right * 3; x++) EXPECT_NEAR(copied.GetScanLine(y)[x], direct.GetScanLine(y)[x], 3);
  }
}

TEST(Shapes, TheWrapPolygonFollowsTheInk) {
  TBitmap bitmap(200, 100, pf24bit);
  const std::vector<POINT> rectangle = {
      {WrapPolygonUnits, 0}, {WrapPolygonUnits, WrapPolygonUnits}, {0, WrapPolygonUnits}, {0, 0}};
  // With nothing drawn yet, the outline is the whole picture, beginning at the top right corner.
  EXPECT_EQ(TraceWrapPolygon(bitmap), rectangle);

  // Blackens x 50 to 149 and y 30 to 69, three bytes a pixel: a quarter to three quarters of the
  // width, three to seven tenths of the height.
  for (int y = 30; y < 70; y++) std::fill_n(bitmap.GetScanLine(y) + 3 * 50, 3 * 100, uint8_t{0});
  LONG left = WrapPolygonUnits, right = 0, top = WrapPolygonUnits, bottom = 0;
  const std::vector<POINT> polygon = TraceWrapPolygon(bitmap);
  for (const POINT& p : polygon) {
    left = std::min(left, p.x), right = std::max(right, p.x), top = std::min(top, p.y), bottom = std::max(bottom, p.y);
  }
  EXPECT_NEAR(left, WrapPolygonUnits / 4, 400);
  EXPECT_NEAR(right, WrapPolygonUnits * 3 / 4, 400);
  EXPECT_NEAR(top, WrapPolygonUnits * 3 / 10, 800);
  EXPECT_NEAR(bottom, WrapPolygonUnits * 7 / 10, 800);
  // A plain block must not yield a point for every pixel row.
  EXPECT_LE(polygon.size(), 8u);
}
