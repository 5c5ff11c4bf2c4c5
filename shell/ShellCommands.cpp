/*
 * Connects the commands with the rest of the shell. InstallShellCommands loads the hot keys, lets
 * the groups of commands add themselves and fills CommandHost with the functions through which
 * commands reach documents, files and the main window. The lambdas capture nothing and ask
 * DocDispatcher() or MainForm() anew at each call, so they hold no pointer that could go stale.
 * AskFiles, MayClose and GetDocumentFolder do the work that is more than passing a call on.
 */
#include "shell/ShellCommands.h"

#include <algorithm>

#include "commands/keys/HotKeys.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Styles.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/OptionsHolder.h"
#include "shell/docbar/DocBar.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/documents/NewDocumentFont.h"
#include "shell/documents/Templates.h"
#include "shell/help/HelpWindow.h"
#include "shell/installation/InstallTo.h"
#include "shell/personalize/Personalize.h"
#include "shell/updates/UpdateCheck.h"
#include "shell/window/CustomizeToolbars.h"
#include "shell/window/FullScreen.h"
#include "shell/window/MainForm.h"
#include "ui/dialogs/DefaultButton.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/formatting/StyleDialogs.h"
#include "ui/dialogs/inserting/InsertDialogs.h"
#include "ui/dialogs/options/OptionsDialog.h"

namespace {

// An empty list means that the user chose nothing. A question other than the three handled first
// gets the dialog for inserting files.
std::vector<std::u16string> AskFiles(TFileQuestion question) {
  if (question == fqTemplate) {
    if (!ChooseTemplateFile(LastChoices.DocTemplate)) return {};
    return {GetTemplatesFolder() + LastChoices.DocTemplate};
  }
  if (question == fqBulletPicture) {
    const std::vector<std::u16string> files = AskPictureFiles(false, LastChoices.LastBulPic);
    if (!files.empty()) LastChoices.LastBulPic = files[0];
    return files;
  }
  if (question == fqInsertPictures) return AskPictureFiles(true);
  TExOpenDialog dialog;
  dialog.Title = "Insérer un fichier";
  dialog.MultiSelect = true;
  dialog.Filter = DocumentFilter();
  dialog.FolderSlot = DocumentFolderSlot;
  return dialog.Execute() ? dialog.Files : std::vector<std::u16string>();
}

// Closes nothing itself. all_of stops at the first form that refuses, so the documents behind it
// are not asked; for an empty list the answer is true.
bool MayClose(const std::vector<TDoc*>& docs) {
  return std::all_of(docs.begin(), docs.end(), [](TDoc* doc) { return DocDispatcher().FormOf(*doc).CloseQuery(); });
}

}  // namespace

std::u16string GetDocumentFolder() {
  // Three places are tried in turn: the last folder, the default one and the home folder. The
  // first two are given up when there is no such folder any more; home is taken as it is. The
  // result ends in a slash.
  std::u16string folder = GetLastFolder(DocumentFolderSlot);
  if (folder.empty() || !GetFileInfo(folder).Folder) folder = GetDefaultDocFolder(DocumentFolderSlot);
  if (!GetFileInfo(folder).Folder) folder = GetUserFolder(TUserFolder::Home);
  AddTrailingSlash(folder);
  return folder;
}

void InstallShellCommands() {
  TSettingsStorage& settings = GetOptionsHolder().GetStorage();
  settings.OpenSection("General");
  GetHotKeyManager().Load(settings);
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) { GetHotKeyManager().Save(file); });
  StyleManager->HotKeyToText = HotKeyToText;

  AddDocumentCommands();
  AddOptionsCommands();
  OnOptionsApplied = [] { DocDispatcher().UpdateCaptions(); };
  AddProjectCommands();
  AddHelpCommands();
  AddInstallCommands();
  AddUpdateCommands();
  AddPersonalizeCommands();
  DefaultTemplateChanger = ChangeDefaultTemplate;
  AddNewDocumentFontToSettings();
  AddDocBarCommands();
  AddCustomizeToolbarsCommands();
  ListStyleSources = ListTemplatesAndOpenDocs;
  TCommandHost& host = CommandHost;
  // Commands may ask before the main window exists; the answer is null then.
  host.ActiveDocument = [] { return HasMainForm() ? ActiveDocument() : nullptr; };
  host.Documents = []() -> const TList<TDoc*>& { return DocDispatcher().Docs; };
  host.SelectedDocuments = []() -> const TList<TDoc*>& { return DocDispatcher().Selected; };
  host.NewDocument = [](int format, std::u16string_view templateName) {
    return DocDispatcher().NewDocument(format, templateName);
  };
  host.OpenFile = [](std::u16string_view fileName) { return DocDispatcher().OpenFile(fileName); };
  host.Save = SaveDocument;
  host.SaveProject = SaveCurrentProject;
  host.AfterClose = AfterClose;
  host.MayClose = MayClose;
  // Asks nothing; the question to the user is the part of MayClose.
  host.Close = [](TDoc& doc) { DocDispatcher().Unregister(doc); };
  host.Activate = [](TDoc& doc) { DocDispatcher().Activate(doc); };
  host.Quit = [] { MainForm().CloseMainWindow(); };
  host.AskFiles = AskFiles;
  host.SetFullScreen = SetFullScreen;
  host.UpdateUINow = [] { MainForm().UpdateUI(); };
  FontManager->OnRefresh = [] {
    for (TDoc* doc : DocDispatcher().Docs) {
      // Layouts made with the former fonts no longer fit, so each is freed before LocatePos looks
      // up the caret again. SetZoom gets the zoom that is already set: it is called for its
      // effects, not to change the value.
      doc->LeaveHeaderFooter();
      doc->FreeLayout();
      doc->LocatePos(doc->Caret);
      doc->SetZoom(doc->Zoom);
    }
    RefreshSymbolFonts();
    DocDispatcher().UpdateAll();
  };
  host.RelayoutWindows = [] {
    MainForm().UpdateUI();
    DocDispatcher().UpdateAll();
  };
}
