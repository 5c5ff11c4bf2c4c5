// Measuring and drawing text.
#include <gtest/gtest.h>

#include <cstring>

#include "tests/platform/Sheet.h"

#include "platform/FontFiles.h"

// The same widths are asked for at three sizes, once through the ABC widths and once through the
// text extent, and the two must agree exactly.
TEST(Text, WidthsAreThePublishedOnes) {
  // Thousandths of the em, as every table of these faces gives them.
  struct {
    const char16_t* face;
    int weight;
    int widths[6];  // A W i m é «
  } cases[] = {{u"Arial", FW_NORMAL, {667, 944, 222, 833, 556, 556}},
               {u"Arial", FW_BOLD, {722, 944, 278, 889, 556, 556}},
               {u"Times New Roman", FW_NORMAL, {722, 944, 278, 778, 444, 500}},
               {u"Times New Roman", FW_BOLD, {722, 1000, 278, 833, 444, 500}},
               {u"Courier New", FW_NORMAL, {600, 600, 600, 600, 600, 600}}};
  for (const auto& test : cases)
    for (int em : {1000, 160, 13}) {
      // One pixel is enough, since nothing is drawn and the context is needed just to hold the
      // font.
      Sheet sheet(1, 1);
      sheet.SetFont(test.face, -em, test.weight);
      for (int i = 0; i < 6; ++i) {
        char16_t letter = u"AWimé«"[i];
        ABC abc;
        GetCharABCWidthsW(sheet.DC, letter, letter, &abc);
        // The bearings A and C may be negative while B is unsigned. The cast keeps the sum in
        // signed arithmetic.
        int advance = abc.abcA + static_cast<int>(abc.abcB) + abc.abcC;
        // Half a pixel for rounding, and a little that grows with the size. The A of Arial at 13
        // is 667 * 13 / 1000 = 8.67 wide: 9 is within 0.508 of it, 8 is not.
        EXPECT_NEAR(advance, test.widths[i] * em / 1000.0, 0.5 + 0.0006 * em) << em << " letter " << i;
        SIZE size;
        GetTextExtentPoint32W(sheet.DC, &letter, 1, &size);
        EXPECT_EQ(size.cx, advance);
      }
    }
}

TEST(Text, WidthParameterStretchesHorizontallyOnly) {
  Sheet sheet(1, 1);
  sheet.SetFont(u"Arial", -1000);
  TEXTMETRICW plain, narrow;
  GetTextMetricsW(sheet.DC, &plain);
  LOGFONTW font;
  // The description is read back from the selected font, so that the next font differs from it in
  // the width alone.
  GetObjectW(GetCurrentObject(sheet.DC, OBJ_FONT), sizeof font, &font);
  font.lfWidth = plain.tmAveCharWidth / 2;
  UseFont(sheet.DC, font);
  GetTextMetricsW(sheet.DC, &narrow);
  EXPECT_EQ(narrow.tmHeight, plain.tmHeight);
  EXPECT_NEAR(narrow.tmAveCharWidth, plain.tmAveCharWidth / 2, 1);
  SIZE size;
  GetTextExtentPoint32W(sheet.DC, u"A", 1, &size);
  // The A of Arial is 667 wide at this size, and half of that is 333.
  EXPECT_NEAR(size.cx, 333, 2);
  // A positive height is that of the whole line.
  font.lfWidth = 0;
  font.lfHeight = 500;
  UseFont(sheet.DC, font);
  GetTextMetricsW(sheet.DC, &plain);
  EXPECT_NEAR(plain.tmHeight, 500, 1);
}

TEST(Text, LettersStandWhereTheAdvancesPutThem) {
  Sheet sheet(200, 30);
  // Without smoothing the stems are pure black, which the search for columns below relies on.
  sheet.SetFont(u"Arial", -16, FW_NORMAL, NONANTIALIASED_QUALITY);
  SetBkMode(sheet.DC, TRANSPARENT);
  // The third advance moves nothing that can be seen, as no letter follows it.
  int advances[] = {50, 100, 10};
  ExtTextOutW(sheet.DC, 10, 5, 0, nullptr, u"III", 3, advances);
  std::vector<int> columns;
  // Row 14 crosses the upright stem of the I, so a letter adds one column: the one where black
  // begins. The pixel to the left is read only if the current one is black, so x - 1 isn't asked
  // for at the white left edge.
  for (int x = 0; x < 200; ++x)
    if (GetPixel(sheet.DC, x, 14) == 0 && GetPixel(sheet.DC, x - 1, 14) != 0) columns.push_back(x);
  ASSERT_EQ(columns.size(), 3u);
  EXPECT_EQ(columns[1] - columns[0], 50);
  EXPECT_EQ(columns[2] - columns[1], 100);

  // Clipped to a rectangle that is filled first.
  SetBkColor(sheet.DC, RGB(0, 255, 0));
  RECT rect{0, 0, 30, 30};
  // Eleven letters are far wider than the 30 pixels of the rectangle. Without the clipping they
  // would run on past its right edge.
  ExtTextOutW(sheet.DC, 0, 5, ETO_OPAQUE | ETO_CLIPPED, &rect, u"MMMMMMMMMMM", 11, nullptr);
  // This pixel lies above the text, which begins at row 5, so it shows the fill and no letter.
  EXPECT_EQ(GetPixel(sheet.DC, 1, 1), RGB(0, 255, 0));
  // Just right of the rectangle, at a height where letters would be, and clear of the three drawn
  // before.
  EXPECT_EQ(GetPixel(sheet.DC, 31, 14), 0xFFFFFFu);
}

TEST(Text, PairsAreOneGlyph) {
  Sheet sheet(100, 40);
  sheet.SetFont(u"DejaVu Sans", -20);
  // One character outside the basic plane, stored as two units. The ABC widths take its code
  // point, the text functions a count of units, hence the 2 below.
  const char16_t text[] = u"\U0001D400";
  ABC abc;
  GetCharABCWidthsW(sheet.DC, 0x1D400, 0x1D400, &abc);
  int width = abc.abcA + static_cast<int>(abc.abcB) + abc.abcC;
  SIZE size;
  GetTextExtentPoint32W(sheet.DC, text, 2, &size);
  // Measuring the two halves as letters of their own would give another width.
  EXPECT_EQ(size.cx, width);
  TextOutW(sheet.DC, 0, 0, text, 2);
  RECT ink = sheet.Ink();
  EXPECT_LE(ink.right, width + 1);
  // A blank sheet would pass the check above, because its right side is 0.
  EXPECT_GT(ink.right, ink.left);
}

// Words with combining accents must give the same pixels and extent as words with ready-made
// letters. Where no ready-made letter exists, the position of the accent is checked instead.
TEST(Text, AccentsStandOnTheirLetter) {
  // Letter and accent look like one character in any font. In the last one accents have the width of a letter; the
  // first lacks the letter of the last word, and that of another font is wider.
  const std::pair<std::u16string, std::u16string> words[] = {{u"e\u0301te\u0301", u"été"},
                                                             {u"mo\u0302\u0309", u"mổ"},
                                                             {u"mâ\u0323", u"mậ"},
                                                             {u"mo\u031B", u"mơ"},
                                                             {u"nu\u031B\u0303a", u"nữa"}};
  for (const char16_t* face : {u"Liberation Sans", u"Carlito", u"DejaVu Sans Mono"}) {
    for (const auto& [apart, whole] : words) {
      Sheet first(100, 30), second(100, 30);
      SIZE sizes[2];
      // The tuples hold references, so the names stand for the sheets and sizes declared above,
      // and the measured size lands in the array.
      for (const auto& [sheet, text, size] : {std::tie(first, apart, sizes[0]), std::tie(second, whole, sizes[1])}) {
        sheet.SetFont(face, -20);
        TextOutW(sheet.DC, 5, 0, text.data(), static_cast<int>(text.size()));
        GetTextExtentPoint32W(sheet.DC, text.data(), static_cast<int>(text.size()), &size);
      }
      // All the pixels of both sheets, at four bytes each.
      EXPECT_EQ(std::memcmp(first.Bits, second.Bits, 100 * 30 * 4), 0);
      EXPECT_EQ(sizes[0].cx, sizes[1].cx);
    }
    Sheet letter(60, 40), accented(60, 40);  // no font has these as one
    letter.SetFont(face, -20);
    accented.SetFont(face, -20);
    // Drawn well inside the sheet, so that an accent above or beside the letter isn't cut off.
    TextOutW(letter.DC, 20, 10, u"t", 1);
    TextOutW(accented.DC, 20, 10, u"t\u0303", 2);
    const RECT alone = letter.Ink(), both = accented.Ink();
    EXPECT_LT(both.top, alone.top);
    // Left plus right is twice the middle, so 6 allows the accent to shift the middle by three
    // pixels.
    EXPECT_NEAR(both.left + both.right, alone.left + alone.right, 6);

    // Tall letters, one with a descender, and an accent spanning two letters: the mark has to keep
    // clear of the letter.
    for (const std::u16string tall : {u"l\u0304", u"P\u0304", u"p\u0331", u"f\u0361p"}) {
      Sheet sheet(99, 99);
      sheet.SetFont(face, -40);
      TextOutW(sheet.DC, 30, 20, tall.data(), static_cast<int>(tall.size()));
      const RECT ink = sheet.Ink();
      // A row of Art is 99 letters and a line end, so row r starts at r * 100. The line ends keep
      // 99 dots from matching across two rows. With ink from row 12 the search starts at 1200, and
      // a find at 1500 means that row 15 is blank.
      const size_t blankRow = sheet.Art().find(std::string(99, '.'), static_cast<size_t>(ink.top) * 100);
      // A blank row above the bottom of the ink is the gap between letter and mark. If there is
      // none, find returns npos, which is still huge after the division, and the check fails.
      EXPECT_LT(blankRow / 100, static_cast<size_t>(ink.bottom)) << static_cast<int>(tall[0]);
    }
  }
}

// A letter that the face lacks must look exactly as if it had been drawn with the related face
// named beside it.
TEST(Text, MissingLettersComeFromAFaceOfTheSameKind) {
  const std::pair<const char16_t*, const char16_t*> faces[] = {
      {u"Times New Roman", u"DejaVu Serif"}, {u"Arial", u"DejaVu Sans"}, {u"Courier New", u"DejaVu Sans Mono"}};
  for (const auto& [face, other] : faces) {
    Sheet missing(40, 40), own(40, 40);
    for (const auto& [sheet, name] : {std::tie(missing, face), std::tie(own, other)}) {
      sheet.SetFont(name, -20);
      // Faces may differ in ascent. On a common baseline the letter stands at the same height
      // whichever of them was asked for.
      SetTextAlign(sheet.DC, TA_BASELINE);
      TextOutW(sheet.DC, 5, 30, u"թ", 1);
    }
    EXPECT_EQ(missing.Art(), own.Art());
  }
}

TEST(Text, MissingFacesLookLikeTheirRelatives) {
  // The width of a phrase of 22 letters at a large size serves as the fingerprint of a face: two
  // names that lead to the same face give the same number.
  const auto width = [](const char16_t* face, BYTE family = 0) {
    Sheet sheet(1, 1);
    LOGFONTW font;
    font.lfHeight = -1000;
    font.lfPitchAndFamily = family;
    std::copy_n(face, std::char_traits<char16_t>::length(face), font.lfFaceName);
    UseFont(sheet.DC, font);
    SIZE size;
    GetTextExtentPoint32W(sheet.DC, u"Portez ce vieux whisky", 22, &size);
    return size.cx;
  };
  const std::pair<const char16_t*, const char16_t*> relatives[] = {{u"Calibri Light", u"Calibri"},
                                                                   {u"Aptos Display", u"Arial"},
                                                                   {u"Constantia", u"Times New Roman"},
                                                                   {u"Rockwell MT", u"Times New Roman"},
                                                                   {u"Baskerville", u"Times New Roman"},
                                                                   {u"Spectral Light", u"Times New Roman"},
                                                                   {u"Cambria Math", u"Cambria"},
                                                                   {u"Segoe UI Semilight", u"Segoe UI"},
                                                                   {u"Inconnue", u"Arial"},
                                                                   {u"Inconnue Mono", u"Courier New"}};
  // The message takes nine units of the name, so a name needs at least eight letters and its
  // terminator. Inconnue has just that.
  for (const auto& [face, relative] : relatives) EXPECT_EQ(width(face), width(relative)) << std::string(face, face + 9);
  // For an unknown name the family decides. Without it the same name came out as Arial above.
  EXPECT_EQ(width(u"Inconnue", FF_ROMAN), width(u"Times New Roman"));
  const int sans = width(u"sans-serif");
  // The answer for a name must not change however often it is asked for. The assertion stops at
  // the first one that differs.
  for (int i = 0; i < 600; i++) ASSERT_EQ(width(u"sans-serif"), sans) << "asked for " << i << " times";
}

TEST(Text, SymbolFontsShowTheirSignsWithoutBeingInstalled) {
  // The bullet of half the lists in the world, both ways in which files name it, is the one of any other font.
  Sheet bullet(30, 30);
  bullet.SetFont(u"Liberation Sans", -20);
  TextOutW(bullet.DC, 2, 2, u"\u2022", 1);
  // The sign's place in the Symbol character set, and the same place moved up into the private use
  // area.
  for (const char16_t* letter : {u"\u00B7", u"\uF0B7"}) {
    Sheet sheet(30, 30);
    sheet.SetFont(u"Symbol", -20);
    TextOutW(sheet.DC, 2, 2, letter, 1);
    RECT ink = sheet.Ink(), wanted = bullet.Ink();
    // The size of the ink is compared and not its position, since the bearings of the two fonts
    // may differ.
    EXPECT_NEAR(ink.right - ink.left, wanted.right - wanted.left, 2);
    EXPECT_NEAR(ink.bottom - ink.top, wanted.bottom - wanted.top, 2);
    TEXTMETRICW metrics;
    GetTextMetricsW(sheet.DC, &metrics);
    EXPECT_LE(metrics.tmHeight, 24);  // a list's lines are no higher than others
  }
}

TEST(Text, ManySizesDontDisturbARunOfTwoFaces) {
  // The signs come from another font. Each round uses three sets of glyphs more, so that the room for them runs out
  // between the two faces of some run.
  const std::u16string text = u"ABCDEFGH\u260E\u2600\u2601\u2602\u2603\u2604\u2605\u2606\u2607\u2608";
  // The view points into the sheet's own memory, so it is good only while the sheet lives. Its
  // length is that of 400 by 20 pixels at four bytes.
  const auto pixels = [](const Sheet& sheet) { return std::string_view(static_cast<char*>(sheet.Bits), 400 * 20 * 4); };
  for (int height = 10; height < 300; ++height) {
    Sheet first(400, 20), again(400, 20);
    first.SetFont(u"Liberation Sans", -height, FW_BOLD);
    // Row 100 is far below the 20 rows of the sheet. The letter leaves no mark there but makes use
    // of a further set of glyphs.
    TextOutW(first.DC, 0, 100, u"A", 1);
    for (Sheet* sheet : {&first, &again}) {
      sheet->SetFont(u"Liberation Sans", -height);
      // Moved up by half the height, so that the middle of large letters falls on the low sheet.
      // At height 200 the text starts at row -100.
      TextOutW(sheet->DC, 0, -height / 2, text.data(), static_cast<int>(text.size()));
    }
    ASSERT_TRUE(pixels(first) == pixels(again)) << height;
  }
}

TEST(Text, AlignmentAndDirection) {
  struct {
    UINT align;
    int escapement;
    // Text starts at (50, 50), and the rectangles say to which side of that point it goes. Angles
    // are in tenths of a degree, counterclockwise: 900 runs upwards, 1800 to the left, 2700
    // downwards. Where the baseline touches the point, one pixel more is allowed.
    RECT where;  // the ink lies inside
  } cases[] = {{TA_LEFT | TA_TOP, 0, {50, 50, 100, 70}},         {TA_RIGHT | TA_TOP, 0, {0, 50, 50, 70}},
               {TA_CENTER | TA_BASELINE, 0, {25, 30, 75, 51}},   {TA_LEFT | TA_BASELINE, 900, {30, 0, 51, 51}},
               {TA_LEFT | TA_BASELINE, 2700, {49, 49, 70, 100}}, {TA_LEFT | TA_BASELINE, 1800, {0, 49, 51, 70}}};
  for (const auto& test : cases) {
    Sheet sheet(100, 100);
    LOGFONTW font;
    font.lfHeight = -16;
    font.lfEscapement = test.escapement;
    // Five letters and the terminator, two bytes each.
    std::memcpy(font.lfFaceName, u"Arial", 12);
    UseFont(sheet.DC, font);
    SetBkMode(sheet.DC, TRANSPARENT);
    SetTextAlign(sheet.DC, test.align);
    TextOutW(sheet.DC, 50, 50, u"HHH", 3);
    RECT ink = sheet.Ink();
    // The sides of a blank sheet are inside out, and comparing them below would mean nothing.
    ASSERT_LT(ink.left, ink.right);
    RECT both;
    IntersectRect(&both, &ink, &test.where);
    // The part of the ink inside the rectangle is all of the ink.
    EXPECT_EQ(both, ink) << test.align << ' ' << test.escapement;
  }
}

TEST(Text, MetricsAndTablesOfAFace) {
  Sheet sheet(1, 1);
  // The face is designed on 2048 units to the em, so at this size the metrics are its own numbers,
  // unscaled.
  sheet.SetFont(u"Times New Roman", -2048);
  OUTLINETEXTMETRICW metrics;
  ASSERT_TRUE(GetOutlineTextMetricsW(sheet.DC, sizeof metrics, &metrics));
  EXPECT_EQ(metrics.otmTextMetrics.tmAscent, 1825);
  EXPECT_EQ(metrics.otmTextMetrics.tmDescent, 443);
  EXPECT_EQ(metrics.otmMacAscent, 1825);
  EXPECT_EQ(metrics.otmMacDescent, -443);
  EXPECT_EQ(metrics.otmMacLineGap, 87u);
  // Ascent and descent make 1825 + 443 = 2268, which is 220 more than the em of 2048.
  EXPECT_EQ(metrics.otmTextMetrics.tmInternalLeading, 220);

  // Without a buffer the call returns the size of the table, and GDI_ERROR if the face has no such
  // table.
  DWORD size = GetFontData(sheet.DC, MAKEFONTTAG('c', 'm', 'a', 'p'), 0, nullptr, 0);
  ASSERT_NE(size, GDI_ERROR);
  EXPECT_EQ(GetFontData(sheet.DC, MAKEFONTTAG('z', 'z', 'z', 'z'), 0, nullptr, 0), GDI_ERROR);

  // The first call has no buffer and returns the number of pairs, the second one fills them in.
  std::vector<KERNINGPAIR> pairs(GetKerningPairsW(sheet.DC, 0, nullptr));
  ASSERT_EQ(GetKerningPairsW(sheet.DC, static_cast<DWORD>(pairs.size()), pairs.data()), pairs.size());
  auto order = [](const KERNINGPAIR& a, const KERNINGPAIR& b) {
    return std::pair(a.wFirst, a.wSecond) < std::pair(b.wFirst, b.wSecond);
  };
  // The binary search below is valid only for pairs in this order.
  EXPECT_TRUE(std::is_sorted(pairs.begin(), pairs.end(), order));
  // The order looks at the two letters alone, so the amount of 0 plays no part.
  auto found = std::lower_bound(pairs.begin(), pairs.end(), KERNINGPAIR{u'A', u'V', 0}, order);
  ASSERT_TRUE(found != pairs.end() && found->wFirst == u'A' && found->wSecond == u'V');
  EXPECT_LT(found->iKernAmount, -100);

  // The face itself has no ideographs; text is drawn with another that has them, if there is one.
  WORD glyphs[2];
  // The flag makes a missing glyph 0xFFFF. Without it the default glyph would be returned.
  GetGlyphIndicesW(sheet.DC, u"A\u4F60", 2, glyphs, GGI_MARK_NONEXISTING_GLYPHS);
  EXPECT_NE(glyphs[0], 0xFFFF);
  EXPECT_EQ(glyphs[1], 0xFFFF);
}

TEST(Text, FamiliesAreListed) {
  std::map<std::u16string, int> families;
  LOGFONTW all;
  EnumFontFamiliesExW(
      nullptr, &all,
      [](const LOGFONTW* font, const TEXTMETRICW* metrics, DWORD type, LPARAM param) {
        EXPECT_TRUE(type & TRUETYPE_FONTTYPE && metrics->tmPitchAndFamily & TMPF_VECTOR);
        ++(*reinterpret_cast<std::map<std::u16string, int>*>(param))[font->lfFaceName];
        // Any value but zero asks for the next font.
        return 1;
      },
      reinterpret_cast<LPARAM>(&families), 0);
  // A family that wasn't listed is added here with a count of 0, and the check fails.
  EXPECT_GT(families[u"Liberation Sans"], 2) << "one for each character set";
}

TEST(Text, InRectangles) {
  Sheet sheet(200, 100);
  sheet.SetFont(u"Arial", -13);
  TEXTMETRICW metrics;
  GetTextMetricsW(sheet.DC, &metrics);
  // Returns the width in cx and the number of lines in cy. The rectangle starts one pixel high and
  // away from the origin, so its height afterwards must come from the measuring.
  auto measure = [&](const char16_t* text, int width, UINT format) {
    RECT rect{10, 10, 10 + width, 11};
    int height = DrawTextW(sheet.DC, text, -1, &rect, format | DT_CALCRECT);
    EXPECT_EQ(rect.bottom - rect.top, height);
    return SIZE{rect.right - rect.left, height / metrics.tmHeight};
  };
  SIZE word;
  GetTextExtentPoint32W(sheet.DC, u"Fichier", 7, &word);
  // The ampersand marks the letter to underline and takes no room, unless DT_NOPREFIX makes it an
  // ordinary character.
  EXPECT_EQ(measure(u"&Fichier", 500, DT_SINGLELINE).cx, word.cx);
  EXPECT_GT(measure(u"&Fichier", 500, DT_SINGLELINE | DT_NOPREFIX).cx, word.cx);
  // A carriage return with its line feed counts as one break, and so does a line feed alone.
  EXPECT_EQ(measure(u"un\r\ndeux\ntrois", 500, 0).cy, 3);
  EXPECT_EQ(measure(u"un\r\ndeux", 500, DT_SINGLELINE).cy, 1);
  // Room for two words and the space between them; the third goes to the second line.
  EXPECT_EQ(measure(u"Fichier Fichier Fichier", word.cx * 2 + 6, DT_WORDBREAK).cy, 2);
  EXPECT_LE(measure(u"Fichier Fichier Fichier", word.cx * 2, DT_SINGLELINE | DT_END_ELLIPSIS).cx, word.cx * 2);

  RECT rect{0, 0, 200, 100};
  SetBkMode(sheet.DC, TRANSPARENT);
  DrawTextW(sheet.DC, u"H", -1, &rect, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
  RECT ink = sheet.Ink();
  EXPECT_NEAR((ink.left + ink.right) / 2, 100, 1);
  // The line is centred by its full height, of which an H fills only a part, so there is more
  // tolerance here than across.
  EXPECT_NEAR((ink.top + ink.bottom) / 2, 50, 2);
}

TEST(FontFiles, AFamilyHasAFileForEachStyle) {
  const std::vector<FontFamilyFiles> families = ListFontFiles();
  const auto serif = std::ranges::find(families, "Liberation Serif", &FontFamilyFiles::Name);
  ASSERT_NE(serif, families.end());
  EXPECT_TRUE(serif->Paths[0].ends_with("-Regular.ttf")) << serif->Paths[0];
  // The array is indexed by style: 0 is the regular face, 3 the bold italic one.
  EXPECT_TRUE(serif->Paths[3].ends_with("-BoldItalic.ttf")) << serif->Paths[3];
}
