/*
 * Answers where windows may stand by asking the system about the monitor nearest the main form, or
 * the primary one while that form has no window. The rectangles are read afresh on each call, so
 * they follow the form to another monitor. Centring a window builds on them and on MoveInto.
 */
#include "ui/framework/Screen.h"

#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"

namespace {

MONITORINFO GetMonitor() {
  const HWND window = App && App->MainForm ? App->MainForm->ExistingHandle() : nullptr;
  MONITORINFO info;
  GetMonitorInfo(
      window ? MonitorFromWindow(window, MONITOR_DEFAULTTONEAREST) : MonitorFromPoint({0, 0}, MONITOR_DEFAULTTOPRIMARY),
      &info);
  return info;
}

}  // namespace

RECT GetScreenRect() { return GetMonitor().rcMonitor; }
RECT GetWorkArea() { return GetMonitor().rcWork; }

RECT GetDialogArea() {
  RECT area = GetWorkArea();
  area.top += GetSystemMetrics(SM_CYCAPTION);
  return area;
}

// The shift to the right and down comes second, so it wins when rect is too large. In an area from
// 0 to 100, 50..130 moves to 20..100, while 0..150 goes to -50..100 and then back to 0..150.
void MoveInto(RECT& rect, const RECT& area) {
  OffsetRect(&rect, std::min(0, static_cast<int>(area.right - rect.right)),
             std::min(0, static_cast<int>(area.bottom - rect.bottom)));
  OffsetRect(&rect, std::max(0, static_cast<int>(area.left - rect.left)),
             std::max(0, static_cast<int>(area.top - rect.top)));
}

void CenterWindowOnScreen(HWND window) {
  RECT rect;
  GetWindowRect(window, &rect);
  const RECT screen = GetScreenRect();
  // Half the difference of the edge sums is the distance between the centres: on a screen 0..1920
  // a window at 100..500 moves by (1920 - 600) / 2 = 660.
  OffsetRect(&rect, (screen.left + screen.right - rect.left - rect.right) / 2,
             (screen.top + screen.bottom - rect.top - rect.bottom) / 2);
  MoveInto(rect, GetDialogArea());
  SetWindowPos(window, nullptr, rect.left, rect.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

TFontDescription GetInterfaceFont() {
  NONCLIENTMETRICSW metrics;
  SystemParametersInfo(SPI_GETNONCLIENTMETRICS, &metrics);
  TFontDescription description;
  description.Height = metrics.lfMessageFont.lfHeight;
  description.FaceName = metrics.lfMessageFont.lfFaceName;
  return description;
}
