// Opens every dialog that a command leads to, each of its pages, and the dialogs behind its buttons. What they must
// look like is in tests/helpers/InspectDialogs.cpp.
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Text.h"
#include "tests/shell/MenuDialogs.h"
#include "ui/EditCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/files/ExportDialogs.h"
#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/Tabs.h"

namespace {

// Commands are run one after another, and whatever dialog appears is explored until it closes.
// OpenDialogsOf gathers the commands and puts the document in place, and Visit opens one dialog
// and has Step queued beforehand. Each Step queues the next, then does a single thing: it goes
// further into the front dialog or leaves it. What has been visited is kept in seen_ for the whole
// test, so a dialog reached by two ways isn't explored twice.
class EveryDialogTest : public MenuDialogs {
 protected:
  void OpenDialogsOf(std::initializer_list<const char*> menus, std::initializer_list<int> more,
                     void (*goThere)(TDoc& doc)) {
    // A set, so a command that stands in several menus runs once.
    std::set<int> ids = CommandsOf(menus);
    ids.insert(more);
    TDoc& doc = OpenLetter();
    for (const int id : ids) {
      SCOPED_TRACE(std::to_string(id) + " " + GetCommandHint(id));
      // All commands share one document, so the selection is made anew before each of them, and
      // only then is it asked whether the command is enabled.
      doc.ClearSelection();
      goThere(doc);
      Wait();
      if (Leaves(id) || !IsCommandEnabled(id)) continue;
      Visit([id] { ExecuteCommand(id); });
    }
    // Without this the test would pass even if no command had opened a dialog.
    EXPECT_FALSE(seen_.empty());
  }

  void Visit(const std::function<void()>& open) {
    steps_ = 0;
    // It has to be queued first, because a modal dialog keeps open() from returning until Step has
    // closed it.
    User.Later([this] { Step(); });
    open();
    Wait();
    ASSERT_FALSE(FrontDialog()) << FrontDialog()->GetCaption() << " stays open";
  }

 private:
  static bool LeavesProgram(const std::string& button) {
    return std::ranges::any_of(std::array{"Aperçu...", "Visionner", "Voir les sauvegardes"},
                               [&](const char* start) { return RemoveCharA(button, '&').starts_with(start); });
  }

  void Step() {
    TForm* dialog = FrontDialog();
    // Nothing is queued here, which ends the chain once the last dialog is gone.
    if (!dialog) return;
    if (++steps_ > 300) throw std::logic_error(dialog->GetCaption() + " can't be left");
    // The next step is queued before this one acts, since a click may open another modal dialog
    // that needs a step waiting for it.
    User.Later([this] { Step(); });
    if (PopupList->InMenuLoop) return User.Key(VK_ESCAPE);
    if (!GoFurther(*dialog)) Leave(*dialog);
  }

  // Returns true once it has done something that may bring new controls, and false when the dialog
  // can be left. Controls are known by the dialog's caption and their own, so two with the same
  // captions count as one.
  bool GoFurther(TForm& dialog) {
    const auto isNew = [&](TWinControl* control) {
      return seen_.insert(dialog.GetCaption() + control->GetCaption()).second;
    };
    // The answer isn't needed; the entry shows that a dialog was seen, even one without such
    // buttons.
    isNew(&dialog);
    TList<TWinControl*> controls;
    dialog.GetTabOrderList(controls);
    for (TWinControl* control : controls) {
      // Some buttons wait for the check box before them.
      if (auto* box = dynamic_cast<TCheckBox*>(control); box && box->CanTakeFocus() && isNew(box))
        box->SetChecked(true);
      // The focus is asked for after the boxes earlier in the tab order were checked, so a button
      // that one of them enabled counts in the same pass.
      if (!dynamic_cast<TButton*>(control) || !control->CanTakeFocus() || LeavesProgram(control->GetCaption()))
        continue;
      // A wizard shows the same caption on page after page, so this button is pressed whether or
      // not it was seen. Only the limit in Step would stop a wizard without end.
      const bool next = control->GetCaption().ends_with('>');  // of a wizard
      if (next || (control->GetCaption().ends_with("...") && isNew(control))) {
        User.Click(control->GetHandle());
        return true;
      }
    }
    // Another page is shown only when the present one has no new button left. The search stops at
    // the first page that opens, and the next step looks through its controls.
    return std::ranges::any_of(controls, [&](TWinControl* control) {
      return dynamic_cast<TTabSheet*>(control) && isNew(control) && control->ShowAsPage();
    });
  }

  // A dialog that asks whether it is to be left is told so.
  void Leave(TForm& dialog) {
    TList<TWinControl*> controls;
    dialog.GetTabOrderList(controls);
    const auto yes = std::ranges::find(controls, "&Oui", &TWinControl::GetCaption);
    // "Oui" is pressed only if the dialog closed just before had "express" in its caption, and
    // only once; other questions are closed like any dialog.
    if (yes != controls.end() && std::exchange(leaving_, false)) return User.Click((*yes)->GetHandle());
    leaving_ = dialog.GetCaption().find("express") != std::string::npos;
    // Posted and not sent, so that Step has returned before the dialog closes.
    PostMessage(dialog.GetHandle(), WM_CLOSE, 0, 0);
  }

  std::set<std::string> seen_;
  int steps_ = 0;
  bool leaving_ = false;
};

}  // namespace

TEST_F(EveryDialogTest, OfTheMenuBar) {
  OpenDialogsOf({"MAIN"}, {}, [](TDoc& doc) { doc.Select(0, 3, 0, 7); });
}

TEST_F(EveryDialogTest, OfOtherMenus) {
  OpenDialogsOf({"BLIST", "NLIST", "CBOARD", "CLIPBRD", "DOCBAR", "SETTINGS", "INSFILE", "INSPIC", "SYMBOL", "STATBAR",
                 "STATBAR_WRITINGDATA", "SAVEDOCAS", "INDEX", "TOC", "TXTFMT", "HEADING", "SPELLOPTIONS"},
                {cmEditSavedSearches, cmEditBatches, cmImportStyles, cmOrganizeClipLibrary, cmScaleFont,
                 cmApplyTemplate, cmFindStyle},
                [](TDoc& doc) { doc.Select(0, 3, 0, 7); });
}

TEST_F(EveryDialogTest, OfTables) {
  OpenDialogsOf({"TABLE"}, {}, [](TDoc& doc) { doc.SetCaretAt(FirstCell, 1); });
}

TEST_F(EveryDialogTest, OfPictures) {
  OpenDialogsOf({"PIC"}, {}, [](TDoc& doc) { doc.Select(MakeCharFragment(LastPar, 0)); });
}

TEST_F(EveryDialogTest, OfFiles) {
  std::string password;
  Visit([&] { AskOpeningPassword(u"secret.cod", password); });
  TTextCodec codec;
  // The bytes E9 and E0 are accented letters in Windows-1252 but not valid UTF-8 here, so the
  // encoding is a real question. The Omega below has no place in Windows-1252, which makes it one
  // for the export too.
  Visit([&] { ExecuteTextImportDialog(u"lettre.txt", "d\xE9j\xE0 vu", codec); });
  TLineBreakStyle lineBreaks{};
  Visit([&] { ExecuteTextExportDialog(u"déjà vu \u03A9", codec, lineBreaks); });
  Visit([] { EditFolderHistory(DocPathsList); });

  ASSERT_TRUE(Documents.OpenFile(WriteFile("lettre.rtf", Letter)));
  for (const auto save : {SaveAsWebPage, SaveAsEbook}) {
    // Queued ahead of Visit's own step, so the name is confirmed before the exploring starts.
    User.Later([this] { User.Key(VK_RETURN); });  // the file's name is asked first
    Visit([save] { save(*ActiveDocument()); });
  }
}
