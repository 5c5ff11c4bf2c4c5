// A field or a chosen item with a list that drops down.
#pragma once

#include "ui/framework/controls/ItemControl.h"

enum TComboBoxStyle : uint8_t { csDropDown, csSimple, csDropDownList, csOwnerDrawFixed, csOwnerDrawVariable };

class TComboBox : public TItemControl {
  PUBLISHED(TComboBox)

 public:
  explicit TComboBox(TComponent* owner = nullptr);

  TComboBoxStyle GetStyle() const { return style_; }
  void SetStyle(TComboBoxStyle value);
  bool IsEditBox() const { return style_ == csDropDown || style_ == csSimple; }
  bool GetDroppedDown() const;
  void SetDroppedDown(bool value);
  void SelectAll();                                 // of the field
  void ReplaceEditTextW(std::u16string_view text);  // what is selected in the field
  void Clear();                                     // text and items
  HWND EditWindow = nullptr;
  int DropDownCount = 30;  // rows of the list, at most

  TNotifyEvent OnChange;  // another text, or another item was chosen
  TNotifyEvent OnDropDown;
  TNotifyEvent OnPaste;
  TWheelKind GetWheelKind() const override { return GetDroppedDown() ? wkOwn : wkNone; }

 protected:
  virtual void Change();
  virtual void DropDown();
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;

 private:
  static LRESULT EditWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  bool EditMessage(TWndMessage& message);  // true when nothing is left to do
  void HandleNotification(WORD code);
  void Choose();

  TComboBoxStyle style_ = csDropDown;
  WNDPROC editProc_ = nullptr;
  int trackedIndex_ = -1;  // chosen with the keys while the list is open
  bool cancelled_ = false;
};
