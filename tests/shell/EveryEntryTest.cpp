// Every entry of the menu bar and of the toolbars, in the program as it runs: its main window, its own dialogs.
#include <map>
#include <set>

#include "commands/CommandTable.h"
#include "commands/menus/CommandMenus.h"
#include "commands/menus/MenuLists.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/Options.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// Each command of the menus and toolbars is tried with the caret or selection in five kinds of
// places. ListEntries gathers the ids, and Prepare brings back the same letter before each one. A
// disabled command must give a reason that MayBeTrue can't refute from the document; an enabled
// one goes through Choose, which answers its dialogs, and must leave the main window usable. Two
// further tests look at the access keys of the menu bar.
constexpr const char* Letter =
    R"({\rtf1 Le vent {\b se l\'e8ve} ce soir.\par Demain{\super\chftn}{\footnote\chftn  Une note.}, non.\par)"
    R"(\trowd\cellx2000\cellx5000\pard\intbl un\cell deux\cell\row\trowd\cellx2000\cellx5000\pard\intbl trois\cell )"
    R"(quatre\cell\row\pard Une image : \par})";
// Paragraphs count from 0: two of text, then two rows of two cells and a row end each, 2 to 4 and
// 5 to 7, so the line for the picture is 8. Whoever changes the letter must count again.
constexpr int FirstCell = 2, LastPar = 8;

struct TPlace {
  const char* Name;
  int Answer;  // the key that dialogs get first
  void (*GoThere)(TDoc& doc);
};
// GoogleTest finds this by its name and argument types and prints the place's name in its messages
// in place of raw bytes.
void PrintTo(const TPlace& place, std::ostream* out) { *out << place.Name; }

// With a bare caret the dialogs are cancelled at once; in the other places they are confirmed
// first. "Picture" selects character 0 of the last paragraph, which is where Prepare inserts the
// picture.
const TPlace Places[] = {
    {"Caret", VK_ESCAPE, [](TDoc& doc) { doc.SetCaretAt(0, 5); }},
    {"Text", VK_RETURN, [](TDoc& doc) { doc.Select(0, 3, 1, 4); }},
    {"Table", VK_RETURN, [](TDoc& doc) { doc.SetCaretAt(FirstCell, 1); }},
    {"Picture", VK_RETURN, [](TDoc& doc) { doc.Select(MakeCharFragment(LastPar, 0)); }},
    {"Note", VK_RETURN, [](TDoc& doc) { doc.SetCaretAt(doc.GetStoryStart(stFootnotes), 4); }},
};

// These leave the program: they end it, or start the desktop's file manager, mail program or browser.
// And 645 stays open, and lets no other command run; Escape alone never ends 620.
bool Leaves(int id) {
  // The mail commands are tested as a range of numbers, so any id placed between these two is left
  // out as well.
  return id == cmShowBackups || id == cmPersonalize || id == cmCustomizeToolbars ||
         (id >= cmEmail && id <= cmZipAndEmailAll) || id == cmQuit || id == cmWebSite || id == cmNews;
}

// False when the document shows that the reason is wrong.
bool MayBeTrue(std::string_view reason, TDoc& doc) {
  const TFieldContext& context = doc.GetSelectionContext();
  // Each reason stands beside the condition under which it holds. No document is always false,
  // because Prepare has just opened or kept one.
  const std::pair<TDisabledReason, bool> facts[] = {
      {drNoDocument, false},
      {drNotModified, !doc.NeedsSave()},
      {drNotPageLayout, doc.IsDraft()},
      {drNothingToUndo, !doc.CanUndo()},
      {drNothingToRedo, !doc.CanRedo()},
      {drNoSelection, !doc.HasSelection()},
      {drOnlyRowEnds, IsAtRowEndOnly(doc)},
      {drMultiSelection, doc.Selection.Count() > 1},
      {drFormatPainter, GetMouseTool() == mtFormatPainter},
      {drEditingHeader, doc.EditedField != nullptr},
      {drNoHeader, !doc.EditedField},
      {drPrintPreview, doc.PrintPreview},
      {drNoFootnote, context.Footnotes.IsEmpty()},
      {drNoEndnote, context.Endnotes.IsEmpty()},
      {drNoNote, context.Footnotes.IsEmpty() && context.Endnotes.IsEmpty()},
      {drInNotes, doc.IsNotePar(doc.Caret.Par)},
      {drNoTable, !doc.IsInTable(doc.Caret.Par)},
      {drTables, doc.IsInTable(doc.Caret.Par)},
      {drNoPicture, !CollectSelectedObjects(doc, nullptr, nullptr, 1)},
      {drObjects, !doc.SelectedShapes.IsEmpty()},
  };
  // A reason is refused only if it is in the list and its condition doesn't hold; one that isn't
  // listed passes.
  return std::ranges::none_of(facts, [&](auto fact) { return reason == fact.first && !fact.second; });
}

void CollectEntries(const TMenuItem& holder, std::set<int>& ids) {
  for (const TMenuItem* item : holder.GetItems()) {
    CollectEntries(*item, ids);
    // Only entries without a submenu that have a handler and a positive number count. Marks are
    // left out because lists take their place, and submenus were already searched by the call
    // above.
    if (item->OnClick && !item->GetCount() && item->Tag > 0 && !IsListMark(item->Tag)) ids.insert(int(item->Tag));
  }
}

class EveryEntryTest : public ShellTest, public testing::WithParamInterface<TPlace> {
 protected:
  std::set<int> ListEntries() {
    std::set<int> ids;
    CollectEntries(*Form.GetMenu()->GetItems(), ids);
    for (int bar = 0; bar < CategoryCount; bar++) {
      for (const int id : GetToolbarManager().BandedLayout.GetCommandList(bar)) {
        // Numbers from cmBarSeparator upwards, and those not above 0, aren't taken as commands. A
        // button that is also in the menu is there already, and the set keeps it once.
        if (id > 0 && id < cmBarSeparator) ids.insert(id);
      }
    }
    return ids;
  }

  // The letter alone, as it was written, with the caret at the place.
  TDoc& Prepare() {
    TDoc* doc = ActiveDocument();
    // Opening the letter for every command would be slow, so it is kept if nothing has touched it.
    // The count is tested first, so doc isn't used when no document is open.
    const bool untouched = Documents.Docs.Count() == 1 && doc->FileName == file_ &&
                           doc->GetLastOperationId() == step_ && !doc->EditedField && !doc->PrintPreview &&
                           !doc->IsDraft();
    if (!untouched) {
      Documents.CloseAll();
      GlobalOptions.ViewMode = vmPageLayout;
      // The file is written again too, since a command may have saved over it.
      EXPECT_TRUE(Documents.OpenFile(file_ = WriteFile("lettre.rtf", Letter)));
      doc = ActiveDocument();
      doc->SetCaretAt(LastPar, 0);
      ExecuteParamCommand(cmInsertPicture, {Fixture("pictures/bmp24.bmp")});
      // Taken after the picture is in, so that inserting it doesn't count as a change. Any later
      // operation gives another number and makes the next call open the letter afresh.
      step_ = doc->GetLastOperationId();
    }
    // The check above covers neither the mouse tool nor the selection, so both are reset even when
    // the letter is kept.
    SetMouseTool(mtNone);
    doc->ClearSelection();
    GetParam().GoThere(*doc);
    App->ProcessMessages();
    return *doc;
  }

  // Whatever opens gets the answer, and then Escape until the command is done.
  void Choose(int id, int answer) {
    constexpr int patience = 10;
    TestDriver user;
    // The keys are queued before the command starts, because it may not return while a dialog is
    // open. The first is the answer and the nine others are Escape; if the command is still
    // waiting after them, the next action throws. The actions refer to the local driver, so they
    // mustn't outlive this call.
    for (int i = 0; i < patience; i++) user.Later([&, i] { user.Key(i ? VK_ESCAPE : answer); });
    user.Later([] { throw std::logic_error("something stays open"); });
    // An entry of the menu is clicked, so its own handler is tested too; a command found only on
    // toolbars is run by its number.
    TMenuItem* item = FindMenuItemByCommand(*Form.GetMenu(), id);
    if (item)
      item->Click();
    else
      ExecuteCommand(id);
  }

 private:
  std::u16string file_;
  int32_t step_ = 0;
};
INSTANTIATE_TEST_SUITE_P(At, EveryEntryTest, testing::ValuesIn(Places));

}  // namespace

TEST_P(EveryEntryTest, RunsOrIsDisabledForATrueReason) {
  // Errors that the application catches in its message loop never reach ASSERT_NO_THROW, so they
  // are made to fail the test here.
  App->OnException = [](TComponent*, const std::exception& error) { ADD_FAILURE() << error.what(); };
  for (const int id : ListEntries()) {
    SCOPED_TRACE(std::to_string(id) + " " + GetCommandHint(id));
    TDoc& doc = Prepare();
    if (!IsCommandEnabled(id)) {
      const std::string reason = GetDisabledReasonText();
      EXPECT_TRUE(MayBeTrue(reason, doc)) << reason;
      continue;
    }
    if (Leaves(id)) continue;
    UpdateMenu(*Form.GetMenu(), mpMenuBar);
    const TViewOptions view = ViewOptions;
    // Printing is cancelled everywhere, since Return would send the letter to a printer.
    ASSERT_NO_THROW(Choose(id, id == cmPrint ? VK_ESCAPE : GetParam().Answer));
    Wait();
    // A modal dialog disables its owner; if the window stayed disabled, the commands that follow
    // would prove nothing.
    ASSERT_TRUE(IsWindowEnabled(Form.GetHandle()));
    // Full screen and the view options outlast the document, so Prepare wouldn't reset them. The
    // command leaves full screen first, and the saved options then overwrite whatever it changed.
    if (GetCheckState(cmFullScreen) == csOn) ExecuteCommand(cmFullScreen);
    ViewOptions = view;
  }
}

// Some captions are made when the menu opens.
TEST_F(ShellTest, EachAccessKeyOfTheMenuBarOpensOneEntry) {
  Documents.NewDocument();
  ExecuteCommand(cmClearRecentDocs);  // names of files have no such key
  const std::function<void(TMenuItem&)> check = [&](TMenuItem& menu) {
    // One map for each menu, so a letter may come back in a submenu. The captions are in lower
    // case, so "&F" and "&f" clash.
    std::map<char16_t, std::string> seen;
    for (TMenuItem* item : menu.GetItems()) {
      if (!item->GetVisible() || item->IsSeparator()) continue;
      const std::u16string caption = LowerCaseW(Utf8ToWide(item->GetCaption()));
      const size_t mark = caption.find(u'&');
      EXPECT_NE(mark, caption.npos) << item->GetCaption();
      // A doubled "&&" stands for the character itself and names no key.
      if (mark != caption.npos && caption[mark + 1] != u'&') {
        // If the letter is taken, emplace changes nothing and returns the earlier entry, which the
        // message then names beside the new one.
        const auto [other, first] = seen.emplace(caption[mark + 1], item->GetCaption());
        EXPECT_TRUE(first) << other->second << " and " << item->GetCaption();
      }
      check(*item);
    }
  };
  for (TMenuItem* top : Form.GetMenu()->GetItems()->GetItems()) {
    top->Click();
    check(*top);
  }
}

TEST_F(ShellTest, AltAndF10InADocumentUnderlineTheLettersOfTheMenuBar) {
  Documents.NewDocument();
  for (const int key : {VK_MENU, VK_F10}) {
    // The letters are hidden first, so that the check below can tell that the key itself brought
    // them out.
    Form.Perform(WM_UPDATEUISTATE, MAKEWPARAM(UIS_SET, UISF_HIDEACCEL));
    Wait();
    User.KeyDown(key);
    Wait();
    // Asked while the key is still down: the letters must show before it is released.
    EXPECT_FALSE(Form.Perform(WM_QUERYUISTATE) & UISF_HIDEACCEL);
    // Queued before the key goes up, because the menu bar then takes over the messages until
    // something ends it.
    User.Later([&] { User.Key(VK_ESCAPE); });  // out of the menu bar, to which the key alone leads
    User.KeyUp(key);
    RunMessages();
  }
}
