// What the colour dialog chooses with: a grid of ready colours, and fields in which a colour is mixed.
#pragma once

#include <optional>

#include "ui/framework/core/CustomControl.h"
#include "ui/framework/core/PartChooser.h"

// Hue, saturation and brightness, each from 0 to 1. It remembers the hue of a grey, which RGB forgets.
struct THueColor {
  double Hue = 0, Saturation = 0, Brightness = 0;
  COLORREF ToRGB() const;
  void Assign(COLORREF color);
};

// Takes the focus and the arrow keys, and shows it.
class TColorPicker : public TCustomControl, public TPartChooser {
 public:
  explicit TColorPicker(TComponent* owner);
  TNotifyEvent OnChange;  // by the user
  bool IsEditable() const override { return true; }

 protected:
  virtual void PickAt(int x, int y) = 0;
  virtual void MoveBy(int right, int down) = 0;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void KeyDown(WORD& key, TShiftState shift) override;
  void Dispatch(TWndMessage& message) override;
};

class TSwatchGrid : public TColorPicker {
 public:
  TSwatchGrid(TComponent* owner, std::vector<std::optional<COLORREF>> colors);

  std::vector<std::optional<COLORREF>> Colors;  // a place may be empty
  int GetIndex() const { return index_; }       // -1 when no place is chosen
  void SetIndex(int index);
  void ShowColor(COLORREF color);  // chooses the place that has it, or none
  RECT GetChosenPart() override { return CellRect(std::max(0, index_)); }

 protected:
  void Paint() override;
  void PickAt(int x, int y) override;
  void MoveBy(int right, int down) override;

 private:
  static constexpr int Columns = 8;
  int Count() const { return static_cast<int>(Colors.size()); }
  RECT CellRect(int index) const;
  void Pick(int index);
  int index_ = -1;
};

// Saturation across and brightness down, or a strip of all hues.
class TColorField : public TColorPicker {
 public:
  enum TKind { Shades, Hues };
  TColorField(TComponent* owner, TKind kind, THueColor& color);
  RECT GetChosenPart() override;

 protected:
  void Paint() override;
  void PickAt(int x, int y) override;
  void MoveBy(int right, int down) override;

 private:
  RECT FieldRect();
  THueColor ColorAt(double across, double down) const;
  POINT MarkPlace();
  const TKind kind_;
  THueColor& color_;
};
