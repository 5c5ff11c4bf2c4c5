// What a window gives so that it can be drawn on at any time. Only platform/ includes this.
//
// The window keeps an image of its area, with one pixel for each of the screen's, and copies the dirty region to the
// screen when Qt asks. Drawing never waits for a paint event.
#pragma once

#include <QFont>
#include <QImage>
#include <QRegion>
#include <functional>

#include "platform/Gdi.h"

class QPainter;

struct Surface {
  QImage image;   // Format_RGB32; never copied while a context draws on it
  QRegion dirty;  // drawn on since it was last cleared, in the image's pixels

  std::function<void()> changed;  // told when `dirty` was empty and isn't any more
};

// A context on a surface (which must outlive it). Its (0, 0) lies at `origin` in the image, and it draws inside
// `visible` only, given in the image's pixels: the part of the window that parents and siblings leave free.
HDC CreateSurfaceDC(Surface* surface, HWND window, QPoint origin, const QRegion& visible);

// The window module says how GetDC and GetWindowDC (frame = true) reach a window; without it they answer nullptr.
extern HDC (*WindowContext)(HWND window, bool frame);

// Calls `draw` with a painter in the context's own coordinates, inside its clip region. Works on every kind of context;
// the painter is smooth (antialiased) unless the bitmap has few colours.
void PaintOn(HDC dc, const std::function<void(QPainter&)>& draw);

// Pictures for cursors, the clipboard and drags.
QImage IconImage(HICON icon);        // with its transparency
QImage BitmapImage(HBITMAP bitmap);  // a copy, RGB32
