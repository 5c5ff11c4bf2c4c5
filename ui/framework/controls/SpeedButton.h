// A push button without a window: flat or framed, one that stays down, with an arrow for a menu or a sign that its
// owner draws.
#pragma once

#include "ui/framework/core/CustomControl.h"
#include "ui/framework/core/SpokenControl.h"

class TSpeedButton : public TGraphicControl, public TSpokenControl {
  PUBLISHED(TSpeedButton)

 public:
  explicit TSpeedButton(TComponent* owner = nullptr);

  bool GetDown() const { return down_; }
  void SetDown(bool value) { Set(down_, value); }
  void SetFlat(bool value) { Set(flat_, value); }  // a face only under the mouse, or while down
  bool DropArrow = false;
  // Draws on Canvas, in the square that stands behind the caption.
  std::function<void(TSpeedButton* sender, const RECT& box)> OnDrawGlyph;
  void DescribeTo(SpokenButton& button) override;
  void SetFocused(bool value) override { Set(focused_, value); }

 protected:
  void Paint() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Set(bool& state, bool value);
  bool Contains(int x, int y) const { return x >= 0 && y >= 0 && x < GetWidth() && y < GetHeight(); }
  bool down_ = false, flat_ = false, focused_ = false;
  bool mouseInside_ = false, tracking_ = false;
};
