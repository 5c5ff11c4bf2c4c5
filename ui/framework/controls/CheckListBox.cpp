/*
 * Puts a check box before the items of a list box, holds their states in a vector by item index,
 * and can tie them to a separate select-all box. Clicks and the space bar end in ToggleCheck or
 * SetRange, after which OnClickCheck fires; setting states from code doesn't fire it here. The
 * select-all box and the items update each other, and syncing_ keeps one direction from setting
 * off the other.
 */
#include "ui/framework/controls/CheckListBox.h"

#include "foundation/core/ValueScope.h"
#include "platform/Look.h"

namespace {
int StripWidth() { return LookPixels(24); }
}  // namespace

TCheckListBox::TCheckListBox(TComponent* owner) : TListBox(owner) {
  SetStyle(lbOwnerDrawFixed);
  SetItemHeight(LookPixels(22));
}

TCheckBoxState TCheckListBox::GetState(int index) const {
  // A negative index turns into a huge size_t and so counts as unchecked, like an index past the
  // end.
  return static_cast<size_t>(index) < states_.size() ? states_[static_cast<size_t>(index)] : cbUnchecked;
}

void TCheckListBox::SetState(int index, TCheckBoxState state) {
  if (index < 0) return;
  // The vector grows on demand and never shrinks here; items skipped on the way become unchecked.
  states_.resize(std::max(states_.size(), static_cast<size_t>(index) + 1), cbUnchecked);
  states_[static_cast<size_t>(index)] = state;
  Invalidate();
  SyncSelectAllBox();
}

void TCheckListBox::SetRange(int first, int last, const std::function<bool(int index)>& checked) {
  {
    // While this is set, SyncSelectAllBox returns at once. Otherwise checking three items through
    // the select-all box would fail after the first: one of three is checked, the box would be
    // cleared, and the callback would read unchecked for the rest.
    const TValueScope once(syncing_, true);
    for (int i = first; i <= last; i++) SetChecked(i, checked(i));
  }
  SyncSelectAllBox();
}

void TCheckListBox::ToggleCheck(int index) {
  SetChecked(index, !GetChecked(index));
  Fire(OnClickCheck, this);
}

void TCheckListBox::SelectAll() {
  // The first item decides for the whole list, and is read before the loop changes it.
  SetRange(0, Items.Count() - 1, [checked = !GetChecked(0)](int) { return checked; });
}

TCheckBox* TCheckListBox::AddSelectAllBox() {
  selectAll_ = new TCheckBox(GetOwner());
  selectAll_->SetCaption("tout sélectionner");
  selectAll_->OnClick = [this](TComponent*) {
    if (syncing_) return;
    SetRange(0, Items.Count() - 1, [this](int) { return selectAll_->GetChecked(); });
    Fire(OnClickCheck, this);
  };
  SyncSelectAllBox();
  return selectAll_;
}

void TCheckListBox::SyncSelectAllBox() {
  if (!selectAll_ || syncing_) return;
  // SetChecked below runs the box's OnClick, which would otherwise write its state back to the
  // items.
  const TValueScope quiet(syncing_, true);
  int checked = 0;
  while (checked < Items.Count() && GetState(checked) == cbChecked) checked++;
  // An empty list leaves the box unchecked. Counting stops at the first item that isn't checked,
  // so a grayed one clears the box too.
  selectAll_->SetChecked(checked > 0 && checked == Items.Count());
}

void TCheckListBox::DrawItem(int index, const RECT& rect, UINT state) {
  const RECT strip = {rect.left, rect.top, rect.left + StripWidth(), rect.bottom};
  const auto row = Canvas.Brush.GetColor();
  Canvas.Brush = Brush;  // a checked box would drown in the colour of a selected row
  Canvas.FillRect(strip);
  // The base class draws the rest of the row and must find the brush in the row's colour again.
  Canvas.Brush.SetColor(row);
  const bool gray = GetState(index) == cbGrayed || !GetEnabled();
  DrawCheckBox(Canvas.GetHandle(), strip, (GetChecked(index) ? lsChecked : lsNormal) | (gray ? lsDisabled : lsNormal));
  TListBox::DrawItem(index, {strip.right, rect.top, rect.right, rect.bottom}, state);
}

void TCheckListBox::KeyPress(char16_t& key) {
  TListBox::KeyPress(key);
  if (key != u' ' || GetItemIndex() < 0) return;
  key = 0;
  ToggleCheck(GetItemIndex());
}

void TCheckListBox::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  TListBox::MouseDown(button, shift, x, y);
  const int index = ItemAtPos({x, y});
  if (button != mbLeft || index < 0) return;
  // A left click on an item moves the anchor even if it changes no check.
  const int anchor = std::exchange(anchor_, index);
  // A plain click on the text just selects; with Shift or Ctrl the whole row counts as the box.
  if (x >= GetItemRect(index).left + StripWidth() && !(shift & (ssShift | ssCtrl))) return;
  if (!(shift & ssShift) || anchor < 0 || anchor == index || anchor >= Items.Count()) return ToggleCheck(index);
  // With the anchor at 2, Shift and a click on 5 check 2 to 5; with Ctrl as well, each of them is
  // inverted instead.
  SetRange(std::min(anchor, index), std::max(anchor, index),
           [&](int i) { return !(shift & ssCtrl) || GetState(i) != cbChecked; });
  Fire(OnClickCheck, this);
}
