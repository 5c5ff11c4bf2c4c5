// The program counts in pixels, and so does X11. A Wayland desktop counts in units, which are several pixels on a
// scaled screen.
#pragma once

#include <QRect>

// Both are as last read (ReadDesktopScale).
int PixelsPerUnit();  // on the finest screen
int PixelsPerInch();  // that the desktop wants for its scale
bool IsUnitStale();   // the screens have another scale now

QPoint ToPixels(QPointF units);
QRect ToPixels(const QRect& units);
QPoint ToUnits(QPoint pixels);
QRect ToUnits(const QRect& pixels);  // all that it touches

QRect PixelsOf(const class QScreen& screen);
