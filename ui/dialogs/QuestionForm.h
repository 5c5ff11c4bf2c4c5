// A dialog that makes its usual controls in a line each, and can be put together by a function.
#pragma once

#include <algorithm>

#include "foundation/graphics/ScreenMeasures.h"
#include "ui/framework/forms/DialogForms.h"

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
  // For a field that belongs to a choice: typing in it or a click makes the choice, the Tab key passes by.
  static void ChooseByUse(TRadioButton* choice, TEdit* field, std::function<void()> changed = {}) {
    field->OnMouseDown = [choice](TControl*, TMouseButton, TShiftState, int, int) { choice->SetChecked(true); };
    field->OnChange = [choice, changed = std::move(changed)](TComponent*) {
      choice->SetChecked(true);
      if (changed) changed();
    };
  }
  // For a choice that a text belongs to: who makes it goes on with the text, whose letters would press buttons else.
  static void EnterWhenChosen(auto* choice, TWinControl* text, std::function<void()> changed = {}) {
    choice->OnClick = [=, changed = std::move(changed)](TComponent*) {
      if (changed) changed();
      if (choice->Focused() && choice->GetChecked()) text->SetFocus();
    };
  }
  // Wrapped to a width in dialog units.
  TLabel* AddText(std::string_view text, int width, bool bold = false) {
    TLabel* label = Label(text);
    if (bold) label->Font.SetStyle(fsBold);
    label->SetAutoSize(false);
    label->SetSize(ScaleDialogUnit(width),
                   MeasureCaption(label->Font, label->GetTextW(), DT_WORDBREAK, ScaleDialogUnit(width)).cy);
    return label;
  }
  TButton* AddButton(std::string_view caption, std::function<void()> click) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    const int text = MeasureCaption(button->Font, button->GetTextW()).cx;
    button->SetSize(std::max(DlgButtons->ButtonWidth, text + ScaleDialogUnit(24)), DlgButtons->ButtonHeight);
    button->OnClick = [click = std::move(click)](TComponent*) { click(); };
    return button;
  }

  using TStdDlgForm::Arrange;
  using TStdDlgForm::InGroup;
  using TStdDlgForm::Label;

 private:
  template <class TBox>
  TBox* Add(std::string_view caption, bool checked) {
    auto* box = new TBox(this);
    box->SetCaption(caption);
    box->SetChecked(checked);
    return box;
  }
};

// While a button has something to do, Enter clicks it; else the dialog's "OK".
inline void MakeDefaultWhileEnabled(TStdDlgForm& form, TButton& button, bool enabled) {
  button.SetEnabled(enabled);
  button.SetDefault(enabled);
  if (TButton* ok = form.DlgButtons->Row[dbOk]) ok->SetDefault(!enabled);
}
