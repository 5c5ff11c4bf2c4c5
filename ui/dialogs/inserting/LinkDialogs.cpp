/*
 * Asks for the target, anchor, tooltip and shown text of a hyperlink in a modal form.
 * EditHyperlink fills the form from the caller's values and writes them back after OK; on Cancel
 * they stay as they were. The form accepts a link if it has a target or an anchor, and both are
 * trimmed before they are tested or returned. Without an optional text, the link is put on the
 * selection and its text can't be edited.
 */
#include "ui/dialogs/inserting/LinkDialogs.h"

#include "document/model/FieldCodes.h"
#include "editing/fields/BookmarkNames.h"
#include "formats/Document.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/inserting/BookmarkDialogs.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

class THyperlinkForm : public TStdDlgForm {
 public:
  THyperlinkForm(TDoc& doc, std::string_view title, const THyperlink& link, const std::optional<std::u16string>& text);
  bool ValidateFields() override;
  THyperlink GetLink() const;
  std::u16string GetShownText() const;

 private:
  TEdit* AddField(std::u16string_view text);
  TEdit *text_, *target_, *anchor_, *tip_;
};

THyperlinkForm::THyperlinkForm(TDoc& doc, std::string_view title, const THyperlink& link,
                               const std::optional<std::u16string>& text) {
  HelpContext = htHyperlinks;
  SetCaption(title);
  // The placeholder is never returned as text: EditHyperlink asks for the shown text only if the
  // caller gave one.
  text_ = AddField(text.value_or(u"(la sélection)"));
  text_->SetEnabled(text.has_value());
  target_ = AddField(link.Target);
  target_->Hint = "Une page Web, une adresse email ou un fichier. Laissez vide pour un signet de ce document.";
  tip_ = AddField(link.Tooltip);
  anchor_ = AddField(link.Anchor);
  auto* choose = new TButton(this);
  choose->SetCaption("Si&gnets...");
  // With no bookmarks there is nothing to choose, but a name can still be typed.
  choose->SetEnabled(!GetBookmarkNames(doc).empty());
  choose->OnClick = [this, &doc](TComponent*) {
    // The chooser starts from the name in the box, and the box changes only when a bookmark is
    // chosen.
    std::u16string name = anchor_->GetTextW();
    if (ShowBookmarkChooser(doc, name)) anchor_->SetTextW(name);
  };
  auto* browse = new TButton(this);
  browse->SetCaption("&Parcourir...");
  browse->FitCaption();
  // Taken after FitCaption, so that both buttons have the width that "Parcourir..." needs.
  choose->SetWidth(browse->GetWidth());
  browse->OnClick = [this](TComponent*) {
    TOpenDialog dialog;
    dialog.Title = "Fichier à lier";
    dialog.Filter = "Tous les fichiers|*.*";
    if (dialog.Execute()) target_->SetTextW(dialog.FileName);
  };
  Arrange(
      InGrid(2, {Label("&Texte affiché :"), text_, Label("&Adresse :"), InRow({TLayout(target_).Widening(), browse}),
                 Label("&Signet :"), InRow({TLayout(anchor_).Widening(), choose}), Label("&Infobulle :"), tip_}));
  SetActiveControl(target_);
}

TEdit* THyperlinkForm::AddField(std::u16string_view text) {
  auto* field = new TEdit(this);
  field->SetWidth(ScaleDialogUnit(320));
  field->SetTextW(text);
  return field;
}

// Spaces round the target and the anchor are dropped, so a box of spaces counts as empty. The
// tooltip is kept as typed.
THyperlink THyperlinkForm::GetLink() const {
  THyperlink link{target_->GetTextW(), anchor_->GetTextW(), tip_->GetTextW()};
  TrimSpacesW(link.Target);
  TrimSpacesW(link.Anchor);
  return link;
}

// A link without a text shows where it leads.
std::u16string THyperlinkForm::GetShownText() const {
  // The text isn't trimmed: spaces alone are a text. If the box is empty, the target goes before
  // the anchor.
  if (!text_->GetTextW().empty()) return text_->GetTextW();
  return GetLink().Target.empty() ? GetLink().Anchor : GetLink().Target;
}

// Tests the trimmed values, the same that GetLink returns, and puts the focus where the address is
// missing.
bool THyperlinkForm::ValidateFields() {
  if (!GetLink().Target.empty() || !GetLink().Anchor.empty()) return true;
  target_->SetFocus();
  ShowWarning("Tapez l'adresse de l'hyperlien, ou choisissez un signet.");
  return false;
}

}  // namespace

bool EditHyperlink(TDoc& doc, std::string_view title, THyperlink& link, std::optional<std::u16string>& text) {
  THyperlinkForm form(doc, title, link, text);
  if (form.ShowModal() != mrOk) return false;
  link = form.GetLink();
  // "notes@2024.rtf" beside the document is no address.
  const bool beside = link.Target.find(u'/') == link.Target.npos && link.Target.find(u'@') != link.Target.npos;
  if (beside && GetFileInfo(ExtractFilePath(doc.FileName) + link.Target).Exists) link.Target.insert(0, u"./");
  if (text) text = form.GetShownText();
  return true;
}
