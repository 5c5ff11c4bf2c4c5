/*
 * Checks how lists number their paragraphs and how a number typed as text is recognized. The
 * numbering tests give a document a list, let TDocBuilder append paragraphs that name it by its
 * handle, and read the number texts back, either directly or from NumberPar after RenumberLists.
 * The last two tests need no document: one parses typed text, the other compares bare TAutoList
 * values.
 */
#include <gtest/gtest.h>

#include "tests/helpers/DocBuilder.h"

namespace {

// The numbers of paragraphs on the given levels, "1. a. b. 2.".
std::string Number(TAutoList& list, TDocModel& doc, std::initializer_list<int> levels) {
  TDocBuilder b(doc);
  for (const int level : levels) b.Par(u"x", {{ppList, static_cast<int32_t>(list.Handle())}, {ppListLevel, level}});
  std::string text;
  for (int i = 0; i < doc.Pars.Count(); i++) text += WideToUtf8(doc.Pars[i]->GetListNumberText());
  return text;
}

// In NumberText the characters 0 and 1 are placeholders for the numbers of level 0 and level 1, so
// level 1 shows "1.a". The strings are built from braces because a literal beginning with
// character 0 would end right there.
TAutoList* MakeList(TDocModel& doc) {
  TAutoList* list = doc.NewAutoList();
  list->Levels[0].NumberText = std::u16string{0, u'.'};
  list->Levels[1].NumberText = std::u16string{0, u'.', 1};
  list->Levels[1].NumberStyle = nsLowerLetters;
  return list;
}

}  // namespace

TEST(ListNumbering, LevelsCountAndRestart) {
  struct {
    std::initializer_list<int> levels;
    bool noRestart;
    std::string numbers;
  } cases[] = {
      {{0, 1, 1, 0, 1}, false, "1. 1.a 1.b 2. 2.a "},
      {{0, 1, 1, 0, 1}, true, "1. 1.a 1.b 2. 2.c "},
      {{1, 0}, false, "1.a 2. "},  // what comes first stands under a number that is not shown
  };
  for (const auto& c : cases) {
    TDocModel doc;
    TAutoList* list = MakeList(doc);
    // With levels 0, 1, 1, 0, 1 the last paragraph starts again at "a" below "2."; NoRestart makes
    // it go on from "b" to "c".
    list->Levels[1].NoRestart = c.noRestart;
    EXPECT_EQ(Number(*list, doc, c.levels), c.numbers);
  }
}

TEST(ListNumbering, LegalNumbersAndOtherStyles) {
  TDocModel doc;
  TAutoList* list = MakeList(doc);
  list->Levels[0].NumberStyle = nsUpperRoman;
  list->Levels[0].Start = 4;
  // Legal shows both numbers of this level as Arabic ones, so "IV" and "a" give "4.1", while level
  // 0 itself keeps "IV.".
  list->Levels[1].Legal = true;
  EXPECT_EQ(Number(*list, doc, {0, 1}), "IV. 4.1 ");
  const TPar& par = *doc.Pars[0];
  EXPECT_EQ(doc.ListNumberText(par, 5, nsLeadingZero), u"05");
  EXPECT_EQ(doc.ListNumberText(par, 5, nsBullet), u"");
  list->Levels[1].NumberStyle = nsBullet;
  EXPECT_EQ(doc.BuildLevelNumberText(*list, 1), u"4.");
}

TEST(ListNumbering, TheNumberLooksLikeItsLevelSays) {
  TDocModel doc;
  TAutoList* list = doc.NewAutoList();
  list->SingleLevel = true;
  list->Levels[0].NumberStyle = nsBullet;
  list->Levels[0].NumberText = u"•";
  list->Levels[0].CharFormat = {{cpColor, 255}};
  TDocBuilder(doc)
      .Format({{cpBold, 1}, {cpVertPos, vpSubscript}})
      .Par(u"x", {{ppList, static_cast<int32_t>(list->Handle())}, {ppLeftIndent, 720}});
  doc.RenumberLists();
  // The bullet has the level's colour without the text's bold; the tab behind it is bold again.
  EXPECT_EQ(DumpPar(*doc.Pars[0]->NumberPar),
            "{Color 255}•{Bold 1}{Color -16777216}{tab}  LeftIndent 720  List " + std::to_string(list->Handle()));
  list->Levels[0].NumberStyle = nsArabic;
  doc.RenumberLists();
  EXPECT_EQ(doc.Pars[0]->NumberPar->GetPlainFormat(1)[cpBold], 1);
  EXPECT_EQ(doc.Pars[0]->NumberPar->GetPlainFormat(1)[cpVertPos], vpBaseline) << "an index at the end is the text's";
  doc.Pars[0]->Format.Set(ppList, 0);
  doc.RenumberLists();
  EXPECT_EQ(doc.Pars[0]->NumberPar, nullptr);
}

TEST(Lists, TypedNumbers) {
  using TProposals = std::vector<TTypedListNumber::TProposal>;
  // Ambiguous text gives several proposals: "i." is read as Roman 1 or as the ninth letter, "C)"
  // as 100 or 3. Unpaired brackets, or a number too big for 32 bits, give none.
  struct {
    const char16_t* text;
    TProposals proposals;
  } cases[] = {
      {u"1.", {{0, 1}}},
      {u"10)", {{0, 10}, {22, 10}}},
      {u"05.", {{22, 5}}},
      {u"(iv)", {{2, 4}}},
      {u"i.", {{2, 1}, {4, 9}}},
      {u"C)", {{1, 100}, {3, 3}}},
      {u"AA.", {{3, 27}}},
      {u"(a.", {}},
      {u".", {}},
      {u"x1.", {}},
      {u"99999999999.", {}},
      {u"()", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(ParseTypedListNumber(c.text).Proposals, c.proposals) << WideToUtf8(c.text);
  EXPECT_EQ(ParseTypedListNumber(u"(a)").NumberText, (std::u16string{u'(', 0, u')'}));
}

TEST(Lists, ComparisonAndKind) {
  TAutoList a, b;
  b.Levels[3].Start = 7;
  EXPECT_FALSE(a.Equals(b));
  EXPECT_TRUE(a.Equals(b, TAutoList::AnyStart));
  a.SingleLevel = b.SingleLevel = true;
  EXPECT_TRUE(a.Equals(b));
  EXPECT_EQ(a.GetListKind(), lkNumbers);
  // The result holds places counted from 1: the placeholders are the first and third characters.
  EXPECT_EQ(LevelNumbersFromText(std::u16string{0, u'.', 1, u'.'}), "\x01\x03");
}
