// Paragraphs go into lists and out of them, and lists change.
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/PastedLists.h"
#include "tests/editing/UndoneDoc.h"

using std::string_literals::operator""s;

namespace {

TAutoList Numbers(bool singleLevel = true) {
  TAutoList list;
  list.SingleLevel = singleLevel;
  for (size_t i = 0; i < list.Levels.size(); i++) {
    list.Levels[i].NumberText = {static_cast<char16_t>(i), u'.'};
    list.Levels[i].ParFormat = {{ppFirstIndent, -360}, {ppLeftIndent, 720 + 360 * static_cast<int>(i)}};
  }
  return list;
}

TAutoList Clauses() {  // 1. 1.1. 1.1.1.
  TAutoList list = Numbers(false);
  for (size_t i = 1; i < list.Levels.size(); i++)
    list.Levels[i].NumberText = list.Levels[i - 1].NumberText + list.Levels[i].NumberText;
  return list;
}

// "1. 2. -": the number of each paragraph.
std::string Labels(TUndoneDoc& doc) {
  std::string labels;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const std::u16string number = doc.Pars[par]->GetList() ? doc.Pars[par]->GetListNumberText() : u"-";
    labels += (par ? " " : "") + WideToUtf8(number.substr(0, number.find_first_of(u" \t")));
  }
  return labels;
}

}  // namespace

TEST(ListEditing, NumbersAloneInNarrowCellsStandAtTheirEdge) {
  for (const int32_t width : {567, 3000}) {
    TUndoneDoc doc;
    TRowFormat row;
    row.Cells.resize(2);
    row.Cells[0].RightEdge = width;
    row.Cells[1].RightEdge = 6000;
    TDocBuilder(doc).Row({u"", u"a"}, row).Row({u"", u"b"}, row).Par();
    doc.PaginateAll();
    TAutoList list;
    list.SingleLevel = true;
    list.Levels[0].ParFormat = {{ppLeftIndent, 720}, {ppFirstIndent, -360}};
    doc.Selection = TCompoundFragment(doc.GetCellRange(0));
    doc.Selection.Add(doc.GetCellRange(3));
    doc.Do.ApplyAutoList(list);
    ASSERT_TRUE(doc.Pars[0]->GetList() && doc.Pars[3]->GetList());
    EXPECT_EQ(doc.Pars[3]->Format[ppLeftIndent], width < 1000 ? 0 : 720);
  }
}

TEST(ListEditing, TypedBulletsAndNumbersGo) {
  TUndoneDoc doc;
  TDocBuilder build(doc);
  build.Field(fkBookmark, 0, u"b", u"1. un").Par().Par(u"* deux").Par(u"*trois").Par().Par(u"(i)\tcinq");
  build.Par(u"aaaaaaaaaaaaa. six");
  doc.MarkPars(0, 5);
  doc.Act([&] { doc.Do.ApplyAutoList(Numbers()); });
  EXPECT_EQ(doc.Text(), "un|deux|*trois||cinq|aaaaaaaaaaaaa. six|");
  EXPECT_EQ(Labels(doc), "1. 1. 2. - 1. 2.");
  ASSERT_TRUE(doc.FindBookmark(u"b"));
  EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(u"b")), MakeParFragment(0, 0, 2));
  EXPECT_EQ(doc.Selection, TCompoundFragment({{0, 0}, doc.GetParEndPos(5)}));
}

TEST(ListEditing, TheCaretStaysInItsWordWhenATypedBulletGoes) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"* deux");
  doc.PutCaret(0, 4);
  doc.Do.ApplyAutoList(Numbers());
  EXPECT_EQ(doc.Caret, (TDocPos{0, 2}));
}

TEST(ListEditing, ASelectionThatEndsInATypedNumberStillReachesItsItem) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"1. un").Par(u"2. deux");
  doc.Selection = TCompoundFragment({{0, 4}, {1, 2}});
  doc.Do.ApplyAutoList(Numbers());
  EXPECT_EQ(doc.Selection, TCompoundFragment({{0, 1}, {1, 1}}));
}

TEST(ListEditing, ATypedNumberGoesWhereAStyleSaysTheSame) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"1. un").Par(u"deux").Par(u"3. trois").Par(u"2. quatre").Par(u"5 pommes");
  TDocBuilder(doc).Par(u"ARTICLE 6 \u2013 six").Par(u"Article 7.1 sept");
  TAutoList& articles = *doc.NewAutoList();
  articles.AssignLevels(Numbers());
  articles.Levels[0].NumberText = u"Article "s + u'\0';
  doc.Styles.NewStyle()->ParFormat.Set(ppList, static_cast<int32_t>(articles.Handle()));
  doc.MarkPars(0, 6);
  doc.Act([&] { doc.Do.ApplyStyle(doc.Styles.Count() - 1); });
  EXPECT_EQ(doc.Text(), "un|deux|trois|2. quatre|5 pommes|six|Article 7.1 sept|");
}

TEST(ListEditing, OnlyWhatCountsIsANumber) {
  const std::pair<std::vector<const char16_t*>, const char*> cases[] = {
      {{u"M. Benali", u"Mme Roy", u"C. Martin"}, "M. Benali|Mme Roy|C. Martin|"},
      {{u"A. Martin", u"A. Petit"}, "A. Martin|A. Petit|"},
      {{u"A. Martin"}, "A. Martin|"},
      {{u"1945. Fin"}, "1945. Fin|"},
      {{u"A. un", u"B. deux"}, "un|deux|"},
      {{u"1. un", u"a) deux", u"b) trois", u"2. quatre", u"a) cinq"}, "un|deux|trois|quatre|cinq|"},
      {{u"a) un", u"i. deux", u"ii. trois", u"b) quatre"}, "un|deux|trois|quatre|"},
      {{u"1. un", u"\ta) deux", u"\t- trois", u"  quatre"}, "un|deux|trois|  quatre|"},
      {{u"1. un", u"1.1 deux", u"1.2. trois", u"1.2.1\tquatre", u"2. cinq"}, "un|deux|trois|quatre|cinq|"},
      {{u"1.1 un", u"1.2 deux"}, "un|deux|"},
      {{u"1.1 million"}, "1.1 million|"},
      {{u"3.1. un"}, "un|"},
      {{u"1. un", u"1.1. deux", u"1.3. trois"}, "un|deux|trois|"},
      {{u"M. Petit", u"N. Roy"}, "M. Petit|N. Roy|"},
      {{u"1998. un", u"1999. deux"}, "1998. un|1999. deux|"},
      {{u"p. 7 et suivantes"}, "p. 7 et suivantes|"},
      {{u"3. un"}, "un|"},
      {{u"1. un", u"2. deux", u"4. trois"}, "un|deux|trois|"},
      {{u"1 un", u"1.1 deux", u"1.2 trois", u"2 quatre"}, "un|deux|trois|quatre|"},
      {{u"1. un", u"2 pommes"}, "un|2 pommes|"},
      {{u"3 kg de farine", u"3.5 kg de sucre"}, "3 kg de farine|3.5 kg de sucre|"},
      {{u"1. un", u"3.5 kg de farine", u"2. deux"}, "un|3.5 kg de farine|deux|"},
      {{u"1. un", u"1.05 m", u"1.1.2025 au soir"}, "un|1.05 m|1.1.2025 au soir|"}};
  for (const auto& [pars, text] : cases) {
    TUndoneDoc doc;
    for (const char16_t* par : pars) TDocBuilder(doc).Par(par);
    doc.MarkPars(0, static_cast<int>(pars.size()) - 1);
    doc.Act([&] { doc.Do.ApplyAutoList(Numbers()); });
    EXPECT_EQ(doc.Text(), text);
  }
}

// The blanks in front of typed numbers and bullets, what they count on, and what they say themselves.
TEST(ListEditing, TypedMarksTellTheLevels) {
  const std::pair<std::vector<const char16_t*>, std::vector<int32_t>> cases[] = {
      {{u"1. a", u"   a) b", u"   b) c", u"2. d"}, {0, 1, 1, 0}},
      {{u"1. a", u"\t1. b", u"\t2. c", u"2. d"}, {0, 1, 1, 0}},
      {{u"1. a", u"a) b", u"i. c", u"ii. d", u"b) e", u"2. f"}, {0, 1, 2, 2, 1, 0}},
      {{u"1. a", u"1) b", u"2) c", u"2. d", u"- e", u"- f", u"3. g"}, {0, 1, 1, 0, 1, 1, 0}},
      {{u"- a", u"  - b", u"- c"}, {0, 1, 0}},
      {{u"1. a", u"1.1 b", u"1.2 c", u"a) d", u"1.3 e", u"2. f"}, {0, 1, 1, 2, 1, 0}},
      {{u"   a) a", u"   b) b", u"2. c"}, {1, 1, 0}},
      {{u"1.1 a", u"1.2 b", u"2. c"}, {1, 1, 0}},
      {{u" 1. a", u"2. b", u"text", u"3. c"}, {0, 0, 0, 0}}};
  for (const auto& [pars, levels] : cases) {
    for (const bool singleLevel : {false, true}) {
      TUndoneDoc doc;
      for (const char16_t* par : pars) TDocBuilder(doc).Par(par);
      doc.MarkPars(0, static_cast<int>(pars.size()) - 1);
      doc.Act([&] { doc.Do.ApplyAutoList(Numbers(singleLevel)); });
      std::vector<int32_t> found;
      for (size_t par = 0; par < pars.size(); par++)
        found.push_back(doc.Pars[static_cast<int>(par)]->Format[ppListLevel]);
      EXPECT_EQ(found, levels) << doc.Text() << singleLevel;
    }
  }
}

TEST(ListEditing, TypedMarksCountWithItemsOfTheList) {
  using TSteps = std::vector<std::pair<int, int>>;
  for (const TSteps& steps : {TSteps{{0, 0}, {1, 2}, {3, 3}}, TSteps{{0, 0}, {0, 3}}}) {
    TUndoneDoc doc;
    for (const char16_t* par : {u"1. a", u"a) b", u"b) c", u"2. d"}) TDocBuilder(doc).Par(par);
    for (const auto& [first, last] : steps) {
      doc.MarkPars(first, last);
      doc.Act([&] { doc.Do.ApplyAutoList(Numbers(false)); });
    }
    EXPECT_EQ(doc.Text(), "a|b|c|d|");
    EXPECT_EQ(Labels(doc), "1. 1. 2. 2.");
  }
}

// Text refers to "article 3.2".
TEST(ListEditing, WhatWasTakenOutOfAListKeepsItsTypedNumbers) {
  const std::pair<std::vector<const char16_t*>, const char*> cases[] = {
      {{u"3. a", u"3.1. b", u"3.2. c", u"3.2.1. d", u"4. e"}, "3. 3.1. 3.2. 3.2.1. 4."},
      {{u"3.1 a", u"3.2 b", u"4. c"}, "3.1. 3.2. 4."},
      {{u"3. a", u"4. b"}, "3. 4."},
      {{u"3.2 a", u"3.2.1 b", u"3.3 c"}, "3.2. 3.2.1. 3.3."},
      {{u"Article 3 a", u"3.1 b", u"3.2 c"}, "3. 3.1. 3.2."},
      {{u"3 a", u"3.1 b", u"4 c", u"5 d"}, "3. 3.1. 4. 5."},
      {{u"c) a", u"d) b"}, "3. 4."}};
  for (const auto& [pars, labels] : cases) {
    TUndoneDoc doc;
    for (const char16_t* par : pars) TDocBuilder(doc).Par(par);
    doc.MarkPars(0, static_cast<int>(pars.size()) - 1);
    doc.Act([&] { doc.Do.ApplyAutoList(Clauses()); });
    EXPECT_EQ(Labels(doc), labels);
  }
}

TEST(ListEditing, TypedClausesCountOnBelowALongerNumber) {
  for (const bool singleLevel : {false, true}) {
    TUndoneDoc doc;
    TAutoList& list = *doc.NewAutoList();
    list.AssignLevels(Clauses());
    list.Levels[0].ParFormat.Set(ppLeftIndent, 567);  // the same numbers elsewhere on the line
    for (const int level : {0, 1, 2, 2})
      TDocBuilder(doc).Par(u"x", {{ppList, static_cast<int32_t>(list.Handle())}, {ppListLevel, level}});
    for (const char16_t* par : {u"3. a", u"3.1. b", u"3.2. c"}) TDocBuilder(doc).Par(par);
    doc.RenumberLists();
    doc.MarkPars(4, 6);
    doc.Act([&] { doc.Do.ApplyAutoList(singleLevel ? Numbers() : Clauses()); });
    EXPECT_EQ(Labels(doc), "1. 1.1. 1.1.1. 1.1.2. 2. 2.1. 2.2.");
  }
}

TEST(ListEditing, IndentsBecomeLevelsAndComeBackFromTheNeighbours) {
  TUndoneDoc doc;
  TDocBuilder build(doc);
  for (const int indent : {50, 0, 900, 400, 0}) build.Par(u"x", {{ppLeftIndent, indent}});
  doc.MarkPars(1, 4);
  doc.Act([&] { doc.Do.ApplyAutoList(Numbers(false)); });
  EXPECT_EQ(Labels(doc), "- 1. 1. 2. 2.");
  EXPECT_EQ(doc.Pars[2]->Format[ppLeftIndent], 1440);
  doc.Act([&] { doc.Do.RemoveListFormat(); });
  EXPECT_EQ(doc.Pars[2]->Format, doc.Pars[0]->Format);
}

// Headings of these levels, and items "-", some of which have been in other lists.
TEST(ListEditing, HeadingsTakeTheLevelsOfHeadingsAndItemsThoseBelow) {
  const std::pair<std::string_view, std::vector<int32_t>> cases[] = {
      {"1232132", {0, 1, 2, 1, 0, 2, 1}}, {"2322", {0, 1, 0, 0}}, {"12--1-", {0, 1, 2, 2, 0, 1}}};
  for (const auto& [kinds, levels] : cases) {
    for (const bool numbered : {false, true}) {  // all the same, as by a button, before they get levels
      TUndoneDoc doc;
      TDocBuilder build(doc);
      for (const char kind : kinds) build.Par(u"x", {{ppOutlineLevel, kind == '-' ? BodyText : kind - '1'}});
      const int last = static_cast<int>(kinds.size()) - 1;
      TAutoList* other = doc.NewAutoList();
      other->AssignLevels(Numbers(false));
      for (int par = 1; par <= last; par += 3) {
        doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(other->Handle()));
        doc.Pars[par]->Format.Set(ppListLevel, 1);
      }
      doc.MarkPars(0, last);
      if (numbered) {
        doc.Do.RemoveListFormat();
        doc.Do.ApplyAutoList(Numbers());
        doc.Act([&] { doc.Do.FormatAutoList(*doc.Pars[0]->GetList(), Numbers(false)); });
      } else {
        doc.Act([&] { doc.Do.ApplyAutoList(Numbers(false)); });
      }
      std::vector<int32_t> found;
      for (int par = 0; par <= last; par++) found.push_back(doc.Pars[par]->Format[ppListLevel]);
      EXPECT_EQ(found, levels) << kinds << numbered;
    }
  }
}

TEST(ListEditing, APageBreakAloneIsNoItem) {
  for (const bool inFront : {true, false}) {  // of the second item, or behind the first one
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(2, u"x");
    doc.MarkPars(0, 1);
    doc.Do.ApplyAutoList(Numbers());
    doc.PutCaret(inFront ? 1 : 0, inFront ? 0 : 1);
    doc.Act([&] { doc.Do.TypeText(inFront ? u"\f\r" : u"\r\f\r"); });
    EXPECT_EQ(Labels(doc), inFront ? "1. - 2." : "1. - 2. 3.");
  }
}

TEST(ListEditing, ANearListIsContinued) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(20, u"x");
  for (const int par : {0, 2, 19}) {
    doc.PutCaret(par, 0);
    doc.Do.ApplyAutoList(Numbers());
  }
  EXPECT_EQ(doc.Pars[2]->GetList(), doc.Pars[0]->GetList());
  EXPECT_NE(doc.Pars[19]->GetList(), doc.Pars[0]->GetList());

  TAutoList* pasted = doc.NewAutoList();
  pasted->AssignLevels(Numbers());
  doc.Pars[3]->Format.Set(ppList, static_cast<int32_t>(pasted->Handle()));
  doc.Act([&] { doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); }); });
  EXPECT_EQ(Labels(doc).substr(0, 10), "1. - 2. 3.");
}

TEST(ListEditing, AStepFurtherUpLeavesTheNumbersBelow) {
  for (const int par : {1, 2}) {  // only the second one touches the list
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(6, u"x");
    for (const int item : {3, 5, par}) {
      doc.PutCaret(item, 0);
      doc.Do.ApplyAutoList(Numbers());
    }
    EXPECT_EQ(Labels(doc), par == 1 ? "- 1. - 1. - 2." : "- - 1. 2. - 3.");
  }
}

TEST(ListEditing, AStepCountsWithTheListThatItTouches) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(7, u"x");
  doc.MarkPars(5, 6);
  doc.Do.ApplyAutoList(Numbers());
  for (const int par : {0, 4}) {  // the first one stands alone, and near enough for others to count with it
    doc.PutCaret(par, 0);
    doc.Do.ApplyAutoList(Numbers());
  }
  EXPECT_EQ(Labels(doc), "1. - - - 1. 2. 3.");
}

TEST(ListEditing, PastedListsContinueThoseOfOtherPlacesOnly) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(6, u"x");
  std::vector<TAutoList*> lists;
  for (const int par : {0, 1, 4, 5}) {
    lists.push_back(doc.NewAutoList());
    lists.back()->AssignLevels(Numbers());
    doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(lists.back()->Handle()));
  }
  doc.Act([&] {
    doc.Do.Run(daPaste, [&] {
      doc.PastedLists = {TPastedLists{{lists[2], lists[3]}}, TPastedLists{{lists[1]}}, TPastedLists{{lists[0]}}};
    });
  });
  EXPECT_EQ(Labels(doc), "1. 2. - - 1. 1.");
}

// As the steps there run on behind text.
TEST(ListEditing, AStepThatIsPastedAboveTextCountsWithTheStepsBehindIt) {
  for (const bool touches : {true, false}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(5, u"x");
    for (const int par : {2, 4}) {
      doc.PutCaret(par, 0);
      doc.Do.ApplyAutoList(Numbers());
    }
    TAutoList* pasted = doc.NewAutoList();
    pasted->AssignLevels(Numbers());
    doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(pasted->Handle()));
    doc.Do.Run(daPaste, [&] { AddPastedLists(doc, {{pasted}, 0, touches ? 2 : 1}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), "1. - 2. - 3.") << touches;
  }
}

TEST(ListEditing, AStepThatIsCutOrCopiedCountsWithThoseOfItsList) {
  for (const bool cut : {true, false}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(5, u"x");
    for (const int par : {2, 4}) {
      doc.PutCaret(par, 0);
      doc.Do.ApplyAutoList(Numbers());
    }
    TAutoList* pasted = doc.NewAutoList();
    pasted->AssignLevels(Numbers());
    pasted->Id = static_cast<int32_t>(doc.Pars[2]->GetList()->Handle());
    doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(pasted->Handle()));
    doc.PutCaret(1, 0);
    doc.Do.Run(daPaste,
               [&] { cut ? MergeMovedLists(doc, {TPastedLists{{pasted}}}) : doc.PastedLists.push_back({{pasted}}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), "1. - 2. - 3.") << cut;
  }
}

// Whatever it shows, but not steps of a step, nor those with words. Those that it left count from the first.
TEST(ListEditing, AStepThatIsMovedToOthersBecomesOneOfThese) {
  const struct {
    std::u16string_view Numbers;
    int32_t Style, Indent;
    const char *Kinds,
        *Labels;  // of the list ("l": a part of a step), the other one or text; the third was moved there
  } cases[] = {
      {u"0)", nsArabic, 720, "LLOTOO", "1. 2. 3. - 1) 2)"},
      {u"0)", nsArabic, 1440, "LLOLOO", "1. 2. 1) 3. 1) 2)"},
      {u"0)", nsLowerLetters, 720, "LLOTOO", "1. 2. 3. - a) b)"},
      {u"0)", nsLowerLetters, 720, "TTOLTO", "- - 1. 2. - a)"},
      {u"0)", nsLowerLetters, 1440, "LLOTOO", "1. 2. a) - a) b)"},
      {u"0)", nsLowerLetters, 1440, "OOLOTL", "a) b) c) d) - 1."},
      {u"0)", nsLowerLetters, 720, "LLOLOO", "1. 2. a) 3. a) b)"},  // these belong to "3."
      {u"0)", nsLowerLetters, 720, "LOLOTL", "1. a) 2. b) - 3."},   // "a)" and "b)" belong to "1."
      {u"0)", nsArabic, 720, "LlOLTO", "1. 1. 2. 3. - 1)"},
      {u"0.", nsArabic, 800, "TTOTLO", "- - 1. - 1. 1."},  // others part it from its list
      {u"Art.0", nsArabic, 720, "LLOLOO", "1. 2. Art.1 3. Art.2 Art.3"},
      {u"Art.0", nsArabic, 720, "LLOTOO", "1. 2. Art.1 - Art.2 Art.3"},
  };
  for (const auto& [numbers, style, indent, kinds, labels] : cases) {
    TAutoList other = Numbers();
    other.Levels[0].NumberText = numbers;
    std::ranges::replace(other.Levels[0].NumberText, u'0', u'\0');
    other.Levels[0].NumberStyle = style;
    SetIndents(other.Levels[0].ParFormat, {-360, indent});
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(6, u"x");
    TAutoList *list = doc.NewAutoList(), *others = doc.NewAutoList();
    list->AssignLevels(Numbers(false));
    others->AssignLevels(other);
    for (int par = 0; par < 6; par++) {
      if (kinds[par] == 'T') continue;
      const TAutoList& own = kinds[par] == 'O' ? *others : *list;
      const bool isPart = kinds[par] == 'l';
      doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(own.Handle()));
      doc.Pars[par]->Format.Set(ppListLevel, isPart);
      SetIndents(doc.Pars[par]->Format, IndentsOf(own.Levels[isPart].ParFormat));
    }
    doc.Do.Run(daMoveParagraphs, [&] { CountAmongNeighbours(doc, 2, 2); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), labels);
  }
}

TEST(ListEditing, APastedClauseCountsBelowTheArticleToWhichItComes) {
  for (const std::u16string_view end : {u"", u"."}) {  // as here, or in the way of another contract
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(4, u"x");
    TAutoList *articles = doc.NewAutoList(), *pasted = doc.NewAutoList();
    for (TAutoList* list : {articles, pasted}) {
      list->AssignLevels(Numbers(false));
      list->Levels[1].NumberText = {0, u'.', 1};
    }
    pasted->Levels[1].NumberText += end;
    if (end.empty()) doc.Styles.NewStyle()->ParFormat.Set(ppList, static_cast<int32_t>(articles->Handle()));
    for (int par = 0; par < 4; par++) {
      doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>((par == 3 ? pasted : articles)->Handle()));
      doc.Pars[par]->Format.Set(ppListLevel, par % 2);
    }
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), "1. 1.1 2. 2.1");
  }
}

TEST(ListEditing, PastedStepsCountWithThoseAroundThemOrAsBeforeWhereTheyHadNone) {
  const auto labels = [](const std::u16string& stepsThere, const std::vector<std::pair<int, int>>& pars) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(static_cast<int>(pars.size()), u"x");
    TAutoList* const lists[] = {doc.NewAutoList(), doc.NewAutoList()};
    for (TAutoList* list : lists) {
      list->AssignLevels(Numbers(false));
      list->Levels[1].NumberText = {0, u'.', 1};
      for (const size_t level : {0, 2}) {
        list->Levels[level].NumberStyle = level == 0 && list == lists[0] ? nsArabic : nsLowerLetters;
        list->Levels[level].NumberText = {static_cast<char16_t>(level), u')'};
      }
    }
    lists[0]->Levels[2].NumberText = stepsThere;
    for (int par = 0; const auto& [list, level] : pars) {
      doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(lists[list]->Handle()));
      doc.Pars[par++]->Format.Set(ppListLevel, level);
    }
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{lists[1]}}); });
    doc.RenumberLists();
    return Labels(doc);
  };
  EXPECT_EQ(labels(u"", {{0, 0}, {1, 1}, {1, 2}, {1, 2}, {1, 1}, {1, 2}, {0, 0}}), "1) 1.1 a) b) 1.2 a) 2)");
  EXPECT_EQ(labels(u"\2)", {{0, 0}, {0, 1}, {0, 2}, {1, 0}, {0, 2}}), "1) 1.1 a) b) c)") << "from another level";
}

TEST(ListEditing, OtherIndentsMakeNoOtherList) {
  for (const int32_t off : {5, 50}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(5, u"x");
    TAutoList *list = doc.NewAutoList(), *pasted = doc.NewAutoList();
    for (TAutoList* each : {list, pasted}) each->AssignLevels(Numbers());
    list->Levels[0].ParFormat.Set(ppLeftIndent, 567);
    pasted->Levels[0].ParFormat.Set(ppLeftIndent, 567 - off);
    for (int par = 0; par < 5; par += 2)
      doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>((par == 4 ? pasted : list)->Handle()));
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), "1. - 2. - 3.") << off;
  }
}

TEST(ListEditing, TheStepsOfAPastedClauseLeaveThoseOfTheNextOneAlone) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(6, u"x");
  TAutoList *clauses = doc.NewAutoList(), *pasted = doc.NewAutoList(), *others = doc.NewAutoList();
  clauses->AssignLevels(Numbers(false));
  for (TAutoList* list : {pasted, others}) {
    list->AssignLevels(Numbers());
    list->Levels[0].NumberText = u"(\0)"s;
  }
  doc.Styles.NewStyle()->ParFormat.Set(ppList, static_cast<int32_t>(clauses->Handle()));
  for (int par = 0; par < 6; par++) {
    const TAutoList* list = par % 3 == 0 ? clauses : par < 3 ? pasted : others;
    doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(list->Handle()));
    doc.Pars[par]->Format.Set(ppListLevel, par % 3 == 0);
  }
  doc.Do.Run(daPaste, [&] {
    doc.PastedLists.push_back({{pasted}});
    doc.GetPostActions().Caret = {3, 0};
  });
  EXPECT_EQ(doc.Pars[1]->GetList(), pasted);
}

TEST(ListEditing, AnArticleCountsAmongTheOthersInTheListOfAStyle) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(3, u"x");
  TAutoList *articles = doc.NewAutoList(), *pasted = doc.NewAutoList();
  for (TAutoList* list : {articles, pasted}) list->AssignLevels(Numbers(false));
  doc.Styles.NewStyle()->ParFormat.Set(ppList, static_cast<int32_t>(articles->Handle()));
  for (int par = 0; par < 3; par++)
    doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>((par == 1 ? pasted : articles)->Handle()));
  doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
  doc.RenumberLists();
  EXPECT_EQ(Labels(doc), "1. 2. 3.");
}

TEST(ListEditing, APastedItemOfTheFirstLevelCountsAmongThoseThatItTouches) {
  const struct {
    bool SingleLevel;  // that of the item; the list round it is the other way
    int Level;
    const char* Labels;
  } cases[] = {{true, 0, "1. 2. 3."}, {false, 0, "1. 2. 3."}, {false, 1, "1. 2. 3."}};
  for (const auto& [singleLevel, level, labels] : cases) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(3, u"x");
    doc.MarkPars(0, 2);
    doc.Do.ApplyAutoList(Numbers(!singleLevel));
    TAutoList* pasted = doc.NewAutoList();
    pasted->AssignLevels(Numbers(singleLevel));
    doc.Pars[1]->Format.Set(ppList, static_cast<int32_t>(pasted->Handle()));
    doc.Pars[1]->Format.Set(ppListLevel, level);
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), labels) << singleLevel << level;
  }
}

TEST(ListEditing, AStepOfAnotherProgramCountsWithThoseRoundIt) {
  for (const int32_t indent : {709, 1440}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(3, u"x");
    doc.MarkPars(0, 2);
    doc.Do.ApplyAutoList(Numbers());
    TAutoList* pasted = doc.NewAutoList();
    pasted->AssignLevels(Numbers());
    pasted->Levels[0].ParFormat = {{ppFirstIndent, -283}, {ppLeftIndent, indent}};
    doc.Pars[1]->Format.Set(ppList, static_cast<int32_t>(pasted->Handle()));
    doc.Pars[1]->Format.Set(ppLeftIndent, indent);
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), "1. 2. 3.") << indent;
  }
}

TEST(ListEditing, PastedSubItemsCountInAListThatHadNone) {
  for (const int firstLevel : {0, 1}) {  // with the item above them, and alone
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(6, u"x");
    TAutoList *source = doc.NewAutoList(), *pasted = doc.NewAutoList(), *flat = doc.NewAutoList();
    for (TAutoList* list : {source, pasted}) {
      list->AssignLevels(Numbers(false));
      list->Levels[1].NumberText = {0, u'.', 1};
    }
    flat->AssignLevels(Numbers());
    const std::pair<TAutoList*, int> items[] = {{source, 0},          {source, 1}, {flat, 0},
                                                {pasted, firstLevel}, {pasted, 1}, {flat, 0}};
    for (int par = 0; par < 6; par++) {
      doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(items[par].first->Handle()));
      doc.Pars[par]->Format.Set(ppListLevel, items[par].second);
    }
    doc.Act([&] { doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); }); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), firstLevel == 0 ? "1. 1.1 1. 2. 2.1 3." : "1. 1.1 1. 1.1 1.2 2.");
  }
}

TEST(ListEditing, PastedBulletsBelowAStepStayBullets) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(5, u"x");
  TAutoList *steps = doc.NewAutoList(), *pasted = doc.NewAutoList();
  for (TAutoList* list : {steps, pasted}) list->AssignLevels(Numbers(false));
  pasted->Levels[1].NumberStyle = nsBullet;
  pasted->Levels[1].NumberText = u"*";
  for (int par = 0; par < 5; par++) {
    doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>((par == 2 || par == 3 ? pasted : steps)->Handle()));
    doc.Pars[par]->Format.Set(ppListLevel, par % 2);
  }
  doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
  doc.RenumberLists();
  EXPECT_EQ(doc.Pars[2]->GetList(), steps);
  EXPECT_EQ(doc.Pars[3]->GetList(), pasted);
}

TEST(ListEditing, PastedCellsCountWithTheirColumns) {
  TUndoneDoc doc;
  TDocBuilder builder(doc);
  for (int row = 0; row < 3; row++) builder.Row({u"a", u"b"});
  builder.Par();
  std::vector<TAutoList*> lists;
  for (const int par : {0, 1, 6, 7}) {  // the last row was pasted
    lists.push_back(doc.NewAutoList());
    lists.back()->AssignLevels(Numbers());
    for (int item = par; item < (par < 2 ? 6 : par + 1); item += 3)
      doc.Pars[item]->Format.Set(ppList, static_cast<int32_t>(lists.back()->Handle()));
  }
  doc.Do.Run(daPaste, [&] { doc.PastedLists = {TPastedLists{{lists[2], lists[3]}}}; });
  EXPECT_EQ(doc.Pars[6]->GetList(), lists[0]);
  EXPECT_EQ(doc.Pars[7]->GetList(), lists[1]);
}

TEST(ListEditing, AListOfOneCellStaysThere) {
  TUndoneDoc doc;
  TDocBuilder builder(doc);
  for (int row = 0; row < 3; row++) builder.Par(u"a", {{ppInTable, 1}}).Row({u"b"});
  builder.Par();
  std::vector<TAutoList*> lists;
  const auto number = [&](std::initializer_list<int> pars) {
    lists.push_back(doc.NewAutoList());
    lists.back()->AssignLevels(Numbers());
    for (const int par : pars) doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(lists.back()->Handle()));
  };
  number({0, 1});
  number({3});  // pasted above the next one
  number({4});
  number({6, 7});  // pasted with its row
  doc.Do.Run(daPaste, [&] { doc.PastedLists = {TPastedLists{{lists[3]}}, TPastedLists{{lists[1]}}}; });
  doc.RenumberLists();
  EXPECT_EQ(Labels(doc), "1. 2. - 1. 2. - 1. 2. - -");
}

TEST(ListEditing, NewCellsCountWhereTheirColumnDoes) {
  for (const bool ownLists : {true, false}) {
    TUndoneDoc doc;
    TDocBuilder builder(doc);
    builder.Par(u"a", {{ppInTable, 1}}).Row({u"b"}).Par(u"a", {{ppInTable, 1}}).Row({u"b"}).Par();
    for (const int cell : {0, 3}) {
      doc.MarkPars(cell, cell + ownLists);
      doc.Do.ApplyAutoList(Numbers());
    }
    EXPECT_EQ(Labels(doc), ownLists ? "1. 2. - 1. 2. - -" : "1. - - 2. - - -");
    doc.PutCaret(3, 0);
    doc.Act([&] { doc.Do.InsertRows(false); });
    EXPECT_EQ(Labels(doc), ownLists ? "1. 2. - 1. 2. - 1. - -" : "1. - - 2. - - 3. - -");
    doc.PutCaret(6, 0);
    doc.Act([&] { doc.Do.SplitCells(2, 1); });
    doc.Act([&] { doc.Do.InsertCells(false); });
    EXPECT_EQ(Labels(doc), ownLists ? "1. 2. - 1. 2. - - - 1. - - -" : "1. - - 2. - - - - 3. - - -");
  }
}

TEST(ListEditing, AMovedClauseLeavesItemsAloneThatBeganAnewBelowAnother) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(3, u"x");
  TAutoList *clauses = doc.NewAutoList(), *anew = doc.NewAutoList();
  for (TAutoList* list : {clauses, anew}) list->AssignLevels(Numbers(false));
  for (int par = 0; par < 3; par++) {
    doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>((par == 1 ? anew : clauses)->Handle()));
    doc.Pars[par]->Format.Set(ppListLevel, par == 1);
  }
  doc.Do.Run(daMoveParagraphs, [&] { CountAmongNeighbours(doc, 2, 2); });
  EXPECT_EQ(doc.Pars[2]->GetList(), clauses);
}

TEST(ListEditing, HeadingsNumberedOneByOneGoOnHoweverLongTheirChaptersAre) {
  TUndoneDoc doc;
  TDocBuilder builder(doc);
  for (const int lines : {14, 1, 0}) builder.Par(u"T", {{ppOutlineLevel, 1}}).Pars(lines, u"x");
  for (const int heading : {0, 15, 17}) {
    doc.PutCaret(heading, 0);
    doc.Do.ApplyAutoList(Numbers());
  }
  EXPECT_EQ(Labels(doc).substr(0, 2), "1.");
  EXPECT_TRUE(Labels(doc).ends_with("2. - 3."));
}

TEST(ListEditing, AMovedChapterKeepsItsOwnSteps) {
  TUndoneDoc doc;
  TDocBuilder builder(doc);
  for (int chapter = 0; chapter < 2; chapter++) builder.Par(u"T", {{ppOutlineLevel, 0}}).Pars(2, u"x");
  for (const int first : {1, 4}) {
    TAutoList* steps = doc.NewAutoList();
    steps->AssignLevels(Numbers());
    for (const int par : {first, first + 1}) doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(steps->Handle()));
  }
  doc.Do.Run(daMoveParagraphs, [&] { CountAmongNeighbours(doc, 3, 5); });
  doc.RenumberLists();
  EXPECT_EQ(Labels(doc), "- 1. 2. - 1. 2.");
}

// A heading that keys move up and back, by so many paragraphs, leaves the steps below it as they were.
TEST(ListEditing, ItemsCountByTheirPlaceWhateverPassedThem) {
  for (const int count : {1, 2, 3}) {
    TUndoneDoc doc;
    for (int chapter = 0; chapter < 2; chapter++) {
      TAutoList* steps = doc.NewAutoList();
      steps->AssignLevels(Numbers());
      TDocBuilder builder(doc);
      builder.Par(u"T", {{ppOutlineLevel, 0}}).Pars(2, u"x", {{ppList, static_cast<int32_t>(steps->Handle())}});
    }
    doc.PutCaret(3, 0);
    for (int i = 0; i < count; i++) doc.Act([&] { doc.Do.MoveParagraphs(true); });
    EXPECT_EQ(Labels(doc), count == 1 ? "- 1. - 1. 2. 3." : "- - 1. 2. 3. 4.");
    for (int i = 0; i < count; i++) doc.Act([&] { doc.Do.MoveParagraphs(false); });
    EXPECT_EQ(Labels(doc), "- 1. 2. - 1. 2.") << count;
  }
}

TEST(ListEditing, AStepThatKeysMoveAmongItsPartsStaysAStepWhereTheseLookAlike) {
  TUndoneDoc doc;
  TAutoList* list = doc.NewAutoList();
  for (int level = 0; level < TAutoList::LevelCount; level++) {
    TListLevel& numbers = list->Levels[static_cast<size_t>(level)];
    numbers.NumberText = {static_cast<char16_t>(level), u'.'};
    numbers.ParFormat = {{ppLeftIndent, 720 * (level + 1)}, {ppFirstIndent, -360}};
  }
  for (const int level : {0, 1, 1, 0}) {
    TParFormat item = list->Levels[static_cast<size_t>(level)].ParFormat;
    item.Set(ppList, static_cast<int32_t>(list->Handle()));
    item.Set(ppListLevel, level);
    TDocBuilder(doc).Par(u"x", item);
  }
  const auto levels = [&] {
    std::string text;
    for (int par = 0; par < 4; par++) text += std::to_string(doc.Pars[par]->Format[ppListLevel]);
    return text;
  };
  doc.PutCaret(0, 0);
  for (const auto& [up, expected] : {std::pair(false, "1010"), {false, "1100"}, {true, "1010"}, {true, "0110"}}) {
    doc.Act([&] { doc.Do.MoveParagraphs(up); });
    EXPECT_EQ(levels(), expected);
  }
}

TEST(ListEditing, AQuestionBringsItsSubQuestionsAlong) {
  for (const bool moved : {true, false}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(7, u"x");
    std::vector<TAutoList*> lists;
    const auto number = [&](char16_t behind, std::initializer_list<int> pars) {
      lists.push_back(doc.NewAutoList());
      lists.back()->AssignLevels(Numbers());
      lists.back()->Levels[0].NumberText[1] = behind;
      for (const int par : pars) doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(lists.back()->Handle()));
    };
    number(u'.', {0});
    number(u')', {1, 2, 6});
    number(u'.', {3});
    number(u')', {4, 5});
    if (moved) {
      doc.Pars[3]->Format.Set(ppList, static_cast<int32_t>(lists[0]->Handle()));
      doc.MarkPars(3, 5);
      for (int i = 0; i < 3; i++) doc.Do.MoveParagraphs(true);
    } else {
      doc.Do.Run(daPaste, [&] { doc.PastedLists = {TPastedLists{{lists[2], lists[3]}}}; });
    }
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), "1. 1) 2) 2. 1) 2) 3)");
  }
}

// 1.1, (i), 1.2, (i), (ii): the first item of the second clause is cut and comes back.
TEST(ListEditing, AnItemThatComesBackCountsInItsOwnClause) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(5, u"x");
  std::vector<TAutoList*> lists;
  for (int i = 0; i < 4; i++) lists.push_back(doc.NewAutoList());
  for (TAutoList* list : lists) list->AssignLevels(Numbers(list != lists[0]));
  for (TAutoList* list : lists) list->Levels[0].NumberText = u"(\0)"s;
  for (const auto& [par, list] : {std::pair(0, 0), {1, 1}, {2, 0}, {3, 2}, {4, 3}}) {
    doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(lists[static_cast<size_t>(list)]->Handle()));
    doc.Pars[par]->Format.Set(ppListLevel, list == 0);
  }
  doc.Do.Run(daPaste, [&] { doc.PastedLists = {TPastedLists{{lists[2]}}}; });
  EXPECT_EQ(doc.Pars[3]->GetList(), lists[3]);
}

TEST(ListEditing, SubItemsArePartOfTheListWhateverTheirOwnIs) {
  for (const int plain : {0, 2}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(7, u"x");
    std::vector<TAutoList*> lists;
    for (int i = 0; i < 3; i++) {
      lists.push_back(doc.NewAutoList());
      lists.back()->AssignLevels(Numbers(false));
    }
    lists[1]->Levels[1].NumberText = u"-";
    for (int par = 0; par < 7; par++) {  // the last one was pasted
      if (par > 3 && par < 4 + plain) continue;
      const bool isSub = par < 6 && par % 2 == 1;
      doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(lists[par == 6 ? 2 : isSub]->Handle()));
      doc.Pars[par]->Format.Set(ppListLevel, isSub);
    }
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{lists[2]}}); });
    doc.RenumberLists();
    EXPECT_EQ(Labels(doc), plain ? "1. - 2. - - - 1." : "1. - 2. - 3. - 4.");
  }
}

TEST(ListEditing, StepsGoOnBehindWhatBelongsToThem) {
  const struct {
    const char* Name;
    std::function<void(TDocBuilder&, const TShape&)> Build;
    const char* Labels;
  } cases[] = {
      {"text", [](TDocBuilder& doc, const TShape&) { doc.Par(u"x"); }, "1. 2. - 1."},
      {"blank", [](TDocBuilder& doc, const TShape&) { doc.Par(); }, "1. 2. - 1."},
      {"note",
       [](TDocBuilder& doc, const TShape&) {
         doc.Par(u"x", {{ppLeftIndent, 360}});
       },
       "1. 2. - 3."},
      {"introduction",
       [](TDocBuilder& doc, const TShape&) {
         doc.Par(u"x :", {{ppLeftIndent, 360}});
       },
       "1. 2. - 1."},
      {"heading",
       [](TDocBuilder& doc, const TShape&) {
         doc.Par(u"x", {{ppLeftIndent, 360}, {ppOutlineLevel, 1}});
       },
       "1. 2. - 1."},
      {"table", [](TDocBuilder& doc, const TShape&) { doc.Row({u"x"}).Par(); }, "1. 2. - - - 3."},
      {"picture",
       [](TDocBuilder& doc, const TShape& picture) {
         doc.Par().Tag(tkShape, picture.Handle()).Par().Par(u"x", {{ppAlignment, paCenter}});
       },
       "1. 2. - - - 3."},
      {"picture and text",
       [](TDocBuilder& doc, const TShape& picture) { doc.Tag(tkShape, picture.Handle()).Par().Par(u"x"); },
       "1. 2. - - 1."},
  };
  for (const auto& [name, build, labels] : cases) {
    TUndoneDoc doc;
    TDocBuilder builder(doc);
    builder.Pars(2, u"x");
    build(builder, *doc.Shapes.Add(std::make_unique<TShape>(doc)));
    builder.Par(u"x");
    doc.MarkPars(0, 1);
    doc.Do.ApplyAutoList(Numbers());
    doc.PutCaret(doc.Pars.Count() - 1, 0);
    doc.Act([&] { doc.Do.ApplyAutoList(Numbers()); });
    EXPECT_EQ(Labels(doc), labels) << name;
  }
}

TEST(ListEditing, AStepJoinsThoseBehindThePictureAndThoseWithSubSteps) {
  TUndoneDoc doc;
  const TShape& picture = *doc.Shapes.Add(std::make_unique<TShape>(doc));
  const auto addPicture = [&](TDocBuilder& builder) { builder.Tag(tkShape, picture.Handle()).Par(); };
  TDocBuilder builder(doc);
  builder.Par(u"x");
  addPicture(builder);
  builder.Pars(2, u"x");
  addPicture(builder);
  builder.Par(u"x");
  doc.MarkPars(2, 3);
  doc.Do.ApplyAutoList(Numbers());
  doc.PutCaret(3, 0);
  doc.Do.StepListLevel(1);
  for (const int par : {0, 5}) {
    doc.PutCaret(par, 0);
    doc.Act([&] { doc.Do.ApplyAutoList(Numbers()); });
  }
  EXPECT_EQ(Labels(doc), "1. - 2. 1. - 3.");
}

TEST(ListEditing, TablesCountForThemselves) {
  for (const int lastCell : {3, 5}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(3, u"x").Row({u"a"}).Row({u"a"}).Pars(2, u"x");
    for (const auto& [first, last] : {std::pair(0, 0), {2, 2}, {3, lastCell}, {8, 8}}) {
      doc.MarkPars(first, last);
      doc.Act([&] { doc.Do.ApplyAutoList(Numbers()); });
    }
    EXPECT_EQ(Labels(doc), lastCell == 3 ? "1. - 2. 1. - - - - 1." : "1. - 2. 1. - 2. - - 1.");
  }
}

TEST(ListEditing, AStepDoesNotPassOverTheNearestList) {
  TUndoneDoc doc;
  TDocBuilder(doc).Pars(6, u"x");
  for (const auto& [first, last] : {std::pair(0, 0), {2, 3}, {5, 5}}) {
    TAutoList* list = doc.NewAutoList();
    list->AssignLevels(Numbers());
    doc.MarkPars(first, last);
    if (last < 5)
      doc.Do.ApplyOwnList(*list);
    else
      doc.Do.ApplyAutoList(Numbers());
  }
  EXPECT_EQ(Labels(doc), "1. - 1. 2. - 1.");
}

TEST(ListEditing, AListOfOneChapterIsNotContinuedInAnother) {
  for (const bool overChapters : {false, true}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Pars(5, u"x");
    for (const int par : {0, 2}) {
      doc.PutCaret(par, 0);
      doc.Do.ApplyAutoList(Numbers());
    }
    doc.Pars[3]->Format.Set(ppOutlineLevel, 0);
    if (overChapters) doc.Pars[1]->Format.Set(ppOutlineLevel, 0);
    TAutoList* pasted = doc.NewAutoList();
    pasted->AssignLevels(Numbers());
    doc.Pars[4]->Format.Set(ppList, static_cast<int32_t>(pasted->Handle()));
    doc.Do.Run(daPaste, [&] { doc.PastedLists.push_back({{pasted}}); });
    EXPECT_EQ(doc.Pars[4]->GetList() == doc.Pars[0]->GetList(), overChapters);
  }
}

TEST(ListEditing, SplitSizedAndTurnedIntoText) {
  TUndoneDoc doc;
  TDocBuilder build(doc);
  for (int i = 0; i < 3; i++) build.Format({{cpSize, 20}}).Par(u"x");
  doc.MarkPars(0, 2);
  doc.Do.ApplyAutoList(Numbers());
  doc.MarkPars(1, 2);
  doc.Act([&] { doc.Do.SplitAutoList(*doc.Pars[0]->GetList()); });
  EXPECT_EQ(Labels(doc), "1. 1. 2.");

  const TAutoList& list = *doc.Pars[1]->GetList();
  doc.Do.FormatListLevel(true);
  EXPECT_EQ(list.Level(0).CharFormat[cpSize], 24);
  while (doc.FormatListLevel(true, false)) doc.Do.FormatListLevel(true);
  EXPECT_EQ(list.Level(0).CharFormat[cpSize], 144);
  while (doc.FormatListLevel(false, false)) doc.Do.FormatListLevel(false);
  EXPECT_EQ(doc.Pars[2]->NumberPar->GetPlainFormat(1)[cpSize], 8);

  doc.Act([&] { doc.Do.ListNumbersToText(list); });
  EXPECT_EQ(DumpPar(*doc.Pars[2]), "{Size 8}2.{tab}{Size 20}x¶  FirstIndent -360  LeftIndent 720");
}

TEST(ListEditing, ANumberTurnedIntoTextStaysInsideItsHeader) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par().HeaderFooter(hsHeader, u"x");
  doc.ToggleHeaderFooterEditing();
  doc.Do.ApplyAutoList(Numbers());
  doc.Do.ListNumbersToText(*doc.Pars[doc.Caret.Par]->GetList());
  EXPECT_EQ(doc.GetFieldRange(*doc.Sections[0]->HeaderFooters[hsHeader]), MakeParFragment(doc.Caret.Par, 0, 5));
}

TEST(ListEditing, TextBehindAListHasNotTheIndentsThatOtherProgramsGiveItems) {
  TUndoneDoc doc;
  for (const int32_t indent : {0, 720}) {
    TStyle& style = *doc.Styles.NewStyle();
    style.StoredName = indent ? u"List Paragraph" : u"Normal";
    style.ParFormat = {{ppLeftIndent, indent}, {ppContextualSpacing, indent ? 1 : 0}};
  }
  StyleManager->IdentifyBuiltinStyles(doc.Styles);
  TAutoList& list = *doc.NewAutoList();
  list.AssignLevels(Numbers());
  const auto handle = static_cast<int32_t>(list.Handle());
  const TParFormat item = {
      {ppStyle, 1}, {ppList, handle}, {ppLeftIndent, 720}, {ppFirstIndent, -360}, {ppAlignment, paJustify}};
  TDocBuilder(doc).Par(u"un", item).Par(u"", item).Par(u"fin");
  doc.Pars[1]->Format.Set(ppContextualSpacing, 1);
  doc.SetCaretAt(1, 0);
  doc.Act([&] { doc.Do.TypeText(u"\r"); });
  EXPECT_EQ(Labels(doc), "1. - - -");
  for (const int par : {1, 2}) {
    const TParFormat& format = doc.Pars[par]->Format;
    EXPECT_EQ(format[ppStyle], 0);
    EXPECT_EQ(format[ppLeftIndent], 0);
    EXPECT_EQ(format[ppContextualSpacing], 0);
    EXPECT_EQ(format[ppAlignment], paJustify) << "by hand";
  }
}

TEST(ListEditing, ATableAmongStepsAndHeadingsIsNeither) {
  const char* const labels[] = {"- - 1. 2. -", "1. - - - 2. -", "1. - - 2. -", "1. - - - -"};
  for (const int32_t level : {BodyText, 0}) {
    for (const int caret : {0, 1, 2, 3}) {  // before the first one, behind it, before the second, and in an empty one
      TUndoneDoc doc;
      TStyle& normal = *doc.Styles.NewStyle();
      normal.StoredName = u"Normal";
      StyleManager->IdentifyBuiltinStyles(doc.Styles);
      TAutoList& list = *doc.NewAutoList();
      list.AssignLevels(Numbers());
      const auto handle = static_cast<int32_t>(list.Handle());
      const TParFormat step{{ppList, handle}, {ppOutlineLevel, level}};
      TDocBuilder(doc).Par(u"x", step).Par(caret == 3 ? u"" : u"x", step).Par();
      doc.SetCaretAt(caret / 2, caret == 1);
      doc.Act([&] { doc.Do.InsertTable(1, 1); });
      EXPECT_EQ(Labels(doc), labels[caret]);
      for (int par = 0; par < doc.Pars.Count(); par++) {
        EXPECT_EQ(doc.Pars[par]->Format[ppOutlineLevel], doc.Pars[par]->GetList() ? level : BodyText) << caret;
      }
    }
  }
}
