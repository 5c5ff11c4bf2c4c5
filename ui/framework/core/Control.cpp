#include "ui/framework/core/Control.h"

#include "foundation/core/Published.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/text/Encoding.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/controls/EdgeSizer.h"
#include "ui/framework/core/ControlDrag.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/menus/Menus.h"

const TClassInfo& TControl::Published() {
  static const TClassInfo info = Describe<This>(
      "TControl", TComponent::Published(),
      {Property("Align", &This::SetAlign, {"alNone", "alTop", "alBottom", "alLeft", "alRight", "alClient"}),
       Property("Caption", &This::SetCaption),
       Property("Text", &This::SetCaption),
       Property("Color", &This::SetColor),
       Property("Cursor", &This::SetCursor),
       Property("Enabled", &This::SetEnabled),
       SubObject("Font", &This::Font),
       Property("Hint", &This::Hint),
       Property("Left", &This::SetLeft),
       Property("Top", &This::SetTop),
       Property("Width", &This::SetWidth),
       Property("Height", &This::SetHeight),
       Property("Visible", &This::SetVisible),
       Property("ContextMenu", &This::SetPopupMenu),
       Property("OnClick", &This::OnClick),
       Property("OnDblClick", &This::OnDblClick),
       Property("OnDragDrop", &This::OnDragDrop),
       Property("OnDragOver", &This::OnDragOver),
       Property("OnEndDrag", &This::OnEndDrag),
       Property("OnMouseDown", &This::OnMouseDown),
       Property("OnMouseMove", &This::OnMouseMove),
       Property("OnMouseUp", &This::OnMouseUp)});
  return info;
}

TControl::TControl(TComponent* owner) : TComponent(owner), fontHeight_(Font.GetHeight()) {
  Font.OnChange = [this] { FontChanged(); };
}

TControl::~TControl() {
  for (TControlWatch* watch = watches_; watch; watch = watch->next_) watch->control_ = nullptr;
  SetDestroying();
  ForgetDragControl(this);
  if (GetCaptureControl() == this) SetCaptureControl(nullptr);
  if (App) App->ForgetControl(this);
  SetParent(nullptr);
}

void TControl::EndLoading() {
  TComponent::EndLoading();
  if (parent_) Perform(CM_PARENT_COLOR_CHANGED);
}

void TControl::Notification(TComponent* component, TComponentOperation operation) {
  TComponent::Notification(component, operation);
  if (operation != opRemoved) return;
  if (component == contextMenu_) contextMenu_ = nullptr;
  if (component == WheelTarget) WheelTarget = nullptr;
}

// ---- Parent

void TControl::SetParent(TWinControl* parent) {
  if (parent == parent_) return;
  if (parent_) parent_->RemoveControl(this);
  if (parent) parent->InsertControl(this);
}

void TControl::SetParentComponent(TComponent* parent) {
  if (auto* control = dynamic_cast<TWinControl*>(parent)) SetParent(control);
}

TComponent* TControl::GetParentComponent() { return parent_; }

void TControl::BringToFront() {
  if (!parent_) return;
  parent_->PlainChildren.Remove(this);
  parent_->PlainChildren.Add(this);
  InvalidateControl(visible_, true);
}

// ---- Place and size

void TControl::SetLeft(int value) {
  SetBounds(value, top_, width_, height_);
  designedBounds_ |= dbLeft;
}

void TControl::SetTop(int value) {
  SetBounds(left_, value, width_, height_);
  designedBounds_ |= dbTop;
}

void TControl::SetWidth(int value) {
  SetBounds(left_, top_, value, height_);
  designedBounds_ |= dbWidth;
}

void TControl::SetHeight(int value) {
  SetBounds(left_, top_, width_, value);
  designedBounds_ |= dbHeight;
}

void TControl::SetBoundsRect(const RECT& bounds) {
  SetBounds(bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top);
}

void TControl::SetBounds(int left, int top, int width, int height) {
  if (left == left_ && top == top_ && width == width_ && height == height_) return;
  InvalidateControl(visible_, false);
  left_ = left, top_ = top, width_ = width, height_ = height;
  Invalidate();
  Perform(WM_WINDOWPOSCHANGED);
  AskParentToRealign();
}

void TControl::SetClientSize(int width, int height) {
  const RECT client = GetClientRect();
  SetSize(width_ - client.right + width, height_ - client.bottom + height);
}

RECT TControl::GetClientRect() { return {0, 0, width_, height_}; }

POINT TControl::GetClientOrigin() {
  POINT origin = parent_ ? parent_->GetClientOrigin() : POINT{};
  origin.x += left_;
  origin.y += top_;
  return origin;
}

POINT TControl::ClientToScreen(POINT point) {
  const POINT origin = GetClientOrigin();
  return {point.x + origin.x, point.y + origin.y};
}

POINT TControl::ScreenToClient(POINT point) {
  const POINT origin = GetClientOrigin();
  return {point.x - origin.x, point.y - origin.y};
}

void TControl::SetAlign(TAlign value) {
  if (value == align_) return;
  const auto isHorizontal = [](TAlign align) { return align == alTop || align == alBottom; };
  const bool swap = !IsLoading() && !(StateFlags & stKeepSize) && align_ != alNone && align_ != alClient &&
                    value != alNone && value != alClient && isHorizontal(align_) != isHorizontal(value);
  align_ = value;
  if (swap) SetSize(height_, width_);
  AskParentToRealign();
}

void TControl::AskParentToRealign() {
  if (parent_) parent_->RealignFor(this);
}

void TControl::ChangeScale(int multiplier, int divisor) {
  if (multiplier != divisor) {
    const uint8_t parts = IsLoading() ? designedBounds_ : uint8_t{dbLeft | dbTop | dbWidth | dbHeight};
    const auto scale = [&](int value) { return MulDiv(value, multiplier, divisor); };
    const int left = parts & dbLeft ? scale(left_) : left_;
    const int top = parts & dbTop ? scale(top_) : top_;
    // The far edge is scaled, not the size, so that neighbours keep touching.
    int width = width_, height = height_;
    if (parts & dbWidth && !(StyleFlags & csFixedWidth))
      width = parts & dbLeft ? scale(left_ + width_) - left : scale(width_);
    if (parts & dbHeight && !(StyleFlags & csFixedHeight))
      height = parts & dbTop ? scale(top_ + height_) - top : scale(height_);
    SetBounds(left, top, width, height);
  }
  designedBounds_ = 0;
}

// ---- Looks and state

void TControl::SetVisible(bool value) {
  if (value == visible_) return;
  VisibleChanging();
  visible_ = value;
  Perform(CM_VISIBLE_CHANGED);
  AskParentToRealign();
}

void TControl::SetEnabled(bool value) {
  if (value == enabled_) return;
  enabled_ = value;
  Perform(CM_ENABLED_CHANGED);
}

void TControl::SetColor(TColor value) {
  if (value == color_) return;
  color_ = value;
  useParentColor_ = false;
  Perform(CM_COLOR_CHANGED);
}

void TControl::SetParentColor(bool value) {
  if (value == useParentColor_) return;
  useParentColor_ = value;
  if (parent_) Perform(CM_PARENT_COLOR_CHANGED);
}

void TControl::FontChanged() {
  if (Font.GetHeight() != fontHeight_) {
    designedBounds_ |= dbFont;
    fontHeight_ = Font.GetHeight();
  }
  Perform(CM_FONT_CHANGED);
}

void TControl::SetCursor(int index) {
  if (index == cursor_) return;
  cursor_ = index;
  Perform(CM_CURSOR_CHANGED);
}

void TControl::SetPopupMenu(TPopupMenu* menu) {
  contextMenu_ = menu;
  if (menu) WatchRemoval(menu);
}

std::u16string TControl::GetTextW() {
  std::u16string text(static_cast<size_t>(Perform(WM_GETTEXTLENGTH)), u'\0');
  if (!text.empty()) text.resize(static_cast<size_t>(Perform(WM_GETTEXT, text.size() + 1, text.data())));
  return text;
}

void TControl::SetTextW(std::u16string_view text) {
  if (text == GetTextW()) return;
  const std::u16string terminated(text);
  Perform(WM_SETTEXT, 0, terminated.c_str());
  Perform(CM_TEXT_CHANGED);
}

std::string TControl::GetCaption() { return WideToUtf8(GetTextW()); }
void TControl::SetCaption(std::string_view text) { SetTextW(Utf8ToWide(text)); }

// ---- Painting

void TControl::InvalidateControl(bool isVisible, bool isOpaque) {
  if (!isVisible || !parent_ || !parent_->HandleAllocated() || IsDestroying()) return;
  const RECT bounds = GetBoundsRect();
  bool erase = !isOpaque && !(parent_->StyleFlags & csOpaque);
  if (erase) {
    // Something that is painted before this control and covers all of it makes the background invisible.
    for (TControl* sibling : parent_->PlainChildren) {
      if (sibling == this) break;
      const RECT other = sibling->GetBoundsRect();
      if (sibling->visible_ && sibling->StyleFlags & csOpaque && other.left <= bounds.left && other.top <= bounds.top &&
          other.right >= bounds.right && other.bottom >= bounds.bottom)
        erase = false;
    }
  }
  InvalidateRect(parent_->ExistingHandle(), &bounds, erase);
}

void TControl::Invalidate() { InvalidateControl(visible_, StyleFlags & csOpaque); }

void TControl::Repaint() {
  if (!visible_ || !parent_ || !parent_->HandleAllocated()) return;
  if (!(StyleFlags & csOpaque)) {
    Invalidate();
    Update();
    return;
  }
  HWND window = parent_->ExistingHandle();
  HDC dc = GetDC(window);
  IntersectClipRect(dc, left_, top_, left_ + width_, top_ + height_);
  parent_->PaintPlainChildren(dc, this);
  ReleaseDC(window, dc);
}

void TControl::Update() {
  if (parent_) parent_->Update();
}

HDC TControl::GetDeviceContext(HWND& window) {
  if (!parent_) return nullptr;
  HDC dc = parent_->GetDeviceContext(window);
  OffsetViewportOrgEx(dc, left_, top_, nullptr);
  IntersectClipRect(dc, 0, 0, width_, height_);
  return dc;
}

// ---- Events

void TControl::Click() { Fire(OnClick, this); }
void TControl::DblClick() { Fire(OnDblClick, this); }
void TControl::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  Fire(OnMouseDown, this, button, shift, x, y);
}
void TControl::MouseMove(TShiftState shift, int x, int y) { Fire(OnMouseMove, this, shift, x, y); }
void TControl::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  Fire(OnMouseUp, this, button, shift, x, y);
}

void TControl::SendCancelMode(TControl* sender) {
  if (TForm* form = ParentFormOf(this)) form->SendCancelMode(sender);
}

// ---- Messages

LRESULT TControl::Perform(UINT message, WPARAM wParam, LPARAM lParam) {
  TWndMessage record{message, wParam, lParam, 0};
  Receive(record);
  return record.Result;
}

void TControl::Receive(TWndMessage& message) {
  if (WindowMethod) {
    const auto method = WindowMethod;
    method(message);
  } else {
    WndProc(message);
  }
}

void TControl::WndProc(TWndMessage& message) {
  if (message.Msg >= WM_KEYFIRST && message.Msg <= WM_KEYLAST) {
    if (TForm* form = ParentFormOf(this); form && form->PreviewChildKey(this, message)) return;
  }
  if (!(StyleFlags & csDoubleClicks)) {
    if (message.Msg == WM_LBUTTONDBLCLK) message.Msg = WM_LBUTTONDOWN;
    if (message.Msg == WM_RBUTTONDBLCLK) message.Msg = WM_RBUTTONDOWN;
    if (message.Msg == WM_MBUTTONDBLCLK) message.Msg = WM_MBUTTONDOWN;
  }
  switch (message.Msg) {
    case WM_MOUSEMOVE:
      if (App) App->HintMouseMessage(this, message);
      break;
    case WM_LBUTTONDOWN:
      if (edgeSizer_ && edgeSizer_->Press(*this, message.X())) return;
      if (DragStart) {
        BeginDrag(true);
        return;
      }
      StateFlags |= stLeftButtonDown;
      break;
    case WM_LBUTTONDBLCLK:
      StateFlags |= stLeftButtonDown;
      break;
    case WM_LBUTTONUP:
      StateFlags &= static_cast<uint16_t>(~stLeftButtonDown);
      break;
  }
  Dispatch(message);
}

void TControl::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      return LeftButtonDown(message);
    case WM_LBUTTONUP:
      return LeftButtonUp(message);
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
      return RightButtonDown(message);
    case WM_RBUTTONUP:
      return RightButtonUp(message);
    case WM_MBUTTONDOWN:
    case WM_MBUTTONDBLCLK: {
      HandleDefault(message);
      const TShiftState twice = message.Msg == WM_MBUTTONDBLCLK ? ssDouble : 0;
      return MouseDown(mbMiddle, ShiftStateFromKeys(message.WParam) | twice, message.X(), message.Y());
    }
    case WM_MBUTTONUP:
      HandleDefault(message);
      return MouseUp(mbMiddle, ShiftStateFromKeys(message.WParam), message.X(), message.Y());
    case WM_MOUSEMOVE: {
      HandleDefault(message);
      TControlWatch watch(this);
      MouseMove(ShiftStateFromKeys(message.WParam), message.X(), message.Y());
      if (!watch.Gone() && edgeSizer_) edgeSizer_->Move(*this, message.X(), message.Y());
      return;
    }
    case WM_MOUSEWHEEL:
      return MouseWheel(message);
    case WM_NCLBUTTONDOWN:
      SendCancelMode(this);
      return HandleDefault(message);
    case WM_CANCELMODE:
      HandleDefault(message);
      if (IsMouseCapture()) {
        SetMouseCapture(false);
        // Ends the press without a click.
        if (StateFlags & stLeftButtonDown) Perform(WM_LBUTTONUP, 0, PointToLParam({-1, -1}));
      }
      if (edgeSizer_) edgeSizer_->Cancel(*this);
      return;

    case CM_VISIBLE_CHANGED:
      return InvalidateControl(true, visible_ && StyleFlags & csOpaque);
    case CM_ENABLED_CHANGED:
    case CM_COLOR_CHANGED:
    case CM_FONT_CHANGED:
      return Invalidate();
    case CM_PARENT_COLOR_CHANGED:
      if (useParentColor_ && (message.WParam || parent_)) {
        SetColor(message.WParam ? static_cast<TColor>(message.LParam) : parent_->GetColor());
        useParentColor_ = true;
      }
      return;
    case CM_HIT_TEST:
      message.Result = 1;
      return;
    case CM_MOUSE_ENTER:
    case CM_MOUSE_LEAVE:
      if (parent_) parent_->Perform(message.Msg, 0, this);
      return;
    case CM_HINT_SHOW:
      if (OnHintRequest) Fire(OnHintRequest, *message.Object<THintInfo>(), message.Result);
      return;
  }
  HandleDefault(message);
}

void TControl::HandleDefault(TWndMessage& message) {
  switch (message.Msg) {
    case WM_SETTEXT:
      text_ = message.Object<char16_t>();
      message.Result = 1;
      return;
    case WM_GETTEXTLENGTH:
      message.Result = static_cast<LRESULT>(text_.size());
      return;
    case WM_GETTEXT: {
      const size_t count = std::min(text_.size() + 1, message.WParam);
      std::copy_n(text_.c_str(), count, message.Object<char16_t>());
      message.Result = static_cast<LRESULT>(std::min(count, text_.size()));
      return;
    }
  }
}

void TControl::LeftButtonDown(TWndMessage& message) {
  TControlWatch watch(this);
  const bool twice = message.Msg == WM_LBUTTONDBLCLK;
  if (twice && edgeSizer_) edgeSizer_->DoubleClick(*this, message.X());
  if (watch.Gone()) return;
  SendCancelMode(this);
  if (watch.Gone()) return;
  HandleDefault(message);
  if (StyleFlags & csCaptureMouse) SetMouseCapture(true);
  if (StyleFlags & csClickEvents) {
    if (twice) {
      DblClick();
      if (watch.Gone()) return;
    } else {
      StateFlags |= stClicked;
    }
  }
  MouseDown(mbLeft, ShiftStateFromKeys(message.WParam) | (twice ? ssDouble : 0), message.X(), message.Y());
}

void TControl::LeftButtonUp(TWndMessage& message) {
  TControlWatch watch(this);
  HandleDefault(message);
  if (StyleFlags & csCaptureMouse) SetMouseCapture(false);
  if (StateFlags & stClicked) {
    StateFlags &= static_cast<uint16_t>(~stClicked);
    const RECT client = GetClientRect();
    if (PtInRect(&client, message.Point())) Click();
    if (watch.Gone()) return;
  }
  MouseUp(mbLeft, ShiftStateFromKeys(message.WParam), message.X(), message.Y());
  if (!watch.Gone() && edgeSizer_) edgeSizer_->Release(*this, message.X());
}

void TControl::RightButtonDown(TWndMessage& message) {
  if (edgeSizer_ && edgeSizer_->IsDragging()) {
    Perform(WM_CANCELMODE);
    return;
  }
  HandleDefault(message);
  if (auto* form = dynamic_cast<TForm*>(GetOwner()); form && form->GetFormStyle() == fsMDIChild) form->BringToFront();
  const TShiftState twice = message.Msg == WM_RBUTTONDBLCLK ? ssDouble : 0;
  MouseDown(mbRight, ShiftStateFromKeys(message.WParam) | twice, message.X(), message.Y());
}

void TControl::RightButtonUp(TWndMessage& message) {
  TControlWatch watch(this);
  MouseUp(mbRight, ShiftStateFromKeys(message.WParam), message.X(), message.Y());
  if (watch.Gone() || message.Result || ShowContextMenu(ClientToScreen(message.Point()))) return;
  HandleDefault(message);
}

// The nearest menu on the way up.
bool TControl::ShowContextMenu(POINT screen) {
  TControl* control = this;
  TPopupMenu* menu;
  while (!(menu = control->GetPopupMenu())) {
    control = control->parent_;
    if (!control || control->StyleFlags & csNoParentMenu) return false;
  }
  SendCancelMode(nullptr);
  menu->PopupComponent = control;
  menu->Popup(screen.x, screen.y);
  return true;
}

// ---- The wheel: it scrolls what the mouse is over, or what that names

void TControl::MouseWheel(TWndMessage& message) {
  TControl* scroller = this;
  while (scroller && !scroller->OnWheel && !scroller->WheelTarget && scroller->GetWheelKind() == wkNone)
    scroller = scroller->parent_;
  if (!scroller || (scroller == this && GetWheelKind() == wkOwn)) return HandleDefault(message);
  if (scroller != this) {
    message.Result = scroller->Perform(message.Msg, message.WParam, message.LParam);
    return;
  }

  message.Result = 1;
  UINT lines = 3;
  SystemParametersInfo(SPI_GETWHEELSCROLLLINES, &lines);
  const bool page = lines == UINT_MAX;
  const int delta = GET_WHEEL_DELTA_WPARAM(message.WParam), direction = delta > 0 ? -1 : 1;
  const TShiftState shift = ShiftStateFromKeys(message.WParam);
  if (OnWheel) return Fire(OnWheel, shift, std::abs(delta), static_cast<int>(lines), direction);
  if (shift & ~ssShift) return;
  TControl* target = this;
  while (target->WheelTarget) target = target->WheelTarget;
  // Fine wheels turn in steps of less than a notch.
  static int turned = 0;
  if (turned * delta < 0) turned = 0;
  for (turned += delta; std::abs(turned) >= WHEEL_DELTA; turned += direction * WHEEL_DELTA)
    target->ScrollByWheel(direction, static_cast<int>(lines), page || shift & ssShift);
}
