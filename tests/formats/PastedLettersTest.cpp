// Letters of a dictionary: chapters that each begin a page, perhaps with their title above columns.
#include "editing/pages/SectionHeaders.h"
#include "formats/paste/Copy.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"

// "J" was parted from "I" by a title that was typed. "*" begins a page.
TEST(Letters, BeginPagesElsewhereAsMostOfThemDo) {
  const std::tuple<int, const char*> moves[] = {
      {3, "A¶*¶I¶*¶K¶*¶J¶*¶L¶"}, {2, "A¶*¶J¶*¶K¶*¶I¶*¶L¶"}, {0, "I¶J¶*¶K¶*¶A¶*¶L¶"}};
  for (const auto& [letter, after] : moves) {
    TDoc doc;
    std::string text = R"({\rtf1)";
    for (const std::string title : {"A", "*", "I", "J", "*", "K", "*", "L"})
      text += title == "*" ? R"(\pard\page\par)" : R"(\pard\outlinelevel0 )" + title + R"(\par)";
    ASSERT_TRUE(doc.LoadBytes(text + "}"));
    doc.Select(doc.GetParRange(letter));
    CopySelectionTo(doc, {7, 0}, true);
    EXPECT_EQ(Outline(doc), after);
  }
}

// Other programs put it at the end of the last line.
TEST(Letters, BeginTheirPageWhateverBecomesOfTheLastEntryInFront) {
  // The breaks stand inside the paragraphs of c and d here, not in paragraphs of their own: A 0, a
  // 1, b 2, c* 3, D 4, d* 5, E 6, e 7. The lambda returns a value, so it needs EXPECT_TRUE:
  // ASSERT_TRUE would expand to a bare return.
  const auto outcome = [](const TFragment& range, const std::function<void(TDoc&)>& action) {
    TDoc doc;
    EXPECT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard a\par b\par c\page\par)"
                              R"(\outlinelevel0 D\par\pard d\page\par\outlinelevel0 E\par\pard e\par})"));
    doc.Selection = range;
    return Outcome(doc, [&] { action(doc); });
  };
  const auto to = [](const TDocPos& place, bool moves) {
    return [=](TDoc& doc) { CopySelectionTo(doc, place, moves); };
  };
  // The entries are b and c together with the break behind c. Moved in front of a, they leave a as
  // the last line before D, so the break has to end up there. A copy in front of d must not bring
  // a second break along.
  const TFragment entries{{2, 0}, {4, 0}}, letter{{0, 0}, {4, 0}};
  EXPECT_EQ(outcome(entries, to({1, 0}, true)), "A¶b¶c¶a*¶D¶d*¶E¶e¶");
  EXPECT_EQ(outcome(entries, to({5, 0}, false)), "A¶a¶b¶c*¶D¶b¶c¶d*¶E¶e¶");
  // This range stops after the letter c, in front of its break, and goes between d and the break
  // of that line. Both breaks survive: a takes over the one before D, and the one before E gets a
  // paragraph of its own.
  EXPECT_EQ(outcome({{2, 0}, {3, 1}}, to({5, 1}, true)), "A¶a*¶D¶d¶b¶c¶*¶E¶e¶");
  EXPECT_EQ(outcome(letter, to({7, 1}, true)), "D¶d*¶E¶e¶*¶A¶a¶b¶c¶");
}

// The caret is in front of j, paragraph 4, so the entries behind it fall to the new title: i stays
// with I, while j goes to J on the next page.
TEST(Letters, ArePartedWithAPageByATitleThatComes) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard\page\par\outlinelevel0 I\par\pard i\par j\par})"));
  doc.SetCaretAt(4, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\outlinelevel0 J\par})")));
  EXPECT_EQ(Outline(doc), "A¶*¶I¶i¶*¶J¶j¶");
}

TEST(Letters, OfWhichOneGoesIntoACellDontTearTheTableApart) {
  TDoc doc;
  const std::string letter = R"(\page\par\pard\outlinelevel0 )";
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard a\par)" + letter + R"(B\par\pard b\par)" + letter +
                            R"(C\par\trowd\cellx3000\cellx6000\pard\intbl x\cell y\cell\row\pard c\par)" + letter +
                            R"(D\par\pard d\par})"));
  // Paragraph 3 is the title B and paragraph 8 the cell with y. B arrives there without a page
  // break, and b keeps the break that stood before its title.
  doc.Select(doc.GetParRange(3));
  CopySelectionTo(doc, {8, 0}, true);
  EXPECT_EQ(Outline(doc), "A¶a¶*¶b¶*¶C¶x|B¶y|/c¶*¶D¶d¶");
}

TEST(Letters, EachBeginAPageWhenSeveralCome) {
  const auto outcome = [](bool areMoved) {
    TDoc doc;
    EXPECT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard\page\par\outlinelevel0 C\par\pard\page\par)"
                              R"(\outlinelevel0 D\par})"));
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 1);
    TPasteData letters = TPasteData::FromRtf(R"({\rtf1\outlinelevel0 I\par\pard i\par\outlinelevel0 J\par})");
    letters.IsMoved = areMoved;
    EXPECT_TRUE(Paste(doc, letters));
    return Outline(doc);
  };
  EXPECT_EQ(outcome(false), "A¶*¶C¶*¶D¶*¶I¶i¶*¶J¶");
  EXPECT_EQ(outcome(true), "A¶*¶C¶*¶D¶*¶I¶i¶J¶");  // they stood together in this text
}

TEST(Letters, BeginNoPageInsideOfATable) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard\page\par\outlinelevel0 I\par\pard)"
                            R"(\trowd\cellx2000\pard\intbl x\cell\row\pard i\par})"));
  // Paragraph 3 is the cell with x, below the title I.
  doc.SetCaretAt(3, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\outlinelevel0 J\par\pard j\par})")));
  // The first and the last "*" are the same one only if the paste added no second break.
  EXPECT_EQ(Outline(doc).find('*'), Outline(doc).rfind('*'));
}

// Nothing but the format of the titles begins their pages: the sections run on.
TEST(Letters, HaveTheirTitlesAboveColumnsInFrontOfWhicheverTheyCome) {
  // Paragraphs 0, 2 and 4 are the titles, each in a section with one column; the odd ones are
  // their texts in two columns. The paste thus comes before the first, a middle and the last
  // letter.
  for (const int place : {0, 2, 4}) {
    TDoc doc;
    std::string text = R"({\rtf1)";
    for (const std::string name : {"A", "C", "E"})
      text += (name == "A" ? R"(\sectd)" : R"(\sect\sectd\sbknone)") + (R"(\pard\pagebb\outlinelevel0 )" + name) +
              R"(\sect\sectd\sbknone\cols2\pard )" + name;
    ASSERT_TRUE(doc.LoadBytes(text + R"(\par})"));
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\pard\pagebb\outlinelevel0 B\par\pard b\par})")));
    // The texts in the document repeat the capital letter of their title, so only pasted
    // paragraphs can start with B or b. GetStoryEnd gives the index of the last paragraph, hence
    // the inclusive bound.
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      const char16_t letter = doc.Pars[par]->GetChar(0);
      if (letter != u'B' && letter != u'b') continue;
      EXPECT_EQ(doc.GetSection(par)->Format.ColumnCount, letter == u'B' ? 1 : 2);
    }
  }
}

TEST(Chapters, JoinTheLastOneWhereASectionHoldsSeveralOfThem) {
  TDoc doc;
  // The outline level lasts until a \pard, so B is a title like A and the first section holds two
  // chapters. That is why C, pasted in front of Z, shares the section of Z instead of getting its
  // own.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd\outlinelevel0 A\par B\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 X)"
                            R"(\sect\sectd Z\par})"));
  doc.SetCaretAt(3, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\outlinelevel0 C\par\pard c\par})")));
  EXPECT_EQ(Outline(doc), "A¶B§X§C¶c¶Z¶");
}

TEST(Chapters, HaveThePagesInFrontWhereAWideSheetWithoutATitleFollows) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\sectd{\header A\par}\outlinelevel0 A\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\header W\par}\pard w\par})"));
  // The caret is at the start of w, on the landscape sheet. C must not join that section: it gets
  // one in between, with upright pages like those of A.
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\outlinelevel0 C\par\pard c\par})")));
  EXPECT_EQ(Outline(doc), "A§C¶c§w¶");
  EXPECT_FALSE(doc.GetPageSetupSection(1)->PageSetup.Landscape);
}

TEST(Letters, OfAPlainFileHaveTheirTitlesAboveColumnsAndLinesStayTogether) {
  // Writes the RTF to the temporary directory and returns paste data that names the file by its
  // path, so that the test takes the way of a file instead of that of RTF from memory.
  const auto file = [](const char* name, const std::string& text) {
    const std::u16string path = Utf8ToWide(testing::TempDir() + name);
    SaveFileBytes(path, R"({\rtf1)" + text + "}");
    return TPasteData{.Source = TPasteData::File, .Text = path};
  };
  const TPasteData letter = file("lettre.rtf", R"(\outlinelevel0 B\par\pard b\par)");
  const TPasteData two = file("lettres.rtf", R"(\outlinelevel0 A\par\pard a\par\outlinelevel0 B\par\pard b\par)");
  const TPasteData line = file("ligne.rtf", R"(x\par)"), other = file("autre.rtf", R"(y\par)");
  const auto outcome = [](const std::vector<TPasteData>& files) {
    TDoc doc;
    std::string text = R"({\rtf1)";
    for (const std::string name : {"A", "C"})
      text += (name == "A" ? "" : R"(\sect)") + (R"(\sectd{\header )" + name) + R"(\par}\pard\outlinelevel0 )" + name +
              R"(\sect\sectd\sbknone\cols2\pard )" + (name == "A" ? "a" : "c");
    EXPECT_TRUE(doc.LoadBytes(text + R"(\par})"));
    doc.SetCaretAt(2, 0);
    for (const TPasteData& each : files) EXPECT_TRUE(Paste(doc, each));
    // One digit per section in document order: "1212" is a title and its columns, twice. One
    // letter adds "12", two letters add "1212", and plain lines add nothing, as they join the
    // section of C.
    std::string columns;
    for (const auto& section : doc.Sections) columns += std::to_string(section->Format.ColumnCount);
    return Outline(doc) + " " + columns;
  };
  EXPECT_EQ(outcome({letter}), "A§a§B§b§C§c¶ 121212");
  EXPECT_EQ(outcome({two}), "A§a§A§a§B§b§C§c¶ 12121212");
  // Both files go in one after the other without the caret being set again, so y has to land
  // behind x and still in front of C.
  EXPECT_EQ(outcome({line, other}), "A§a§x¶y¶C§c¶ 1212");
}

TEST(Letters, OfFilesBeginAPageAtTheEndAlsoWithALineAboveTheirTitle) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  // \'ea is the hexadecimal code of "ê" and the "te" behind it is plain text. This line stands
  // above the title, so the new section has to begin with it and not with C.
  SaveFileBytes(name, R"({\rtf1\sectd{\header De C\par}Enqu\'eate\par\outlinelevel0 C\par\pard c\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd{\header De A\par}\outlinelevel0 A\par\pard a\sect)"
                            R"(\sectd{\header De B\par}\outlinelevel0 B\par\pard b\par})"));
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 1);
  Paste(doc, {.Source = TPasteData::File, .Text = name});
  EXPECT_EQ(Outline(doc), "A¶a§B¶b§Enquête¶C¶c¶");
}

TEST(Letters, InFrontOfTheIndexLookLikeTheOthers) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd\cols2{\header De A\par}\outlinelevel0 A\par\pard a\sect)"
                            R"(\sectd\cols2{\header De B\par}\outlinelevel0 B\par\pard b\sect)"
                            R"(\sectd{\header Index\par}\outlinelevel0 Index\par\pard x\par})"));
  // The caret is in front of the title Index, whose section has one column. C becomes paragraph 4
  // and must show two columns, as A and B do, rather than take over the format of the index.
  doc.SetCaretAt(4, 0);
  ASSERT_TRUE(
      Paste(doc, TPasteData::FromRtf(R"({\rtf1\sectd\cols2{\header De C\par}\pard\outlinelevel0 C\par\pard c\par})")));
  EXPECT_EQ(Outline(doc), "A¶a§B¶b§C¶c§Index¶x¶");
  EXPECT_EQ(doc.GetSection(4)->Format.ColumnCount, 2);
  EXPECT_EQ(GetHeaderLook(doc, doc.GetSection(4)->GetShownHeader(hsHeader)).Text, u"De C");
}

// Many programs store a copy of the common header for each section.
TEST(Letters, ThatComeHaveTheirOwnHeaderOnlyWhereTheyShowOthers) {
  // Each case lists the headers of the sections and the one that the pasted letter must show at
  // the end. In the third, the first and last headers agree but the middle one differs, so the
  // letter keeps "De B". In the fourth, a different header in the front section alone doesn't stop
  // it from taking the shared "Lettres".
  const std::pair<std::vector<std::string>, const char16_t*> cases[] = {
      {{"Livre", "Livre"}, u"Livre"},
      {{"De A", "De C"}, u"De B"},
      {{"De A", "De C", "De A"}, u"De B"},
      {{"Avant-propos", "Lettres", "Lettres"}, u"Lettres"}};
  for (const auto& [headers, shown] : cases) {
    std::string text = R"({\rtf1)";
    for (const std::string& header : headers) {
      // Comparing addresses finds the first element even where texts repeat. It works only because
      // the loop variable is a reference into the vector.
      if (&header != headers.data()) text += R"(\sect)";
      text += R"(\sectd{\header )" + header + R"(\par}\pard\outlinelevel0 A\par\pard a)";
    }
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(text + R"(\par})"));
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 1);
    ASSERT_TRUE(
        Paste(doc, TPasteData::FromRtf(R"({\rtf1\sectd{\header De B\par}\pard\outlinelevel0 B\par\pard b\par})")));
    // Taken after the paste, so it is the last paragraph of the pasted letter.
    const int last = doc.GetStoryEnd(stMainText);
    EXPECT_EQ(GetHeaderLook(doc, doc.GetSection(last)->GetShownHeader(hsHeader)).Text, shown) << Outline(doc);
  }
}
