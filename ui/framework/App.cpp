#include "ui/framework/App.h"

#include <algorithm>

#include "foundation/core/Errors.h"
#include "foundation/core/Forms.h"
#include "foundation/core/Progress.h"
#include "foundation/core/System.h"
#include "foundation/core/ValueScope.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"
#include "ui/framework/core/SpokenControl.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/Forms.h"

TApp* App = nullptr;

void StartControls() {
  SetLook(RGB(255, 255, 255), ScreenPixelsPerInch);
  DefaultFontDescription = GetInterfaceFont();
  RegisterFormConstants({{"clWindow", SystemColor(COLOR_WINDOW)},
                         {"clWindowText", SystemColor(COLOR_WINDOWTEXT)},
                         {"clBtnFace", SystemColor(COLOR_BTNFACE)},
                         {"clBtnText", SystemColor(COLOR_BTNTEXT)},
                         {"clGrayText", SystemColor(COLOR_GRAYTEXT)},
                         {"clHighlight", SystemColor(COLOR_HIGHLIGHT)},
                         {"clHotLight", SystemColor(COLOR_HOTLIGHT)},
                         {"clInfoBk", SystemColor(COLOR_INFOBK)},
                         {"crArrow", crArrow},
                         {"crHand", crHand},
                         {"crLink", crLink}});
  SetSpokenButtons(FindSpokenButtons);
  App = new TApp;
}

void SetInterfaceColor(COLORREF color) {
  SetLook(color, ScreenPixelsPerInch);
  RefreshSystemColorObjects();
  EnumThreadWindows([](HWND window) {
    SendMessage(window, WM_SYSCOLORCHANGE, 0, 0);
    RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
    return true;
  });
}

void StopControls() { delete std::exchange(App, nullptr); }

namespace {
TInterfaceHost silentHost;
TInterfaceHost* installedHost = nullptr;
}  // namespace

TInterfaceHost& InterfaceHost() { return installedHost ? *installedHost : silentHost; }
void SetInterfaceHost(TInterfaceHost* host) { installedHost = host; }

TApp::TApp() {
  Handle = AllocateUtilWindow([this](TWndMessage& message) { return WndProc(message); });
  Active = GetForegroundWindow();
}

TApp::~TApp() {
  CancelHint();
  HintWindow.reset();
  DeallocateUtilWindow(Handle);
  if (Icon) DestroyIcon(Icon);
  FreeCursors();
}

bool TApp::WndProc(TWndMessage& message) {
  switch (message.Msg) {
    case WM_ACTIVATEAPP:
      Active = message.WParam;
      if (!Active) CancelHint();
      return true;
    case WM_FONTCHANGE:
      if (MainForm) MainForm->Perform(WM_FONTCHANGE);
      return true;
  }
  return false;
}

void TApp::SetTitle(std::string_view title) {
  title_ = title;
  SetWindowTextW(Handle, Utf8ToWide(title).c_str());
}

// ---- The loop

void TApp::HandleMessage() {
  if (ProcessMessage()) return;
  try {
    const TProgressPause pause;
    TrackMouse();
    Fire(OnIdle);
  } catch (...) {
    HandleException(nullptr);
  }
  if (!Terminated) WaitMessage();
}

void TApp::ProcessMessages() {
  while (ProcessMessage()) {
  }
}

bool TApp::ProcessMessage() {
  MSG message;
  if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) return false;
  if (message.message == WM_QUIT) {
    Terminated = true;
    return true;
  }
  try {
    const TProgressPause pause;
    bool handled = false;
    if (OnMessage) OnMessage(message, handled);
    if (IsHintMessage(message)) CancelHint();
    if (handled || IsMDIMessage(message) || IsKeyMessage(message)) return true;
    // Who comes and presses before the loop has rested enters now, so that what was pressed is left later, too.
    if (message.message == WM_LBUTTONDOWN) TrackMouse();
    TranslateMessage(&message);
    DispatchMessage(&message);
  } catch (...) {
    HandleException(nullptr);
  }
  return true;
}

bool TApp::IsHintMessage(const MSG& message) { return HintWindow && HintWindow->IsHintMessage(message); }

bool TApp::IsMDIMessage(const MSG& message) {
  if (!MainForm || !MainForm->ClientHandle || !ActiveForm || ActiveForm->GetFormStyle() != fsMDIChild) return false;
  const bool previousTab =
      message.message == WM_KEYDOWN && message.wParam == VK_TAB && IsKeyDown(VK_SHIFT) && IsKeyDown(VK_CONTROL);
  return !previousTab && TranslateMDISysAccel(MainForm->ClientHandle, &message);
}

// Keys are first shown to the control itself (CN_KEYDOWN ...): it may use them for its form or for a command.
bool TApp::IsKeyMessage(const MSG& message) {
  if (message.message < WM_KEYFIRST || message.message > WM_KEYLAST || GetCapture()) return false;
  HWND target = message.hwnd;
  if (MainForm && MainForm->ClientHandle && target == MainForm->ClientHandle) target = MainForm->ExistingHandle();
  return SendMessage(target, message.message + CN_BASE, message.wParam, message.lParam);
}

// What comes under a mouse at rest is entered when that moves.
void TApp::TrackMouse() {
  POINT mouse;
  if (!GetCursorPos(&mouse)) return;
  static POINT restsAt{};
  static bool entered = false;
  const bool moved = std::exchange(restsAt, mouse) != mouse;
  const TControl* capture = GetCaptureControl();
  const auto mayKnow = [&] { return MouseControl && (!capture || capture == MouseControl); };
  if (FindControlAtPos(mouse, true) != MouseControl) {
    if (mayKnow()) MouseControl->Perform(CM_MOUSE_LEAVE);
    MouseControl = FindControlAtPos(mouse, true);  // the handler may have destroyed what lay there
    entered = false;
  }
  if (moved && !entered && mayKnow()) {
    entered = true;
    MouseControl->Perform(CM_MOUSE_ENTER);
  }
  if (!MouseControl) CancelHint();
}

void TApp::HandleException(TComponent* sender) {
  if (const HWND window = GetCapture()) SendMessage(window, WM_CANCELMODE, 0, 0);
  std::string text;
  try {
    throw;
  } catch (const EAbort&) {
    return;
  } catch (const std::exception& error) {
    if (OnException) return OnException(sender, error);
    text = ErrorText(error);
  } catch (...) {
    text = "Une erreur inconnue s'est produite.";
  }
  TellError(text, ShowErrorBox);
}

void TApp::TellError(const std::string& text, void (*showBox)(std::string_view text)) {
  if (text.empty() || std::ranges::find(errors_, text) != errors_.end()) return;
  errors_.push_back(text);
  if (errors_.size() > 1) return;
  for (size_t i = 0; i < errors_.size(); i++) showBox(std::string(errors_[i]));  // the list may grow meanwhile
  errors_.clear();
}

// ---- The program as a whole

void TApp::Minimize() {
  if (MainForm) MainForm->SetWindowState(wsMinimized);
}

void TApp::Restore() {
  if (!MainForm || !MainForm->HandleAllocated() || !IsIconic(MainForm->ExistingHandle())) return;
  ShowWindow(MainForm->ExistingHandle(), SW_RESTORE);
  if (LastFocusedControl) ::SetFocus(LastFocusedControl->GetHandle());
}

void TApp::BringPopupToFront() {
  const HWND main = MainForm ? MainForm->ExistingHandle() : nullptr;
  const HWND popup = main ? GetLastActivePopup(main) : nullptr;
  if (popup && popup != main && IsWindowVisible(popup) && IsWindowEnabled(popup)) SetForegroundWindow(popup);
}

LRESULT TApp::RunOnMainForm(const TWndMessage& command) {
  const HWND main = MainForm ? MainForm->ExistingHandle() : nullptr;
  if (!main || !IsWindowEnabled(main) || !IsWindowVisible(main)) return 0;
  const HWND focus = GetFocus();
  const TValueScope suspended(FocusHandlingSuspended, true);
  ::SetFocus(main);
  MainForm->Perform(WM_SYSCOMMAND, command.WParam, command.LParam);
  ::SetFocus(focus);
  return 1;
}

void TApp::ForgetControl(TControl* control) {
  if (MainForm == control) MainForm = nullptr;
  if (MouseControl == control) MouseControl = nullptr;
  if (LastFocusedControl == control) LastFocusedControl = nullptr;
  if (ActiveForm == control) ActiveForm = nullptr;
  if (ActivatedForm == control) ActivatedForm = nullptr;
  if (HintTarget == control) CancelHint();
}

// ---- The windows of this program

std::vector<HWND> DisableThreadWindows(HWND except) {
  std::vector<HWND> disabled;
  EnumThreadWindows([&](HWND window) {
    if (window != except && IsWindowVisible(window) && IsWindowEnabled(window)) {
      EnableWindow(window, false);
      disabled.push_back(window);
    }
    return true;
  });
  return disabled;
}

void EnableThreadWindows(const std::vector<HWND>& windows) {
  for (const HWND window : windows) {
    if (IsWindow(window)) EnableWindow(window, true);
  }
}

HWND FindTopWindow(HWND except) {
  HWND found = nullptr, topmost = nullptr;
  EnumThreadWindows([&](HWND window) {
    if (window == except || window == App->Handle || !IsWindowVisible(window) || !IsWindowEnabled(window)) return true;
    if (GetWindowLongPtr(window, GWL_EXSTYLE) & WS_EX_TOPMOST) {
      if (!topmost) topmost = window;
      return true;
    }
    found = window;
    return false;
  });
  return found ? found : topmost;
}

bool IsThreadWindowActive() { return GetForegroundWindow(); }

TShiftState ShiftStateFromKeys(WPARAM keys) {
  TShiftState shift = 0;
  if (keys & MK_SHIFT) shift |= ssShift;
  if (keys & MK_CONTROL) shift |= ssCtrl;
  if (keys & MK_LBUTTON) shift |= ssLeft;
  if (keys & MK_RBUTTON) shift |= ssRight;
  if (keys & MK_MBUTTON) shift |= ssMiddle;
  if (IsKeyDown(VK_MENU)) shift |= ssAlt;
  return shift;
}

TShiftState ShiftStateFromKeyData(LPARAM keyData) {
  TShiftState shift = 0;
  if (IsKeyDown(VK_SHIFT)) shift |= ssShift;
  if (IsKeyDown(VK_CONTROL)) shift |= ssCtrl;
  if (keyData & 0x20000000) shift |= ssAlt;
  return shift;
}

// A French keyboard has the digits behind Shift, and an access key shouldn't need it.
static bool IsKeyOfDigit(WORD character, char16_t digit) {
  return digit >= u'0' && digit <= u'9' && VkKeyScanExW(character, GetKeyboardLayout()) == digit;
}

bool IsMnemonicKey(WORD character, std::u16string_view caption) {
  for (size_t i = 0; i + 1 < caption.size(); ++i) {
    if (caption[i] != u'&') continue;
    const char16_t own = caption[i + 1];
    if (own != u'&') return UpCaseCharW(own) == UpCaseCharW(character) || IsKeyOfDigit(character, own);
    ++i;
  }
  return false;
}

TForm* ParentFormOf(TControl* control) {
  while (control && control->GetParent()) control = control->GetParent();
  return dynamic_cast<TForm*>(control);
}
