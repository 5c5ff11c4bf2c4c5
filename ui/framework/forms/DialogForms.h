// What the dialogs are made from: TFormEx checks its number fields before it closes, TStdDlgForm has the row of buttons
// "OK", "Appliquer", "Annuler" and arranges its controls.
//
//   class TZoomForm : public TStdDlgForm { ... };
//   if (form.ShowModal() == mrOk) ...
#pragma once

#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/ValEdits.h"
#include "ui/framework/dialogs/DialogLayout.h"

class TFormEx : public TForm {
  PUBLISHED(TFormEx)

 public:
  explicit TFormEx(TComponent* owner = nullptr);
  // False when a field holds something that can't be; the user has been told.
  virtual bool ValidateFields();

  int HelpContext = 0;  // the topic that F1 shows; 0 for none

 protected:
  void Dispatch(TWndMessage& message) override;
  bool validated_ = false;  // by the click that is closing the form
};

enum TDlgButtonKind : uint8_t { dbOk, dbApply, dbCancel, DlgButtonCount };

class TDlgButton : public TButton {
 public:
  TDlgButton(TComponent* owner, TDlgButtonKind kind) : TButton(owner), Kind(kind) {}
  const TDlgButtonKind Kind;
};

// The row at the bottom right. After a change, or when the window has another size: CreateButtons.
class TDlgButtons : public TComponent {
  PUBLISHED(TDlgButtons)

 public:
  explicit TDlgButtons(TForm* form);
  void CreateButtons();
  int GetRowWidth() const;

  int ButtonWidth, ButtonHeight, RightMargin, BottomMargin, Gap;  // pixels
  uint8_t Buttons = 1 << dbOk | 1 << dbCancel;                    // a set
  std::string OkCaption = "OK";
  std::function<void(TComponent* sender, int button)> OnClick;
  int LastClicked = -1;
  std::array<TDlgButton*, DlgButtonCount> Row = {};
  // The dialog's own buttons: at the left end of the row, and a wizard's "Retour" before the others.
  std::vector<TButton*> AtLeft;
  TButton* Back = nullptr;

 private:
  TForm& form_;
};

class TStdDlgForm : public TFormEx {
  PUBLISHED(TStdDlgForm)

 public:
  explicit TStdDlgForm(TComponent* owner = nullptr);
  TDlgButtons* const DlgButtons;
  // The size of the window when it shows all. On a screen that is smaller, what stands above the buttons scrolls.
  SIZE GetFullSize() const { return fullSize_; }

 protected:
  // After a button's own click; also what a double click on a list can be given to: it then closes the dialog.
  virtual void DlgButtonClick(TComponent* sender, int button);

  // Puts the controls in their places and gives the window its size.
  void Arrange(TLayout layout);
  TLabel* Label(std::string_view text);
  TLayout InGroup(std::string_view title, TLayout inside);

  void Dispatch(TWndMessage& message) override;

 private:
  void FitScreen(SIZE contents);
  void PlaceAll();
  void ScrollTo(TControl& control);
  std::unique_ptr<TLayout> layout_;
  TScrollBox* scroller_ = nullptr;
  SIZE fullSize_;
  POINT smallest_;  // the size below which controls would be cut
};

// Shows a new form of the class; true for OK.
template <typename T>
bool RunModalForm() {
  T form;
  return form.ShowModal() == mrOk;
}
