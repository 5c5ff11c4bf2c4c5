// A dialog so small that one function makes it, shows it and reads its answers.
#pragma once

#include <algorithm>

#include "ui/framework/DialogForms.h"

class TQuestionForm : public TStdDlgForm {
 public:
  explicit TQuestionForm(std::string_view title) { SetCaption(title); }

  TUpDownEdit* AddNumber(int value, int min, int max, std::string_view unit = {}) {
    auto* field = new TUpDownEdit(this);
    field->SetSepDigits(0);
    field->SetTailString(unit);
    field->Increment = 1;
    field->Min = min;
    field->Max = max;
    field->SetValue(std::clamp(value, min, max));
    return field;
  }
  TRadioButton* AddChoice(std::string_view caption, bool checked = false) {
    return Add<TRadioButton>(caption, checked);
  }
  TCheckBox* AddCheck(std::string_view caption, bool checked = false) { return Add<TCheckBox>(caption, checked); }

  using TStdDlgForm::Arrange;
  using TStdDlgForm::InGroup;
  using TStdDlgForm::Label;

 private:
  template <class TButtonKind>
  TButtonKind* Add(std::string_view caption, bool checked) {
    auto* box = new TButtonKind(this);
    box->SetCaption(caption);
    box->SetChecked(checked);
    return box;
  }
};
