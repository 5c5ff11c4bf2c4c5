/*
 * Shows the global options dialog and carries its result into the program. The helpers that make a
 * control also add a closure to stores_ that remembers the value first shown, and Store runs these
 * closures to write into EditedOptions. After OK, ExecuteOptionsDialog copies EditedOptions to
 * GlobalOptions; once the form is gone it applies them to the windows. Import leaves by way of
 * Cancel, and its file is taken up at the end.
 */
#include "ui/dialogs/options/OptionsDialog.h"

#include "commands/CommandHost.h"
#include "foundation/core/Restart.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/SystemData.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/dialogs/options/OptionsEditorForm.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/dialogs/FileDialogs.h"

namespace {

constexpr const char* SettingsFilter = "Réglages de Veltrano (*.ini)|*.ini|Tous les fichiers|*.*";
int lastPage = opGeneral;

std::u16string RequestedUserFolder() { return Utf8ToWide(SysData.ReadRecord(sdRequestedUserFolder)); }

// True when something changed: these hold from the next start on.
bool StoreSystemData(const TOptionsEditorForm& form) {
  // With both values as stored, nothing is written and the caller has no restart to ask for.
  if (form.InterfaceScale == SysData.GetInterfaceScale() && form.UserFolder == RequestedUserFolder()) return false;
  SysData.WriteRecord(sdInterfaceScale, std::to_string(form.InterfaceScale));
  SysData.WriteRecord(sdRequestedUserFolder, WideToUtf8(form.UserFolder));
  SysData.Save();
  return true;
}

// New windows are as the active one is.
void ShowWindowsAsChosen() {
  TDocForm* const form = ActiveDocForm();
  if (form && (form->GetWindowState() == wsMaximized) != GlobalOptions.NewDocMaximized)
    form->SetWindowState(GlobalOptions.NewDocMaximized ? wsMaximized : wsNormal);
}

}  // namespace

TOptionsEditorForm::TOptionsEditorForm()
    : TQuestionForm("Options globales de Veltrano"),
      Pages(new TPageControl(this)),
      AutocorrectFlags(AutocorrectOptions.Flags),
      InterfaceScale(SysData.GetInterfaceScale()),
      UserFolder(RequestedUserFolder()) {
  HelpContext = htOptions;
  // Must come before the pages are built, since their controls take their first values from
  // EditedOptions.
  EditedOptions = GlobalOptions;
  // The pages must stand in the order of TOptionsPage, whose values serve as page indexes:
  // opColors is 4, the fifth page here.
  Arrange(InPages(Pages, {{"Général", GeneralPage()},
                          {"Affichage", ViewPage()},
                          {"Édition", EditPage()},
                          {"Chargement/Enregistrement", FilesPage()},
                          {"Couleurs", ColorsPage()},
                          {"Orthographe", SpellingPage()}}));
}

// Dialogs that were opened from here may have changed other options meanwhile.
void TOptionsEditorForm::Store() {
  // A fresh copy on each call also lets Store run more than once, as it does when the user exports
  // and then presses OK.
  EditedOptions = GlobalOptions;
  for (const auto& store : stores_) store();
  for (size_t message = 0; message < messagesReset_.size(); message++)
    if (messagesReset_[message]) EditedOptions.Last.OptMsgAnswers[message] = 0;
}

TCheckBox* TOptionsEditorForm::Check(std::string_view caption, bool on, std::function<void(bool)> store) {
  TCheckBox* const box = AddCheck(caption, on);
  stores_.push_back([=] {
    // A changed box must hold the opposite of `on`. Shown ticked and then unticked, it calls
    // store(false); ticked again before Store, it calls nothing.
    if (box->GetChecked() != on) store(!on);
  });
  return box;
}

TComboBox* TOptionsEditorForm::Choice(const std::vector<std::string>& names, int index,
                                      std::function<void(int)> store) {
  auto* const box = new TComboBox(this);
  box->SetStyle(csDropDownList);
  int width = 0;
  for (const std::string& name : names) {
    box->Items.Add(name);
    width = std::max<int>(width, MeasureCaption(box->Font, Utf8ToWide(name)).cx);
  }
  box->SetWidth(width + ScaleDialogUnit(36));
  box->SetItemIndex(index);
  stores_.push_back([=] {
    if (box->GetItemIndex() != index) store(box->GetItemIndex());
  });
  return box;
}

TEdit* TOptionsEditorForm::Text(std::u16string text, std::function<void(std::u16string)> store) {
  auto* const field = new TEdit(this);
  field->SetTextW(text);
  stores_.push_back([=] {
    if (field->GetTextW() != text) store(field->GetTextW());
  });
  return field;
}

TControl* TOptionsEditorForm::Color(TDocColor color, std::function<void(TDocColor)> store) {
  auto* const box = new TColorBox(this, color, "Automatique");
  box->SetWidth(ScaleDialogUnit(140));
  stores_.push_back([=] {
    if (box->GetProperty() != color) store(box->GetProperty());
  });
  return box;
}

TCheckBox* TOptionsEditorForm::MaximizedCheck() {
  const TDocForm* const active = ActiveDocForm();
  TCheckBox* const box = AddCheck("Agrandir les fenêtres des documents",
                                  active ? active->GetWindowState() == wsMaximized : GlobalOptions.NewDocMaximized);
  // Stored even when the box is untouched, because it may show the active window's state and not
  // the option. With the option off and a maximized window, OK turns the option on.
  stores_.push_back([box] { EditedOptions.NewDocMaximized = box->GetChecked(); });
  return box;
}

// The settings as the dialog shows them.
void TOptionsEditorForm::Export() {
  TSaveDialog dialog;
  dialog.Title = "Exporter les réglages";
  dialog.Filter = SettingsFilter;
  dialog.FileName = u"Réglages de Veltrano.ini";
  dialog.DefaultExt = ".ini";
  if (!ValidateFields() || !dialog.Execute()) return;
  // The flags must be back at their first value afterwards. If a box is ticked, exported and
  // unticked again, its closure sees no change at the next Store and would leave the exported flag
  // standing.
  const TValueScope untouched(AutocorrectFlags, AutocorrectFlags);
  Store();
  const TValueScope shown(AutocorrectOptions.Flags, AutocorrectFlags);
  ExportSettings(EditedOptions, dialog.FileName);
}

void TOptionsEditorForm::Import() {
  TOpenDialog dialog;
  dialog.Title = "Importer des réglages";
  dialog.Filter = SettingsFilter;
  if (!dialog.Execute() || !CheckSettingsFile(dialog.FileName)) return;
  // Only notes the file: ExecuteOptionsDialog imports it when this form is destroyed, and mrCancel
  // drops the other edits.
  FileToImport = dialog.FileName;
  ModalResult = mrCancel;
}

bool ExecuteOptionsDialog(int page) {
  const TColorModes colorsBefore = ColorModes();
  bool accepted, needsRestart = false;
  std::u16string fileToImport;
  {
    TOptionsEditorForm form;
    form.Pages->SetActivePageIndex(page == opLastShown ? lastPage : page);
    accepted = form.ShowModal() == mrOk;
    // The page is remembered after Cancel too, for the next call with opLastShown.
    lastPage = form.Pages->GetActivePageIndex();
    fileToImport = form.FileToImport;
    if (accepted) {
      form.Store();
      GlobalOptions = EditedOptions;
      AutocorrectOptions.Flags = form.AutocorrectFlags;
      needsRestart = StoreSystemData(form);
    }
  }
  if (accepted) {
    ShowWindowsAsChosen();
    ApplyOptionsToUI();
  } else if (std::exchange(ColorModes(), colorsBefore) != colorsBefore) {
    // The exchange has already put the old colours back; the interface is redrawn only if they had
    // really changed while the dialog was open.
    ApplyColorMode();
  }
  if (!fileToImport.empty()) ImportSettings(fileToImport);
  // Never follows an import, which asks about the restart itself: a file to import comes with
  // Cancel, and needsRestart is set only after OK.
  if (needsRestart && AskRestartAfterChange()) CommandHost.Quit();
  return accepted;
}
