// Pictures in rows, one of which is chosen with the mouse or the arrow keys.
#pragma once

#include "ui/framework/controls/ColorPickers.h"

class TSpeedButton;

class TTileGrid : public TColorPicker {
 public:
  TTileGrid(TComponent* owner, int columns, int rows, SIZE tile);

  std::function<void(int index, const RECT& rect)> OnDrawTile;  // on Canvas
  // With this, the tiles behind the first have a button under the mouse that shows them larger for a moment.
  std::function<void(int index, TCanvas& canvas, const RECT& rect)> OnDrawEnlarged;
  int Capacity() const { return columns_ * rows_; }
  void Show(int count, int index);  // -1: none is chosen
  int GetIndex() const { return index_; }
  RECT GetChosenPart() override { return GetTileRect(std::max(0, index_)); }

 protected:
  void Paint() override;
  void PickAt(int x, int y) override;
  void MoveBy(int right, int down) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void Dispatch(TWndMessage& message) override;

 private:
  SIZE TileSize();
  RECT GetTileRect(int index);
  void Pick(int index);
  void Enlarge(int index);
  TSpeedButton* const enlarge_;
  const int columns_, rows_;
  int count_ = 0, index_ = -1;
};
