// What opens over other things: menus and what closes them, dialogs over dialogs, boxes.
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "foundation/core/Errors.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "tests/framework/Program.h"
#include "ui/framework/Screen.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/DialogForms.h"
#include "ui/framework/forms/PopupForms.h"
#include "ui/framework/menus/MenuResources.h"
#include "ui/framework/viewers/RichViewer.h"

namespace {

using TLog = std::vector<std::string>;

// The form is the main form and is already shown when a test begins, so whatever the test opens
// has a window beneath it.
class PopupsTest : public FrameworkTest {
 protected:
  PopupsTest() {
    App->MainForm = &form;
    form.Show();
  }
  // Answers the controls of one type in the tab order of the form that is active at the moment. It
  // belongs in a queued step, while the box in question is open. The tests pick buttons by their
  // place in this order, and at() throws if there are too few.
  template <typename T>
  static std::vector<T*> InActiveForm() {
    std::vector<T*> found;
    for (TWinControl* control : App->ActiveForm->TabOrderList) {
      if (auto* wanted = dynamic_cast<T*>(control)) found.push_back(wanted);
    }
    return found;
  }
  // Menus are told from other windows of the thread by being visible and having WS_EX_NOACTIVATE.
  // After the sort, entry 0 is the leftmost menu, and a sub-menu that opens to its right comes
  // next.
  static std::vector<RECT> OpenMenus() {  // from left to right
    std::vector<RECT> menus;
    EnumThreadWindows([&](HWND window) {
      if (IsWindowVisible(window) && GetWindowLongPtr(window, GWL_EXSTYLE) & WS_EX_NOACTIVATE)
        GetWindowRect(window, &menus.emplace_back());
      // Goes on to the next window; false would end the search at the first.
      return true;
    });
    std::ranges::sort(menus, {}, &RECT::left);
    return menus;
  }

  TForm form;
  TLog log;
};

TEST_F(PopupsTest, AClickOutsideClosesAMenuAndCountsButOpensNoSecondOne) {
  TPopupMenu menu;
  BuildMenu(*menu.GetItems(), "Un\nDeux");
  auto *opener = new TProbe(&form, "opener", log), *other = new TProbe(&form, "other", log);
  // Out of the way of the opener and of the menu, which opens at the left.
  other->MoveTo(250, 0);
  opener->OnMouseDown = [&](TControl*, TMouseButton, TShiftState, int, int) {
    log.push_back("menu");
    menu.Popup(0, 100);
  };
  opener->OnClick = nullptr;
  // The first click opens the menu, the second only closes it, the third opens it again, and the
  // last closes it and still counts for the other control. Each step needs its own copy of the
  // pointer, as the loop is over when the steps run.
  for (TProbe* clicked : {opener, opener, opener, other})
    User.Later([this, clicked] { User.Click(clicked->GetHandle()); });
  Run();
  EXPECT_EQ(log, (TLog{"menu", "menu", "click other"}));
  EXPECT_TRUE(OpenMenus().empty());
}

TEST_F(PopupsTest, TheMouseMayCrossOtherEntriesOnItsWayToASubmenu) {
  TPopupMenu menu;
  BuildMenu(*menu.GetItems(), "Une entrée longue\n  a\n  b\n  c\n  d\nDeux\nTrois");
  // The menu opens at (10, 10), so this point lies in its first entry and opens the sub-menu.
  User.Later([&] { User.Click(nullptr, {30, 25}); });
  // On the way right to the sub-menu the pointer is already over a lower entry; both menus have to
  // stay open.
  User.Later([&] { User.MoveTo({OpenMenus()[0].right - 20, 55}); });
  User.Later([&] { EXPECT_EQ(OpenMenus().size(), 2u); });
  // Back to the left, away from the sub-menu, the entry under the pointer counts again and the
  // sub-menu closes.
  User.Later([&] { User.MoveTo({30, 58}); });
  User.Later([&] { EXPECT_EQ(OpenMenus().size(), 1u); });
  User.Later([&] { User.Key(VK_ESCAPE); });
  menu.Popup(10, 10);
}

TEST_F(PopupsTest, TheFocusGoesBetweenABarOfTheFrameAndTheDocument) {
  form.SetFormStyle(fsMDIForm);
  auto* box = CreateControl<TComboBox>(&form);
  box->SetAlign(alTop);
  TForm document;
  document.SetFormStyle(fsMDIChild);
  // The second round checks that the focus can also return to the bar after the document had it.
  for (int round = 0; round < 2; ++round) {
    box->SetFocus();
    EXPECT_TRUE(box->Focused());
    document.SetFocus();
    EXPECT_TRUE(document.Focused());
  }
  // Leaves the program and comes back: the focus belongs to the document, which had it last, and
  // not to the combo box.
  User.Activate(nullptr);
  User.Activate(form.GetHandle());
  Run();
  EXPECT_TRUE(document.Focused());
}

TEST_F(PopupsTest, APopupFormGoesWhenTheUserGoesElsewhere) {
  auto* popup = new TPopupStayOnTopForm(&form);
  // The form deletes itself, so afterwards the test asks the watch and doesn't touch the popup
  // pointer.
  const TControlWatch watch(popup);
  popup->SetBounds(200, 200, 50, 50);
  popup->Show();
  Run();
  // Being shown and handling its first messages must not count as the user going elsewhere.
  EXPECT_FALSE(watch.Gone());
  User.Click(form.GetHandle(), {5, 5});
  Run();
  EXPECT_TRUE(watch.Gone());
}

TEST_F(PopupsTest, ADialogActsOnlyOnRightFieldsAndItsWarningBelongsToIt) {
  struct TNumberForm : TStdDlgForm {
    TNumberForm() { Arrange(InRow({Number, Other})); }
    void DlgButtonClick(TComponent*, int) override { Applied.push_back(Number->GetValue()); }
    TValEdit* Number = new TValEdit(this);
    TEdit* Other = new TEdit(this);
    std::vector<int> Applied;
  } dialog;
  User.Later([&] { User.Type(u"7"), User.Key(VK_RETURN); });
  User.Later([&] {
    // The warning about the 7 must be owned by the dialog and not by the main form, or it could
    // end up behind the dialog.
    EXPECT_EQ(GetWindow(GetActiveWindow(), GW_OWNER), dialog.GetHandle());
    User.Key(VK_RETURN);
  });
  User.Later([&] { User.Type(u"1"); });
  User.Later([&] {
    // Disabling the field that has the focus must hand the focus on, or the Return below would
    // reach nobody.
    dialog.Number->SetEnabled(false);
    EXPECT_TRUE(dialog.Other->Focused()) << "the keyboard goes on";
    User.Key(VK_RETURN);
  });
  EXPECT_EQ(dialog.ShowModal(), mrOk);
  // A single entry shows that DlgButtonClick was not called for the refused 7. The disabled field
  // no longer holds the dialog back, and it answers 100.
  EXPECT_EQ(dialog.Applied, std::vector{100});
}

TEST_F(PopupsTest, EveryKindOfBoxAndEveryButton) {
  // In the order of the buttons, so that button i must answer results[i]. The ten rounds go
  // through the five kinds of box twice.
  const TModalResult results[] = {mrYes,   mrNo,     mrOk,  mrCancel,  mrAbort,
                                  mrRetry, mrIgnore, mrAll, mrNoToAll, mrYesToAll};
  const char* captions[] = {"Avertissement", "Erreur", "Information", "Confirmation", ""};
  for (size_t i = 0; i < std::size(results); ++i) {
    User.Later([&] {
      EXPECT_EQ(App->ActiveForm->GetCaption(), captions[i % 5]);
      InActiveForm<TButton>().at(10)->Click();  // "Aide" answers nothing
    });
    User.Later([&] { User.Click(InActiveForm<TButton>().at(i)->GetHandle()); });
    // Sets the flag of Help and all lower ones: for a flag of 8 this would give 15. Help is
    // therefore the eleventh button, at index 10 above.
    EXPECT_EQ(ShowMessageBox("?", TMessageKind(i % 5), TMessageButtons(2 * bbHelp - 1)), results[i]);
  }
}

TEST_F(PopupsTest, ABoxStaysOnTheScreenWhateverItsText) {
  User.Later([&] {
    const RECT screen = GetWorkArea();
    EXPECT_LE(App->ActiveForm->GetWidth(), screen.right - screen.left);
    EXPECT_LE(App->ActiveForm->GetHeight(), screen.bottom - screen.top);
    User.Key(VK_RETURN);
  });
  // Without a blank the text has no place to break between words, and it is also far too long for
  // one screen.
  ShowError(std::string(20000, 'm'));
}

TEST_F(PopupsTest, TheExplanationNamesTheAnswersAndOtherBoxesAreNotOptional) {
  // The answers are global. Clearing the entry makes the box appear here, and clearing it again at
  // the end keeps the answer from later tests.
  LastChoices.OptMsgAnswers[5] = 0;
  User.Later([&] { User.Key('P'); });
  User.Later([&] {
    TRichViewer& explanation = *InActiveForm<TRichViewer>().at(0);
    EXPECT_NE(explanation.GetCaption().find("(^bNon^d ou ^bIgnorer^d)"), std::string::npos);
    EXPECT_LT(explanation.GetBoundsRect().bottom, App->ActiveForm->GetClientHeight());
    // Opens a second box over the optional one; the next step sees it as the active form and must
    // find no check box in it.
    ShowInfo("Entre-temps");
  });
  User.Later([&] {
    EXPECT_TRUE(InActiveForm<TCheckBox>().empty());
    User.Key(VK_RETURN);
  });
  User.Later([&] { User.Key('G'); });
  EXPECT_EQ(ShowOptionalMessage("?", bkWarning, TOptionalMessage{5}), mrIgnore);
  // No steps are left to answer a box, so this call has to return the remembered answer without
  // showing one.
  EXPECT_EQ(ShowOptionalMessage("?", bkWarning, TOptionalMessage{5}), mrIgnore);
  LastChoices.OptMsgAnswers[5] = 0;
}

TEST_F(PopupsTest, AFailureWhileAligningLeavesNothingLocked) {
  struct TFailing : TGraphicControl {
    using TGraphicControl::TGraphicControl;
    void SetBounds(int left, int top, int width, int height) override {
      // Clears the flag as it throws, so only one attempt to set the bounds fails.
      if (std::exchange(Fails, false)) throw EAbort();
      TGraphicControl::SetBounds(left, top, width, height);
    }
    bool Fails = false;
  };
  auto* control = CreateControl<TFailing>(&form);
  control->SetAlign(alClient);
  control->Fails = true;
  // The exception is thrown in here, and the test doesn't catch it. If the failed attempt left
  // aligning locked, the next change of size would not reach the control.
  form.SetClientSize(300, 300);
  form.SetClientSize(200, 100);
  EXPECT_EQ(control->GetBoundsRect(), (RECT{0, 0, 200, 100}));
}

TEST_F(PopupsTest, AFileDialogTellsWhatHappensInIt) {
  namespace fs = std::filesystem;
  // The process number keeps two runs at the same time out of each other's folders.
  const fs::path top = fs::temp_directory_path() / ("veltrano-hooks-" + std::to_string(getpid()));
  // Two names of 200 characters make a path well beyond the 260 of the classic Windows limit.
  const fs::path folder = top / std::string(200, 'a') / std::string(200, 'b');
  fs::create_directories(folder);
  std::ofstream(folder / "un.txt") << "1";
  struct TPreviewing : TSaveDialog {
    // Keeps a pointer to the viewer, so that a step can look at it while the dialog is open.
    TExtras CreateExtras(TComponent* owner) override { return {Preview = new TRichViewer(owner)}; }
    TRichViewer* Preview = nullptr;
  } dialog;
  dialog.Filter = "RTF|*.rtf|Texte|*.txt";
  dialog.InitialDir = top.u16string();
  dialog.FolderSlot = NoFolderSlot;
  dialog.OnFolderChange = [&] { log.push_back(fs::path(dialog.GetFolder()).string()); };
  dialog.OnTypeChange = [&] { log.push_back(std::to_string(dialog.FilterIndex)); };
  dialog.OnSelectionChange = [&] { log.push_back(fs::path(dialog.GetFileName()).string()); };
  User.Later([&] { dialog.SetFolder(folder.u16string()); });
  // Tab goes from the file name to the list of types, and Down chooses the second, which logs "2".
  User.Later([&] { User.Key(VK_TAB), User.Key(VK_DOWN); });
  User.Later([&] {
    EXPECT_GT(dialog.Preview->GetHeight(), 100);
    // Two steps back lead past the name to the list of files, where Down selects un.txt.
    for (const int key : {VK_TAB, VK_TAB}) User.Key(key, KeyModifiers::Shift);
    User.Key(VK_DOWN);
  });
  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(dialog.Execute());
  EXPECT_EQ(log, (TLog{top, folder, "2", folder / "un.txt"}));
  // The type was 2 while the dialog was open; Escape brings back the value from before.
  EXPECT_EQ(dialog.FilterIndex, 1);

  dialog.InitialDir = folder.u16string();
  dialog.FolderSlot = NoFolderSlot;
  User.Later([&] { User.Type(u"M. Dupont"), User.Key(VK_RETURN); });
  EXPECT_TRUE(dialog.Execute());
  // The dot after the M doesn't start an extension, so the one of the first filter is added.
  EXPECT_EQ(fs::path(dialog.FileName), folder / "M. Dupont.rtf");
  fs::remove_all(top);
}

}  // namespace
