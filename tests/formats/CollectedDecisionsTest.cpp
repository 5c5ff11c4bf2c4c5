// Decisions that come out of the minutes of several meetings count in the order of the text to which they come,
// whichever came first, and the articles of each begin with 1.
#include "formats/paste/Copy.h"
#include "tests/formats/PasteOutlines.h"

namespace {

// How a decision gets its number: through the style of a heading, through a style without outline
// level, or through the paragraph alone. The values run from 0 to 2 because a test casts the
// remainder of a division by 3 to this type.
enum TDecisionKind : uint8_t { dkHeading, dkStyle, dkByHand };

// Two chapters, the first with three decisions "D04" of four paragraphs, whose articles are of the same list or not.
std::string Minutes(int start, TDecisionKind kind, bool isOneList) {
  // Gives the list to the style that the decisions use and an empty string to the other one. With
  // dkByHand both styles stay without a list, and the number comes from the \ls1 that the decision
  // paragraphs carry in any case.
  const auto listOf = [&](TDecisionKind style) { return std::string(kind == style ? R"(\ls1)" : ""); };
  std::string rtf = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}{\s2\outlinelevel1)" +
                    listOf(dkHeading) + R"( heading 2;}{\s3)" + listOf(dkStyle) +
                    R"( Decision;}}{\*\listtable{\list{\listlevel\levelnfc22\levelstartat)" + std::to_string(start) +
                    R"({\leveltext\'02D\'00;}}{\listlevel\levelnfc0\levelstartat1{\leveltext\'02A\'01;}}\listid1})";
  // Three simple lists, one for the articles of each decision, so that these begin anew without a
  // higher level. They are declared even when isOneList leaves them unused.
  for (const char* id : {"2", "3", "4"})
    rtf +=
        R"({\list\listsimple{\listlevel\levelnfc0\levelstartat1{\leveltext\'02A\'00;}}\listid)" + std::string(id) + "}";
  rtf += R"(}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}{\listoverride\listid3\ls3})"
         R"({\listoverride\listid4\ls4}}\pard\plain\s1\outlinelevel0 x\par)";
  // Paragraph 0 is the first chapter, so the decisions begin at 1, 5 and 9 and the second chapter
  // is 13. The positions in the tests rest on this count. With isOneList the articles are the
  // inner level of list 1 and begin anew because a decision of the outer level precedes them.
  for (const char* own : {R"(\ls2)", R"(\ls3)", R"(\ls4)"}) {
    const std::string article = R"(\pard\plain)" + std::string(isOneList ? R"(\ls1\ilvl1)" : own) + R"( x.\par)";
    rtf += R"(\pard\plain)" +
           std::string(kind == dkHeading ? R"(\s2\outlinelevel1)"
                       : kind == dkStyle ? R"(\s3)"
                                         : "") +
           R"(\ls1 x\par\pard\plain x.\par)" + article + article;
  }
  return rtf + R"(\pard\plain\s1\outlinelevel0 x\par\pard\plain x.\par})";
}

// A subject takes two paragraphs, its heading at 2 * i and a line of text at 2 * i + 1. What is
// decided on subject i therefore goes in front of paragraph 2 * i + 2, as long as nothing was
// inserted before it.
std::string Report(int subjects) {
  std::string rtf = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  for (int i = 0; i < subjects; i++) rtf += R"(\pard\plain\s1\outlinelevel0 x\par\pard\plain x.\par)";
  return rtf + "}";
}

// Chapters C and decisions D with a list of two levels for both, where the decisions begin with `start`.
std::string Chapters(const std::string& chapters, const std::string& decisions, int start, bool isByHand,
                     std::string_view pars) {
  // The paragraphs carry the list directly in both cases; isByHand just takes it out of the
  // styles. With empty `chapters` the outer level has neither a number nor a text, and the
  // chapters aren't in the list, but the decisions still are on its inner level.
  const std::string outer = chapters.empty() ? "" : R"(\ls1)", inner = R"(\ls1\ilvl1)";
  std::string rtf = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0)" + (isByHand ? "" : outer) +
                    R"( heading 1;}{\s2\outlinelevel1)" + (isByHand ? "" : inner) +
                    R"( heading 2;}}{\*\listtable{\list{\listlevel\levelstartat1)" +
                    (chapters.empty() ? R"(\levelnfc255{\leveltext\'00;})" : R"(\levelnfc0)" + chapters) +
                    R"(}{\listlevel\levelnfc0\levelstartat)" + std::to_string(start) + decisions +
                    R"(}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})";
  // A letter makes two paragraphs, the numbered one and a line of text, so "CDD" takes up
  // paragraphs 0 to 5.
  for (const char par : pars)
    rtf += R"(\pard\plain)" + (par == 'C' ? R"(\s1\outlinelevel0)" + outer : R"(\s2\outlinelevel1)" + inner) +
           R"( x\par\pard\plain x.\par)";
  return rtf + "}";
}

}  // namespace

// In each way of the minutes, and where those of each meeting have another one.
TEST(CollectedDecisions, CountInTheOrderOfTheText) {
  // The remainder by 3 is the kind and the next bit tells whether there is one list, which makes
  // six ways. Ways 0 to 5 are the same for the three meetings. From 6 on the subject is added: way
  // 7 gives 7, 8 and 9, thus dkStyle and dkByHand with own lists, then dkHeading with one list.
  for (int way = 0; way < 12; way++) {
    const int next = way / 6;
    // Sorted at the start, as next_permutation reports the end when it comes back to the sorted
    // order; so the six orders of pasting are tried.
    std::vector<int> order = {0, 1, 2};
    do {
      TDoc report;
      ASSERT_TRUE(report.LoadBytes(Report(4)));
      std::set<int> there;
      for (const int subject : order) {
        const int own = way + next * subject;
        TDoc minutes;
        // The starts are 10, 1 and 4 for subjects 0, 1 and 2. The decisions taken from them are
        // thus D10, D02 and D06 in their minutes, and none of these numbers may survive in the
        // report.
        ASSERT_TRUE(minutes.LoadBytes(
            Minutes(subject == 1 ? 1 : 10 - subject * 3, static_cast<TDecisionKind>(own % 3), own / 3 % 2 == 1)));
        minutes.Select({{1 + 4 * subject, 0}, {5 + 4 * subject, 0}});
        // Counts the decisions already pasted for earlier subjects, as each of them has moved the
        // place down by four paragraphs. For subject 2 with only subject 0 there, the caret goes
        // to 2 + 4 + 4 = 10, the heading of the fourth subject.
        const auto inFront = std::distance(there.begin(), there.lower_bound(subject));
        report.SetCaretAt(2 + 2 * subject + 4 * static_cast<int>(inFront), 0);
        ASSERT_TRUE(Paste(report, CopySelection(minutes)));
        there.insert(subject);
      }
      EXPECT_EQ(NumbersOf(report), "D01A1A2D02A1A2D03A1A2") << way << ": " << order[0] << order[1] << order[2];
    } while (std::ranges::next_permutation(order).found);
  }
}

TEST(CollectedDecisions, GoFromWholeMinutesToSubjects) {
  for (const TDecisionKind kind : {dkHeading, dkStyle, dkByHand}) {
    TDoc report;
    ASSERT_TRUE(report.LoadBytes(Report(2)));
    // The second minutes begin with 4 and the first have three decisions, so the numbers go on to
    // D06 across both.
    for (const int start : {1, 4}) {
      report.SetCaretAt(report.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(report, TPasteData::FromRtf(Minutes(start, kind, false))));
    }
    const std::string all = "D01A1A2D02A1A2D03A1A2D04A1A2D05A1A2D06A1A2";
    EXPECT_EQ(NumbersOf(report), all) << kind;
    // The moves follow one another in the same report, so an index counts in the text as the
    // earlier moves left it. Four paragraphs, a decision with its text and articles, go to the end
    // of the first subject. As they are moved and not copied, there remain six decisions.
    for (const int decision : {8, 19, 12}) {
      report.Select({{decision, 0}, {decision + 4, 0}});
      CopySelectionTo(report, {2, 0}, true);
      EXPECT_EQ(NumbersOf(report), all) << kind << " " << decision;
    }
  }
}

TEST(CollectedDecisions, OfAWholeListGoOnInTheMiddleOfAnotherThatRunsPastChapters) {
  TDoc doc;
  const std::string item = R"(\pard\ls)", end = R"( x\par)", chapter = R"(\pard\plain\outlinelevel0 H\par)";
  // A chapter and two items, three paragraphs in all. The chapters have no number, and the list
  // runs on past them: the first two groups are 1, 2 and 3, 4.
  const auto items = [&](const char* list) { return chapter + item + list + end + item + list + end; };
  std::string lists;
  for (const char* id : {"1", "2"})
    lists += std::string(R"({\list\listsimple{\listlevel\levelnfc0{\leveltext\'0bD\'e9cision \'00;})") +
             R"({\levelnumbers\'0a;}}\listid)" + id + "}";
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable)" + lists + R"(}{\*\listoverridetable{\listoverride\listid1\ls1})" +
                            R"({\listoverride\listid2\ls2}})" + items("1") + items("1") + items("2") +
                            R"(\pard\plain z\par})"));
  // Moves the third group, which is 1 and 2 of the other list, between the first two. It has to
  // become 3 and 4, and the group behind it 5 and 6.
  doc.Select({{6, 0}, {9, 0}});
  CopySelectionTo(doc, {3, 0}, true);
  std::u16string numbers;
  for (int par = 0; par < 9; par++) numbers += doc.Pars[par]->GetListNumberText();
  // Leaves the digits, so that the word in the number text doesn't matter. Paragraph 9, the
  // closing one, is outside the loop.
  std::erase_if(numbers, [](char16_t c) { return c < u'0' || c > u'9'; });
  EXPECT_EQ(numbers, u"123456");
}

TEST(CollectedDecisions, BeginTheirArticlesAnewWhereSomeStayBehind) {
  for (const TDecisionKind kind : {dkHeading, dkStyle, dkByHand}) {
    TDoc minutes;
    ASSERT_TRUE(minutes.LoadBytes(Minutes(1, kind, false)));
    // Takes the first decision with its text and first article, but leaves its second article,
    // paragraph 4, and moves it behind the third decision. The article left behind becomes A1 in
    // front of D01, and the one that went along is A1 under D03.
    minutes.Select({{1, 0}, {4, 0}});
    CopySelectionTo(minutes, {13, 0}, true);
    EXPECT_EQ(NumbersOf(minutes), "A1D01A1A2D02A1A2D03A1") << kind;
  }
}

TEST(CollectedDecisions, KeepTheirArticlesWhenSomeOfSeveralChaptersGoTogether) {
  std::string lists =
      R"({\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}{\listlevel\levelnfc0{\leveltext\'02.\'01;}}\listid9})";
  std::string overrides = R"({\listoverride\listid9\ls9})", text;
  for (int i = 1; i <= 4; i++) {
    const std::string id = std::to_string(i);
    lists += R"({\list\listsimple{\listlevel\levelnfc0\levelstartat1{\leveltext\'02A\'00;}}\listid)" + id + "}";
    overrides += R"({\listoverride\listid)" + id + R"(\ls)" + id + "}";
    // Odd numbers open a chapter, so there are two chapters with two decisions each. Chapters are
    // 0 and 9; the decisions are at 1, 5, 10 and 14, with the articles of a list of their own. A
    // chapter shows "1." and a decision ".1", which reads "1..1" when joined.
    if (i % 2 == 1) text += R"(\pard\plain\outlinelevel0\ls9 x\par)";
    text += R"(\pard\plain\outlinelevel1\ls9\ilvl1 x\par\pard\plain x.\par\ls)" + id + R"( x.\par x.\par)";
  }
  TDoc report;
  ASSERT_TRUE(
      report.LoadBytes(R"({\rtf1{\*\listtable)" + lists + R"(}{\*\listoverridetable)" + overrides + "}" + text + "}"));
  ASSERT_EQ(NumbersOf(report), "1..1A1A2.2A1A22..1A1A2.2A1A2");
  // Selects the first decision of both chapters, the earlier range being remembered before the
  // other is added. The target is the end of the second range: the third decision stays in place,
  // and the first one joins it in chapter 2, whose decisions become .1, .2 and .3.
  report.Select({{1, 0}, {5, 0}});
  report.RememberSelection();
  report.Select({{10, 0}, {14, 0}}, slAdd);
  CopySelectionTo(report, {14, 0}, true);
  EXPECT_EQ(NumbersOf(report), "1..1A1A22..1A1A2.2A1A2.3A1A2");
}

// Also where there is only one, and whatever they were called where they come from.
TEST(CollectedDecisions, AreCalledAsOthersAtThePlaceWhenTheirChaptersComeAlong) {
  const std::string year = R"({\leveltext\'05D26-\'01;})";
  const struct {
    std::string Chapters, Decisions;
    int Count;  // of paragraphs that are copied
    const char* Numbers;
  } cases[] = {{"", year, 10, "D26-5D26-6D26-7D26-8"},  // two chapters
               {"", year, 6, "D26-5D26-6D26-7"},
               {"", R"({\leveltext\'02\'01.;})", 6, "D26-5D26-6D26-7"},
               {R"({\leveltext\'01\'00;})", R"({\leveltext\'03\'00.\'01;})", 6, "D26-5D26-6D26-7"}};
  for (const auto& [chapters, decisions, count, numbers] : cases) {
    // The lower bit takes the list out of the styles of the source, the higher one out of those of
    // the minutes, so four combinations are tried.
    for (const int way : {0, 1, 2, 3}) {
      TDoc source, minutes;
      ASSERT_TRUE(source.LoadBytes(Chapters(chapters, decisions, 1, way % 2 == 1, "CDDCDC")));
      ASSERT_TRUE(minutes.LoadBytes(Chapters("", year, 5, way / 2 == 1, "CD")));
      // Ten paragraphs hold two chapters and three decisions, six hold one chapter and two
      // decisions. After the D26-5 that is there, they end with D26-8 or D26-7, although the
      // source counts from 1.
      source.Select({{0, 0}, {count, 0}});
      minutes.SetCaretAt(minutes.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(minutes, CopySelection(source)));
      EXPECT_EQ(NumbersOf(minutes), numbers) << decisions << " " << way;
    }
  }
}

TEST(CollectedDecisions, TakeTheLevelOfTheirStyleAtThePlaceWhereTheyHadAnInnerOneByHand) {
  TDoc source, minutes;
  std::string there = Minutes(1, dkHeading, true);
  const std::string_view number = R"(\'02D)";
  // Changes the text of the outer level alone, as the articles have "A" after the same length. The
  // length grows from 2 to 5 for "D26-" and the number.
  there.replace(there.find(number), number.size(), R"(\'05D26-)");
  ASSERT_TRUE(source.LoadBytes(Chapters("", R"({\leveltext\'02\'01.;})", 1, true, "CDDC")));
  ASSERT_TRUE(minutes.LoadBytes(there));
  source.Select({{0, 0}, {6, 0}});
  // In front of the second chapter. In the source the decisions are on the inner level, which
  // belongs to the articles here; they must become D26-04 and D26-05 and not go on as A3 and A4.
  minutes.SetCaretAt(13, 0);
  ASSERT_TRUE(Paste(minutes, CopySelection(source)));
  EXPECT_EQ(NumbersOf(minutes), "D26-01A1A2D26-02A1A2D26-03A1A2D26-04D26-05");
}
