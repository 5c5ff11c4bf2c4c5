/*
 * Arranges a tree of controls in rows and columns. A TLayout holds a single control, a group with
 * one layout inside it, or a bare grid of items. SetParent puts the controls into their windows
 * and ties labels to fields. Measure then works from the leaves upwards and stores sizes and what
 * can grow; Place goes down again with the real rectangle and relies on those stored values, so
 * Measure has to run first.
 */
#include "ui/framework/DialogLayout.h"

#include <numeric>

#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Buttons.h"
#include "ui/framework/ComboBox.h"
#include "ui/framework/Labels.h"
#include "ui/framework/ValEdits.h"

namespace {
int GapX() { return LookPixels(8); }
int GapY() { return LookPixels(8); }
int Padding() { return LookPixels(12); }  // inside a group

int Sum(const std::vector<int>& sizes) { return std::accumulate(sizes.begin(), sizes.end(), 0); }
}  // namespace

TLayout::TLayout(TUpDownEdit* field) : control_(field), arrows_(field->UpDown) {}

TLayout TLayout::Growing() && {
  // Every growing item takes spare width, but only lists, memos and custom controls take spare
  // height as well.
  growsX_ = true;
  growsY_ =
      dynamic_cast<TListBox*>(control_) || dynamic_cast<TMemo*>(control_) || dynamic_cast<TCustomControl*>(control_);
  return std::move(*this);
}

void TLayout::SetParent(TWinControl* parent) {
  if (control_) control_->SetParent(parent);
  // What is inside a group becomes a child of the group's control; the items of a bare grid go
  // straight to the outer parent.
  for (TLayout& item : items_) item.SetParent(IsGroup() ? static_cast<TWinControl*>(control_) : parent);
  // Passes only when the parent is the form itself. Nested grids pass too, for their own part; the
  // outermost call ends last and settles the labels of the whole tree.
  if (parent != ParentFormOf(parent)) return;
  std::vector<TWinControl*> controls;
  CollectControls(controls);
  TWinControl* next = nullptr;
  // Going backwards, each label finds the nearest control after it that can take the focus. With
  // label, edit, label, combo box, the second label gets the combo box and the first the edit.
  // Radio buttons count even without a tab stop.
  for (size_t i = controls.size(); i-- > 0;) {
    if (controls[i]->GetTabStop() || dynamic_cast<TRadioButton*>(controls[i])) next = controls[i];
    if (next && dynamic_cast<TLabel*>(controls[i])) controls[i]->SetFollower(next);
  }
}

void TLayout::CollectControls(std::vector<TWinControl*>& list) {
  if (auto* control = dynamic_cast<TWinControl*>(control_)) list.push_back(control);
  for (TLayout& item : items_) item.CollectControls(list);
}

SIZE TLayout::Measure() {
  if (control_ && items_.empty()) {
    // Fields that stand beside each other are equally high.
    if (dynamic_cast<TComboBox*>(control_)) control_->SetHeight(FieldHeight(control_->Font));
    // The arrows stand one pixel to the right of the field: 50 and 16 wide make 67. PlaceControl
    // takes the same amount off again.
    size_ = {control_->GetWidth() + (arrows_ ? arrows_->GetWidth() + 1 : 0), control_->GetHeight()};
    return size_;
  }
  if (IsGroup()) {
    const SIZE inside = items_[0].Measure();
    growsX_ |= items_[0].growsX_;
    growsY_ |= items_[0].growsY_;
    // The extra 10 are at the top only, as Place shows. With unscaled pixels, contents of 100 by
    // 50 give a group of 124 by 84.
    size_ = {inside.cx + 2 * Padding(), inside.cy + 2 * Padding() + LookPixels(10)};
    return size_;
  }
  // Rounded up, so that a last row that is not full counts: 5 items in 2 columns make 3 rows.
  const int rows = (static_cast<int>(items_.size()) + columns_ - 1) / columns_;
  widths_.assign(static_cast<size_t>(columns_), 0);
  heights_.assign(static_cast<size_t>(rows), 0);
  for (size_t i = 0; i < items_.size(); ++i) {
    const SIZE size = items_[i].Measure();
    int& width = widths_[i % static_cast<size_t>(columns_)];
    int& height = heights_[i / static_cast<size_t>(columns_)];
    width = std::max(width, static_cast<int>(size.cx));
    height = std::max(height, static_cast<int>(size.cy));
    // Passing this upwards lets the outer grid give its spare room to the column that holds a
    // growing item, however deep it is.
    growsX_ |= items_[i].growsX_;
    growsY_ |= items_[i].growsY_;
  }
  // Without the max, a grid with no items would have a negative height.
  size_ = {Sum(widths_) + GapX() * (columns_ - 1), Sum(heights_) + GapY() * std::max(0, rows - 1)};
  return size_;
}

// Fields and frames are as wide as the place they stand in: their edges are in line.
bool TLayout::IsWide() const {
  return growsX_ || IsGroup() || dynamic_cast<TEdit*>(control_) || dynamic_cast<TItemControl*>(control_) ||
         dynamic_cast<TCustomControl*>(control_);
}

void TLayout::PlaceControl(RECT rect) {
  if (!IsWide()) rect.right = rect.left + std::min(size_.cx, rect.right - rect.left);
  // Lists fill their row.
  if (!growsY_ && !IsGroup() && !dynamic_cast<TListBox*>(control_)) {
    // Centred in the row; when the row is too low, the control starts at its top and keeps its
    // measured height.
    rect.top += std::max<LONG>(0, (rect.bottom - rect.top - size_.cy) / 2);
    rect.bottom = rect.top + size_.cy;
  }
  if (arrows_) rect.right -= arrows_->GetWidth() + 1;
  control_->SetBounds(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}

void TLayout::Place(const RECT& rect) {
  if (control_) PlaceControl(rect);
  if (IsGroup()) {
    // Children are placed relative to the group's own window, so the rectangle starts at 0, 0
    // again.
    RECT inside{0, 0, rect.right - rect.left, rect.bottom - rect.top};
    InflateRect(&inside, -Padding(), -Padding());
    inside.top += LookPixels(10);
    return items_[0].Place(inside);
  }
  if (control_) return;

  // What is left over goes to the rows and columns in which something grows; a single column has it anyway.
  std::vector<int> widths = widths_, heights = heights_;
  // Spare height has no such default: when nothing grows downwards, it stays empty below the last
  // row.
  std::vector<bool> wide(widths.size(), columns_ == 1), tall(heights.size());
  for (size_t i = 0; i < items_.size(); ++i) {
    if (items_[i].growsX_) wide[i % widths.size()] = true;
    if (items_[i].growsY_) tall[i / widths.size()] = true;
  }
  const auto share = [](std::vector<int>& sizes, const std::vector<bool>& growing, int extra) {
    int left = static_cast<int>(std::count(growing.begin(), growing.end(), true));
    for (size_t i = 0; i < sizes.size() && extra > 0; ++i) {
      if (!growing[i]) continue;
      // Dividing by the number still to be served leaves no pixel over: 10 among three gives 3, 3
      // and 4. When there is too little room, nothing shrinks.
      const int part = extra / left--;
      sizes[i] += part;
      extra -= part;
    }
  };
  share(widths, wide, rect.right - rect.left - size_.cx);
  share(heights, tall, rect.bottom - rect.top - size_.cy);

  int x = rect.left, y = rect.top;
  for (size_t i = 0; i < items_.size(); ++i) {
    const size_t column = i % widths.size(), row = i / widths.size();
    items_[i].Place({x, y, x + widths[column], y + heights[row]});
    x += widths[column] + GapX();
    if (column + 1 < widths.size()) continue;
    x = rect.left;
    y += heights[row] + GapY();
  }
}
