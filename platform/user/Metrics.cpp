// Sizes, settings of the desktop, and its monitors.
#include <QFont>
#include <QGuiApplication>
#include <QScreen>
#include <QStyleHints>
#include <cstring>

#include "platform/Look.h"
#include "platform/user/Application.h"
#include "platform/user/Desktop.h"
#include "platform/user/Units.h"
#include "platform/user/Wayland.h"

namespace {

// The height is negative because a LOGFONT then means the height of the characters, not of their
// cell. The name is cut to LF_FACESIZE - 1 units, which leaves the last element of lfFaceName to
// the terminator.
LOGFONTW InterfaceFont(int weight = FW_NORMAL) {
  LOGFONTW font;
  font.lfHeight = -LookPixels(12);
  font.lfWeight = weight;
  std::u16string family = QGuiApplication::font().family().toStdU16String();
  family.resize(std::min<size_t>(family.size(), LF_FACESIZE - 1));
  std::memcpy(font.lfFaceName, family.data(), family.size() * sizeof(WCHAR));
  return font;
}

// The handle is the screen's own address. It is compared here, not followed, so GetMonitorInfo can
// be asked about a screen that has gone and just doesn't find it.
HMONITOR HandleOfScreen(QScreen* screen) { return reinterpret_cast<HMONITOR>(screen); }

// Wayland tells neither of its panels nor where a window is: only one that fills the screen shows how much room there
// is.
QRect WorkArea(const QScreen& screen) {
  // The window must also be exposed and on this very screen, and Desktop is tested before it is
  // used. Without such a window Wayland gets the whole screen.
  for (const Window* window : TopLevels) {
    if (IsWayland() && window->Desktop && window->IsVisible() && window->State == ShowState::Maximized &&
        window->Desktop->isExposed() && window->Desktop->screen() == &screen)
      return window->Bounds;
  }
  return IsWayland() ? PixelsOf(screen) : screen.availableGeometry();
}

QScreen* ScreenNear(QPoint point) {
  QScreen* nearest = nullptr;
  int best = INT32_MAX;
  for (QScreen* screen : QGuiApplication::screens()) {
    QRect area = PixelsOf(*screen);
    // The distance along an axis is 0 within the screen's span. For a screen from 0 to 1919 by 0
    // to 1079 and the point (-50, 1100), dx is 50 and dy is 21, together 71.
    int dx = std::max({area.left() - point.x(), point.x() - area.right(), 0});
    int dy = std::max({area.top() - point.y(), point.y() - area.bottom(), 0});
    // Of screens equally near, the first listed wins; without screens the result is null.
    if (dx + dy < best) best = dx + dy, nearest = screen;
  }
  return nearest;
}

}  // namespace

int GetSystemMetrics(int metric) {
  switch (metric) {
    case SM_CXSCREEN:
      return PixelsOf(*Application().primaryScreen()).width();
    case SM_CYSCREEN:
      return PixelsOf(*Application().primaryScreen()).height();
    case SM_CXVSCROLL:
    case SM_CYHSCROLL:
      return LookPixels(14);
    case SM_CYCAPTION:
    case SM_CYSIZE:
      return LookPixels(30);
    case SM_CXSIZE:
      return LookPixels(36);
    case SM_CYMENU:
      return LookPixels(28);
    case SM_CXBORDER:
    case SM_CYBORDER:
      return Look().Line;
    case SM_CXEDGE:
    case SM_CYEDGE:
      return 2 * Look().Line;
    case SM_CXFRAME:
    case SM_CYFRAME:
      return LookPixels(4);
    case SM_CXICON:
    case SM_CYICON:
    case SM_CXCURSOR:
    case SM_CYCURSOR:
      return LookPixels(32);
    case SM_CXSMICON:
    case SM_CYSMICON:
    case SM_CXMENUCHECK:
    case SM_CYMENUCHECK:
      return LookPixels(16);
    case SM_CXDRAG:
    case SM_CYDRAG:
      return LookPixels(4);
  }
  return 0;
}

// What value must point to depends on the action: a NONCLIENTMETRICSW, RECT, BOOL, UINT or DWORD.
// An action without a case returns false and writes nothing.
bool SystemParametersInfo(UINT action, void* value) {
  Application();
  switch (action) {
    case SPI_GETNONCLIENTMETRICS: {
      auto& metrics = *static_cast<NONCLIENTMETRICSW*>(value);
      // The values go to the fields by position, so their order must follow the declaration of
      // NONCLIENTMETRICSW.
      metrics = {1,
                 GetSystemMetrics(SM_CXVSCROLL),
                 GetSystemMetrics(SM_CYHSCROLL),
                 GetSystemMetrics(SM_CXSIZE),
                 GetSystemMetrics(SM_CYCAPTION),
                 InterfaceFont(FW_SEMIBOLD),
                 GetSystemMetrics(SM_CYMENU),
                 GetSystemMetrics(SM_CYMENU),
                 InterfaceFont(),
                 InterfaceFont(),
                 InterfaceFont()};
      return true;
    }
    case SPI_GETWORKAREA: {
      MONITORINFO info;
      GetMonitorInfo(HandleOfScreen(QGuiApplication::primaryScreen()), &info);
      *static_cast<RECT*>(value) = info.rcWork;
      return true;
    }
    case SPI_GETSNAPTODEFBUTTON:
      *static_cast<BOOL*>(value) = false;
      return true;
    case SPI_GETKEYBOARDCUES:
      *static_cast<BOOL*>(value) = false;
      return true;
    case SPI_GETWHEELSCROLLLINES:
      *static_cast<UINT*>(value) = static_cast<UINT>(QGuiApplication::styleHints()->wheelScrollLines());
      return true;
    case SPI_GETCARETWIDTH:
      *static_cast<DWORD*>(value) = static_cast<DWORD>(Look().Line);
      return true;
  }
  return false;
}

// A screen that contains the point wins whatever the flags; they decide only for a point outside
// all screens. There, anything but the null and nearest flags means the primary screen.
HMONITOR MonitorFromPoint(POINT point, DWORD flags) {
  Application();
  QPoint place = ToQPoint(point);
  for (QScreen* screen : QGuiApplication::screens())
    if (PixelsOf(*screen).contains(place)) return HandleOfScreen(screen);
  if (flags == MONITOR_DEFAULTTONULL) return nullptr;
  return HandleOfScreen(flags == MONITOR_DEFAULTTONEAREST ? ScreenNear(place) : QGuiApplication::primaryScreen());
}

// The window's centre decides, not its largest part: at x 1800 and 400 wide the centre is 1999,
// past a screen of 1920. An unknown handle gives an empty QRect, whose centre is (0, 0).
HMONITOR MonitorFromWindow(HWND handle, DWORD flags) {
  Window* window = FindWindow(handle);
  QRect area = window ? QRect(window->ScreenOrigin(), window->Bounds.size()) : QRect();
  return MonitorFromPoint(ToPoint(area.center()), flags);
}

bool GetMonitorInfo(HMONITOR monitor, MONITORINFO* info) {
  Application();
  for (QScreen* screen : QGuiApplication::screens())
    if (HandleOfScreen(screen) == monitor) {
      *info = {ToRect(PixelsOf(*screen)), ToRect(WorkArea(*screen)),
               screen == QGuiApplication::primaryScreen() ? MONITORINFOF_PRIMARY : 0};
      return true;
    }
  return false;
}

// Stops at the first callback that returns false and passes that on.
bool EnumDisplayMonitors(const std::function<bool(HMONITOR)>& callback) {
  Application();
  for (QScreen* screen : QGuiApplication::screens())
    if (!callback(HandleOfScreen(screen))) return false;
  return true;
}
