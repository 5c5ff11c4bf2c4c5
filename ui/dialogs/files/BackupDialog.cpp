// "Sauvegardes": how often backups are made, where they lie and how long they stay; and deleting those of some
// documents.
#include "commands/Commands.h"
#include "formats/files/Backups.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Encoding.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/options/SystemFolderDialog.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Edits the backup settings and deletes backups on request. ExecuteBackupDialog fills the form
// from the options; after OK, Store writes the fields back, and a lowered limit prunes at once.
// Two things do not wait for that OK: a new folder, which ChooseFolder puts in place, and the
// deletions made in TDelBackupFilesForm. UpdateFolder lists the backups afresh after each button's
// work and when the user returns to the program. Interval and limit are kept as positions in
// BackupMinutes and BackupLimits, so the order of these tables is part of the settings.
std::string IntervalText(int minutes) {
  // From 60 minutes on, whole hours are counted: 90 gives "1 heure", 120 gives "2 heures".
  const int count = minutes < 60 ? minutes : minutes / 60;
  return std::to_string(count) + (minutes < 60 ? " minute" : " heure") + (count > 1 ? "s" : "");
}

// Offers documents, not single backups: ticking a name deletes all listed backups that bear it.
class TDelBackupFilesForm : public TStdDlgForm {
 public:
  TDelBackupFilesForm() {
    SetCaption("Supprimer des sauvegardes");
    DlgButtons->OkCaption = "Supprimer";
    HelpContext = htBackups;
    list_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(200));
    Arrange(InColumn(
        {Label("&Choisissez les documents dont vous voulez supprimer les sauvegardes :"), TLayout(list_).Growing()}));
    for (const TBackup& backup : backups_) {
      // Several backups may share a name, which gets one line only.
      if (list_->Items.IndexOfW(backup.Name) < 0) list_->Items.AddW(backup.Name);
    }
  }

  // The deletion itself happens here, once something is ticked. Returning false keeps the form
  // open with nothing deleted.
  bool ValidateFields() override {
    const auto ticked = [this](const TBackup& backup) { return list_->GetChecked(list_->Items.IndexOfW(backup.Name)); };
    if (std::ranges::none_of(backups_, ticked)) {
      ShowInfo(
          "Veuillez, s'il vous plaît, indiquer quels sont les documents dont vous voulez supprimer les sauvegardes.");
      return false;
    }
    for (const TBackup& backup : backups_) {
      if (ticked(backup)) DeleteBackup(backup);
    }
    return true;
  }

 private:
  // Listed once when the form is made. The ticks and the deletion refer to this same list, so a
  // backup added meanwhile is left alone.
  const std::vector<TBackup> backups_ = ListBackups();
  TCheckListBox* const list_ = new TCheckListBox(this);
};

class TBackupFilesForm : public TStdDlgForm {
 public:
  // The former limit is kept so that ValidateFields can tell whether it has been lowered.
  explicit TBackupFilesForm(const TLoadSaveOptions& options) : limitBefore_(options.Backup_MaxFiles) {
    SetCaption("Sauvegardes");
    HelpContext = htBackups;
    for (const auto& [box, flag] : Flags()) {
      box->SetChecked(options.Flags & flag);
      box->OnClick = [this](TComponent*) { UpdateStates(); };
    }
    periodic_->SetCaption("&Créer une sauvegarde toutes les");
    subfolders_->SetCaption("&Un sous-dossier pour chaque document");
    byAge_->SetCaption("Supprim&er les sauvegardes de plus de");
    days_->SetSepDigits(0);
    days_->SetTailString(" jours");
    days_->Increment = days_->Min = 1;
    days_->Max = 3650;
    days_->SetValue(options.Backup_AutoRemoveAfter);
    folder_->SetReadOnly(true);
    folder_->SetWidth(ScaleDialogUnit(330));
    space_->SetAutoSize(false);
    space_->SetSize(ScaleDialogUnit(400), ScaleDialogUnit(18));
    limit_->OnChange = [this](TComponent*) { UpdateStates(); };
    // UpdateFolder uses this button, so it must exist before the call that ends the constructor.
    delete_ = NewButton("&Supprimer des sauvegardes...", 190, [] { RunModalForm<TDelBackupFilesForm>(); });
    TButton* const show = NewButton("&Voir les sauvegardes...", 160, [] { ExecuteCommand(cmShowBackups); });
    TButton* const browse = NewButton("&Parcourir...", 100, [this] { ChooseFolder(); });
    Arrange(InColumn(
        {InGrid(2,
                {periodic_, interval_, Label("Nombre &maximum de sauvegardes par document :"), limit_, byAge_, days_}),
         InGroup("Emplacement", InColumn({Label("&Dossier hôte :"), InRow({TLayout(folder_).Widening(), browse}),
                                          subfolders_, space_, InRow({show, delete_})}))}));
    for (const int minutes : BackupMinutes) interval_->Items.Add(IntervalText(minutes));
    for (const int limit : BackupLimits) limit_->Items.Add(limit == UnlimitedBackups ? "Max" : std::to_string(limit));
    interval_->SetItemIndex(options.Backup_MinDiff);
    limit_->SetItemIndex(options.Backup_MaxFiles);
    UpdateFolder();
  }

  bool ValidateFields() override {
    // The age counts only when its box is ticked; otherwise it is not stored either.
    if (byAge_->GetChecked() && !days_->Validate()) return false;
    // Asks only when the limit moves to an earlier position and there are backups, which the state
    // of the delete button tells. From position 4 to 2 the question appears, from 2 to 4 it does
    // not. Any answer but yes keeps the dialog open.
    return limit_->GetItemIndex() >= limitBefore_ || !delete_->GetEnabled() ||
           ShowMessageBox(
               "Veltrano s'apprête à supprimer des fichiers de sauvegarde en excédent.\rVoulez-vous continuer ?",
               bkConfirmation, bbYes | bbCancel) == mrYes;
  }

  void Store(TLoadSaveOptions& options) const {
    // Only the three bits of these boxes change; the other flags stay as they are.
    for (const auto& [box, flag] : Flags())
      options.Flags = box->GetChecked() ? options.Flags | flag : options.Flags & ~flag;
    options.Backup_MinDiff = interval_->GetItemIndex();
    options.Backup_MaxFiles = limit_->GetItemIndex();
    if (byAge_->GetChecked()) options.Backup_AutoRemoveAfter = days_->GetValue();
  }

 private:
  // The one place that ties boxes to flags, used both to fill the form and to store it.
  std::array<std::pair<TCheckBox*, uint32_t>, 3> Flags() const {
    return {{{periodic_, lfBackups}, {subfolders_, lfBackupFolders}, {byAge_, lfRemoveOldBackups}}};
  }
  // Runs while the members are still being initialised, so it must not use the controls declared
  // after the two lists.
  TComboBox* NewChoice() {
    auto* choice = new TComboBox(this);
    choice->SetStyle(csDropDownList);
    choice->SetWidth(ScaleDialogUnit(120));
    return choice;
  }
  // Whatever the work was, it may have changed the folder or its contents, so the display is
  // refreshed afterwards.
  TButton* NewButton(std::string_view caption, int width, std::function<void()> work) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetWidth(ScaleDialogUnit(width));
    button->OnClick = [this, work](TComponent*) {
      work();
      UpdateFolder();
    };
    return button;
  }

  void UpdateStates() {
    interval_->SetEnabled(periodic_->GetChecked());
    subfolders_->SetEnabled(limit_->GetItemIndex() > 0);
    days_->SetEnabled(byAge_->GetChecked());
  }

  void UpdateFolder() {
    const std::vector<TBackup> backups = ListBackups();
    int64_t size = 0;
    for (const TBackup& backup : backups) size += GetFileInfo(backup.Path).Size;
    folder_->SetTextW(BackupFolder);
    space_->SetCaption("Espace actuellement utilisé par les sauvegardes : " + WideToUtf8(FormatSizeText(size)));
    // This state also tells ValidateFields whether there are backups.
    delete_->SetEnabled(!backups.empty());
    UpdateStates();
  }

  // Another folder holds at once, whatever becomes of the dialog.
  void ChooseFolder() {
    // Works on a copy, so that leaving at any step keeps the present folder.
    std::u16string folder = BackupFolder;
    if (!BrowseForFolder("Choisissez un dossier pour vos sauvegardes :", folder)) return;
    // The slash comes before the comparison; without it, the same folder could pass for another
    // one.
    AddTrailingSlash(folder);
    if (folder == BackupFolder || !CheckLocationAllowed(folder)) return;
    if (!FolderIsEmpty(folder) &&
        ShowMessageBox("Le dossier spécifié pour les sauvegardes de vos fichiers n'est pas vide.\r\rPrenez garde : "
                       "Veltrano prendra pour des sauvegardes, et pourra effacer, les fichiers dont le nom se termine "
                       "par une date et une heure, comme \"Rapport 24-03-05 1407.rtf\".\r\rVoulez-vous quand même "
                       "utiliser ce dossier ?",
                       bkConfirmation, bbYes | bbNo) != mrYes) {
      return;
    }
    // The files must be taken along while BackupFolder still names the old place, which is the
    // source of the copy. If this is refused or fails, the old folder stays in use.
    if (!TakeBackupsAlong(folder)) return;
    BackupFolder = folder;
    // Cancelling can no longer undo the change of folder, so the button now only offers to close.
    DlgButtons->Row[dbCancel]->SetCaption("Fermer");
  }

  // Returns whether the folder may change. Without backups there is nothing to ask. With fcIgnore
  // the files stay behind and the change goes ahead; otherwise it depends on the success of the
  // copy.
  static bool TakeBackupsAlong(const std::u16string& folder) {
    std::vector<std::u16string> files;
    for (const TBackup& backup : ListBackups()) files.push_back(backup.Path);
    TFolderChange mode = fcMove;
    bool overwrite = true;
    if (files.empty()) return true;
    if (!AskSystemFolderChange(mode, overwrite, "Changement du dossier des sauvegardes")) return false;
    return mode == fcIgnore || CopyFilesOfTree(files, BackupFolder, folder, overwrite, mode == fcMove);
  }

  // The user may have deleted some in the file manager.
  void Dispatch(TWndMessage& message) override {
    TStdDlgForm::Dispatch(message);
    // WParam is nonzero when the program becomes active, and zero when it loses that state.
    if (message.Msg == WM_ACTIVATEAPP && message.WParam && GetVisible()) UpdateFolder();
  }

  const int limitBefore_;
  TCheckBox* const periodic_ = new TCheckBox(this);
  TCheckBox* const subfolders_ = new TCheckBox(this);
  TCheckBox* const byAge_ = new TCheckBox(this);
  TComboBox* const interval_ = NewChoice();
  TComboBox* const limit_ = NewChoice();
  TUpDownEdit* const days_ = new TUpDownEdit(this);
  TEdit* const folder_ = new TEdit(this);
  TLabel* const space_ = new TLabel(this);
  // Has no value until the constructor sets it, unlike the controls above, which are ready before
  // its body runs.
  TButton* delete_;
};

}  // namespace

bool ExecuteBackupDialog(TLoadSaveOptions& options) {
  TBackupFilesForm form(options);
  if (form.ShowModal() != mrOk) return false;
  // Read before Store overwrites it.
  const int limitBefore = options.Backup_MaxFiles;
  form.Store(options);
  if (options.Backup_MaxFiles < limitBefore) PruneBackups();
  return true;
}
