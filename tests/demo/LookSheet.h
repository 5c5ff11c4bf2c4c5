// Every part that controls are drawn from, in every state; the glyphs and the samples of picture layouts.
#pragma once

#include "ui/framework/core/CustomControl.h"

class TLookSheet : public TCustomControl {
 public:
  explicit TLookSheet(TComponent* owner);

 protected:
  void Paint() override;
};
