// A flat button of a toolbar. Its Tag is the command whose picture and state it shows, and which a click runs.
#pragma once

#include "commands/toolbars/ToolbarSettings.h"
#include "foundation/managers/Formats.h"
#include "ui/framework/core/CustomControl.h"
#include "ui/framework/core/SpokenControl.h"

class TCommandBarButton : public TGraphicControl, public TSpokenControl {
  PUBLISHED(TCommandBarButton)

 public:
  enum TFace : uint8_t {
    bfCommand,
    bfDropDownArrow,  // behind the button of the same command, its Partner
    bfSeparator,
    bfLineBreak,   // these two only while the toolbars are customised
    bfBox,         // stands in for a box, with its name
    bfScrollLeft,  // the arrows of the band, in the order of TArrow
    bfScrollUp,
    bfScrollRight,
    bfScrollDown,
  };
  TCommandBarButton(TWinControl* bar, int command, TFace face = bfCommand);

  void UpdateState();
  void Click() override;
  void DescribeTo(SpokenButton& button) override;
  void SetFocused(bool value) override;

  TFace Face;
  TCommandBarButton* Partner = nullptr;
  int ListIndex = 0;  // of its entry in the toolbar's list

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void PaintBackground();
  void PaintImage();
  void PaintStandIn();
  void PaintColorBar(const RECT& image);
  void InvalidateWithPartner();
  void OpenMenu();

  struct TState {
    TCheckState Check = csOff;
    TDocColor Color = 0;  // of the bar below the pictures of highlight and font colour
    bool Painter = false;
    bool operator==(const TState&) const = default;
  } state_;
  bool hover_ = false, focused_ = false;
};

// Round the buttons and boxes whose commands serve the format painter.
void DrawPainterFrame(HDC dc, const RECT& rect);
