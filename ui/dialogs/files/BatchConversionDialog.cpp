/*
 * Gathers a list of documents, converts them all to one format and tells what became of each. The
 * form keeps the paths in sources_, and ShowSources rebuilds the list box, the buttons and the
 * status line from it after each change. Convert copies the user's choices into a
 * TBatchConversion, together with the callbacks that ask questions and report progress, and its
 * Run works while the dialog stays open. GoesOn handles pending messages between documents, which
 * lets the same button that started the run stop it. Report then turns the results into a message
 * or a scrolling text.
 */
#include "ui/dialogs/files/BatchConversionDialog.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/documents/ChangedDocuments.h"
#include "formats/BatchConversion.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/viewers/Markup.h"

namespace {

constexpr const char* Title = "Conversion par lots";

// French uses the plural only above one: 0 gives "0 document", 2 gives "2 documents".
std::string Documents(size_t count) { return std::to_string(count) + (count > 1 ? " documents" : " document"); }

// The callback for a target that exists already. The answer goes back as it is, "to all" included,
// so it is the caller that has to remember it for the next files. The path goes through
// WithoutMarkup because message boxes read markup in their text.
TModalResult AskReplace(const std::u16string& target) {
  return ShowMessageBox("Le fichier " + WithoutMarkup(Quoted(target)) + " existe déjà. Voulez-vous le remplacer ?",
                        bkConfirmation, bbYes | bbYesToAll | bbNo | bbNoToAll | bbCancel);
}

// Hundreds of files may need a word: the list can be scrolled and copied.
class TReportForm : public TQuestionForm {
 public:
  TReportForm(std::string_view summary, std::string_view details) : TQuestionForm(Title) {
    constexpr int width = 560, height = 260;
    HelpContext = htBatchConversion;
    DlgButtons->Buttons = 1 << dbOk;
    auto* list = new TMemo(this);
    list->SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
    list->SetReadOnly(true);
    list->SetScrollBars(ssVertical);
    list->AutoSelect = false;
    list->SetTextW(Utf8ToWide(details));
    Arrange(InColumn({Label(summary), TLayout(list).Growing()}));
  }
};

// Builds one text from sections that appear only when they have entries. With none at all, the
// summary fits a plain message box.
void Report(const TBatchConversion& work, const std::vector<std::u16string>& leftOut) {
  const size_t done = work.Converted.size();
  const std::string summary =
      Documents(done) + (done > 1 ? " convertis" : " converti") + " sur " + std::to_string(work.Sources.size()) + ".";
  std::string details;
  // Puts a blank line before each section but the first, which finds details still empty.
  const auto begin = [&](const char* title) {
    details += (details.empty() ? "" : "\r\n") + std::string(title) + "\r\n";
  };
  const auto name = [&](const std::u16string& source) { return WideToUtf8(work.NameOf(source)); };
  // Takes the remarks by value, because it sorts them while work stays const.
  const auto addRemarks = [&](const char* title, std::vector<TBatchConversion::TRemark> remarks) {
    if (!remarks.empty()) begin(title);
    // What is true of nearly every document hides nothing of the others.
    std::ranges::stable_sort(remarks, {}, [](const auto& remark) { return remark.Sources.size(); });
    for (const auto& [text, sources] : remarks) {
      details += "•  " + text + " : ";
      // Compares addresses, not texts, to find the first source, so three of them give "a, b, c"
      // with no counter.
      for (const std::u16string& source : sources) details += (&source == &sources[0] ? "" : ", ") + name(source);
      details += "\r\n";
    }
  };
  if (!work.Failures.empty()) begin("Non convertis, et toujours dans la liste :");
  for (const auto& [source, reason] : work.Failures) {
    const std::string path = Quoted(source);
    // A reason that quotes the full path keeps its sentence, with the shorter form from NameOf in
    // place of the path. Any other reason gets the name and a colon in front.
    const size_t at = reason.find(path);
    details += "•  " +
               (at == std::string::npos ? name(source) + " : " + reason
                                        : std::string(reason).replace(at, path.size(), Quoted(work.NameOf(source)))) +
               "\r\n";
  }
  const auto addFiles = [&](const char* title, const std::vector<std::u16string>& files) {
    if (!files.empty()) begin(title);
    for (const std::u16string& file : files) details += "•  " + name(file) + "\r\n";
  };
  addFiles("Déjà dans ce format, et laissés tels quels :", work.Unchanged);
  addRemarks("Ce qui manque ou a changé :", work.Losses);
  addRemarks("Textes dont l'encodage a été deviné :", work.Guesses);
  addFiles("Laissés de côté, car ils ne semblent pas être des documents :", leftOut);
  if (details.empty()) return ShowInfo(summary);
  TReportForm(summary, details).ShowModal();
}

// What was converted leaves the list: what failed, or was passed over, stays there for another try.
class TBatConvForm : public TQuestionForm {
 public:
  TBatConvForm();

 private:
  void AddSources(const std::vector<std::u16string>& files);
  void AddFiles();
  void AddFolder();
  void RemoveChosen();
  void ShowSources();
  void Convert();
  bool GoesOn(size_t index);

  // sources_ holds no path twice. Its indexes are those of the items in list_, which RemoveChosen
  // relies on.
  std::vector<std::u16string> sources_, sourceFolders_;
  std::vector<std::u16string> leftOut_;  // of the folders that were added
  // In the order of the items of format_, so an item index leads straight to its format.
  const std::vector<TBatchFormat> formats_ = GetBatchFormats();
  TListBox* const list_ = new TListBox(this);
  TComboBox* const format_ = new TComboBox(this);
  TEdit* const folder_ = new TEdit(this);
  TProgressBar* const progress_ = new TProgressBar(this);
  TLabel* const status_ = new TNonDlgLabel(this);
  TButton *remove_, *convert_;
  std::vector<TControl*> choices_;  // which can't change while it runs
  // running_ decides whether convert_ starts or stops; stopped_ makes the next GoesOn answer
  // false.
  bool running_ = false, stopped_ = false;
};

TBatConvForm::TBatConvForm() : TQuestionForm(Title) {
  HelpContext = htBatchConversion;
  DlgButtons->Buttons = 1 << dbCancel;
  list_->SetSize(ScaleDialogUnit(440), ScaleDialogUnit(200));
  list_->SetMultiSelect(true);
  list_->SelectAllKey = list_->ShowClippedHints = true;
  list_->OnClick = [this](TComponent*) { remove_->SetEnabled(list_->GetSelCount() > 0); };
  format_->SetStyle(csDropDownList);
  for (const TBatchFormat& each : formats_) format_->Items.Add(each.Name + " (*" + WideToUtf8(each.Extension) + ")");
  const auto last = std::ranges::find(formats_, LoadSaveOptions.BatConv_DestFmt, &TBatchFormat::Id);
  // A remembered format that is no longer offered falls back to the first one.
  format_->SetItemIndex(last == formats_.end() ? 0 : static_cast<int>(last - formats_.begin()));
  folder_->Hint = "Sans dossier, chaque document converti est placé à côté de l'original.";
  status_->SetAutoSize(false);
  status_->SetSize(list_->GetWidth(), folder_->GetHeight());
  progress_->SetWidth(list_->GetWidth());

  TButton* files = AddButton("Ajouter des &fichiers...", [this] { AddFiles(); });
  TButton* folder = AddButton("Ajouter un &dossier...", [this] { AddFolder(); });
  TButton* browse = AddButton("&Parcourir...", [this] {
    std::u16string chosen = folder_->GetTextW();
    if (BrowseForFolder("Dossier de destination", chosen)) folder_->SetTextW(chosen);
  });
  remove_ = AddButton("&Retirer", [this] { RemoveChosen(); });
  // While a run goes on, the click arrives through ProcessMessages in GoesOn, deep inside Convert.
  // It may only set the flag there: calling Convert again would start a second run within the
  // first.
  convert_ = AddButton("&Convertir", [this] {
    if (running_)
      stopped_ = true;
    else
      Convert();
  });
  convert_->SetDefault(true);
  for (TButton* button : {folder, browse, remove_, convert_}) button->SetWidth(files->GetWidth());
  // remove_ is left out because it depends on the selection: setRunning(false) would enable it
  // with nothing selected.
  choices_ = {list_, files, folder, format_, folder_, browse};
  // The grid fills row by row, and the blank labels hold cells that the next control would
  // otherwise take.
  Arrange(InGrid(2, {InColumn({Label("D&ocuments à convertir :"), TLayout(list_).Growing()}).Growing(),
                     InColumn({Label(" "), files, folder, remove_}),
                     InColumn({Label("For&mat de destination :"), TLayout(format_).Widening()}), Label(" "),
                     Label("Dossier de des&tination (vide : celui de chaque original) :"), Label(" "),
                     TLayout(folder_).Widening(), browse, TLayout(progress_).Widening(), convert_, status_}));
  DlgButtons->Row[dbCancel]->SetCaption("Fermer");
  ShowSources();
  SetActiveControl(files);
}

// Skips paths already listed. A file that was left out of a folder but is now added by hand is no
// longer counted as left out.
void TBatConvForm::AddSources(const std::vector<std::u16string>& files) {
  for (const std::u16string& file : files) {
    if (std::ranges::find(sources_, file) == sources_.end()) sources_.push_back(file);
    std::erase(leftOut_, file);
  }
  ShowSources();
}

void TBatConvForm::AddFiles() {
  TExOpenDialog dialog;
  dialog.Title = "Documents à convertir";
  dialog.Filter = DocumentFilter();
  dialog.MultiSelect = true;
  if (dialog.Execute()) AddSources(dialog.Files);
}

void TBatConvForm::AddFolder() {
  std::u16string folder;
  if (!BrowseForFolder("Dossier des documents à convertir", folder)) return;
  std::vector<std::u16string> others;
  const std::vector<std::u16string> files = FindDocuments(folder, others);
  // Noted before the test for an empty result, so the next report names these files even if the
  // folder gave no document.
  for (const std::u16string& file : others) {
    if (!std::ranges::count(leftOut_, file) && !std::ranges::count(sources_, file)) leftOut_.push_back(file);
  }
  if (files.empty()) return ShowInfo("Ce dossier ne contient aucun document.");
  sourceFolders_.push_back(folder);
  AddSources(files);
}

void TBatConvForm::RemoveChosen() {
  // Goes backwards so that erasing doesn't shift the indexes still to be tested: with items 1 and
  // 3 selected, 3 goes first and 1 is still at 1. The list box itself changes only in ShowSources.
  for (int i = list_->Items.Count(); i-- > 0;) {
    if (list_->GetSelected(i)) sources_.erase(sources_.begin() + i);
  }
  // Moves the focus off remove_ before ShowSources disables it, or the keyboard would be left on a
  // disabled button.
  list_->SetFocus();
  ShowSources();
}

void TBatConvForm::ShowSources() {
  list_->Items.Clear();
  for (const std::u16string& source : sources_) list_->Items.AddW(source);
  // Clearing the list has dropped the selection, so there is nothing to remove.
  remove_->SetEnabled(false);
  convert_->SetEnabled(!sources_.empty());
  // An empty list still gets an upper bound of 1, so the range is never empty.
  progress_->SetParams(0, 0, std::max<int>(1, static_cast<int>(sources_.size())));
  std::string status = sources_.empty() ? "" : Documents(sources_.size());
  if (!status.empty() && !leftOut_.empty()) status += " ; ";
  // A single file is named; from two on, only their number is shown.
  if (leftOut_.size() == 1) status += "laissé de côté : " + WideToUtf8(ExtractFileName(leftOut_[0]));
  if (leftOut_.size() > 1)
    status += std::to_string(leftOut_.size()) + " fichiers laissés de côté (liste dans le bilan)";
  status_->SetCaption(status);
}

// The index is a place in sources_, which stays as it was copied into work.Sources: the controls
// that could change it are disabled, and Convert erases from it only after Run. Besides the stop
// button, closing the dialog or ending the program also ends the run.
bool TBatConvForm::GoesOn(size_t index) {
  progress_->SetPosition(static_cast<int>(index));
  status_->SetCaption("Conversion de " + Quoted(ExtractFileName(sources_[index])) + " ...");
  App->ProcessMessages();
  return !stopped_ && ModalResult == mrNone && !App->Terminated;
}

void TBatConvForm::Convert() {
  TBatchConversion work;
  work.Sources = sources_;
  work.Format = formats_[static_cast<size_t>(format_->GetItemIndex())];
  work.Folder = folder_->GetTextW();
  work.SourceFolders = sourceFolders_;
  work.FindChanged = FindChangedDocument;
  work.AskReplace = AskReplace;
  work.GoesOn = [this](size_t index) { return GoesOn(index); };
  // Remembered even if a check below ends the attempt.
  LoadSaveOptions.BatConv_DestFmt = work.Format.Id;
  // An empty folder is valid and means next to each original; any other must exist.
  if (!work.Folder.empty() && !GetFileInfo(work.Folder).Folder) {
    folder_->SetFocus();
    return ShowWarning("Le dossier " + WithoutMarkup(Quoted(work.Folder)) + " n'existe pas.");
  }
  // Only this format needs a password. It is asked once for the whole batch, and cancelling leaves
  // before anything has changed.
  if (work.Format.Id == DocFormats[dfCOD].ShortName) {
    if (!AskSavingPassword(Utf8ToWide(Title), work.Password)) return;
    work.Password = EncryptString(work.Password);
  }

  // Clears stopped_ at both ends, so an earlier stop can't end the next run. convert_ isn't among
  // choices_ and stays enabled as the stop button.
  const auto setRunning = [this](bool running) {
    running_ = running;
    stopped_ = false;
    convert_->SetCaption(running ? "&Arrêter" : "&Convertir");
    for (TControl* choice : choices_) choice->SetEnabled(!running);
  };
  // Takes the focus before the controls in choices_ are disabled, since one of them may have it.
  convert_->SetFocus();
  remove_->SetEnabled(false);
  setRunning(true);
  work.Run();
  setRunning(false);
  // Documents that failed, or that a stopped run never reached, are in neither list and so remain.
  std::erase_if(sources_, [&](const std::u16string& file) {
    return std::ranges::count(work.Converted, file) || std::ranges::count(work.Unchanged, file);
  });
  list_->SetFocus();
  ShowSources();
  // Empties leftOut_ as it hands it over, so each left-out file is reported once.
  Report(work, std::exchange(leftOut_, {}));
}

}  // namespace

// Each call of the command builds a new form, so the list starts empty every time.
void AddBatchConversionCommand() {
  static const TCommand commands[] = {
      {{cmBatchConversion}, Always, [](const TCommandCall&) { RunModalForm<TBatConvForm>(); }}};
  AddCommands(commands);
}
