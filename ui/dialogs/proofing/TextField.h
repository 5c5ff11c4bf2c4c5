// Marked-up text that is only read, in the frame of a field.
#pragma once

#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Look.h"
#include "ui/framework/viewers/RichViewer.h"

class TTextField : public TRichViewer {
 public:
  TTextField(TComponent* owner, int width, int height) : TRichViewer(owner) {
    BackColor = Look().Window;
    TextColor = Look().Text;
    SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
  }

 protected:
  void Paint() override {
    TRichViewer::Paint();
    FillRoundRect(Canvas.GetHandle(), GetClientRect(), Look().Radius, CLR_NONE, Look().Border);
  }
};
