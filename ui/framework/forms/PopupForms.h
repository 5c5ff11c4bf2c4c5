// Forms that open over the others without being dialogs.
#pragma once

#include "ui/framework/forms/DialogForms.h"

// A form without title bar: a line round it, and whatever shadow the desktop gives to menus.
class TShadowedForm : public TForm {
 public:
  explicit TShadowedForm(TComponent* owner = nullptr);

 protected:
  void CreateParams(TCreateParams& params) override;
};

// Made with new: it frees itself as soon as the user goes elsewhere.
class TPopupStayOnTopForm : public TShadowedForm {
 public:
  explicit TPopupStayOnTopForm(TComponent* owner = nullptr);

 protected:
  void Dispatch(TWndMessage& message) override;
};

// A dialog that stays while the user works in the main window. It is placed there once, then left where it is.
class TFloatingNonModalForm : public TStdDlgForm {
 public:
  explicit TFloatingNonModalForm(std::string_view title);
  void ShowPlaced(TWinControl& focus);

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;  // "Fermer" hides it

 private:
  bool placed_ = false;
};
