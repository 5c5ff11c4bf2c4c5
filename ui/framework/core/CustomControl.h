// Controls that draw themselves: TGraphicControl without a window, TCustomControl with one. Both draw in Paint on their
// canvas, which may also be used at any other time.
#pragma once

#include "foundation/graphics/Canvas.h"
#include "ui/framework/core/WinControl.h"

// Borrows the control's device context when it is first drawn on, and gives it back after the current message.
class TControlCanvas : public TCanvas {
 public:
  explicit TControlCanvas(TControl* control = nullptr) : control_(control) {}
  ~TControlCanvas() override;

  void SetControl(TControl* control);
  void DropContext();

 protected:
  void CreateHandle() override;

 private:
  TControl* control_;
  HDC dc_ = nullptr;
  HWND window_ = nullptr;
};

// All control canvases give their contexts back.
void ReleaseCanvasContexts();

class TGraphicControl : public TControl {
  PUBLISHED(TGraphicControl)

 public:
  using TControl::TControl;
  TControlCanvas Canvas{this};

 protected:
  virtual void Paint() {}
  void Dispatch(TWndMessage& message) override;
};

class TCustomControl : public TWinControl {
  PUBLISHED(TCustomControl)

 public:
  using TWinControl::TWinControl;
  TControlCanvas Canvas{this};

 protected:
  virtual void Paint() {}
  void PaintWindow(HDC dc) override;
  void Dispatch(TWndMessage& message) override;
};

// Draws what the parent shows behind a control without a window.
void PaintParentBackground(TControl& control, HDC dc);
