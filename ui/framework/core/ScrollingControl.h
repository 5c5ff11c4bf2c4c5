// A window whose contents may be larger than it: it computes how far its children reach and scrolls them.
#pragma once

#include "ui/framework/core/WinControl.h"

class TScrollingWinControl;

class TControlScrollBar : public TPersistent {
  PUBLISHED(TControlScrollBar)

 public:
  TControlScrollBar(TScrollingWinControl& control, bool vertical) : control_(control), vertical_(vertical) {}

  int Increment = 8;  // of a line step, in pixels
  int Margin = 0;     // behind the farthest child
  int GetPosition() const { return position_; }
  void SetPosition(int value);
  int GetMaxPosition() const { return maxPosition_; }
  int GetRange() const { return range_; }
  void SetRange(int value);  // no longer follows the children
  bool GetVisible() const { return visible_; }
  void SetVisible(bool value);
  void Assign(const TPersistent* source) override;

 private:
  friend class TScrollingWinControl;
  void Update(int extent);
  TScrollingWinControl& control_;
  const bool vertical_;
  bool visible_ = true;
  bool scaled_ = false;  // the range was set explicitly and grows with the form
  int position_ = 0;
  int range_ = 0;
  int maxPosition_ = 0;
};

class TScrollingWinControl : public TWinControl {
  PUBLISHED(TScrollingWinControl)

 public:
  using TWinControl::TWinControl;

  TControlScrollBar HorzScrollBar{*this, false};
  TControlScrollBar VertScrollBar{*this, true};
  void SetAutoScroll(bool value);
  // Scrolls so that a rectangle of the contents is visible.
  void ScrollInView(const RECT& rect);
  void ChangeScale(int multiplier, int divisor) override;
  TWheelKind GetWheelKind() const override { return VertScrollBar.GetMaxPosition() ? wkScrolls : wkNone; }
  void ScrollByWheel(int direction, int lines, bool page) override;

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void AlignControls(TControl* moved, RECT& rect) override;
  void Dispatch(TWndMessage& message) override;
  void CalcAutoRange();
  void UpdateScrollBars();
  void ScaleScrollBars(int multiplier, int divisor);

 private:
  friend class TControlScrollBar;
  void ScrollBy(TControlScrollBar& bar, int code);
  bool autoScroll_ = true;
  bool updatingScrollBars_ = false;
  int rangeLock_ = 0;
};

class TScrollBox : public TScrollingWinControl {
  PUBLISHED(TScrollBox)

 public:
  explicit TScrollBox(TComponent* owner = nullptr);
  void SetBorder(bool value);

 protected:
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;

 private:
  bool border_ = true;
};
