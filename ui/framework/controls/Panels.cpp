#include "ui/framework/controls/Panels.h"

#include "foundation/core/Published.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/Bitmap.h"
#include "platform/Look.h"

const TClassInfo& TPanel::Published() {
  static const std::vector<std::string> bevels{"bvNone", "bvLowered", "bvRaised"};
  static const TClassInfo info = Describe<This>(
      "TPanel", TCustomControl::Published(),
      {Property("BevelInner", &This::SetBevelInner, bevels), Property("BevelOuter", &This::SetBevelOuter, bevels)});
  return info;
}
const TClassInfo& TBevel::Published() {
  static const TClassInfo info =
      Describe<This>("TBevel", TGraphicControl::Published(),
                     {Property("Shape", &This::SetShape, {"bsBox", "bsFrame", "bsTopLine", "bsRect"})});
  return info;
}
const TClassInfo& TImage::Published() {
  static const TClassInfo info =
      Describe<This>("TImage", TGraphicControl::Published(),
                     {Property("AutoSize", &This::SetAutoSize), Property("Center", &This::SetCenter)});
  return info;
}
const TClassInfo& TPaintBox::Published() {
  static const TClassInfo info =
      Describe<This>("TPaintBox", TGraphicControl::Published(), {Property("OnPaint", &This::OnPaint)});
  return info;
}

namespace {
COLORREF EdgeColor(bool raised) { return raised ? Look().Divider : Look().Border; }
}  // namespace

void DrawBevelFrame(TCanvas& canvas, RECT& rect, TColor topColor, TColor bottomColor, int width) {
  for (; width > 0; --width) {
    const auto [left, top, right, bottom] = rect;
    canvas.FillRectWithColor(topColor, {left, top, right, top + 1});
    canvas.FillRectWithColor(topColor, {left, top, left + 1, bottom});
    canvas.FillRectWithColor(bottomColor, {right - 1, top, right, bottom});
    canvas.FillRectWithColor(bottomColor, {left, bottom - 1, right, bottom});
    InflateRect(&rect, -1, -1);
  }
}

// ---- Panel

TPanel::TPanel(TComponent* owner) : TCustomControl(owner), bevelWidth_(Look().Line) {
  StyleFlags = csAcceptsControls | csCaptureMouse | csClickEvents | csOpaque | csDoubleClicks | csSkipTab;
  SetColor(SystemColor(COLOR_BTNFACE));
}

void TPanel::SetBorderStyle(bool framed) {
  if (std::exchange(framed_, framed) != framed) RecreateWnd();
}

void TPanel::CreateParams(TCreateParams& params) {
  TCustomControl::CreateParams(params);
  if (framed_) params.ExStyle |= WS_EX_CLIENTEDGE;
}

int TPanel::GetEdgeWidth() const { return borderWidth_ + bevelWidth_ * ((outer_ != bvNone) + (inner_ != bvNone)); }

void TPanel::AlignControls(TControl* moved, RECT& rect) {
  InflateRect(&rect, -GetEdgeWidth(), -GetEdgeWidth());
  TCustomControl::AlignControls(moved, rect);
}

void TPanel::Paint() {
  RECT rect = GetClientRect();
  const auto drawBevel = [&](TPanelBevel bevel) {
    const COLORREF color = EdgeColor(bevel == bvRaised);
    if (bevel != bvNone) DrawBevelFrame(Canvas, rect, color, color, bevelWidth_);
  };
  Canvas.FillRectWithColor(GetColor(), rect);
  drawBevel(outer_);
  InflateRect(&rect, -borderWidth_, -borderWidth_);
  drawBevel(inner_);

  const std::u16string caption = GetTextW();
  Canvas.Font = Font;
  Canvas.Brush.SetStyle(bsClear);
  DrawTextW(Canvas.GetHandle(), caption.c_str(), static_cast<int>(caption.size()), &rect,
            DT_SINGLELINE | DT_EXPANDTABS | DT_VCENTER | DT_CENTER);
}

void TPanel::Dispatch(TWndMessage& message) {
  if (message.Msg == CM_TEXT_CHANGED) Invalidate();
  TCustomControl::Dispatch(message);
}

// ---- Bevel

TBevel::TBevel(TComponent* owner, TBevelShape shape) : TGraphicControl(owner), shape_(shape) {
  SetCursor(crArrow);
  SetSize(Look().Line, Look().Line);
}

void TBevel::SetShape(TBevelShape value) {
  if (std::exchange(shape_, value) != value) Invalidate();
}

void TBevel::Paint() {
  RECT rect = GetClientRect();
  switch (shape_) {
    case bsBox:
      return DrawBevelFrame(Canvas, rect, EdgeColor(Raised), EdgeColor(Raised), Look().Line);
    case bsFrame:
      return FillRoundRect(Canvas.GetHandle(), rect, Look().Radius, CLR_NONE, Look().Divider);
    case bsTopLine:
      return Canvas.FillRectWithColor(Look().Divider, {0, 0, rect.right, Look().Line});
    case bsRect:
      return Canvas.FrameRect(rect);
  }
}

// ---- Image

TImage::TImage(TComponent* owner) : TGraphicControl(owner) {
  Picture.OnChange = [this] { PictureChanged(); };
}

void TImage::Set(bool& option, bool value) {
  option = value;
  PictureChanged();
}

RECT TImage::DestRect() const {
  if (stretch_) return {0, 0, GetWidth(), GetHeight()};
  RECT rect{0, 0, Picture.GetWidth(), Picture.GetHeight()};
  if (center_) OffsetRect(&rect, (GetWidth() - rect.right) / 2, (GetHeight() - rect.bottom) / 2);
  return rect;
}

void TImage::PictureChanged() {
  if (drawing_) return;
  const int width = Picture.GetWidth(), height = Picture.GetHeight();
  if (autoSize_ && width > 0 && height > 0) SetSize(width, height);
  if (TGraphic* graphic = Picture.GetGraphic(); graphic && graphic->GetTransparent() != transparent_)
    graphic->SetTransparent(transparent_);
  Invalidate();
}

void TImage::Paint() {
  if (Icon) {
    DrawIconEx(Canvas.GetHandle(), 0, 0, Icon, GetWidth(), GetHeight(), 0, nullptr, DI_NORMAL);
    return;
  }
  TGraphic* graphic = Picture.GetGraphic();
  if (!graphic || graphic->IsEmpty()) return;
  const TValueScope drawing(drawing_, true);
  const RECT dest = DestRect();
  const int width = dest.right - dest.left, height = dest.bottom - dest.top;
  if ((width == graphic->GetWidth() && height == graphic->GetHeight()) || width <= 1 || height <= 1)
    return Canvas.Draw(dest.left, dest.top, graphic);
  TBitmap whole(graphic->GetWidth(), graphic->GetHeight(), pf24bit);
  whole.GetCanvas().FillRectWithColor(GetColor(), {0, 0, whole.GetWidth(), whole.GetHeight()});
  whole.GetCanvas().Draw(0, 0, graphic);
  Canvas.Draw(dest.left, dest.top, whole.ResizedCopy(width, height, false).get());
}

// ---- Paint box

void TPaintBox::Paint() {
  Canvas.Font = Font;
  Canvas.Brush.SetColor(GetColor());
  Fire(OnPaint, this);
}
