/*
 * Runs the modal dialogs for bookmarks and hyperlinks. The two bookmark forms open each other: the
 * form for a new name can show the list, and the list uses the name form to rename. Renaming and
 * deleting go to the document through doc.Do while the list is still open, whereas a new name or
 * an edited hyperlink goes back to the caller through reference parameters, and only after OK.
 */
#include "ui/dialogs/LinkDialogs.h"

#include "document/model/FieldCodes.h"
#include "formats/Document.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "ui/framework/DialogForms.h"
#include "ui/framework/FileDialogs.h"
#include "ui/framework/MessageBoxes.h"

namespace {

// ---- Bookmarks

constexpr int MaxNameLength = 40;

// Declared ahead because TBookmarkNameForm opens the list, while the list's own form needs
// TBookmarkNameForm.
bool RunBookmarkList(TDoc& doc);  // true when the caret or the selection has moved

// Tells the user what is wrong with it.
bool ValidateBookmarkName(TDoc& doc, const std::u16string& name, const TField* renamed) {
  const std::string quoted = "\"" + WideToUtf8(name) + "\"";
  const auto fit = [](char16_t c) { return c == u'_' || IsCharAlphaNumericW(c); };
  // The tests go from the empty name onwards, and that order matters, since the last one reads
  // name[0]. An empty fault after them means that the name is well formed.
  std::string fault;
  if (name.empty()) {
    fault = "Cette valeur ne peut pas être vide";
  } else if (CompareTextW(name, u"_PictureBullets") == 0) {
    fault = quoted + " est un nom de signet réservé. Veuillez choisir un autre nom.";
  } else if ((name[0] >= u'0' && name[0] <= u'9') || !std::ranges::all_of(name, fit)) {
    // A digit is refused in the first place only: "1er" fails, "partie_1" passes.
    fault =
        "Le nom d'un signet ne peut pas commencer par un chiffre, et il ne peut contenir que des lettres, des "
        "chiffres, "
        "et des tirets de soulignement.";
  }
  if (!fault.empty()) {
    ShowMessageBox(fault, bkInformation, bbOk);
    return false;
  }
  const TField* other = doc.FindBookmark(name);
  // A bookmark that keeps its name while being renamed finds itself, which is no clash. For a new
  // bookmark renamed is null, so whatever is found counts as one.
  if (!other || other == renamed) return true;
  doc.LastBookmark = other->Code;  // the control board marks it
  Host().RequestUIUpdate();
  // The existing bookmark is previewed in the document while the question is open, and the preview
  // is cancelled whatever the answer.
  doc.StartPreview(doc.GetFieldRange(*other), true);
  doc.PreviewStep();
  const TModalResult answer = ShowMessageBox(
      "Le signet " + quoted + " existe déjà.\rVoulez-vous supprimer au préalable le signet existant " + quoted + " ?",
      bkConfirmation, bbYes | bbNo);
  doc.CancelPreview();
  // Yes only lets the name pass; nothing is deleted in this function.
  return answer == mrYes;
}

// The name of a new bookmark, or the new name of one.
class TBookmarkNameForm : public TStdDlgForm {
 public:
  // A null renamed stands for a new bookmark. It decides the caption, whether the list is offered,
  // and which bookmark the validation leaves out of account.
  TBookmarkNameForm(TDoc& doc, std::u16string_view name, const TField* renamed) : doc_(doc), renamed_(renamed) {
    SetCaption(renamed ? "Renommer le signet" : "Nouveau signet");
    Name->SetMaxLength(MaxNameLength);
    Name->SetWidth(ScaleDialogUnit(300));
    Name->SetTextW(name);
    std::vector<TLayout> rows{Label("&Nom du signet :"), Name};
    // Not offered when renaming, since that form is itself opened from the list, nor when there is
    // nothing to list.
    if (!renamed && !doc.GetBookmarkNames().empty()) {
      auto* others = new TButton(this);
      others->SetCaption("&Signets existants...");
      others->OnClick = [this](TComponent*) {
        if (RunBookmarkList(doc_)) ModalResult = mrCancel;  // the caret has left the place
      };
      rows.push_back(others);
    }
    Arrange(InColumn(std::move(rows)));
    SetActiveControl(Name);
  }
  bool ValidateFields() override {
    // Focus is set before the check, so that a refused name can be corrected at once.
    Name->SetFocus();
    return ValidateBookmarkName(doc_, Name->GetTextW(), renamed_);
  }

  TEdit* const Name = new TEdit(this);

 private:
  TDoc& doc_;
  const TField* const renamed_;
};

// Renaming and deleting are done at once; OK goes to the chosen one.
class TBookmarkListForm : public TStdDlgForm {
 public:
  explicit TBookmarkListForm(TDoc& doc) : doc_(doc) {
    SetCaption("Signets");
    DlgButtons->OkCaption = "&Atteindre";
    List->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(220));
    List->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbOk]->Click(); };
    Arrange(InRow({List, InColumn({AddButton("&Renommer...", &TBookmarkListForm::Rename),
                                   AddButton("&Supprimer", &TBookmarkListForm::Delete)})}));
    Fill(0);
    SetActiveControl(List);
  }
  TListBox* const List = new TListBox(this);
  bool Changed = false;

 private:
  TButton* AddButton(const char* caption, void (TBookmarkListForm::*action)(TField&)) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetSize(ScaleDialogUnit(100), ScaleDialogUnit(25));
    // The bookmark is looked up by the selected text at each click; with nothing found, as in an
    // empty list, the click does nothing.
    button->OnClick = [this, action](TComponent*) {
      if (TField* bookmark = doc_.FindBookmark(List->GetSelectedTextW())) (this->*action)(*bookmark);
    };
    return button;
  }
  void Fill(int index) {
    List->Items.Clear();
    for (const std::u16string& name : doc_.GetBookmarkNames()) List->Items.AddW(name);
    // Keeps the index within the list: after the last of three entries is deleted, index 2 becomes
    // min(2, 1) = 1. An empty list gives -1, no selection.
    List->SetItemIndex(std::min(index, List->Items.Count() - 1));
  }
  void Rename(TField& bookmark) {
    TBookmarkNameForm form(doc_, bookmark.Code, &bookmark);
    if (form.ShowModal() != mrOk) return;
    doc_.Do.EditField(bookmark, form.Name->GetTextW());
    Changed = true;
    Fill(0);
    // The entry is searched for by the bookmark's Code after the edit, since a new name may stand
    // at another place in the list.
    List->SetItemIndex(List->Items.IndexOfW(bookmark.Code));
  }
  void Delete(TField& bookmark) {
    // A copy of the name is handed over, so that the argument does not refer to text inside the
    // field being deleted.
    doc_.Do.DeleteMark(std::u16string(bookmark.Code));
    Changed = true;
    // The index is read before Fill clears the list, so the selection stays on the same row or
    // moves up to the last one.
    Fill(List->GetItemIndex());
  }
  TDoc& doc_;
};

bool RunBookmarkList(TDoc& doc) {
  // Remembered because the position may change without a jump, for instance through a deletion
  // made in the list and then closed with Cancel. The comparison at the end reports that as well.
  const auto place = std::pair(doc.Caret, doc.Selection);
  TBookmarkListForm form(doc);
  const bool went = form.ShowModal() == mrOk && doc.GoToBookmark(form.List->GetSelectedTextW(), true);
  // Checked once after the form closes, however many bookmarks were renamed or deleted, and also
  // after Cancel, because those edits are already made.
  if (form.Changed) doc.CheckBrokenHyperlinks();
  return went || place != std::pair(doc.Caret, doc.Selection);
}

// ---- Hyperlinks

class THyperlinkForm : public TStdDlgForm {
 public:
  THyperlinkForm(TDoc& doc, std::string_view title, const THyperlink& link, const std::optional<std::u16string>& text);
  bool ValidateFields() override;
  THyperlink GetLink() const;
  std::u16string GetShownText() const;

 private:
  TEdit* AddField(std::u16string_view text);
  TEdit *text_, *target_, *tip_;
  TComboBox* anchor_;
};

THyperlinkForm::THyperlinkForm(TDoc& doc, std::string_view title, const THyperlink& link,
                               const std::optional<std::u16string>& text) {
  SetCaption(title);
  // Without a text the link is put on the selection: the field then shows a placeholder and is
  // disabled.
  text_ = AddField(text.value_or(u"(la sélection)"));
  text_->SetEnabled(text.has_value());
  target_ = AddField(link.Target);
  target_->Hint = "Une page web, une adresse de messagerie ou un fichier. Vide pour un signet de ce document.";
  tip_ = AddField(link.Tooltip);
  anchor_ = new TComboBox(this);
  for (const std::u16string& name : doc.GetBookmarkNames()) anchor_->Items.AddW(name);
  anchor_->SetTextW(link.Anchor);
  auto* browse = new TButton(this);
  browse->SetCaption("&Parcourir...");
  browse->OnClick = [this](TComponent*) {
    TOpenDialog dialog;
    dialog.Title = "Fichier à lier";
    dialog.Filter = "Tous les fichiers|*.*";
    if (dialog.Execute()) target_->SetTextW(dialog.FileName);
  };
  Arrange(
      InGrid(2, {Label("&Texte affiché :"), text_, Label("&Adresse :"), InRow({TLayout(target_).Widening(), browse}),
                 Label("&Signet :"), anchor_, Label("&Info-bulle :"), tip_}));
  SetActiveControl(target_);
}

TEdit* THyperlinkForm::AddField(std::u16string_view text) {
  auto* field = new TEdit(this);
  field->SetWidth(ScaleDialogUnit(320));
  field->SetTextW(text);
  return field;
}

// Target and anchor lose their outer spaces, so an entry of spaces alone counts as empty in
// ValidateFields; the tooltip stays as typed.
THyperlink THyperlinkForm::GetLink() const {
  THyperlink link{target_->GetTextW(), anchor_->GetTextW(), tip_->GetTextW()};
  TrimSpacesW(link.Target);
  TrimSpacesW(link.Anchor);
  return link;
}

// A link without a text shows where it leads.
std::u16string THyperlinkForm::GetShownText() const {
  if (!text_->GetTextW().empty()) return text_->GetTextW();
  // The target comes first: with no text and no target, an anchor "Annexe" is shown as "Annexe".
  return GetLink().Target.empty() ? GetLink().Anchor : GetLink().Target;
}

bool THyperlinkForm::ValidateFields() {
  // One of the two is enough, as a bookmark of this document needs no target.
  if (!GetLink().Target.empty() || !GetLink().Anchor.empty()) return true;
  target_->SetFocus();
  ShowWarning("Tapez l'adresse de l'hyperlien, ou choisissez un signet.");
  return false;
}

}  // namespace

// On entry name is the proposal; it is overwritten only after OK. Going to the list and moving the
// caret from there cancels the form, so the result is then false.
bool AskBookmarkName(TDoc& doc, std::u16string& name) {
  TBookmarkNameForm form(doc, name, nullptr);
  if (form.ShowModal() != mrOk) return false;
  name = form.Name->GetTextW();
  return true;
}

void ShowBookmarks(TDoc& doc) { RunBookmarkList(doc); }

bool EditHyperlink(TDoc& doc, std::string_view title, THyperlink& link, std::optional<std::u16string>& text) {
  THyperlinkForm form(doc, title, link, text);
  if (form.ShowModal() != mrOk) return false;
  link = form.GetLink();
  // An absent text stays absent, which keeps the placeholder for the selection from reaching the
  // caller.
  if (text) text = form.GetShownText();
  return true;
}
