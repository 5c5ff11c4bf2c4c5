/*
 * Arranges a tree of controls in two passes. Measure works from the leaves up and stores the least
 * size of each item, the widths of its columns, the heights of its rows and whether something
 * inside grows. Place then goes down the tree, gives each item a rectangle and shares out the room
 * that is left, so it needs what Measure has stored. An item is a single control, a group (a
 * control that holds items) or a bare grid without a control, and most methods branch on these
 * three. SetParent puts the controls into their window and links labels to fields.
 */
#include "ui/framework/dialogs/DialogLayout.h"

#include <climits>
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
// Scaled by LookPixels where it is used. A field farther than this from the line starts a line of
// its own.
constexpr int FarthestPull = 90;  // pixels that a field is moved to stand in line

int GapX() { return LookPixels(8); }
int GapY() { return LookPixels(8); }
int Padding() { return LookPixels(12); }  // inside a group

int Sum(const std::vector<int>& sizes) { return std::accumulate(sizes.begin(), sizes.end(), 0); }
}  // namespace

// The arrows are no item of their own: Measure adds their width to the field's, and PlaceControl
// takes it off again.
TLayout::TLayout(TUpDownEdit* field) : control_(field), arrows_(field->UpDown) {}

TLayout::TLayout(TPageControl* control, std::vector<TLayout> pages) : control_(control), items_(std::move(pages)) {}

// Each page becomes a group around the sheet that AddPage returns, and these groups are the items
// of the page control.
TLayout InPages(TPageControl* control, std::vector<TLayoutPage> pages) {
  std::vector<TLayout> sheets;
  for (TLayoutPage& page : pages) sheets.emplace_back(control->AddPage(page.Title), std::move(page.Inside));
  return TLayout(control, std::move(sheets));
}

// Height goes to the kinds listed here; another control gets width alone. A bare grid has no
// control_, so the casts give null and it too gets width here, but Measure still takes over growth
// in height from its items.
TLayout TLayout::Growing() && {
  growsY_ = dynamic_cast<TListBox*>(control_) || dynamic_cast<TMemo*>(control_) ||
            dynamic_cast<TCustomControl*>(control_) || dynamic_cast<TGraphicControl*>(control_) || IsGroup();
  return std::move(*this).Widening();
}

TLayout TLayout::Widening() && {
  growsX_ = true;
  return std::move(*this);
}

// Where LookPixels leaves sizes as they are, a group of no special kind gets 12 at the sides and
// the bottom and 22 at the top. A panel without an edge gets nothing.
RECT TLayout::Insets() const {
  if (auto* pages = dynamic_cast<TPageControl*>(control_)) return {0, pages->MeasureTabs().cy, 0, 0};
  if (dynamic_cast<TTabSheet*>(control_)) return {0, Padding(), 0, 0};
  if (auto* panel = dynamic_cast<TPanel*>(control_)) {
    const int edge = panel->GetEdgeWidth() ? Padding() : 0;
    return {edge, edge, edge, edge};
  }
  return {Padding(), Padding() + LookPixels(10), Padding(), Padding()};
}

// A group becomes the parent of its items, while a bare grid hands on the parent it was given. The
// cast holds because the constructors that set both a control and items take window controls.
void TLayout::PutInto(TWinControl* parent) {
  if (control_) control_->SetParent(parent);
  for (TLayout& item : items_) item.PutInto(IsGroup() ? static_cast<TWinControl*>(control_) : parent);
}

// Goes through the controls backwards, so that next is the nearest one behind each label that the
// Tab key reaches. Radio buttons count even when they are no tab stop. A label with nothing behind
// it gets no follower.
void TLayout::SetParent(TWinControl* parent) {
  PutInto(parent);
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
    // The one pixel between field and arrows is counted here and in PlaceControl; the two must
    // agree.
    size_ = {control_->GetWidth() + (arrows_ ? arrows_->GetWidth() + 1 : 0), control_->GetHeight()};
    return size_;
  }
  if (IsGroup()) {
    auto* pages = dynamic_cast<TPageControl*>(control_);
    // The items of a group share the same place, so the largest counts and not the sum: pages of
    // 300 by 200 and 250 by 260 need 300 by 260. The row of tabs may ask for more width.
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
  MeasureCells();
  // Lining up raises the least widths of grids further down, so everything is measured again to
  // carry the new widths up.
  if (columns_ == 1 && LineUpFields()) MeasureCells();
  return size_;
}

void TLayout::MeasureCells() {
  // Rounded up: five items in two columns make three rows. columns_ must not be zero here.
  const auto columns = static_cast<size_t>(columns_), rows = (items_.size() + columns - 1) / columns;
  // resize keeps the values from the last run, and so what LineUpFields wrote survives the second
  // measuring. The widths start from these and can only rise.
  leastWidths_.resize(columns);
  widths_ = leastWidths_;
  heights_.assign(rows, 0);
  for (size_t i = 0; i < items_.size(); ++i) {
    const SIZE size = items_[i].Measure();
    widths_[i % columns] = std::max<int>(widths_[i % columns], size.cx);
    heights_[i / columns] = std::max<int>(heights_[i / columns], size.cy);
    growsX_ |= items_[i].growsX_;
    growsY_ |= items_[i].growsY_;
  }
  size_ = {Sum(widths_), Sum(heights_) + GapY() * std::max(0, static_cast<int>(rows) - 1)};
  for (size_t column = 1; column < columns; ++column) size_.cx += GapBefore(column);
}

// ---- Columns in line

bool TLayout::IsCaption() const {
  // A nested row counts as a caption when it begins with one. A label needs the colon at its end;
  // check boxes and radio buttons do not.
  if (!control_) return !items_.empty() && columns_ > 1 && items_[0].IsCaption();
  return dynamic_cast<TCheckRadBox*>(control_) ||
         (dynamic_cast<TLabel*>(control_) && control_->GetTextW().ends_with(u':'));
}

bool TLayout::StartsWithField() const {
  if (!control_) return !items_.empty() && items_[0].StartsWithField();
  return dynamic_cast<TComboBox*>(control_) || (dynamic_cast<TEdit*>(control_) && !dynamic_cast<TMemo*>(control_));
}

// A caption stands nearer to its own field than to what is left of it.
int TLayout::GapBefore(size_t column) const {
  // Place also asks for the gap behind the last column, where a single row has no item. The first
  // row decides for the whole column.
  if (column >= items_.size()) return GapX();
  const bool afterLabel = dynamic_cast<TLabel*>(items_[column - 1].control_);
  return items_[column].IsCaption() && !afterLabel ? 2 * GapX() : GapX();
}

// The grids of captions and fields that begin at the left edge.
void TLayout::CollectFieldGrids(std::vector<TFieldGrid>& grids, int left) {
  if (items_.empty() || dynamic_cast<TPageControl*>(control_)) return;
  if (IsGroup() || columns_ == 1) {
    for (TLayout& item : items_) item.CollectFieldGrids(grids, IsGroup() ? left + Insets().left : left);
  } else if (items_.size() > 1 && items_[0].IsCaption() && items_[1].StartsWithField()) {
    grids.push_back({this, left});
  } else {
    // Of a row, only the first item stands at the left edge, so the search goes on in that one
    // alone.
    items_[0].CollectFieldGrids(grids, left);
  }
}

// Column by column, from the grid whose next column begins farthest right. True when something has moved.
bool TLayout::LineUpFields() {
  std::vector<TFieldGrid> grids;
  CollectFieldGrids(grids, 0);
  bool moved = false;
  for (size_t column = 0; grids.size() > 1; ++column) {
    const auto endOf = [column](const TFieldGrid& each) { return each.Left + each.Grid->widths_[column]; };
    std::ranges::sort(grids, std::greater(), endOf);
    // So far off that the first grid sets the line itself.
    int line = INT_MAX / 2;
    for (TFieldGrid& each : grids) {
      // The distance is taken from the line, not from the neighbour. With ends at 120, 100 and 20
      // and a limit of 90, the second moves to 120, but the third is 100 away and keeps 20 as a
      // new line.
      if (line - endOf(each) > LookPixels(FarthestPull)) line = endOf(each);
      moved |= line > endOf(each);
      each.Grid->leastWidths_[column] = line - each.Left;
      // From here on Left is the end of this column, from which the end of the next one is
      // reckoned.
      each.Left = line;
    }
    // Behind the first fields it goes on only where a second caption and its field follow.
    std::erase_if(grids, [column](const TFieldGrid& each) {
      // Column 2, the second caption, is the last one treated: then all grids are dropped, which
      // ends the loop.
      const TLayout& grid = *each.Grid;
      return column == 2 || grid.columns_ != 4 || grid.items_.size() < 4 || !grid.items_[3].StartsWithField();
    });
  }
  return moved;
}

// ---- Placing

bool TLayout::HasGroup() const { return IsGroup() || std::ranges::any_of(items_, &TLayout::HasGroup); }

// Fields and frames are as wide as the place they stand in: their edges are in line.
bool TLayout::IsWide() const {
  // What is not listed keeps its measured width in PlaceControl. A range bar counts when it lies
  // flat.
  return growsX_ || IsGroup() || dynamic_cast<TEdit*>(control_) || dynamic_cast<TItemControl*>(control_) ||
         dynamic_cast<TCustomControl*>(control_) || dynamic_cast<TBevel*>(control_) ||
         (dynamic_cast<TRangeBar*>(control_) && size_.cx > size_.cy);
}

void TLayout::PlaceControl(RECT rect) {
  if (!IsWide()) rect.right = rect.left + std::min(size_.cx, rect.right - rect.left);
  // Lists fill their row.
  if (!growsY_ && !IsGroup() && !dynamic_cast<TListBox*>(control_) && !dynamic_cast<TMemo*>(control_)) {
    // Centred in its row: a control 24 high in a row of 40 moves down by 8. In a row that is too
    // low it starts at the top.
    rect.top += std::max<LONG>(0, (rect.bottom - rect.top - size_.cy) / 2);
    rect.bottom = rect.top + size_.cy;
  }
  if (arrows_) rect.right -= arrows_->GetWidth() + 1;
  control_->SetBounds(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}

void TLayout::Place(const RECT& rect) {
  if (control_) PlaceControl(rect);
  if (IsGroup()) {
    // Items are placed relative to the corner of their group, so the rectangle inside starts at
    // the insets and not at rect.left.
    RECT insets = Insets();
    // Asked after PlaceControl has set the bounds, and used in place of the measured height of the
    // tabs.
    if (auto* pages = dynamic_cast<TPageControl*>(control_)) insets.top = pages->GetDisplayRect().top;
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
  if (besideFrames_ && !growsY_ && columns_ == 1 && !items_.empty() && items_.back().IsGroup()) tall.back() = true;
  // Divides by the number of those still waiting, so that no pixel is lost in rounding: 10 among
  // three gives 3, 3 and 4. A negative extra shrinks them in the same way.
  const auto share = [](std::vector<int>& sizes, const std::vector<bool>& growing, int extra) {
    int left = static_cast<int>(std::count(growing.begin(), growing.end(), true));
    for (size_t i = 0; i < sizes.size(); ++i) {
      if (!growing[i]) continue;
      const int part = extra / left--;
      sizes[i] += part;
      extra -= part;
    }
  };
  share(widths, wide, std::max<int>(0, rect.right - rect.left - size_.cx));
  share(heights, tall, rect.bottom - rect.top - size_.cy);  // lists also give way where room is short

  const bool framesBeside = columns_ > 1 && std::ranges::count_if(items_, &TLayout::HasGroup) > 1;
  int x = rect.left, y = rect.top;
  for (size_t i = 0; i < items_.size(); ++i) {
    const size_t column = i % widths.size(), row = i / widths.size();
    // Must be set before the call of Place, which reads it to stretch the last frame.
    items_[i].besideFrames_ = framesBeside;
    items_[i].Place({x, y, x + widths[column], y + heights[row]});
    x += widths[column] + GapBefore(column + 1);
    if (column + 1 < widths.size()) continue;
    x = rect.left;
    y += heights[row] + GapY();
  }
}
