// Metafiles: recorded, written out, read back and played.
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "tests/platform/Sheet.h"

namespace {

constexpr int width = 240, height = 120;

// The same calls draw straight onto a sheet and into a recording, so the two results can be
// compared. Fill, ellipse, line, text, clipping and a stretched bitmap are used in turn.
void Draw(HDC dc) {
  SetBkMode(dc, TRANSPARENT);
  RECT rect{10, 10, 60, 40};
  HBRUSH blue = CreateSolidBrush(RGB(0, 0, 255)), red = CreateSolidBrush(RGB(255, 0, 0));
  FillRect(dc, &rect, blue);
  SelectObject(dc, red);
  Ellipse(dc, 70, 10, 120, 60);
  HPEN pen = CreatePen(PS_SOLID, 4, RGB(0, 128, 0));
  SelectObject(dc, pen);
  MoveToEx(dc, 130, 10, nullptr);
  LineTo(dc, 180, 50);
  LOGFONTW font;
  font.lfHeight = -30;
  // 12 bytes are the five letters of the name and its closing zero, at two bytes each.
  std::memcpy(font.lfFaceName, u"Arial", 12);
  UseFont(dc, font);
  SetTextColor(dc, RGB(128, 0, 128));
  TextOutW(dc, 10, 60, u"Été 42", 6);
  // The clip lets the box from 150 to 230 show as a strip from 190 to 210. It must be undone
  // before the bitmap, which covers 200 to 232 and would otherwise lose its right part.
  int saved = SaveDC(dc);
  IntersectClipRect(dc, 190, 10, 210, 110);
  rect = {150, 70, 230, 100};
  FillRect(dc, &rect, blue);
  RestoreDC(dc, saved);
  Sheet picture(8, 8);
  SetPixel(picture.DC, 0, 0, RGB(255, 128, 0));
  StretchBlt(dc, 200, 10, 32, 32, picture.DC, 0, 0, 8, 8, SRCCOPY);
  for (HGDIOBJ object : {blue, red, pen}) DeleteObject(object);
}

HENHMETAFILE Record() {
  // The frame is in hundredths of a millimetre, at 96 pixels to the inch: 240 * 2540 / 96 = 6350
  // and 120 * 2540 / 96 = 3175. Multiplying comes first, since 240 / 96 in whole numbers would
  // already drop a half.
  RECT frame{0, 0, width * 2540 / 96, height * 2540 / 96};
  HDC dc = CreateEnhMetaFileW(nullptr, nullptr, &frame, nullptr);
  Draw(dc);
  // Closing ends the recording context and yields the handle, which the caller has to delete.
  return CloseEnhMetaFile(dc);
}

// The share of pixels that differ by more than what smooth edges explain.
double Difference(const Sheet& a, const Sheet& b) {
  int different = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      COLORREF one = GetPixel(a.DC, x, y), two = GetPixel(b.DC, x, y);
      int most = std::max({std::abs(GetRValue(one) - GetRValue(two)), std::abs(GetGValue(one) - GetGValue(two)),
                           std::abs(GetBValue(one) - GetBValue(two))});
      // The channel that differs most decides, and a difference of exactly 100 still passes.
      different += most > 100;
    }
  return double(different) / (width * height);
}

std::vector<BYTE> Bits(HENHMETAFILE metafile, bool old) {
  // The first call has no buffer and returns the size needed; the second must fill exactly that
  // many bytes.
  std::vector<BYTE> bits(old ? GetWinMetaFileBits(metafile, 0, nullptr, MM_ANISOTROPIC, nullptr)
                             : GetEnhMetaFileBits(metafile, 0, nullptr));
  UINT size = static_cast<UINT>(bits.size());
  EXPECT_EQ(old ? GetWinMetaFileBits(metafile, size, bits.data(), MM_ANISOTROPIC, nullptr)
                : GetEnhMetaFileBits(metafile, size, bits.data()),
            size);
  return bits;
}

HENHMETAFILE Read(const std::vector<BYTE>& bits, bool old) {
  // The old format's bits come with no physical size here, so the measures used for recording are
  // handed over again. The newer format carries its own frame and ignores them.
  METAFILEPICT picture;
  picture.xExt = width * 2540 / 96;
  picture.yExt = height * 2540 / 96;
  UINT size = static_cast<UINT>(bits.size());
  return old ? SetWinMetaFileBits(size, bits.data(), nullptr, &picture) : SetEnhMetaFileBits(size, bits.data());
}

void Play(HENHMETAFILE metafile, const Sheet& sheet) {
  // Playing counts the right and bottom edges as part of the picture, hence 239 and 119.
  RECT rect{0, 0, width - 1, height - 1};
  EXPECT_TRUE(PlayEnhMetaFile(sheet.DC, metafile, &rect));
}

}  // namespace

TEST(Metafiles, LookLikeTheDrawingInBothFormats) {
  Sheet drawn(width, height);
  Draw(drawn.DC);
  HENHMETAFILE recorded = Record();
  for (bool old : {false, true}) {
    HENHMETAFILE read = Read(Bits(recorded, old), old);
    ASSERT_TRUE(read);
    Sheet played(width, height);
    Play(read, played);
    // Of 28,800 pixels, fewer than 576 may differ.
    EXPECT_LT(Difference(drawn, played), 0.02) << (old ? "WMF" : "EMF");
    // The recording sets a purple text colour, so black here shows that the state was put back
    // after playing.
    EXPECT_EQ(GetTextColor(played.DC), 0u) << "playing leaves the context as it was";
    DeleteEnhMetaFile(read);
  }
  DeleteEnhMetaFile(recorded);
}

TEST(Metafiles, ADescriptionMayStandWhereLaterHeadersHaveTheirScale) {
  HENHMETAFILE recorded = Record();
  std::vector<BYTE> bits = Bits(recorded, false);
  // The length counts characters, nine letters and a zero, which makes 20 bytes. From byte 88 they
  // run to 107 and so cover the fields that longer headers keep there, the size in micrometres
  // among them. Reading must notice this from the offset and not take letters for a scale.
  constexpr DWORD length = 10, start = 88;
  std::memcpy(&bits[60], &length, 4);
  std::memcpy(&bits[64], &start, 4);
  std::memcpy(&bits[start], u"Un dessin", 20);
  HENHMETAFILE read = Read(bits, false);
  ASSERT_TRUE(read);
  Sheet wanted(width, height), played(width, height);
  Play(recorded, wanted);
  Play(read, played);
  EXPECT_LT(Difference(wanted, played), 0.02);
  DeleteEnhMetaFile(read);
  DeleteEnhMetaFile(recorded);
}

TEST(Metafiles, OldFilesOfTheirOwnUnits) {
  // A red triangle over the whole window of 1000 by 1000, then text without any advances.
  std::vector<uint16_t> words{1, 9, 0x300, 0, 0, 2, 0, 0, 0};
  auto add = [&](std::vector<int> numbers) {
    // A record starts with its own length in words, two for that length included: three numbers
    // give 5, 0 and then the numbers. The closing record is thus 3 words long.
    words.push_back(static_cast<uint16_t>(numbers.size() + 2));
    words.push_back(0);
    for (int number : numbers) words.push_back(static_cast<uint16_t>(number));
  };
  add({0x020B, 0, 0});
  add({0x020C, 1000, 1000});
  add({0x02FC, 0, 255, 0, 0});
  add({0x012D, 0});
  add({0x0324, 3, 0, 0, 1000, 0, 0, 1000});
  add({0});
  HENHMETAFILE metafile =
      SetWinMetaFileBits(static_cast<UINT>(words.size() * 2), reinterpret_cast<BYTE*>(words.data()), nullptr, nullptr);
  ASSERT_TRUE(metafile);
  Sheet sheet(width, height);
  Play(metafile, sheet);
  // On the sheet the slanted edge runs from (240, 0) to (0, 120). For (20, 20), 20/240 + 20/120 =
  // 0.25 is below 1 and inside; (220, 100) gives 1.75 and stays white.
  EXPECT_EQ(GetPixel(sheet.DC, 20, 20), RGB(255, 0, 0));
  EXPECT_EQ(GetPixel(sheet.DC, width - 20, height - 20), 0xFFFFFFu);
  DeleteEnhMetaFile(metafile);
}

TEST(Metafiles, DamagedOnesDoNoHarm) {
  HENHMETAFILE recorded = Record();
  // A fixed seed repeats the same damage on every run, so a failure can be found again.
  std::mt19937 random(1);
  for (bool old : {false, true}) {
    const std::vector<BYTE> good = Bits(recorded, old);
    for (int round = 0; round < 400; ++round) {
      std::vector<BYTE> bad = good;
      // Every fourth round also cuts the data short, possibly down to nothing.
      if (round % 4 == 0) bad.resize(random() % bad.size());
      // The limit is drawn anew at each pass, so one to eight bytes are hit, more often few. The
      // test for empty data keeps the remainder below from dividing by zero.
      for (unsigned i = 0; i < 1 + random() % 8 && !bad.empty(); ++i) {
        // Sizes and counts are what hurts most.
        size_t at = random() % bad.size();
        bad[at] = random() % 2 ? 0xFF : static_cast<BYTE>(random());
      }
      HENHMETAFILE read = Read(bad, old);
      // Refusing damaged data is a good outcome; what is accepted must survive playing, whatever
      // that returns.
      if (!read) continue;
      Sheet sheet(60, 30);
      RECT rect{0, 0, 59, 29};
      PlayEnhMetaFile(sheet.DC, read, &rect);
      GetEnhMetaFilePaletteEntries(read, 0, nullptr);
      DeleteEnhMetaFile(read);
    }
  }
  EXPECT_FALSE(SetEnhMetaFileBits(4, reinterpret_cast<const BYTE*>("none")));
  DeleteEnhMetaFile(recorded);
}
