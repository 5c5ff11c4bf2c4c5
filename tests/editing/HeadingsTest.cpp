// Headings are moved and deleted with what belongs to them.
#include "editing/places/Outline.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/BreakFormat.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// Shared fixture: a test spells a document as a string of letters, changes it through an outline
// or the editing commands, and reads it back as a string in nearly the same letters. Write or
// WriteWithLooks fills Doc, Choose lists the headings anew and selects some of them, and Text or
// Sections turns the result into something that can be compared. Heading indexes count from 0 in
// document order and go stale when the text changes, so tests call Choose again before another
// move. A place of -1 means behind the last chapter of the text.
class HeadingsTest : public testing::Test {
 protected:
  // A digit is a heading of that level, "T" a table, "S" a section break, "_" one alone, "C" one on the same page, "P"
  // a page break, "B" one behind this letter, "H" one in front of a heading, any other letter body text.
  void Write(std::u16string_view pars) {
    // The builder adds to what Doc holds already, so a test can call this between other builders.
    // "T" gives two paragraphs, the cell and the end of its row, which matters wherever tests name
    // paragraphs by number: in "TaTP1" the cells are 0 and 3 and the heading is 6.
    TDocBuilder builder(Doc);
    for (const char16_t& c : pars) {
      // The letters with a meaning come before the last branch, which takes whatever is left.
      // There a digit becomes its level counted from 0, so "1" gives 0 and "3" gives 2, and
      // characters above "9" become body text.
      if (c == u'T')
        builder.Row({u"T"});
      else if (c == u'S' || c == u'_')
        builder.SectionBreak(sbNextPage, c == u'S' ? u"S" : u"");
      else if (c == u'C')
        builder.SectionBreak(sbContinuous, u"");
      else if (c == u'P')
        builder.Special(scPageBreak).Par();
      else if (c == u'B')
        builder.Text(u"B").Special(scPageBreak).Par();
      else if (c == u'H')
        builder.Special(scPageBreak).Par(u"1", {{ppOutlineLevel, 0}});
      else
        builder.Par({&c, 1}, {{ppOutlineLevel, c <= u'9' ? c - u'1' : BodyText}});
    }
  }
  // The same, with letters that turn their section ("w"), set it in columns ("x") or are its header ("U", "V").
  void WriteWithLooks(std::u16string_view pars) {
    // The looks are set afterwards because a letter changes the section it stands in, and that
    // section is known only when its break has been written.
    Write(pars);
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      const char16_t c = Doc.Pars[par]->GetChar(0);
      TSection& section = *Doc.GetSection(par);
      if (c == u'w') section.PageSetup.Landscape = 1;
      if (c == u'x') section.Format.ColumnCount = 2;
      if (c != u'U' && c != u'V') continue;
      // The builder puts a header into the last section. So what that section had is kept, the new
      // header is handed to the section of the letter, and the last one gets its own back. If both
      // are the same section, the assignment comes after the exchange and the new header stays.
      const auto last = Doc.Sections.back()->HeaderFooters;
      TDocBuilder(Doc).HeaderFooter(hsHeader, {&c, 1});
      section.HeaderFooters = std::exchange(Doc.Sections.back()->HeaderFooters, last);
    }
  }
  // Gives the text of the header that is shown at a paragraph, which may be held by an earlier
  // section. It is empty where no header is shown, so tests can string the results together.
  std::string HeaderOf(int par) {
    return WideToUtf8(GetHeaderLook(Doc, Doc.GetSection(par)->GetShownHeader(hsHeader)).Text);
  }
  // Lists the headings as they are now and returns an outline in which just the given ones are
  // selected; with an empty list none is. The headings go into a member because they have to last
  // longer than this call.
  TOutline Choose(std::vector<int> indexes, int deepest = 8) {
    Headings = ListHeadings(Doc);
    TOutline outline(Doc, Headings, deepest);
    // Clears whatever is selected from the start, so that only the indexes below count.
    outline.SelectOnly(-1);
    for (const int index : indexes) outline.SetSelected(index, true);
    return outline;
  }
  // Reads the text back, one letter for a paragraph. Ends of rows are left out, so a table with
  // one cell is one "T" again. "C" and "_" both come back as "_", and a page break behind text
  // isn't seen, since only the first character counts.
  std::u16string Text() {
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      const char16_t first = Doc.Pars[par]->GetChar(0);
      // The length includes the end of the paragraph, so an empty one has 1 and one with just a
      // page break has 2. Anything longer that starts with a break is a heading or text behind it,
      // which is "H".
      const bool breaks = first == scPageBreak, alone = Doc.GetParLength(par) <= 1 + breaks;
      if (!Doc.IsRowEnd(par)) text += breaks ? (alone ? u'P' : u'H') : alone ? u'_' : first;
    }
    return text;
  }
  std::u16string Sections() {  // Text, with a line between them
    std::u16string text = Text(), all;
    // The second index advances only at paragraphs for which Text wrote a letter. Ends of rows
    // have none, and counting them would shift the letters behind a table.
    for (int par = 0, at = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      // A line is drawn where a section begins, except at the very start. In "1bS1a|1c" the letter
      // "S" is therefore plain text that has moved, while the break itself is at the end of "a".
      if (par > 0 && Doc.GetSection(par)->FirstPar == par) all += u'|';
      if (!Doc.IsRowEnd(par)) all += text[static_cast<size_t>(at++)];
    }
    return all;
  }

  // The document under test, with its own undo list, caret and selection.
  TDocEditing Doc;
  // What Choose has listed last. Tests also refresh it themselves after a change before they ask
  // for the rows.
  std::vector<THeading> Headings;
};

// Two tables that come to stand directly behind each other would be one, so an empty paragraph has
// to appear between them.
TEST_F(HeadingsTest, TablesStayApartWhenOneIsMovedInFrontOfAnother) {
  Write(u"TaTP1");
  // Makes headings of the two cells, so each table begins a chapter and heading 1 is the second
  // table.
  for (const int par : {0, 3}) Doc.Pars[par]->Format.Set(ppOutlineLevel, 0);
  Choose({1}).MoveBefore(0);
  EXPECT_EQ(Text(), u"T_TaP1");
  // Paragraph 2 is the new empty line, so 0 and 3 are cells of different tables, which must end in
  // different places.
  EXPECT_NE(Doc.GetTable(0).Last, Doc.GetTable(3).Last);
  Choose({0}).MoveBefore(-1);
  Doc.UndoAll();
  EXPECT_EQ(Text(), u"TaTP1");
}

// Folding decides how much goes along. Unfolded, heading 0 takes only "1a" and leaves "2b" behind;
// folded, it takes the whole branch "1a2b".
TEST_F(HeadingsTest, AFoldedHeadingMovesWithItsBranchAnUnfoldedOneWithItsBody) {
  Write(u"1a2b1c");
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(Text(), u"2b1c1a");
  // The caret follows the heading, which is now the fifth paragraph of "2b1c1a".
  EXPECT_EQ(Doc.Caret.Par, 4);
  Doc.Undo();
  TOutline outline = Choose({0});
  outline.SetFolded(0, true);
  outline.MoveBefore(-1);
  EXPECT_EQ(Text(), u"1c1a2b");
  // Three headings with one hidden leave two rows. The outline is a new one, so the fold can't
  // have been kept in the old outline alone.
  EXPECT_EQ(Choose({}).GetRows().size(), 2u) << "it is still folded";
  Doc.Undo();
  EXPECT_EQ(Text(), u"1a2b1c");
  // The fold outlasts the undo, so the branch "1a2b" is meant, and it already ends where heading 2
  // begins. Such a move leaves nothing to undo. Unfolded, "1a" would have gone behind "2b".
  Choose({0}).MoveBefore(2);
  EXPECT_FALSE(Doc.CanUndo()) << "it is there already";
}

// Splits or joins paragraphs right at a folded heading and checks the fold after the edit and
// again after undo. The fold in the outline and the collapsed state in the text are checked
// separately.
TEST_F(HeadingsTest, AFoldedHeadingStaysSoWhereLinesArePartedOrJoinedAtIt) {
  // The caret is at the start of the heading, in paragraph 1, when these run. The first three put
  // something in front of it; the last two join it with what follows or remove the paragraph
  // before it. The index matters, since number 3 is treated apart below.
  const std::function<void()> edits[] = {
      [&] { Doc.Do.TypeText(u"\r"); },
      [&] { Doc.Do.TypeText(u"\f\r"); },
      [&] { Doc.Do.InsertSectionBreak(sbOddPage); },
      [&] {
        Doc.Do.DeleteText({{1, 1}, {2, 0}});
      },  // its text comes to stand in it
      [&] {
        Doc.Do.DeleteText({{0, 0}, {1, 0}});
      },
  };
  Write(u"a1b2c1");
  for (size_t i = 0; i < std::size(edits); i++) {
    Choose({}).SetFolded(0, true);
    // For edit 3, which joins the body to the heading, the text isn't collapsed; only the fold in
    // the outline is set. The expected number of collapsed ranges is accordingly 0 there and 1 for
    // the others.
    Doc.Pars[1]->Format.Set(ppCollapsed, i != 3);
    // The property was set directly on the format, not by a command, so the collapsed ranges have
    // to be marked for a new count.
    Doc.StateFlags.set(sfCollapsedRangesStale);
    Doc.Caret = {1, 0};
    // Runs the edit and then its undo through the same checks.
    for (const auto& change : {edits[i], std::function<void()>([&] { Doc.Undo(); })}) {
      change();
      const TOutline outline = Choose({});
      // The fold hides one heading, the "2" below the first "1", so there is one row less than
      // there are headings.
      EXPECT_EQ(std::ssize(Headings) - std::ssize(outline.GetRows()), 1) << i;
      EXPECT_EQ(Doc.GetCollapsedRanges().size(), i != 3) << i;
    }
  }
}

// Heading 0 is folded, and each change would put a heading that was visible under it. The fold
// must then open, since otherwise a user would lose sight of what he has just seen.
TEST_F(HeadingsTest, WhatShowedIsNotFoldedAwayUnderAnother) {
  // Pairs the heading to choose with the change. In "12a12b" heading 2 is the second "1" and
  // heading 3 the "2" below it: once heading 2 moves away, is deleted, becomes body text or goes
  // down a level, heading 3 comes under the folded one, and in the second pair it is moved there
  // itself.
  const std::pair<int, std::function<void(TOutline&)>> changes[] = {
      {2, [](TOutline& outline) { outline.MoveBefore(0); }},  // what was below it stays
      {3, [](TOutline& outline) { outline.MoveBefore(2); }},   {2, [](TOutline& outline) { outline.Delete(false); }},
      {2, [](TOutline& outline) { outline.ConvertToBody(); }}, {2, [](TOutline& outline) { outline.Shift(1); }},
  };
  Write(u"12a12b");
  for (const auto& [chosen, change] : changes) {
    TOutline outline = Choose({chosen});
    outline.SetFolded(0, true);
    change(outline);
    Headings = ListHeadings(Doc);
    // As many rows as headings means that nothing is folded any more.
    EXPECT_EQ(TOutline(Doc, Headings, 8).GetRows().size(), Headings.size()) << WideToUtf8(Text());
    Doc.Undo();
  }
}

// Raising the folded "2" with its "3" gives the levels 0, 0, 1, 1, so the last heading comes below
// it without having been part of the branch. Lowering again must move only the two that went up.
TEST_F(HeadingsTest, ABranchThatGoesUpAndGetsOthersGoesDownWithoutThem) {
  Write(u"1232");
  TOutline outline = Choose({1});
  outline.SetFolded(1, true);
  outline.Shift(-1);
  Headings = ListHeadings(Doc);
  // The fold has opened, because the last heading was visible before and would now be hidden by
  // it.
  EXPECT_EQ(outline.GetRows().size(), 4u);
  outline.Shift(1);
  std::vector<int> levels;
  for (const THeading& heading : ListHeadings(Doc)) levels.push_back(heading.Level);
  // These are the levels from before. Had the last heading gone down too, it would have 2 instead
  // of 1.
  EXPECT_EQ(levels, (std::vector{0, 1, 2, 1}));
}

// The list level has to follow the outline level when numbers were set on the paragraphs
// themselves and not by the heading styles.
TEST_F(HeadingsTest, OneThatWasNumberedByHandGetsTheNumberOfItsNewLevel) {
  // The styles must exist before they can be applied. The third level is needed too, since the "2"
  // among the headings goes down to it.
  for (const int id : std::initializer_list<int>{siNormal, siHeading1, siHeading1 + 1, siHeading1 + 2})
    Doc.EnsureBuiltinStyle(id);
  Write(u"1a1b2c1d");
  const auto list = static_cast<int32_t>(Doc.NewAutoList()->Handle());
  for (const int par : {0, 2, 4, 6}) {
    const int level = Doc.Pars[par]->Format[ppOutlineLevel];
    // The style goes on before the list, so that the number is set on the paragraph itself, over
    // whatever the style brings.
    Doc.ApplyStyle(Doc.GetParRange(par), Doc.Styles.IndexOfId(siHeading1 + level));
    Doc.FormatParagraphs(Doc.GetParRange(par), {{ppList, list}, {ppListLevel, level}});
  }
  Choose({1, 2, 3}).Shift(1);
  std::vector<int32_t> levels;
  for (const int par : {0, 2, 4, 6})
    levels.push_back(Doc.Pars[par]->GetList() ? Doc.Pars[par]->Format[ppListLevel] : -1);
  // Headings 1 to 3 had the levels 0, 1, 0 and each has gone one down; the first wasn't chosen and
  // keeps 0. A paragraph without a number would show as -1.
  EXPECT_EQ(levels, (std::vector{0, 1, 2, 1}));
}

// Lowers the second heading under changing conditions. Others on the level it comes to decide
// whether it has a number at all; without any such, it keeps its own.
TEST_F(HeadingsTest, OneThatWasNumberedByHandKeepsItsNumberUnlessOthersOfItsNewLevelHaveNone) {
  for (const int id : {int{siNormal}, int{siHeading1}, siHeading1 + 1}) Doc.EnsureBuiltinStyle(id);
  Write(u"1a1b2c");
  TAutoList* list = Doc.NewAutoList();
  for (const int par : {0, 2}) {
    Doc.ApplyStyle(Doc.GetParRange(par), Doc.Styles.IndexOfId(siHeading1));
    Doc.FormatParagraphs(Doc.GetParRange(par), {{ppList, static_cast<int32_t>(list->Handle())}, {ppListLevel, 0}});
  }
  // A second list, so that the other heading of the new level can have a number that doesn't come
  // from the list of the one that moves.
  TAutoList* another = Doc.NewAutoList();
  another->Levels[0].NumberText = u"*";
  // With a list of several levels the number goes to level 1, and with a single one it has to stay
  // at 0. An unnumbered heading of the new level takes the number away in either kind of list; a
  // numbered one lets it stay.
  const struct {
    bool SingleLevel, HasOthers, HaveNumbers;
    int ListLevel;  // -1 without a number
  } cases[] = {{false, false, false, 1},
               {true, false, false, 0},
               {false, true, false, -1},
               {true, true, false, -1},
               {false, true, true, 1}};
  for (const auto& test : cases) {
    list->SingleLevel = test.SingleLevel;
    // Paragraph 4 turns between a heading of the second level and body text. It comes behind the
    // chosen heading, so index 1 means paragraph 2 in each case. These settings aren't undone but
    // set anew each time.
    Doc.Pars[4]->Format.Set(ppOutlineLevel, test.HasOthers ? 1 : BodyText);
    Doc.Pars[4]->Format.Set(ppList, test.HaveNumbers ? static_cast<int32_t>(another->Handle()) : 0);
    Choose({1}).Shift(1);
    EXPECT_EQ(Doc.Pars[2]->GetList() ? Doc.Pars[2]->Format[ppListLevel] : -1, test.ListLevel);
    Doc.Undo();
  }
}

// Applies styles by command to paragraph 2, whose number was set by hand, and looks at the
// numbered item "b" below it as well.
TEST_F(HeadingsTest, OneThatWasNumberedByHandStaysSoInAnyHeadingStyle) {
  for (const int id : {int{siNormal}, int{siHeading1}, siHeading1 + 1}) Doc.EnsureBuiltinStyle(id);
  Write(u"1a1b1c");
  const auto list = static_cast<int32_t>(Doc.NewAutoList()->Handle());
  for (const int par : {0, 2, 3, 4}) {  // "b" has an item
    if (par != 3) Doc.ApplyStyle(Doc.GetParRange(par), Doc.Styles.IndexOfId(siHeading1));
    // The remainder makes the headings at 0, 2 and 4 level 0 and the item at 3 level 1, so that
    // "b" counts below the second heading.
    Doc.FormatParagraphs(Doc.GetParRange(par), {{ppList, list}, {ppListLevel, par % 2}});
  }
  // The steps build on one another, with no undo between them. Heading 2 takes the number to level
  // 1 and the item to 2, and Heading 1 brings both back. Normal removes the number but leaves the
  // item at 1. Going back to Heading 1 doesn't bring the number back.
  const std::pair<int, std::vector<int>> cases[] = {{siHeading1 + 1, {0, -1, 1, 2, 0}},
                                                    {siHeading1, {0, -1, 0, 1, 0}},
                                                    {siNormal, {0, -1, -1, 1, 0}},
                                                    {siHeading1, {0, -1, -1, 1, 0}}};
  for (const auto& [style, levels] : cases) {
    Doc.Selection = TCompoundFragment(Doc.GetParRange(2));
    Doc.Do.ApplyStyle(Doc.Styles.IndexOfId(style));
    std::vector<int> found;
    for (int par = 0; par < 5; par++)
      found.push_back(Doc.Pars[par]->GetList() ? Doc.Pars[par]->Format[ppListLevel] : -1);
    EXPECT_EQ(found, levels);
  }
}

// No heading styles are involved here: setting the outline level of a paragraph moves its number
// to the same level, along with the indents of that level.
TEST_F(HeadingsTest, ALevelSetByHandTakesTheNumberAlong) {
  Write(u"1a1b1c");
  TAutoList* list = Doc.NewAutoList();
  // The two levels are indented by 720 and 1080, so a look at the left indent tells which of them
  // is in force.
  for (size_t level = 0; level < 2; level++)
    list->Levels[level].ParFormat = {{ppFirstIndent, -360}, {ppLeftIndent, 720 + 360 * static_cast<int>(level)}};
  for (const int par : {0, 2, 4}) {
    // Gives the paragraphs the indents of the first level as their own formatting, so the change
    // of level has to replace them.
    Doc.FormatParagraphs(Doc.GetParRange(par), list->Levels[0].ParFormat);
    Doc.FormatParagraphs(Doc.GetParRange(par), {{ppList, static_cast<int32_t>(list->Handle())}, {ppListLevel, 0}});
  }
  Doc.Selection = TCompoundFragment(Doc.GetParRange(2));
  // First down, then up again, which must bring back both the level and the indent of 720.
  for (const int level : {1, 0}) {
    Doc.Do.SetOutlineLevel(level);
    EXPECT_EQ(Doc.Pars[2]->Format[ppListLevel], level);
    EXPECT_EQ(Doc.Pars[2]->Format[ppLeftIndent], 720 + 360 * level);
  }
}

// Items of the same list that stand below a heading move by as many levels as the heading does,
// and the items below its neighbours don't.
TEST_F(HeadingsTest, OneGoesDownWithTheItemsThatCountBelow) {
  for (const int id : {int{siNormal}, int{siHeading1}, siHeading1 + 1}) Doc.EnsureBuiltinStyle(id);
  Write(u"1a1b1c");
  const auto list = static_cast<int32_t>(Doc.NewAutoList()->Handle());
  for (int par = 0; par < 6; par++) {
    if (par % 2 == 0) Doc.ApplyStyle(Doc.GetParRange(par), Doc.Styles.IndexOfId(siHeading1));
    Doc.FormatParagraphs(Doc.GetParRange(par), {{ppList, list}, {ppListLevel, par % 2}});
  }
  for (const int down : {1, 0}) {
    Choose({1}).Shift(down ? 1 : -1);
    std::vector<int> levels;
    for (int par = 0; par < 6; par++)
      levels.push_back(Doc.Pars[par]->GetList() ? Doc.Pars[par]->Format[ppListLevel] : -1);
    // With down as 1 the chosen heading and its item are at 1 and 2, and after the way back at 0
    // and 1. The pairs in front and behind read 0 and 1 both times.
    EXPECT_EQ(levels, (std::vector{0, 1, down, 1 + down, 0, 1}));
  }
}

// Here the number belongs to the style of the second level. A heading that leaves that style must
// not carry it along as its own, while the one that stays still shows it.
TEST_F(HeadingsTest, OneThatItsStyleNumberedLeavesTheNumberThere) {
  for (const int id : {int{siNormal}, int{siHeading1}, siHeading1 + 1}) Doc.EnsureBuiltinStyle(id);
  Write(u"1a2b2c");
  // An index into the styles, that of the second heading level; it has nothing to do with sections
  // of the document.
  const int section = Doc.Styles.IndexOfId(siHeading1 + 1);
  Doc.Styles[section]->ParFormat.Set(ppList, static_cast<int32_t>(Doc.NewAutoList()->Handle()));
  Doc.Styles[section]->ParFormat.Set(ppListLevel, 1);
  for (const int par : {2, 4}) Doc.ApplyStyle(Doc.GetParRange(par), section);
  Choose({1}).Shift(-1);
  EXPECT_FALSE(Doc.Pars[2]->GetList());
  EXPECT_TRUE(Doc.Pars[4]->GetList());
}

// Two lists with the same levels number the chapters in front of "Annexes" and behind it. A
// chapter that moves takes the list of those among which it arrives, so the counting goes on
// without a gap.
TEST_F(HeadingsTest, ChaptersCountWithThoseAmongWhichTheyCome) {
  TAutoList *first = Doc.NewAutoList(), *second = Doc.NewAutoList();
  // The lists must look alike, so that a chapter can change from one to the other and only the
  // count differs.
  second->AssignLevels(*first);
  Doc.EnsureBuiltinStyle(siHeading1);
  const int heading = Doc.Styles.IndexOfId(siHeading1);
  Doc.Styles[heading]->ParFormat.Set(ppList, static_cast<int32_t>(first->Handle()));
  TDocBuilder builder(Doc);
  const auto add = [&](char16_t text, const TAutoList* list) {
    builder.Par({&text, 1}, {{ppStyle, heading}, {ppOutlineLevel, 0}, {ppList, static_cast<int32_t>(list->Handle())}});
  };
  for (const char16_t text : {u'a', u'b'}) add(text, first);
  builder.Par(u"Annexes", {{ppOutlineLevel, 0}});
  for (const char16_t text : {u'c', u'd'}) add(text, second);
  // Writes each numbered paragraph as its letter and the list it counts in, 1 or 2. "Annexes" has
  // no list and so doesn't appear, though it is a heading and has index 2.
  const auto lists = [&] {
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      const TAutoList* list = Doc.Pars[par]->GetList();
      if (list) text += {Doc.Pars[par]->GetChar(0), list == first ? u'1' : u'2'};
    }
    return text;
  };
  // The chosen heading, the place, and the lists afterwards. Moving "c" in front of "b" makes it
  // "c1", and "a" in front of "c" makes it "a2". The last pair stays within the second list, so
  // nothing but the order changes.
  const std::tuple<int, int, std::u16string_view> moves[] = {
      {3, 1, u"a1c1b1d2"}, {0, 3, u"b1a2c2d2"}, {1, -1, u"a1c2d2b2"}, {4, 3, u"a1b1d2c2"}};
  for (const auto& [chosen, place, after] : moves) {
    Choose({chosen}).MoveBefore(place);
    EXPECT_EQ(lists(), after);
    Doc.Undo();
    EXPECT_EQ(lists(), u"a1b1c2d2");
  }
  Doc.SetCaretAt(3, 0);
  // Two steps up by keys: the first takes "c" over "Annexes", where it already joins the first
  // list, the second over "b". There is no undo between them.
  for (const std::u16string_view after : {u"a1b1c1d2", u"a1c1b1d2"}) {
    Doc.Do.MoveParagraphs(true);
    EXPECT_EQ(lists(), after);
  }
}

// The chapters begin pages by a paragraph property here, not by break characters. The property
// must go by position: whichever chapter comes first loses it, and the one that was first gets it.
TEST_F(HeadingsTest, AllChaptersButTheFirstStillBeginPages) {
  Write(u"1a1b1c");
  for (const int par : {2, 4}) Doc.Pars[par]->Format.Set(ppPageBreakBefore, 1);
  for (const auto& [chosen, place] : {std::pair(2, 0), {0, -1}, {1, 0}}) {
    Choose({chosen}).MoveBefore(place);
    // All chapters have two paragraphs, so the headings are at 0, 2 and 4 again after any of these
    // moves, and only the one at 0 is without the property.
    for (const int par : {0, 2, 4}) EXPECT_EQ(Doc.Pars[par]->Format[ppPageBreakBefore] == 1, par > 0) << chosen << par;
    Doc.Undo();
  }
}

// The end of the text isn't the end of the document: the paragraphs of notes come behind it. A
// chapter moved to the end must stop in front of them even if a note holds a paragraph with a
// heading level.
TEST_F(HeadingsTest, AHeadingInANoteStaysBehindTheTextWhenAChapterGoesToItsEnd) {
  Write(u"1a1b1c");
  Doc.SetCaretAt(1, 1);
  Doc.Do.InsertNote(false);
  const int note = Doc.GetStoryStart(stFootnotes);
  Doc.Pars[note]->Format.Set(ppOutlineLevel, 0);
  // The six paragraphs of the main text become "1b1c1a", so the chapter lands in 4 and 5, and
  // below it is heading 2 for the way back.
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(Doc.Pars[4]->GetChar(0), u'1');
  EXPECT_EQ(Doc.Pars[5]->GetChar(0), u'a');
  Choose({2}).MoveBefore(0);
  EXPECT_EQ(Doc.Pars[1]->GetChar(0), u'a');
}

// Headings that aren't neighbours are gathered at the place in the order they had, "a" in front of
// "e".
TEST_F(HeadingsTest, SeveralHeadingsComeTogether) {
  Write(u"1a1b1c1d1e");
  Choose({0, 4}).MoveBefore(2);
  EXPECT_EQ(Text(), u"1b1a1e1c1d");
}

// A table can't be the last thing in the text. When a chapter that ends with one goes to the end,
// an empty paragraph has to follow it.
TEST_F(HeadingsTest, TheTextStillEndsWithAParagraph) {
  Write(u"1T1S1c");
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(Text(), u"1S1c1T_");
  Doc.Undo();
  // The last section is turned, so that "1c" can't simply join the upright pages in front of which
  // it is put.
  Doc.Sections[1]->PageSetup.Landscape = 1;
  Choose({2}).MoveBefore(0);  // a section of its own, which it stays
  EXPECT_EQ(Text(), u"1c1T1S");
  EXPECT_EQ(Doc.GetSection(1)->PageSetup.Landscape, 1);
  EXPECT_EQ(Doc.GetSection(2)->PageSetup.Landscape, 0);
  Doc.Undo();
  EXPECT_EQ(Text(), u"1T1S1c");
}

// Its section has a header of its own, and a part of it stays there.
TEST_F(HeadingsTest, AChapterMovesAsItDidBeforeAnotherWentThereAndBack) {
  // A chapter goes to the front and back, by a second move or by undo, and then the third one
  // moves. Both ways must leave the sections in a state from which that move comes out the same.
  WriteWithLooks(u"1U1b_1V2d");
  for (const bool byHand : {false, true}) {
    Choose({1}).MoveBefore(0);
    // After the first move the former first chapter has index 1, so the same call puts it back in
    // front.
    byHand ? Choose({1}).MoveBefore(0) : Doc.Undo();
    Choose({2}).MoveBefore(0);
    EXPECT_EQ(Sections(), u"1V1U1b_|2d");
    Doc.UndoAll();
  }
}

// Heading 0 is the empty paragraph, since "a" is body text. At the end of the text it must not
// pass for a mere empty last line; the level 1 tells it from "b", which has 0.
TEST_F(HeadingsTest, AnEmptyOneStaysAHeadingAtTheEnd) {
  TDocBuilder(Doc).Par(u"a").Par(u"", {{ppOutlineLevel, 1}}).Par(u"b", {{ppOutlineLevel, 0}}).SectionBreak().Par(u"c");
  Doc.Sections[1]->PageSetup.Landscape = 1;
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(ListHeadings(Doc).back().Level, 1);
}

// The last section holds only an empty paragraph, with a page width of its own. When the chapter
// in front of it goes away, that section must neither vanish nor lend its width to what now ends
// before it.
TEST_F(HeadingsTest, AnEmptySectionAtTheEndWaitsForAnotherChapter) {
  TDocBuilder(Doc)
      .Par(u"a", {{ppOutlineLevel, 0}})
      .SectionBreak()
      .Par(u"b", {{ppOutlineLevel, 0}})
      .SectionBreak()
      .Par(u"");
  Doc.Sections.back()->PageSetup.Width = 9000;
  for (const bool isDeleted : {false, true}) {
    // After either of them "a" is the last heading, which makes the checks below hold for both.
    isDeleted ? Choose({1}).Delete(true) : Choose({1}).MoveBefore(0);
    const int last = Doc.GetStoryEnd(stMainText);
    EXPECT_EQ(Doc.GetParLength(last), 1);
    EXPECT_EQ(Doc.GetPageSetupSection(last)->PageSetup.Width, 9000);
    EXPECT_EQ(ListHeadings(Doc).back().Text, u"a");
    // The paragraph in front belongs to a chapter, which must not have taken over the width of the
    // empty section.
    EXPECT_NE(Doc.GetPageSetupSection(last - 1)->PageSetup.Width, 9000);
    Doc.Undo();
  }
}

TEST_F(HeadingsTest, AnEmptyOneBehindColumnsStaysWhenAChapterGoesToTheEnd) {
  WriteWithLooks(u"1aC1xC2");
  // Takes the only character out of the last heading, which leaves an empty paragraph with a
  // heading level behind the columns.
  Doc.DeleteText(MakeCharFragment(6, 0));
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(ListHeadings(Doc).size(), 3u) << WideToUtf8(Text());
}

TEST_F(HeadingsTest, APartThatComesBehindTheLastColumnsTakesTheEmptyLineThere) {
  WriteWithLooks(u"12a2bCxC");
  Choose({1}).MoveBefore(-1);
  // The moved part stands behind the last break with no "_" after it, so it has filled the empty
  // last paragraph instead of adding to it.
  EXPECT_EQ(Sections(), u"12b_|x_|2a");
}

// "A" ends with an empty heading. When it comes to the end of the section, that empty paragraph
// holds the break and doesn't count as a heading any more. The move is made once in the outline
// and once by keys.
TEST_F(HeadingsTest, AnEmptyOneThatASectionEndsWithIsAHeadingNoLonger) {
  for (const bool byKeys : {false, true}) {
    TDocEditing doc;
    TDocBuilder(doc)
        .Par(u"A", {{ppOutlineLevel, 0}})
        .Par(u"a")
        .Par(u"", {{ppOutlineLevel, 1}})
        .Par(u"B", {{ppOutlineLevel, 0}})
        .Text(u"b")
        .SectionBreak()
        .Par(u"C", {{ppOutlineLevel, 0}});
    const TPictureWindow window(doc, 200, 150);
    // Collapses "B", so that a single step down by keys passes the heading and its text together.
    doc.ToggleCollapse(3);
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    if (byKeys) {
      doc.Select({{0, 0}, {3, 0}});
      doc.Do.MoveParagraphs(false);
      // The selection has to stay on the three paragraphs that moved, now 2 to 4, so that a
      // further key press would move the same ones.
      EXPECT_EQ(doc.Selection[0], (TFragment{{2, 0}, {4, 1}}));
    } else {
      outline.SetFolded(0, true);
      outline.SelectOnly(0);
      outline.MoveBefore(3);
    }
    // There were four headings: "A", the empty one, "B" and "C".
    EXPECT_EQ(ListHeadings(doc).size(), 3u);
  }
}

// "c" begins its page by way of a section. In front it gets a section of its own and "d" goes on
// behind "b"; moved back, it must leave exactly the two sections from before.
TEST_F(HeadingsTest, APageThatASectionBeginsGoesAndComesBackWithItsChapter) {
  Write(u"1a1bS1c1d");
  Choose({2}).MoveBefore(0);
  EXPECT_EQ(Sections(), u"1c|1a1bS1d");
  Choose({0}).MoveBefore(3);
  EXPECT_EQ(Sections(), u"1a1bS|1c1d");
}

// One move and what Sections reads after it. Chosen holds heading indexes and Place the heading in
// front of which they go, or -1 for the end.
struct TMoveCase {
  std::u16string_view Before;
  std::vector<int> Chosen;
  int Place;
  std::u16string_view After;  // with a line between the sections
};
// Runs the same check over several sets of cases, which are added where their rules are explained.
class HeadingsAndBreaks : public HeadingsTest, public testing::WithParamInterface<TMoveCase> {};

// A break that ends a section or a page parts the chapters around it and isn't the property of the
// one it stands in. So when chapters change places within a section, the break ends up at the end
// of whichever comes last.
TEST_P(HeadingsAndBreaks, ABreakStaysBehindTheLastChapterOfItsSection) {
  Write(GetParam().Before);
  const std::u16string before = Sections();
  Choose(GetParam().Chosen).MoveBefore(GetParam().Place);
  EXPECT_EQ(Sections(), GetParam().After);
  // Some cases choose a place where the chapter already is. They change nothing, so there is
  // nothing to take back.
  if (Doc.CanUndo()) Doc.Undo();
  EXPECT_EQ(Sections(), before);
}
// In the first case "b" moves with its letter "S", but the break goes over to "a": "1bS1a|1c".
// With "_" the break has a paragraph of its own, which simply stays. A table can't hold a break,
// so "1T" in last place gets an empty paragraph for it.
INSTANTIATE_TEST_SUITE_P(, HeadingsAndBreaks,
                         testing::ValuesIn<TMoveCase>({
                             {u"1a1bS1c", {1}, 0, u"1bS1a|1c"},
                             {u"1a1bS1c", {0}, 2, u"1bS1a|1c"},
                             {u"1a1bS1c", {1}, -1, u"1a|1c1bS"},
                             {u"1a1b_1c", {1}, 0, u"1b1a_|1c"},
                             {u"1a1b_1c", {0}, 2, u"1b1a_|1c"},
                             {u"1a1b_1c", {1}, 2, u"1a1b_|1c"},
                             {u"1T1bS1c", {1}, 0, u"1bS1T_|1c"},
                             {u"1T1bS1c", {0}, 2, u"1bS1T_|1c"},
                             {u"1T1bS1c1d", {1, 3}, 0, u"1bS1d1T_|1c"},
                             {u"1a1b1dS1c", {1, 2}, 0, u"1b1dS1a|1c"},
                             {u"1x1a1bS1c", {0, 2}, 3, u"1a1x1bS|1c"},
                             {u"1a1bP1c", {1}, 0, u"1b1aP1c"},
                             {u"1a1bP1c", {0}, 2, u"1b1aP1c"},
                             {u"1aP1bP1c", {1}, 0, u"1bP1aP1c"},
                             {u"1aP1bP1c", {0}, 2, u"1bP1aP1c"},
                             {u"1aP1bP1c", {2}, 0, u"1cP1aP1b"},
                             {u"1aP1bP1c", {0}, -1, u"1bP1cP1a"},
                             {u"1aS1bP1c", {0}, 2, u"1b_|1aS|1c"},
                             {u"1aP1b_1c", {1}, 0, u"1bP1a_|1c"},
                             {u"1aP1bS1c", {1}, 0, u"1bSP1a_|1c"},
                             {u"1aP1b_1c", {0}, 2, u"1bP1a_|1c"},
                             {u"1aP1bS1c", {0}, 2, u"1bSP1a_|1c"},
                             {u"1a1bS1cS1d", {2}, 1, u"1a|1cS1bS|1d"},
                             {u"1aS1T1d", {0}, 2, u"1T_|1aS1d"},
                             {u"1T1bS1cS1d", {2}, 1, u"1T_|1cS1bS|1d"},
                             {u"1aS1b1c1d", {0, 1}, 3, u"1c1aS|1b1d"},
                             {u"1a1b1cS1d", {2, 3}, 0, u"1cS|1d1a1b"},
                             {u"12aP1c", {0, 1}, -1, u"1cP12a"},
                             {u"1aP1bP1cP1d", {0, 2}, -1, u"1bP1dP1aP1c"},
                         }));

// Where other programs write the breaks between chapters.
INSTANTIATE_TEST_SUITE_P(WithinTheText, HeadingsAndBreaks,
                         testing::ValuesIn<TMoveCase>({
                             {u"1aHbHcHd", {0}, 2, u"1bHaHcHd"},
                             {u"1aHbHc", {0}, -1, u"1bHcHa"},
                             {u"1aHbHc", {2}, 0, u"1cHaHb"},
                             {u"1B1B1c", {0}, -1, u"1B1c1B"},
                             {u"1B1B1c", {2}, 0, u"1c1B1B"},
                             {u"1aHbHc", {1}, 1, u"1aHbHc"},
                         }));

// Column breaks in front of headings belong to the place as page breaks do. A chapter that comes
// to the top of a column takes the break into its first line, and the one that stood there loses
// it.
TEST_F(HeadingsTest, WhatComesToTheTopOfAColumnBeginsInItsFirstLine) {
  TDocBuilder builder(Doc);
  builder.Par(u"a", {{ppOutlineLevel, 0}});
  for (const char16_t* text : {u"b", u"c"}) builder.Special(scColumnBreak).Par(text, {{ppOutlineLevel, 0}});
  builder.Par(u"d", {{ppOutlineLevel, 0}});
  // Text would show only the first character of a paragraph, so the whole text is joined here,
  // with "|" for a column break and without the paragraph ends.
  const auto text = [&] {
    std::u16string all;
    for (int par = 0; par < 4; par++) all += Doc.Pars[par]->GetText();
    std::ranges::replace(all, char16_t{scColumnBreak}, u'|');
    std::erase(all, char16_t{scParEnd});
    return all;
  };
  // Moving "d" in front of "b" turns "a|b|cd" into "a|db|c": the break is now in "d". The number
  // of headings shows that a break in front of the words doesn't keep a paragraph from being one.
  for (const auto& [chosen, place, after] : std::initializer_list<std::tuple<int, int, std::u16string>>{
           {3, 1, u"a|db|c"}, {0, 2, u"b|a|cd"}, {1, -1, u"a|cd|b"}}) {
    Choose({chosen}).MoveBefore(place);
    EXPECT_EQ(text(), after);
    EXPECT_EQ(ListHeadings(Doc).size(), 4u);
    Doc.Undo();
    EXPECT_EQ(text(), u"a|b|cd");
  }
}

// The text before and after the first chapter is deleted.
class TheFirstChapter : public HeadingsTest,
                        public testing::WithParamInterface<std::pair<std::u16string_view, std::u16string_view>> {};

// When the first chapter goes, the break that parted it from the second goes too, wherever it was
// written. Otherwise the text would begin with an empty page.
TEST_P(TheFirstChapter, LeavesItsPageToTheNext) {
  const auto [before, after] = GetParam();
  Write(before);
  Choose({0}).Delete(true);
  EXPECT_EQ(Text(), after);
  Doc.Undo();
  EXPECT_EQ(Text(), before);
}
INSTANTIATE_TEST_SUITE_P(, TheFirstChapter,
                         testing::Values(std::pair{u"1aHbHc", u"1bHc"}, std::pair{u"1B1b", u"1b"},
                                         std::pair{u"1aP1b", u"1b"}));

class TheLastChapter : public HeadingsTest, public testing::WithParamInterface<std::u16string_view> {};

// When the last chapter goes, the break in front of it goes with it, so that no empty page is left
// at the end.
TEST_P(TheLastChapter, TakesItsPageAlong) {
  Write(GetParam());
  Choose({1}).Delete(true);
  EXPECT_EQ(Text(), GetParam().substr(0, 2));
  // Text can't tell this, since "B" looks the same with and without a break behind it. So the
  // paragraph is asked itself.
  EXPECT_FALSE(Doc.Pars[1]->HoldsBreak(false));
  Doc.Undo();
  EXPECT_EQ(Text(), GetParam());
}
INSTANTIATE_TEST_SUITE_P(, TheLastChapter, testing::Values(u"1aHb", u"1aP1b", u"1B1b"));

// Whether a paragraph is a heading depends on its text and not only on its style: a break alone
// doesn't count, and it changes with the first letter typed and the last one deleted.
TEST_F(HeadingsTest, ABreakAloneBecomesOneWithItsText) {
  Doc.EnsureBuiltinStyle(siHeading1);
  TDocBuilder(Doc).Par(u"a").Special(scColumnBreak).Par();
  // Behind the column break, so that the letters typed later come after it in the same paragraph.
  Doc.SetCaretAt(1, 1);
  Doc.Do.ApplyStyle(Doc.Styles.IndexOfId(siHeading1));
  EXPECT_TRUE(ListHeadings(Doc).empty());
  Doc.Do.TypeText(u"b");
  EXPECT_EQ(ListHeadings(Doc).size(), 1u);
  Doc.Do.DeleteText(MakeCharFragment(1, 1));
  EXPECT_TRUE(ListHeadings(Doc).empty());
  Doc.Do.TypeText(u"c");
  EXPECT_EQ(ListHeadings(Doc).size(), 1u);
  Doc.Undo();
  EXPECT_TRUE(ListHeadings(Doc).empty());
}

// Typing a page break and a new line in front of a heading would give both paragraphs its style.
// The one with the break must become normal text, or it would count as a heading once it got
// words.
TEST_F(HeadingsTest, ABreakInFrontOfOneHasAnotherStyle) {
  for (const int id : {siNormal, siHeading1}) Doc.EnsureBuiltinStyle(id);
  TDocBuilder(Doc).Par(u"a").Par(u"b");
  Doc.SetCaretAt(1, 0);
  Doc.Do.ApplyStyle(Doc.Styles.IndexOfId(siHeading1));
  Doc.Do.TypeText(u"\f\r");
  EXPECT_EQ(Text(), u"aPb");
  EXPECT_EQ(Doc.Caret, (TDocPos{2, 0}));
  EXPECT_EQ(Doc.Pars[1]->GetStyle()->Id, siNormal);
  EXPECT_EQ(Doc.Pars[2]->GetStyle()->Id, siHeading1);
}

// Joining a break with the heading behind it must leave the level of the heading, not that of the
// break's paragraph.
TEST_F(HeadingsTest, OneThatTakesInTheBreakBeforeItStaysOne) {
  Write(u"1aP1b");
  Doc.SetCaretAt(3, 0);
  // The character deleted is the end of the paragraph with the break, so "P1" becomes the single
  // paragraph "H".
  Doc.Do.DeleteText(MakeCharFragment(2, 1));
  EXPECT_EQ(Text(), u"1aHb");
  EXPECT_EQ(ListHeadings(Doc).size(), 2u);
}

// In front of a heading of a higher level is also in front of the break with which it begins.
INSTANTIATE_TEST_SUITE_P(AtTheEndOfAPart, HeadingsAndBreaks,
                         testing::ValuesIn<TMoveCase>({
                             {u"1a2bS1c2d2e", {3}, 2, u"1a2bS2d|1c2e"},
                             {u"1a2b_1c2d2e", {3}, 2, u"1a2b2d_|1c2e"},
                             {u"1a2bP1c2d2e", {3}, 2, u"1a2b2dP1c2e"},
                             {u"1a2TP1c2d2e", {3}, 2, u"1a2T_2dP1c2e"},  // the line below a table stays
                             {u"1a2b2cS1d2e", {1}, 3, u"1a2cS2b|1d2e"},
                             {u"1a2bP1c2d2e", {1, 4}, 2, u"1a2b2eP1c2d"},
                             {u"1a2bS1c2d2e", {3, 4}, 2, u"1a2bS2d2e|1c"},
                             {u"1a2T_1c2T1d", {3}, 2, u"1a2T2T_|1c1d"},
                             {u"1a2B1c2d2e", {3}, 2, u"1a2B2d1c2e"},
                             {u"1a2b_1c2dSe2f", {3}, 2, u"1a2b2dS|e|1c2f"},
                         }));

// A step by keys instead of a move in the outline; the paragraphs needn't be headings.
struct TKeyCase {
  std::u16string_view Before;
  int First, Last;  // the paragraphs that are selected
  bool Up;
  std::u16string_view After;
  bool Turned = false;  // the first section, and no other
};
class SectionsByKeys : public HeadingsTest, public testing::WithParamInterface<TKeyCase> {};

// Whole paragraphs are moved over a neighbour, and the neighbour must stay on pages like those it
// had. In "abSxSde" the middle section goes down over "d", which then joins the first section. If
// that one is turned, "d" gets a section of its own: "abS|d|xS|e".
TEST_P(SectionsByKeys, WhatIsPassedKeepsItsPages) {
  const TKeyCase& test = GetParam();
  Write(test.Before);
  Doc.Sections[0]->PageSetup.Landscape = test.Turned;
  const std::u16string before = Sections();
  Doc.SelectRanges(TFragment{{test.First, 0}, Doc.GetParEndPos(test.Last)});
  Doc.Do.MoveParagraphs(test.Up);
  EXPECT_EQ(Sections(), test.After);
  Doc.Undo();
  EXPECT_EQ(Sections(), before);
}
INSTANTIATE_TEST_SUITE_P(, SectionsByKeys,
                         testing::ValuesIn<TKeyCase>({
                             {u"abSxSde", 3, 4, false, u"abSd|xS|e"},
                             {u"abSxSde", 3, 4, true, u"ab|xS|Sde"},
                             {u"ab_xSde", 3, 4, false, u"abd_|xS|e"},
                             {u"ab_xSde", 3, 4, true, u"a_|xS|bde"},
                             {u"abSxSde", 3, 4, false, u"abS|d|xS|e", true},
                             {u"abSxSde", 3, 4, true, u"ab|xS|S|de", true},
                             {u"xSde", 0, 1, false, u"d|xS|e"},
                             {u"aTxSd", 3, 4, true, u"axST_|d"},
                             {u"abx_d", 2, 3, true, u"axb_|d"},
                             {u"aS_d", 2, 2, true, u"a|_|Sd"},
                         }));

// Tries the selections of a small text with a step and the step back.
class TheOtherKey : public HeadingsTest, public testing::WithParamInterface<std::u16string_view> {};

// A step up and one down, or the other way round, must cancel out without any use of undo, also
// where a step crosses a break.
TEST_P(TheOtherKey, TakesBackWhatAKeyHasMoved) {
  Write(GetParam());
  const std::u16string before = Sections();
  for (int first = 0; first <= Doc.GetStoryEnd(stMainText); first++) {
    const TSection& section = *Doc.GetSection(first);
    // Sections of three or more paragraphs aren't tried as a whole, which is why the inner loop
    // stops one paragraph earlier when it starts at the first.
    const bool isLong = section.LastPar > section.FirstPar + 1;  // text keeps its pages when all of it passes by
    for (int last = first; last <= section.LastPar - (isLong && first == section.FirstPar); last++) {
      for (const bool up : {false, true}) {
        Doc.SelectRanges(TFragment{{first, 0}, Doc.GetParEndPos(last)});
        Doc.Do.MoveParagraphs(up);
        const std::u16string between = Sections();
        // At the edge of the text the first step does nothing. Then the step back is left out,
        // since it would be a real move.
        if (Doc.CanUndo()) Doc.Do.MoveParagraphs(!up);
        EXPECT_EQ(Sections(), before) << first << "-" << last << (up ? " up" : " down") << " over "
                                      << WideToUtf8(between);
        Doc.UndoAll();
      }
    }
  }
}
INSTANTIATE_TEST_SUITE_P(, TheOtherKey, testing::Values(u"abScd_eTfPg", u"a_b_c", u"ab_c_d"));

// The first section holds the header and the second shows it by going on with it. If the second
// comes first, there is nothing before it to go on with, so the header has to be held by whatever
// section is now the first.
TEST_F(HeadingsTest, ASectionThatComesFirstKeepsTheHeaderThatItHadFromAnother) {
  Write(u"1aS1b");
  TDocBuilder(Doc).HeaderFooter(hsHeader, u"H");
  // The builder gave the header to the last section; the swap puts it into the first and leaves
  // the last without one of its own.
  std::swap(Doc.Sections[0]->HeaderFooters, Doc.Sections[1]->HeaderFooters);
  Choose({1}).MoveBefore(0);
  for (const int par : {0, 2}) {
    const TField* header = Doc.GetSection(par)->GetShownHeader(hsHeader);
    ASSERT_TRUE(header);
    // Both chapters show the very same header, held by the first section, and not a copy of it.
    EXPECT_EQ(header, Doc.GetSection(0)->HeaderFooters[hsHeader]);
    EXPECT_EQ(Doc.Pars[Doc.GetFieldRange(*header).Start.Par]->GetChar(0), u'H');
  }
  Doc.Undo();
  // After undo the section of "b" is again without a header of its own and only goes on with the
  // first.
  EXPECT_FALSE(Doc.GetSection(3)->HeaderFooters[hsHeader]);
}

// The other way round: the section that holds the header moves behind text that showed it, and
// "b", now in front, must still have it.
TEST_F(HeadingsTest, WhatTheFirstSectionPassesKeepsTheHeader) {
  Write(u"1aS1b1c");
  TDocBuilder(Doc).HeaderFooter(hsHeader, u"H");
  std::swap(Doc.Sections[0]->HeaderFooters, Doc.Sections[1]->HeaderFooters);
  Choose({0}).MoveBefore(2);
  EXPECT_EQ(Sections(), u"1b|1aS1c");
  // The loop goes over the sections themselves, so their ranges and indexes have to be up to date.
  Doc.UpdateSectionRanges();
  for (const auto& section : Doc.Sections) EXPECT_TRUE(section->GetShownHeader(hsHeader)) << section->Index;
}

// The moved part lands between a wide page and an upright chapter. It may not join the wide
// section, and "c" must go on beginning a page, so "2d" gets a section to itself.
TEST_F(HeadingsTest, APartBeginsItsPageAlsoBehindAChapterThatCameBehindAWideOne) {
  Write(u"1aS2wS1c2d2e");
  Doc.Sections[1]->PageSetup.Landscape = 1;
  Choose({3}).MoveBefore(2);
  EXPECT_EQ(Sections(), u"1aS|2wS|2d|1c2e");
}

// One that shares its section becomes another between them, as when it is pasted there, or goes on where several are.
TEST_F(HeadingsTest, ChaptersWithHeadersOfTheirOwnKeepTheirPagesWhateverComesInFront) {
  // Three sections with headers "a", "c" and "d", named after their first chapters. "b" and "e"
  // share the sections of others, which makes them the ones whose headers may change.
  Write(u"1a1bS1cS1d1e");
  Doc.UpdateSectionRanges();
  for (const auto& section : Doc.Sections) {
    const char16_t letter = Doc.Pars[section->FirstPar + 1]->GetChar(0);
    const auto last = Doc.Sections.back()->HeaderFooters;
    TDocBuilder(Doc).HeaderFooter(hsHeader, {&letter, 1});
    std::swap(section->HeaderFooters, Doc.Sections.back()->HeaderFooters);
    // For the last section the swap was one with itself and the new header is to stay, so only the
    // others give back what the last one had.
    if (section != Doc.Sections.back()) Doc.Sections.back()->HeaderFooters = last;
  }
  // The headers read in the order of the chapters after the move. In the first case "b" goes
  // between "c" and "d" and shows "d", which gives "acddd". In the third "e" comes to the end of
  // the first section and shows its "a".
  const struct {
    std::vector<int> Chosen;
    int Before;
    std::u16string After;
    std::string Headers;  // of the chapters
  } cases[] = {
      {{1}, 3, u"1a|1cS|1bS|1d1e", "acddd"}, {{0}, 3, u"1bS|1cS|1a|1d1e", "acddd"},
      {{4}, 2, u"1a1bS1e|1cS|1d", "aaacd"},  {{1, 4}, 2, u"1a1bS1e|1cS|1d", "aaacd"},
      {{4}, 0, u"1e1a1bS|1cS|1d", "aaacd"},  // the first pages may hold all chapters
      {{4}, 3, u"1a1bS|1cS|1e1d", "aacdd"},  // they stay in their section
  };
  const std::u16string before = Sections();
  for (const auto& test : cases) {
    Choose(test.Chosen).MoveBefore(test.Before);
    EXPECT_EQ(Sections(), test.After);
    std::string headers;
    for (const THeading& heading : ListHeadings(Doc)) headers += HeaderOf(heading.Par);
    EXPECT_EQ(headers, test.Headers);
    // Each section must hold a header itself. One that merely went on with the section before
    // would change its header with the next move.
    for (const auto& section : Doc.Sections) EXPECT_TRUE(section->HeaderFooters[hsHeader]) << WideToUtf8(test.After);
    Doc.Undo();
    EXPECT_EQ(Sections(), before);
  }
}

// The place in front of heading 2 is both the end of the first section and the start of the
// second. A chapter that comes from one of them stays in that one, so its header doesn't change.
TEST_F(HeadingsTest, ChaptersThatShareASectionStayThereAlsoAtItsEdges) {
  WriteWithLooks(u"1U1bS1V1d");
  for (const auto& [chapter, after] : {std::pair(3, u"1U1bS|1d1V"), {0, u"1bS1U|1V1d"}}) {
    Choose({chapter}).MoveBefore(2);
    EXPECT_EQ(Sections(), after);
    std::string headers;
    for (const THeading& heading : ListHeadings(Doc)) headers += HeaderOf(heading.Par);
    EXPECT_EQ(headers, "UUVV");
    Doc.Undo();
  }
}

// The last section has an empty header, so that it doesn't show the "U" before it. Its distance to
// the header differs too, but with no header to show this is no reason to keep "c" on pages of its
// own.
TEST_F(HeadingsTest, WhereHeadersWouldStandMakesNoOtherPagesWhereThereAreNone) {
  WriteWithLooks(u"1aS1US1c1d");
  TDocBuilder(Doc).HeaderFooter(hsHeader, u"");
  Doc.Sections[2]->PageSetup.HeaderDistance = 0;
  Choose({2}).MoveBefore(1);
  EXPECT_EQ(Sections(), u"1aS1c|1US|1d");  // "c" only followed other pages
  EXPECT_EQ(HeaderOf(2), "");
}

// The heading "1U" moves away without its subordinate "2b". That part stays behind the wide page
// in a section of its own, while the heading joins "a".
TEST_F(HeadingsTest, AHeadingThatLeavesItsPartsLeavesThemTheirPagesToo) {
  WriteWithLooks(u"1aSwS1U2b");
  Choose({1}).MoveBefore(0);
  EXPECT_EQ(Sections(), u"1U1aS|wS|2b");
}

// The first section has no header. A chapter from it that comes behind "U" must show none,
// although a section without one of its own would go on with the one before.
TEST_F(HeadingsTest, AChapterWithoutAHeaderTakesNoneThatBelongsToAnother) {
  WriteWithLooks(u"1a1bS1US1V");
  for (const int chapter : {0, 1}) {
    for (const auto& [place, headers] : {std::pair(3, " U  V"), {-1, " U V "}}) {
      Choose({chapter}).MoveBefore(place);
      std::string shown;
      // The blank between chapters makes a missing header visible: in " U  V" the first and the
      // third chapter have none.
      for (const THeading& heading : ListHeadings(Doc)) shown += (heading.Par > 0 ? " " : "") + HeaderOf(heading.Par);
      EXPECT_EQ(shown, headers) << chapter;
      Doc.Undo();
    }
  }
}

// Both annexes have the header "V" but differ in the turn of their pages. A chapter that comes
// between two sections with the same header takes it, which gives "UVVV" whichever chapter it is.
TEST_F(HeadingsTest, AChapterOfTheReportHasTheHeaderOfTheAnnexesBetweenThem) {
  WriteWithLooks(u"1a1bUS1cVS1wV");
  for (const int chapter : {0, 1}) {
    Choose({chapter}).MoveBefore(3);
    std::string shown;
    for (const THeading& heading : ListHeadings(Doc)) shown += HeaderOf(heading.Par);
    EXPECT_EQ(shown, "UVVV") << chapter;
    Doc.Undo();
  }
}

// Three chapters in columns, and two sections of one each, alike or with headers of their own.
struct TGuestCase {
  const char16_t* Text;
  int Chapter, Place, Now, Back;
  const char16_t* Between;
};
// Place is where the chapter goes, Now its index once it is there, and Back the place that returns
// it. Between is what must be read in the meantime.
class GuestsOnTheMap : public HeadingsTest, public testing::WithParamInterface<TGuestCase> {};

// A chapter from the columns visits single sections and returns. Meanwhile it has one column, and
// once back it must have the columns of its old section again without leaving a section behind.
TEST_P(GuestsOnTheMap, HaveTheirOwnPagesAgainWhenTheyComeBack) {
  const auto& [text, chapter, place, now, back, between] = GetParam();
  WriteWithLooks(text);
  // Adds a digit for the columns at each heading. "22111" says that the two chapters that stayed
  // have two columns and the other three, with the guest, one.
  const auto pages = [&] {
    std::u16string all = Sections();
    for (const THeading& heading : ListHeadings(Doc))
      all += static_cast<char16_t>(u'0' + Doc.GetSection(heading.Par)->Format.ColumnCount);
    return all;
  };
  const std::u16string before = pages();
  Choose({chapter}).MoveBefore(place);
  EXPECT_EQ(pages(), between);
  Choose({now}).MoveBefore(back);
  EXPECT_EQ(pages(), before);
  Doc.Undo();
  // Takes back only the return, which shows that it was a single step in the undo list.
  EXPECT_EQ(pages(), between);
}
INSTANTIATE_TEST_SUITE_P(, GuestsOnTheMap,
                         testing::ValuesIn<TGuestCase>({
                             {u"1a1b1xS1cS1d", 0, 4, 3, 0, u"1b1xS|1cS|1a|1d22111"},
                             {u"1a1b1xS1cS1d", 1, 4, 3, 1, u"1a1xS|1cS|1b|1d22111"},
                             {u"1a1x1bS1cS1d", 2, 4, 3, 2, u"1a1x|1cS|1bS|1d22111"},
                             {u"1a1b1xS1US1V", 0, 4, 3, 0, u"1b1xS|1US|1a|1V22111"},
                             {u"1a1x1bS1US1V", 2, 4, 3, 2, u"1a1x|1US|1bS|1V22111"},
                             {u"1a1x1bS1US1V", 2, -1, 4, 2, u"1a1x|1US|1V1bS22111"},
                         }));

// One header serves all sections, held by the first. Moving a chapter with a wide page in it makes
// and joins sections, and the header may be handed on but not copied.
TEST_F(HeadingsTest, AHeaderOfAllPagesStaysOne) {
  Write(u"1a1b1cSwSd1e");
  TDocBuilder(Doc).HeaderFooter(hsHeader, u"H");
  std::swap(Doc.Sections[0]->HeaderFooters, Doc.Sections[2]->HeaderFooters);
  Doc.Sections[1]->PageSetup.Landscape = 1;
  for (const auto& [place, text] : {std::pair(0, u"1cS|wS|d1a1b1e"), {1, u"1a1cS|wS|d1b1e"}, {-1, u"1a1b1e1cS|wS|d"}}) {
    Choose({2}).MoveBefore(place);
    EXPECT_EQ(Sections(), text);
    // The number of header stories in the document; a copy would raise it even if the pages looked
    // right.
    EXPECT_EQ(Doc.StoryCounts[stHeadersFooters], 1);
    Doc.Undo();
  }
}

// The start of the page numbers belongs to the first chapter behind the front matter "x",
// whichever chapter that is. Moving or deleting it must hand the number on to the next one.
TEST_F(HeadingsTest, TheBodyBeginsWithItsPageNumberWhicheverChapterComesFirst) {
  Write(u"xS1aSwS1b1cSwS1d");
  Doc.Sections[2]->PageSetup.Landscape = Doc.Sections[4]->PageSetup.Landscape = 1;
  Doc.Sections[1]->PageNumberStart = 1;
  // The letter is read from the second paragraph of the section, since the chapters have their
  // heading in the first.
  const auto numbered = [&] {  // the chapters that begin with a number of their own, by their text
    Doc.UpdateSectionRanges();
    std::u16string chapters;
    for (const auto& section : Doc.Sections) {
      if (section->PageNumberStart >= 0) chapters += Doc.Pars[section->FirstPar + 1]->GetChar(0);
    }
    return chapters;
  };
  // Stands for deleting instead of moving. It is another value than -1, which is the end of the
  // text, but is negative too, so the condition below treats both alike.
  constexpr int nowhere = -2;
  const auto move = [&](int chosen, int place) {
    TOutline outline = Choose({chosen});
    place == nowhere ? outline.Delete(true) : outline.MoveBefore(place);
    const std::u16string found = numbered();
    if (Doc.CanUndo()) Doc.Undo();
    return found;
  };
  for (const int chosen : {0, 1, 2, 3}) {
    for (const int place : {nowhere, -1, 0, 1, 2, 3}) {
      // "b" comes first if "a" is deleted or goes behind it. Otherwise the one moved to place 0 is
      // first, and else it is still "a". Place 1 leaves "a" where it is, so it isn't among the
      // first cases.
      const char16_t first = chosen == 0 && (place < 0 || place > 1) ? u'b' : place == 0 ? u"abcd"[chosen] : u'a';
      EXPECT_EQ(move(chosen, place), std::u16string(1, first)) << chosen << " " << place;
    }
  }
  // Now "d" restarts as well. Its number must stay with it, while that of the body still passes
  // from "a" to "b".
  Doc.Sections[5]->PageNumberStart = 1;  // an annex, which keeps its own
  EXPECT_EQ(move(0, 2), u"bd");
  EXPECT_EQ(move(0, -1), u"bd");
  EXPECT_EQ(move(1, 0), u"bd");
  EXPECT_EQ(move(0, nowhere), u"bd");

  Doc.Sections[0]->PageNumberFormat = 3;  // there and back, by keys
  // Paragraphs 2 to 6 are the chapter "a" with its wide page. A step either way and back must
  // leave the number at "a" and not in the front matter or at "b".
  Doc.SelectRanges(TFragment{{2, 0}, Doc.GetParEndPos(6)});
  for (const bool up : {true, false}) {
    for (const bool way : {up, !up}) Doc.Do.MoveParagraphs(way);
    EXPECT_EQ(numbered(), u"ad") << up << WideToUtf8(Sections());
  }
}

// A section that is filled by one chapter goes as a whole, and its columns must neither spread to
// the neighbours nor get lost.
TEST_F(HeadingsTest, AChapterInColumnsKeepsThemForItself) {
  Write(u"1aS1bS1c1d1e");
  Doc.Sections[1]->Format.ColumnCount = 2;
  // Collects only what is set in two columns, with "_" for empty paragraphs, so a line added in
  // columns by mistake would show.
  const auto columns = [&] {
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      if (Doc.GetSection(par)->Format.ColumnCount == 2)
        text += Doc.GetParLength(par) > 1 ? Doc.Pars[par]->GetChar(0) : u'_';
    }
    return text;
  };
  for (const auto& [before, text] : {std::pair(3, u"1aS1c1bS1d1e"), {-1, u"1aS1c1d1e1bS"}, {0, u"1bS1aS1c1d1e"}}) {
    Choose({1}).MoveBefore(before);
    EXPECT_EQ(Text(), text);
    EXPECT_EQ(columns(), u"1bS");
    Doc.Undo();
    EXPECT_EQ(columns(), u"1bS");
    // Undo also has to take away the sections that the move needed.
    EXPECT_EQ(Doc.Sections.size(), 3u);
  }
}

// The columns belong to the chapter "a" and don't reach its end of the text in one piece: behind
// them an empty paragraph in a single column follows when they come last, and it goes again when
// other text comes there.
TEST_F(HeadingsTest, BehindColumnsThatComeToTheEndTheTextIsAsWideAsBefore) {
  TDocBuilder(Doc).Par(u"1", {{ppOutlineLevel, 0}}).SectionBreak(sbContinuous, u"a").Par(u"b");
  TDocBuilder(Doc).SectionBreak(sbContinuous, u"S").Par(u"1", {{ppOutlineLevel, 0}}).Par(u"c");
  Doc.Sections[1]->Format.ColumnCount = 2;
  // The moves below follow one another without undo, so each text is the start for the next step.
  const auto check = [&](std::u16string_view text) {
    EXPECT_EQ(Sections(), text);
    EXPECT_EQ(Doc.GetSection(Doc.GetStoryEnd(stMainText))->Format.ColumnCount, 1);
  };
  Choose({0}).MoveBefore(-1);
  check(u"1c|1a|bS|_");
  Choose({1}).MoveBefore(0);
  check(u"1a|bS|1c");
  Choose({1}).MoveBefore(0);
  check(u"1c|1a|bS|_");
  Choose({0}).MoveBefore(-1);
  check(u"1a|bS|1c");
  Choose({1}).Delete(true);
  check(u"1a|bS|_");
  EXPECT_EQ(ListHeadings(Doc).size(), 1u);
}

// "a" ends with a continuous break, so "b" goes on below it on the same page. When "a" moves, it
// begins a page only where its new surroundings do.
TEST_F(HeadingsTest, TheFirstChapterBeginsNoPageWhereNoneBegan) {
  TDocBuilder(Doc).Par(u"1", {{ppOutlineLevel, 0}}).SectionBreak(sbContinuous, u"a");
  Write(u"1b1cP1dS1e1fS1g1h");
  Doc.Sections[2]->PageSetup.Landscape = 1;
  // In front of "c" and at the end it goes on below the text. In front of "d" there is a page
  // break, and in front of "f" it comes among turned pages, which it can't share.
  for (const auto& [place, kind] : {std::pair(2, sbContinuous), {3, sbNextPage}, {5, sbNextPage}, {-1, sbContinuous}}) {
    Choose({0}).MoveBefore(place);
    int par = 0;
    while (Doc.Pars[par + 1]->GetChar(0) != u'a') par++;
    // A section keeps the kind of the break at its end, so the one in front of the moved heading
    // tells how that heading begins.
    EXPECT_EQ(Doc.GetSection(par - 1)->Format.BreakKind, kind) << place;
    Doc.Undo();
  }
}

// Each paper has a title in one section and goes on below it in another, with a page between the
// papers. Folded papers that change places must keep both kinds of break where they belong.
TEST_F(HeadingsTest, AFoldedPaperGoesOnBelowItsTitle) {
  // Writes the small letters with "-" for a section that goes on below and another "|" for the
  // others, so the start is "a-b|c-d|e-f". The capitals that only carry breaks are left out.
  const auto papers = [&] {
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      const char16_t first = Doc.Pars[par]->GetChar(0);
      if (first >= u'a' && first <= u'z') text += first;
      if (const TSection* ended = Doc.Pars[par]->GetSectionBreak())
        text += ended->Format.BreakKind == sbContinuous ? u'-' : u'|';
    }
    return text;
  };
  for (const std::u16string_view paper : {u"1a", u"1c", u"1e"}) {
    Write(paper);
    TDocBuilder(Doc).SectionBreak(sbContinuous, paper == u"1c" ? u"" : u"X");  // alone, or behind the text
    Write(paper == u"1a" ? u"2bS" : paper == u"1c" ? u"2dS" : u"2f");
  }
  for (const auto& [from, to, after] : {std::tuple(2, 0, u"c-d|a-b|e-f"),
                                        {4, 0, u"e-f|a-b|c-d"},
                                        {4, 2, u"a-b|e-f|c-d"},
                                        {0, 4, u"c-d|a-b|e-f"},
                                        {0, -1, u"c-d|e-f|a-b"},
                                        {2, -1, u"a-b|e-f|c-d"}}) {
    TOutline outline = Choose({from});
    outline.SetFolded(from, true);
    outline.MoveBefore(to);
    EXPECT_EQ(papers(), after) << from << " before " << to;
    Doc.UndoAll();
    // Undo brings back the text but the fold is opened by hand, so that the next case starts
    // unfolded.
    Choose({from}).SetFolded(from, false);
  }
}

// "b" follows "a" on the same page, and only "c" and "d" begin pages. When "a" or "b" moves, its
// continuous break must not end up in front of either.
TEST_F(HeadingsTest, SectionsBeginTheirPagesAlsoBehindOneThatOthersContinued) {
  Write(u"1aC1bS1cS1d");
  for (const auto& [chosen, place] : {std::pair(0, 2), {0, 3}, {1, 0}}) {
    Choose({chosen}).MoveBefore(place);
    for (int par = 1; par <= Doc.GetStoryEnd(stMainText); par++) {
      const char16_t chapter = Doc.Pars[par]->GetChar(0);
      if (chapter != u'c' && chapter != u'd') continue;
      // The letter comes behind its heading, so two paragraphs back is the last one of the section
      // before, whose break is asked for.
      EXPECT_EQ(Doc.GetSection(par - 2)->Format.BreakKind, sbNextPage) << chosen << " before " << place;
    }
    Doc.Undo();
  }
}

// "d" and "e" share a section with a margin of its own. "b" comes between them, which splits that
// section, and "e" must get the margin back behind it.
TEST_F(HeadingsTest, TextBehindASectionThatOthersContinuedKeepsItsPages) {
  Write(u"1aS1bC1cS1d1e");
  Doc.Sections[3]->PageSetup.Left = 2000;
  Choose({1}).MoveBefore(4);
  std::u16string indented;
  for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
    const char16_t c = Doc.Pars[par]->GetChar(0);
    if (c >= u'a' && Doc.GetPageSetupSection(par)->PageSetup.Left == 2000) indented += c;
  }
  // "b" would show up here if it had taken the margin of its new neighbours.
  EXPECT_EQ(indented, u"de");
}

// The mark for a title page belongs to the front of the document. No section that is made, split
// or moved may carry it elsewhere, and whichever comes first must have it.
TEST_F(HeadingsTest, OnlyTheFirstPageIsATitleWhateverIsMoved) {
  Write(u"1aSwSd1b1eSwSf");
  Doc.Sections[0]->PageSetup.TitlePage = Doc.Sections[1]->PageSetup.Landscape = Doc.Sections[3]->PageSetup.Landscape =
      1;
  for (const int chosen : {0, 1, 2}) {
    for (const int place : {0, 1, 2, -1}) {
      Choose({chosen}).MoveBefore(place);
      Doc.UpdateSectionRanges();
      for (const auto& section : Doc.Sections)
        EXPECT_EQ(section->PageSetup.TitlePage, section->Index == 0) << WideToUtf8(Sections());
      if (Doc.CanUndo()) Doc.Undo();
    }
  }
}

// The chapter deleted holds the title page and a wide one. The mark goes over to the section that
// is left, and undo must take it from there again.
TEST_F(HeadingsTest, TheFirstPageStaysATitleWhenItsChapterIsDeleted) {
  Write(u"1aSwS1b");
  Doc.Sections[0]->PageSetup.TitlePage = Doc.Sections[1]->PageSetup.Landscape = 1;
  Choose({0}).Delete(true);
  EXPECT_EQ(Sections(), u"1b");
  EXPECT_EQ(Doc.Sections[0]->PageSetup.TitlePage, 1);
  Doc.Undo();
  EXPECT_EQ(Sections(), u"1aS|wS|1b");
  EXPECT_EQ(Doc.GetSection(6)->PageSetup.TitlePage, 0);
}

// The chapter comes from behind the columns of an index and goes in front of it, where it fits
// into the section of the text. Behind the columns only an empty last paragraph is left.
TEST_F(HeadingsTest, AChapterFromBehindTheIndexJoinsTheTextInFrontOfIt) {
  Write(u"1aT1iC");
  TDocBuilder(Doc).SectionBreak(sbContinuous, u"x");
  Write(u"1bTd");
  Doc.Sections[1]->Format.ColumnCount = 2;
  const std::u16string before = Sections();
  Choose({2}).MoveBefore(1);
  EXPECT_EQ(Sections(), u"1aT1bTd1i_|x|_");
  Doc.Undo();
  EXPECT_EQ(Sections(), before);
}

// The page break goes in front of the moved heading, which shifts it by one paragraph. The caret
// must be on the heading in paragraph 3 and not on the break in 2.
TEST_F(HeadingsTest, TheCaretGoesWithAChapterThatGetsAPageBreak) {
  Write(u"1aP1b_1c");
  Choose({0}).MoveBefore(2);
  EXPECT_EQ(Sections(), u"1bP1a_|1c");
  EXPECT_EQ(Doc.Caret, (TDocPos{3, 0}));
}

// The break behind the cover stays there for "b", which now follows it, and "a" gets another one
// together with its columns.
TEST_F(HeadingsTest, ACoverKeepsItsPageWhenTheChapterBehindItGoes) {
  Write(u"cP1");
  TDocBuilder(Doc).SectionBreak(sbContinuous, u"a").Par(u"x").SectionBreak(sbNextPage, u"x");
  Write(u"1b");
  Doc.Sections[1]->Format.ColumnCount = 2;
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(Sections(), u"cP1bP1a|xx");
}

// Unless all chapters begin pages, the one behind a cover or a table of contents isn't the first chapter's own.
struct TCover {
  std::u16string_view Before, Swapped, WithoutFirst;
};
class Covers : public HeadingsTest, public testing::WithParamInterface<TCover> {};

// Swaps the two chapters from either side, which must give the same result, and then deletes the
// first. With "cP1a1b" the break stays behind the cover and "1b1a" has none, while in "cP1aP1b"
// both chapters begin pages and still do so.
TEST_P(Covers, StandAloneWhicheverChapterFollowsThem) {
  Write(GetParam().Before);
  Choose({1}).MoveBefore(0);
  EXPECT_EQ(Sections(), GetParam().Swapped);
  Doc.Undo();
  // Behind the second chapter is in front of heading 2 if there is one, and else the end of the
  // text.
  Choose({0}).MoveBefore(ListHeadings(Doc).size() > 2 ? 2 : -1);
  EXPECT_EQ(Sections(), GetParam().Swapped);
  Doc.Undo();
  Choose({0}).Delete(true);
  EXPECT_EQ(Sections(), GetParam().WithoutFirst);
}

INSTANTIATE_TEST_SUITE_P(, Covers,
                         testing::Values(TCover{u"cP1a1b", u"cP1b1a", u"cP1b"}, TCover{u"S1a1b", u"S|1b1a", u"S|1b"},
                                         TCover{u"cP1aP1b", u"cP1bP1a", u"cP1b"},
                                         TCover{u"cP1a1bP1d", u"cP1b1aP1d", u"cP1bP1d"}));

// Wide pages begin and end in the middle of chapters.
class MovesAndPages : public HeadingsTest, public testing::WithParamInterface<std::u16string_view> {
 protected:
  using TPages = std::map<char16_t, std::pair<bool, std::string>>;
  // The letters are the keys, so a small letter may stand only once in a text. Capitals, digits
  // and breaks aren't looked at, as they may change their pages with the place.
  TPages FindPages(int first, int last) {  // by the letters of the text: whether they are wide, and their headers
    TPages pages;
    for (int par = first; par <= last; par++) {
      const char16_t c = Doc.Pars[par]->GetChar(0);
      if (c >= u'a' && c <= u'z') pages[c] = {Doc.GetPageSetupSection(par)->PageSetup.Landscape == 1, HeaderOf(par)};
    }
    return pages;
  }
  // Takes how the text should look, makes one move and compares. The map may hold fewer letters
  // than the text, for those that may change; a letter lost by the move would make the lookup
  // throw.
  void Check(const TPages& pages, const std::function<void()>& move) {
    const std::u16string before = Sections();
    move();
    const TPages after = FindPages(0, Doc.GetStoryEnd(stMainText));
    for (const auto& [c, look] : pages) EXPECT_EQ(after.at(c), look) << char(c) << " in " << WideToUtf8(Sections());
    // Many of the moves tried lead nowhere, and then an undo would have nothing to take back.
    if (Doc.CanUndo()) Doc.Undo();
    EXPECT_EQ(Sections(), before);
  }
  // Tries each pair of headings, also a heading with itself, at each place and at the end, with
  // the first of them folded and unfolded.
  void MoveChapters() {
    const int count = static_cast<int>(ListHeadings(Doc).size());
    const TPages pages = FindPages(0, Doc.GetStoryEnd(stMainText));
    for (int first = 0; first < count; first++) {
      for (int second = first; second < count; second++) {
        for (int place = -1; place < count; place++) {
          for (const bool folded : {false, true}) {
            TOutline outline = Choose({first, second});
            outline.SetFolded(first, folded);
            Check(pages, [&] { outline.MoveBefore(place); });
            // Set back by hand, since the undo in Check is only for the text.
            outline.SetFolded(first, false);
          }
        }
      }
    }
  }
  // The text is written before the test begins, so the tests need only move things.
  void SetUp() override { WriteWithLooks(GetParam()); }
};

TEST_P(MovesAndPages, AllTextKeepsItsPagesWhereverChaptersGo) { MoveChapters(); }

// Moves runs of paragraphs by one step either way. What is passed must keep its pages, and so must
// the selection if it reaches over several sections.
TEST_P(MovesAndPages, AllTextKeepsItsPagesWhateverIsMovedByKeys) {
  for (int first = 0, end = Doc.GetStoryEnd(stMainText); first <= end; first++) {
    for (int last = first; last <= end; last++) {
      // A page break behind them stays where it is.
      const bool isBreak =
          first == last ? Doc.Pars[first]->GetSectionBreak() != nullptr : Doc.Pars[last]->GetChar(0) == scPageBreak;
      if (isBreak || Doc.IsInTable(first) || Doc.IsInTable(last)) continue;
      TPages pages = FindPages(0, end);
      if (Doc.GetSection(first) == Doc.GetSection(last)) {  // it goes step by step from page to page
        // Such a selection may come to pages of another kind with a step, so its letters aren't
        // compared.
        for (const auto& [c, wide] : FindPages(first, last)) pages.erase(c);
      }
      for (const bool up : {false, true}) {
        Doc.SelectRanges(TFragment{{first, 0}, Doc.GetParEndPos(last)});
        Check(pages, [&] { Doc.Do.MoveParagraphs(up); });
      }
    }
  }
}
INSTANTIATE_TEST_SUITE_P(, MovesAndPages,
                         testing::Values(u"1a1b1ScwSd1e", u"1a1b_cS2wd1e", u"1abSc1wSd1e1f", u"1aPbSwTS1c1d",
                                         u"1aTSw1bTSc1Td1e", u"1aT1bSwS1cT1d", u"1a1b_1wSc1d", u"1aS2wScSd2e1f2g",
                                         u"1aSPwScd", u"1a1b1c_2wSd2e1f"));

// Sections with headers of their own, and others that go on with them.
class MovesAndHeaders : public MovesAndPages {};

TEST_P(MovesAndHeaders, AllTextKeepsThoseThatItShowedWhereverChaptersGo) { MoveChapters(); }

INSTANTIATE_TEST_SUITE_P(, MovesAndHeaders,
                         testing::Values(u"1aV1bS1cUS1dVS1e", u"1aV1bS1wUS1dVS1e", u"1aV1bS1cUS1dVS1eV",
                                         u"1aS1cUS1dVS1e", u"1aV1bS1cUS1dV1e", u"1aVP1bS1cUS1dVP1e",
                                         u"1aV1bS1cS1dUS1eVS1fS1g"));

// Chapters with wide pages ("w") or columns ("x") in them or at their end, or that are such themselves.
struct TRoundTrip {
  std::u16string_view Text;
  int Chapter = -1;  // any of them
};
class MovesAndBack : public HeadingsTest, public testing::WithParamInterface<TRoundTrip> {
 protected:
  void SetUp() override { WriteWithLooks(GetParam().Text); }
  // True for a chapter that the text doesn't want moved, which the loops then skip as a starting
  // point. Others may still be passed by it.
  bool Stays(int chapter) const { return GetParam().Chapter >= 0 && GetParam().Chapter != chapter; }
  // Wide pages count before columns, so a turned section with two columns is "W".
  char Look(int par) {
    const bool wide = Doc.GetPageSetupSection(par)->PageSetup.Landscape == 1;
    return wide ? 'W' : Doc.GetSection(par)->Format.ColumnCount == 2 ? 'X' : 'N';
  }
  // Describes what is seen, not how it is made: a page break and a section that begins a page both
  // give "|". "1a1b1cS1wS1d" reads "N1a1b1cS|W1wS|N1d". Thus a move may change one kind of break
  // for the other, as long as the pages are the same.
  std::string Pages() {  // the text, with "|" where a page begins, and how pages and columns look from there on
    std::string pages;
    char look = 0;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      // The letter is written only when the look changes. It starts at 0, which is none of the
      // three, so the first paragraph always writes one.
      if (std::exchange(look, Look(par)) != Look(par)) pages += look;
      const TSection* ended = Doc.Pars[par]->GetSectionBreak();
      for (const char16_t c : Doc.Pars[par]->GetText()) {
        if (c == scPageBreak || c > u' ') pages += c == scPageBreak ? '|' : static_cast<char>(c);
      }
      // An empty line without a break is shown, so that one left over from a move is noticed.
      if (Doc.GetParLength(par) == 1 && !ended) pages += '_';
      if (ended && ended->Format.BreakKind != sbContinuous) pages += '|';
    }
    return pages;
  }
};

// Sends a chapter to two places one after the other and then home. The pages must be as before
// without undo, so no step may lose what a later one needs.
TEST_P(MovesAndBack, LeaveThePagesAsTheyWere) {
  const std::string before = Pages();
  const int count = static_cast<int>(ListHeadings(Doc).size());
  std::string way;
  const auto move = [&](int from, int to) {
    // MoveBefore counts with the chapter still in its old place, so going down takes one more:
    // from 0 to 2 is in front of heading 3. Behind the last one there is no such heading, which is
    // what -1 is for.
    const int next = to < from ? to : to + 1;
    if (to != from) Choose({from}).MoveBefore(next < count ? next : -1);
    way += " > " + Pages();
  };
  for (int home = 0; home < count; home++) {
    for (int first = 0; first < count && !Stays(home); first++) {
      for (int second = 0; second < count; second++) {
        way.clear();
        move(home, first);
        move(first, second);
        move(second, home);
        EXPECT_EQ(Pages(), before) << way;
        Doc.UndoAll();
        // Ends the test at once, since the rounds after it would start from another text.
        ASSERT_EQ(Pages(), before);
      }
    }
  }
}
// The same by keys, with collapsed chapters, so that each step passes a whole one. It goes to the
// place step by step and then as many steps back.
TEST_P(MovesAndBack, OfCollapsedChaptersByKeysLeaveThePagesAsTheyWere) {
  for (const THeading& heading : ListHeadings(Doc)) Doc.Pars[heading.Par]->Format.Set(ppCollapsed, 1);
  const TPictureWindow window(Doc, 200, 150);
  // The property was set on the formats directly, so the ranges have to be found anew before the
  // keys are used.
  Doc.StateFlags.set(sfCollapsedRangesStale);
  const std::string before = Pages();
  const int count = static_cast<int>(ListHeadings(Doc).size());
  for (int home = 0; home < count; home++) {
    for (int place = 0; place < count && !Stays(home); place++) {
      const int par = ListHeadings(Doc)[static_cast<size_t>(home)].Par;
      Doc.SetCaretAt(par, 0, 0, cfClearSelection);
      std::string way;
      for (const bool back : {false, true}) {
        for (int i = std::abs(place - home); i > 0; i--) {
          // Up if the place is in front of home; on the way back the comparison turns the
          // direction round.
          Doc.Do.MoveParagraphs((place < home) != back);
          way += " > " + Pages();
        }
      }
      EXPECT_EQ(Pages(), before) << way;
      Doc.UndoAll();
      ASSERT_EQ(Pages(), before);
    }
  }
}
INSTANTIATE_TEST_SUITE_P(, MovesAndBack,
                         testing::ValuesIn<TRoundTrip>({
                             {u"1a1b1cS1wS1d"},   {u"1aS1b1cS1wS1d1e", 3}, {u"1aT1b1cS1wS1d"},  {u"1wS1a1b1c"},
                             {u"1a1b1cS1w"},      {u"1a1b_w_1c1d1e"},      {u"1a1b_w_c1d1e"},   {u"1a1bSw_1c"},
                             {u"1a1b1c_w"},       {u"1b_w_1c1d"},          {u"1aP1b_w_1cP1d"},  {u"1aHb_w_1cHd"},
                             {u"1a1bCxCc1d1e"},   {u"1a1bCxC1d1e"},        {u"1aP1bCxCcP1d1e"}, {u"1a_1b_w_1c_1d"},
                             {u"1aT1b_wT_1cT1d"}, {u"1a1bP1cP1d_w"},       {u"1aP1b1c1d_w_1e"}, {u"tS1aCbxS1cCdx1e", 1},
                         }));

// The outline shows only the first level, so "2b" has no row. It is deleted with its chapter all
// the same, but nothing of "1c" may go.
TEST_F(HeadingsTest, WithOneLevelShownTheNextChapterIsSpared) {
  Write(u"1a2b1c");
  Choose({0}, 0).Delete(true);
  EXPECT_EQ(Text(), u"1c");
}

// When all chapters of a section are deleted, its break goes too. If it was the last section, the
// one before becomes the end of the text and no empty paragraph is left behind.
TEST_F(HeadingsTest, ASectionGoesWithTheChapterThatFillsIt) {
  const struct {
    std::vector<int> Chosen;
    std::u16string Rest;
  } cases[] = {{{1}, u"1aS|1c1d"}, {{1, 2, 3}, u"1aS"}, {{2, 3}, u"1aS|1bS"}, {{3}, u"1aS|1bS|1c"}};
  Write(u"1aS1bS1c1d");
  const std::u16string before = Sections();
  for (const auto& [chosen, rest] : cases) {
    Choose(chosen).Delete(true);
    EXPECT_EQ(Sections(), rest);
    Doc.Undo();
    EXPECT_EQ(Sections(), before);
  }
}

// If a chapter is left, the section must stay with its turned pages, though the break stood in the
// deleted chapter. The break passes to the end of "a".
TEST_F(HeadingsTest, ASectionStaysWithTheChaptersThatAreLeftOfIt) {
  const std::pair<std::vector<int>, std::u16string> cases[] = {{{1}, u"1a|1cS|1d"}, {{1, 2}, u"1a|1d"}};
  Write(u"1a1bS1cS1d");
  Doc.Sections[0]->PageSetup.Landscape = 1;
  const std::u16string before = Sections();
  for (const auto& [chosen, rest] : cases) {
    Choose(chosen).Delete(true);
    EXPECT_EQ(Sections(), rest);
    EXPECT_EQ(Doc.GetSection(0)->PageSetup.Landscape, 1);
    Doc.Undo();
    EXPECT_EQ(Sections(), before);
  }
  // Paragraph 4 holds "S" and the break, and the range ends between the two, so that deleting it
  // can't take the break.
  EXPECT_EQ(Choose({1}).GetRanges(true)[0].End, (TDocPos{4, 1})) << "the break isn't selected";
}

// The deleted chapter reaches over a section break. If the pages on both sides differ, the break
// is still needed between "a" and "d"; if they are alike, the neighbours come together in one
// section.
TEST_F(HeadingsTest, ADeletedChapterThatWentOnOnOtherPagesLeavesTheBreakBetweenItsNeighbours) {
  Write(u"1a1bSc1d");
  for (const bool turned : {true, false}) {
    Doc.Sections[1]->PageSetup.Landscape = turned;
    Choose({1}).Delete(true);
    EXPECT_EQ(Sections(), turned ? u"1a|1d" : u"1a1d");
    EXPECT_EQ(Doc.GetSection(0)->PageSetup.Landscape, 0);
    Doc.Undo();
  }
}

class ChaptersWithSheets : public HeadingsTest,
                           public testing::WithParamInterface<std::tuple<const char16_t*, int, const char16_t*>> {};

// Deletes by a plain text command from heading 1 to another heading, without the outline. If a
// wide sheet lay between upright pages, those join again: "1a1bSwS1c" becomes "1a1c".
TEST_P(ChaptersWithSheets, LeaveOneSectionWhenTheyGo) {
  const auto& [before, next, rest] = GetParam();
  WriteWithLooks(before);
  const std::u16string sections = Sections();
  Headings = ListHeadings(Doc);
  Doc.Do.DeleteText(MakeFragment(Headings[1].Par, 0, Headings[static_cast<size_t>(next)].Par, 0));
  EXPECT_EQ(Sections(), rest);
  Doc.Undo();
  EXPECT_EQ(Sections(), sections);
}

INSTANTIATE_TEST_SUITE_P(, ChaptersWithSheets,
                         testing::Values(std::tuple{u"1a1bSwS1c", 2, u"1a1c"},
                                         std::tuple{u"1a1bSwS1cSwS1d", 3, u"1a1d"},
                                         std::tuple{u"1a1bSbS1c", 2, u"1a_|1c"}));  // here pages are parted as such

// The paragraph behind the break has the style for titles, so what follows isn't part of the last
// chapter although no heading begins it. Moving to the end stops in front of it.
TEST_F(HeadingsTest, AnAnnexWithATitleOfItsOwnStaysBehindTheChapters) {
  Write(u"1a1b_cd");
  // The index the new style is going to have, taken before it is added.
  const int title = Doc.Styles.Count();
  Doc.Styles.NewStyle()->StoredName = u"Title";
  Doc.Pars[5]->Format.Set(ppStyle, title);
  for (const auto& [from, to] : {std::pair{1, 0}, {0, -1}}) {
    Choose({from}).MoveBefore(to);
    EXPECT_EQ(Sections(), u"1b1a_|cd");
    Doc.Undo();
  }
  Choose({1}).Delete(true);
  EXPECT_EQ(Sections(), u"1a|cd");
  Doc.Undo();
  // Makes a heading of "d", so the annex now has one but still begins with its title in front of
  // it.
  Doc.Pars[6]->Format.Set(ppOutlineLevel, 0);
  Choose({1}).MoveBefore(0);
  EXPECT_EQ(Sections(), u"1b1a_|cd") << "also when it has headings";
}

class SongsInColumns : public HeadingsTest, public testing::WithParamInterface<std::u16string_view> {};

// The songs have a title across the page and columns below it. Whatever the order, two pages must
// begin behind the first one, for three songs.
TEST_P(SongsInColumns, BeginTheirPagesInAnyOrder) {
  Write(GetParam());
  for (int from = 0; from < 3; from++) {
    for (int to = -1; to < 3; to++) {
      Choose({from}).MoveBefore(to);
      int pages = 0;
      for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
        const TSection* ended = Doc.Pars[par]->GetSectionBreak();
        // Counts paragraphs with a page break in them and sections that end with a new page,
        // because a move may turn one into the other.
        pages += Doc.Pars[par]->HoldsBreak(false) || (ended && ended->Format.BreakKind == sbNextPage);
      }
      EXPECT_EQ(pages, 2) << from << " " << to << " " << WideToUtf8(Sections());
      Doc.UndoAll();
    }
  }
}
// The break stands alone, in the heading, or behind the last words in front of it.
INSTANTIATE_TEST_SUITE_P(Breaks, SongsInColumns, testing::Values(u"1CaCP1CbCP1Cc", u"1CaCHCbCHCc", u"1CaCP1B1CcCd"));

// The part with the columns goes in front of its neighbour and returns to its place before a page
// break. The page must still begin by that break alone.
TEST_F(HeadingsTest, ColumnsInFrontOfANewPageAreAsTheyWereAfterAMoveThereAndBack) {
  Write(u"12b2CwxyzCP1f");
  Doc.Sections[1]->Format.ColumnCount = 2;
  const std::u16string before = Sections();
  Choose({2}).MoveBefore(1);
  EXPECT_EQ(Sections(), u"12_|wxyz_|2bP1f");
  Choose({1}).MoveBefore(3);
  EXPECT_EQ(Sections(), before);
  // The columns' own break has to be a continuous one as before; with a new page here and the page
  // break behind it there would be an empty page.
  EXPECT_EQ(Doc.Sections[1]->Format.BreakKind, sbContinuous);
}

// Wide pages are moved over a page break or over text. Going up, they change places with the
// break, which then stands in front of "c" and is still a break of its own.
TEST_F(HeadingsTest, APageBreakStaysOneWhereKeysMoveWidePages) {
  Write(u"xPa_wScd");
  Doc.Sections[1]->PageSetup.Landscape = 1;
  for (const auto& [up, after] : {std::pair(true, u"xa_|wS|Pcd"), {false, u"xPca_|wS|d"}}) {
    Doc.SelectRanges(TFragment{{2, 0}, Doc.GetParEndPos(5)});
    Doc.Do.MoveParagraphs(up);
    EXPECT_EQ(Sections(), after);
    Doc.Undo();
  }
}

// The columns are followed by a continuous break, which shares their text evenly. That must hold
// for any chapter behind them, also one with pages of another size.
TEST_F(HeadingsTest, ColumnsStayLevelWhicheverPagesComeBehindThem) {
  Write(u"1CwxC1a_1b_1c");
  Doc.Sections[1]->Format.ColumnCount = 2;
  TPageSetup& wide = Doc.Sections[3]->PageSetup;
  // The pages are made wide by their measures, without the landscape setting, so the check below
  // compares width with height.
  std::swap(wide.Width, wide.Height);
  for (int from = 0; from < 4; from++) {
    for (int to = -1; to < 4; to++) {
      Choose({from}).MoveBefore(to);
      for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
        const char16_t c = Doc.Pars[par]->GetChar(0);
        const TSection& section = *Doc.GetSection(par);
        EXPECT_TRUE(c != u'x' || SharesTextEvenly(section)) << WideToUtf8(Sections());
        const TPageSetup& pages = Doc.GetPageSetupSection(par)->PageSetup;
        // Of the small letters only "b" belongs on wide pages; the others must be on upright ones.
        EXPECT_TRUE(c < u'a' || (c == u'b') == (pages.Width > pages.Height)) << WideToUtf8(Sections());
      }
      Doc.UndoAll();
    }
  }
}

// The second cell is a heading, so the chapter in front of it ends in the middle of a row. Neither
// chapter can be moved without cutting the table, so both moves are refused with a message.
TEST_F(HeadingsTest, AMoveCutsNoTable) {
  TDocBuilder(Doc).Par(u"1", {{ppOutlineLevel, 0}}).Row({u"a", u"b"}).Par(u"c");
  Doc.Do.FormatParagraphs(Doc.GetParRange(2), {{ppOutlineLevel, 0}});
  // Forgets the formatting above, so that anything to undo at the end could only come from the
  // moves.
  Doc.ClearUndo();
  const TAnswers answers({});
  Choose({0}).MoveBefore(-1);
  Choose({1}).MoveBefore(0);
  // One message for each of the two moves, and the text is unchanged.
  EXPECT_EQ(answers.Asked.size(), 2u);
  EXPECT_FALSE(Doc.CanUndo());
}

}  // namespace
