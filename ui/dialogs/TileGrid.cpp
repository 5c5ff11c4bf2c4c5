/*
 * Shows up to columns times rows tiles, drawn by the owner's OnDrawTile, and lets one be chosen.
 * Show sets the number of tiles and the choice without telling anyone, while the mouse and the
 * arrow keys go through PickAt and MoveBy to Pick, which checks the index and fires OnChange. If
 * OnDrawEnlarged is set, MouseMove moves a single button from tile to tile and keeps the tile's
 * index in its Tag. A click on it hands that index to Enlarge, which opens a passing window over
 * the tile.
 */
#include "ui/dialogs/TileGrid.h"

#include "commands/Commands.h"
#include "platform/Look.h"
#include "ui/ViewCommandIds.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/forms/PassingForm.h"

namespace {
constexpr int ButtonSize = 24, EnlargedWidth = 280, EnlargedHeight = 220;  // at 96 pixels per inch
}

TTileGrid::TTileGrid(TComponent* owner, int columns, int rows, SIZE tile)
    : TColorPicker(owner), enlarge_(CreateControl<TSpeedButton>(this)), columns_(columns), rows_(rows) {
  SetSize(columns * tile.cx, rows * tile.cy);
  enlarge_->Hide();
  enlarge_->Hint = "Agrandissement";
  enlarge_->OnDrawGlyph = [](TSpeedButton* button, const RECT& box) {
    DrawCommandImage(button->Canvas, box, cmZoomIn, true);
  };
  enlarge_->OnClick = [this](TComponent*) { Enlarge(static_cast<int>(enlarge_->Tag)); };
}

// Worked out from the present size, so tiles follow a resize. Division leaves a rest: 403 pixels
// in 4 columns give tiles of 100 and a strip of 3.
SIZE TTileGrid::TileSize() { return {GetWidth() / columns_, GetHeight() / rows_}; }

RECT TTileGrid::GetTileRect(int index) {
  const SIZE tile = TileSize();
  RECT rect{0, 0, tile.cx, tile.cy};
  OffsetRect(&rect, index % columns_ * tile.cx, index / columns_ * tile.cy);
  return rect;
}

void TTileGrid::Show(int count, int index) {
  count_ = std::min(count, Capacity());
  index_ = index;
  Invalidate();
}

void TTileGrid::Paint() {
  Canvas.FillRectWithColor(static_cast<TColor>(Look().Window), GetClientRect());
  const bool focused = GetFocus() == GetHandle();
  for (int i = 0; i < count_; i++) {
    RECT rect = GetTileRect(i);
    const COLORREF frame = focused ? Look().Accent : MixColors(Look().Accent, Look().Window, 90);
    if (i == index_ || (index_ < 0 && i == 0 && focused))  // an arrow would choose the first
      FillRoundRect(Canvas.GetHandle(), rect, Look().Radius + Look().Line, i == index_ ? frame : CLR_NONE, frame);
    InflateRect(&rect, -LookPixels(2), -LookPixels(2));
    OnDrawTile(i, rect);
  }
}

// Indexes outside the tiles are ignored, not clamped: with 4 columns and 10 tiles, Down from tile
// 8 would give 12 and changes nothing.
void TTileGrid::Pick(int index) {
  if (index < 0 || index >= count_ || index == index_) return;
  Show(count_, index);
  Fire(OnChange, this);
}

void TTileGrid::PickAt(int x, int y) {
  const SIZE tile = TileSize();
  // Without the check on the right, a click in the leftover strip would count as the first tile of
  // the next row.
  if (x >= 0 && y >= 0 && x < columns_ * tile.cx) Pick(y / tile.cy * columns_ + x / tile.cx);
}

void TTileGrid::MoveBy(int right, int down) { Pick(index_ < 0 ? 0 : index_ + right + down * columns_); }

// --- A closer look

void TTileGrid::MouseMove(TShiftState shift, int x, int y) {
  TColorPicker::MouseMove(shift, x, y);
  const SIZE tile = TileSize();
  const int index = y / tile.cy * columns_ + std::min(x / tile.cx, columns_ - 1);
  // The button shows only while no key or mouse button in the shift state is held, and not on the
  // first tile.
  enlarge_->SetVisible(OnDrawEnlarged && !shift && index > 0 && index < count_);
  if (!enlarge_->GetVisible()) return;
  const RECT rect = GetTileRect(index);
  const int size = LookPixels(ButtonSize), margin = LookPixels(4);
  enlarge_->Tag = index;
  enlarge_->SetBounds(rect.right - margin - size, rect.bottom - margin - size, size, size);
}

void TTileGrid::Dispatch(TWndMessage& message) {
  // The leave message alone isn't enough, since the button lies on the grid.
  if (message.Msg == CM_MOUSE_LEAVE && !IsMouseOverControl(*this)) enlarge_->Hide();
  TColorPicker::Dispatch(message);
}

void TTileGrid::Enlarge(int index) {
  enlarge_->Hide();
  auto* form = new TPassingForm(ParentFormOf(this), true);
  form->OnPaint = [this, form, index](TComponent*) { OnDrawEnlarged(index, form->Canvas, form->GetClientRect()); };
  form->OnMouseUp = [form](TControl*, TMouseButton, TShiftState, int, int) { form->Dismiss(); };
  const RECT tile = GetTileRect(index);
  const POINT corner = ClientToScreen({tile.left, tile.top});
  form->ShowAt({corner.x, corner.y, corner.x + LookPixels(EnlargedWidth), corner.y + LookPixels(EnlargedHeight)});
}
