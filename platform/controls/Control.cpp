/*
 * Registers the window classes of the standard controls and gives the controls their shared
 * behaviour. A message reaches a control's own Handle first; what that passes on ends here, where
 * font, hover and focus are dealt with before DefWindowProc gets the rest. New text or a new font
 * calls TextChanged before the redraw, so that a control can lay itself out before it paints.
 */
#include "platform/controls/Control.h"

void RegisterButton();
void RegisterStatic();
void RegisterEdit();
void RegisterListBox();
void RegisterComboBox();
void RegisterScrollBar();
void RegisterTabs();
void RegisterTrackBar();
void RegisterProgressBar();
void RegisterUpDown();
void RegisterMDIClient();

void RegisterStandardClasses() {
  RegisterMDIClient();
  RegisterButton();
  RegisterStatic();
  RegisterEdit();
  RegisterListBox();
  RegisterComboBox();
  RegisterScrollBar();
  RegisterTabs();
  RegisterTrackBar();
  RegisterProgressBar();
  RegisterUpDown();
}

LRESULT Control::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    case WM_PAINT: {
      if (wParam) return Paint(reinterpret_cast<HDC>(wParam)), 0;
      PAINTSTRUCT paint;
      HDC dc = BeginPaint(Self.Handle, &paint);
      Paint(dc);
      EndPaint(Self.Handle, &paint);
      return 0;
    }
    case WM_ERASEBKGND:
      // Claims that the background is erased, so Paint has to cover the whole area itself.
      return true;
    case WM_SETFONT:
      Font = reinterpret_cast<HFONT>(wParam);
      TextChanged();
      if (lParam) Redraw();
      return 0;
    case WM_GETFONT:
      return reinterpret_cast<LRESULT>(Font);
    case WM_SETTEXT: {
      LRESULT result = DefWindowProc(Self.Handle, message, wParam, lParam);
      TextChanged();
      Redraw();
      return result;
    }
    case WM_MOUSEMOVE:
      if (!Hot) Hot = true, Redraw();
      break;
    case WM_MOUSELEAVE:
      if (Hot) Hot = false, Redraw();
      break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_ENABLE:
      RedrawWithFrame();
      break;
  }
  return DefWindowProc(Self.Handle, message, wParam, lParam);
}

void Control::FillWith(HDC dc, UINT colorMessage, const RECT& area) {
  HWND asked = Self.Parent ? Self.Parent->Handle : Self.Handle;
  LRESULT brush = SendMessage(asked, colorMessage, reinterpret_cast<WPARAM>(dc), reinterpret_cast<LPARAM>(Self.Handle));
  // An answer of zero falls back on the default brush of the message.
  if (!brush) brush = DefWindowProc(Self.Handle, colorMessage, reinterpret_cast<WPARAM>(dc), 0);
  FillRect(dc, &area, reinterpret_cast<HBRUSH>(brush));
}

int Control::LineHeight() const {
  MeasureScope dc(Font);
  TEXTMETRICW metrics;
  GetTextMetricsW(dc, &metrics);
  return metrics.tmHeight;
}

int Control::WheelLines(WPARAM wheel, int linesPerNotch) {
  // Turning towards the user gives a negative delta, hence the minus. At 3 lines a notch, a delta
  // of -50 makes 150: one line is returned and 30 stays for the next turn.
  turned_ -= GET_WHEEL_DELTA_WPARAM(wheel) * linesPerNotch;
  return std::exchange(turned_, turned_ % WHEEL_DELTA) / WHEEL_DELTA;
}
