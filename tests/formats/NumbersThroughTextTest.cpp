// A single chapter doesn't show whether its numbers run on in the next one: what does the definition of their list say?
#include "formats/paste/Copy.h"
#include "tests/formats/PasteOutlines.h"

namespace {

// Each letter is a paragraph: H a heading without number and C one of the outer level, "I."; D a heading of the inner
// level, "d" one of another list that says the same, P a numbered paragraph and "t" text.
std::string Write(const std::string& innerLevel, std::string_view pars) {
  std::string rtf = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}{\s2\outlinelevel1 heading 2;}})"
                    R"({\*\listtable)";
  for (const char* id : {"1", "2"})
    rtf += R"({\list{\listlevel\levelnfc1\levelstartat1{\leveltext\'02\'00.;}}{\listlevel\levelnfc0\levelstartat1)" +
           innerLevel + R"(}\listid)" + id + "}";
  rtf += R"(}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})";
  const std::map<char, const char*> formats = {{'H', R"(\s1\outlinelevel0)"},
                                               {'C', R"(\s1\outlinelevel0\ls1)"},
                                               {'D', R"(\s2\outlinelevel1\ls1\ilvl1)"},
                                               {'d', R"(\s2\outlinelevel1\ls2\ilvl1)"},
                                               {'P', R"(\ls1\ilvl1)"},
                                               {'t', ""}};
  for (const char par : pars) rtf += R"(\pard\plain)" + std::string(formats.at(par)) + R"( xy\par)";
  return rtf + "}";
}

}  // namespace

TEST(NumbersThroughText, RunOnIntoAChapterThatComesWhereTheirListSaysSo) {
  const std::string year = R"({\leveltext\'05D26-\'01;})", word = R"({\leveltext\'02D\'01;})",
                    step = R"({\leveltext\'02\'01.;})", endless = R"(\levelnorestart1)" + step;
  const struct {
    std::string InnerLevel;
    const char *There, *Comes, *Numbers, *Start = "";  // of what comes
  } cases[] = {
      {year, "HDD", "HDD", "D26-1 D26-2 D26-3 D26-4 "},
      {year, "HP", "HPHP", "D26-1 D26-2 D26-3 "},
      {year, "HDHd", "HD", "D26-1 D26-1 D26-1 "},  // its chapters say something else
      {word, "HDD", "HDD", "D1 D2 D3 D4 "},        // behind outer items it would begin anew
      {word, "CDD", "CDD", "I. D1 D2 II. D1 D2 "},
      {year, "CD", "CDD", "I. D26-1 II. D26-2 D26-3 ", R"(\levelstartat2)"},  // the next meeting
      {endless, "HDD", "HDD", "1. 2. 3. 4. "},
      {step, "HDD", "HDD", "1. 2. 1. 2. "},
  };
  for (const auto& [level, there, comes, numbers, start] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(Write(level, there + std::string("t"))));
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(Write(start + level, comes))));
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase(shown, u'\t');
    EXPECT_EQ(WideToUtf8(shown), numbers) << there << " " << comes;
  }
}

TEST(NumbersThroughText, KeepTheirWordsWhereNoHeadingOfTheirLevelIsYet) {
  TDoc minutes, report;
  ASSERT_TRUE(minutes.LoadBytes(Write(R"({\leveltext\'05D26-\'01;})", "HDtDt")));
  ASSERT_TRUE(report.LoadBytes(Write(R"({\leveltext\'03\'00.\'01;}{\levelnumbers\'01\'03;})", "CtCt")));
  minutes.Select({{1, 0}, {3, 0}});
  report.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(report, CopySelection(minutes)));
  EXPECT_EQ(NumbersOf(report), "I.D26-1II.");
}
