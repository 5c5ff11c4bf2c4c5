#include "ui/dialogs/TileGrid.h"

#include "platform/Look.h"

TTileGrid::TTileGrid(TComponent* owner, int columns, int rows, SIZE tile)
    : TColorPicker(owner), columns_(columns), rows_(rows) {
  SetSize(columns * tile.cx, rows * tile.cy);
}

SIZE TTileGrid::TileSize() { return {GetWidth() / columns_, GetHeight() / rows_}; }

void TTileGrid::Show(int count, int index) {
  count_ = std::min(count, Capacity());
  index_ = index;
  Invalidate();
}

void TTileGrid::Paint() {
  Canvas.FillRectWithColor(static_cast<TColor>(Look().Window), GetClientRect());
  const SIZE tile = TileSize();
  for (int i = 0; i < count_; i++) {
    RECT rect{0, 0, tile.cx, tile.cy};
    OffsetRect(&rect, i % columns_ * tile.cx, i / columns_ * tile.cy);
    const COLORREF frame = GetFocus() == GetHandle() ? Look().Accent : MixColors(Look().Accent, Look().Window, 90);
    if (i == index_) FillRoundRect(Canvas.GetHandle(), rect, Look().Radius + Look().Line, frame, frame);
    InflateRect(&rect, -LookPixels(2), -LookPixels(2));
    OnDrawTile(i, rect);
  }
}

void TTileGrid::Pick(int index) {
  if (index < 0 || index >= count_ || index == index_) return;
  Show(count_, index);
  Fire(OnChange, this);
}

void TTileGrid::PickAt(int x, int y) {
  const SIZE tile = TileSize();
  if (x >= 0 && y >= 0 && x < columns_ * tile.cx) Pick(y / tile.cy * columns_ + x / tile.cx);
}

void TTileGrid::MoveBy(int right, int down) { Pick(index_ < 0 ? 0 : index_ + right + down * columns_); }
