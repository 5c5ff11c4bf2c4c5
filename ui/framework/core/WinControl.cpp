// The life of a window, its children, and its messages on their way to the handlers. Keys and focus: Focus.cpp;
// alignment: Alignment.cpp; painting: Painting.cpp.
#include "ui/framework/core/WinControl.h"

#include "foundation/core/Errors.h"
#include "foundation/core/Published.h"
#include "foundation/core/ValueScope.h"
#include "foundation/text/Encoding.h"
#include "ui/framework/App.h"
#include "ui/framework/core/CustomControl.h"
#include "ui/framework/forms/Forms.h"

namespace {

// Filled by Bind and emptied by Unbind, so a window is found from its first message or its
// creation until WM_NCDESTROY.
std::unordered_map<HWND, TWinControl*> controls;  // by window
// Set only around CreateWindowHandle: ControlWindowProc gives the first message from an unknown
// window to this control.
TWinControl* controlBeingCreated = nullptr;
TControl* plainCapture = nullptr;  // the control without a window for which its parent's window holds the mouse

}  // namespace

const TClassInfo& TWinControl::Published() {
  static const TClassInfo info = Describe<This>(
      "TWinControl", TControl::Published(),
      {Property("TabOrder", &This::SetTabOrder), Property("TabStop", &This::SetTabStop),
       Property("OnEnter", &This::OnEnter), Property("OnExit", &This::OnExit), Property("OnKeyDown", &This::OnKeyDown),
       Property("OnKeyPress", &This::OnKeyPress), Property("OnKeyUp", &This::OnKeyUp)});
  return info;
}

TWinControl* FindControl(HWND window) {
  const auto found = controls.find(window);
  return found == controls.end() ? nullptr : found->second;
}

TWinControl::TWinControl(TComponent* owner) : TControl(owner) {
  static UINT nextID = 1;
  // Serves as the child window's ID, by which owner-draw messages find their control again in
  // FindChildByID.
  id_ = nextID++;
  Brush.SetColor(GetColor());
}

TWinControl::~TWinControl() {
  // From here on ControlWindowProc passes messages straight to the class procedure, so no handler
  // runs in a half-destroyed object. The focus must leave while the window still exists.
  SetDestroying();
  if (TForm* form = ParentFormOf(this); form && form != this) form->DefocusControl(this, true);
  if (handle_) DestroyWindow(handle_);
  // Their windows went with this one, and WM_NCDESTROY has unbound them. Each child is taken off
  // the lists before it is deleted, from the last to the first.
  while (const int count = GetControlCount()) {
    TControl* child = GetControl(count - 1);
    RemoveControl(child);
    delete child;
  }
  SetParent(nullptr);
}

void TWinControl::EndLoading() {
  // The places read from the form are applied in ascending order, so that one already set isn't
  // pushed away by a lower one that follows.
  for (int place = 0; place < TabOrderList.Count(); ++place) {
    for (TWinControl* child : TabOrderList) {
      if (child->tabOrderRead_ != place) continue;
      child->tabOrderRead_ = -1;
      child->SetTabOrder(place);
      // One child for each place: of two that read the same number, only the first one found gets
      // it.
      break;
    }
  }
  TControl::EndLoading();
  // Insertion left this out while the control was loading, and UpdateShowing wouldn't have shown
  // it then.
  if (GetParent()) UpdateControlState();
}

// ---- Children

TControl* TWinControl::GetControl(int index) const {
  // One index runs over both lists, children without a window first: with three of those, index 4
  // is WindowChildren[1].
  return index < PlainChildren.Count() ? PlainChildren[index] : WindowChildren[index - PlainChildren.Count()];
}

// A control contains itself; null is contained in nothing.
bool TWinControl::ContainsControl(const TControl* control) const {
  while (control && control != this) control = control->GetParent();
  return control;
}

// Looks only among children without a window, from the topmost, which is last in the list,
// downwards. A child that answers CM_HIT_TEST with 0 lets the search go on below it.
TControl* TWinControl::ControlAtPos(POINT point, bool allowDisabled) {
  for (int i = PlainChildren.Count() - 1; i >= 0; --i) {
    TControl* child = PlainChildren[i];
    const POINT inside{point.x - child->GetLeft(), point.y - child->GetTop()};
    const RECT client = child->GetClientRect();
    if (child->GetVisible() && (child->GetEnabled() || allowDisabled) && PtInRect(&client, inside) &&
        child->Perform(CM_HIT_TEST, 0, PointToLParam(inside)))
      return child;
  }
  return nullptr;
}

void TWinControl::InsertControl(TControl* child) {
  // Parents hear of the child before it is in a list, and CM_CONTROL_CHANGE follows when it is in
  // place.
  Perform(CM_CONTROL_LIST_CHANGE, reinterpret_cast<WPARAM>(child), 1);
  auto* window = dynamic_cast<TWinControl*>(child);
  if (window) {
    WindowChildren.Add(window);
    TabOrderList.Add(window);
  } else {
    PlainChildren.Add(child);
  }
  child->parent_ = this;
  // A child that is still loading gets its window and showing state in EndLoading.
  if (!child->IsLoading()) {
    child->Perform(CM_PARENT_COLOR_CHANGED);
    if (window) {
      window->UpdateControlState();
    } else {
      child->Invalidate();
    }
    RealignFor(child);
  }
  Perform(CM_CONTROL_CHANGE, reinterpret_cast<WPARAM>(child), 1);
}

void TWinControl::RemoveControl(TControl* child) {
  // The reverse of InsertControl: this message goes out while the child is still there, the list
  // change after it has gone.
  Perform(CM_CONTROL_CHANGE, reinterpret_cast<WPARAM>(child), 0);
  if (auto* window = dynamic_cast<TWinControl*>(child)) {
    // Focus and window are given up while parent_ is still set, since both need the way up to the
    // form.
    if (TForm* form = ParentFormOf(this)) form->DefocusControl(window, true);
    window->DestroyHandle();
    WindowChildren.Remove(window);
    TabOrderList.Remove(window);
  } else {
    // Its area is invalidated while it still has a parent, because it is the parent's window that
    // must be repainted.
    child->InvalidateControl(child->GetVisible(), false);
    PlainChildren.Remove(child);
  }
  child->parent_ = nullptr;
  Perform(CM_CONTROL_LIST_CHANGE, reinterpret_cast<WPARAM>(child), 0);
  Realign();
}

// Stops at the first non-zero result. Both counts are checked because a handler may remove
// children, which shortens the list, or add some, which aren't visited in this round.
void TWinControl::PassToChildren(TWndMessage& message) {
  const int count = GetControlCount();
  for (int i = 0; i < count && i < GetControlCount() && !message.Result; ++i) GetControl(i)->Receive(message);
}

void TWinControl::NotifyChildren(UINT message) {
  TWndMessage record{message, 0, 0, 0};
  PassToChildren(record);
}

void TWinControl::BringToFront() {
  if (TWinControl* parent = GetParent()) {
    // The last in the list is the topmost. The list has to agree with the windows, because
    // CreateHandle takes the stacking order from it.
    parent->WindowChildren.Remove(this);
    parent->WindowChildren.Add(this);
  }
  if (handle_) SetWindowPos(handle_, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

// ---- The window

HWND TWinControl::GetHandle() {
  if (!handle_) {
    if (TWinControl* parent = GetParent()) parent->GetHandle();
    // Asked again, because creating the parent's window may have created this one too.
    if (!handle_) CreateHandle();
  }
  return handle_;
}

void TWinControl::CreateHandle() {
  CreateWnd();
  TWinControl* parent = GetParent();
  if (!handle_ || !parent) return;
  // Directly below the next sibling that has a window.
  HWND above = HWND_TOP;
  // Siblings further on in the list lie higher. If none of them has a window, above is null, which
  // is the same as HWND_TOP.
  for (int i = parent->WindowChildren.IndexOf(this) + 1; i > 0 && i < parent->WindowChildren.Count(); ++i) {
    above = parent->WindowChildren[i]->handle_;
    if (above) break;
  }
  SetWindowPos(handle_, above, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

// WS_VISIBLE isn't among the styles: the window starts hidden and is shown through
// CM_SHOWING_CHANGED, when its children are ready.
void TWinControl::CreateParams(TCreateParams& params) {
  params.Caption = text_;
  params.Style = WS_CHILD | WS_CLIPSIBLINGS;
  if (StyleFlags & csAcceptsControls) {
    params.Style |= WS_CLIPCHILDREN;
    params.ExStyle |= WS_EX_CONTROLPARENT;
  }
  if (!GetEnabled()) params.Style |= WS_DISABLED;
  if (tabStop_) params.Style |= WS_TABSTOP;
  params.X = GetLeft(), params.Y = GetTop(), params.Width = GetWidth(), params.Height = GetHeight();
  // Asking for the parent's handle creates the parent's window if it isn't there yet.
  params.WndParent = GetParent() ? GetParent()->GetHandle() : hostWindow_;
}

void TWinControl::CreateWnd() {
  TCreateParams params;
  CreateParams(params);
  // A derived control that names a system class keeps it; the others get a class of their own,
  // named after the control's type.
  if (params.ClassName.empty()) params.ClassName = RegisterControlClass(ClassInfo().Name, params.ClassStyle);
  {
    const TValueScope<TWinControl*> creating(controlBeingCreated, this);
    CreateWindowHandle(params);
  }
  if (!handle_) throw Exception("Impossible de créer une fenêtre.");
  // From now on the window keeps the text. DestroyWnd fetches it back, so that it survives a
  // recreation.
  text_.clear();
  // The window system may have given the window another size than was asked for.
  UpdateBounds();
  Perform(WM_SETFONT, reinterpret_cast<WPARAM>(Font.GetHandle()), 1);
}

void TWinControl::CreateWindowHandle(const TCreateParams& params) {
  const bool child = params.Style & WS_CHILD;
  // For a child window the menu parameter carries the ID. A failed creation returns null, which
  // Bind ignores and CreateWnd reports.
  Bind(CreateWindowExW(params.ExStyle, params.ClassName.c_str(), params.Caption.c_str(), params.Style, params.X,
                       params.Y, params.Width, params.Height, params.WndParent,
                       child ? reinterpret_cast<HMENU>(uintptr_t{id_}) : nullptr, params.Param));
}

// Windows of the program's own classes are bound by their first message; those of a system class when they exist.
void TWinControl::Bind(HWND window) {
  // For the program's own classes this is the second call, as the first message has bound the
  // window already.
  if (!window || handle_ == window) return;
  handle_ = window;
  controls[window] = this;
  const auto procedure = reinterpret_cast<WNDPROC>(GetWindowLongPtr(window, GWLP_WNDPROC));
  // A window of a system class keeps its own procedure as the default one, and ControlWindowProc
  // takes its place.
  if (procedure != ControlWindowProc) {
    classWndProc_ = procedure;
    SetWindowLongPtr(window, GWLP_WNDPROC, reinterpret_cast<intptr_t>(ControlWindowProc));
  }
}

std::u16string RegisterControlClass(std::string_view name, UINT style) {
  // The styles belong to the registered class, so each combination needs its own name: TScrollBox
  // with CS_HREDRAW and CS_VREDRAW, 2 and 1, becomes "TScrollBox.3". A second control with the
  // same name and styles reuses the class.
  const std::u16string className =
      Utf8ToWide(name) + u'.' + static_cast<char16_t>(u'0' + (style & 15)) + (style & CS_DROPSHADOW ? u"S" : u"");
  WNDCLASSW info;
  if (!GetClassInfoW(className.c_str(), &info)) {
    info.style = style;
    info.lpfnWndProc = ControlWindowProc;
    info.hCursor = LoadCursor(IDC_ARROW);
    info.lpszClassName = className.c_str();
    RegisterClassW(&info);
  }
  return className;
}

void TWinControl::DestroyWnd() {
  // Must be read while the window exists; the next CreateParams passes it on as the caption.
  // Borrowed contexts are returned before their window is gone.
  text_ = GetWindowTextW(handle_);
  ReleaseCanvasContexts();
  DestroyWindowHandle();
}

void TWinControl::DestroyWindowHandle() { DestroyWindow(handle_); }

void TWinControl::DestroyHandle() {
  if (!handle_) return;
  // Destroying the parent alone would take the child windows along without DestroyWnd, and their
  // texts would be lost.
  for (int i = WindowChildren.Count() - 1; i >= 0; --i) WindowChildren[i]->DestroyHandle();
  DestroyWnd();
}

void TWinControl::RecreateWnd() {
  // Without a window there is nothing to do: CreateParams reads the new values when one is
  // created.
  if (handle_) Perform(CM_RECREATE_WND);
}

void TWinControl::SetParentWindow(HWND window) {
  // A control with a parent lives in the parent's window and can't have a host as well.
  if (GetParent() || window == hostWindow_) return;
  DestroyHandle();
  hostWindow_ = window;
  UpdateControlState();
}

// ---- Showing: a window is shown when the control and all its parents are visible

void TWinControl::UpdateShowing() {
  // Only the control's own state is asked here; UpdateControlState has checked the parents.
  const bool showing = GetVisible() && !IsLoading();
  if (showing) {
    GetHandle();
    // Children come first, so that the window appears complete and not piece by piece.
    for (int i = 0; i < WindowChildren.Count(); ++i) WindowChildren[i]->UpdateShowing();
  }
  if (handle_ && showing != windowShown_) {
    // Set before the message, because its handler chooses between showing and hiding by it.
    windowShown_ = showing;
    Perform(CM_SHOWING_CHANGED);
  }
}

void TWinControl::UpdateControlState() {
  TWinControl* top = this;
  while (TWinControl* parent = top->GetParent()) {
    top = parent;
    // Under a hidden parent nothing is done now. When the parent is shown, its UpdateShowing comes
    // down to this control.
    if (!top->windowShown_) return;
  }
  // A tree that hangs neither in a form nor in a host window has nowhere to appear, so no windows
  // are made for it.
  if (top->hostWindow_ || dynamic_cast<TForm*>(top)) UpdateShowing();
}

// ---- Place and size

void TWinControl::SetBounds(int left, int top, int width, int height) {
  if (left == GetLeft() && top == GetTop() && width == GetWidth() && height == GetHeight()) return;
  if (handle_ && !IsIconic(handle_)) {
    SetWindowPos(handle_, nullptr, left, top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    // Reads back what the window really got, as it may refuse or limit the size.
    UpdateBounds();
  } else {
    // A minimized window stays so; the bounds go into its placement and hold once it is restored.
    left_ = left, top_ = top, width_ = width, height_ = height;
    if (handle_) {
      WINDOWPLACEMENT placement;
      GetWindowPlacement(handle_, &placement);
      placement.rcNormalPosition = GetBoundsRect();
      SetWindowPlacement(handle_, &placement);
    }
  }
  AskParentToRealign();
}

void TWinControl::UpdateBounds() {
  RECT rect;
  // The rectangle of a minimized window says nothing about its real size, so the normal position
  // is taken.
  if (IsIconic(handle_)) {
    WINDOWPLACEMENT placement;
    GetWindowPlacement(handle_, &placement);
    rect = placement.rcNormalPosition;
  } else {
    GetWindowRect(handle_, &rect);
    if (GetWindowLongPtr(handle_, GWL_STYLE) & WS_CHILD) {
      // GetWindowRect gives screen coordinates, but a child's place counts from its parent's
      // client area.
      POINT corners[2] = {{rect.left, rect.top}, {rect.right, rect.bottom}};
      MapWindowPoints(nullptr, ::GetParent(handle_), corners, 2);
      rect = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    }
  }
  left_ = rect.left, top_ = rect.top, width_ = rect.right - rect.left, height_ = rect.bottom - rect.top;
}

RECT TWinControl::GetClientRect() {
  RECT client;
  ::GetClientRect(GetHandle(), &client);
  return client;
}

POINT TWinControl::GetClientOrigin() {
  POINT origin;
  ::ClientToScreen(GetHandle(), &origin);
  return origin;
}

HDC TWinControl::GetDeviceContext(HWND& window) {
  window = GetHandle();
  // The window is returned along with the context, because ReleaseDC needs both.
  return GetDC(window);
}

void TWinControl::ScrollContents(int deltaX, int deltaY) {
  const bool visible = handle_ && IsWindowVisible(handle_);
  // This moves the child windows along with the picture, so below only their new places are read.
  // In a hidden window they are moved one by one.
  if (visible) ScrollWindow(handle_, deltaX, deltaY);
  for (int i = 0; i < GetControlCount(); ++i) {
    TControl* child = GetControl(i);
    auto* window = dynamic_cast<TWinControl*>(child);
    if (!window || !window->handle_) {
      // Without a window, the place is nothing but these fields.
      child->left_ += deltaX;
      child->top_ += deltaY;
    } else {
      if (!visible)
        SetWindowPos(window->handle_, nullptr, window->left_ + deltaX, window->top_ + deltaY, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
      window->UpdateBounds();
    }
  }
  Realign();
}

void TWinControl::ChangeScale(int multiplier, int divisor) {
  // The children would otherwise be realigned after each step, at sizes that are only half scaled.
  DisableAlign();
  ScaleChildren(multiplier, divisor);
  TControl::ChangeScale(multiplier, divisor);
  EnableAlign();
}

void TWinControl::ScaleChildren(int multiplier, int divisor) {
  for (int i = 0; i < GetControlCount(); ++i) GetControl(i)->ChangeScale(multiplier, divisor);
}

// ---- Messages

LRESULT ControlWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  TWinControl* control = FindControl(window);
  if (!control && controlBeingCreated) {
    // Cleared at once, so that another window created during this creation isn't bound to the same
    // control.
    control = std::exchange(controlBeingCreated, nullptr);
    control->Bind(window);
  }
  if (!control) return DefWindowProc(window, message, wParam, lParam);

  TWndMessage record{message, wParam, lParam, 0};
  if (control->IsDestroying()) {
    // Its events belong to objects that are half gone.
    record.Result = CallWindowProc(control->classWndProc_, window, message, wParam, lParam);
    // The last message a window gets. After it the handle must not be used or found any more.
    if (message == WM_NCDESTROY) control->Unbind();
    return record.Result;
  }
  // An exception must not pass through the window system's call, so it ends here and is reported.
  try {
    control->Receive(record);
  } catch (...) {
    // A key whose command fails or is given up has been used: it isn't typed as well.
    if (message == CN_KEYDOWN || message == CN_SYSKEYDOWN || message == CN_SYSCHAR) record.Result = 1;
    App->HandleException(control);
  }
  // Contexts borrowed by canvases during the message don't outlive it.
  ReleaseCanvasContexts();
  return record.Result;
}

void TWinControl::Unbind() {
  controls.erase(handle_);
  handle_ = nullptr;
  // A new window starts hidden; with the old state kept, UpdateShowing would see no change and
  // leave it so.
  windowShown_ = false;
}

// Sorts out what must not reach the control or belongs to a child without a window, before
// TControl takes the rest.
void TWinControl::WndProc(TWndMessage& message) {
  switch (message.Msg) {
    case WM_SETFOCUS: {
      TForm* form = ParentFormOf(this);
      // The form may refuse the focus; then the control never hears of it.
      if (form && !form->FocusArrived(this)) return;
      break;
    }
    case WM_KILLFOCUS:
      if (StateFlags & stFocusing) return;
      break;
    case WM_CANCELMODE:
      // The window system knows only the window that holds the mouse, so the child for which it
      // does is told here.
      if (plainCapture && plainCapture->GetParent() == this && ::GetCapture() == handle_)
        plainCapture->Perform(WM_CANCELMODE);
      break;
    case WM_NCHITTEST:
      TControl::WndProc(message);
      // A transparent window would let the mouse through to what lies behind. A child at that
      // point needs it, so the window claims the hit. The point of this message is in screen
      // coordinates.
      if (message.Result == HTTRANSPARENT && ControlAtPos(ScreenToClient(message.Point()), false))
        message.Result = HTCLIENT;
      return;
    case WM_UPDATEUISTATE:
      if (FilterKeyboardCues(message)) return;
      break;
  }
  if (message.Msg >= WM_KEYFIRST && message.Msg <= WM_KEYLAST && Dragging()) return;
  // The wheel is left out: its point is in screen coordinates, and it isn't meant for the child
  // beneath.
  if (message.Msg >= WM_MOUSEFIRST && message.Msg < WM_MOUSEWHEEL) {
    TControl* child = nullptr;
    // Without a capture the child under the mouse gets the message. During one it is the child
    // that asked for it, wherever the mouse is, or else the window itself.
    if (::GetCapture() != handle_) {
      child = ControlAtPos(message.Point(), false);
    } else if (plainCapture && plainCapture->GetParent() == this) {
      child = plainCapture;
    }
    if (child) {
      const POINT point = message.Point();
      // The point is turned into the child's coordinates: 50, 40 becomes 20, 30 for a child at 30,
      // 10.
      message.Result = child->Perform(message.Msg, message.WParam,
                                      PointToLParam({point.x - child->GetLeft(), point.y - child->GetTop()}));
      return;
    }
  }
  TControl::WndProc(message);
}

void TWinControl::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_PAINT:
      if (GetControlCount()) return PaintWithChildren(message);
      return HandleDefault(message);
    case WM_ERASEBKGND:
      return EraseBackground(message);

    case WM_COMMAND:
    case WM_HSCROLL:
    case WM_VSCROLL:
      // A menu command or the window's own scroll bar has no control in lParam; no child is found
      // then, and Reflect falls back to the default.
      return Reflect(FindControl(reinterpret_cast<HWND>(message.LParam)), message);
    case WM_NOTIFY:
      return Reflect(FindControl(message.Object<NMHDR>()->hwndFrom), message);
    case WM_DRAWITEM:
      // These records name the control by its ID, so it is looked up among the direct children.
      return Reflect(FindChildByID(message.Object<DRAWITEMSTRUCT>()->CtlID), message);
    case WM_MEASUREITEM:
      return Reflect(FindChildByID(message.Object<MEASUREITEMSTRUCT>()->CtlID), message);
    case WM_DELETEITEM:
      return Reflect(FindChildByID(message.Object<DELETEITEMSTRUCT>()->CtlID), message);
    case WM_COMPAREITEM:
      return Reflect(FindChildByID(message.Object<COMPAREITEMSTRUCT>()->CtlID), message);
    case WM_PARENTNOTIFY:
      // Only for these two does lParam hold a window; for mouse clicks it is a point.
      if (LOWORD(message.WParam) == WM_CREATE || LOWORD(message.WParam) == WM_DESTROY)
        return Reflect(FindControl(reinterpret_cast<HWND>(message.LParam)), message);
      return HandleDefault(message);

    case WM_SYSCOLORCHANGE:
      RefreshSystemColorObjects();
      Perform(CM_SYS_COLOR_CHANGE);
      return;
    case WM_SIZE:
      // The new bounds have to be known before the children are aligned in them.
      UpdateBounds();
      HandleDefault(message);
      return Realign();
    case WM_MOVE:
      HandleDefault(message);
      return UpdateBounds();
    case WM_WINDOWPOSCHANGED:
      if (handle_) UpdateBounds();
      return HandleDefault(message);
    case WM_SETCURSOR:
      return ShowCursor(message);
    case WM_CONTEXTMENU:  // by the keyboard; the mouse opens it with its own messages
      if (message.LParam != -1 || !ShowContextMenu(GetClientOrigin())) HandleDefault(message);
      return;
    case WM_SYSCOMMAND:
      return SystemCommand(message);
    case WM_NCDESTROY:
      // The default comes first, because it still needs the handle that Unbind clears.
      HandleDefault(message);
      return Unbind();

    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
      // A key handler may free the control, for instance by closing its form. The watch tells so,
      // and after that no member may be touched.
      TControlWatch watch(this);
      if (!HandleKeyDown(message) && !watch.Gone()) HandleDefault(message);
      if (!watch.Gone()) UpdateKeyboardCues(message.Key());
      return;
    }
    case WM_KEYUP:
    case WM_SYSKEYUP: {
      TControlWatch watch(this);
      if (!HandleKeyUp(message) && !watch.Gone()) HandleDefault(message);
      return;
    }
    case WM_CHAR: {
      TControlWatch watch(this);
      if (!HandleKeyPress(message) && !watch.Gone()) HandleDefault(message);
      return;
    }
    case CN_KEYDOWN:
    case CN_SYSKEYDOWN:
    case CN_KEYUP:
    case CN_CHAR:
    case CN_SYSCHAR:
      return ReflectedKey(message);

    case CM_ENTER:
      return Fire(OnEnter, this);
    case CM_EXIT:
      return Fire(OnExit, this);
    case CM_DIALOG_KEY:
    case CM_DIALOG_CHAR:
    case CM_FOCUS_CHANGED:
    case CM_SYS_COLOR_CHANGE:
      return PassToChildren(message);
    case CM_CHANGED:
    case CM_CHILD_KEY:
    case CM_CONTROL_LIST_CHANGE:
      // The same record goes up, so a result set by a parent reaches the sender.
      if (GetParent()) GetParent()->Receive(message);
      return;

    case CM_VISIBLE_CHANGED:
      if (!GetVisible() && GetParent()) {
        // The focus moves away before the window is hidden, as a hidden window must not keep it.
        // Disabling does the same below.
        if (TForm* form = ParentFormOf(this)) form->DefocusControl(this, false);
      }
      return UpdateControlState();
    case CM_SHOWING_CHANGED:
      if (handle_)
        SetWindowPos(
            handle_, nullptr, 0, 0, 0, 0,
            SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | (windowShown_ ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
      return;
    case CM_ENABLED_CHANGED:
      if (!GetEnabled() && GetParent()) {
        if (TForm* form = ParentFormOf(this)) form->DefocusControl(this, false);
      }
      if (handle_) EnableWindow(handle_, GetEnabled());
      if (GetParent()) GetParent()->NotifyChildren(CM_SIBLING_ENABLED_CHANGED);
      return;
    case CM_COLOR_CHANGED:
      Invalidate();
      // The brush erases the background, so it has to follow the color.
      Brush.SetColor(GetColor());
      return NotifyChildren(CM_PARENT_COLOR_CHANGED);
    case CM_FONT_CHANGED:
      Invalidate();
      if (handle_) Perform(WM_SETFONT, reinterpret_cast<WPARAM>(Font.GetHandle()), 0);
      return;
    case CM_CURSOR_CHANGED: {
      POINT mouse;
      // The window system asks for the cursor only when the mouse moves. If it rests on this very
      // control, the new one is set now, but not while somebody holds the mouse.
      if (handle_ && !::GetCapture() && GetCursorPos(&mouse) && FindControlAtPos(mouse, false) == this)
        Perform(WM_SETCURSOR, reinterpret_cast<WPARAM>(handle_), HTCLIENT);
      return;
    }
    case CM_RECREATE_WND: {
      TWinControl* focused = App->LastFocusedControl;
      // Asked before the window goes, since afterwards the focus is lost. It may have been in a
      // child, whose window is made anew as well.
      const bool hadFocus = ContainsControl(focused) && focused->Focused();
      DestroyHandle();
      UpdateControlState();
      // The control may be hidden now and so have no new window.
      if (hadFocus && focused->handle_) ::SetFocus(focused->handle_);
      return;
    }
    case CM_INVALIDATE:
      if (!handle_) return;
      // Parents are told with wParam 1, which keeps them from being repainted themselves. An
      // opaque control is repainted without erasing first, which would flicker.
      if (GetParent()) GetParent()->Perform(CM_INVALIDATE, 1);
      if (!message.WParam) InvalidateRect(handle_, nullptr, !(StyleFlags & csOpaque));
      return;
    case CM_DRAG:
      return DragMessage(message);
  }
  TControl::Dispatch(message);
}

void TWinControl::HandleDefault(TWndMessage& message) {
  if (!handle_) return TControl::HandleDefault(message);
  // A system control asks its parent for colors. The question goes to the control itself as a CN_
  // message, and its own HandleDefault answers below with its colors and brush.
  if (message.Msg >= WM_CTLCOLORMSGBOX && message.Msg <= WM_CTLCOLORSTATIC) {
    if (DoControlMessage(reinterpret_cast<HWND>(message.LParam), message)) return;
  } else if (message.Msg >= CN_BASE + WM_CTLCOLORMSGBOX && message.Msg <= CN_BASE + WM_CTLCOLORSTATIC) {
    const HDC dc = reinterpret_cast<HDC>(message.WParam);
    SetTextColor(dc, ColorToRGB(Font.GetColor()));
    SetBkColor(dc, ColorToRGB(Brush.GetColor()));
    message.Result = reinterpret_cast<LRESULT>(Brush.GetHandle());
    return;
  }
  message.Result = CallWindowProc(classWndProc_, handle_, message.Msg, message.WParam, message.LParam);
}

// A notification that came to the parent goes to the control it concerns.
void TWinControl::Reflect(TWinControl* child, TWndMessage& message) {
  // A message about a foreign window, or about this one itself, isn't reflected; it would
  // otherwise come back under a number that nobody expects.
  if (!child || child == this) return HandleDefault(message);
  // WM_COMMAND, 0x0111, arrives at the child as CN_COMMAND, 0xBD11. The child's result becomes the
  // answer to the window system.
  message.Result = child->Perform(message.Msg + CN_BASE, message.WParam, message.LParam);
}

TWinControl* TWinControl::FindChildByID(UINT id) const {
  for (TWinControl* child : WindowChildren) {
    if (child->id_ == id) return child;
  }
  return nullptr;
}

bool DoControlMessage(HWND window, TWndMessage& message) {
  TWinControl* control = FindControl(window);
  if (!control) return false;
  message.Result = control->Perform(message.Msg + CN_BASE, message.WParam, message.LParam);
  return true;
}

void TWinControl::ShowCursor(TWndMessage& message) {
  // The question also climbs from child windows to their parents; those leave it to the default.
  if (reinterpret_cast<HWND>(message.WParam) == handle_) {
    // The hit code is signed: HTERROR is -2 and would be 65534 without the cast.
    const auto hit = static_cast<int16_t>(LOWORD(static_cast<uintptr_t>(message.LParam)));
    if (hit == HTERROR && HIWORD(static_cast<uintptr_t>(message.LParam)) == WM_LBUTTONDOWN) {
      // A click on a window that a modal form has disabled.
      const HWND popup = GetLastActivePopup(App->Handle);
      if (popup && popup != GetForegroundWindow()) {
        App->BringPopupToFront();
        message.Result = 1;
        return;
      }
    } else if (hit == HTCLIENT) {
      TControl* child = ControlAtPos(GetMousePosInControl(*this), false);
      // A child without a cursor of its own shows that of the window; if that has none either, the
      // class decides.
      const int cursor = child && child->GetCursor() ? child->GetCursor() : GetCursor();
      if (cursor) {
        ::SetCursor(App->GetCursor(cursor));
        message.Result = 1;
        return;
      }
    }
  }
  HandleDefault(message);
}

void TWinControl::SystemCommand(TWndMessage& message) {
  const int key = static_cast<int>(message.LParam);
  // The window system uses the low four bits of the command itself. The key is the character typed
  // with Alt; 0 means Alt alone, and space and minus open system menus, so these stay with the
  // default.
  if ((message.WParam & 0xFFF0) == SC_KEYMENU && key && key != ' ' && key != '-' && !IsIconic(handle_) &&
      !::GetCapture() && App->MainForm != this) {
    TForm* form = ParentFormOf(this);
    // The form gets the whole record by pointer, and a non-zero result means that it has used the
    // key.
    if (form && form->Perform(CM_APP_SYS_COMMAND, 0, &message)) return;
  }
  HandleDefault(message);
}

// ---- The mouse

TControl* GetCaptureControl() {
  TWinControl* window = FindControl(GetCapture());
  // plainCapture may be left over from a capture that was taken away, so it counts only while its
  // parent's window holds the mouse.
  return window && plainCapture && plainCapture->GetParent() == window ? plainCapture : window;
}

void SetCaptureControl(TControl* control) {
  // The old capture ends first, with plainCapture still set while its messages run.
  ReleaseCapture();
  plainCapture = nullptr;
  if (!control) return;
  if (auto* window = dynamic_cast<TWinControl*>(control)) {
    SetCapture(window->GetHandle());
  } else if (control->GetParent()) {
    plainCapture = control;
    SetCapture(control->GetParent()->GetHandle());
  }
}

bool TControl::IsMouseCapture() const { return GetCaptureControl() == this; }

void TControl::SetMouseCapture(bool value) {
  // Giving up a capture that another control holds changes nothing.
  if (value != IsMouseCapture()) SetCaptureControl(value ? this : nullptr);
}

TWinControl* FindWindowControl(POINT screen) {
  // Climbs past windows the framework doesn't know, such as the inner parts of a system control,
  // to the nearest control.
  for (HWND window = WindowFromPoint(screen); window; window = GetParent(window)) {
    if (TWinControl* control = FindControl(window)) return control;
  }
  return nullptr;
}

TControl* FindControlAtPos(POINT screen, bool allowDisabled) {
  TWinControl* window = FindWindowControl(screen);
  if (!window) return nullptr;
  const POINT point = window->ScreenToClient(screen);
  if (TControl* child = window->ControlAtPos(point, allowDisabled)) return child;
  if (allowDisabled) {
    // Disabled windows get no mouse messages, so their parent was found.
    for (int i = window->WindowChildren.Count() - 1; i >= 0; --i) {
      TWinControl* child = window->WindowChildren[i];
      const RECT bounds = child->GetBoundsRect();
      if (child->GetVisible() && !child->GetEnabled() && PtInRect(&bounds, point)) return child;
    }
  }
  return window;
}

POINT GetMousePosInControl(TControl& control) {
  POINT mouse;
  GetCursorPos(&mouse);
  return control.ScreenToClient(mouse);
}

bool IsMouseOverControl(TControl& control) {
  const POINT mouse = GetMousePosInControl(control);
  // The right and bottom edges no longer belong to it: with a width of 50, 49 is inside and 50
  // isn't.
  return mouse.x >= 0 && mouse.y >= 0 && mouse.x < control.GetWidth() && mouse.y < control.GetHeight();
}

void SetControlCursor(TControl& control, int index) {
  control.SetCursor(index);
  // Shown at once, without waiting for the mouse to move. 0 means no cursor of its own, for which
  // the arrow stands in here.
  if (App) ::SetCursor(App->GetCursor(index ? index : int{crArrow}));
}

// ---- Utility windows

namespace {

LRESULT UtilWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  auto* method = reinterpret_cast<TUtilMethod*>(GetWindowLongPtr(window, GWLP_USERDATA));
  // Messages during creation and destruction come without a method and get the default.
  if (!method || !*method) return DefWindowProc(window, message, wParam, lParam);
  TWndMessage record{message, wParam, lParam, 0};
  const TUtilMethod copy = *method;  // it may destroy the window
  try {
    // A method that returns false hasn't handled the message.
    if (!copy(record)) return DefWindowProc(window, message, wParam, lParam);
  } catch (...) {
    App->HandleException(nullptr);
  }
  return record.Result;
}

}  // namespace

HWND AllocateUtilWindow(TUtilMethod method) {
  WNDCLASSW info;
  if (!GetClassInfoW(u"TPUtilWindow", &info)) {
    info.lpfnWndProc = UtilWindowProc;
    info.lpszClassName = u"TPUtilWindow";
    RegisterClassW(&info);
  }
  const HWND window =
      CreateWindowExW(WS_EX_TOOLWINDOW, u"TPUtilWindow", u"", WS_POPUP, 0, 0, 0, 0, nullptr, nullptr, nullptr);
  // The method lives on the heap and belongs to the window until DeallocateUtilWindow deletes it.
  SetWindowLongPtr(window, GWLP_USERDATA, reinterpret_cast<intptr_t>(new TUtilMethod(std::move(method))));
  return window;
}

void DeallocateUtilWindow(HWND window) {
  // Detached first, so that the messages of the destruction don't reach a method whose owner may
  // be going, and deleted when no message can come any more.
  const auto* method = reinterpret_cast<TUtilMethod*>(SetWindowLongPtr(window, GWLP_USERDATA, 0));
  DestroyWindow(window);
  delete method;
}
