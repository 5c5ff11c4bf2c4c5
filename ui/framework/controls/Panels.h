// Simple things to look at: a panel that holds controls, lines and frames, a picture, and an area that its owner
// paints. Edges are flat: one line, quiet when raised and firmer when lowered.
#pragma once

#include "foundation/graphics/Picture.h"
#include "ui/framework/core/CustomControl.h"

enum TPanelBevel : uint8_t { bvNone, bvLowered, bvRaised };

// A panel's caption stands in the middle.
class TPanel : public TCustomControl {
  PUBLISHED(TPanel)

 public:
  explicit TPanel(TComponent* owner = nullptr);

  // From outside in: outer bevel, border, inner bevel.
  void SetBevelOuter(TPanelBevel value) { Set(outer_, value); }
  void SetBevelInner(TPanelBevel value) { Set(inner_, value); }
  void SetBevelWidth(int value) { Set(bevelWidth_, value); }
  void SetBorderWidth(int value) { Set(borderWidth_, value); }
  void SetBorderStyle(bool framed);  // the frame of a field round it all
  int GetEdgeWidth() const;          // of bevels and border together

 protected:
  void AlignControls(TControl* moved, RECT& rect) override;
  void CreateParams(TCreateParams& params) override;
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  template <typename T>
  void Set(T& field, T value) {
    field = value;
    Realign();
    Invalidate();
  }
  TPanelBevel outer_ = bvRaised, inner_ = bvNone;
  int bevelWidth_, borderWidth_ = 0;
  bool framed_ = false;
};

enum TBevelShape : uint8_t { bsBox, bsFrame, bsTopLine, bsRect };

class TBevel : public TGraphicControl {
  PUBLISHED(TBevel)

 public:
  explicit TBevel(TComponent* owner = nullptr, TBevelShape shape = bsBox);
  void SetShape(TBevelShape value);  // bsRect is framed with the canvas's brush
  bool Raised = false;

 protected:
  void Paint() override;

 private:
  TBevelShape shape_;
};

class TImage : public TGraphicControl {
  PUBLISHED(TImage)

 public:
  explicit TImage(TComponent* owner = nullptr);

  TPicture Picture;
  HICON Icon = nullptr;  // drawn instead of the picture; not owned
  void SetAutoSize(bool value) { Set(autoSize_, value); }
  void SetCenter(bool value) { Set(center_, value); }
  void SetStretch(bool value) { Set(stretch_, value); }
  void SetTransparent(bool value) { Set(transparent_, value); }
  RECT DestRect() const;

 protected:
  void Paint() override;

 private:
  void Set(bool& option, bool value);
  void PictureChanged();
  bool autoSize_ = false, center_ = false, stretch_ = false, transparent_ = false;
  bool drawing_ = false;
};

// OnPaint draws on Canvas, which has the control's font and its colour as the brush.
class TPaintBox : public TGraphicControl {
  PUBLISHED(TPaintBox)

 public:
  using TGraphicControl::TGraphicControl;
  TNotifyEvent OnPaint;

 protected:
  void Paint() override;
};

// Draws width rings inside rect, and takes them off it.
void DrawBevelFrame(TCanvas& canvas, RECT& rect, TColor topColor, TColor bottomColor, int width);
