// A list with a check box in front of every item.
#pragma once

#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/ListBox.h"

class TCheckListBox : public TListBox {
 public:
  explicit TCheckListBox(TComponent* owner = nullptr);

  // The states belong to the places in the list, not to the items. cbGrayed counts as checked.
  TCheckBoxState GetState(int index) const;
  void SetState(int index, TCheckBoxState state);
  bool GetChecked(int index) const { return GetState(index) != cbUnchecked; }
  void SetChecked(int index, bool checked) { SetState(index, checked ? cbChecked : cbUnchecked); }
  void ToggleCheck(int index);  // as the user does
  void SelectAll() override;    // every item takes the opposite of the first one's check

  // The box "tout sélectionner", which follows the items. Arrange it below the list.
  TCheckBox* AddSelectAllBox();

  TNotifyEvent OnClickCheck;  // the user has changed checks

 protected:
  void DrawItem(int index, const RECT& rect, UINT state) override;
  void KeyPress(char16_t& key) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  void SetRange(int first, int last, const std::function<bool(int index)>& checked);
  void SyncSelectAllBox();

  std::vector<TCheckBoxState> states_;
  TCheckBox* selectAll_ = nullptr;
  bool syncing_ = false;
  int anchor_ = -1;  // the item clicked before
};
