#include "ui/framework/dialogs/DialogLayout.h"

#include <numeric>

#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/controls/ValEdits.h"

namespace {
int GapX() { return LookPixels(8); }
int GapY() { return LookPixels(8); }
int Padding() { return LookPixels(12); }  // inside a group

int Sum(const std::vector<int>& sizes) { return std::accumulate(sizes.begin(), sizes.end(), 0); }
}  // namespace

TLayout::TLayout(TUpDownEdit* field) : control_(field), arrows_(field->UpDown) {}

TLayout::TLayout(TPageControl* control, std::vector<TLayout> pages) : control_(control), items_(std::move(pages)) {}

TLayout InPages(TPageControl* control, std::vector<TLayoutPage> pages) {
  std::vector<TLayout> sheets;
  for (TLayoutPage& page : pages) sheets.emplace_back(control->AddPage(page.Title), std::move(page.Inside));
  return TLayout(control, std::move(sheets));
}

TLayout TLayout::Growing() && {
  growsY_ = dynamic_cast<TListBox*>(control_) || dynamic_cast<TMemo*>(control_) ||
            dynamic_cast<TCustomControl*>(control_) || dynamic_cast<TGraphicControl*>(control_) || IsGroup();
  return std::move(*this).Widening();
}

TLayout TLayout::Widening() && {
  growsX_ = true;
  return std::move(*this);
}

RECT TLayout::Insets() const {
  if (auto* pages = dynamic_cast<TPageControl*>(control_)) return {0, pages->MeasureTabs().cy, 0, 0};
  if (dynamic_cast<TTabSheet*>(control_)) return {0, Padding(), 0, 0};
  if (auto* panel = dynamic_cast<TPanel*>(control_)) {
    const int edge = panel->GetEdgeWidth() ? Padding() : 0;
    return {edge, edge, edge, edge};
  }
  return {Padding(), Padding() + LookPixels(10), Padding(), Padding()};
}

void TLayout::SetParent(TWinControl* parent) {
  if (control_) control_->SetParent(parent);
  for (TLayout& item : items_) item.SetParent(IsGroup() ? static_cast<TWinControl*>(control_) : parent);
  if (parent != ParentFormOf(parent)) return;
  std::vector<TWinControl*> controls;
  CollectControls(controls);
  TWinControl* next = nullptr;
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
    // Fields that stand beside each other are equally high, but for a box of pictures, which was made higher.
    if (dynamic_cast<TComboBox*>(control_) && control_->GetHeight() < 2 * FieldHeight(control_->Font))
      control_->SetHeight(FieldHeight(control_->Font));
    if (auto* button = dynamic_cast<TButton*>(control_)) button->FitCaption();
    size_ = {control_->GetWidth() + (arrows_ ? arrows_->GetWidth() + 1 : 0), control_->GetHeight()};
    return size_;
  }
  if (IsGroup()) {
    auto* pages = dynamic_cast<TPageControl*>(control_);
    SIZE inside{pages ? pages->MeasureTabs().cx : 0, 0};
    for (TLayout& item : items_) {
      const SIZE size = item.Measure();
      inside = {std::max(inside.cx, size.cx), std::max(inside.cy, size.cy)};
      growsX_ |= item.growsX_;
      growsY_ |= item.growsY_;
    }
    const RECT insets = Insets();
    size_ = {insets.left + inside.cx + insets.right, insets.top + inside.cy + insets.bottom};
    return size_;
  }
  const int rows = (static_cast<int>(items_.size()) + columns_ - 1) / columns_;
  widths_.assign(static_cast<size_t>(columns_), 0);
  heights_.assign(static_cast<size_t>(rows), 0);
  for (size_t i = 0; i < items_.size(); ++i) {
    const SIZE size = items_[i].Measure();
    int& width = widths_[i % static_cast<size_t>(columns_)];
    int& height = heights_[i / static_cast<size_t>(columns_)];
    width = std::max(width, static_cast<int>(size.cx));
    height = std::max(height, static_cast<int>(size.cy));
    growsX_ |= items_[i].growsX_;
    growsY_ |= items_[i].growsY_;
  }
  size_ = {Sum(widths_) + GapX() * (columns_ - 1), Sum(heights_) + GapY() * std::max(0, rows - 1)};
  return size_;
}

bool TLayout::HasGroup() const { return IsGroup() || std::ranges::any_of(items_, &TLayout::HasGroup); }

// Fields and frames are as wide as the place they stand in: their edges are in line.
bool TLayout::IsWide() const {
  return growsX_ || IsGroup() || dynamic_cast<TEdit*>(control_) || dynamic_cast<TItemControl*>(control_) ||
         dynamic_cast<TCustomControl*>(control_) || dynamic_cast<TBevel*>(control_) ||
         (dynamic_cast<TRangeBar*>(control_) && size_.cx > size_.cy);
}

void TLayout::PlaceControl(RECT rect) {
  if (!IsWide()) rect.right = rect.left + std::min(size_.cx, rect.right - rect.left);
  // Lists fill their row.
  if (!growsY_ && !IsGroup() && !dynamic_cast<TListBox*>(control_) && !dynamic_cast<TMemo*>(control_)) {
    rect.top += std::max<LONG>(0, (rect.bottom - rect.top - size_.cy) / 2);
    rect.bottom = rect.top + size_.cy;
  }
  if (arrows_) rect.right -= arrows_->GetWidth() + 1;
  control_->SetBounds(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}

void TLayout::Place(const RECT& rect) {
  if (control_) PlaceControl(rect);
  if (IsGroup()) {
    const RECT insets = Insets();
    const RECT inside{insets.left, insets.top, rect.right - rect.left - insets.right,
                      rect.bottom - rect.top - insets.bottom};
    for (TLayout& item : items_) item.Place(inside);
  }
  if (control_) return;

  // What is left over goes to the rows and columns in which something grows; a single column has it anyway.
  std::vector<int> widths = widths_, heights = heights_;
  std::vector<bool> wide(widths.size(), columns_ == 1), tall(heights.size());
  for (size_t i = 0; i < items_.size(); ++i) {
    if (items_[i].growsX_) wide[i % widths.size()] = true;
    if (items_[i].growsY_) tall[i / widths.size()] = true;
  }
  // Where nothing asks for it, frames take it: their right edges are in line with those above and below.
  if (!growsX_) {
    for (size_t i = 0; i < items_.size(); ++i)
      wide[i % widths.size()] = wide[i % widths.size()] || items_[i].HasGroup();
  }
  const auto share = [](std::vector<int>& sizes, const std::vector<bool>& growing, int extra) {
    int left = static_cast<int>(std::count(growing.begin(), growing.end(), true));
    for (size_t i = 0; i < sizes.size() && extra > 0; ++i) {
      if (!growing[i]) continue;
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
