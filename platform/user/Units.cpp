/*
 * Converts between the program's pixels and the desktop's units, and tells how many pixels make an
 * inch. Both scales are read at first use and kept until ReadDesktopScale looks again. Without
 * Wayland a unit is one pixel.
 */
#include "platform/user/Units.h"

#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <cmath>

#include "platform/Desktop.h"
#include "platform/system/XSettings.h"
#include "platform/user/Desktop.h"
#include "platform/user/Wayland.h"

namespace {

// Rounds down below zero too: -3 by 2 gives -2, where plain division would give -1.
int Floor(int value, int by) { return value >= 0 ? value / by : -((-value + by - 1) / by); }

// Some desktops tell the size of their screens in true pixels, though their windows count in units.
std::vector<std::pair<QRect, QSize>> known;
QSize UnitsOf(const QScreen& screen) {
  const QRect told = screen.geometry();
  // AskWayland opens a connection each time, so the answer for each geometry is kept.
  const auto found = std::ranges::find(known, told, &std::pair<QRect, QSize>::first);
  if (found != known.end()) return found->second;
  QSize units = told.size();
  for (const WaylandScreen& output : AskWayland().Screens) {
    if (output.Pixels == told) units /= output.Scale;
  }
  return known.emplace_back(told, units).second;
}

int pixelsPerInch = 0, pixelsPerUnit = 0;  // 0 before they were read

int AskPixelsPerUnit() {
  double finest = 1;
  for (const QScreen* screen : QGuiApplication::screens()) finest = std::max(finest, screen->devicePixelRatio());
  // A scale of 1.5 counts as 2, so that a unit is a whole number of pixels.
  return IsWayland() ? static_cast<int>(std::ceil(finest)) : 1;
}

// Qt knows what was told when the program started, and not all of that.
int AskPixelsPerInch() {
  const int told = qEnvironmentVariableIsSet("QT_FONT_DPI") ? 0 : GetX11PixelsPerInch();
  return told ? told : qRound(QGuiApplication::primaryScreen()->logicalDotsPerInch() * PixelsPerUnit());
}

}  // namespace

int PixelsPerInch() {
  // This value is not kept, so the real one is read once there is a screen.
  if (!qGuiApp || !QGuiApplication::primaryScreen()) return 96;
  if (!pixelsPerInch) pixelsPerInch = AskPixelsPerInch();
  return pixelsPerInch;
}

bool ReadDesktopScale() {
  const int before = PixelsPerInch();
  // The unit comes first, because AskPixelsPerInch may multiply by it.
  if (IsUnitStale()) {
    pixelsPerUnit = AskPixelsPerUnit();
    known.clear();
    for (const Window* window : TopLevels)
      if (window->Desktop) window->Desktop->FollowUnit(window->Bounds);
  }
  if (pixelsPerInch) pixelsPerInch = AskPixelsPerInch();
  return PixelsPerInch() != before;
}

int PixelsPerUnit() {
  if (!pixelsPerUnit) pixelsPerUnit = AskPixelsPerUnit();
  return pixelsPerUnit;
}

bool IsUnitStale() { return PixelsPerUnit() != AskPixelsPerUnit(); }

QPoint ToPixels(QPointF units) { return (units * PixelsPerUnit()).toPoint(); }

QRect ToPixels(const QRect& units) { return {units.topLeft() * PixelsPerUnit(), units.size() * PixelsPerUnit()}; }

QRect PixelsOf(const QScreen& screen) {
  return IsWayland() ? ToPixels(QRect(screen.geometry().topLeft(), UnitsOf(screen))) : screen.geometry();
}

QPoint ToUnits(QPoint pixels) { return {Floor(pixels.x(), PixelsPerUnit()), Floor(pixels.y(), PixelsPerUnit())}; }

QRect ToUnits(const QRect& pixels) {
  // An empty area at 3 ends at 2; with two pixels to a unit both lie in unit 1, and the result
  // would be one unit wide.
  if (pixels.isEmpty()) return {ToUnits(pixels.topLeft()), QSize()};
  // QRect's last pixel belongs to it: pixels 3 to 5 touch units 1 and 2.
  return {ToUnits(pixels.topLeft()), ToUnits(pixels.bottomRight())};
}
