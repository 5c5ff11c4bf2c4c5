// Push buttons, check boxes, radio buttons, and the frame that groups controls.
#pragma once

#include "ui/framework/core/CustomControl.h"
#include "ui/framework/forms/Forms.h"

class TButtonControl : public TWinControl {
  PUBLISHED(TButtonControl)

 public:
  explicit TButtonControl(TComponent* owner = nullptr);

 protected:
  void WndProc(TWndMessage& message) override;
  void Dispatch(TWndMessage& message) override;
  virtual void ButtonClicked() { Click(); }
  // Alt and the underlined letter (or the letter alone, where nothing is typed).
  virtual void MnemonicPressed() { SetFocus(); }

 private:
  bool clicksDisabled_ = false;  // while a press moves the focus here
};

class TButton : public TButtonControl {
  PUBLISHED(TButton)

 public:
  explicit TButton(TComponent* owner = nullptr);

  // Enter clicks the default button, unless another push button has the focus; Escape the cancel button.
  bool GetDefault() const { return default_; }
  void SetDefault(bool value);
  bool Cancel = false;
  TModalResult ModalResult = mrNone;  // what a click leaves the form with
  bool InDialogKey = false;           // the click comes from Enter or Escape

  void FitCaption();  // becomes as wide as its caption needs, if it is narrower
  void Click() override;

 protected:
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;
  void MnemonicPressed() override { Click(); }

 private:
  bool default_ = false;
  bool active_ = false;  // drawn as the one that Enter clicks
};

// Check boxes and radio buttons are as large as their text.
class TCheckRadBox : public TButtonControl {
  PUBLISHED(TCheckRadBox)

 public:
  explicit TCheckRadBox(TComponent* owner = nullptr);
  void AdjustSize();
  void EndLoading() override;

 protected:
  void Dispatch(TWndMessage& message) override;
};

enum TCheckBoxState : uint8_t { cbUnchecked, cbChecked, cbGrayed };

class TCheckBox : public TCheckRadBox {
  PUBLISHED(TCheckBox)

 public:
  explicit TCheckBox(TComponent* owner = nullptr) : TCheckRadBox(owner) { SetTabStop(true); }

  bool AllowGrayed = false;  // the user may choose the third state too
  TCheckBoxState GetState() const { return state_; }
  void SetState(TCheckBoxState value);
  bool GetChecked() const { return state_ == cbChecked; }
  void SetChecked(bool value) { SetState(value ? cbChecked : cbUnchecked); }
  void Toggle();
  void Click() override;
  bool IsEditable() const override { return true; }

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void ButtonClicked() override { Toggle(); }
  void MnemonicPressed() override;

 private:
  TCheckBoxState state_ = cbUnchecked;
};

class TRadioButton : public TCheckRadBox {
  PUBLISHED(TRadioButton)

 public:
  explicit TRadioButton(TComponent* owner = nullptr) : TCheckRadBox(owner) {}
  void SetParent(TWinControl* parent) override;

  bool GetChecked() const { return checked_; }
  void SetChecked(bool value);  // the others in the same parent give way
  bool IsEditable() const override { return true; }

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;
  void ButtonClicked() override { SetChecked(true); }
  void MnemonicPressed() override;

 private:
  std::vector<TRadioButton*> Group();  // with itself, in the order of the Tab key
  void UpdateTabStops();
  void ChooseNeighbour(bool next);
  bool checked_ = false;
};

class TGroupBox : public TCustomControl {
  PUBLISHED(TGroupBox)

 public:
  explicit TGroupBox(TComponent* owner = nullptr);

 protected:
  void AlignControls(TControl* moved, RECT& rect) override;
  void Paint() override;
  void Dispatch(TWndMessage& message) override;
};
