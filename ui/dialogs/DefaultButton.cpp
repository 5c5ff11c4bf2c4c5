/*
 * Adds a button that checks the dialog's fields, hands the question and apply to
 * DefaultTemplateChanger and, if that answers true, clicks OK; as long as no changer is set,
 * dialogs stay without the button.
 */
#include "ui/dialogs/DefaultButton.h"

#include "ui/framework/forms/DialogForms.h"

bool (*DefaultTemplateChanger)(std::string_view, const std::function<void(TDoc&)>&) = nullptr;

void AddDefaultButton(TStdDlgForm& form, std::string_view question, std::function<void(TDoc&)> apply) {
  if (!DefaultTemplateChanger) return;
  auto* button = new TButton(&form);
  button->SetCaption("Par défaut...");
  form.DlgButtons->AtLeft.push_back(button);
  form.DlgButtons->CreateButtons();
  button->OnClick = [&form, question = std::string(question), apply = std::move(apply)](TComponent*) {
    if (form.ValidateFields() && DefaultTemplateChanger(question, apply)) form.DlgButtons->Row[dbOk]->Click();
  };
}
