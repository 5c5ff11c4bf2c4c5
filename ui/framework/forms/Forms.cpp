/*
 * Makes a form into a window: takes over its loaded description, derives the window styles from
 * its fields, runs an MDI frame with its documents, and answers activation, sizing and closing.
 * Setters for border, icons and form style store the value and drop or recreate the handle;
 * CreateParams and CreateWnd read the fields when the next one is made. WndProc deals with focus
 * first, Dispatch with the single messages, and HandleDefault passes the rest to the frame's or
 * the ordinary default procedure. A form is in App->Forms from its constructor to its destructor,
 * and MDI children are counted and found there.
 */
#include "ui/framework/forms/Forms.h"

#include "foundation/core/Forms.h"
#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"
#include "ui/framework/menus/Menus.h"

namespace {

// Puts a window in the middle of the one that it was opened from; of the screen, when that one isn't to be seen.
void CenterOnOwner(HWND window) {
  const HWND owner = GetWindow(window, GW_OWNER);
  RECT rect, around;
  // A minimized owner reports a place off the screen, and one without area gives no middle to go
  // by.
  if (!owner || !IsWindowVisible(owner) || IsIconic(owner) || !GetWindowRect(owner, &around) || IsRectEmpty(&around))
    return CenterWindowOnScreen(window);
  GetWindowRect(window, &rect);
  // Half the difference of the two sums moves middle onto middle. For an owner from 100 to 900 and
  // a window from 0 to 300 it is (1000 - 300) / 2 = 350, so the window covers 350 to 650 around
  // 500.
  OffsetRect(&rect, (around.left + around.right - rect.left - rect.right) / 2,
             (around.top + around.bottom - rect.top - rect.bottom) / 2);
  MONITORINFO monitor;
  GetMonitorInfo(MonitorFromWindow(owner, MONITOR_DEFAULTTONEAREST), &monitor);
  monitor.rcWork.top += GetSystemMetrics(SM_CYCAPTION);  // the desktop's title bar stays within reach
  MoveInto(rect, monitor.rcWork);
  SetWindowPos(window, nullptr, rect.left, rect.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

}  // namespace

const TClassInfo& TForm::Published() {
  static const TClassInfo info = Describe<This>(
      "TForm", TScrollingWinControl::Published(),
      {Property("ActiveControl", &This::SetActiveControl),
       Flags("BorderIcons", &This::SetBorderIcons, {"biSystemMenu", "biMinimize", "biMaximize", "biHelp"}),
       Property("BorderStyle", &This::SetBorderStyle,
                {"bsNone", "bsSingle", "bsSizeable", "bsDialog", "bsToolWindow", "bsSizeToolWin"}),
       Property("FormStyle", &This::SetFormStyle, {"fsNormal", "fsMDIChild", "fsMDIForm", "fsStayOnTop"}),
       Property("ClientWidth", &This::SetClientWidth), Property("ClientHeight", &This::SetClientHeight),
       Property("KeyPreview", &This::KeyPreview), Property("OnActivate", &This::OnActivate),
       Property("OnDeactivate", &This::OnDeactivate), Property("OnClose", &This::OnClose),
       Property("OnCloseQuery", &This::OnCloseQuery)});
  return info;
}

TForm::TForm(TComponent* owner) : TScrollingWinControl(owner) {
  StyleFlags = csAcceptsControls | csCaptureMouse | csClickEvents | csDoubleClicks;
  SetVisible(false);
  SetColor(SystemColor(COLOR_BTNFACE));
  SetBounds(0, 0, 320, 240);
  SetAutoScroll(false);
  App->Forms.Add(this);
}

TForm::~TForm() {
  SetDestroying();
  App->Forms.Remove(this);
  // Has to happen here: in the base destructor the call would no longer reach this class's
  // DestroyWindowHandle, which takes MDI children out through their client.
  if (ExistingHandle()) DestroyWindowHandle();
  if (App->Forms.IsEmpty() && App->HintWindow) App->HintWindow->ReleaseHandle();
  // Only the form's own icon; the one from App->Icon is shared by the forms.
  if (FormIcon) DestroyIcon(FormIcon);
  // The field is emptied before the deletion, so that Notification, told of the removal, doesn't
  // take the menu for one still in use.
  delete std::exchange(menu_, nullptr);
}

void TForm::Notification(TComponent* component, TComponentOperation operation) {
  TScrollingWinControl::Notification(component, operation);
  // The menu was deleted elsewhere; the window must not keep a handle to it.
  if (operation == opRemoved && component == menu_) {
    menu_ = nullptr;
    if (ExistingHandle()) ::SetMenu(ExistingHandle(), nullptr);
  }
}

// ---- The description

void TForm::SetClientWidth(int value) {
  // While the description is being read, the number is in design pixels. It is put aside, and
  // EndLoading makes the window's size from it.
  if (!IsLoading()) return SetClientSize(value, GetClientHeight());
  clientWidthRead_ = value;
  designedBounds_ |= dbWidth;
}

void TForm::SetClientHeight(int value) {
  if (!IsLoading()) return SetClientSize(GetClientWidth(), value);
  clientHeightRead_ = value;
  designedBounds_ |= dbHeight;
}

void TForm::EndLoading() {
  // Forms are designed for an interface font 13 pixels high. The controls are still marked as loading: only what the
  // description has set is scaled.
  const int unit = GetInterfaceFontUnit();
  // Without this, every scaled child could set off an alignment among others that still have their
  // old size.
  DisableAlign();
  ScaleScrollBars(unit, 13);
  ScaleChildren(unit, 13);
  EnableAlign();
  // Zero stands for a size that the description didn't give, and the present one is then kept.
  // With a unit of 16, a designed width of 400 becomes 400 * 16 / 13, rounded to 492.
  const int width = MulDiv(std::exchange(clientWidthRead_, 0), unit, 13);
  const int height = MulDiv(std::exchange(clientHeightRead_, 0), unit, 13);
  if (width || height) SetClientSize(width ? width : GetClientWidth(), height ? height : GetClientHeight());

  TWinControl* next = nullptr;
  // Going backwards, each control gets as its follower the window control that comes right behind
  // it among the owned ones. Components that aren't controls are skipped; a control without a
  // window breaks the chain, and the one before it gets no follower.
  for (int i = GetOwned().Count() - 1; i >= 0; --i) {
    auto* control = dynamic_cast<TControl*>(GetOwned()[i]);
    if (!control) continue;
    if (next) control->SetFollower(next);
    next = dynamic_cast<TWinControl*>(control);
  }
  TScrollingWinControl::EndLoading();
  // The description may name a control that it also hides or disables; the focus couldn't go
  // there.
  if (activeControl_ && !activeControl_->CanTakeFocus()) activeControl_ = nullptr;
  // Comes last, so that the window appears with its final size and contents.
  if (GetVisible()) UpdateControlState();
}

void TForm::ChangeScale(int multiplier, int divisor) {
  ScaleScrollBars(multiplier, divisor);
  ScaleChildren(multiplier, divisor);
  if (multiplier == divisor) return;
  // The client area is scaled, not the window, because the border doesn't grow with it. At 3 to 2,
  // a client area of 400 by 300 becomes 600 by 450.
  const RECT client = GetClientRect();
  SetClientSize(MulDiv(client.right, multiplier, divisor), MulDiv(client.bottom, multiplier, divisor));
  Font.SetSize(MulDiv(Font.GetSize(), multiplier, divisor));
}

// ---- Looks

void TForm::SetBorderIcons(uint8_t icons) {
  if (icons == borderIcons_) return;
  borderIcons_ = icons;
  // The icons are window styles, which CreateParams works out when a window is made.
  RecreateWnd();
}

void TForm::SetBorderStyle(TFormBorderStyle style) {
  if (style == borderStyle_) return;
  borderStyle_ = style;
  // Sets automatic scrolling anew with each change of style, so a caller that wants it otherwise
  // has to say so afterwards.
  SetAutoScroll(style == bsSizeable || style == bsSizeToolWin);
  RecreateWnd();
}

void TForm::SetFormStyle(TFormStyle style) {
  if (style == formStyle_) return;
  // The handle goes while formStyle_ still has the old value: DestroyWindowHandle decides by it
  // whether the MDI client has to remove the window.
  DestroyHandle();
  formStyle_ = style;
  UpdateControlState();
  if (style == fsMDIChild) SetVisible(true);
}

void TForm::SetWindowState(TWindowState state) {
  windowState_ = state;
  // In the order of TWindowState, which is the index. A form that isn't shown only keeps the
  // state, and ShowingChanged applies it later.
  constexpr int commands[] = {SW_SHOWNORMAL, SW_MINIMIZE, SW_SHOWMAXIMIZED};
  if (IsWindowShown()) ShowWindow(ExistingHandle(), commands[state]);
}

HICON TForm::GetIcon() const {
  if (FormIcon) return FormIcon;
  // The program's icon is drawn at its first use and then kept for the other forms.
  if (!App->Icon) {
    App->Icon = CreateIconFrom(LoadVectorPicture("icon", "Veltrano", LookPixels(48), LookPixels(48)));
  }
  return App->Icon;
}

void TForm::SetMenu(TMenu* menu) {
  if (menu_ && menu_ != menu) menu_->SetWindowHandle(nullptr);
  menu_ = menu;
  // The form hears through Notification when the menu is deleted before it.
  if (menu) WatchRemoval(menu);
  AttachMenu();
}

void TForm::AttachMenu() {
  const HWND window = ExistingHandle();
  // An MDI child is a child window, which can't have a menu bar.
  if (!window || formStyle_ == fsMDIChild) return;
  const bool shown = menu_ && borderStyle_ != bsDialog;
  const HMENU handle = shown ? menu_->GetHandle() : nullptr;
  // The bar is set only when the handle differs, since setting it makes the window redraw its
  // frame.
  if (::GetMenu(window) != handle) {
    ::SetMenu(window, handle);
    // The MDI client has to know the bar as well, because it puts the buttons of a maximized child
    // there.
    if (ClientHandle) SendMessage(ClientHandle, WM_MDISETMENU, reinterpret_cast<WPARAM>(handle), 0);
  }
  if (shown) menu_->SetWindowHandle(window);
}

// ---- The window

void TForm::CreateParams(TCreateParams& params) {
  TScrollingWinControl::CreateParams(params);
  const bool mdiChild = formStyle_ == fsMDIChild;
  if (!GetParent() && !GetHostWindow()) {
    // A form without a parent is a top-level window, owned by that of the main form: it stays
    // above it and is hidden when that is minimized. The main form itself gets no owner.
    params.Style &= ~(WS_CHILD | WS_GROUP | WS_TABSTOP);
    TForm* owner = App->MainForm;
    params.WndParent = owner && owner != this ? owner->ExistingHandle() : nullptr;
  }
  params.ClassStyle = CS_DBLCLKS;

  TFormBorderStyle border = borderStyle_;
  // A document needs a frame with a title in its client, so these two styles give way to the
  // sizeable one.
  if (mdiChild && (border == bsBorderless || border == bsDialog)) border = bsSizeable;
  uint8_t icons = borderIcons_;
  switch (border) {
    case bsBorderless:
      if (!GetParent() && !GetHostWindow()) params.Style |= WS_POPUP;
      icons = 0;
      break;
    case bsFixed:
    case bsToolWindow:
      params.Style |= WS_CAPTION;
      break;
    case bsSizeable:
    case bsSizeToolWin:
      params.Style |= WS_CAPTION | WS_THICKFRAME;
      break;
    case bsDialog:
      params.Style |= WS_POPUP | WS_CAPTION;
      params.ExStyle |= WS_EX_DLGMODALFRAME | WS_EX_WINDOWEDGE;
      // A dialog can't be minimized or maximized, whatever its icons say.
      icons &= biSystemMenu | biHelp;
      break;
  }
  if (border == bsToolWindow || border == bsSizeToolWin) {
    params.ExStyle |= WS_EX_TOOLWINDOW;
    icons &= biSystemMenu;
  }
  // Relies on the order of the enum: dialogs and both tool windows come after bsSizeable. They
  // open at normal size, even if another state had been set.
  if (border > bsSizeable) {
    windowState_ = wsNormal;
  } else {
    if (!mdiChild || icons & biSystemMenu) {
      if (icons & biMinimize) params.Style |= WS_MINIMIZEBOX;
      if (icons & biMaximize) params.Style |= WS_MAXIMIZEBOX;
    }
    if (windowState_ == wsMinimized) params.Style |= WS_MINIMIZE;
    if (windowState_ == wsMaximized) params.Style |= WS_MAXIMIZE;
  }
  if (icons & biSystemMenu) params.Style |= WS_SYSMENU;
  if (icons & biHelp) params.ExStyle |= WS_EX_CONTEXTHELP;
  if (formStyle_ == fsStayOnTop) params.ExStyle |= WS_EX_TOPMOST;
  classWndProc_ = mdiChild ? DefMDIChildProc : DefWindowProc;
}

void TForm::CreateWindowHandle(const TCreateParams& params) {
  // Without a frame and its client, a document becomes an ordinary window.
  if (formStyle_ != fsMDIChild || !App->MainForm || !App->MainForm->ClientHandle)
    return TScrollingWinControl::CreateWindowHandle(params);
  MDICREATESTRUCTW create{params.ClassName.c_str(),
                          params.Caption.c_str(),
                          params.X,
                          params.Y,
                          params.Width,
                          params.Height,
                          params.Style,
                          reinterpret_cast<LPARAM>(params.Param)};
  // The client creates the window itself, so that it knows it as one of its documents; Bind then
  // ties the handle to this form.
  Bind(reinterpret_cast<HWND>(
      SendMessage(App->MainForm->ClientHandle, WM_MDICREATE, 0, reinterpret_cast<LPARAM>(&create))));
}

void TForm::DestroyWindowHandle() {
  const HWND client = App->MainForm ? App->MainForm->ClientHandle : nullptr;
  if (formStyle_ == fsMDIChild && client) {
    SendMessage(client, WM_MDIDESTROY, reinterpret_cast<WPARAM>(ExistingHandle()), 0);
  } else {
    TScrollingWinControl::DestroyWindowHandle();
  }
}

void TForm::CreateWnd() {
  TScrollingWinControl::CreateWnd();
  if (const HICON icon = GetIcon()) SendMessage(ExistingHandle(), WM_SETICON, ICON_BIG, reinterpret_cast<LPARAM>(icon));
  // Before AttachMenu, which also tells the client window about the menu.
  if (formStyle_ == fsMDIForm) CreateClientWindow();
  AttachMenu();
}

namespace {

WNDPROC clientProcedure = nullptr;  // of the class MDICLIENT

// The empty part of the client shows the frame's colour and leaves the mouse to the frame.
LRESULT ClientWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  TWinControl* frame = FindControl(GetParent(window));
  if (message == WM_ERASEBKGND && frame) {
    RECT client;
    GetClientRect(window, &client);
    FillRect(reinterpret_cast<HDC>(wParam), &client, frame->Brush.GetHandle());
    // Nonzero says that the background is done, so the class doesn't paint its own colour over it.
    return 1;
  }
  const LRESULT result = CallWindowProc(clientProcedure, window, message, wParam, lParam);
  return message == WM_NCHITTEST && result == HTCLIENT ? HTTRANSPARENT : result;
}

}  // namespace

void TForm::CreateClientWindow() {
  CLIENTCREATESTRUCT create{nullptr, 0xFF00};
  const RECT client = GetClientRect();
  ClientHandle = CreateWindowExW(
      0, u"MDICLIENT", u"",
      WS_CHILD | WS_VISIBLE | WS_GROUP | WS_TABSTOP | WS_CLIPCHILDREN | WS_CLIPSIBLINGS | MDIS_ALLCHILDSTYLES, 0, 0,
      client.right, client.bottom, ExistingHandle(), nullptr, &create);
  // What is replaced is the procedure of the window class, the same for each client window, so one
  // variable is enough. ClientWindowProc hands on to it what it doesn't answer itself.
  clientProcedure = reinterpret_cast<WNDPROC>(
      SetWindowLongPtr(ClientHandle, GWLP_WNDPROC, reinterpret_cast<intptr_t>(ClientWindowProc)));
}

void TForm::AlignControls(TControl* moved, RECT& rect) {
  TScrollingWinControl::AlignControls(moved, rect);
  // The base class has taken the room of the aligned controls out of rect; the client gets what is
  // left. In a frame smaller than its bars that would be negative, hence the zero.
  if (ClientHandle)
    SetWindowPos(ClientHandle, HWND_BOTTOM, rect.left, rect.top, std::max(0, static_cast<int>(rect.right - rect.left)),
                 std::max(0, static_cast<int>(rect.bottom - rect.top)), SWP_NOACTIVATE);
}

void TForm::SetParent(TWinControl* parent) {
  if (parent == GetParent()) return;
  // A top-level window has other styles and an owner instead of a parent, so it can't be carried
  // over; CreateParams decides anew.
  if (!GetParent()) DestroyHandle();
  TScrollingWinControl::SetParent(parent);
  if (!parent && !IsDestroying()) UpdateControlState();
}

void TForm::AddTimer(int id, int milliseconds) {
  SetTimer(GetHandle(), static_cast<uintptr_t>(id), static_cast<UINT>(milliseconds), nullptr);
  // Setting a timer again under the same number only changes its interval, so the number is listed
  // once.
  if (std::find(timers_.begin(), timers_.end(), id) == timers_.end()) timers_.push_back(id);
}

void TForm::RemoveTimer(int id) {
  // Only a listed timer is stopped. WM_DESTROY empties the list, so a call after that does
  // nothing.
  if (std::erase(timers_, id)) KillTimer(ExistingHandle(), static_cast<uintptr_t>(id));
}

void TForm::PaintWindow(HDC dc) {
  Canvas.DropContext();
  Canvas.SetHandle(dc);
  Paint();
  // The device context belongs to this painting only; the canvas must not draw into it later.
  Canvas.SetHandle(nullptr);
}

// ---- Documents in a frame

TForm* TForm::GetActiveMDIChild() {
  if (!ClientHandle) return nullptr;
  return dynamic_cast<TForm*>(FindControl(reinterpret_cast<HWND>(SendMessage(ClientHandle, WM_MDIGETACTIVE, 0, 0))));
}

int TForm::GetMDIChildCount() {
  return static_cast<int>(
      std::count_if(App->Forms.begin(), App->Forms.end(), [](TForm* form) { return form->formStyle_ == fsMDIChild; }));
}

TForm* TForm::GetMDIChild(int index) {
  for (TForm* form : App->Forms) {
    // The index counts down at documents only, as other forms fail the first test. With index 1
    // the first document lowers it to 0 and the second is returned; an index too high ends in
    // null.
    if (form->formStyle_ == fsMDIChild && !index--) return form;
  }
  return nullptr;
}

// ---- Messages

void TForm::WndProc(TWndMessage& message) {
  switch (message.Msg) {
    case WM_ACTIVATE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      // Dropped altogether, without the default handling, as long as something has suspended the
      // focus handling.
      if (App->FocusHandlingSuspended) return;
      if (message.Msg == WM_SETFOCUS) {
        // The form passes the focus on to its active control; a frame without one passes it to the
        // active document. The form itself as target is left out, since it would send the focus to
        // itself again.
        TWinControl* target = !activeControl_ && formStyle_ == fsMDIForm ? GetActiveMDIChild() : activeControl_;
        if (target && target != this) {
          ::SetFocus(target->GetHandle());
          return;
        }
      }
      break;
  }
  TScrollingWinControl::WndProc(message);
}

void TForm::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_PAINT:
      return PaintWithChildren(message);
    case WM_DESTROY:
      // The system ends the timers together with the window.
      timers_.clear();
      // Destroying a window also destroys the menu attached to it. Taken off first, the menu
      // outlives the window and can be attached to the next one.
      if (menu_ && formStyle_ != fsMDIChild) {
        ::SetMenu(ExistingHandle(), nullptr);
        menu_->SetWindowHandle(nullptr);
      }
      ClientHandle = nullptr;
      break;
    case WM_COMMAND:
      // A command from a control carries its handle in LParam; zero means menu or shortcut.
      if (!message.LParam && menu_ && menu_->DispatchCommand(LOWORD(message.WParam))) return;
      break;
    case WM_DRAWITEM:
    case WM_MEASUREITEM:
    case WM_MENUCHAR:
      if (PopupList->HandleMenuMessage(message)) return;
      break;
    case WM_INITMENUPOPUP:
      if (menu_) menu_->DispatchPopup(reinterpret_cast<HMENU>(message.WParam));
      return;
    case WM_ENTERMENULOOP:
      SendCancelMode(nullptr);
      break;
    case WM_EXITMENULOOP:
      // The letters that Alt had underlined.
      Perform(WM_UPDATEUISTATE, MAKEWPARAM(UIS_SET, UISF_HIDEACCEL));
      RedrawCues();
      break;
    case WM_ACTIVATE:
      HandleDefault(message);
      // In a frame with an active document, only the flag and the focus are set here; other forms
      // go through SetActive.
      if (formStyle_ != fsMDIForm || !GetActiveMDIChild()) return SetActive(LOWORD(message.WParam) != WA_INACTIVE);
      active_ = LOWORD(message.WParam) != WA_INACTIVE;
      if (active_) SetWindowFocus();
      return;
    case WM_MDIACTIVATE:
      // LParam names the document being activated. Both the old and the new one get the message,
      // and each compares it with its own handle.
      active_ = message.LParam == reinterpret_cast<LPARAM>(ExistingHandle());
      break;
    case WM_SIZE:
      TScrollingWinControl::Dispatch(message);
      if (!(State & csDestroying)) {
        // A window being created reports a restored size before it is visible. Taking that over
        // would lose a maximized state that is still to be applied.
        const bool beingMade = message.WParam == SIZE_RESTORED && !IsWindowVisible(ExistingHandle());
        if (!beingMade) windowState_ = static_cast<TWindowState>(std::min<WPARAM>(message.WParam, SIZE_MAXIMIZED));
        CalcAutoRange();
      }
      return;
    case WM_CLOSE:
      return Close();
    case WM_QUERYENDSESSION:
      message.Result = CloseQuery();
      return;

    case CM_ACTIVATE:
      return Activate();
    case CM_DEACTIVATE:
      return Deactivate();
    case CM_DIALOG_KEY:
      return DialogKey(message);
    case CM_COLOR_CHANGED:
      TScrollingWinControl::Dispatch(message);
      return Canvas.Brush.SetColor(GetColor());
    case CM_FONT_CHANGED:
      TScrollingWinControl::Dispatch(message);
      Canvas.Font = Font;
      return;
    case CM_MENU_CHANGED:
      return AttachMenu();
    case CM_SHOWING_CHANGED:
      return ShowingChanged();
    case CM_RELEASE:
      // Nothing may touch the form after this, so the case returns at once.
      delete this;
      return;
    case CM_APP_SYS_COMMAND:
      // A form with a menu of its own opens that.
      if (formStyle_ != fsMDIChild && menu_) return;
      SendCancelMode(nullptr);
      message.Result = App->RunOnMainForm(*message.Object<TWndMessage>());
      return;
  }
  TScrollingWinControl::Dispatch(message);
}

void TForm::HandleDefault(TWndMessage& message) {
  // In a frame the rest goes to DefFrameProc. WM_SIZE is held back because that would stretch the
  // client over the whole frame, under the aligned controls; colour requests and the framework's
  // own messages stay with the base class.
  if (ClientHandle && message.Msg != WM_SIZE && (message.Msg < WM_CTLCOLORMSGBOX || message.Msg > WM_CTLCOLORSTATIC) &&
      message.Msg < CM_ACTIVATE) {
    message.Result = DefFrameProc(ExistingHandle(), ClientHandle, message.Msg, message.WParam, message.LParam);
  } else {
    TScrollingWinControl::HandleDefault(message);
  }
}

void TForm::Show() {
  SetVisible(true);
  BringToFront();
}

void TForm::ShowingChanged() {
  const HWND window = ExistingHandle();
  if (!window) return;
  // Focus frames and underlined letters begin hidden, until the keyboard is used.
  if (IsWindowShown()) Perform(WM_CHANGEUISTATE, MAKEWPARAM(UIS_INITIALIZE, UISF_HIDEFOCUS | UISF_HIDEACCEL));
  if (formStyle_ == fsMDIChild && IsWindowShown()) {
    // Shown without activation first; the client activates the document below, unless showing is
    // deferred.
    ShowWindow(window, SW_SHOWNA);
    DefMDIChildProc(window, WM_SIZE, windowState_ == wsMaximized ? SIZE_MAXIMIZED : SIZE_RESTORED,
                    MAKELPARAM(GetWidth(), GetHeight()));
    if (!(StateFlags & stDeferShow))
      SendMessage(App->MainForm->ClientHandle, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(window), 0);
  } else if (IsWindowShown()) {
    // Centred once, at the first showing, and before the window is visible, so that it doesn't
    // jump. Afterwards it stays where the user put it.
    if (std::exchange(centre_, false) && !KeepPosition) CenterOnOwner(window);
    if (ShowTopmostNoActivate) {
      SetWindowPos(window, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_SHOWWINDOW | SWP_NOACTIVATE);
    } else if (!(StateFlags & stDeferShow)) {
      constexpr int commands[] = {SW_SHOWNORMAL, SW_SHOWMINNOACTIVE, SW_SHOWMAXIMIZED};
      ShowWindow(window, commands[windowState_]);
    }
  } else if (modal_) {
    SetWindowPos(window, nullptr, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_HIDEWINDOW | SWP_NOACTIVATE);
  } else {
    // Looked for before hiding, while this window still is the active one. Only an active form
    // that isn't minimized hands the activation on, so hiding one in the background disturbs
    // nothing.
    const HWND next = GetActiveWindow() == window && !IsIconic(window) ? FindTopWindow(window) : nullptr;
    ShowWindow(window, SW_HIDE);
    if (next) SetActiveWindow(next);
  }
}
