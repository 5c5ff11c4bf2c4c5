// The commands on lists, and the gallery that they take their formats from.
#include "commands/formatting/ListCommands.h"
#include "commands/formatting/ListGallery.h"
#include "editing/undo/UndoKinds.h"
#include "formats/PasteData.h"
#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "tests/commands/CommandWindow.h"
#include "tests/helpers/Answers.h"
#include "ui/EditCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ParagraphCommandIds.h"

namespace {

// One label for each paragraph, separated by spaces: the number up to its first space or tab, or
// "-" without a list. A list whose number is empty gives an empty label, seen as two spaces in a
// row, and "Art. 1." would appear as "Art.".
std::string Labels(TDoc& doc) {
  std::string labels;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const std::u16string number = doc.Pars[par]->GetList() ? doc.Pars[par]->NumberPar->GetText() : u"-";
    labels += (par ? " " : "") + WideToUtf8(number.substr(0, number.find_first_of(u" \t")));
  }
  return labels;
}

// Copies with the caret in one paragraph and pastes with it in another. The two commands are
// parameters because the tests compare the pair for paragraph formats with the pair for all
// formats.
void GiveFormat(TDoc& doc, int from, int to, int copy, int paste) {
  for (const auto& [par, command] : {std::pair(from, copy), {to, paste}}) {
    doc.SetCaretAt(par, 0);
    ExecuteCommand(command);
  }
}

}  // namespace

TEST_F(CommandTest, ListsBeginAnewGoOnAndChangeTheirBullets) {
  TDocBuilder(Doc).Pars(4, u"point");
  Open();
  AnswerDialogs();
  Doc.SelectStory();
  ExecuteCommand(cmNumbers);
  Doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  // Item 3 already goes on with the items above it, so there is nothing to continue until
  // cmBeginList has parted the list.
  EXPECT_FALSE(IsCommandEnabled(cmContinueList));
  ExecuteCommand(cmBeginList);
  EXPECT_EQ(Labels(Doc), "1. 2. 1. 2.");
  // The lower list is made to start at 7 to show that continuing takes over the count of the list
  // above: 7 and 8 become 3 and 4.
  TAutoList later;
  later.AssignLevels(*Doc.Pars[2]->GetList());
  later.Levels[0].Start = 7;
  Doc.Do.FormatAutoList(*Doc.Pars[2]->GetList(), later);
  EXPECT_EQ(Labels(Doc), "1. 2. 7. 8.");
  ExecuteCommand(cmContinueList);
  EXPECT_EQ(Labels(Doc), "1. 2. 3. 4.");

  Doc.Select(0, 0, 1, 2);
  // The bullets take the first two items out of the numbering, and the two that remain count from
  // 1.
  ExecuteCommand(cmBullets);
  EXPECT_EQ(Labels(Doc), "• • 1. 2.");
  Doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  // The new symbol goes to the item with the caret alone; its neighbour keeps "•".
  ExecuteCommand(cmBulletSymbol);
  EXPECT_EQ(Labels(Doc), "+ • 1. 2.");
  EXPECT_FALSE(IsCommandEnabled(cmCopyBulletPicture));
  ExecuteCommand(cmBulletPicture);
  // The sequence number of the clipboard rises with each change of its contents, which proves that
  // something was copied without reading it.
  const DWORD clipboard = GetClipboardSequenceNumber();
  ASSERT_TRUE(ExecuteCommand(cmCopyBulletPicture));
  EXPECT_NE(GetClipboardSequenceNumber(), clipboard);
  ExecuteCommand(cmBulletsToText);
  EXPECT_TRUE(Doc.GetShapeAt({0, 0})) << "a picture bullet becomes a picture";
}

TEST_F(CommandTest, TheHistoryTellsWhatWasDoneToAList) {
  TDocBuilder(Doc).Pars(3, u"pas");
  Open();
  // The order matters, as each command works on the state that the last one left. The first
  // cmBullets turns numbers into bullets and counts as making a list; the second finds bullets
  // already there and removes them.
  constexpr std::pair<int, TUndoKind> steps[] = {{cmNumbers, ukList},
                                                 {cmNumberLevelDown, ukFormatList},
                                                 {cmBullets, ukList},
                                                 {cmBullets, ukRemoveList},
                                                 {cmNumbers, ukList},
                                                 {cmLargerNumbers, ukFormatList},
                                                 {cmRemoveNumbers, ukRemoveList}};
  Doc.Select(1, 0, 2, 2);
  for (const auto& [command, name] : steps) {
    ASSERT_TRUE(ExecuteCommand(command)) << command;
    EXPECT_EQ(UndoName(Doc.UndoSteps.back()->Kind), UndoName(name)) << command;
  }
}

TEST_F(CommandTest, ItemsPastedInTheFormatOfAListHaveItsLabelsOnly) {
  TDocBuilder(Doc).Pars(3, u"pas");
  Open();
  const struct {
    int Command;
    const char* Labels;
    const char16_t* Elsewhere;
  } cases[] = {{cmNumbers, "1. 2. 3. -", u"1. pas"}, {cmBullets, "• • • -", u"* pas"}};
  for (const auto& [command, labels, elsewhere] : cases) {
    // Two items are copied, up to the end of the text of the second. Pasted at the start of item 2
    // they add one paragraph, so three are numbered and the plain one behind them moves to index
    // 3.
    Doc.Select(0, 0, 1, 3);
    ExecuteCommand(command);
    ExecuteCommand(cmCopy);
    Doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(pmCurrentFormat);
    // In a list the text arrives without a written label, as the list supplies it; otherwise the
    // item would read "1. 1. pas".
    EXPECT_EQ(Doc.Pars[1]->GetText().substr(0, 3), u"pas");
    EXPECT_EQ(Labels(Doc), labels);
    Doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(pmCurrentFormat);
    EXPECT_TRUE(Doc.Pars[3]->GetText().starts_with(elsewhere)) << "elsewhere they are text";
    Doc.UndoAll();
  }
}

TEST_F(CommandTest, AListGoesOnWithTheNearestThatNumbersAlike) {
  TDocBuilder(Doc).Pars(4, u"point", {{ppSpaceAfter, 100}});
  Open();
  AnswerDialogs();
  TAutoList list;
  list.AssignLevels(LoadListGallery().Get(lkNumbers, 0));
  // The left indents are 1000, 1100, 1200 and 1300, and the number of the second is bold. Neither
  // should count as a different way of numbering; the letters of the third should.
  for (const int par : {0, 1, 2, 3}) {  // each its own list; the third has letters
    TAutoList own;
    own.AssignLevels(list);
    own.Levels[0].ParFormat.Set(ppLeftIndent, 1000 + 100 * par);
    own.Levels[0].CharFormat[cpBold] = par == 1;
    if (par == 2) own.Levels[0].NumberStyle = nsLowerLetters;
    Doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
    Doc.Do.ApplyAutoList(own);
  }
  ASSERT_EQ(Labels(Doc), "1. 1. a. 1.");
  // The search goes upwards from paragraph 3, passes the letters and stops at paragraph 1,
  // although paragraph 0 would fit too. The item becomes 2 and takes the indent of the list it
  // joined.
  ExecuteCommand(cmContinueList);
  EXPECT_EQ(Labels(Doc), "1. 1. a. 2.");
  EXPECT_EQ(Doc.Pars[3]->GetList(), Doc.Pars[1]->GetList());
  EXPECT_EQ(Doc.Pars[3]->Format[ppLeftIndent], Doc.Pars[1]->Format[ppLeftIndent]);

  // Now paragraph 3 belongs to the list of paragraph 0. The label is "2." both before and after
  // the command, so the comparison of GetList() shows whether the nearer list was taken.
  Doc.Do.FormatParagraphs(Doc.GetParRange(3), {{ppList, Doc.Pars[0]->Format[ppList]}});
  ASSERT_EQ(Labels(Doc), "1. 1. a. 2.");
  ExecuteCommand(cmContinueList);
  EXPECT_EQ(Doc.Pars[3]->GetList(), Doc.Pars[1]->GetList());
  EXPECT_EQ(Labels(Doc), "1. 1. a. 2.") << "items above the nearest list stay";
}

TEST_F(CommandTest, ItemsGoOnWithTheListThatTheyTouch) {
  TDocBuilder(Doc).Pars(8, u"point");
  Open();
  TAutoList bullets, numbers;  // as another program had them
  bullets.AssignLevels(LoadListGallery().Get(lkBullets, 0));
  bullets.Levels[0].NumberText = u"·";
  numbers.AssignLevels(LoadListGallery().Get(lkNumbers, 0));
  numbers.Levels[0].ParFormat.Set(ppLeftIndent, 1000);
  // The prepared list goes to the middle paragraph, 1 or 5, and the command then to the ones above
  // and below it. Both must join that list instead of getting the format of the gallery.
  // Paragraphs 3 and 7 stay plain and keep the two groups apart.
  for (const auto& [list, command, first] : {std::tuple(&bullets, cmBullets, 0), {&numbers, cmNumbers, 4}}) {
    Doc.SetCaretAt(first + 1, 0);
    Doc.Do.ApplyAutoList(*list);
    for (const int par : {first, first + 2}) {
      Doc.SetCaretAt(par, 0);
      ExecuteCommand(command);
      EXPECT_EQ(Doc.Pars[par]->GetList(), Doc.Pars[first + 1]->GetList());
    }
  }
  EXPECT_EQ(Labels(Doc), "· · · - 1. 2. 3. -");
}

TEST_F(CommandTest, OnlyTheFirstItemsOfAListGoOnWithAnotherAndTheOthersFollow) {
  TDocBuilder(Doc).Pars(5, u"point");
  Open();
  AnswerDialogs();
  Doc.SelectStory();
  ExecuteCommand(cmNumbers);
  Doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmBeginList);
  ASSERT_EQ(Labels(Doc), "1. 2. 1. 2. 3.");
  // These selections begin with the second item of the lower list, which already follows an item
  // of its own list. Whether the selection reaches the end makes no difference.
  for (const int last : {3, 4}) {
    Doc.Select(3, 0, last, 1);
    EXPECT_FALSE(IsCommandEnabled(cmContinueList)) << "they do already";
  }
  Doc.Select(2, 0, 3, 1);
  // Paragraph 4 is not selected but belongs to the same list, so it comes along as 5 and is not
  // left behind on its own.
  ExecuteCommand(cmContinueList);
  EXPECT_EQ(Labels(Doc), "1. 2. 3. 4. 5.");
}

TEST_F(CommandTest, SeveralSelectedListsGoOnWithTheFirstAndBeginAnew) {
  TDocBuilder(Doc).Pars(8, u"point");
  Open();
  AnswerDialogs();
  for (const int par : {0, 3, 6}) {
    Doc.Select(par, 0, par + 1, 1);
    Doc.Do.ApplyAutoList(LoadListGallery().Get(lkNumbers, 0));
  }
  const std::string apart = "1. 2. - 1. 2. - 1. 2.";
  ASSERT_EQ(Labels(Doc), apart);
  // Selects the first character of each given paragraph, all at once, so that one command acts on
  // several lists.
  const auto select = [&](std::initializer_list<int> pars) {
    TCompoundFragment words;
    for (const int par : pars) words.Gather({{par, 0}, {par, 1}});
    Doc.SelectRanges(words);
  };
  select({0, 3, 6});
  // The second list goes on with 3 and the third with 5. A single undo parts all of them again, so
  // the command must be one step.
  ExecuteCommand(cmContinueList);
  EXPECT_EQ(Labels(Doc), "1. 2. - 3. 4. - 5. 6.");
  Doc.Undo();
  EXPECT_EQ(Labels(Doc), apart);
  // Both selected paragraphs are second items, and each begins a list of its own; the third list
  // is not selected and does not change.
  select({1, 4});
  ExecuteCommand(cmBeginList);
  EXPECT_EQ(Labels(Doc), "1. 1. - 1. 1. - 1. 2.");
}

TEST_F(CommandTest, AListGoesOnWithOneWhoseDeeperLevelsNobodyHasUsed) {
  TDocBuilder(Doc).Pars(4, u"point");
  Open();
  AnswerDialogs();
  TAutoList list;
  list.AssignLevels(LoadListGallery().Get(lkMultilevel, 0));
  for (size_t level = 0; level < 2; level++) {
    list.Levels[level].NumberStyle = nsArabic;
    // In the text of a number a character with the value of a level stands for the number of that
    // level, so {0, '.'} gives "1." on the first level.
    list.Levels[level].NumberText = {static_cast<char16_t>(level), u'.'};
  }
  Doc.Select(0, 0, 0, 1);
  Doc.Do.ApplyAutoList(list);
  // The second list differs from the first just on level 1, with letters for digits, and the first
  // list has no item on that level.
  list.Levels[1].NumberStyle = nsLowerLetters;
  Doc.Select(2, 0, 3, 1);
  Doc.Do.ApplyAutoList(list);
  Doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
  Doc.Do.StepListLevel(1);
  const std::string before = Labels(Doc);
  Doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(ExecuteCommand(cmContinueList)) << before;
  // With no item there, the difference is no obstacle: the first list counts on to 2, and the
  // sub-item keeps its "a." in spite of the digits that the first list had for that level.
  EXPECT_EQ(Labels(Doc), "1. - 2. a.");
  Doc.Undo();
  EXPECT_EQ(Labels(Doc), before);
}

TEST_F(CommandTest, AListGoesOnWithAnotherWhoseSubItemsLookDifferent) {
  TDocBuilder text(Doc);
  // Adds a list with one item and one sub-item. The lists agree on "1." and differ in the sign
  // behind the number of the sub-item; headingLevel makes headings of both paragraphs.
  const auto addList = [&](char16_t sign, int headingLevel) {
    TAutoList& list = *Doc.NewAutoList();
    list.SingleLevel = false;
    list.Levels[0].NumberText = {0, u'.'};
    list.Levels[1].NumberText = {1, sign};
    for (const int level : {0, 1}) {
      text.Par(u"point",
               {{ppList, static_cast<int32_t>(list.Handle())}, {ppListLevel, level}, {ppOutlineLevel, headingLevel}});
    }
  };
  addList(u')', BodyText);
  addList(u':', 0);  // no steps go on with these
  addList(u'/', BodyText);
  Open();
  AnswerDialogs();
  ASSERT_EQ(Labels(Doc), "1. 1) 1. 1: 1. 1/");
  Doc.SetCaretAt(4, 0, INT32_MAX, cfClearSelection);
  // The search passes the headings with ":" and reaches the list with ")". The sub-item in
  // paragraph 5 follows its item and changes from "1/" to "1)".
  EXPECT_TRUE(ExecuteCommand(cmContinueList));
  EXPECT_EQ(Labels(Doc), "1. 1) 1. 1: 2. 1)");
  Doc.Undo();
  Doc.SetCaretAt(0, 0);
  // Pasting formats moves just the paragraph that receives them. Paragraph 4 joins the first list
  // as 2, and the sub-item below keeps its own list and its "/".
  ExecuteCommand(cmCopyFormats);
  Doc.SetCaretAt(4, 0);
  ExecuteCommand(cmPasteFormats);
  EXPECT_EQ(Labels(Doc), "1. 1) 1. 1: 2. 1/");
}

TEST_F(CommandTest, TheFormatOfAParagraphIsPastedWithItsNumberAndLevel) {
  TDocBuilder(Doc).Pars(3, u"point", {{ppSpaceAfter, 100}}).Pars(3, u"texte", {{ppLeftIndent, 50}});
  Open();
  AnswerDialogs();
  Doc.Select(0, 0, 2, 2);
  ExecuteCommand(cmNumbers);
  Doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  Doc.Do.StepListLevel(1);
  // Written straight into the format, so this is no step of the undo list; paragraph 5 serves
  // below as a source with an outline level.
  Doc.Pars[5]->Format.Set(ppOutlineLevel, 0);
  const TParFormat item = Doc.Pars[2]->Format;
  const auto copy = [&](int from, int to) { GiveFormat(Doc, from, to, cmCopyParagraphFormat, cmPasteParagraphFormat); };
  ASSERT_EQ(Labels(Doc), "1. 2. 2.1. - - -");
  copy(2, 3);
  EXPECT_EQ(Labels(Doc), "1. 2. 2.1. 2.2. - -");
  EXPECT_EQ(Doc.Pars[3]->Format, item);
  Doc.Undo();
  EXPECT_EQ(Labels(Doc), "1. 2. 2.1. - - -");
  copy(5, 4);
  EXPECT_EQ(Doc.Pars[4]->Format[ppOutlineLevel], 0);
  copy(3, 2);  // text that is in no list takes no number away, nor the room for it
  EXPECT_EQ(Labels(Doc), "1. 2. 2.1. - - -");
  // The indent belongs to the number and stays with it, while the space below is an ordinary
  // property and changes from 100 to the 0 of the copied paragraph.
  EXPECT_EQ(Doc.Pars[2]->Format[ppLeftIndent], item[ppLeftIndent]);
  EXPECT_EQ(Doc.Pars[2]->Format[ppSpaceAfter], 0);
}

TEST_F(CommandTest, AllFormatsOfAParagraphAreThoseOfItsListToo) {
  TDocBuilder(Doc).Pars(2, u"point").Par(u"texte");
  Open();
  AnswerDialogs();
  Doc.Select(0, 0, 1, 2);
  ExecuteCommand(cmBullets);
  Doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
  Doc.Do.StepListLevel(1);
  const TParFormat item = Doc.Pars[1]->Format, plain = Doc.Pars[2]->Format;
  ASSERT_EQ(Labels(Doc), "• ○ -");
  const auto copy = [&](int from, int to) { GiveFormat(Doc, from, to, cmCopyFormats, cmPasteFormats); };
  copy(1, 2);
  EXPECT_EQ(Labels(Doc), "• ○ ○");
  EXPECT_EQ(Doc.Pars[2]->Format, item);
  Doc.Undo();
  EXPECT_EQ(Doc.Pars[2]->Format, plain);
  // Here plain text does take the bullet away, unlike the pasting of paragraph formats alone, and
  // the paragraph ends up with exactly the format of its source.
  copy(2, 1);
  EXPECT_EQ(Labels(Doc), "• - -");
  EXPECT_EQ(Doc.Pars[1]->Format, plain);
  // Both items become headings, and a style is given their list. The pasted format must join the
  // list all the same, so the second label is "•" again.
  for (const int par : {0, 1}) Doc.Pars[par]->Format.Set(ppOutlineLevel, 0);
  for (int i = 0; i < 2; i++) Doc.Styles.NewStyle();
  Doc.Styles[Doc.Styles.Count() - 1]->ParFormat.Set(ppList, Doc.Pars[0]->Format[ppList]);  // that of other headings
  copy(0, 1);
  EXPECT_EQ(Labels(Doc), "• • -");
}

TEST_F(CommandTest, HeadingsWhoseListShowsNothingPartListsAndTakeNumbers) {
  // With an empty sign the loop does not run and the levels get no number text, which makes a list
  // that the paragraph belongs to but that shows nothing.
  const auto addList = [&](std::u16string_view sign) {
    TAutoList& list = *Doc.NewAutoList();
    for (int level = 0; level < TAutoList::LevelCount && !sign.empty(); level++)
      list.Levels[static_cast<size_t>(level)].NumberText = static_cast<char16_t>(level) + std::u16string(sign);
    return static_cast<int32_t>(list.Handle());
  };
  Doc.Styles.NewStyle();
  // Count() is the index that the next NewStyle() gets, so heading can name its own style before
  // that style exists.
  const int style = Doc.Styles.Count();
  TParFormat heading{{ppStyle, style}, {ppOutlineLevel, 1}, {ppList, addList(u"")}, {ppListLevel, 1}};
  Doc.Styles.NewStyle()->ParFormat = heading;
  TDocBuilder text(Doc);
  text.Par(u"point", {{ppList, addList(u")")}}).Par(u"titre", heading).Par(u"texte");
  text.Par(u"point", {{ppList, addList(u")")}});
  heading.Set(ppList, addList(u"/"));
  text.Format({{cpBold, 1}}).Par(u"titre", heading);
  Open();
  AnswerDialogs();
  // The heading in paragraph 1 has the empty label, hence the two spaces. Paragraphs 0 and 3 have
  // separate lists with ")".
  ASSERT_EQ(Labels(Doc), "1)  - 1) 1/");
  const struct {
    int Copied, Par, Command;
    const char* Labels;
  } cases[] = {
      {3, 2, cmNumbers, "1)  1) 2) 1/"},
      {3, 2, cmPasteParagraphFormat, "1)  1) 2) 1/"},
      {4, 1, cmPasteParagraphFormat, "1) 1/ - 1) 2/"},
      {4, 1, cmPasteFormats, "1) 1/ - 1) 2/"},
  };
  for (const auto& each : cases) {
    Doc.SetCaretAt(each.Copied, 2, INT32_MAX, cfClearSelection);
    ExecuteCommand(cmCopyFormats);
    Doc.SetCaretAt(each.Par, 2);
    ExecuteCommand(each.Command);
    EXPECT_EQ(Labels(Doc), each.Labels) << "case " << &each - cases;
    TPar& par = *Doc.Pars[each.Par];
    // The format at the end of the paragraph is that of the number. The source, paragraph 4, is
    // bold, and bold may come over with cmPasteFormats alone.
    EXPECT_EQ(par.GetPlainFormat(par.Length())[cpBold], each.Command == cmPasteFormats) << "its number";
    Doc.Undo();
    EXPECT_EQ(Labels(Doc), "1)  - 1) 1/");
  }
}

TEST_F(CommandTest, StepsOfAStyleGoToTheLevelsThatTheDocumentHas) {
  TAutoList& list = *Doc.NewAutoList();
  for (int level : {0, 1}) list.Levels[static_cast<size_t>(level)].NumberText = static_cast<char16_t>(level);
  const int style = Doc.Styles.Count();
  const TParFormat step{{ppStyle, style}, {ppList, static_cast<int32_t>(list.Handle())}, {ppListLevel, 0}};
  Doc.Styles.NewStyle()->ParFormat = step;
  TDocBuilder(Doc).Par(u"x", step).Par(u"x", step).Par(u"x", step);
  Open();
  Doc.SetCaretAt(2, 0);
  // The list has a second level, but no paragraph is on it yet, and steps that get their list from
  // a style offer just the levels in use.
  EXPECT_FALSE(IsCommandEnabled(cmListLevelDown));
  Doc.Pars[1]->Format.Set(ppListLevel, 1);
  // The format was changed directly, past the editing commands, so the flag must be set by hand to
  // have the numbers counted again.
  Doc.StateFlags.set(sfListsStale);
  EXPECT_TRUE(ExecuteCommand(cmListLevelDown));
  EXPECT_EQ(Labels(Doc), "1 1 2");
  EXPECT_TRUE(ExecuteCommand(cmListLevelUp));
  // The labels are the same before and after: as a second step on level 1 the paragraph shows 2,
  // and as a second step on level 0 it does too. That is why the level is checked as well.
  EXPECT_EQ(Labels(Doc), "1 1 2");
  EXPECT_EQ(Doc.Pars[2]->Format[ppListLevel], 0);
}

TEST_F(CommandTest, TheFormatOfAnItemIsPastedIntoListsOfStylesAndBelowThem) {
  const auto addList = [&](std::u16string_view sign) {
    TAutoList& list = *Doc.NewAutoList();
    list.Levels[0].NumberText = u'\0' + std::u16string(sign);
    return static_cast<int32_t>(list.Handle());
  };
  const TParFormat step{{ppStyle, Doc.Styles.Count()}, {ppList, addList(u".")}, {ppListLevel, 0}};
  Doc.Styles.NewStyle()->ParFormat = step;
  TDocBuilder(Doc).Par(u"x", {{ppList, addList(u")")}}).Par(u"x", step).Par(u"x", step).Par(u"x");
  Open();
  AnswerDialogs();
  const auto copy = [&](int from, int to) { GiveFormat(Doc, from, to, cmCopyParagraphFormat, cmPasteParagraphFormat); };
  ASSERT_EQ(Labels(Doc), "1) 1. 2. -");
  // Paragraph 1 has its list from the style, and the pasted list must win over it. It becomes
  // "2)", and the paragraph below, now the first of the style's list, goes from 2 to 1.
  copy(0, 1);
  EXPECT_EQ(Labels(Doc), "1) 2) 1. -");
  copy(2, 3);
  EXPECT_EQ(Labels(Doc), "1) 2) 1. 2.");
  OverrideParProps(Doc.Pars[2]->Format, {{ppList, 0}, {ppOutlineLevel, 0}});  // a heading that lost its number
  // The list was switched off in the paragraph itself, against its style. Pasting the format of an
  // item must lift that, and the labels are as before.
  copy(3, 2);
  EXPECT_EQ(Labels(Doc), "1) 2) 1. 2.");
}

TEST_F(CommandTest, NumbersWithWordsGoOnWhereTheirFormatsArePasted) {
  TDocBuilder(Doc).Pars(20, u"x");  // too far away for simple steps
  Open();
  AnswerDialogs();
  // The braces build the strings character by character, as a literal would end at the zero that
  // stands for the first level. A number with a word in front counts on from paragraph 0 to "N2";
  // a bare "1." begins anew at this distance.
  for (const auto& [text, last] :
       {std::pair(std::u16string{u'N', u'\0'}, u"N2"), {std::u16string{u'\0', u'.'}, u"1."}}) {
    TAutoList& list = *Doc.NewAutoList();
    list.SingleLevel = true;
    list.Levels[0].NumberStyle = nsArabic;
    list.Levels[0].NumberText = text;
    Doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
    Doc.StateFlags.set(sfListsStale);
    Doc.SetCaretAt(0, 0);
    ExecuteCommand(cmCopyFormats);
    Doc.SetCaretAt(19, 0);
    ExecuteCommand(cmPasteFormats);
    Doc.RenumberLists();
    EXPECT_TRUE(Doc.Pars[19]->GetListNumberText().starts_with(last)) << WideToUtf8(Doc.Pars[19]->GetListNumberText());
    Doc.Undo();
  }
}

TEST_F(CommandTest, AListOfOneLevelTakesItsOtherLevelsFromTheGallery) {
  TDocBuilder(Doc).Pars(2, u"point");
  Open();
  // The step down must bring the label and the indent of the gallery's second level: "1.1." with
  // 1260 for numbers, "○" with 1080 for bullets.
  for (const auto& [command, labels, indent] : {std::tuple(cmNumbers, "1. 1.1.", 1260), {cmBullets, "• ○", 1080}}) {
    Doc.SelectStory();
    ExecuteCommand(command);
    Doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
    Doc.Do.StepListLevel(1);
    EXPECT_EQ(Labels(Doc), labels);
    EXPECT_EQ(Doc.Pars[1]->Format[ppLeftIndent], indent);  // with room for the label
    Doc.UndoAll();
  }
}

TEST_F(CommandTest, BulletsAndNumbersTakeTurnsOnAllLevels) {
  TDocBuilder(Doc).Pars(4, u"point");
  Open();
  // Each step works on the result of the one before. Numbers go to a mixed selection but are
  // removed where all have them. Changing between bullets and numbers keeps the levels, and an
  // item that becomes a bullet no longer counts, so 1.2. turns into 1.1.
  const struct {
    int First, Last, Command;
    const char* Labels;
  } steps[] = {
      {0, 1, cmNumbers, "1. 2. - -"},
      {0, 3, cmNumbers, "1. 2. 3. 4."},
      {0, 3, cmNumbers, "- - - -"},
      {0, 3, cmNumbers, "1. 2. 3. 4."},
      {1, 2, cmListLevelDown, "1. 1.1. 1.2. 2."},
      {0, 3, cmBullets, "• ○ ○ •"},
      {0, 3, cmNumbers, "1. 1.1. 1.2. 2."},
      {1, 1, cmBullets, "1. • 1.1. 2."},
      {2, 2, cmBullets, "1. • • 2."},
      {1, 2, cmNumbers, "1. 1.1. 1.2. 2."},
      {3, 3, cmNumbers, "1. 1.1. 1.2. -"},
      {3, 3, cmNumbers, "1. 1.1. 1.2. 2."},
  };
  for (const auto& step : steps) {
    Doc.Select(step.First, 0, step.Last, 2);
    ASSERT_TRUE(ExecuteCommand(step.Command));
    ASSERT_EQ(Labels(Doc), step.Labels) << "step " << &step - steps;
    // The position is checked just while paragraph 1 is on the second level. Its left and
    // first-line indents together give the place of the mark, which must equal the left indent of
    // paragraph 0.
    if (Doc.Pars[1]->Format[ppListLevel] != 1) continue;
    const TParFormat& item = Doc.Pars[1]->Format;
    EXPECT_EQ(item[ppLeftIndent] + item[ppFirstIndent], Doc.Pars[0]->Format[ppLeftIndent])
        << "the mark stands below the text of the item above, step " << &step - steps;
  }

  TAutoList bullets;  // as the dialog gives them to the whole list
  bullets.AssignLevels(LoadListGallery().Get(lkBullets, 0));
  Doc.Do.FormatAutoList(*Doc.Pars[0]->GetList(), bullets);
  EXPECT_EQ(Labels(Doc), "• ○ ○ •");
  EXPECT_EQ(Doc.Pars[1]->Format[ppLeftIndent], 1080);
}

TEST_F(CommandTest, BulletsThatMoveWithTheirStepStayBullets) {
  TDocBuilder(Doc).Pars(4, u"point");
  Open();
  Doc.Select(0, 0, 3, 2);
  ExecuteCommand(cmNumbers);
  Doc.Select(1, 0, 2, 2);
  ExecuteCommand(cmBullets);
  // The selection takes in the numbered item above the bullets. Going down and up again must lead
  // back to the start: the bullets keep their sign, and the last item is still 2.
  Doc.Select(0, 0, 2, 2);
  for (const int command : {cmListLevelDown, cmListLevelUp}) ExecuteCommand(command);
  EXPECT_EQ(Labels(Doc), "1. • • 2.");
}

TEST_F(CommandTest, StepsDoNotCountWithTheTitleAboveThem) {
  TDocBuilder(Doc).Pars(4, u"texte");
  Open();
  for (const int title : {0, 3}) Doc.Pars[title]->Format.Set(ppOutlineLevel, 0);
  for (const auto& [first, last] : {std::pair(0, 0), {1, 2}, {3, 3}}) {
    Doc.Select(first, 0, last, 2);
    ExecuteCommand(cmNumbers);
  }
  // These are two counts: the titles have 1 and 2 at the ends, the steps 1 and 2 between them.
  EXPECT_EQ(Labels(Doc), "1. 1. 2. 2.");
  // The second title moves up between the steps. The labels read the same, but now the third
  // belongs to the title and the fourth to the second step.
  ExecuteCommand(cmMoveParagraphsUp);
  EXPECT_EQ(Labels(Doc), "1. 1. 2. 2.") << "among steps, too";
}

TEST_F(CommandTest, TextMovedBetweenTwoListsPartsThemThere) {
  TDocBuilder(Doc).Pars(6, u"texte");
  Open();
  for (const auto& [first, last] : {std::pair(0, 2), {4, 5}}) {
    Doc.Select(first, 0, last, 2);
    ExecuteCommand(cmNumbers);
  }
  for (int before = 0; before < 2; before++) {  // the text alone, and with the item in front of it
    // First just the plain paragraph 3 is selected, then item 2 with it. In both cases the first
    // item of the lower list ends up above the text and counts as an item of the upper list, 4 in
    // all, and moving back restores the 3 and 2.
    Doc.Select(3 - before, 0, 3, 2);
    ExecuteCommand(cmMoveParagraphsDown);
    EXPECT_EQ(Labels(Doc), "1. 2. 3. 4. - 1.");
    ExecuteCommand(cmMoveParagraphsUp);
    EXPECT_EQ(Labels(Doc), "1. 2. 3. - 1. 2.");
  }
}

// Numbered titles with text below them, one of which introduces a list.
TEST_F(CommandTest, NumbersBehindAColonBeginAnew) {
  TDocBuilder(Doc).Par(u"Objet").Par(u"Une maison.").Par(u"Prix").Par(u"Il comprend :").Par(u"le toit").Par(u"Fin");
  Open();
  // The item behind the colon comes last, when the titles already have 1, 2 and 3 around it. It
  // must begin at 1 and leave the count of the titles alone.
  for (const int par : {0, 2, 5, 4}) {
    Doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(cmNumbers);
  }
  EXPECT_EQ(Labels(Doc), "1. - 2. - 1. 3.");

  TAutoList articles;
  articles.AssignLevels(*Doc.Pars[0]->GetList());
  // The titles now read "Art. 1." and so on, which Labels cuts down to "Art."; the plain paragraph
  // 1 must not become an article but gets a "1." of its own.
  articles.Levels[0].NumberText.insert(0, u"Art. ");
  Doc.Do.FormatAutoList(*Doc.Pars[0]->GetList(), articles);
  Doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmNumbers);
  EXPECT_EQ(Labels(Doc), "Art. 1. Art. - 1. Art.") << "the text of an article is none";
}

// An exam from another program: "1)" with indents of its own, and lines for the answers between.
TEST_F(CommandTest, NewNumbersLookLikeThoseOfTheTextAndCountWithThem) {
  TDocBuilder(Doc).Pars(5, u"texte");
  Open();
  TAutoList& list = *Doc.NewAutoList();
  list.AssignLevels(LoadListGallery().Get(lkNumbers, 0));
  list.SingleLevel = false;
  // A look that differs from the gallery's, in the sign and in the left indent, shows which of the
  // two the new numbers are taken from.
  list.Levels[0].NumberText = {u'\0', u')'};
  list.Levels[0].ParFormat.Set(ppLeftIndent, 500);
  for (const int par : {0, 3}) Doc.Do.FormatParagraphs(Doc.GetParRange(par), {{ppList, int32_t(list.Handle())}});
  // Paragraph 2 lies between the two existing items and 4 behind them. Both join the list, which
  // then counts from 1 to 4.
  for (const int par : {2, 4}) {
    Doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
    ExecuteCommand(cmNumbers);
  }
  EXPECT_EQ(Labels(Doc), "1) - 2) 3) 4)");

  const int32_t level = Doc.Pars[3]->Format[ppLeftIndent] + 360;  // answers: a line between two of them
  for (const int par : {2, 4}) Doc.Do.FormatParagraphs(Doc.GetParRange(par), {{ppListLevel, 1}, {ppLeftIndent, level}});
  Doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
  // The first call removes the number of paragraph 3, and the second gives it one again. It then
  // takes level and indent of the answers above and below it, instead of the top level it had
  // before.
  for (int twice = 0; twice < 2; twice++) ExecuteCommand(cmNumbers);
  EXPECT_EQ(Doc.Pars[3]->Format[ppListLevel], 1);
  EXPECT_EQ(Doc.Pars[3]->Format[ppLeftIndent], level);
}

TEST_F(CommandTest, NewNumbersHaveRoomForTenBesideNarrowOnes) {
  TDocBuilder(Doc).Pars(3, u"texte");
  Open();
  TAutoList& list = *Doc.NewAutoList();
  list.AssignLevels(LoadListGallery().Get(lkNumbers, 0));
  // Read before the next line overwrites it, as this is the value that the new item is expected to
  // have.
  const int32_t usual = list.Levels[0].ParFormat[ppFirstIndent];
  list.Levels[0].ParFormat.Set(ppFirstIndent, -283);
  list.Levels[0].ParFormat.Set(ppLeftIndent, 709);
  Doc.Do.FormatParagraphs(Doc.GetParRange(0), {{ppList, int32_t(list.Handle())}});
  Doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  // The new item takes the left indent of 709 from the list above, but not the narrow -283 for the
  // number; a longer number such as "10." would not fit there.
  ExecuteCommand(cmNumbers);
  EXPECT_EQ(Doc.Pars[2]->Format[ppFirstIndent], usual);
  EXPECT_EQ(Doc.Pars[2]->Format[ppLeftIndent], 709) << "the texts stand one below the other";
}

TEST_F(CommandTest, AListOfAStyleIsChangedThroughTheStyle) {
  TDocBuilder(Doc).Pars(2, u"point");
  TAutoList& own = *Doc.NewAutoList();
  own.AssignLevels(LoadListGallery().Get(lkMultilevel, 0));
  TStyle& style = *Doc.Styles.NewStyle();
  style.StoredName = style.DisplayName = u"Point";
  style.ParFormat.Set(ppList, static_cast<int32_t>(own.Handle()));
  style.ParFormat.Set(ppListLevel, 0);
  Open();
  Doc.SelectStory();
  Doc.Do.ApplyStyle(Doc.Styles.Count() - 1);
  EXPECT_FALSE(IsCommandEnabled(cmListLevelDown)) << "no style has the next level";

  // Counts the questions and gives the same answer to each. With 7 the four commands below are
  // turned down and the labels stay; with 6 the change goes through.
  struct : THost {
    int Answer = 7, Asked = 0;
    int ShowMessageBox(std::string_view, TMessageKind, TMessageButtons) override { return Asked++, Answer; }
  } user;
  THost& before = Host();
  // The user object lives in this test alone, so the former host has to be put back before the
  // test ends.
  SetHost(&user);
  AnswerDialogs();
  // Takes the place of the dialog: it changes the start to 7 and confirms, which makes an accepted
  // change visible as "7. 8.".
  AskStyleList = [](TDoc&, std::u16string_view, std::unique_ptr<TAutoList>& list, int&) {
    return list->Levels[0].Start = 7, true;
  };
  for (const int id : {cmListDialog, cmBullets, cmLargerNumbers, cmRemoveNumbers}) ExecuteCommand(id);
  EXPECT_EQ(user.Asked, 4);
  EXPECT_EQ(Labels(Doc), "1. 2.");
  user.Answer = 6;
  ExecuteCommand(cmEditNumbers);
  SetHost(&before);
  EXPECT_EQ(Labels(Doc), "7. 8.");
  Doc.Undo();
  EXPECT_EQ(Labels(Doc), "1. 2.");
}

TEST_F(CommandTest, TheGalleryComesBackFromTheSettings) {
  TListGallery gallery, read;
  gallery.Restore();
  // The default follows its format: it is set to 3, moves to 4 with the exchange, and falls back
  // to 3 when entry 0 in front of it is deleted.
  gallery.SetDefault(lkNumbers, 3);
  gallery.Exchange(lkNumbers, 3, 4);
  gallery.Delete(lkNumbers, 0);
  read.Read(gallery.Write());
  EXPECT_EQ(read.DefaultIndex(lkNumbers), 3);
  EXPECT_EQ(LastChoices.DefNumList, 3);
  for (const TListKind kind : {lkBullets, lkNumbers, lkMultilevel}) {
    ASSERT_EQ(read.Count(kind), gallery.Count(kind));
    for (int i = 0; i < read.Count(kind); i++) EXPECT_TRUE(read.Get(kind, i).Equals(gallery.Get(kind, i))) << kind << i;
  }
  gallery.SetDefault(lkNumbers, 0);  // it is among the options, which later tests read
}

TEST_F(CommandTest, TheListOfAStyleChangesForThoseWhoUseItDirectlyToo) {
  TDocBuilder(Doc).Par(u"un").Par(u"deux");
  Open();
  Doc.SelectStory();
  ExecuteCommand(cmNumbers);
  // The style gets the list that both paragraphs already have directly, so that a change of the
  // style's list concerns text which does not use the style.
  Doc.Styles.NewStyle()->ParFormat.Set(ppList, Doc.Pars[0]->Format[ppList]);
  Doc.Pars[1]->Format.Set(ppStyle, Doc.Styles.NewStyle()->ParFormat[ppStyle]);
  Doc.Styles[1]->StoredName = u"Sans liste";
  AskStyleList = [](TDoc&, std::u16string_view, std::unique_ptr<TAutoList>& list, int&) {
    return list->Levels[0].NumberStyle = nsUpperLetters, true;
  };
  TStyleChange change(Doc.Styles);
  // EditStyleList writes its result into change and leaves the document alone, as the labels show.
  // ModifyStyles then applies it, in one step that a single undo takes back.
  ASSERT_TRUE(EditStyleList(Doc, change, 0));
  EXPECT_EQ(Labels(Doc), "1. 2.");
  Doc.Do.ModifyStyles(change);
  EXPECT_EQ(Labels(Doc), "A. B.");
  Doc.Undo();
  EXPECT_EQ(Labels(Doc), "1. 2.");
}

TEST_F(CommandTest, AStyleLeavesAndJoinsTheHierarchyOfOthers) {
  Open();
  TAutoList& hierarchy = *Doc.NewAutoList();
  for (size_t level = 0; level < hierarchy.Levels.size(); level++)
    hierarchy.Levels[level].NumberText = {static_cast<char16_t>(level), u'.'};
  for (const int level : {0, 1}) {
    TParFormat& format = Doc.Styles.NewStyle()->ParFormat;
    format.Set(ppList, static_cast<int32_t>(hierarchy.Handle()));
    format.Set(ppListLevel, level);
  }
  TStyleChange change(Doc.Styles);
  const int last = change.Styles.Count() - 1;
  const auto listOf = [&](int index) { return change.Styles[index]->ParFormat[ppList]; };
  // The assignment is also the return value: the list is cut down to one level and the dialog
  // confirmed.
  AskStyleList = [](TDoc&, std::u16string_view, std::unique_ptr<TAutoList>& list, int&) {
    return list->SingleLevel = true;
  };
  ASSERT_TRUE(EditStyleList(Doc, change, last));
  // A list of a single level cannot be shared with the style on the other level, so the last style
  // gets a list of its own.
  EXPECT_NE(listOf(last), listOf(last - 1));
  EXPECT_TRUE(change.Lists.empty()) << "the others keep theirs";
  AskStyleList = [](TDoc&, std::u16string_view, std::unique_ptr<TAutoList>& list, int& level) {
    level = 1;
    // Sets SingleLevel to false and returns true. With several levels again, and on level 1, the
    // style finds back to the list of the style beside it.
    return !(list->SingleLevel = false);
  };
  ASSERT_TRUE(EditStyleList(Doc, change, last));
  EXPECT_EQ(listOf(last), listOf(last - 1));
}

TEST_F(CommandTest, BackspaceTakesAnEmptyClauseBackAndMakesNoHeadingOfIt) {
  TDocBuilder(Doc).Par(u"Objet").Par(u"clause").Par(u"fin");
  Open();
  TAutoList& clauses = *Doc.NewAutoList();
  const auto list = static_cast<int32_t>(clauses.Handle());
  for (const int level : {0, 1}) {
    clauses.Levels[static_cast<size_t>(level)].NumberText = {static_cast<char16_t>(level), u'.'};
    TStyle& style = *Doc.Styles.NewStyle();
    style.ParFormat.Set(ppList, list);
    style.ParFormat.Set(ppListLevel, level);
    Doc.SetCaretAt(level, 0);
    Doc.Do.ApplyStyle(style.ParFormat[ppStyle]);
  }
  Doc.SetCaretAt(1, 6);
  const std::string before = DumpDocument(Doc);
  // Enter behind "clause" makes an empty item. Backspace must remove it again and restore document
  // and caret exactly, and not move it up to the level of "Objet".
  Key(VK_RETURN);
  Key(VK_BACK);
  EXPECT_EQ(DumpDocument(Doc), before);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 6}));

  Doc.Do.ApplyStyle(0);  // clauses of a heading's list may have no style of their own
  Doc.Do.FormatParagraphs(Doc.GetParRange(1), {{ppList, list}, {ppListLevel, 1}});
  // Here the paragraph is split in the middle, "cla" and "use", and the second part is not empty;
  // Backspace has to join the two without any trace.
  Doc.SetCaretAt(1, 3);
  const std::string plain = DumpDocument(Doc);
  Key(VK_RETURN);
  Key(VK_BACK);
  EXPECT_EQ(DumpDocument(Doc), plain);

  // Answers no to the questions that follow; the count at the end makes sure that exactly two were
  // asked.
  const TAnswers user({mrNo, mrNo});
  Doc.SetCaretAt(0, 3);
  Key(VK_RETURN);
  Key(VK_BACK);
  EXPECT_EQ(DumpDocument(Doc), plain);
  Doc.SetCaretAt(0, 0);
  Doc.Do.InsertSectionBreak(sbContinuous);
  for (const bool empty : {false, true}) {  // the number is its style's, and the section remains
    // In the second round "Objet" is emptied first, so Backspace is tried both before text and in
    // an empty paragraph behind the section break.
    if (empty) Doc.Do.DeleteText(MakeParFragment(1, 0, 5));
    Doc.SetCaretAt(1, 0);
    const std::string parted = DumpDocument(Doc);
    Key(VK_BACK);
    EXPECT_EQ(DumpDocument(Doc), parted);
  }
  EXPECT_EQ(user.Asked.size(), 2);
}

// Each style is given the hierarchy, on one level after the other.
TEST_F(CommandTest, StylesFindTogetherOnceTheirLevelsAreRight) {
  Open();
  const int first = Doc.Styles.Count();
  for (int i = 0; i < 3; i++) Doc.Styles.NewStyle();
  TStyleChange change(Doc.Styles);
  // Style 0 is put on level 1 at first, where style 1 wants to be too. Only the last entry moves
  // it to level 0, and from then on the three have levels of their own and must share one list.
  for (const auto& [style, wanted] : {std::pair(0, 1), {1, 1}, {2, 2}, {0, 0}}) {
    // The level is copied into the function, since AskStyleList outlives the round of the loop
    // that sets it.
    AskStyleList = [wanted = wanted](TDoc&, std::u16string_view, std::unique_ptr<TAutoList>& list, int& level) {
      if (!list) list = std::make_unique<TAutoList>();
      level = wanted;
      return true;
    };
    ASSERT_TRUE(EditStyleList(Doc, change, first + style));
    EXPECT_FALSE(EditStyleList(Doc, change, first + style)) << "nothing has changed";
  }
  for (int i = 0; i < 3; i++) {
    EXPECT_EQ(change.Styles[first + i]->ParFormat[ppList], change.Styles[first]->ParFormat[ppList]) << i;
    EXPECT_EQ(change.Styles[first + i]->ParFormat[ppListLevel], i);
  }
}

TEST_F(CommandTest, TheNextItemOfAListGoesOnInTheSameFont) {
  TDocBuilder(Doc).Par(u"point");
  Open();
  Doc.SetCaretAt(0, 5);
  ExecuteCommand(cmBullets);
  Doc.Do.TypeText(u" ");
  // Bold is switched on within the item and is still on at its end, where the new paragraph
  // begins; the text typed there must continue it.
  ExecuteCommand(cmBold);
  Doc.Do.TypeText(u"gras");
  ExecuteCommand(cmInsertParagraph);
  Doc.Do.TypeText(u"suite");
  EXPECT_TRUE(Doc.Pars[1]->GetList());
  EXPECT_EQ(Doc.GetCharFormatAtOffset(1, 2)[cpBold], 1);
}

TEST_F(CommandTest, ABoldFirstWordMakesNoBoldNumber) {
  Doc.InitNewDocument();
  Open();
  ExecuteCommand(cmNumbers);
  for (int par = 0; par < 3; par++) {
    ExecuteCommand(cmBold);
    Doc.Do.TypeText(u"Objet");
    ExecuteCommand(cmBold);
    Doc.Do.TypeText(u" du contrat");
    // No new paragraph follows the third, so there are exactly the three items that the loop below
    // checks.
    if (par < 2) ExecuteCommand(cmInsertParagraph);
  }
  for (int par = 0; par < 3; par++) {
    EXPECT_EQ(Doc.GetCharFormatAtOffset(par, 1)[cpBold], 1) << par;
    // The number has its own paragraph in NumberPar, whose format must stay plain although the
    // text behind it begins in bold.
    EXPECT_EQ(Doc.Pars[par]->NumberPar->GetPlainFormat(0)[cpBold], 0) << par;
  }
}

TEST_F(CommandTest, TheLastItemOfASectionGoesWithItsNumber) {
  Doc.InitNewDocument();
  Open();
  ExecuteCommand(cmNumbers);
  // The \r begins the second item. The section break then comes behind "deux", so its character
  // ends paragraph 1.
  Doc.Do.TypeText(u"un\rdeux");
  ExecuteCommand(cmInsertNextPageBreak);
  Doc.SetCaretAt(1, 1);
  ExecuteCommand(cmDeleteLine);
  // Deleting the line removes the text and the number, but the section break stays, as it carries
  // the section. Text typed in front of it becomes item 2 again.
  EXPECT_EQ(Doc.Pars[1]->GetText(), std::u16string(1, scSectionBreak));
  EXPECT_FALSE(Doc.Pars[1]->GetList());
  Doc.Do.TypeText(u"trois");
  EXPECT_EQ(Doc.Pars[1]->GetListNumberText().substr(0, 2), u"2.") << "what is typed there takes its place";
}

TEST_F(CommandTest, StepsOfAClauseBeginAnewAndTheClausesCountOn) {
  TDocBuilder(Doc).Pars(5, u"point");
  Open();
  TAutoList list;
  list.AssignLevels(LoadListGallery().Get(lkMultilevel, 0));
  for (size_t level = 0; level < 2; level++) list.Levels[level].NumberStyle = nsArabic;
  list.Levels[0].NumberText = {0, u'.'};
  // Zero and one stand for the numbers of the two levels, with a full stop between them, so the
  // first step of clause 2 is "2.1".
  list.Levels[1].NumberText = {0, u'.', 1};
  Doc.SelectStory();
  Doc.Do.ApplyAutoList(list);
  Doc.Select(2, 0, 3, 1);
  Doc.Do.StepListLevel(1);
  ASSERT_EQ(Labels(Doc), "1. 2. 2.1 2.2 3.");
  Doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
  // The step 2.2 begins a new count within its clause and becomes 2.1. The clause below must still
  // be 3, so the top level may not begin anew with it.
  ExecuteCommand(cmBeginList);
  EXPECT_EQ(Labels(Doc), "1. 2. 2.1 2.1 3.");
}
