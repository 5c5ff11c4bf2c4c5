// Pictures of every kind, made by other programs, against what these see in them.
#include <gtest/gtest.h>

#include <cstring>

#include "foundation/core/Errors.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/GIF.h"
#include "foundation/text/Encoding.h"
#include "platform/PictureImport.h"
#include "platform/Printing.h"
#include "tests/helpers/Fixtures.h"

namespace {

std::u16string Picture(const std::string& name) { return Fixture("pictures/" + name); }

// Colors holds the rows from the top down, without padding, so pixel (x, y) is at y * Width + x.
// Each value is 0xRRGGBB, the reverse of a COLORREF.
struct TPixels {
  int Width = 0, Height = 0;
  std::vector<uint32_t> Colors;
};

// Three bytes a pixel after a head of three lines.
TPixels ReadPPM(const std::string& name) {
  const std::string file = LoadFileBytes(Picture(name));
  TPixels pixels;
  int head = 0;
  // %n stores how many characters were read but is not counted in the result, hence 2. It stops
  // right after "255", so the first pixel byte lies one line break further on.
  EXPECT_EQ(std::sscanf(file.c_str(), "P6 %d %d 255%n", &pixels.Width, &pixels.Height, &head), 2) << name;
  // An incomplete last pixel is dropped. A file cut short then has too few colours, which
  // Difference reports as another size.
  for (size_t i = static_cast<size_t>(head) + 1; i + 2 < file.size(); i += 3) {
    // Where char is signed, a byte such as 0xFF would widen to -1 and set all the higher bits of
    // the colour. The cast prevents that.
    const auto byte = [&](size_t at) { return static_cast<uint8_t>(file[i + at]); };
    pixels.Colors.push_back(static_cast<uint32_t>(byte(0) << 16 | byte(1) << 8 | byte(2)));
  }
  return pixels;
}

TPixels PixelsOf(const TBitmap& bitmap) {
  TPixels pixels{bitmap.GetWidth(), bitmap.GetHeight(), {}};
  std::vector<uint32_t> row(static_cast<size_t>(bitmap.GetWidth()));
  for (int y = 0; y < bitmap.GetHeight(); y++) {
    bitmap.GetRow(y, row.data());
    pixels.Colors.insert(pixels.Colors.end(), row.begin(), row.end());
  }
  return pixels;
}

// The largest difference of any channel of any pixel; 256 for another size.
int Difference(const TPixels& a, const TPixels& b) {
  // The number of colours is compared as well as the sides, because the loop below indexes b by
  // the length of a. 256 is above the largest possible channel difference of 255, so it fails
  // whatever tolerance a caller allows.
  if (a.Width != b.Width || a.Height != b.Height || a.Colors.size() != b.Colors.size()) return 256;
  int largest = 0;
  for (size_t i = 0; i < a.Colors.size(); i++) {
    for (int shift = 0; shift < 24; shift += 8) {
      // Both channels become int before the subtraction. As unsigned values, 0x10 - 0x20 would
      // wrap to a huge number instead of giving -16.
      const int difference =
          static_cast<int>(a.Colors[i] >> shift & 0xFF) - static_cast<int>(b.Colors[i] >> shift & 0xFF);
      largest = std::max(largest, std::abs(difference));
    }
  }
  return largest;
}

TPixels Load(const std::string& name) {
  TPicture picture;
  picture.LoadFromFile(Picture(name));
  TBitmap bitmap;
  bitmap.Assign(picture.GetGraphic());
  return PixelsOf(bitmap);
}

std::string Saved(TGraphic& graphic) {
  TMemoryStream stream;
  graphic.SaveToStream(stream);
  // The bytes are copied into a string because the stream ends with this function.
  return std::string(stream.Bytes());
}

template <class T>
std::unique_ptr<T> Loaded(std::string_view bytes) {
  // The stream lies over the caller's bytes, which must last until loading is done. A temporary
  // from Saved does, as it lives to the end of the full expression.
  TCustomMemoryStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
  auto graphic = std::make_unique<T>();
  graphic->LoadFromStream(stream);
  return graphic;
}

TEST(Pictures, ShowWhatOtherProgramsSee) {
  // Laying on white, and mixing inks, may round another way.
  const struct {
    std::string File, Pixels;
    int Tolerance = 0;
  } cases[] = {{"bmp1.bmp"},
               {"bmp4.bmp"},
               {"bmp8.bmp"},
               {"bmp8run.bmp"},
               {"bmp4run.bmp"},
               {"bmp15.bmp"},
               {"bmp16.bmp"},
               {"bmp24.bmp"},
               {"bmp32.bmp"},
               {"bmpold.bmp"},
               {"colour.jpg"},
               {"progressive.jpg"},
               {"grey.jpg"},
               {"cmyk.jpg", "cmyk.ppm", 2},
               {"ycck.jpg", "ycck.ppm", 2},
               {"frames.gif", "frames-0.ppm"}};
  for (const auto& item : cases) {
    // Without a name of its own, the reference is the file's name up to the first dot: "bmp1.bmp"
    // is held against "bmp1.ppm".
    const std::string pixels = item.Pixels.empty() ? item.File.substr(0, item.File.find('.')) + ".ppm" : item.Pixels;
    EXPECT_LE(Difference(Load(item.File), ReadPPM(pixels)), item.Tolerance) << item.File;
  }
  for (const std::string type : {"grey1", "grey2", "grey4", "grey8", "grey16", "rgb8", "rgb16", "palette1", "palette2",
                                 "palette4", "palette8", "greyalpha8", "greyalpha16", "rgba8", "rgba16"}) {
    const int tolerance = type.find('a') != std::string::npos || type.ends_with("16") ? 1 : 0;
    // The plain and the interlaced file share one reference: grey1.png and grey1-i.png must both
    // look like grey1.ppm.
    for (const char* interlacing : {"", "-i"}) {
      EXPECT_LE(Difference(Load(type + interlacing + ".png"), ReadPPM(type + ".ppm")), tolerance)
          << type << interlacing;
    }
  }
}

// How much of a picture comes nearest to each colour, and where the middle of it lies. Smoothed edges, which differ
// from program to program, count little.
struct TSpot {
  // X and Y first gather the sums of the coordinates and become means only at the end of SpotsOf.
  double Count = 0, X = 0, Y = 0;
};
std::vector<TSpot> SpotsOf(const TPixels& picture, const std::vector<COLORREF>& colors) {
  std::vector<TSpot> spots(colors.size());
  TColorLookup lookup(colors);
  for (int i = 0; i < picture.Width * picture.Height; i++) {
    // Lookup gives an index into colors, so spots[i] belongs to colors[i], and two results made
    // with the same list can be compared entry by entry.
    TSpot& spot = spots[static_cast<size_t>(lookup.Lookup(picture.Colors[static_cast<size_t>(i)]))];
    spot.Count++;
    spot.X += i % picture.Width;
    spot.Y += i / picture.Width;
  }
  // A colour that no pixel came nearest to has a count of 0. Dividing by at least 1 leaves its
  // middle at (0, 0) instead of making it not a number.
  for (TSpot& spot : spots) spot.X /= std::max(spot.Count, 1.0), spot.Y /= std::max(spot.Count, 1.0);
  return spots;
}

// Text, lines, fills, a clipped gradient and a picture.
TEST(Pictures, MetafilesLookAsElsewhere) {
  const TPixels expected = Load("vector.png");
  for (const char* name : {"vector.emf", "vector.wmf"}) {
    TMetafile metafile;
    metafile.LoadFromFile(Picture(name));
    // Sizes are in hundredths of a millimetre, so 6000 by 4000 is 60 mm by 40 mm.
    EXPECT_NEAR(metafile.GetMMWidth(), 6000, 1);
    EXPECT_NEAR(metafile.GetMMHeight(), 4000, 1);
    TBitmap bitmap;
    // The metafile is drawn at the size of the reference, so that counts and positions can be
    // compared without scaling.
    RenderMetafileToBitmap(metafile, bitmap, {expected.Width, expected.Height});
    const TPixels pixels = PixelsOf(bitmap);
    ASSERT_EQ(pixels.Colors.size(), expected.Colors.size());
    const std::vector<COLORREF> colors{White,          RGB(51, 102, 204), Black, RGB(255, 204, 0), RGB(204, 0, 102),
                                       RGB(0, 102, 0), RGB(204, 0, 0)};
    const std::vector<TSpot> ours = SpotsOf(pixels, colors), theirs = SpotsOf(expected, colors);
    for (size_t i = 0; i < colors.size(); i++) {
      // The margin follows the reference count: 1000 expected pixels allow 150 more or fewer, and
      // a colour missing from the reference must be missing here too.
      EXPECT_NEAR(ours[i].Count, theirs[i].Count, theirs[i].Count * 0.15) << name << " " << i;
      EXPECT_NEAR(ours[i].X, theirs[i].X, 4) << name << " " << i;
      EXPECT_NEAR(ours[i].Y, theirs[i].Y, 4) << name << " " << i;
    }
  }
}

TEST(Pictures, WMFKeepsItsSize) {
  std::string file = LoadFileBytes(Picture("vector.wmf"));
  // Writes 16 bits, low byte first, as the header of a placeable WMF stores its numbers. The box
  // is at offsets 6 to 13 and the units per inch at 14. With 1440 units to the inch, 1440 by 720
  // is 1 by 0.5 inch, or 2540 by 1270 hundredths of a millimetre.
  const auto put = [&file](size_t at, int value) {
    file[at] = static_cast<char>(value), file[at + 1] = static_cast<char>(value >> 8);
  };
  for (const size_t at : {6, 8}) put(at, 0);
  put(10, 1440);
  put(12, 720);
  put(14, 1440);  // to the inch
  const std::unique_ptr<TMetafile> metafile = Loaded<TMetafile>(file);
  EXPECT_EQ(metafile->GetMMWidth(), 2540);
  EXPECT_EQ(metafile->GetMMHeight(), 1270);
  const std::unique_ptr<TMetafile> again = Loaded<TMetafile>(Saved(*metafile));
  EXPECT_FALSE(again->Enhanced);
  EXPECT_EQ(again->GetMMWidth(), 2540);
  EXPECT_EQ(again->GetMMHeight(), 1270);
  // The placeable header takes up the first 22 bytes. Without it the box and the units per inch
  // are gone, so the width comes out differently from the 2540 above.
  EXPECT_EQ(Loaded<TMetafile>(file.substr(22))->GetMMWidth(), 2646);  // without its header
}

TEST(Pictures, RecordingsKeepWhatWasDrawn) {
  TMetafile metafile;
  metafile.SetPixelSize(100, 50);
  {
    // The canvas has a block of its own because the recording is complete only when the canvas is
    // gone. That has to happen before the metafile is copied or saved.
    TMetafileCanvas canvas(metafile);
    canvas.FillRectWithColor(0xFF, {10, 10, 60, 40});
  }
  TMetafile copy;
  copy.Assign(&metafile);
  // Releasing hands the recording to the caller, who must delete it, and leaves the copy empty.
  // The original is saved and drawn after the deletion, so it must not depend on the copy's
  // handle.
  const HENHMETAFILE handle = copy.ReleaseHandle();
  EXPECT_TRUE(copy.IsEmpty());
  DeleteEnhMetaFile(handle);
  TBitmap bitmap;
  RenderMetafileToBitmap(*Loaded<TMetafile>(Saved(metafile)), bitmap);
  EXPECT_NEAR(bitmap.GetWidth(), 100, 1);
  EXPECT_EQ(bitmap.GetCanvas().GetPixel(30, 20), 0xFFu);
  EXPECT_EQ(bitmap.GetCanvas().GetPixel(80, 20), White);
}

TEST(Pictures, GIFHoldsFramesAndKeepsThem) {
  TGIFImage gif;
  gif.LoadFromFile(Picture("frames.gif"));
  const std::unique_ptr<TGIFImage> again = Loaded<TGIFImage>(Saved(gif));
  for (TGIFImage* image : {&gif, again.get()}) {
    // This has to stop the test on failure, since the frames are fetched by index below.
    ASSERT_EQ(image->FrameCount(), 3);
    EXPECT_EQ(image->GetFrame(1).Left, 3);
    EXPECT_EQ(image->GetFrame(1).Top, 2);
    for (int i = 0; i < 3; i++) {
      const TPixels expected = ReadPPM("frames-" + std::to_string(i) + ".ppm");
      EXPECT_EQ(Difference(PixelsOf(image->GetFrame(i).GetBitmap()), expected), 0) << i;
    }
  }
}

// A bitmap with more colours than a palette holds, and rows that fill no whole words.
std::unique_ptr<TBitmap> Colourful() {
  // A row has 37 * 3 = 111 bytes, one short of whole 32-bit words. The largest values, 36 * 7 =
  // 252 and 28 * 8 = 224, still fit a byte, so no two of the 37 * 29 = 1073 pixels share a colour.
  auto bitmap = std::make_unique<TBitmap>(37, 29, pf24bit);
  for (int y = 0; y < 29; y++) {
    uint8_t* row = bitmap->GetScanLine(y);
    for (int x = 0; x < 37; x++)
      row[x * 3] = static_cast<uint8_t>(x * 7), row[x * 3 + 1] = static_cast<uint8_t>(y * 8), row[x * 3 + 2] = 90;
  }
  return bitmap;
}

TEST(Pictures, ComeBackAsTheyWereSaved) {
  for (const TPixelFormat format : {pf1bit, pf4bit, pf8bit, pf15bit, pf16bit, pf24bit, pf32bit, pfDevice}) {
    const std::unique_ptr<TBitmap> bitmap = Colourful();
    bitmap->SetPixelFormat(format);
    // The reference is taken after the change of format. Colours lost by that change do not count,
    // only what saving and loading alter.
    const TPixels pixels = PixelsOf(*bitmap);
    EXPECT_EQ(Difference(PixelsOf(*Loaded<TBitmap>(Saved(*bitmap))), pixels), 0) << format;
    TPNGImage png;
    png.Assign(bitmap.get());
    EXPECT_EQ(Difference(PixelsOf(*Loaded<TPNGImage>(Saved(png))), pixels), 0) << format;
    EXPECT_TRUE(Saved(png).ends_with("IEND\xAE\x42\x60\x82"));  // the checksum of the end is always the same
    // A GIF palette holds at most 256 colours, so deeper formats could not come back exactly.
    if (BitsPerPixel(format) > 8) continue;
    TGIFImage gif;
    gif.Assign(bitmap.get());
    EXPECT_EQ(Difference(PixelsOf(Loaded<TGIFImage>(Saved(gif))->GetBitmap()), pixels), 0) << format;
  }
  TJPEGImage jpeg;
  jpeg.Assign(Colourful().get());
  // JPEG loses detail, so only a rough likeness is asked for here.
  EXPECT_LT(Difference(PixelsOf(Loaded<TJPEGImage>(Saved(jpeg))->GetBitmap()), PixelsOf(*Colourful())), 40);
  const std::string file = LoadFileBytes(Picture("colour.jpg"));
  // A JPEG that was only loaded is saved byte for byte. Packing it again would lose quality each
  // time.
  EXPECT_EQ(Saved(*Loaded<TJPEGImage>(file)), file);
}

// On pages, which have 600 points an inch: a photo of 600 pixels is right for two inches, and too fine for half an
// inch.
TEST(Pictures, PagesHoldEachPhotoOnceAndAsItsFileHasItUnlessItIsTooFine) {
  TBitmap noise(600, 600, pf24bit);
  for (int y = 0; y < 600; y++) {
    // A row is 600 * 3 = 1800 bytes. The noise packs badly, so the file is large and the size
    // comparisons below mean something. The factor is unsigned because the product exceeds 32
    // bits, and only unsigned numbers wrap in a defined way.
    for (int i = 0; i < 1800; i++) noise.GetScanLine(y)[i] = static_cast<uint8_t>(y * i * 7919u >> 5);
  }
  TJPEGImage photo;
  photo.Assign(&noise);
  const std::string bytes = Saved(photo);
  const auto print = [&](const std::vector<int>& sizes) {
    const std::string name = testing::TempDir() + "photo.pdf";
    const HDC dc = CreateDCW(nullptr, Utf8ToWide(name).c_str(), nullptr, nullptr);
    const DOCINFOW info{.lpszDocName = u"Photo"};
    EXPECT_GT(StartDocW(dc, &info), 0);
    StartPage(dc);
    TCanvas canvas(dc);
    for (const int size : sizes) photo.Draw(canvas, {0, 0, size, size});
    // The canvas lives until the lambda returns, longer than the DC. Its objects must therefore
    // leave the DC before DeleteDC.
    canvas.UnselectObjects();
    EndPage(dc);
    EXPECT_GT(EndDoc(dc), 0);
    DeleteDC(dc);
    return LoadFileBytes(Utf8ToWide(name));
  };
  // At size 300, 600 pixels fall on 300 dots, so a quarter of the pixels is enough and the output
  // must be below a quarter of the photo. The second document also shows it at 1200 and 600, which
  // need the full photo: its exact bytes must appear, and 4000 bytes more leave no room for a
  // second copy.
  const std::string small = print({300}), both = print({300, 1200, 600});
  EXPECT_LT(small.size(), bytes.size() / 4);
  EXPECT_NE(both.find(bytes), both.npos);
  EXPECT_LT(both.size(), bytes.size() + 4000);
}

// On a red ground: what is transparent shows it, also after saving, and so does what a GIF picture leaves out.
TEST(Pictures, TransparencyStays) {
  const auto onRed = [](TGraphic& picture) {
    TBitmap ground(picture.GetWidth(), picture.GetHeight(), pf24bit);
    const RECT whole{0, 0, picture.GetWidth(), picture.GetHeight()};
    ground.GetCanvas().FillRectWithColor(0xFF, whole);
    picture.Draw(ground.GetCanvas(), whole);
    return PixelsOf(ground);
  };
  TBitmap bitmap(3, 1, pf24bit);
  const uint8_t blueOnWhite[] = {255, 0, 0, 255, 127, 127, 255, 255, 255};  // whole, half, nothing
  std::copy_n(blueOnWhite, 9, bitmap.GetScanLine(0));
  TPNGImage png;
  png.Assign(&bitmap);
  png.SetAlpha({255, 128, 0});
  // The bitmap's colours count as already laid on white. At alpha 128 the middle pixel (127, 127,
  // 255) is taken back to pure blue, which over red gives about half of each, 0x7F0080. Mixing the
  // stored colour itself would leave some green.
  const TPixels expected{3, 1, {0x0000FF, 0x7F0080, 0xFF0000}};
  EXPECT_LE(Difference(onRed(png), expected), 1);
  EXPECT_LE(Difference(onRed(*Loaded<TPNGImage>(Saved(png))), expected), 1);

  TBitmap two(2, 1, pf1bit);
  two.GetCanvas().SetPixel(0, 0, Black);
  TGIFImage gif;
  gif.Assign(&two);
  std::string file = Saved(gif);
  // The block goes after the 13 bytes of header and screen descriptor and the two palette entries
  // of 3 bytes each. Its length is given because the literal contains zero bytes, which would end
  // it early.
  file.insert(13 + 2 * 3, std::string("!\xF9\4\1\0\0\1\0", 8));  // colour 1 is transparent
  // The marked file is loaded, saved and loaded again, so both reading and writing must keep the
  // transparent index.
  const std::unique_ptr<TGIFImage> holed = Loaded<TGIFImage>(Saved(*Loaded<TGIFImage>(file)));
  png.Assign(holed.get());
  EXPECT_EQ(onRed(png).Colors, (std::vector<uint32_t>{0x000000, 0xFF0000}));
}

TEST(Pictures, PhotographsStandAsTheCameraWasHeld) {
  TBitmap bitmap(32, 16, pf24bit);
  bitmap.GetCanvas().FillRectWithColor(Black, {0, 0, 16, 8});  // where the top left corner is
  TJPEGImage plain;
  plain.Assign(&bitmap);
  const std::string bytes = Saved(plain);
  // Where the black corner must lie once upright, for orientations 1 to 8. From 5 on, the sides
  // are swapped as well.
  const char* corners[] = {"left top", "right top", "right bottom", "left bottom",
                           "left top", "right top", "right bottom", "left bottom"};
  for (int orientation = 1; orientation <= 8; orientation++) {
    // Cameras write in both orders of bytes.
    const std::string_view numbers[] = {{"II*\0\x08\0\0\0\1\0\x12\1\3\0\1\0\0\0", 18},
                                        {"MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0", 19}};
    // An Exif segment: the length 0x0022 = 34 counts itself but not the two marker bytes, so the
    // whole note is 36 bytes. The resize below fills it up to that with zeros.
    std::string note("\xFF\xE1\0\"Exif\0\0", 10);
    // Odd orientations use the "MM" form and even ones "II". The value has 16 bits: "MM" already
    // ends with its high zero byte, while "II" takes the low byte first and gets its high one from
    // the padding.
    note.append(numbers[orientation % 2]) += static_cast<char>(orientation);
    note.resize(36);
    // Position 2 is right after the start-of-image marker, where such a segment may stand.
    const std::unique_ptr<TJPEGImage> photo = Loaded<TJPEGImage>(std::string(bytes).insert(2, note));
    photo->TurnUpright();
    // The reloaded photo is not turned again, so the saved file must itself come out upright.
    const std::unique_ptr<TJPEGImage> upright = Loaded<TJPEGImage>(Saved(*photo));
    const int width = upright->GetWidth(), height = upright->GetHeight();
    EXPECT_EQ(width, orientation < 5 ? 32 : 16) << orientation;
    std::string corner;
    for (const bool right : {false, true}) {
      for (const bool bottom : {false, true}) {
        const COLORREF color =
            upright->GetBitmap().GetCanvas().GetPixel(right ? width - 3 : 2, bottom ? height - 3 : 2);
        // JPEG blurs black a little, so any red below 64 counts as dark. Names are appended, so a
        // second dark corner would make the text differ from the expected one.
        if (GetRValue(color) < 64) corner += std::string(right ? "right" : "left") + (bottom ? " bottom" : " top");
      }
    }
    EXPECT_EQ(corner, corners[orientation - 1]) << orientation;
  }
}

TEST(Pictures, GIFTableFitsItsColours) {
  TGIFImage gif;
  gif.Assign(Colourful().get());
  // Byte 10 holds the flags of the screen descriptor: 0x80 says that a global table follows, and
  // the low three bits n give it 2^(n + 1) entries. So 7 means 256 and 1 means 4, the next size up
  // for three colours.
  EXPECT_EQ(Saved(gif)[10] & 0x87, 0x87);  // 256 entries
  TBitmap two(10, 10, pf8bit);
  gif.Assign(&two);
  EXPECT_EQ(gif.GetBitmap().GetPalette().size(), 256u);
  two.SetPalette({White, Black, 0xFF});
  std::memset(two.GetScanLine(3), 2, 5);
  for (int y = 0; y < 10; y++) std::memset(two.GetScanLine(y), y == 3 ? 2 : 0, 10);
  gif.Assign(&two);
  EXPECT_EQ(Saved(gif)[10] & 0x87, 0x81);  // index 2 is used: 4 entries
}

// Every file, cut short and with bytes changed: an error or a picture, nothing else.
TEST(Pictures, DamagedFilesDoNoHarm) {
  int pictures = 0, errors = 0;
  for (const char* name : {"rgb8-i.png", "palette2.png", "greyalpha16.png", "frames.gif", "bmp8run.bmp", "bmp4run.bmp",
                           "bmpold.bmp", "bmp16.bmp", "progressive.jpg", "cmyk.jpg", "vector.emf", "vector.wmf"}) {
    const std::string file = LoadFileBytes(Picture(name));
    // The seed starts afresh for each file, so a failure comes back in the same place on every
    // run.
    uint32_t seed = 1;
    for (int i = 0; i < 400; i++) {
      // Every fourth round only cuts: i = 0 leaves nothing and i = 200 half the file. The others
      // keep the length and change one to three bytes.
      std::string damaged = i % 4 == 0 ? file.substr(0, file.size() * static_cast<size_t>(i) / 400) : file;
      for (int change = 0; change < i % 4 && !damaged.empty(); change++) {
        seed = seed * 1664525 + 1013904223;
        // Odd rounds aim at the first 60 bytes, where headers lie and damage reaches sizes and
        // offsets. Rounds such as 2 and 6 hit any part of the file.
        const size_t range = i % 2 ? std::min<size_t>(damaged.size(), 60) : damaged.size();
        damaged[(seed >> 8) % range] = static_cast<char>(seed >> 24);
      }
      try {
        TCustomMemoryStream stream(damaged.data(), static_cast<int64_t>(damaged.size()));
        TBitmap bitmap;
        bitmap.Assign(LoadPicture(stream).get());
        pictures++;
      } catch (const EAbort&) {
        // Only EAbort counts as a proper refusal. Any other exception escapes and fails the test.
        errors++;
      }
    }
  }
  // Both outcomes must occur, or a loader that refuses everything, or one that never complains,
  // would pass.
  EXPECT_GT(pictures, 0);
  EXPECT_GT(errors, 0);
}

TEST(Pictures, FilesOfForeignKindsAreRead) {
  for (const char* name : {"foreign.webp", "foreign.svg"}) {
    TPicture picture;
    EXPECT_NO_THROW(picture.LoadFromFile(Picture(name))) << name;
    // A failed load does not stop the test, so the graphic may be null and is checked before
    // IsEmpty.
    EXPECT_FALSE(!picture.GetGraphic() || picture.GetGraphic()->IsEmpty()) << name;
  }
}

TEST(Pictures, ArrowsInDrawingsHaveTheirHeads) {
  // Each drawing brings its arrow to (30, 20) pointing right, so the same three pixels serve for
  // all. The differences lie in how the direction is found: from a control point, an arc whose
  // flags are run together, a reversed start or a rotated path.
  const std::string lines[] = {
      "<line x1='5' y1='20' x2='30' y2='20' marker-end='url(#head)'/>",
      "<path d='M5 20h25' style='marker-end: url(\"#head\")'/>",
      "<g marker-end='url(#head)'><polyline points='5,5 5,20,30,20'/></g>",
      "<path d='M30 0c0 10-25 20 0 20' marker-end='url(#head)'/>",
      "<path d='M30 0a10 10 0 000 20' marker-end='url(#head)'/>",
      "<path d='M30 20H5' marker-start='url(#tail)'/>",
      "<path transform='rotate(90 30 20)' d='M30 45V20' marker-end='url(#up)'/>",
  };
  for (const std::string& line : lines) {
    const auto marker = [](const std::string& name, const std::string& orient) {
      // The view box of 20 is shown at 10, so the head reaches from x = 30 to x = 40 and is 5 high
      // on either side at its base.
      return "<marker id='" + name + "' orient='" + orient +
             "' viewBox='0 0 20 20' refY='10' markerWidth='10' "
             "markerHeight='10'><path d='M0 0L20 10L0 20z' fill='#0f0'/></marker>";
    };
    const std::string svg =
        "<svg xmlns='http://www.w3.org/2000/svg' width='60' height='40'><rect width='60' "
        "height='40' fill='white'/>" +
        marker("head", "auto") + marker("tail", "auto-start-reverse") + marker("up", "-90") + line + "</svg>";
    const std::string png = ImportPicture(svg).Png;
    TCustomMemoryStream stream(png.data(), static_cast<int64_t>(png.size()));
    TBitmap bitmap;
    bitmap.Assign(LoadPicture(stream).get());
    const TPixels pixels = PixelsOf(bitmap);
    const auto at = [&](int x, int y) {
      // The import may draw larger than the 60 units of the SVG, so coordinates are scaled up to
      // its pixels.
      const int scale = bitmap.GetWidth() / 60;
      return pixels.Colors[static_cast<size_t>(y * scale * bitmap.GetWidth() + x * scale)];
    };
    EXPECT_EQ(at(34, 20), 0x00FF00u) << line;
    // Two units from the base the head still reaches 5 * 0.8 = 4 from its axis, so 3 below is
    // inside. A head turned another way would miss this point, and x = 42 lies beyond the tip.
    EXPECT_EQ(at(32, 23), 0x00FF00u) << line;
    EXPECT_EQ(at(42, 20), 0xFFFFFFu) << line;
  }
}

// Neither a number that is none nor what a marker says of its colour leads anywhere.
TEST(Pictures, HostileArrowsNeitherHangNorNameFiles) {
  const std::string open =
      "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
      "width='60' height='40'><rect width='60' height='40' fill='white'/>";
  const auto draw = [&](const std::string& fill, const std::string& line) {
    return ImportPicture(open + "<marker id='m' markerWidth='1' markerHeight='1' fill='" + fill + "'/>" + line +
                         "</svg>")
        .Png;
  };
  const std::string line = "<line x1='5' y1='20' x2='30' y2='20' marker-end='url(#m)'/>";
  // Once its entities are decoded, this fill closes its own attribute and element and opens an
  // image element that names a file. Copied unescaped into new markup, it would draw that file.
  const std::string image = "red\"&gt;&lt;image xlink:href=\"" + FixtureFile("pictures/rgb8.png") +
                            "\" width=\"60\" height=\"40\"/&gt;&lt;/g&gt;&lt;g fill=\"red";
  // The output must be the same as for plain red, so nothing after the colour may have any effect.
  EXPECT_EQ(draw(image, line), draw("red", line));
  // With context-fill the marker takes its colour from the line, a second way for the same text to
  // get into the marker.
  const std::string marker = "<marker id='c' markerWidth='1' markerHeight='1'><g fill=\"context-fill\"/></marker>";
  const auto takesOver = [&](const std::string& fill) {
    return draw("red", marker + "<line x2='9' fill='" + fill + "' marker-end='url(#c)'/>");
  };
  EXPECT_EQ(takesOver(image), takesOver("red"));
  // Each path breaks off where a number is due. A reader that does not move on there would loop
  // forever.
  for (const char* path : {"M5 20L--", "M5 20h.", "M-"})
    EXPECT_FALSE(draw("red", "<path d='" + std::string(path) + "' marker-end='url(#m)'/>").empty()) << path;
  EXPECT_FALSE(draw("red", "<polyline points='5,5 -' marker-end='url(#m)'/>").empty());
}

TEST(Pictures, ABadFileLeavesTheOldPicture) {
  TPicture picture;
  picture.LoadFromFile(Picture("rgb8.png"));
  // Both a file that is no picture and one that does not exist must fail before the old graphic is
  // replaced, hence the unchanged width of 11.
  EXPECT_THROW(picture.LoadFromFile(Picture("make.sh")), EAbort);
  EXPECT_THROW(picture.LoadFromFile(Picture("missing.png")), EAbort);
  EXPECT_EQ(picture.GetWidth(), 11);
  TBitmap bitmap(5, 5);
  std::string huge = Saved(bitmap);
  // In a BMP the width is at offset 18 and the height at 22, low byte first. Offsets 20 and 24 are
  // their third bytes, so each grows by 0x10 << 16 = 1048576.
  for (const size_t at : {size_t{20}, size_t{24}}) huge[at] = 0x10;  // 1 million pixels wide and high
  TCustomMemoryStream stream(huge.data(), static_cast<int64_t>(huge.size()));
  EXPECT_THROW(bitmap.LoadFromStream(stream), EAbort);
  EXPECT_EQ(bitmap.GetWidth(), 5);
}

TEST(Pictures, FewColoursAreStoredWithoutLoss) {
  const struct {
    int Colours;
    TPixelFormat Format;
  } cases[] = {{1, pf1bit}, {2, pf1bit}, {3, pf4bit}, {16, pf4bit}, {17, pf8bit}, {256, pf8bit}, {257, pf24bit}};
  for (const auto& item : cases) {
    TBitmap bitmap(item.Colours, 2, pf24bit);
    for (int x = 0; x < item.Colours; x++) {
      uint8_t* row = bitmap.GetScanLine(0);
      // The high part of x goes into the second channel, so column 256 differs from column 0 and
      // 257 columns really have 257 colours.
      row[x * 3] = static_cast<uint8_t>(x), row[x * 3 + 1] = static_cast<uint8_t>(x >> 8), row[x * 3 + 2] = 0;
    }
    std::copy_n(bitmap.GetScanLine(0), item.Colours * 3, bitmap.GetScanLine(1));
    const TPixels before = PixelsOf(bitmap);
    CompactBitmapColors(bitmap);
    EXPECT_EQ(bitmap.GetPixelFormat(), item.Format) << item.Colours;
    EXPECT_EQ(Difference(PixelsOf(bitmap), before), 0) << item.Colours;
  }
  // The second argument sets the size as 2^(n + 1): 7 gives 256 entries here, and 1 gives four
  // colours in the next test.
  const std::unique_ptr<TBitmap> reduced = ReduceColors(*Colourful(), 7);
  EXPECT_EQ(reduced->GetPalette().size(), 256u);
  EXPECT_LT(Difference(PixelsOf(*reduced), PixelsOf(*Colourful())), 30);
}

TEST(Pictures, FourColoursKeepTheMainOnesApart) {
  TBitmap screen(100, 60, pf24bit);
  const TColor colours[] = {
      White, Black, RGB(200, 30, 30), RGB(30, 60, 200), RGB(30, 180, 60), RGB(200, 200, 30), RGB(30, 200, 200)};
  // The widths add up to 100. Four wide stripes and three of a single pixel compete for four
  // colours, and the thin ones must not push out a wide one.
  const LONG widths[] = {40, 20, 20, 17, 1, 1, 1};
  LONG left = 0;
  for (size_t i = 0; i < std::size(colours); i++) {
    screen.GetCanvas().FillRectWithColor(colours[i], {left, 0, left + widths[i], 60});
    left += widths[i];
  }
  const std::unique_ptr<TBitmap> reduced = ReduceColors(screen, 1);
  EXPECT_EQ(CountBitmapColors(*reduced).size(), 4u);
  const TPixels before = PixelsOf(screen), after = PixelsOf(*reduced);
  // One column from each wide stripe, which start at 0, 40, 60 and 80. Indexes below 100 stay in
  // the first row.
  for (const size_t x : {10u, 50u, 70u, 90u}) {
    for (const int shift : {0, 8, 16})
      EXPECT_NEAR(before.Colors[x] >> shift & 0xFF, after.Colors[x] >> shift & 0xFF, 20) << x;
  }
}

TEST(Pictures, ResamplingKeepsFlatColoursAndEdges) {
  TBitmap bitmap(100, 60, pf24bit);
  bitmap.GetCanvas().FillRectWithColor(0x204060, {0, 0, 50, 60});
  for (const int width : {10, 33, 250}) {
    const TPixels pixels = PixelsOf(*bitmap.ResizedCopy(width, width / 2, true));
    // The COLORREF 0x204060 has red in its low byte, so it reads 0x604020 here. The corners must
    // match exactly when shrinking and enlarging: the filter may mix neither the other half nor
    // anything beyond the border into them.
    EXPECT_EQ(pixels.Colors.front(), 0x604020u) << width;
    EXPECT_EQ(pixels.Colors.back(), 0xFFFFFFu) << width;
  }
}

TEST(Pictures, TrimLeavesABorderRoundTheInk) {
  TBitmap page(200, 100, pf24bit);
  page.GetCanvas().FillRectWithColor(Black, {100, 50, 103, 51});
  const RECT rect = TrimBitmapMargins(page, White);
  // The ink covers columns 100 to 102 and row 50. The border of 5 is counted from the outermost
  // inked pixels: 100 - 5 = 95 and 102 + 5 = 107, 50 - 5 = 45 and 50 + 5 = 55.
  EXPECT_EQ(rect, (RECT{95, 45, 107, 55}));
}

}  // namespace
