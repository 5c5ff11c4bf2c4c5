// The program counts in pixels, and so does X11. A Wayland desktop counts in units, which are several pixels on a
// scaled screen.
#pragma once

#include <QRect>

int PixelsPerUnit();  // on the finest screen, as the program started
int PixelsPerInch();  // that the desktop wants for its scale, as last read (ReadDesktopScale)

QPoint ToPixels(QPointF units);
QRect ToPixels(const QRect& units);
QPoint ToUnits(QPoint pixels);
QRect ToUnits(const QRect& pixels);  // all that it touches

QRect PixelsOf(const class QScreen& screen);
