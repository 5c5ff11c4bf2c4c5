// Which numbers items take that come to a place: those that a reader expects there.
#include "formats/paste/Copy.h"
#include "tests/formats/PasteOutlines.h"

namespace {

// Each letter is a paragraph: 1 a step and "a" a part of it, both by the toolbar, "r" one of another list; "s" a step
// by its style; E an exercise, "e" one of another list and D "E1-" of a third, F a figure whose style numbers it, "f"
// one where that has no number; H a heading, "t" text and "." a sentence. W is a word of a dictionary and "x" its
// example "1.", N one without a number and "y" its example, each two levels of one list, as are a step L "a)" and its
// part "i". C, S and P are headings of three levels with numbers, "c", "u" and "p" those of another list, A is one that
// counts as an exercise does, "h" one without a number, T a title. K is a step with a word and the bullet "o" a part of
// it. M is a decision "M01".
std::string Write(std::string_view pars) {
  const auto level = [](const char* kind, const char* text, int indent) {
    return R"({\listlevel\levelstartat1\levelnfc)" + std::string(kind) + R"({\leveltext)" + text + R"(;}\fi-360\li)" +
           std::to_string(indent) + "}";
  };
  const bool numbersFigures = pars.find('f') == pars.npos;
  std::string rtf = R"({\rtf1{\*\listtable{\list)" + level("0", R"(\'02\'00.)", 360) + level("4", R"(\'02\'01))", 720) +
                    R"(\listid1}{\list\listsimple)" + level("0", R"(\'02\'00.)", 360) +
                    R"(\listid2}{\list\listsimple)" + level("0", R"(\'02E\'00)", 0) + R"(\listid3}{\list\listsimple)" +
                    level("0", R"(\'02F\'00)", 0) + R"(\listid4}{\list)" + level("23", R"(\'01-)", 360) +
                    level("0", R"(\'02\'01.)", 720) + R"(\listid5}{\list)" + level("255", R"(\'00)", 360) +
                    level("0", R"(\'02\'01.)", 720) + R"(\listid6})";
  rtf += R"({\list\listsimple)" + level("0", R"(\'02E\'00)", 0) + R"(\listid9}{\list\listsimple)" +
         level("0", R"(\'03E\'00-)", 0) + R"(\listid10}{\list)" + level("4", R"(\'02\'00))", 360) +
         level("2", R"(\'02\'01.)", 720) + R"(\listid11}{\list)" + level("0", R"(\'02K\'00)", 360) +
         level("23", R"(\'01-)", 720) + R"(\listid12}{\list\listsimple)" + level("22", R"(\'02M\'00)", 0) +
         R"(\listid13})";
  for (const std::string id : {"7", "8"}) {
    rtf += R"({\list)" + level("0", R"(\'02C\'00)", 0) + level("0", R"(\'04S\'00.\'01)", 0) +
           level("0", id == "7" ? R"(\'06P\'00.\'01.\'02)" : R"(\'05\'00-\'01-\'02)", 0) + R"(\listid)" + id + "}";
  }
  rtf += R"(}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}{\listoverride\listid3\ls3})"
         R"({\listoverride\listid4\ls4}{\listoverride\listid5\ls5}{\listoverride\listid6\ls6})"
         R"({\listoverride\listid7\ls7}{\listoverride\listid8\ls8}{\listoverride\listid9\ls9})"
         R"({\listoverride\listid10\ls10}{\listoverride\listid11\ls11}{\listoverride\listid12\ls12})"
         R"({\listoverride\listid13\ls13}})"
         R"({\stylesheet{Normal;}{\s6 Title;}{\s1\ls2\fi-360\li360 Etape;}{\s2)" +
         std::string(numbersFigures ? R"(\ls4)" : "") +
         R"( caption;}{\s3\outlinelevel0 heading 1;}{\s4\outlinelevel1 heading 2;}{\s5\outlinelevel2 heading 3;}})";
  for (const char par : pars) {
    rtf += R"(\pard\plain)";
    if (par == '1') rtf += R"(\ls1\fi-360\li360)";
    if (par == 'a') rtf += R"(\ls1\ilvl1\fi-360\li720)";
    if (par == 's') rtf += R"(\s1\ls2\fi-360\li360)";
    if (par == 'r') rtf += R"(\ls2\fi-360\li360)";
    if (par == 'E') rtf += R"(\ls3)";
    if (par == 'e') rtf += R"(\ls9)";
    if (par == 'D') rtf += R"(\ls10)";
    if (par == 'F') rtf += R"(\s2\ls4)";
    if (par == 'f') rtf += R"(\s2)";
    if (par == 'W') rtf += R"(\ls5\fi-360\li360)";
    if (par == 'x') rtf += R"(\ls5\ilvl1\fi-360\li720)";
    if (par == 'N') rtf += R"(\ls6\fi-360\li360)";
    if (par == 'y') rtf += R"(\ls6\ilvl1\fi-360\li720)";
    if (par == 'L') rtf += R"(\ls11\fi-360\li360)";
    if (par == 'i') rtf += R"(\ls11\ilvl1\fi-360\li720)";
    if (par == 'K') rtf += R"(\ls12\fi-360\li360)";
    if (par == 'M') rtf += R"(\ls13)";
    if (par == 'o') rtf += R"(\ls12\ilvl1\fi-360\li720)";
    if (par == 'H') rtf += R"(\s3\outlinelevel0)";
    if (par == 'h') rtf += R"(\s4\outlinelevel1)";
    if (par == 'A') rtf += R"(\s4\outlinelevel1\ls3)";
    if (par == 'C') rtf += R"(\s3\outlinelevel0\ls7)";
    if (par == 'c') rtf += R"(\s3\outlinelevel0\ls8)";
    if (par == 'T') rtf += R"(\s6)";
    if (par == 'S') rtf += R"(\s4\outlinelevel1\ls7\ilvl1)";
    if (par == 'u') rtf += R"(\s4\outlinelevel1\ls8\ilvl1)";
    if (par == 'P') rtf += R"(\s5\outlinelevel2\ls7\ilvl2)";
    if (par == 'p') rtf += R"(\s5\outlinelevel2\ls8\ilvl2)";
    rtf += par == '.' ? R"( xy.\par)" : R"( xy\par)";
  }
  return rtf + "}";
}

// Each letter is a paragraph by a style: headings H "1.", S "A." and Z "1)", steps K "1)", L "a)", E "E1)" and
// C "1.1)" with the number above it, clauses P on the level of the style before them, and "t" without number. Each part
// of "HS,K" is a list, its letters are the styles of its levels; those behind a stroke have no numbers. By hand, the
// styles say nothing of them.
std::string WriteStyled(std::string_view lists, std::string_view pars, std::string_view byHand = "") {
  struct TLook {
    const char *Name, *Kind, *Sign, *Front = "";
    int FrontLength = 0;
  };
  const std::map<char, TLook> looks = {{'H', {R"(\outlinelevel0 heading 1)", "0", "."}},
                                       {'S', {R"(\outlinelevel1 heading 2)", "3", "."}},
                                       {'Z', {R"(\outlinelevel1 heading 2)", "0", ")"}},
                                       {'K', {" Clause", "0", ")"}},
                                       {'L', {" Lettre", "4", ")"}},
                                       {'E', {" Etape", "0", ")", "E", 1}},
                                       {'C', {" Article", "0", ")", R"(\'00.)", 2}},
                                       {'P', {" Alinea", nullptr, nullptr}}};
  std::map<char, std::string> formats;
  std::string table, overrides, sheet;
  int list = 0, level = 0;
  bool hasNumbers = true;
  for (const char c : "," + std::string(lists)) {
    const auto look = looks.find(c);
    if (look == looks.end()) {
      const std::string id = std::to_string(++list);
      table += (list > 1 ? "}" : "") + (R"({\list\listid)" + id);
      overrides += R"({\listoverride\listid)" + id + R"(\ls)" + id + "}";
      level = 0;
      hasNumbers = c == ',';
      continue;
    }
    const auto& [name, kind, sign, front, frontLength] = look->second;
    const std::string style = formats[c] = R"(\s)" + std::to_string(formats.size() + 1);
    if (hasNumbers) {
      formats[c] += R"(\ls)" + std::to_string(list) + R"(\ilvl)" + std::to_string(kind ? level : level - 1);
      if (kind)
        table += R"({\listlevel\levelstartat1\levelnfc)" + std::string(kind) + R"({\leveltext\'0)" +
                 std::to_string(2 + frontLength) + front + R"(\'0)" + std::to_string(level++) + sign + ";}}";
    }
    sheet += "{" + (byHand.find(c) != byHand.npos ? style : formats[c]) + name + ";}";
  }
  std::string rtf = R"({\rtf1{\*\listtable)" + table + R"(}}{\*\listoverridetable)" + overrides +
                    R"(}{\stylesheet{Normal;})" + sheet + "}";
  for (const char c : pars) rtf += R"(\pard\plain)" + formats[c] + R"( xy\par)";
  return rtf + "}";
}

// What stands in front of the last chapter: some of a text count with others, all would keep their numbers.
TPasteData CopyWithoutLastChapter(const std::string& rtf) {
  TDoc doc;
  EXPECT_TRUE(doc.LoadBytes(rtf));
  doc.Select({{0, 0}, {doc.GetStoryEnd(stMainText), 0}});
  return CopySelection(doc);
}

}  // namespace

TEST(Numbers, AreThoseThatAReaderExpects) {
  const struct {
    const char *There, *Comes, *Numbers;
  } cases[] = {
      {"11|t", "ss", "1.2.3.4."},
      {"ss|t", "11", "1.2.3.4."},
      {"1aa1|t", "a", "1.a)b)2.a)"},
      {"1aa|1", "1", "1.a)b)2.3."},
      {"11t|t", "1", "1.2.1."},
      {"1t1t|t", "1", "1.2.3."},
      {"1|1", "t11", "1.1.2.2."},
      {"H11H|t", "1", "1.2.1."},
      {"H1H1H|t", "1", "1.2.3."},
      {"HtsHts|t", "Hts", "1.2.3."},
      {"EFt|EF", "EF", "E1F1E2F2E3F3"},
      {"E11Et|t", "1", "E11.2.E21."},
      {"11F|t", "1", "1.2.F13."},
      {"Ft|F", "f", "F1F2F3"},
      {"11|t", "WxxWx", "1.2.1.2.1."},
      {"11|t", "NyyNy", "1.2.1.2.1."},
      {"t|11", "Wxx", "1.2.1.2."},
      // Steps stay beside those of a list that has no such parts as they bring, also among parts that look like them.
      {"1|a1", "LiL", "1.a)i.b)a)2."},
      {"1a|1", "LiL", "1.a)a)i.b)2."},
      {"sa|s", "LiL", "1.a)a)i.b)2."},
      {"1a|1", "L", "1.a)b)2."},
      // Steps with their text that come one by one go on, unless a title, such a list or a habit parts them.
      {"1.|.", "s.", "1.2."},
      {"1.t|.", "1.", "1.2."},
      {"1t|.", "1T", "1.2."},
      {"1.T|.", "1.", "1.1."},
      {"1.|.", "t1.", "1.1."},
      {".|.1.", "1.", "1.2."},
      {"|.t1.", "1.", "1.1."},
      {"1.|.", "11.", "1.1.2."},
      {"1.L.|.", "1.L.", "1.a)2.a)"},
      {"1.E.|.", "1.", "1.E11."},
      {"1.s.|.", "1.", "1.1.1."},
      {"111.s.|.", "1.", "1.2.3.1.2."},
      {"H1.Hs.|.", "1.", "1.1.2."},
      // Decisions begin anew, chapters of a contract don't.
      {"HEE|t", "HEE", "E1E2E1E2"},
      {"|HEE", "HEE", "E1E2E1E2"},
      {"tEE|t", "tE", "E1E2E1"},
      {"HEEHE|t", "HEE", "E1E2E3E4E5"},
      {"HEE|HE", "E", "E1E2E3E4"},
      {"HF|t", "HF", "F1F2"},
      {"tEEt|ee", "E", "E1E2E1E2E3"},
      // Also where decisions are items with words; solutions count through exercises.
      {"MEEMee|t", "MEE", "M01E1E2M02E1E2M03E1E2"},
      {"|MEE", "MEEMee", "M01E1E2M02E1E2M03E1E2"},
      {"MEME|t", "ME", "M01E1M02E2M03E3"},
      // So do the articles of an offer that come with their title, where they only run on behind sentences.
      {"tEE.|EE", "tEE", "E1E2E1E2E3E4"},
      {"tEE.|EE", "EE", "E1E2E3E4E5E6"},
      {"tEE.|EE", ".E", "E1E2E3E4E5"},
      {"tEEtE|t", "tEE", "E1E2E3E4E5"},
      {"t|tE.Eteet", "tEEDteeD", "E1E2E1-E1E2E2-E1E2E1E2"},
      // Headings count through chapters, too, also when the only ones stand in another.
      {"HAAH|t", "A", "E1E2E3"},
      {"HAAH|t", "HAA", "E1E2E1E2"},
      // A heading belongs to the one above it of a higher level, whatever stands between them.
      {"CSCPP|CS", "SP", "C1S1.1C2P2.1.1P2.1.2S2.2P2.2.1C3S3.1"},
      {"CPC|CS", "p", "C1P1.1.1C2P2.1.1C3S3.1"},
      // Chapters run on behind a title, unless they begin anew there elsewhere.
      {"TCCt|t", "TC", "C1C2C3"},
      {"TC|C", "TC", "C1C2C3"},
      {"T|CC", "TC", "C1C2C3"},
      {"TCCt|t", "TCC", "C1C2C3C4"},
      {"TC|C", "TCC", "C1C2C3C4"},
      {"T|CC", "TCC", "C1C2C3C4"},
      {"TCCTcct|t", "TCC", "C1C2C1C2C1C2"},
      {"TCCt|t", "TCCTcc", "C1C2C1C2C1C2"},
      // So they do behind text, which may be the title of a part; chapters that come without one go on in theirs.
      {"|tCCtcc", "tCCtcc", "C1C2C1C2C1C2C1C2"},
      {"tCCtcct|t", "tCC", "C1C2C1C2C1C2"},
      {"tCCt|tcc", "C", "C1C2C3C1C2"},
      {"tCCt|tcc", "CC", "C1C2C3C4C1C2"},
      {"tCt|Ctcc", "tC", "C1C2C3C1C2"},
      {"tCCt|t", "tC", "C1C2C3"},
      {"tCCt|t", "tCC", "C1C2C3C4"},
  };
  for (const auto& [there, comes, numbers] : cases) {
    std::string pars = there;
    const auto place = static_cast<int>(pars.find('|'));
    pars.erase(static_cast<size_t>(place), 1);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write(pars)));
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(Write(comes))));
    EXPECT_EQ(NumbersOf(doc), numbers) << there << " " << comes;
  }
}

TEST(Numbers, OfChaptersBeginAnewWhereTheyDidAlsoWhenTheirStyleNumbersThem) {
  const auto load = [](TDoc& doc, std::string_view pars, bool isStyled) {
    if (!doc.LoadBytes(Write(pars))) return false;
    const int first = static_cast<int>(pars.find('C'));
    if (isStyled) doc.Pars[first]->GetStyle()->ParFormat.Set(ppList, doc.Pars[first]->Format[ppList]);
    return true;
  };
  const struct {
    const char* Comes;
    bool IsStyled;
    const char* Numbers;
  } cases[] = {{"tCCtcc", true, "C1C2C1C2C1C2"},
               {"CCtcc", true, "C1C2C3C4C1C2"},
               {"HCC", false, "C1C2C3C4C5"}};  // the first had no number there
  for (const auto& [comes, isStyled, numbers] : cases) {
    TDoc source, doc, saved;
    ASSERT_TRUE(load(source, comes + std::string("C"), isStyled) && load(doc, "CCt", true));
    source.Select({{0, 0}, {source.GetStoryEnd(stMainText), 0}});
    doc.SetCaretAt(2, 2, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(NumbersOf(doc), numbers);
    ASSERT_TRUE(saved.LoadBytes(doc.WriteRanges(doc.GetMainTextRange())));
    EXPECT_EQ(NumbersOf(saved), numbers);
  }
}

TEST(Numbers, OfSectionsCountBelowTheChapterInWhichTheyStand) {
  struct TStep {
    int Section, Before;
  };
  const struct {
    const char* Pars;
    std::vector<TStep> Steps;
    bool Moves;
    const char* Numbers;
  } cases[] = {{"CSScut", {{4, 2}}, true, "C1S1.1S1.2S1.3C1"},
               {"CSScut", {{4, 2}, {2, 5}}, true, "C1S1.1S1.2C1S1.1"},
               {"CSSct", {{2, 4}}, true, "C1S1.1C1S1.1"},
               {"CSSct", {{2, 4}}, false, "C1S1.1S1.2C1S1.1"}};
  for (const auto& [pars, steps, moves, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write(pars)));
    for (const auto& [section, before] : steps) {
      doc.Select({{section, 0}, {section + 1, 0}});
      CopySelectionTo(doc, {before, 0}, moves);
    }
    EXPECT_EQ(NumbersOf(doc), numbers) << pars << steps.size() << moves;
  }
}

// The document's own styles number the outer items, those below them come with a list from elsewhere.
TEST(Numbers, BeginAnewBelowEachItemThatCountsWithOthersHere) {
  const struct {
    const char *Lists, *There, *Own, *Comes, *Numbers, *Next;  // of a line that gets the style S or L then
  } cases[] = {
      {"H", "HH", "HS", "HSSHSS", "1.2.3.A.B.4.A.B.", "C."},
      {"H/S", "HH", "HS", "HSSHSS", "1.2.3.A.B.4.A.B.", ""},
      {"HS", "HS", "HSK", "HSKKSKHSK", "1.A.2.A.1)2)B.1)3.A.1)", "B."},
      {"K", "KK", "KL", "KLLKL", "1)2)3)a)b)4)a)", "b)"},
      {"HL", "HL", "HS", "HSSHS", "1.a)2.A.B.3.A.", nullptr},  // the level is taken
      {"H", "H", "H,S", "HSHSS", "1.2.A.3.B.C.", "D."},        // they ran through all chapters
  };
  for (const auto& [lists, there, own, comes, numbers, next] : cases) {
    TDoc doc, saved;
    ASSERT_TRUE(doc.LoadBytes(WriteStyled(lists, there + std::string("t"))));
    const std::string before = doc.WriteRanges(doc.GetMainTextRange());
    doc.SetCaretAt(static_cast<int>(strlen(there)), 0);
    ASSERT_TRUE(Paste(doc, CopyWithoutLastChapter(WriteStyled(own, comes + std::string("H")))));
    EXPECT_EQ(NumbersOf(doc), numbers) << lists << " " << own;
    ASSERT_TRUE(saved.LoadBytes(doc.WriteRanges(doc.GetMainTextRange())));
    EXPECT_EQ(NumbersOf(saved), numbers) << lists << " " << own;
    if (next) {
      const int style = doc.Styles.FindStyle(strchr(own, 'L') ? u"Lettre" : u"heading 2");
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      doc.Do.ApplyStyle(style);
      EXPECT_EQ(NumbersOf(doc), std::string(numbers) + next) << lists << " " << own;
      doc.Undo();
    }
    doc.Undo();
    EXPECT_EQ(doc.WriteRanges(doc.GetMainTextRange()), before);
  }
}

// Only headings give their numbers up where those of the document have none, unless others show them. What stood below
// each of them still begins anew there, unless such items run on in the document.
TEST(Numbers, StayWithStepsWhoseHeadingsComeWithout) {
  const struct {
    const char *Lists, *There, *Own, *Comes, *Numbers;
  } cases[] = {
      {"/HKLSE", "H", "HK", "HKKHK", "1)2)1)"},
      {"/HKLSE", "H", "HE", "HEEHE", "E1)E2)E1)"},
      {"/HKLSE", "H", "HSKL", "HSKLLKSKHK", "1)a)b)2)1)1)"},
      {"/HC", "H", "HC", "HCCHC", "1.1.1)1.2)2.2.1)"},
      {"/H", "H", "HK", "HKKHK", "1)2)1)"},
      {"K/H", "H", "HK", "HKKHK", "1)2)1)"},
      {"K/H", "HKHK", "HK", "HKKHK", "1)2)3)4)5)"},
  };
  for (const auto& [lists, there, own, comes, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(WriteStyled(lists, there + std::string("t"))));
    doc.SetCaretAt(static_cast<int>(strlen(there)), 0);
    ASSERT_TRUE(Paste(doc, CopyWithoutLastChapter(WriteStyled(own, comes + std::string("H")))));
    EXPECT_EQ(NumbersOf(doc), numbers) << lists << " " << there << " " << own;
  }
}

// Chapters have "1." and "1.1." here; there, chapters have "I.", and what is below them "1.".
TEST(Numbers, OfAPartOfAChapterAreNoneOfTheChapters) {
  const std::string chapters =
      R"({\rtf1{\*\listtable{\list\listtemplateid1{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
      R"({\listlevel\levelnfc0{\leveltext\'04\'00.\'01.;}{\levelnumbers\'01\'03;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}}\outlinelevel0\ls1\ilvl0 a\par b\par})";
  const std::string part =
      R"({\rtf1{\*\listtable{\list\listtemplateid2{\listlevel\levelnfc1{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
      R"({\listlevel\levelnfc0{\leveltext\'02\'01.;}{\levelnumbers\'01;}}\listid2}})"
      R"({\*\listoverridetable{\listoverride\listid2\listoverridecount0\ls1}}\outlinelevel1\ls1\ilvl1 x\par})";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(chapters));
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(part)));
  EXPECT_EQ(NumbersOf(doc), "1.1.1.2.");
}

// Other programs write lists beside the paragraphs, and not in their styles.
TEST(Numbers, GivenByHandTakeTheLevelOfTheirStyle) {
  const std::string lists =
      R"({\*\listtable{\list\listtemplateid1{\listlevel\levelnfc1{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
      R"({\listlevel\levelnfc4{\leveltext\'02\'01);}{\levelnumbers\'01;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}})";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s0 Normal;}{\s9\ls1\ilvl1 Exemple;}})" + lists +
                            R"(\ls1\ilvl0 a\par\pard\s9\ls1\ilvl1 b\par\pard\plain t\par})"));
  doc.SetCaretAt(2, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1{\stylesheet{\s0 Normal;}{\s9 Exemple;}})" + lists +
                                             R"(\pard\plain u\par\pard\s9\ls1\ilvl0 x\par y\par})")));
  EXPECT_EQ(NumbersOf(doc), "I.a)a)b)");
}

TEST(Numbers, GivenByHandStayWhereTheirStyleHasOthers) {
  const auto write = [](const std::string& style, const std::string& hand, const char* pars) {
    std::string lists;
    for (const std::string& text : {style, hand}) {
      const std::string length = "\\'0" + std::to_string(text.size() + 1);
      lists += R"({\list{\listlevel\levelnfc0{\leveltext)" + length + text + R"(\'00;}{\levelnumbers)" + length +
               R"(;}}\listid)" + (lists.empty() ? "1}" : "2}");
    }
    return R"({\rtf1{\stylesheet{\s0 Normal;}{\s9)" + std::string(style.empty() ? "" : "\\ls1") + " Exemple;}}" +
           R"({\*\listtable)" + lists +
           R"(}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})" + pars + "}";
  };
  const struct {
    const char *Style, *Hand, *Pars, *Numbers;
  } cases[] = {
      {"", "Ex. ", R"(\s9\ls2 x\par y\par)", "E1Ex.1Ex.2"},
      {"(", "Ex. ", R"(\s9\ls2 x\par y\par)", "E1Ex.1Ex.2"},
      {"(", "Ex. ", R"(\s9\ls1 x\par y\par)", "E1E2E3"},  // its style said so
      {"", "E", R"(\s9\ls2 x\par y\par)", "E1E2E3"},      // it says the same
  };
  for (const auto& [style, hand, pars, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(write("E", "", R"(\s9\ls1 a\par\pard\plain t\par)")));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(write(style, hand, pars))));
    EXPECT_EQ(NumbersOf(doc), numbers) << style << hand;
  }
}

TEST(Numbers, OfHeadingsLookAsThoseOfTheirStyleThatCameBefore) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(WriteStyled("H/S", "Ht")));
  for (const auto& [own, comes] : {std::pair("HS", "HSS"), {"HZ", "HZZ"}}) {
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(WriteStyled(own, comes))));
  }
  EXPECT_EQ(NumbersOf(doc), "1.2.A.B.3.A.B.");
}

TEST(Numbers, OfHeadingsAreThoseOfTheirStyleWhereTheyCome) {
  struct TCase {
    std::string_view Here, Comes, Pars, Numbers, Before = "HSHSt";
  };
  for (const auto& [here, comes, pars, numbers, before] : {
           TCase{"HS", "Z", "ZtZt", "1.A.2.A.B.C."},
           {"HS", "/S", "St", "1.A.2.A.B."},
           {"HS", "H,Z", "HZ", "1.A.2.A.3.A."},
           {"H,S", "HZ", "HZ", "1.A.2.B.3.C."},
           {"S/H", "HZ", "HZ", "A.B.C."},
           {"/HS", "HZ", "HZ", ""},
           {"HC/S", "Z", "ZZ", "1.2.2.1)2.2)", "HHt"},  // no section yet, but numbers for them
           {"HC/S", "HC/S", "HSCCSC", "1.2.3.3.1)3.2)3.3)", "HHt"},
           {"/HS", "HZ", "HZHZ", "1.1)2.1)"},  // a text of several chapters
           {"HS", "HZ", "HZHZ", "1.A.2.A.3.A.4.A."},
       }) {
    for (const bool byHand : {true, false}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(WriteStyled(here, before, here)));
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(WriteStyled(comes, pars, byHand ? comes : ""))));
      EXPECT_EQ(NumbersOf(doc), numbers) << here << ", " << comes << ", " << byHand;
    }
  }
}

TEST(Numbers, OfClausesGoOnWithThoseOfTheHeadingsOnTheirLevel) {
  for (const std::string_view here : {"", "HS"}) {
    for (const std::string_view comes : {"", "P", "HS", "HSP"}) {
      TDoc doc, own;
      ASSERT_TRUE(doc.LoadBytes(WriteStyled("HS", "HSt", here)));
      doc.SetCaretAt(2, 0);
      ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(WriteStyled("HSP", "HSPPSP", comes))));
      EXPECT_EQ(NumbersOf(doc), "1.A.2.A.B.C.D.E.") << here << ", " << comes;
      ASSERT_TRUE(own.LoadBytes(WriteStyled("HSP", "HSPSPHt", comes)));
      own.Select({{0, 0}, {5, 0}});
      CopySelectionTo(own, {6, 0}, false);
      EXPECT_EQ(NumbersOf(own), "1.A.B.C.D.2.3.A.B.C.D.") << comes;
    }
  }
}

TEST(Numbers, OfClausesRunOnPastHeadingsWithoutAlsoWhenTheirChapterStaysBehind) {
  for (const std::string_view byHand : {"", "HC"}) {
    TDoc contract, doc;
    ASSERT_TRUE(contract.LoadBytes(WriteStyled("HC/S", "HSCCSCHC", byHand)));
    contract.Select({{1, 0}, {6, 0}});
    ASSERT_TRUE(Paste(doc, CopySelection(contract)));
    EXPECT_EQ(NumbersOf(doc), "1.1)1.2)1.3)") << byHand;
  }
}

TEST(Numbers, OfClausesWithoutTheirChapterGoOnInTheOneToWhichTheyCome) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(WriteStyled("HC/S", "HSCCSCt", "HC")));
  doc.SetCaretAt(6, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(WriteStyled("HC/S", "SCCSC", "HC"))));
  EXPECT_EQ(NumbersOf(doc), "1.1.1)1.2)1.3)1.4)1.5)1.6)");
}

// Lots of several firms are gathered one by one where titles have no numbers.
TEST(Numbers, OfClausesAreThoseOfTheirArticleWhateverCameBetween) {
  const std::string offer = WriteStyled("SC/H", "HSCCSCHSCCSCt");
  TDoc doc, one, other, plain;
  ASSERT_TRUE(doc.LoadBytes(WriteStyled("/HS", "Ht")) && plain.LoadBytes(WriteStyled("/HS", "HSt")));
  ASSERT_TRUE(one.LoadBytes(offer) && other.LoadBytes(offer));
  plain.SetCaretAt(1, 0);
  plain.Do.TypeText(u"Remarques");
  const auto bring = [&](TDoc& from, int first, int last) {
    from.Select({{first, 0}, {last, 0}});
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
    return Paste(doc, CopySelection(from));
  };
  ASSERT_TRUE(bring(one, 0, 4) && bring(plain, 0, 2) && bring(one, 6, 12) && bring(other, 0, 6) && bring(other, 6, 12));
  EXPECT_EQ(NumbersOf(doc), "A.A.1)A.2)B.B.1)B.2)C.C.1)D.D.1)D.2)E.E.1)F.F.1)F.2)G.G.1)");
}

TEST(Numbers, AreNotGivenToACopyOfAnIntroductionWithout) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("HCCt")));
  doc.Select({{0, 0}, {1, 0}});
  CopySelectionTo(doc, {3, 0}, false);
  EXPECT_EQ(NumbersOf(doc), "C1C2");
}

// A chapter is copied from a contract; its first number is written as several programs do.
TEST(Numbers, GoOnBehindAHeadingWhenTheyDidWhereTheyWereCopied) {
  const struct {
    const char* There;
    int First, Last;
    const char *Label, *Written, *Numbers;
  } cases[] = {{"HEE|t", 0, 3, "E1", "E1", "E1E2E3E4"},
               {"HEE|t", 3, 5, "E3", "E3", "E1E2E3"},
               {"HEE|t", 3, 5, "E3", R"(E\'a03\tab)", "E1E2E3"},
               {"HEE|t", 3, 5, "E3", R"({\fs20 E\~3})", "E1E2E3"},
               {"|HDHE", 3, 5, "E3", "E3", "E1E1-E1"}};  // where they begin anew
  for (const auto& test : cases) {
    std::string there = test.There;
    const auto place = static_cast<int>(there.find('|'));
    there.erase(static_cast<size_t>(place), 1);
    TDoc contract, doc;
    ASSERT_TRUE(contract.LoadBytes(Write("HEEHEt")));
    ASSERT_TRUE(doc.LoadBytes(Write(there)));
    contract.Select({{test.First, 0}, {test.Last, 0}});
    TPasteData copy = CopySelection(contract);
    const size_t label = copy.Data.find(test.Label, copy.Data.find(R"({\listtext)"));
    ASSERT_NE(label, copy.Data.npos);
    copy.Data.replace(label, 2, test.Written);
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, copy));
    EXPECT_EQ(NumbersOf(doc), test.Numbers) << test.Written;
  }
}

// Each piece is copied, or cut, and pasted behind the others: its first paragraph and the one behind it.
TEST(Numbers, OfChaptersThatComeOneByOneRunOnWhereTheyDid) {
  const struct {
    const char* Source;
    std::vector<std::pair<int, int>> Pieces;
    const char* Numbers;
    bool Cut = false;
  } cases[] = {
      {"H11H11H1t", {{0, 3}, {3, 6}, {6, 8}}, "1.2.3.4.5."},
      {"HssHst", {{0, 3}, {3, 5}}, "1.2.3."},  // by a style that nobody has used there
      {"H1aaH1at", {{0, 4}, {4, 7}}, "1.a)b)2.a)"},
      {"T11T11t", {{0, 3}, {3, 6}}, "1.2.3.4."},
      {"HEEHEt", {{0, 3}, {3, 5}}, "E1E2E3"},
      {"H11H11t", {{3, 6}, {0, 3}}, "1.2.3.4."},
      {"HEEHEt", {{3, 5}, {0, 3}}, "E1E2E3"},
      {"H11H11H1t", {{0, 3}, {0, 3}, {0, 2}}, "1.2.3.4.5.", true},
      {"HEEHEt", {{0, 3}, {0, 2}}, "E1E2E3", true},
      {"H11Hss", {{0, 3}, {3, 5}}, "1.2.1."},               // two lists
      {"H11t", {{0, 3}, {0, 3}}, "1.2.1.2."},               // the same twice
      {"H111t", {{0, 1}, {2, 3}, {0, 1}, {3, 4}}, "1.1."},  // steps below other headings than theirs
  };
  for (const auto& test : cases) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(Write(test.Source)) && doc.LoadBytes(Write("t")));
    for (const auto& [first, last] : test.Pieces) {
      source.Select({{first, 0}, {last, 0}});
      const TPasteData copy = CopySelection(source);
      if (test.Cut) source.Do.DeleteText(source.Selection);
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(doc, copy));
    }
    EXPECT_EQ(NumbersOf(doc), test.Numbers) << test.Source;
  }
}

// A text of several chapters keeps its numbers. Chapters that come one by one do as others there; where one chapter
// doesn't tell, and in an empty text, as they did where they were.
TEST(Numbers, OfWholeTextsStayAndThoseOfSingleChaptersDoAsOthersThere) {
  const struct {
    const char *There, *Comes, *AtOnce, *OneByOne;
  } cases[] = {
      {"H11H1|t", "H11HssH1", "1.2.3.1.2.1.2.3.", "1.2.3.4.5.6.7.8."},
      {"H11Hss|t", "H11H11H1", "1.2.1.2.1.2.3.4.5.", "1.2.1.2.1.2.1.2.1."},
      {"H11|Hss", "H11H1", "1.2.1.2.3.1.2.", "1.2.1.2.1.1.2."},
      {"T11T1|t", "T11Tss", "1.2.3.1.2.1.2.", "1.2.3.4.5.6.7."},
      {"HEEHE|t", "HEEHeeHE", "E1E2E3E1E2E1E2E3", "E1E2E3E4E5E6E7E8"},
      {"HEEHee|t", "HEEHEE", "E1E2E1E2E1E2E3E4", "E1E2E1E2E1E2E1E2"},
      {"HEE|t", "HEEHEE", "E1E2E1E2E3E4", "E1E2E3E4E5E6"},
      {"HEE|t", "HEEHee", "E1E2E1E2E1E2", "E1E2E1E2E1E2"},
      {"t1t1|t", "t1ts", "1.2.3.4.", "1.2.3.4."},  // words of a dictionary are no text of their own
      {"|t", "H11H11", "1.2.3.4.", "1.2.3.4."},
      {"|t", "H11Hss", "1.2.1.2.", "1.2.1.2."},
      {"|.", "1.1.1.", "1.2.3.", "1.2.3."},
  };
  for (const auto& [there, comes, whole, single] : cases) {
    const std::string pars = comes;
    const std::string title = pars.substr(0, 1);
    for (const bool atOnce : {true, false}) {
      std::string target = there;
      auto place = static_cast<int>(target.find('|'));
      target.erase(static_cast<size_t>(place), 1);
      TDoc source, doc;
      ASSERT_TRUE(source.LoadBytes(Write(pars + "t")) && doc.LoadBytes(Write(target)));
      for (size_t first = 0, next; first < pars.size(); first = next) {
        next = atOnce ? pars.size() : std::min(pars.find(title, first + 1), pars.size());
        source.Select({{static_cast<int>(first), 0}, {static_cast<int>(next), 0}});
        doc.SetCaretAt(place, 0);
        ASSERT_TRUE(Paste(doc, CopySelection(source)));
        place += static_cast<int>(next - first);
      }
      EXPECT_EQ(NumbersOf(doc), atOnce ? whole : single) << there << " " << comes << (atOnce ? "" : " one by one");
    }
  }
}

// In brackets stands what is copied. Pieces count as if each had come alone; one text keeps its beginnings, and so do
// whole lists.
TEST(Numbers, GoOnThroughWhatWasGatheredFromSeveralPlaces) {
  const struct {
    const char *There, *Source, *Numbers;
  } cases[] = {
      {"11|t", "(1)t(s)", "1.2.3.4."},
      {"11|t", "(1s)t", "1.2.3.1."},
      {"HEHE|t", "(HE)t(He)", "E1E2E3E4"},
      {"HEHE|t", "(HEHe)t", "E1E2E1E1"},
      {"|t", "(HE)t(He)", "E1E1"},
      {"11|t", "(11)t(ss)", "1.2.3.4.1.2."},
      {"|t", "(11)t(ss)t(1)", "1.2.1.2.3."},
      {"EE|t", "(EE)t(ee)", "E1E2E3E4E1E2"},
      {"HEEHE|t", "(HEE)t(Hee)", "E1E2E3E4E5E6E7"},
      {"MEE|t", "MEE(Mee)", "M01E1E2M02E1E2"},
  };
  for (const auto& [there, from, numbers] : cases) {
    std::string pars, target = there;
    TCompoundFragment chosen;
    for (const char c : std::string_view(from)) {
      const TDocPos pos{static_cast<int>(pars.size()), 0};
      if (c == '(') chosen.Gather({pos, pos});
      if (c == ')') chosen.Last().End = pos;
      if (c != '(' && c != ')') pars += c;
    }
    const auto place = static_cast<int>(target.find('|'));
    target.erase(static_cast<size_t>(place), 1);
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(Write(pars + "t")));
    ASSERT_TRUE(doc.LoadBytes(Write(target)));
    source.SelectRanges(chosen);
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(NumbersOf(doc), numbers) << there << " " << from;
  }
}

TEST(Numbers, GoOnWhenItemsOfTwoListsAreMovedTogether) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("11tsst")));
  doc.SelectRanges([] {
    TCompoundFragment chosen(TFragment{{1, 0}, {2, 0}});
    chosen.Add({{4, 0}, {5, 0}});
    return chosen;
  }());
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "1.2.3.1.");
}

TEST(Numbers, OfStepsInFrontOfOthersAreTheFirstOnesThoughTheirOwnListGoesOnBelow) {
  for (const auto& [last, numbers] : {std::pair(3, "1.2.1.2.3.3."), {4, "1.1.2.3.4.2."}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write("H111HrrH1t")));
    doc.Select({{2, 0}, {last, 0}});
    CopySelectionTo(doc, {5, 0}, true);
    EXPECT_EQ(NumbersOf(doc), numbers);
  }
}

// Its chapters begin them anew in one list: that is no reason for another one.
TEST(Numbers, OfASectionInFrontOfTheFirstChapterAreOfTheListOfItsStyle) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(WriteStyled("HS", "HSSHSt")));
  doc.Select({{2, 0}, {3, 0}});
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "A.2.A.3.A.");
  doc.DeleteText({{1, 0}, {2, 0}});
  EXPECT_EQ(NumbersOf(doc), "A.B.2.A.");
}

TEST(Numbers, OfSectionsStayWithTheirChapterAmongOthersThatCountInAnotherWay) {
  std::string rtf = R"({\rtf1{\*\listtable)";
  for (const std::string kind : {"0", "1"}) {
    rtf += R"({\list{\listlevel\levelstartat1\levelnfc)" + kind + R"({\leveltext\'02\'00.;}})" +
           R"({\listlevel\levelstartat1\levelnfc0{\leveltext\'04\'00.\'01.;}}\listid)" + kind + "}";
  }
  rtf += R"(}{\*\listoverridetable{\listoverride\listid0\ls1}{\listoverride\listid1\ls2}})";
  for (const std::string list : {"1", "1", "2", "2"}) {
    for (const std::string level : {"0", "1"})
      rtf += R"(\pard\outlinelevel)" + level + R"(\ls)" + list + R"(\ilvl)" + level + R"( x\par)";
  }
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(rtf + R"(\pard y\par})"));
  doc.Select({{2, 0}, {6, 0}});
  CopySelectionTo(doc, {8, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "1.1.1.I.I.1.2.2.1.II.II.1.");
}

// Words are text or headings, their examples have a list for each letter.
TEST(Numbers, OfExamplesRunOnThroughALetterWhereverAWordComes) {
  const struct {
    const char* Pars;
    int First, Last, Place;
    const char *Moved, *Copied;
  } cases[] = {
      {"Ht1t1t1Htstst", 5, 7, 3, "1.2.3.1.2.", "1.2.3.4.1.2."},
      {"Ht1t1t1Htstst", 5, 7, 1, "1.2.3.1.2.", "1.2.3.4.1.2."},
      {"Ht1t1t1Htstst", 1, 3, 8, "1.2.1.2.3.", "1.2.3.1.2.3."},
      {"Ht1t1t1Htstst", 8, 10, 7, "1.2.3.4.1.", "1.2.3.4.1.2."},
      {"Hh1h11Hhshshst", 9, 11, 6, "1.2.3.4.1.2.", "1.2.3.4.1.2.3."},
      {"Hh1h11Hhshshst", 3, 6, 7, "1.1.2.3.4.5.", "1.2.3.1.2.3.4.5."},
      {"t1t1t1t", 2, 4, 0, "1.2.3.", "1.2.3.4."},
  };
  for (const auto& [pars, first, last, place, moved, copied] : cases) {
    for (const bool moves : {true, false}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(Write(pars)));
      doc.Select({{first, 0}, {last, 0}});
      CopySelectionTo(doc, {place, 0}, moves);
      EXPECT_EQ(NumbersOf(doc), moves ? moved : copied) << pars << first << " to " << place;
    }
  }
}

// Each word has a list of its own for its examples; a remark interrupts that of the first one.
TEST(Numbers, OfExamplesBeginAnewWithEachWordAlsoWhereARemarkInterruptsSome) {
  const std::string pars = "Ht1t1tsstyyHtxx";
  const struct {
    int First, Last, Place;
    const char *Moved, *Copied;
  } cases[] = {
      {8, 11, 5, "1.2.1.2.1.2.1.2.", "1.2.1.2.1.2.1.2.1.2."},
      {5, 8, 11, "1.2.1.2.1.2.1.2.", "1.2.1.2.1.2.1.2.1.2."},
      {1, 5, 11, "1.2.1.2.1.2.1.2.", "1.2.1.2.1.2.1.2.1.2."},
      {8, 11, 3, "1.1.2.2.1.2.1.2.", "1.1.2.2.1.2.1.2.1.2."},  // to the remark
  };
  for (const auto& [first, last, place, moved, copied] : cases) {
    for (const bool moves : {true, false}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(Write(pars)));
      doc.Select({{first, 0}, {last, 0}});
      CopySelectionTo(doc, {place, 0}, moves);
      EXPECT_EQ(NumbersOf(doc), moves ? moved : copied) << first << " to " << place;
    }
  }
}

TEST(Numbers, OfAMovedFigureAreNoExercises) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("EtFtEt")));
  doc.Select({{2, 0}, {3, 0}});
  CopySelectionTo(doc, {1, 0}, true);
  doc.RenumberLists();
  EXPECT_EQ(doc.Pars[1]->GetListNumberText()[0], u'F');
}

TEST(Numbers, OfAPartThatMovesStayAsTheyAre) {
  for (const auto& [pars, numbers] :
       {std::pair("tCCtcct", "C1C2C1C2"), {"tEEteet", "E1E2E1E2"}, {"MEEMeet", "M01E1E2M02E1E2"}}) {
    for (const auto& [first, last, to] : {std::tuple(0, 3, 6), {3, 6, 0}}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(Write(pars)));
      doc.Select({{first, 0}, {last, 0}});
      CopySelectionTo(doc, {to, 0}, true);
      EXPECT_EQ(NumbersOf(doc), numbers) << first;
    }
  }
}

// Each exercise has a list of its own for them, and no text between.
TEST(Numbers, OfQuestionsBeginAnewWithAnExerciseThatIsCopied) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("HE11HEss")));
  doc.Select({{1, 0}, {4, 0}});
  CopySelectionTo(doc, {5, 0}, false);
  EXPECT_EQ(NumbersOf(doc), "E11.2.E21.2.E31.2.");
}

TEST(Numbers, OfDecisionsBeginAnewWithEachMeetingAlsoWhenOnlyOneOtherHasSome) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("HHEHeee")));
  doc.Select({{2, 0}, {3, 0}});
  CopySelectionTo(doc, {1, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "E1E1E2E3");
}

// Clauses of offers count through those of a firm. The offer that shows it leaves, and comes back.
TEST(Numbers, OfClausesCountAsBeforeTheirChaptersWentAway) {
  const struct {
    int First, Next, Place;  // paragraphs
    const char* Numbers;
  } cases[][2] = {
      {{4, 7, 12, "121212"}, {9, 12, 4, "123412"}},
      {{8, 11, 7, "123456"}, {7, 10, 11, "123412"}},
      {{1, 4, 12, "121212"}, {1, 4, 12, "121234"}},
  };
  for (const char* text : {"Hh11h11HhrrHHt", "HhEEhEEHheeHHt"}) {
    for (const auto& moves : cases) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(Write(text)));
      for (const auto& [first, next, place, numbers] : moves) {
        doc.Select({{first, 0}, {next, 0}});
        CopySelectionTo(doc, {place, 0}, true);
        std::string now = NumbersOf(doc);
        std::erase_if(now, [](char c) { return c == '.' || c == 'E'; });
        EXPECT_EQ(now, numbers) << text << " " << first << " to " << place;
      }
    }
  }
}

// "Lot 1" and "Lot 2" are chapters as those of the firms are, and no texts of their own as minutes.
TEST(Numbers, OfOffersBeginAnewWithEachFirmAsTheyDidWithEachLot) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("HhEEhEEHheeHHt")));
  for (const auto& [par, title] : {std::pair(0, u"Lot 1"), {7, u"Lot 2"}, {11, u"Lambert"}, {12, u"Morel"}})
    doc.InsertText(title, {par, 0});
  for (const auto& [first, next, place] : {std::tuple(1, 4, 12), {5, 8, 13}}) {
    doc.Select({{first, 0}, {next, 0}});
    CopySelectionTo(doc, {place, 0}, true);
  }
  EXPECT_EQ(NumbersOf(doc), "E1E2E1E2E1E2");
}

// Each firm's clauses look otherwise, but for their parts.
TEST(Numbers, OfAFirmBeginAnewInAnotherChapterAndGoOnAgainWhenTheyComeBack) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("Hh1a1HhrrhrrHHt")));
  TAutoList& clauses = *doc.Pars[7]->GetList();
  clauses.SingleLevel = false;
  clauses.Levels[0].NumberText = {0, u')'};
  clauses.Levels[1] = doc.Pars[3]->GetList()->Levels[1];
  for (const int part : {8, 11}) doc.Pars[part]->Format.Set(ppListLevel, 1);
  const struct {
    int First, Next, Place;
    const char* Numbers;
  } moves[] = {{9, 12, 13, "1.a)2.1)a)1)a)"}, {10, 13, 9, "1.a)2.1)a)2)a)"}};
  for (const auto& [first, next, place, numbers] : moves) {
    doc.Select({{first, 0}, {next, 0}});
    CopySelectionTo(doc, {place, 0}, true);
    EXPECT_EQ(NumbersOf(doc), numbers) << first << " to " << place;
  }
}

// The parts of each chapter have a list of their own, though that of the chapters has a level for them.
TEST(Numbers, OfPartsThatMoveWithTheirChapterStayAlsoWhereItsOwnLookLikeThem) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}{\listlevel\levelnfc0{\leveltext\'04\'00.\'01.;}})"
      R"(\listid1}{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid2}{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}})"
      R"(\listid3}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}{\listoverride\listid3\ls3}})"
      R"(\outlinelevel0\ls1 A\par\outlinelevel1\ls2 a\par\outlinelevel0\ls1 B\par\outlinelevel1\ls3 b\par c\par\pard end\par})"));
  doc.Select({{2, 0}, {5, 0}});
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "1.1.2.2.1.");
}

TEST(Numbers, OfAStepGoOnWithItsListAgainWhenItComesBackBehindItsPart) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("t1a11Ht")));
  for (const auto& [step, place] : {std::pair(1, 6), {5, 2}}) {
    doc.Select({{step, 0}, {step + 1, 0}});
    CopySelectionTo(doc, {place, 0}, true);
  }
  EXPECT_EQ(NumbersOf(doc), "a)2.3.4.");
}

// Articles may have steps: those that come behind other text are none.
TEST(Numbers, OfADecisionBeginWith1WhenStepsOfAnotherStandBehindIt) {
  for (const bool areParts : {false, true}) {  // as in older files
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write("HEEHeeHt")));
    TAutoList& articles = *doc.Pars[4]->GetList();
    articles.SingleLevel = false;
    articles.Levels[1].NumberText = {1, u'.'};
    articles.Levels[1].NumberStyle = nsArabic;
    doc.SetCaretAt(6, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(Write("t11"))));
    EXPECT_NE(doc.Pars[7]->GetList(), &articles);
    for (const int step : {7, 8}) {
      if (areParts) doc.Pars[step]->Format.Set(ppList, static_cast<int32_t>(articles.Handle()));
      doc.Pars[step]->Format.Set(ppListLevel, areParts);
    }
    doc.Select({{3, 0}, {6, 0}});
    CopySelectionTo(doc, {0, 0}, true);
    EXPECT_EQ(NumbersOf(doc), "E1E2E1E21.2.") << areParts;
  }
}

TEST(Numbers, OfAMovedChapterStayAmongThoseThatLookOtherwise) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("H11H11HssHss")));
  doc.Pars[7]->GetList()->Levels[0].NumberText = {0, u')'};
  doc.Select({{6, 0}, {9, 0}});
  CopySelectionTo(doc, {3, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "1.2.1)2)3.4.3)4)");
}

TEST(Numbers, OfPartsOfChaptersGoWhereTheChaptersHaveNone) {
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(WriteStyled("HS", "HSS")) && doc.LoadBytes(WriteStyled("/HS", "H")));
  source.Pars[1]->GetList()->Levels[1].NumberText = {0, u'.', 1};
  source.Select({{1, 0}, {2, 2}});
  doc.SetCaretAt(0, 2);
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  EXPECT_EQ(NumbersOf(doc), "");
}

TEST(Numbers, StayBelowATitleWhenWordsOfAMovedItemJoinIt) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("t11tss")));
  doc.Select({{3, 0}, {5, 1}});
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "1.1.2.1.");
}

TEST(Numbers, OfHeadingsInCellsAreThoseOfTheChaptersAround) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("CSSCt")));
  doc.Select({{1, 0}, {2, 0}});
  const TPasteData copy = CopySelection(doc);
  doc.Selection.Reset();
  doc.SetCaretAt(4, 0);
  doc.Do.InsertTable(1, 1);
  doc.SetCaretAt(4, 0);
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_EQ(NumbersOf(doc), "C1S1.1S1.2C2S2.1");
}

// All steps of both lists have the same text.
TEST(Numbers, AreThoseOfTheListWhoseStepTheSameStepOfAnotherReplaces) {
  for (const bool deletesFirst : {false, true}) {
    for (const auto& [from, to] : {std::pair(0, 4), {4, 0}}) {
      for (int first = 0; first < 3; first++) {
        for (int last = first + 1; last <= 3; last++) {
          TDoc doc;
          ASSERT_TRUE(doc.LoadBytes(Write("111tssst")));
          doc.Select({{from + first, 0}, {from + last, 0}});
          const TPasteData copy = CopySelection(doc);
          doc.Select({{to + first, 0}, {to + last, 0}});
          if (deletesFirst) doc.Do.DeleteText(doc.Selection);
          ASSERT_TRUE(Paste(doc, copy));
          EXPECT_EQ(NumbersOf(doc), "1.2.3.1.2.3.") << from << ": " << first << "-" << last << deletesFirst;
        }
      }
    }
  }
}

// In brackets stands what is replaced.
TEST(Numbers, GoOnWhenStepsOfAnotherLookReplaceOne) {
  const struct {
    const char *There, *Comes, *Numbers;
  } cases[] = {
      {"1(1)1t", "E", "1.2.3."},       {"1(1)1t", "EE", "1.2.3.4."},
      {"E(EE)Et", "1", "E1E2E3"},      {"1a(a)1t", "E", "1.a)b)2."},
      {"E(E)Et", "1a", "E1E2a)E3"},  // a list of one level has no parts
      {"1t(1)t1t", "E", "1.2.3."},     {"1(t1)1t", "tE", "1.2.3."},
      {"1t1t(ss)t", "11", "1.2.1.2."}, {"t(11)t", "E", "E1"},            // nothing is left of that list
      {"1(1)1t", "W", "1.2."},                                           // a bullet is no step
      {"1(1)1t", "F", "1.F12."},                                         // its style numbers it
      {"1a(a)1t", "o", "1.a)b)2."},    {"1a(1)1t", "a1", "1.a)b)2.3."},  // several keep their levels among each other
      {"1a(a)1t", "a1", "1.a)b)2.3."}, {"1a(a1)1t", "1", "1.a)2.3."},
      {"1a(a)1t", "1a", "1.a)2.a)3."}, {"1(a1)1t", "1aa1", "1.2.a)b)3.4."},
  };
  for (const auto& [there, comes, numbers] : cases) {
    std::string pars = there;
    const auto first = static_cast<int>(pars.find('(')), last = static_cast<int>(pars.find(')')) - 1;
    std::erase_if(pars, [](char c) { return c == '(' || c == ')'; });
    for (const bool withMark : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(Write(pars)));
      doc.Select({{first, 0}, withMark ? TDocPos{last, 0} : TDocPos{last - 1, 2}});
      ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(Write(comes))));
      EXPECT_EQ(NumbersOf(doc), numbers) << there << " " << comes << withMark;
    }
  }
}

TEST(Numbers, GoOnWhenStepsOfAnotherLookComeBetweenTwo) {
  const struct {
    const char* There;
    int Place;
    const char *Comes, *Numbers;
  } cases[] = {
      {"11t", 1, "1", "1.2.3."},        {"11t", 1, "11", "1.2.3.4."}, {"11t", 2, "1", "1.2.1)"},
      {"11t", 1, "t1", "1.1)2."},       {"11t", 1, "E", "1.E12."},    {"1a1t", 1, "i", "1.a)b)2."},
      {"1a1t", 2, "oo", "1.a)b)c)2."},  {"1a1t", 3, "o", "1.a)2.a)"}, {"KoKt", 2, "1a", "K1K2K3"},
      {"1a1t", 2, "Ko", "1.a)2.a)3."},  {"1a1t", 2, "K", "1.a)2.3."}, {"1t1t", 1, "1", "1.2.3."},
      {"1t1t", 2, "1", "1.2.3."},       {"1a1t", 2, "s", "1.a)2.3."}, {"11HKKt", 1, "K", "1.2.3.K1K2"},
      {"11tK1t", 1, "K", "1.K12.K23."},
  };
  for (const auto& [there, place, comes, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write(there)));
    doc.SetCaretAt(place, 0);
    std::string copy = Write(comes);
    for (size_t at; (at = copy.find("'00.;")) != copy.npos;) copy[at + 3] = ')';
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(copy)));
    EXPECT_EQ(NumbersOf(doc), numbers) << there << place << " " << comes;
  }
}

TEST(Numbers, BeginAnewBelowTheEntryThatComesOnANewLineBehindAnExample) {
  const std::string entry = R"(\pard\plain mot\par\pard\ls1 a\par b\par)";
  std::string other = entry;
  other.replace(other.find(R"(\ls1)"), 4, R"(\ls2)");
  const std::string list = R"({\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid)";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable)" + list + "1}" + list + "2}}" +
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})" + entry +
                            other + "}"));
  doc.Select({{3, 0}, {5, 2}});
  const TPasteData copy = CopySelection(doc);
  doc.SetCaretAt(2, 1, INT32_MAX, cfClearSelection);
  doc.Do.TypeText(u"\r");
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_EQ(NumbersOf(doc), "1.2.1.2.1.2.");
}

TEST(Numbers, GoOnInTheEmptyItemThatWasBegunForAStep) {
  for (const auto& [there, comes, numbers] : {std::tuple("11t", "K", "1.2."),
                                              {"11t", "KoK", "1.2.3."},
                                              {"11t", "L", "1.a)"},
                                              {"11t", "t", "1."},
                                              {"FFt", "E", "F1E1"}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write(there)));
    doc.Do.DeleteText(TFragment{{1, 0}, {1, doc.GetParLength(1) - 1}});
    doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(Write(comes))));
    EXPECT_EQ(NumbersOf(doc), numbers) << there << " " << comes;
  }
}

TEST(Numbers, OfTextThatComesIntoAHeaderTwiceBeginAnew) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Write("t1")));
  TDocBuilder(doc).HeaderFooter(hsHeader, u"h");
  doc.Select({{0, 0}, doc.GetParEndPos(1)});
  const TPasteData copy = CopySelection(doc);
  doc.EditedField = doc.Sections[0]->HeaderFooters[hsHeader];
  for (int i = 0; i < 2; i++) {
    const int last = doc.Pars.Count() - 1;
    doc.SetCaretAt(last, doc.GetParLength(last) - 1, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, copy));
  }
  EXPECT_EQ(NumbersOf(doc), "1.1.1.");
}
