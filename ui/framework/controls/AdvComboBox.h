// A combo box for choices that act at once (fonts, styles), and the preview that hangs beside its open list.
#pragma once

#include <optional>

#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/forms/Hints.h"

// Up and Down open the list. An item counts only when the list is closed on it: moving through it tells nobody, and
// Escape leaves everything as it was.
class TAdvComboBox : public TComboBox {
  PUBLISHED(TAdvComboBox)

 public:
  using TComboBox::TComboBox;
  TNotifyEvent OnCloseUp;

 protected:
  void DropDown() override;
  void KeyDown(WORD& key, TShiftState shift) override;
  void Dispatch(TWndMessage& message) override;
};

// Belongs to the combo box and takes over its OnDropDown and OnCloseUp. Sizes are pixels.
class TComboBoxHint : public THintWindow {
 public:
  // onPaintItem draws the combo box's current item on the Canvas of its sender, this window.
  TComboBoxHint(TAdvComboBox* combo, int width, int height, TNotifyEvent onPaintItem);
  ~TComboBoxHint() override;

  TAdvComboBox* const Combo;
  TNotifyEvent OnPaintItem;
  int HintWidth, HintHeight;
  void ShowHint();
  void HideHint();

 protected:
  void Paint() override;

 private:
  void FollowList();
  std::optional<std::pair<int, std::u16string>> shownChoice_;  // its entry, and what is typed
  bool shown_ = false;
  std::function<void()> idleBefore_;
};
