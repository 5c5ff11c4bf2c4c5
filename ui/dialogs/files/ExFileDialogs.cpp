/*
 * Extends the framework's open and save dialogs with a preview panel and a box of recently used
 * folders, and lets the user edit that folder list. CreateExtras builds both controls while the
 * dialog is being set up; afterwards the selection, folder and type events drive them, each ending
 * in DoSelectionChange so that the preview follows. RunWithHistory brackets the whole run: it
 * forgets the controls when the dialog has closed, puts the chosen folder on top of the history
 * and drops a preview password that is no longer needed.
 */
#include "ui/dialogs/files/ExFileDialogs.h"

#include "foundation/files/Files.h"
#include "foundation/settings/LastChoices.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/FilePreviewPanel.h"
#include "ui/framework/controls/ListBox.h"

namespace {

// What stands behind the folders in their box. The others are places in the history.
enum TFolderChoice : int { fcSeparator = -1, fcDropMissing = -2, fcClear = -3, fcEdit = -4 };

// Edits a copy of the folder list held in the list box. The caller's list stays as it was until
// EditFolderHistory copies the entries back after OK.
class TEdtFldrHistoryLstFrm : public TQuestionForm {
 public:
  explicit TEdtFldrHistoryLstFrm(const TFileList& folders)
      : TQuestionForm("Historique des dossiers"), Locked(AddCheck("&Verrouillé", folders.Locked)) {
    HelpContext = htFolderHistory;
    List->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(190));
    List->ShowClippedHints = true;
    for (int i = 0; i < folders.Count(); i++) List->Items.AddW(folders[i]);
    Arrange(InRow({TLayout(List).Growing(), InColumn({AddButton("&Ajouter...", [this] { Add(); }), remove_, Locked})}));
    Select(0);
  }

  TListBox* const List = new TListBox(this);
  TCheckBox* const Locked;

 private:
  void Select(int index) {
    // After the last of three entries is removed, index 2 is capped to 1. An emptied list gives
    // -1, which selects nothing, and the remove button goes grey.
    List->SetItemIndex(std::min(index, List->Items.Count() - 1));
    remove_->SetEnabled(List->Items.Count() > 0);
  }
  void Add() {
    std::u16string folder = List->GetSelectedTextW();
    if (!BrowseForFolder("Choisissez le dossier à ajouter à l'historique :", folder)) return;
    // Entries are compared as exact strings, so the slash has to be there before the search. A
    // folder already listed is selected and not added twice.
    AddTrailingSlash(folder);
    int index = 0;
    while (index < List->Items.Count() && List->Items.GetW(index) != folder) index++;
    Select(index < List->Items.Count() ? index : List->Items.AddW(folder));
  }
  void Remove() {
    const int index = List->GetItemIndex();
    if (index >= 0) List->Items.Delete(index);
    Select(index);
  }

  TButton* const remove_ = AddButton("&Retirer", [this] { Remove(); });
};

}  // namespace

bool EditFolderHistory(TFileList& folders) {
  TEdtFldrHistoryLstFrm form(folders);
  if (form.ShowModal() != mrOk) return false;
  folders.Clear();
  for (int i = 0; i < form.List->Items.Count(); i++) folders.AddW(form.List->Items.GetW(i));
  folders.Locked = form.Locked->GetChecked();
  return true;
}

bool TExOpenDialog::RunWithHistory(bool save) {
  const bool chosen = Run(save);
  // Both controls were made for this run in CreateExtras, so the pointers must not outlive it.
  preview_ = nullptr;
  folders_ = nullptr;
  if (chosen) GetHistory().AddToTop(ExtractFilePath(FileName));
  // A password typed in the preview is kept only if the previewed file is among those now to be
  // opened. Cancelling, saving or choosing another file drops it.
  if (!chosen || save || !std::ranges::count(Files, KnownPasswords.PreviewedFile)) KnownPasswords.Previewed.clear();
  return chosen;
}

TOpenDialog::TExtras TExOpenDialog::CreateExtras(TComponent* owner) {
  TExtras extras = TOpenDialog::CreateExtras(owner);
  // A reference into the saved choices: the panel writes a newly picked mode straight through it.
  // Pictures have no modes and pass null.
  uint8_t& mode = TemplateMode ? LastChoices.FileDlgPreviewAlt : LastChoices.FileDlgPreview;
  if (PreviewEnabled) extras.Beside = preview_ = new TFilePreviewPanel(owner, PictureMode ? nullptr : &mode);
  extras.FieldLabel = "Do&ssiers :";
  extras.Field = folders_ = new TComboBox(owner);
  folders_->SetStyle(csDropDownList);
  folders_->OnChange = [this](TComponent*) { FolderComboClick(); };
  return extras;
}

void TExOpenDialog::DoSelectionChange() {
  TOpenDialog::DoSelectionChange();
  // The exchange stands first, so the flag is used up by one selection change even if there is no
  // preview.
  if (std::exchange(SkipSelectionPreview, false) || !preview_) return;
  preview_->ShowFile(GetFileName(), FormatOfFilter ? FormatOfFilter(FilterIndex) : AnyFormat);
}

void TExOpenDialog::DoFolderChange() {
  TOpenDialog::DoFolderChange();
  FillFolderCombo();
  DoSelectionChange();
}

void TExOpenDialog::DoTypeChange() {
  TOpenDialog::DoTypeChange();
  DoSelectionChange();
}

// --- The folders used last

void TExOpenDialog::FillFolderCombo() {
  const TFileList& history = GetHistory();
  TItemStrings& items = folders_->Items;
  const auto measure = [&](std::u16string_view text) { return MeasureCaption(folders_->Font, text, DT_NOPREFIX).cx; };
  const int width = folders_->GetWidth() - ScaleDialogUnit(32);
  std::u16string here = GetFolder();
  AddTrailingSlash(here);
  items.Clear();
  int current = -1;
  for (int i = 0; i < history.Count(); i++) {
    // Each entry carries its place in the history as its object, zero or above, which keeps it
    // apart from the negative commands. The root stays as it is, since nothing would be left of it
    // without its slash.
    items.AddObjectW(
        history[i] == u"/" ? history[i] : ShortenPath(RemoveTrailingSlash(history[i]), measure, width, true), i);
    if (history[i] == here) current = i;
  }
  if (history.Count() > 0) {
    // The rule fills about half the width: with 200 pixels and a dash of 10, it has 10 dashes.
    // There is at least one.
    items.AddObjectW(std::u16string(static_cast<size_t>(std::max(1, width / 2 / measure(u"─"))), u'─'), fcSeparator);
    items.AddObject("Supprimer les entrées caduques", fcDropMissing);
    items.AddObject("Supprimer toutes les entrées", fcClear);
  }
  items.AddObject("Modifier la liste...", fcEdit);
  // Still -1 if the current folder isn't in the history; the box then shows no choice.
  folders_->SetItemIndex(current);
}

void TExOpenDialog::FolderComboClick() {
  if (folders_->GetItemIndex() < 0) return;
  const int choice = static_cast<int>(folders_->GetSelectedObject());
  if (choice >= 0) SetFolder(std::u16string(GetHistory()[choice]));
  if (choice == fcDropMissing) GetHistory().DropMissing();
  if (choice == fcClear) GetHistory().Clear();
  if (choice == fcEdit) EditFolderHistory(GetHistory());
  // Refilling takes up changes to the history and also moves the selection from a command or the
  // separator back to the current folder.
  FillFolderCombo();
}

std::vector<std::u16string> AskPictureFiles(bool several, std::u16string_view proposed) {
  TExOpenDialog dialog;
  dialog.Title = "Ouvrir l'image";
  dialog.Filter = SavePictureFilter;
  dialog.Filter +=
      "|Tous les fichiers "
      "image|*.bmp;*.emf;*.wmf;*.jpg;*.jpeg;*.gif;*.png;*.webp;*.avif;*.tif;*.tiff;*.svg;*.ico"
      "|Tous les fichiers (*.*)|*.*";
  dialog.FilterIndex = LastChoices.OpenPicFilter;
  dialog.FolderSlot = PictureFolderSlot;
  dialog.FileName = proposed;
  dialog.MultiSelect = several;
  dialog.PictureMode = true;
  if (dialog.Execute()) LastChoices.OpenPicFilter = static_cast<uint8_t>(dialog.FilterIndex);
  return dialog.Files;
}
