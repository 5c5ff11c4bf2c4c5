// The control board and its pages.
#include "tests/shell/BoardTest.h"
#include "editing/fields/Bookmarks.h"

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "editing/fields/BookmarkNames.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "shell/statusbar/ContextPanel.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/ControlBoard.h"
#include "ui/board/pages/RevealText.h"
#include "ui/board/pages/SectionDescription.h"
#include "ui/dialogs/finding/FindForm.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// Makes one paragraph whose whole text is the bookmark's name, with the bookmark around it.
// Several calls in a row therefore give paragraph n the nth bookmark, counted from 0.
std::string Bookmark(const std::string& name) {
  return "{\\*\\bkmkstart " + name + "}" + name + "{\\*\\bkmkend " + name + "}\\par ";
}

// Zero or fewer times gives an empty string.
std::string Repeated(std::string_view text, int times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

// Its message has a loop of its own, which goes on with the work in the background.
TEST_F(BoardTest, AnErrorOfItsWorkIsToldOnce) {
  // Asks for background work at every refresh and fails at every step, so the error would come
  // again and again if nothing held it back.
  struct TBrokenPage : TBoardPage {
    using TBoardPage::TBoardPage;
    void Refresh(TDoc&) override { RequestSteps(); }
    bool Step(TDoc&) override { throw Exception("Panne."); }
  };
  // One round of the program's main loop: refresh the pages, let a second pass so that delayed
  // work is due, then run the idle work. An exception goes to the same handler as in the real
  // loop.
  const auto goOn = [&] {
    Form.UpdateUI();
    Time += 1000;
    try {
      App->OnIdle();
    } catch (...) {
      App->HandleException(nullptr);
    }
  };
  struct TReader : TAnswers {
    using TAnswers::TAnswers;
    int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
      // The loop runs before the base class answers, so the background work gets its turn while
      // the message is still open.
      if (Asked.size() < 3) Meanwhile();
      return TAnswers::ShowMessageBox(text, kind, buttons);
    }
    std::function<void()> Meanwhile;
  };
  TReader reader{std::vector<int>()};
  reader.Meanwhile = goOn;
  // The broken page takes the place of the usual one. It has to be registered before the pane is
  // shown, since showing it is what needs the page.
  RegisterPage(pnBookmarks, NewPage<TBrokenPage>);
  Documents.NewDocument();
  ShowPaneOnItsBoard(pnBookmarks);
  for (int i = 0; i < 3; i++) goOn();
  // One message stands for the round in which the step failed, those run inside the message and
  // those after it.
  EXPECT_EQ(reader.Asked, std::vector<std::string>{"Panne."});
}

TEST_F(BoardTest, TwoBoardsShareThePanes) {
  Open("un", pnHeadings);
  // The order counts too, as the vectors are compared element by element.
  const std::vector<TPane> right{pnReveal, pnSelections, pnFind, pnFormatPalette, pnClipLibrary};
  ExecuteCommand(cmBoardsLeftAndRight);
  Settle();
  EXPECT_EQ(PanesOfBoard(1), right);
  ASSERT_TRUE(GetControlBoard(1));
  EXPECT_GT(GetControlBoard(1)->GetLeft(), GetControlBoard(0)->GetLeft());
  ExecuteCommand(cmCloseFirstBoard);
  Settle();
  // The boards are numbered without gaps: once the first is closed, the second becomes number 0.
  // It keeps its panes and stays on the right.
  EXPECT_EQ(PanesOfBoard(0), right);
  EXPECT_TRUE(IsBoardOnTheRight(0));
  EXPECT_FALSE(GetControlBoard(1));
}

TEST_F(BoardTest, EveryButtonSaysWhatItIsFor) {
  Open("un", pnHeadings);
  for (const TPaneFacts& pane : Panes) {
    SCOPED_TRACE(GetCommandHint(int{cmPaneTab} + pane.Id));
    ShowPaneOnItsBoard(pane.Id);
    Settle();
    for (TControl* control : ControlsOf(Form)) {
      auto* button = dynamic_cast<TSpeedButton*>(control);
      // The cast gives null for other kinds of controls, which pass, as do hidden buttons. A
      // visible button needs a caption or a hint.
      EXPECT_TRUE(!button || !button->GetVisible() || !button->GetCaption().empty() || !button->Hint.empty());
      // -1 is no command, so this is the text that the lookup gives for an unknown one. A hint
      // containing it was made from a command without an entry.
      EXPECT_EQ(control->Hint.find(GetCommandHint(-1)), std::string::npos);
    }
  }
}

TEST_F(BoardTest, TheFocusComesBackFromDialogsAndOtherPrograms) {
  TDoc& doc = Open(Bookmark("a") + Bookmark("b"), pnBookmarks);
  TBoardList& list = ListOf(pnBookmarks);
  User.Click(list.GetHandle(), Middle(list.GetItemRect(0)));
  RunMessages();
  ASSERT_TRUE(list.Focused());
  // ShowInfo returns only when it is answered, so the Return that closes it has to be queued
  // first.
  User.Later([this] { User.Key(VK_RETURN); });
  ShowInfo("Une question");
  EXPECT_TRUE(list.Focused());
  // With null no window of the program is active, as when the user turns to another program.
  User.Activate(nullptr);
  RunMessages();
  User.Activate(Form.GetHandle());
  RunMessages();
  EXPECT_TRUE(list.Focused());

  // The counterpart: when the text had the focus before the message, the list must not take it
  // afterwards.
  User.Click(dynamic_cast<TForm*>(doc.Window)->GetHandle(), {100, 100});
  RunMessages();
  EXPECT_FALSE(list.Focused());
  User.Later([this] { User.Key(VK_RETURN); });
  ShowInfo("Une autre");
  EXPECT_FALSE(list.Focused());
}

TEST_F(BoardTest, EveryPaneHasANameAMenuEntryAndAPage) {
  Open("un", pnHeadings);
  TPopupMenu menu;
  LoadMenuResource(menu, "CBOARD");
  std::set<intptr_t> entries;
  // The panes stand one level down, in the submenus, and an item's Tag is its command. Items at
  // the top level itself aren't collected.
  for (const TMenuItem* holder : menu.GetItems()->GetItems()) {
    for (const TMenuItem* item : holder->GetItems()) entries.insert(item->Tag);
  }
  for (int pane = 0; pane < PaneCount; pane++) {
    // With hfMayBeEmpty a missing name comes back as "", which can be told apart from a real one.
    EXPECT_NE(GetCommandHint(cmPaneTab + pane, hfMayBeEmpty), "")
        << "pane " << pane << " in resources/commands/Commands.txt";
    EXPECT_TRUE(entries.contains(cmFirstBoardPane + pane)) << "pane " << pane << " in resources/menus/CBOARD.menu";
    // Stops the test here, because showing a pane that has no page would make the lines below
    // meaningless.
    ASSERT_TRUE(HasPage(TPane(pane))) << "pane " << pane << " in ui/board/InstallBoard.h";
    ShowPaneOnItsBoard(TPane(pane));
    Settle();
    EXPECT_TRUE(ShownPage(TPane(pane)));
  }
}

// --- Bookmarks

TEST_F(BoardTest, ABookmarkShowsItsPlaceWhileTheMouseRests) {
  // The bookmark is in paragraph 201, behind 200 lines, so showing its place has to scroll as well
  // as move the caret.
  TDoc& doc = Open("un deux\\par " + Repeated("ligne\\par ", 200) + Bookmark("loin"), pnBookmarks);
  doc.Select(0, 3, 0, 7);
  // The tuple holds copies, so what is taken now can be compared after the document has changed.
  const auto state = [&] { return std::tuple(doc.Caret, doc.Selection, doc.ScrollY, doc.Modified); };
  const auto before = state();
  TBoardList& list = ListOf(pnBookmarks);
  // The preview has to start exactly at StepTime: not one millisecond earlier, but with the next
  // one. This needs the mouse to come from elsewhere, with no preview shown, hence leave() between
  // two calls.
  const auto hover = [&] {
    User.MoveTo(list.GetHandle(), Middle(list.GetItemRect(0)));
    Wait(TPreview::StepTime - 1);
    EXPECT_FALSE(doc.IsPreviewShown());
    Wait(1);
    EXPECT_TRUE(doc.IsPreviewShown());
  };
  // Goes to the empty part below the single row, still within the list. Leaving a row is enough to
  // end the preview.
  const auto leave = [&] {
    User.MoveTo(list.GetHandle(), {5, list.GetHeight() - 5});
    Wait();
  };
  hover();
  EXPECT_NE(state(), before);
  leave();
  EXPECT_EQ(state(), before);

  hover();
  // Typing during a preview goes where the user's own selection was, not to the bookmark: "deux"
  // at 3 to 7 becomes "trois".
  doc.Do.TypeText(u"trois");
  EXPECT_EQ(doc.GetRangeText(MakeParFragment(0, 0, 8), stPlain), u"un trois");
  leave();
  hover();
  // Saving ends the preview although the mouse hasn't moved.
  ExecuteCommand(cmSave);
  EXPECT_FALSE(doc.IsPreviewShown());
  leave();
  hover();  // and it is closed
}

TEST_F(BoardTest, AScrolledMapShowsTheHeadingToWhichTheMousePointsThen) {
  TDoc& doc = Open(Repeated("\\outlinelevel0 titre\\par ", 200), pnHeadings);
  TBoardList& list = ListOf(pnHeadings);
  // The point stays fixed while the rows scroll under it. Every paragraph is a heading, so row 3
  // stands for paragraph 3 until then.
  const POINT place = Middle(list.GetItemRect(3));
  User.MoveTo(list.GetHandle(), place);
  Wait(TPreview::StepTime);
  EXPECT_EQ(doc.Caret.Par, 3);
  User.Wheel(-1);
  Wait(TPreview::StepTime);
  // Makes sure that the wheel did scroll. Otherwise the old and the new row would be the same, and
  // the rest would prove nothing.
  ASSERT_GT(list.GetTopRow(), 0);
  EXPECT_EQ(doc.Caret.Par, 3);
  // One pixel is enough to make the list look again at what lies under the mouse. With 3 rows
  // scrolled away, for example, that is heading 3 + 3 = 6.
  User.MoveTo(list.GetHandle(), {place.x + 1, place.y});
  Wait(TPreview::StepTime);
  EXPECT_EQ(doc.Caret.Par, 3 + list.GetTopRow());
}

TEST_F(BoardTest, BookmarksDeletedTogetherReturnTogether) {
  TDoc& doc = Open(Bookmark("a") + Bookmark("b") + Bookmark("c") + Bookmark("d"), pnBookmarks);
  TBoardList& list = ListOf(pnBookmarks);
  User.Click(list.GetHandle(), Middle(list.GetItemRect(0)));
  // Shift extends the choice from row 0 to row 2, so a, b and c are deleted by one key.
  User.Click(list.GetHandle(), Middle(list.GetItemRect(2)), MouseButton::Left, KeyModifiers::Shift);
  User.Key(VK_DELETE);
  Settle();
  EXPECT_EQ(GetBookmarkNames(doc), std::vector<std::u16string>{u"d"});
  EXPECT_EQ(list.GetCount(), 1);
  // A single undo has to bring back all three; with one step per bookmark the list would have just
  // 2 rows here.
  doc.Undo();
  Settle();
  EXPECT_EQ(list.GetCount(), 4);
}

TEST_F(BoardTest, TheBookmarkThatOneGoesToIsChosen) {
  TDoc& doc = Open(Bookmark("a") + Bookmark("b") + Bookmark("c"), pnBookmarks);
  GoToBookmark(doc, u"c", false);
  // The list wasn't touched. It follows the caret at the next update and chooses row 2, which is
  // c.
  Form.UpdateUI();
  EXPECT_EQ(ListOf(pnBookmarks).GetSelection(), std::vector{2});
}

TEST_F(BoardTest, TheListThatOneClicksCanBeAppliedAtOnce) {
  // a and b form a bulleted list, and the caret is in c, outside it. That is the case in which
  // joining the list makes sense.
  Open(R"({\*\pn\pnlvlblt}a\par{\*\pn\pnlvlblt}b\par\pard c)", pnLists).SetCaretAt(2, 0);
  Settle();
  TBoardList& list = ListOf(pnLists);
  ASSERT_GT(list.GetCount(), 0);
  User.MoveTo(list.GetHandle(), Middle(list.GetItemRect(0)));
  Settle();  // its items are previewed
  User.Click(list.GetHandle(), Middle(list.GetItemRect(0)));
  // Only the messages are handled, with no time for background work: the commands have to be
  // available straight after the click, even though a preview was shown.
  RunMessages();
  EXPECT_TRUE(IsCommandEnabled(cmJoinChosenList)) << GetDisabledReasonText();
  EXPECT_TRUE(IsCommandEnabled(cmCopyChosenList)) << GetDisabledReasonText();
}

TEST_F(BoardTest, LinksFollowARenamedBookmark) {
  // RTF needs the backslash of the \l switch doubled. In this raw string both characters reach the
  // file.
  TDoc& doc = Open(Bookmark("ici") + R"({\field{\*\fldinst HYPERLINK \\l "ici"}{\fldrslt voir}})", pnBookmarks);
  TAnswers answers({mrOk, mrOk, mrYes});
  // "1a" starts with a digit and "a b" contains a space, so both are refused with a message that
  // OK closes. "ailleurs" is accepted and leads to the question that Yes answers: three in all.
  AnswerPrompt(cmRenameBookmark, {u"1a", u"a b", u"ailleurs"});
  EXPECT_EQ(answers.Asked.size(), 3u);
  EXPECT_EQ(GetBookmarkNames(doc), std::vector<std::u16string>{u"ailleurs"});
  const auto link =
      std::find_if(doc.Fields.begin(), doc.Fields.end(), [](TField* f) { return f->IsField(ftHyperlink); });
  // The link must name the new bookmark in its field code, since that is what it is followed by.
  EXPECT_EQ(ParseHyperlinkField((*link)->Code).Anchor, u"ailleurs");
}

// --- Sections

TEST_F(BoardTest, ASectionGetsAHeaderOfItsOwn) {
  Open("seule", pnSections);
  EXPECT_FALSE(Says(TextOn(pnSections), u"Sauts de section"));
  // Only the first section brings a header. The other two have none of their own and show that of
  // the section before.
  TDoc& doc = Open(R"({\header Titre\par}un\sect deux\sect trois)", pnSections);
  doc.SetCaretAt(2, 0);
  Form.RequestUpdate();
  Settle();
  THyperBox& text = TextOn(pnSections);
  EXPECT_TRUE(Says(text, u"Sauts de section"));
  EXPECT_TRUE(FindLink(text, slFirstSection));
  const auto press = [&](int key) {
    User.Key(key);
    Settle();
  };
  text.SetFocus();
  press(VK_DOWN);
  ASSERT_TRUE(text.GetHotLink());
  // The number is kept rather than the link, so that it can be compared after the next key.
  const int heading = text.GetHotLink()->Id;
  press(VK_DOWN);
  EXPECT_NE(text.GetHotLink()->Id, heading);
  press(VK_UP);
  // Taken with the heading chosen again, since Return acts on the link that the keys have reached.
  const std::u16string open = text.GetTextW();
  press(VK_RETURN);  // folds the group
  EXPECT_LT(text.GetTextW().size(), open.size());
  press(VK_RETURN);
  EXPECT_EQ(text.GetTextW(), open);
  // Each kind of header has a block of HeaderLinkCount numbers, and the action is the offset
  // within it.
  Follow(text, slFirstHeaderLink + int{hsHeader} * HeaderLinkCount + int{hlCreateOwn});
  // The caret is in paragraph 2, so it is section 2 that gets the header, opened for editing.
  // Section 1 must stay without one.
  ASSERT_TRUE(doc.Sections[2]->HeaderFooters[hsHeader]);
  EXPECT_EQ(doc.EditedField, doc.Sections[2]->HeaderFooters[hsHeader]);
  EXPECT_FALSE(doc.Sections[1]->HeaderFooters[hsHeader]);
}

TEST_F(BoardTest, EachSectionCanBeDeleted) {
  // What is left when the first, second or third section goes. TextOf shows the end of a paragraph
  // as a space.
  const std::u16string rests[] = {u"deux trois ", u"un trois ", u"un deux "};
  TDoc& doc = Open(R"(un\sect deux\sect trois)", pnSections);
  for (int i = 0; i < 3; i++) {
    doc.SetCaretAt(i, 0);
    ASSERT_TRUE(ExecuteCommand(cmDeleteSection));
    EXPECT_EQ(TextOf(doc), rests[i]);
    EXPECT_EQ(doc.Sections.size(), 2u);
    // Restores the three sections, so that the next round starts from the same text and its caret
    // position still fits.
    doc.Undo();
    EXPECT_EQ(doc.Sections.size(), 3u);
  }
}

// --- Formatting

TEST_F(BoardTest, AllParagraphsOfAStyleAreSelectedAndNoOthers) {
  // "deux" stands under a heading, and "trois" is the second paragraph of a cell whose first one
  // doesn't have the style.
  TDoc& doc =
      Open(R"({\stylesheet{Normal;}{\s1 Camille;}}\pard\s1 un\par\pard\outlinelevel0 Titre\par\pard\s1 deux\par)"
           R"(\trowd\cellx3000\pard\intbl x\par\s1 trois\cell\row\pard y\par)",
           pnStyles);
  // Folds the heading, which hides "deux". Hidden paragraphs of the style have to be selected as
  // well.
  doc.ToggleCollapse(1);
  doc.SetCaretAt(0, 0);
  ASSERT_TRUE(ExecuteCommand(cmSelectStyleParagraphs));
  std::u16string selected;
  // The bar after each range shows where it ends, so ranges joined by mistake would be noticed.
  // "trois" has no space behind it, since its range stops before the end of the cell.
  for (const TFragment& range : doc.Selection) selected += doc.GetText(range, stPlain) + u'|';
  EXPECT_EQ(selected, u"un |deux |trois|");
}

TEST_F(BoardTest, CommandsThatLeadIntoTheTextTakeTheKeyboardAlong) {
  // The second value says whether the text has the focus afterwards. Commands that merely format
  // or change the view leave it on the board.
  const std::pair<int, bool> cases[] = {{cmHeaderFooter, true}, {cmInsertFootnote, true}, {cmInsertPageNumber, true},
                                        {cmSelectAll, true},    {cmPrintPreview, true},   {cmBold, false},
                                        {cmRuler, false}};
  for (const auto& [command, leads] : cases) {
    TDoc& doc = Open("un deux", pnStyles);
    // The list has the focus before each command, so that finding it in the text afterwards is the
    // command's doing.
    ListOf(pnStyles).SetFocus();
    ASSERT_TRUE(ExecuteCommand(command)) << command;
    EXPECT_EQ(doc.Window->HasFocus(), leads) << command;
    if (doc.EditedField) doc.LeaveHeaderFooter();
  }
}

TEST_F(BoardTest, TheInspectorSelectsWhatIsFormattedAlike) {
  GeneralOptions.Flags |= gfRevealWholeDocument;
  TDoc& doc = Open(R"(un {\b deux} trois {\b quatre}\par)", pnReveal);
  THyperBox& text = TextOn(pnReveal);
  // Two kinds of formatting occur, plain and bold, and the text counts the pieces that share one.
  EXPECT_TRUE(Says(text, u"2 fragments"));
  Follow(text, rlSelect, 1);  // behind that of the plain words
  ASSERT_EQ(doc.Selection.Count(), 2);
  // In "un deux trois quatre" the bold words lie at 3 to 7 and 14 to 20. The plain words between
  // them stay out.
  EXPECT_EQ(doc.Selection[0], MakeParFragment(0, 3, 7));
  EXPECT_EQ(doc.Selection[1], MakeParFragment(0, 14, 20));
}

TEST_F(BoardTest, LanguagesMakeNoDifferenceBetweenFragments) {
  TDoc& doc = Open(R"({\lang1036 un} {\lang1033 one} {\i deux})", pnReveal);
  // In "un one deux" the second word differs from the first by its language alone, the third by
  // its italics. Only the italics may count as a difference.
  for (const auto& [other, same] : {std::pair(MakeParFragment(0, 3, 6), true), {MakeParFragment(0, 7, 11), false}}) {
    TCompoundFragment both = MakeParFragment(0, 0, 2);
    both.Gather(other);
    doc.SelectRanges(both);
    ExecuteCommand(cmCompareFormats);
    Settle();
    EXPECT_EQ(Says(TextOn(pnReveal), u"identique"), same);
  }
}

TEST_F(BoardTest, AComparisonOutlivesAnEdit) {
  TDoc& doc = Open("un deux trois", pnReveal);
  TCompoundFragment both = MakeParFragment(0, 0, 2);
  both.Gather(MakeParFragment(0, 8, 13));
  doc.SelectRanges(both);
  ExecuteCommand(cmCompareFormats);
  Settle();
  EXPECT_TRUE(Says(TextOn(pnReveal), u"identique"));
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  // The six characters move the compared pieces from 0 to 2 and 8 to 13 to 6 to 8 and 14 to 19.
  // The comparison has to follow them.
  doc.Do.TypeText(u"avant ");
  Settle();
  EXPECT_TRUE(Says(TextOn(pnReveal), u"identique"));
}

TEST_F(BoardTest, ADocumentMakesNoLinksOnTheBoard) {
  GeneralOptions.Flags |= gfRevealWholeDocument;
  std::string name;
  for (const char c : MakeLinkText(rlDeleteStyle, "x")) name += "\\u" + std::to_string(static_cast<uint8_t>(c)) + '?';
  Open("{\\stylesheet{\\s0 " + name + ";}}\\s0 un", pnReveal);
  // The name has to appear as mere text. If it became a link, a document could put commands on the
  // board.
  EXPECT_FALSE(FindLink(TextOn(pnReveal), rlDeleteStyle));
}

// --- Searching

class FindPageTest : public BoardTest {
 protected:
  // The flags are global, so wildcards switched on by one test would otherwise change the searches
  // of the next.
  void TearDown() override {
    FindReplaceOptions.FindTextFlags = 0;
    BoardTest::TearDown();
  }
  // Puts the text into the form that holds the search and lets the page notice it and search. The
  // list returned is complete for short texts; long ones need more calls of Settle.
  TBoardList& Search(std::u16string_view text) {
    TFindReplaceForm::Get().SetText(fsFind, text);
    Form.RequestUpdate();
    Settle();
    return ListOf(pnFind);
  }
  void ChooseAllDocuments() {
    TComboBox* scopes = nullptr;
    for (TWinControl* child : FindPage(pnFind)->WindowChildren) {
      // There is no break, so the last combo box on the page is the one kept: it holds the scopes.
      // End then chooses its last entry, all documents.
      if (auto* box = dynamic_cast<TComboBox*>(child)) scopes = box;
    }
    scopes->SetFocus();
    User.Key(VK_END);
  }
  // Finds the button by its hint, as the user reads it. If no button has that hint, nothing is
  // pressed, and it is left to the checks after the call to notice.
  void PressButton(std::string_view hint) {
    for (TControl* button : ControlsOf(*FindPage(pnFind))) {
      if (button->Hint == hint) button->Click();
    }
    Settle();
  }
};

TEST_F(FindPageTest, TwoDocumentsAreListedAndOneMatchIsReplaced) {
  TDoc& first = Open("le chat, un chat", pnFind);
  TDoc& second = Open("ce chat", pnFind);
  ChooseAllDocuments();
  TFindReplaceForm::Get().SetText(fsReplace, u"rat");
  TBoardList& list = Search(u"chat");
  ASSERT_EQ(list.GetCount(), 5);  // with their names
  // The rows are the name of the first document, its two matches, the name of the second and its
  // match. Row 2 is thus the second "chat" of the first document, at 12 to 16.
  User.Click(list.GetHandle(), Middle(list.GetItemRect(2)));
  Settle();
  EXPECT_EQ(ActiveDocument(), &first);
  EXPECT_EQ(first.Selection[0], MakeParFragment(0, 12, 16));
  // A click near the right edge of the row replaces that match instead of going to it. Its row
  // then disappears, leaving 4.
  User.Click(list.GetHandle(), {list.GetItemRect(1).right - 10, Middle(list.GetItemRect(1)).y});
  Settle();
  EXPECT_EQ(TextOf(first) + TextOf(second), u"le rat, un chat ce chat ");
  EXPECT_EQ(list.GetCount(), 4);

  // "rat" now occurs only in the first document. Return in the search field has to leave the
  // second one to reach it.
  CommandHost.Activate(second);
  ShowFindPage(fsFind);
  User.Type(u"rat");
  Settle();
  User.Key(VK_RETURN);
  Settle();
  EXPECT_EQ(ActiveDocument(), &first);
}

TEST_F(FindPageTest, ADocumentThatGetsAnotherNameIsListedByIt) {
  TDoc& doc = Open("un chat", pnFind);
  ChooseAllDocuments();
  const TBoardList& list = Search(u"chat");
  // The names are drawn and can't be read from the list, so pictures of it are compared.
  const std::vector<DWORD> before = TakeScreenshot(list.ExistingHandle()).Pixels;
  doc.FileName = u"/tmp/Autre.rtf";
  Form.RequestUpdate();
  Settle();
  EXPECT_NE(TakeScreenshot(list.ExistingHandle()).Pixels, before);
}

TEST_F(FindPageTest, TheLastDocumentClosesUnderAMouseThatRestsOnAList) {
  TFindReplaceForm::Get().SetText(fsFind, u"titre");
  for (const TPane pane : {pnHeadings, pnBookmarks, pnSections, pnLists, pnSelections, pnFind}) {
    SCOPED_TRACE(GetCommandHint(int{cmPaneTab} + pane));
    // The text has something for each of these panes: a bookmark, a heading, a section break and a
    // bulleted list. The selection and the search for "titre" serve the last two.
    TDoc& doc = Open(Bookmark("a") + R"(\par\outlinelevel0 titre\sect\pard{\*\pn\pnlvlblt}b)", pane);
    doc.Select(0, 0, 0, 1);
    Settle();
    TBoardList& list = ListOf(pane);
    ASSERT_GT(list.GetCount(), 0);
    User.MoveTo(list.GetHandle(), Middle(list.GetItemRect(0)));
    // Long enough for the preview to begin, so the document closes while the list is showing a
    // place in it.
    Wait(TPreview::StepTime);
    ExecuteCommand(cmClose);
    ASSERT_FALSE(ActiveDocument());
    Settle();
    EXPECT_FALSE(ShownPage(pane));
  }
}

TEST_F(FindPageTest, ReplacingGoesOnFromTheWordJustTyped) {
  TDoc& doc = Open("un chat, un rat", pnFind);
  Search(u"chat");
  doc.Select(MakeParFragment(0, 3, 7));
  for (const auto& [side, typed] : {std::pair(fsFind, u"rat"), {fsReplace, u"chien"}}) {
    // The first round fills the search field. Called again from there, the page goes on to the
    // replacement and keeps the "rat" just typed.
    ShowFindPage(side);
    User.Type(typed);
    Settle();
  }
  EXPECT_EQ(TFindReplaceForm::Get().GetText(fsFind), u"rat");
  EXPECT_EQ(TFindReplaceForm::Get().GetText(fsReplace), u"chien");
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  FocusDocument();
  // Coming from the text with nothing selected, the same call leads to the search field first, so
  // "loup" lands there.
  ShowFindPage(fsReplace);
  User.Type(u"loup");
  Settle();
  EXPECT_EQ(TFindReplaceForm::Get().GetText(fsFind), u"loup");
}

TEST_F(FindPageTest, TheListShowsWhichMatchIsSelectedAndKeysExtendIt) {
  TDoc& doc = Open("un ou un rat, un rat", pnFind);
  TBoardList& list = Search(u"un");
  User.Click(list.GetHandle(), Middle(list.GetItemRect(1)));
  Settle();
  User.Key('F', KeyModifiers::Ctrl);
  User.Type(u"rat");
  Settle();
  // The selection is still the "un" that was clicked, which is no match for "rat", so no row may
  // be marked.
  EXPECT_EQ(list.GetItemIndex(), -1);
  User.Key(VK_RETURN);
  Settle();
  // The search goes on from the "un" at 6, and the next "rat", at 9, is the first row.
  EXPECT_EQ(list.GetItemIndex(), 0);
  FocusDocument();
  // With the focus in the text, Shift and Right extend the match from 9 to 12 by one character.
  User.Key(VK_RIGHT, KeyModifiers::Shift);
  Settle();
  EXPECT_EQ(doc.Selection[0], MakeParFragment(0, 9, 13));
}

TEST_F(FindPageTest, OfSeveralDocumentsThoseWithFoldedPartsAreNamedThoughNothingElseIsFound) {
  TDoc& folded = Open(R"(\pard\outlinelevel0 Les clefs\par\pard Tanguy dort.\par)", pnFind);
  folded.ToggleCollapse(0);
  Open("ce chat", pnFind);
  ChooseAllDocuments();
  TBoardList& list = Search(u"dort");
  ASSERT_GE(list.GetCount(), 3);  // its name, and a note in two parts
  User.Click(list.GetHandle(), Middle(list.GetItemRect(list.GetCount() - 1)));
  Settle();
  // The click on the note unfolds the heading above paragraph 1. The match can then be listed
  // itself, in place of the note.
  EXPECT_FALSE(folded.IsParHidden(1));
  EXPECT_EQ(list.GetCount(), 2);  // its name and the match
}

TEST_F(FindPageTest, HeadersAreListedOpenedAndReplaced) {
  TDoc& doc = Open("{\\footer Chez Dupont\\par}Dupont\\par", pnFind);
  TFindReplaceForm::Get().SetText(fsReplace, u"Durand");
  TBoardList& list = Search(u"Dupont");
  ASSERT_EQ(list.GetCount(), 2);
  // The footer is row 1 and comes first, so that the click on row 0 also has to leave it again.
  for (const int row : {1, 0}) {
    User.Click(list.GetHandle(), Middle(list.GetItemRect(row)));
    Settle();
    EXPECT_EQ(doc.EditedField != nullptr, row == 1);
    EXPECT_EQ(doc.GetText(doc.Selection[0], stPlain), u"Dupont");
    ASSERT_EQ(list.GetCount(), 2);
  }
  // Replacing everything starts from within the footer and still has to reach the body.
  User.Click(list.GetHandle(), Middle(list.GetItemRect(1)));
  Settle();
  PressButton("Remplacer tous les résultats");
  EXPECT_EQ(TextOf(doc), u"Durand ");
  EXPECT_NE(doc.GetRangeText(doc.GetStoryRange(stHeadersFooters), stPlain).find(u"Chez Durand"), std::u16string::npos);
}

TEST_F(FindPageTest, ASearchForAStyleSelectsWholeParagraphs) {
  TDoc& doc =
      Open(R"({\stylesheet{Normal;}{\s1 Camille;}}\pard\s1 un\par\pard x\par\pard\s1 deux\par\pard y\par)", pnFind);
  TFindReplaceForm::Get().Criteria[fsFind].Style = u"Camille";
  // No text at all: the style alone decides what matches.
  Search(u"");
  PressButton("Sélectionner tous les résultats");
  // The criteria belong to the form, which outlives the test. They are cleared before the check
  // below, since a failing ASSERT leaves at once.
  TFindReplaceForm::Get().Criteria[fsFind].Style.clear();
  ASSERT_EQ(doc.Selection.Count(), 2);
  EXPECT_EQ(doc.Selection[0], doc.GetParRange(0));
  EXPECT_EQ(doc.Selection[1], doc.GetParRange(2));
}

TEST_F(FindPageTest, TheClipboardStandsInAReplacement) {
  TDoc& doc = Open("pomme poire prune", pnFind);
  doc.Select(MakeParFragment(0, 12, 17));
  // Has to come before the replacement, in which ^c stands for what is on the clipboard at that
  // time.
  ExecuteCommand(cmCopy);
  TFindReplaceForm::Get().SetText(fsReplace, u"^c");
  Search(u"poire");
  PressButton("Remplacer tous les résultats");
  EXPECT_EQ(TextOf(doc), u"pomme prune prune ");
}

TEST_F(FindPageTest, WhatWasReplacedComesBackByTheKeyOfTheText) {
  TDoc& doc = Open("le chat, un chat", pnFind);
  // The second round needs the text that the undo at the end of the first one brings back.
  for (const bool byCommand : {false, true}) {
    User.Key('F', KeyModifiers::Ctrl);
    User.Type(u"chat");
    TFindReplaceForm::Get().SetText(fsReplace, u"rat");
    Settle();
    if (byCommand) {
      User.Later([this] { User.Key(VK_RETURN); });  // it says how many
      ExecuteCommand(cmReplaceAll);
    } else {
      PressButton("Remplacer tous les résultats");
    }
    EXPECT_EQ(TextOf(doc), u"le rat, un rat ");
    // The keyboard is not necessarily in the text here, yet the key has to undo the replacement
    // there, both words in one step, and not the typing in the field.
    User.Key('Z', KeyModifiers::Ctrl);
    Settle();
    EXPECT_EQ(TextOf(doc), u"le chat, un chat ") << byCommand;
  }
}

TEST_F(FindPageTest, EnterGoesToWhatStandsInHeadersOnly) {
  // Nine page breaks make ten pages. On the last one the number takes two digits, so "Dossier"
  // doesn't start where it does on the others.
  std::string pages;
  while (pages.size() < 9 * 5) pages += "\\page";  // the last one shows a longer number
  TDoc& doc =
      Open("{\\header{\\field{\\*\\fldinst PAGE}} Dossier\\par}{\\footer Dossier\\par}" + pages + " un\\par", pnFind);
  User.Key(VK_END, KeyModifiers::Ctrl);
  Settle();
  User.Key('F', KeyModifiers::Ctrl);
  User.Type(u"dossier");
  std::vector<TField*> opened;
  // The header, the footer, then the header again. A header counts once and not once for each page
  // that shows it.
  for (int i = 0; i < 3; i++) {
    User.Key(VK_RETURN);
    Settle();
    ASSERT_TRUE(doc.EditedField);
    EXPECT_EQ(doc.GetText(doc.Selection[0], stPlain), u"Dossier");
    opened.push_back(doc.EditedField);
  }
  EXPECT_NE(opened[0], opened[1]);
  // After the last match the search starts over, in the very field where it began.
  EXPECT_EQ(opened[0], opened[2]);
}

TEST_F(FindPageTest, TheKeysLeadToThePage) {
  TDoc& doc = Open("le chat, un chat", pnBookmarks);
  User.Key('F', KeyModifiers::Ctrl);
  User.Type(u"chat");
  User.Key(VK_RETURN);
  Settle();
  EXPECT_EQ(doc.Selection[0], MakeParFragment(0, 3, 7));
  User.Key(VK_TAB);
  User.Type(u"rat");
  // Replaces the first "chat" and goes on to the next. Escape then leads back to the text with
  // that one selected, so the x takes its place.
  User.Key(VK_RETURN);
  User.Key(VK_ESCAPE);
  User.Type(u"x");
  Settle();
  EXPECT_EQ(TextOf(doc), u"le rat, un x ");
  // The keys were handled by the page on the board; the dialog stayed closed.
  EXPECT_FALSE(TFindReplaceForm::Get().GetVisible());
}

TEST_F(FindPageTest, TabLeadsToTheButtons) {
  TDoc& doc = Open("le chat, un chat", pnFind);
  User.Key('F', KeyModifiers::Ctrl);
  User.Type(u"chat");
  User.Key(VK_TAB);
  User.Type(u"rat");
  Settle();
  for (int i = 0; i < 3; i++) User.Key(VK_TAB, KeyModifiers::Shift);
  User.Key(VK_RIGHT);  // back from the one that selects the results to the one that replaces them
  // The first key replaces both words. The other two find nothing left to replace, and must not
  // end up in the text as a space or a new paragraph.
  for (const WORD key : {VK_SPACE, VK_SPACE, VK_RETURN}) {
    User.Key(key);
    Settle();
    EXPECT_EQ(TextOf(doc), u"le rat, un rat ") << key;
  }
}

TEST_F(BoardTest, ACheckBoxKeepsTheKeysButNotTheMouse) {
  TDoc& doc = Open("un", pnStyles);
  auto* box = Find<TCheckBox>(*FindPage(pnStyles));
  const bool checked = box->GetChecked();
  box->SetFocus();
  // Two presses bring back the first state only if the box still has the focus for the second.
  for (int i = 0; i < 2; i++) User.Key(VK_SPACE);
  Settle();
  EXPECT_EQ(box->GetChecked(), checked);
  // After a click the focus goes back to the text, so the x is typed there.
  for (int i = 0; i < 2; i++) User.Click(box->GetHandle());
  User.Type(u"x");
  Settle();
  EXPECT_EQ(TextOf(doc), u"xun ");
}

TEST_F(FindPageTest, ReplacesByKeyWhatWasTypedInItsFields) {
  TDoc& doc = Open("le rat, un rat, un rat", pnFind);
  doc.Select(MakeParFragment(0, 3, 6));
  User.Key('F', KeyModifiers::Ctrl);
  User.Type(u"un");
  User.Key(VK_TAB);
  User.Type(u"ce");
  User.Key('F', KeyModifiers::Ctrl);         // only goes back to the first field
  // Has to be queued before the key that replaces, since the message waits for an answer.
  User.Later([&] { User.Key(VK_ESCAPE); });  // it tells how many there were
  User.Key('Y', KeyModifiers::Ctrl | KeyModifiers::Alt);
  Settle();
  EXPECT_EQ(TextOf(doc), u"le rat, ce rat, ce rat ");
}

TEST_F(FindPageTest, CtrlAndTabGoThroughThePages) {
  TDoc& doc = Open("un", pnFind);
  // "un" goes to the clipboard, so that a paste reaching the document by mistake would show. The
  // caret goes behind the word, where Backspace would delete a letter.
  doc.SelectStory();
  ExecuteCommand(cmCopy);
  doc.SetCaretAt(0, 2, INT32_MAX, cfClearSelection);
  User.Key('F', KeyModifiers::Ctrl);
  // Goes once round: the remainder leads from the last pane to the first, and the last step
  // arrives at the search page again.
  for (int i = 1; i <= PaneCount; i++) {
    User.Key(VK_TAB, KeyModifiers::Ctrl);
    Settle();
    const auto pane = TPane((pnFind + i) % PaneCount);
    ASSERT_TRUE(ShownPage(pane)) << testing::PrintToString(pane);
    EXPECT_TRUE(FindPage(pane)->ContainsControl(App->LastFocusedControl)) << testing::PrintToString(pane);
    // A control on the page must have the focus, not the page itself, which can't do anything with
    // keys.
    EXPECT_NE(FindPage(pane), App->LastFocusedControl) << testing::PrintToString(pane);
    // Both keys belong to the page, whatever has the focus there. Were they passed on, the text
    // would lose its "n" or get a second "un".
    User.Key(VK_BACK);
    User.Key(VK_INSERT, KeyModifiers::Shift);
    Wait();
    ASSERT_EQ(TextOf(doc), u"un ") << testing::PrintToString(pane);
  }
  // Backwards from the search page, at which the loop ended.
  User.Key(VK_TAB, KeyModifiers::Ctrl | KeyModifiers::Shift);
  Settle();
  EXPECT_TRUE(ShownPage(TPane(pnFind - 1)));
}

TEST_F(FindPageTest, WhatHasTheFocusAndWhatIsFoundAreInSight) {
  // The word stands behind 72 characters. In a narrow window at double zoom it comes into sight
  // only by scrolling.
  TDoc& doc = Open(Repeated("un ", 24) + "chat", pnFind);
  // The form is shared with the tests that follow, so its size is put back at the end.
  const SIZE before{Form.GetWidth(), Form.GetHeight()};
  Form.SetSize(ControlBoardMinWidth() * 2, 370);
  doc.SetZoom(200);
  Settle();
  User.Key('F', KeyModifiers::Ctrl);
  User.Type(u"chat");
  User.Key(VK_RETURN);
  Settle();
  const int32_t scrolled = doc.ScrollX;
  TControlBoard& board = *GetControlBoard();
  for (int i = 0; i < 4; i++) {
    TWinControl& focused = *App->LastFocusedControl;
    const int top = board.ScreenToClient(focused.GetClientOrigin()).y;
    // The page itself may be higher than the board and is left out. The controls on it have to lie
    // wholly within the board's height.
    if (&focused != FindPage(pnFind)) {
      EXPECT_GE(top, 0) << i;
      EXPECT_LE(top + focused.GetHeight(), board.GetHeight()) << i;
    }
    User.Key(VK_TAB);
  }
  User.Key(VK_ESCAPE);
  User.Key(VK_RIGHT);  // to the end of the word
  // Going to the end of the word didn't scroll, so the whole of it was already in sight.
  EXPECT_EQ(doc.ScrollX, scrolled);
  Form.SetSize(before.cx, before.cy);
}

TEST_F(FindPageTest, ItComesBackWhenTheDialogIsClosed) {
  Open("un", pnFind);
  ExecuteCommand(cmStandardSearch);
  Settle();
  // While the dialog is open, the fields of the page are disabled, so that the search isn't edited
  // in two places.
  ASSERT_FALSE(Find<TComboBox>(*FindPage(pnFind))->GetEnabled());
  User.Key(VK_ESCAPE);
  Settle();
  EXPECT_TRUE(Find<TComboBox>(*FindPage(pnFind))->GetEnabled());
}

TEST_F(FindPageTest, TheFieldLeavesTheKeysOfDocumentsToTheProgram) {
  TDoc& first = Open("un", pnFind);
  Open("deux", pnFind);
  User.Key('F', KeyModifiers::Ctrl);
  // The key chooses the first document, although the focus is in a field of the board.
  User.Key('1', KeyModifiers::Alt);
  Settle();
  EXPECT_EQ(ActiveDocument(), &first);
  User.Key('F', KeyModifiers::Ctrl);
  // The field keeps this key to itself, while Ctrl and W below is passed on and closes the
  // document.
  User.Key('E', KeyModifiers::Ctrl);  // the text isn't centred
  ASSERT_FALSE(first.Modified);
  User.Key('W', KeyModifiers::Ctrl);
  Settle();
  ASSERT_EQ(Documents.Docs.Count(), 1);
  EXPECT_EQ(TextOf(*ActiveDocument()), u"deux ");
}

TEST_F(FindPageTest, TheNextSearchTakesThePlaceOfTheLastOne) {
  TDoc& doc = Open("un chat, du pain", pnFind);
  User.Key('F', KeyModifiers::Ctrl);
  for (const auto& [text, place] : {std::pair(u"chat", 3), {u"pain", 12}}) {
    // Return leaves the focus in the field with its text ready to be replaced. Otherwise the
    // second round would search for "chatpain".
    User.Type(text);
    User.Key(VK_RETURN);
    Settle();
    EXPECT_EQ(doc.Selection[0], MakeParFragment(0, place, place + 4));
  }
}

TEST_F(FindPageTest, TooManyMatchesAndBadPatternsAreTold) {
  // 128 paragraphs of 256 letters make 32768 matches, one more than the list takes, so a single
  // row stands in their place.
  TDoc& doc = Open(Repeated(Repeated("a", 256) + "\\par ", 128), pnFind);
  EXPECT_EQ(Search(u"a").GetCount(), 1);
  doc.Select(0, 0, 0, 1);
  // Overwrites one of the letters. The 32767 matches left are all listed.
  doc.Do.TypeText(u"b");
  EXPECT_EQ(Search(u"a").GetCount(), 32767);
  FindReplaceOptions.FindTextFlags = ffWildcards;
  // The bracket isn't closed, so the pattern is invalid. The list is empty, but must give another
  // reason than that nothing was found.
  EXPECT_EQ(Search(u"[a").GetCount(), 0);
  EXPECT_NE(ListOf(pnFind).EmptyText, "Aucun résultat.");
  EXPECT_NE(ListOf(pnFind).EmptyText, "");
}

// The clock of the background work runs while it works, so that its slices end.
TEST_F(FindPageTest, ALongSearchGivesWayAndFindsWhatLiesAcrossItsSteps) {
  TDoc& doc = Open(Repeated("le chat dort sur le mur\\par ", 1500), pnFind);
  // Each look at the clock moves it on by 5 ms, so the time allowed for a slice runs out during
  // the search.
  Form.Background.Clock = [] { return Time += 5; };
  // ^p is the end of a paragraph, so each match reaches into the next one and may lie across two
  // steps.
  TFindReplaceForm::Get().SetText(fsFind, u"chat dort sur le mur^ple");
  Form.UpdateUI();
  Time += 400;
  App->OnIdle();
  // Confirms that one turn wasn't enough, without which the deletion below wouldn't meet a running
  // search.
  EXPECT_TRUE(BoardPagesWantSteps());
  // Takes away paragraphs 0 to 499. Of the 1500 there remain 1000, with 999 passages from one to
  // the next.
  doc.Do.DeleteText({{0, 0}, {500, 0}});  // under its feet
  for (int i = 0; i < 10; i++) Settle();
  EXPECT_EQ(ListOf(pnFind).GetCount(), 999);
}

TEST_F(BoardTest, EscapeStopsAReplacementThatStillSearches) {
  TDoc& doc = Open(Repeated("le chat dort sur le mur\\par ", 1500), pnBookmarks);
  TFindReplaceForm::Get().SetText(fsFind, u"chat");
  // Nothing handles messages before the action starts, so both keys are still waiting then. The
  // search has to notice Escape in the queue, and the letter typed before it must not be lost.
  User.Type(u"a");
  User.Key(VK_ESCAPE);
  TFindReplaceForm::Get().RunAction(faReplaceAll);
  Settle();
  // The letter has arrived, and the first "chat" is still there.
  EXPECT_TRUE(TextOf(doc).starts_with(u"ale chat dort"));
}

TEST_F(BoardTest, TheStatusBarCountsTheSelectedWord) {
  TDoc& doc = Open("un chat, ce chat, le chat", pnBookmarks);
  doc.Select(0, 3, 0, 7);
  doc.StartOccurrenceCount();
  Settle();
  TContextPanel& panel = *Find<TContextPanel>(Form);
  EXPECT_TRUE(panel.GetVisible() && Says(panel, u"3 occurrences"));
  // The link in the panel selects all the occurrences it has counted.
  Follow(panel, 1);
  EXPECT_EQ(doc.Selection.Count(), 3);

  const std::string words = Repeated("mots ", 204) + "chats";  // 1025 characters
  TDoc& twice = Open(words + "\\par " + words, pnBookmarks);
  // The selection occurs twice, once in each paragraph, but is too long to be counted. The panel
  // left over from the first document has to disappear.
  twice.Select(0, 0, 0, static_cast<int>(words.size()));
  twice.StartOccurrenceCount();
  Settle();
  EXPECT_FALSE(panel.GetVisible());
}

}  // namespace
