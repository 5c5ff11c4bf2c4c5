// Styles are taken over from another document.
#include "commands/CommandHost.h"
#include "editing/Actions.h"
#include "editing/formatting/ForeignStyles.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/formatting/StyleDialogs.h"
#include "ui/docwindow/DocPreviewer.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// Lets the user pick a source document and tick some of its styles, then merges them into the open
// document. Choosing an entry or browsing for a file leads to ShowStyles, which sets Source and
// Styles together and refills the check list, so that row i is style i of Styles. Styles is only
// borrowed, from another open document or from file_ inside the form, so the form has to live
// until ExecuteImportStylesDialog has used it.
class TImportStylesForm : public TQuestionForm {
 public:
  explicit TImportStylesForm(TDoc& doc) : TQuestionForm("Importer des styles"), doc_(doc) {
    HelpContext = htStyles;
    sources_->SetStyle(csDropDownList);
    sources_->SetWidth(ScaleDialogUnit(260));
    sources_->OnClick = [this](TComponent*) { ShowStyles(); };
    list_->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(260));
    Arrange(InColumn({Label("À partir &de :"),
                      InRow({TLayout(sources_).Widening(), AddButton("&Parcourir...", [this] { Browse(); })}),
                      Label("&Styles :"), TLayout(list_).Widening(), list_->AddSelectAllBox()}));
    for (const std::u16string& path : ListStyleSources ? ListStyleSources() : std::vector<std::u16string>()) {
      if (path != doc.FileName) Offer(path);
    }
    const std::u16string& last = LastChoices.ImportStylesFile;
    sources_->SetItemIndex(GetFileInfo(last).Exists && last != doc.FileName ? Offer(last) : 0);
    ShowStyles();
  }

  const TStyleList* Styles = nullptr;  // of the source
  std::u16string Source;

  // Rows are added in the order of Styles, so these indexes serve unchanged as info.Requested.
  std::vector<int> GetChosen() const {
    std::vector<int> chosen;
    for (int i = 0; i < list_->Items.Count(); i++) {
      if (list_->GetChecked(i)) chosen.push_back(i);
    }
    return chosen;
  }

 private:
  // Gives the row of a path and appends it if it is new: with two paths known, the second gives 1
  // and a third is added as 2. Rows and paths_ run in parallel, so neither may be sorted or cut
  // alone.
  int Offer(const std::u16string& path) {
    const auto index = static_cast<int>(std::ranges::find(paths_, path) - paths_.begin());
    if (index == std::ssize(paths_)) sources_->Items.AddW(ExtractFileName(paths_.emplace_back(path)));
    return index;
  }

  void Browse() {
    TExOpenDialog dialog;
    dialog.Title = "Importer des styles";
    dialog.Filter = DocumentFilter();
    if (!dialog.Execute()) return;
    sources_->SetItemIndex(Offer(dialog.FileName));
    ShowStyles();
    // Styles is also null when the user has picked the very document that the styles are meant
    // for.
    if (!Styles) ShowError("Impossible de lire les styles du fichier " + Quoted(Source) + ".");
  }

  const TStyleList* ReadStyles() {
    for (const TDoc* open : CommandHost.Documents()) {
      // An open document is read from memory, so its unsaved styles count. The target itself gives
      // null.
      if (open->FileName == Source) return open == &doc_ ? nullptr : &open->Styles;
    }
    return file_.Load(Source) ? &file_.Doc->Styles : nullptr;
  }

  // At first those are checked that the document doesn't have.
  void ShowStyles() {
    if (sources_->GetItemIndex() < 0) return;
    Source = paths_[static_cast<size_t>(sources_->GetItemIndex())];
    Styles = ReadStyles();
    list_->Items.Clear();
    for (int i = 0; Styles && i < Styles->Count(); i++) {
      list_->Items.AddW((*Styles)[i]->DisplayName);
      // Rows show DisplayName, but StoredName decides whether the document has the style.
      list_->SetChecked(i, doc_.Styles.IndexOfName((*Styles)[i]->StoredName) < 0);
    }
  }

  TDoc& doc_;
  TComboBox* const sources_ = new TComboBox(this);
  TCheckListBox* const list_ = new TCheckListBox(this);
  std::vector<std::u16string> paths_;
  TDocPreviewer file_;
};

TReplaceAnswer AskReplace(std::u16string_view name) {
  const TModalResult answer =
      ShowMessageBox("Voulez-vous remplacer le style \"" + WideToUtf8(name) +
                         "\" présent dans la liste par le style correspondant de la liste source ?",
                     bkConfirmation, bbYes | bbNo | bbYesToAll | bbNoToAll | bbCancel);
  // Whatever isn't one of the four answers counts as cancelling.
  return answer == mrYes        ? raYes
         : answer == mrNo       ? raNo
         : answer == mrYesToAll ? raYesToAll
         : answer == mrNoToAll  ? raNoToAll
                                : raCancel;
}

}  // namespace

void ExecuteImportStylesDialog(TDoc& doc) {
  TImportStylesForm form(doc);
  // A checked row exists only where Styles was read, so Styles can't be null below.
  if (form.ShowModal() != mrOk || form.GetChosen().empty()) return;
  LastChoices.ImportStylesFile = form.Source;
  const TStyleList styles = WithOwnLists(doc, *form.Styles);
  TImportStylesInfo info(styles);
  info.Requested = form.GetChosen();
  info.ReplaceExisting = true;
  info.Ask = AskReplace;
  TStyleChange change(doc.Styles);
  // Without a successful import nothing is handed to the document.
  if (!change.Styles.ImportStyles(info)) return;
  // The imported styles have to be marked before the change is moved away.
  for (const int index : info.Imported) change.Changed(index);
  doc.Do.ModifyStyles(std::move(change));
}
