/*
 * Runs a one-field dialog built on TStdDlgForm. The caller's string is written only after
 * ShowModal gives mrOk, for which the text must have passed ValidateFields; a cancelled dialog
 * leaves it as it was.
 */
#include "ui/framework/dialogs/StringPrompt.h"

#include "foundation/graphics/ScreenMeasures.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

class TPromptForm : public TStdDlgForm {
 public:
  TPromptForm(std::u16string_view text, const TStringPrompt& prompt) : prompt_(prompt) {
    SetCaption(prompt.Title);
    HelpContext = prompt.HelpContext;
    Field->SetMaxLength(prompt.MaxLength);
    Field->SetWidth(ScaleDialogUnit(300));
    Field->SetTextW(text);
    Arrange(InColumn({Label(prompt.Label), Field}));
    SetActiveControl(Field);
  }

  bool ValidateFields() override {
    Field->SetFocus();
    if (prompt_.Validate) return prompt_.Validate(Field->GetTextW());
    if (Field->GetTextW().empty()) ShowInfo("Cette valeur ne peut pas être vide");
    return !Field->GetTextW().empty();
  }

  TEdit* const Field = new TEdit(this);

 private:
  // Not a copy: the prompt has to outlive the form, as it does in PromptForString.
  const TStringPrompt& prompt_;
};

}  // namespace

bool PromptForString(std::u16string& text, const TStringPrompt& prompt) {
  TPromptForm form(text, prompt);
  if (form.ShowModal() != mrOk) return false;
  text = form.Field->GetTextW();
  return true;
}
