// A list of items, one or several of which are selected.
#pragma once

#include "ui/framework/controls/ItemControl.h"

enum TListBoxStyle : uint8_t { lbStandard, lbOwnerDrawFixed, lbOwnerDrawVariable };

class TListBox : public TItemControl {
  PUBLISHED(TListBox)

 public:
  explicit TListBox(TComponent* owner = nullptr);

  void SetStyle(TListBoxStyle value);
  TListBoxStyle GetStyle() const { return style_; }
  void SetMultiSelect(bool value);  // with Shift and Ctrl
  bool GetMultiSelect() const { return multiSelect_; }
  void SetExtendedSelect(bool value);  // false: every click on a multiple selection adds or removes
  void SetColumns(int value);          // 0: one below the other

  void SetItemIndex(int index) override;
  int GetSelCount();
  bool GetSelected(int index);
  void SetSelected(int index, bool value);
  virtual void SelectAll();
  int GetTopIndex();
  void SetTopIndex(int index);
  int ItemAtPos(POINT point);   // -1 for none
  RECT GetItemRect(int index);  // also of the place behind the last item
  int VisibleRows();
  int CalcTopIndexToShow(int index);  // the nearest top index at which the item is whole
  TWheelKind GetWheelKind() const override { return wkOwn; }

  bool SelectAllKey = false;      // Ctrl+A
  bool ShowClippedHints = false;  // the whole text of an item that the list is too narrow for
  bool EnterIsDblClick = false;
  bool HideFocusRect = false;
  int IndexBeforeClick = -1;  // what was chosen when the left button last went down

 protected:
  bool HasFocusRect() const override { return !HideFocusRect; }
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void DestroyWnd() override;
  void WndProc(TWndMessage& message) override;
  void Dispatch(TWndMessage& message) override;

 private:
  LRESULT Send(UINT message, int wParam = 0, LPARAM lParam = 0);
  void UpdateColumnWidth();
  void UpdateHint(POINT mouse);
  TListBoxStyle style_ = lbStandard;
  bool multiSelect_ = false, extendedSelect_ = true;
  int columns_ = 0;
  std::vector<int> keptSelection_;  // while there is no window
  int keptTop_ = 0;
};

// Every list has a scroll bar in the interface's colours while its items don't fit, and is painted without flicker.
using TListBoxEx = TListBox;
using TNonFlickListBox = TListBox;
