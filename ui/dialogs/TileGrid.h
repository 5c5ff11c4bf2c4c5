// Pictures in rows, one of which is chosen with the mouse or the arrow keys.
#pragma once

#include "ui/framework/ColorPickers.h"

class TTileGrid : public TColorPicker {
 public:
  TTileGrid(TComponent* owner, int columns, int rows, SIZE tile);

  std::function<void(int index, const RECT& rect)> OnDrawTile;  // on Canvas
  int Capacity() const { return columns_ * rows_; }
  void Show(int count, int index);  // -1: none is chosen
  int GetIndex() const { return index_; }

 protected:
  void Paint() override;
  void PickAt(int x, int y) override;
  void MoveBy(int right, int down) override;

 private:
  SIZE TileSize();
  void Pick(int index);
  const int columns_, rows_;
  int count_ = 0, index_ = -1;
};
