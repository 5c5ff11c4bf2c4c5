// The message box of last resort: it needs nothing of the program above.
#include <algorithm>

#include "platform/Controls.h"
#include "platform/Look.h"
#include "platform/user/Input.h"
#include "platform/user/Window.h"

namespace {

// Shows a modal window with a text, an optional icon and a row of buttons, and returns the id of
// the chosen one. MessageBoxW measures the text, sizes the window from it, disables the thread's
// other visible windows and runs its own message loop. Procedure paints the window and reports the
// answer through the Box that both share: the loop runs while its result is 0. Afterwards the
// disabled windows are enabled again before the box is destroyed.
constexpr WCHAR className[] = u"MessageBox";

// Owned by the window through its Data. `result` is 0 while the box waits, -1 when closing was
// asked for, and otherwise the id of the pressed button.
struct Box : ControlData {
  std::u16string text;
  UINT icon = 0;
  // Computed once by MessageBoxW before the window exists; painting uses it as it stands.
  RECT textArea;
  int result = 0;
};

void DrawIcon(HDC dc, const Box& box) {
  int size = LookPixels(32), left = LookPixels(20), top = LookPixels(20);
  COLORREF color = box.icon == MB_ICONERROR     ? RGB(200, 40, 40)
                   : box.icon == MB_ICONWARNING ? RGB(214, 130, 20)
                                                : Look().Accent;
  RECT area{left, top, left + size, top + size};
  FillCircle(dc, area, color, color);
  // Errors and warnings share the "!" and differ by colour alone.
  const WCHAR* sign = box.icon == MB_ICONQUESTION ? u"?" : box.icon == MB_ICONINFORMATION ? u"i" : u"!";
  NONCLIENTMETRICSW metrics;
  SystemParametersInfo(SPI_GETNONCLIENTMETRICS, &metrics);
  metrics.lfMessageFont.lfHeight = -LookPixels(20);
  metrics.lfMessageFont.lfWeight = FW_BOLD;
  HFONT font = CreateFontIndirectW(&metrics.lfMessageFont);
  HGDIOBJ before = SelectObject(dc, font);
  SetTextColor(dc, RGB(255, 255, 255));
  DrawTextW(dc, sign, 1, &area, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
  SelectObject(dc, before);
  DeleteObject(font);
}

LRESULT Procedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* window = FindWindow(handle);
  Box* box = window ? static_cast<Box*>(window->Data.get()) : nullptr;
  // Messages sent while CreateWindowExW is still running arrive before Data is set, and take the
  // default path.
  if (!box) return DefWindowProc(handle, message, wParam, lParam);
  switch (message) {
    case WM_PAINT: {
      PAINTSTRUCT paint;
      HDC dc = BeginPaint(handle, &paint);
      RECT client;
      GetClientRect(handle, &client);
      FillRect(dc, &client, GetSysColorBrush(COLOR_BTNFACE));
      SetBkMode(dc, TRANSPARENT);
      if (box->icon) DrawIcon(dc, *box);
      // Set after DrawIcon, which leaves the text colour white.
      SetTextColor(dc, Look().Text);
      DrawTextW(dc, box->text.c_str(), static_cast<int>(box->text.size()), &box->textArea, DT_WORDBREAK | DT_NOPREFIX);
      EndPaint(handle, &paint);
      return 0;
    }
    case WM_COMMAND:
      box->result = LOWORD(wParam);
      return 0;
    case WM_CLOSE:
      // Closing doesn't destroy the window here. The loop in MessageBoxW turns -1 into the real
      // answer, or into 0 to stay open.
      box->result = -1;
      return 0;
  }
  return DefWindowProc(handle, message, wParam, lParam);
}

// The box stands in the middle of its owner, or of the screen when no owner shows; never across the screen's edge.
POINT PlaceOver(HWND owner, int width, int height) {
  MONITORINFO monitor;
  GetMonitorInfo(MonitorFromWindow(owner, MONITOR_DEFAULTTONEAREST), &monitor);
  const RECT& screen = monitor.rcWork;
  RECT area = screen;
  if (IsWindowVisible(owner) && !IsIconic(owner)) GetWindowRect(owner, &area);
  // The outer max comes last, so a box wider than the screen keeps its left edge in view. On a
  // screen from 0 to 1000, an owner at 800 to 1200 and a width of 300 give a middle of 850, which
  // min pulls back to 700.
  return {std::max(screen.left, std::min((area.left + area.right - width) / 2, screen.right - width)),
          std::max(screen.top, std::min((area.top + area.bottom - height) / 2, screen.bottom - height))};
}

}  // namespace

int MessageBoxW(HWND owner, const WCHAR* text, const WCHAR* caption, UINT type) {
  if (IsSessionEnded()) return 0;
  // The static initialiser registers the window class on the first call and not again.
  static bool registered = (RegisterClassFor(className, Procedure, 0, IDC_ARROW), true);
  (void)registered;
  struct Choice {
    int id;
    const WCHAR* text;
  };
  std::vector<Choice> choices;
  switch (type & 0xF) {
    case MB_YESNOCANCEL:
      choices = {{IDYES, u"&Oui"}, {IDNO, u"&Non"}, {IDCANCEL, u"Annuler"}};
      break;
    case MB_YESNO:
      choices = {{IDYES, u"&Oui"}, {IDNO, u"&Non"}};
      break;
    case MB_OKCANCEL:
      choices = {{IDOK, u"OK"}, {IDCANCEL, u"Annuler"}};
      break;
    case MB_RETRYCANCEL:
      choices = {{IDRETRY, u"&Réessayer"}, {IDCANCEL, u"Annuler"}};
      break;
    case MB_ABORTRETRYIGNORE:
      choices = {{IDABORT, u"&Abandonner"}, {IDRETRY, u"&Réessayer"}, {IDIGNORE, u"&Ignorer"}};
      break;
    default:
      choices = {{IDOK, u"OK"}};
  }
  // Yes/No and Abort/Retry/Ignore have no cancelling answer, so 0 makes closing do nothing. In the
  // other sets the last button is the answer, which is OK when it stands alone.
  int escape = (type & 0xF) == MB_YESNO || (type & 0xF) == MB_ABORTRETRYIGNORE
                   ? 0
                   : choices.back().id;  // the answer of closing the box

  auto box = std::make_unique<Box>();
  box->text = text ? text : u"";
  box->icon = type & 0xF0;
  // The icon covers 20 to 52, so text starting at 20 + 48 = 68 leaves a gap of 16 before scaling.
  int margin = LookPixels(20), left = margin + (box->icon ? LookPixels(48) : 0);
  box->textArea = {left, margin, left + LookPixels(380), margin};
  HDC dc = GetDC(nullptr);
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  // The width of 380 is the wrapping limit and the bottom edge grows with the lines. The wrapping
  // and prefix flags must match those in WM_PAINT, or the text would break differently from what
  // was measured.
  DrawTextW(dc, box->text.c_str(), static_cast<int>(box->text.size()), &box->textArea,
            DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
  ReleaseDC(nullptr, dc);
  int buttonWidth = LookPixels(90), buttonHeight = LookPixels(28), gap = LookPixels(8);
  // The last button has no gap after it: three buttons take 3 * 98 - 8 = 286 before scaling.
  int buttons = static_cast<int>(choices.size()) * (buttonWidth + gap) - gap;
  int width = std::max({static_cast<int>(box->textArea.right) + margin, buttons + 2 * margin, LookPixels(240)});
  // A short text must not pull the buttons up over the icon.
  int textBottom = std::max(static_cast<int>(box->textArea.bottom), box->icon ? margin + LookPixels(32) : 0);
  int height = textBottom + margin + buttonHeight + margin;

  // Taken before the box is created, so that activation can be given back at the end.
  HWND active = GetActiveWindow();
  if (!owner) owner = active;
  POINT place = PlaceOver(owner, width, height);
  HWND handle =
      CreateWindowExW(WS_EX_DLGMODALFRAME, className, caption ? caption : u"", WS_POPUP | WS_CAPTION | WS_SYSMENU,
                      place.x, place.y, width, height, owner, nullptr, nullptr);
  Window* window = FindWindow(handle);
  // Moving the pointer doesn't move the Box, so this reference stays good as long as the window
  // keeps its Data.
  Box& state = *box;
  window->Data = std::move(box);
  int x = width - margin - buttons;
  for (const Choice& choice : choices) {
    CreateWindowExW(0, u"BUTTON", choice.text,
                    WS_CHILD | WS_VISIBLE | WS_TABSTOP | (&choice == &choices[0] ? BS_DEFPUSHBUTTON : 0), x,
                    height - margin - buttonHeight, buttonWidth, buttonHeight, handle,
                    reinterpret_cast<HMENU>(static_cast<intptr_t>(choice.id)), nullptr);
    x += buttonWidth + gap;
  }

  std::vector<HWND> disabled;
  EnumThreadWindows([&](HWND other) {
    // Windows already disabled are left out, so the end of this box doesn't enable what an outer
    // modal window had disabled.
    if (other != handle && IsWindowVisible(other) && IsWindowEnabled(other)) disabled.push_back(other);
    return true;
  });
  for (HWND other : disabled) EnableWindow(other, false);
  ShowWindow(handle, SW_SHOW);
  SetFocus(GetWindow(handle, GW_CHILD));

  MSG message;
  while (!state.result) {
    if (!GetMessage(&message, nullptr, 0, 0)) {
      // WM_QUIT was meant for the loop outside, so it is posted again. This box then cleans up and
      // returns 0.
      PostQuitMessage(static_cast<int>(message.wParam));
      break;
    }
    if (message.message == WM_KEYDOWN) {
      HWND focus = GetFocus(), next = nullptr;
      switch (message.wParam) {
        case VK_ESCAPE:
          SendMessage(handle, WM_CLOSE, 0, 0);
          break;
        case VK_RETURN:
          SendMessage(focus, BM_CLICK, 0, 0);
          // The key has done its work as a click; dispatching it too would hand it to the focused
          // button a second time.
          continue;
        case VK_LEFT:
          next = GetWindow(focus, GW_HWNDPREV);
          break;
        case VK_RIGHT:
        case VK_TAB:
          next = GetWindow(focus, GW_HWNDNEXT);
          // Right and Tab wrap to the first button, while Left stops there.
          if (!next) next = GetWindow(handle, GW_CHILD);
          break;
      }
      if (next) SetFocus(next);
    }
    TranslateMessage(&message);
    DispatchMessage(&message);
    // Where `escape` is 0 this resets the result, and the box goes on waiting.
    if (state.result == -1) state.result = escape;
  }
  // Copied out first, because `state` belongs to the window about to be destroyed.
  int result = state.result;
  // Done before DestroyWindow: with its owner still disabled, the system could activate some other
  // window when the box goes.
  for (HWND other : disabled) EnableWindow(other, true);
  DestroyWindow(handle);
  if (active) SetActiveWindow(active);
  return result;
}
