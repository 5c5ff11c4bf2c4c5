// The window of the demonstration: a page for each family of controls, and a line that tells what was last done.
#pragma once

#include "ui/framework/forms/DialogForms.h"

class TDemoForm : public TStdDlgForm {
 public:
  TDemoForm();

 protected:
  void DlgButtonClick(TComponent*, int) override { Close(); }

 private:
  void AddMenu();
  TLayout FieldsPage();
  TLayout ListsPage();
  TLayout TextsPage();
  TLayout BarsPage();
  TLayout DialogsPage();

  template <typename T>
  T* Captioned(std::string_view caption) {
    auto* control = new T(this);
    control->SetCaption(caption);
    return control;
  }
  TLayout Action(std::string_view caption, std::function<std::string()> action);
  void Tell(const std::string& what) { last_->SetCaption(what); }

  TLabel* last_ = Captioned<TNonDlgLabel>("Essayez tout, à la souris et au clavier.");
};
