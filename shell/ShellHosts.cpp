/*
 * Passes requests from the lower layers on to the objects of the shell. InstallShellHosts
 * registers four hosts, three of them defined here, and callers then reach the status bar, the
 * documents, the message boxes and the sounds through virtual calls. The hosts are registered
 * before there is a main window and removed after it is gone, so TShellHost asks HasMainForm first
 * wherever it needs the window or the documents. TShellDocFormHost does not, as it answers
 * document windows, which lie in the main window.
 */
#include "shell/ShellHosts.h"
#include "editing/fields/Bookmarks.h"

#include "commands/InterfaceHosts.h"
#include "commands/toolbars/CommandBarBand.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/Encoding.h"
#include "platform/Clipboard.h"
#include "platform/Instances.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "proofing/autocorrect/LangOptions.h"
#include "shell/ShellCommands.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/FileQuestions.h"
#include "shell/documents/Templates.h"
#include "shell/help/HelpWindow.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/window/MainForm.h"
#include "ui/board/clips/ClipNamePopup.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/finding/FindForm.h"
#include "ui/dialogs/finding/GoToForm.h"
#include "ui/dialogs/options/SystemFolderDialog.h"
#include "ui/framework/App.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

struct TShellHost : THost {
  void BeginProgress(int64_t maximum, std::u16string_view text) override {
    if (HasMainForm()) MainForm().StatusBar->BeginProgress(maximum, WideToUtf8(text));
  }
  void SetProgress(int64_t position) override {
    if (HasMainForm()) MainForm().StatusBar->SetProgress(position);
  }
  void EndProgress(bool showFull) override {
    if (!HasMainForm()) return;
    MainForm().StatusBar->EndProgress(showFull);
    MainForm().RequestHover();
  }

  int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
    // The colons matter: without them the method would call itself without end.
    return ::ShowMessageBox(text, kind, buttons);
  }
  int ShowOptionalMessageBox(TOptionalMessage message, std::string_view text, TMessageKind kind,
                             TMessageButtons buttons) override {
    return ShowOptionalMessage(text, kind, message);
  }
  bool BrowseForFolder(std::string_view title, std::u16string& folder) override {
    return ::BrowseForFolder(title, folder);
  }

  bool AskUserFolderChange(TFolderChange& mode, bool& overwrite) override {
    // The bool serves as index: 1 is the dark mode, as in UseColorsOfDesktop.
    SetLook(BuiltinColorModes()[DesktopIsDark()].InterfaceColor, ScreenPixelsPerInch);  // the settings come later
    return AskSystemFolderChange(mode, overwrite, "Changement du dossier utilisateur");
  }

  // This program counts too, so 1 means that it runs alone; OpenStartupDocuments relies on that
  // before it takes up the last session.
  int CountRunningInstances() override { return CountOtherInstances() + 1; }
  bool IsClosing() override { return App && App->Terminated; }
  // False tells the caller that the document is not open; this method does not open it.
  bool ActivateDocument(std::u16string_view fileName) override {
    TDoc* doc = HasMainForm() ? DocDispatcher().Find(fileName) : nullptr;
    if (doc) DocDispatcher().Activate(*doc);
    return doc;
  }
  bool OpenDocument(std::u16string_view fileName) override {
    return HasMainForm() && DocDispatcher().OpenFile(fileName);
  }
  void GoToBookmark(std::u16string_view fileName, std::u16string_view bookmark) override {
    if (TDoc* doc = HasMainForm() ? DocDispatcher().Find(fileName) : nullptr) ::GoToBookmark(*doc, bookmark, false);
  }
  bool IsDocumentOpen(std::u16string_view fileName) override { return HasMainForm() && DocDispatcher().Find(fileName); }
  bool IsInTemplatesFolder(std::u16string_view fileName) override { return ::IsInTemplatesFolder(fileName); }
  std::u16string NewDocumentFolder() override { return GetDocumentFolder(); }
  void RequestUIUpdate() override {
    if (HasMainForm()) MainForm().RequestUpdate();
  }
  bool GoesOnBehind(std::u16string_view word, std::u16string_view next, int language) override {
    return GetAutocorrectManager().GetLangOptions(language).GoesOnBehind(word, next);
  }
  void CopyText(std::u16string_view text) override {
    // If the clipboard can't be opened, the copy is given up without a message and the old content
    // stays.
    if (!OpenClipboard(nullptr)) return;
    EmptyClipboard();
    // The length is in bytes, two for each UTF-16 unit: "Total" has 5 units and gives 10.
    SetClipboardData(CF_UNICODETEXT, {reinterpret_cast<const char*>(text.data()), 2 * text.size()});
    CloseClipboard();
  }
} shellHost;

struct TShellDocFormHost : TClipNameDocFormHost {
  // A null pointer clears Active, as does a document that is no longer in the list. The bars
  // follow later, when the main form has nothing else to do.
  void DocActivated(TDoc* doc) override {
    // A window may still be activated after its document was closed.
    DocDispatcher().Active = doc && DocDispatcher().Docs.Contains(doc) ? doc : nullptr;
    MainForm().RequestUpdate();
  }
  void UserActive() override { MainForm().UserActive(); }
  std::optional<int> GetOverlayBottom() override {
    // There is a value just while the toolbars hide by themselves and ToolbarSide is 0. With the
    // client origin at y = 100 and bars 60 thick the result is 160.
    if (!MainForm().ToolbarsAutoHide() || ViewOptions.ToolbarSide() != 0) return {};
    return MainForm().GetClientOrigin().y + MainForm().CommandBars->GetThickness();
  }
  void CloseSearchWindows() override {
    if (TFindReplaceForm* find = TFindReplaceForm::Find()) find->Close();
    if (TGoToForm* goTo = TGoToForm::Find()) goTo->Close();
  }
  // Neither asks nor saves; the document is unregistered at once.
  void CloseDoc(TDoc& doc) override { DocDispatcher().Unregister(doc); }
  bool SaveDoc(TDoc& doc) override { return SaveDocument(doc, skSave); }
  void ShowStatusText(std::string_view text) override { MainForm().StatusBar->SetMessage(text); }
} shellDocFormHost;

struct TShellInterfaceHost : TCommandInterfaceHost {
  void PlayEventSound(int event) override { SoundManager().PlayEvent(event); }
  void ShowHelpTopic(int topic) override { ::ShowHelpTopic(topic); }
} interfaceHost;

}  // namespace

// The three hosts of this file are static objects, so the pointers handed over stay valid while
// the program runs and nobody has to free them.
void InstallShellHosts() {
  SetHost(&shellHost);
  SetDocFormHost(&shellDocFormHost);
  SetFileQuestions(&ShellFileQuestions());
  SetInterfaceHost(&interfaceHost);
}

// Goes in the reverse order of InstallShellHosts; afterwards the lower layers have no shell to
// ask.
void RemoveShellHosts() {
  SetInterfaceHost(nullptr);
  SetFileQuestions(nullptr);
  SetDocFormHost(nullptr);
  SetHost(nullptr);
}
