// Minutes that come into a report whole keep their numbers. What moves on from there counts where it stands.
#include "editing/places/Outline.h"
#include "tests/formats/PasteOutlines.h"

namespace {

// Chapters C, decisions D and text "t". The styles of both texts have the same names; the numbers of each level are
// given as \levelnfc and \leveltext.
std::string Write(const std::string& chapters, const std::string& decisions, std::string_view pars) {
  // Decisions stay on the second level even if chapters have no numbers; the first level then
  // exists with an empty text.
  const std::string outer = chapters.empty() ? "" : R"(\ls1)", inner = R"(\ls1\ilvl1)";
  // Because of \levelnorestart1 decisions run on past chapters: R1 and R2 in the first, R3 in the
  // second.
  std::string rtf = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0)" + outer + R"( heading 1;}{\s2\outlinelevel1)" +
                    inner + R"( heading 2;}}{\*\listtable{\list{\listlevel\levelstartat1)" +
                    (chapters.empty() ? R"(\levelnfc255{\leveltext\'00;})" : chapters) +
                    R"(}{\listlevel\levelstartat1\levelnfc0\levelnorestart1)" + decisions +
                    R"(}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})";
  for (const char par : pars) {
    const std::string format = par == 'C'   ? R"(\s1\outlinelevel0)" + outer
                               : par == 'D' ? R"(\s2\outlinelevel1)" + inner
                                            : "";
    // The length so far makes the text of each paragraph different, so that a dump tells them
    // apart.
    rtf += R"(\pard\plain)" + format + " " + par + std::to_string(rtf.size()) + R"(\par)";
  }
  return rtf + "}";
}

const std::string Report = Write(R"(\levelnfc1{\leveltext\'02\'00.;})", R"({\leveltext\'02R\'01;})", "CDDCDt"),
                  Minutes = Write("", R"({\leveltext\'02M\'01;})", "CDtDtCt"),
                  Numbered = Write(R"(\levelnfc0{\leveltext\'02\'00.;})", R"({\leveltext\'02M\'01;})", "CDCt");

void Insert(TDoc& doc, const std::string& rtf) {
  // At the start of the last paragraph, so that what comes stands in front of it, and a second
  // insertion behind the first.
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(rtf)));
}

// A decision with its text goes in front of a paragraph, in the text or on the map.
void Move(TDoc& doc, int first, int place, bool onMap) {
  if (!onMap) {
    // Exactly one paragraph of text goes along, so each decision has to have one.
    doc.Select({{first, 0}, {first + 2, 0}});
    return CopySelectionTo(doc, {place, 0}, true);
  }
  const std::vector<THeading> headings = ListHeadings(doc);
  // Gives headings.size() for a paragraph that is no heading, so on the map both first and place
  // have to be headings.
  const auto indexOf = [&](int par) {
    return static_cast<int>(std::ranges::find(headings, par, &THeading::Par) - headings.begin());
  };
  TOutline outline(doc, headings, BodyText);
  outline.SelectOnly(indexOf(first));
  outline.MoveBefore(indexOf(place));
}

// Chapters with these titles; each * is a decision with its text. "Proces" has the style of titles.
std::string WriteChapters(const std::vector<std::string>& chapters) {
  std::string rtf =
      R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}{\s2\outlinelevel1\ls1 heading 2;}{\s3 Title;}})"
      R"({\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02D\'00;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  for (const std::string& chapter : chapters) {
    // Without a * this is the whole length, and no decision follows.
    const size_t end = std::min(chapter.find('*'), chapter.size());
    rtf += chapter.starts_with("Proces") ? R"(\pard\plain\s3 )" : R"(\pard\plain\s1\outlinelevel0 )";
    rtf += chapter.substr(0, end) + R"(\par)";
    for (size_t i = end; i < chapter.size(); i++) rtf += R"(\pard\plain\s2\outlinelevel1\ls1 d\par\pard\plain x.\par)";
  }
  return rtf + "}";
}

}  // namespace

TEST(NumbersOfInsertedTexts, AreThoseOfTheReportForDecisionsThatGoThereAndTheirOwnAgainForThoseThatComeBack) {
  for (const bool onMap : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Report));
    Insert(doc, Minutes);
    // Taken after the insertion, since the moves alone are undone to come back to it.
    const std::string before = DumpDocument(doc);
    ASSERT_EQ(NumbersOf(doc), "I.R1R2II.R3M1M2");
    // The report is at 0 to 4, the minutes at 5 to 11. The decision at 6 goes in front of chapter
    // II and becomes R3, the old R3 becomes R4, and the one left in the minutes begins with M1.
    // Each further move counts paragraphs as the one before left them.
    Move(doc, 6, 3, onMap);
    EXPECT_EQ(NumbersOf(doc), "I.R1R2R3II.R4M1") << onMap;
    Move(doc, 8, 5, onMap);
    EXPECT_EQ(NumbersOf(doc), "I.R1R2R3R4II.R5") << onMap;
    // The minutes have no decision left by now, and still the one that comes back shows M1.
    Move(doc, 3, 10, onMap);
    EXPECT_EQ(NumbersOf(doc), "I.R1R2R3II.R4M1") << onMap;
    Move(doc, 3, 8, onMap);
    EXPECT_EQ(NumbersOf(doc), "I.R1R2II.R3M1M2") << onMap;
    while (doc.UndoSteps.size() > 1 && doc.UndoIndex > 0) doc.Undo();
    EXPECT_EQ(DumpDocument(doc), before);
  }
}

TEST(NumbersOfInsertedTexts, GoOnWithThoseOfTheLastOneThatLooksAlike) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(Report));
  Insert(doc, Numbered);
  Insert(doc, Numbered);
  // Without gaps "1.M12.3.M24." reads as 1., M1, 2., 3., M2, 4.: the second text goes on from the
  // first, not from the report.
  EXPECT_EQ(NumbersOf(doc), "I.R1R2II.R31.M12.3.M24.");
}

TEST(NumbersOfInsertedTexts, AreThoseOfTheRowInFrontOnceChaptersHaveMixedThem) {
  const std::string decisions = R"({\leveltext\'02M\'01;})",
                    offer = Write(R"(\levelnfc1{\leveltext\'02\'00.;})", decisions, "CtCtt"),
                    other = Write(R"(\levelnfc0{\leveltext\'02\'00.;})", decisions, "CtCt");
  std::string titled = other;
  // Goes in front of the first paragraph: big letters without a style, a level or a number.
  titled.insert(titled.find(R"(\pard)"), R"(\pard\plain\fs60 Offre\par)");
  // The chapters of other land at 4 and 6. Once a chapter crosses between the rows, I. II. and 1.
  // 2. are mixed and all count as I. to IV. Two of the same row that change places keep 1.2., and
  // below a title the chapter left behind begins with 1. again.
  const struct {
    const std::string& Inserted;
    int Moved, Before;
    const char* Numbers;
  } cases[] = {{other, 4, 2, "I.II.III.IV."},
               {other, 2, 6, "I.II.III.IV."},
               {other, 6, 4, "I.II.1.2."},
               {titled, 5, 2, "I.II.III.1."}};
  for (const auto& [inserted, moved, before, numbers] : cases) {
    for (const bool onMap : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(offer));
      Insert(doc, inserted);
      ASSERT_EQ(NumbersOf(doc), "I.II.1.2.");
      Move(doc, moved, before, onMap);
      EXPECT_EQ(NumbersOf(doc), numbers) << moved << " " << onMap;
      doc.Undo();
      EXPECT_EQ(NumbersOf(doc), "I.II.1.2.");
    }
  }
}

// Each of the minutes begins anew, the subjects of a report don't.
TEST(NumbersOfInsertedTexts, SayNothingOfTheReport) {
  const std::vector<std::vector<std::string>> minutes[] = {
      {{"Points**", "Divers"}, {"Points**", "Divers"}},
      {{"Conseil du 14 janvier 2026**", "Divers"}, {"Conseil du 8 avril 2026**", "Divers"}},
      {{"Proces 1**"}, {"Proces 2**"}}};
  for (const auto& texts : minutes) {
    for (const bool onMap : {false, true}) {
      if (onMap && texts[0][0].starts_with("Proces")) continue;  // which isn't on the map
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(WriteChapters({"Routes", "Budget", "Divers", "Fin"})));
      // Each text lands in front of "Fin", behind the one before.
      for (const auto& text : texts) Insert(doc, WriteChapters(text));
      ASSERT_EQ(NumbersOf(doc), "D1D2D1D2");
      // Counts from 0 and only paragraphs with a list, since for others the right side of || isn't
      // reached.
      const auto find = [&](int decision) {
        int par = 0;
        while (!doc.Pars[par]->GetList() || decision-- > 0) par++;
        return par;
      };
      // The first match counts, so "Divers" is the one of the report, which stands above the
      // minutes.
      const auto titled = [&](const std::string& title) {
        int par = 0;
        while (!doc.Pars[par]->GetText().starts_with(Utf8ToWide(title))) par++;
        return par;
      };
      // The moves follow one another in the same document. Call the decisions a b and c d. First c
      // goes below Budget and shows D1, a and b stay D1D2, and d, now first in its minutes,
      // becomes D1. After the third move a and d are below Routes and c below Budget, which run on
      // as D1D2D3, while b is alone in its minutes with D1.
      const struct {
        int Number;
        const char* Before;  // empty for the minutes
        const char* Numbers;
      } moves[] = {{2, "Divers", "D1D1D2D1"},
                   {1, "Budget", "D1D2D1D1"},
                   {3, "Budget", "D1D2D3D1"},
                   {3, "", "D1D2D3D4"},
                   {0, "Divers", "D1D2D3D4"}};
      for (const auto& [number, before, numbers] : moves) {
        Move(doc, find(number), titled(*before ? before : texts[0][0].substr(0, 6)), onMap);
        EXPECT_EQ(NumbersOf(doc), numbers) << texts[0][0] << " " << onMap << " " << before;
      }
    }
  }
}

TEST(NumbersOfInsertedTexts, BeginWithThatOfTheirFirstDecision) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 Rapport\par\par})"));
  Insert(doc, R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}{\s2\outlinelevel1\ls1 heading 2;}})"
              R"({\*\listtable{\list\listsimple{\listlevel\levelnfc0\levelstartat25{\leveltext\'02D\'00;}}\listid1}})"
              R"({\*\listoverridetable{\listoverride\listid1\ls1}}\pard\s1\outlinelevel0 a\par b\par)"
              R"(\pard\plain\s2\outlinelevel1\ls1{\listtext D25\tab}c\par\pard\plain x\par})");
  const std::vector<THeading> headings = ListHeadings(doc);
  // The last heading is c, since x has no level. The text of a heading has its number in front,
  // here the start of the inserted list.
  EXPECT_EQ(headings.back().Text.substr(0, 3), u"D25");
}

// The only one that showed that they go on past chapters moves, and another list begins anew further down.
TEST(NumbersOfInsertedTexts, GoOnPastChaptersAsTheirListDidBefore) {
  std::string rtf = WriteChapters({"Budget**", "Voirie", "Routes*", "Points*"});
  // The text has to occur, as replace throws when at is npos.
  const auto replace = [&rtf](size_t at, const std::string& text, const std::string& by) {
    rtf.replace(at, text.size(), by);
  };
  // Puts the decision of Points, the last one, into list 2, which the next two replacements
  // define.
  replace(rtf.rfind(R"(\ls1 d)"), R"(\ls1)", R"(\ls2)");
  replace(rtf.find(R"(\ls1}})"), R"(\ls1}})", R"(\ls1}{\listoverride\listid2\ls2}})");
  replace(rtf.find(R"(\listid1}})"), R"(\listid1}})",
          R"(\listid1}{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02D\'00;}}\listid2}})");
  for (const bool onMap : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    ASSERT_EQ(NumbersOf(doc), "D1D2D3D1");
    // Paragraph 7 is the decision of Routes, which goes to Voirie. It must stay D3 although the
    // one left below a later chapter, that of Points, shows D1, for that has a list of its own.
    Move(doc, 7, 6, onMap);
    EXPECT_EQ(NumbersOf(doc), "D1D2D3D1") << onMap;
  }
}
