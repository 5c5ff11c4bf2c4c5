// Bars that show a position between a least and a greatest value: one that the user drags (TTrackBar), one that tells
// how far some work is (TProgressBar), and scroll bars that stand by themselves.
#pragma once

#include "ui/framework/core/WinControl.h"

// The values live here, so a window that is made anew shows them again.
class TRangeBar : public TWinControl {
  PUBLISHED(TRangeBar)

 public:
  TRangeBar(TComponent* owner, int max) : TWinControl(owner), max_(max) {}

  int GetMin() const { return min_; }
  int GetMax() const { return max_; }
  int GetPosition() const { return position_; }
  virtual void SetParams(int position, int min, int max);  // the position is kept between the two
  void SetRange(int min, int max) { SetParams(position_, min, max); }
  void SetPosition(int value) { SetParams(value, min_, max_); }
  void SetMin(int value) { SetRange(value, max_); }
  void SetMax(int value) { SetRange(min_, value); }

 protected:
  virtual void SendParams() = 0;  // to the window
  void UpdateParams();
  void SetVertical(bool value);
  bool IsVertical() const { return vertical_; }
  void CreateWnd() override;

 private:
  int min_ = 0, max_, position_ = 0;
  bool vertical_ = false;
};

enum TTrackBarOrientation : uint8_t { trHorizontal, trVertical };

class TTrackBar : public TRangeBar {
  PUBLISHED(TTrackBar)

 public:
  explicit TTrackBar(TComponent* owner = nullptr);

  void SetOrientation(TTrackBarOrientation value) { SetVertical(value == trVertical); }
  void SetPageSize(int value);       // what the page keys move
  void SetTickFrequency(int value);  // 0: no marks
  TNotifyEvent OnChange;             // the user has moved it
  bool IsEditable() const override { return true; }
  TWheelKind GetWheelKind() const override { return Focused() ? wkOwn : wkNone; }

 protected:
  void SendParams() override;
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;

 private:
  int pageSize_ = 2, frequency_ = 1;
};

class TProgressBar : public TRangeBar {
  PUBLISHED(TProgressBar)

 public:
  explicit TProgressBar(TComponent* owner = nullptr);

 protected:
  void SendParams() override;
  void CreateParams(TCreateParams& params) override;
};

enum TScrollBarKind : uint8_t { sbHorizontal, sbVertical };

class TScrollBar : public TRangeBar {
  PUBLISHED(TScrollBar)

 public:
  explicit TScrollBar(TComponent* owner = nullptr);

  void SetKind(TScrollBarKind value) { SetVertical(value == sbVertical); }
  void SetParams(int position, int min, int max) override;
  TWheelKind GetWheelKind() const override { return wkScrolls; }
  void ScrollByWheel(int direction, int lines, bool page) override;
  int SmallChange = 1, LargeChange = 1;
  TNotifyEvent OnChange;                                  // the position is another one, whoever did it
  std::function<void(int code, int& position)> OnScroll;  // SB_ code; may change where the user's step leads

 protected:
  void SendParams() override;
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;
  int pageSize_ = 0;

 private:
  int PositionAfter(int code);
  int WithinReach(int position) const;
};

// The thumb is as long as a page. Max is the last place that can be seen: the user scrolls until the page ends there.
class TScrollBar95 : public TScrollBar {
  PUBLISHED(TScrollBar95)

 public:
  explicit TScrollBar95(TComponent* owner = nullptr) : TScrollBar(owner) { pageSize_ = 18; }
  int GetPageSize() const { return pageSize_; }
  void SetPageSize(int value);
};
