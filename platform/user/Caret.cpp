// The caret is not part of a window's image: it is laid over it whenever the image goes to the screen, so drawing never
// disturbs it.
#include <QPainter>

#include "platform/System.h"
#include "platform/user/Desktop.h"

namespace {

constexpr UINT blinkTime = 530;
constexpr int maxBlinks = 10;  // then it stays lit, and a program that is left alone sleeps

struct {
  HWND window = nullptr;
  QImage picture;  // its colours are inverted into the window
  QPoint place;
  // Counts the hides not yet undone; the caret shows only at 0. It starts at 1, so a new caret
  // needs one ShowCaret.
  int hidden = 1;
  bool lit = true;
  int blinks = 0;  // since it last moved
  uint64_t changed = 0;
} caret;

void Refresh() {
  Window* window = FindWindow(caret.window);
  if (!window || !window->Root().Desktop) return;
  // Window positions are on the desktop, but the image starts at the root's corner. A client area
  // at x 130 in a root at 100, with the caret at 5, gives 35.
  QPoint corner = window->ClientOrigin() - window->Root().Bounds.topLeft() + caret.place;
  window->Root().Desktop->Drawn(QRect(corner, caret.picture.size()));
}

void StartBlinking() {
  caret.lit = true;
  caret.blinks = 0;
  caret.changed = GetTickCount64();
}

}  // namespace

QRect CaretPlaceOn(const Window& root) {
  Window* window = FindWindow(caret.window);
  if (!window || &window->Root() != &root) return {};
  QPoint origin = window->ClientOrigin() - root.Bounds.topLeft();
  QRect area(origin + caret.place, caret.picture.size());
  // Cut to what can be seen of the window, so the caret is never laid over others that cover it.
  // Empty if the caret belongs to another root.
  return (VisibleRegion(*window, false) & area).boundingRect();
}

QRect CaretRectOn(const Window& root) { return caret.hidden || !caret.lit ? QRect() : CaretPlaceOn(root); }

// Needs a living caret window and a rectangle in the root's image, as CaretRectOn gives. White
// picture pixels invert what is below, black ones leave it.
void DrawCaretOn(QPainter& painter, const QRect& rect) {
  Window* window = FindWindow(caret.window);
  QPoint corner = window->ClientOrigin() - window->Root().Bounds.topLeft() + caret.place;
  painter.setCompositionMode(QPainter::CompositionMode_Difference);
  painter.drawImage(rect, caret.picture, rect.translated(-corner));
}

// Milliseconds until the next change, 0 when it is due, -1 when none will come. After 200 ms it
// gives 330.
int CaretWait() {
  if (caret.hidden || caret.blinks == maxBlinks || !FindWindow(caret.window)) return -1;
  uint64_t passed = GetTickCount64() - caret.changed;
  return passed >= blinkTime ? 0 : static_cast<int>(blinkTime - passed);
}

void BlinkCaret() {
  if (CaretWait() != 0) return;
  caret.lit = !caret.lit;
  // Only the returns to light count, so the tenth leaves it lit: 20 changes, about 10.6 seconds.
  caret.blinks += caret.lit;
  caret.changed = GetTickCount64();
  Refresh();
}

void CaretWindowGone(Window& window) {
  Window* owner = FindWindow(caret.window);
  // The caret may also be in a child of the window that goes.
  if (owner && window.Contains(*owner)) DestroyCaret();
}

bool CreateCaret(HWND window, HBITMAP bitmap, int width, int height) {
  if (!FindWindow(window)) return false;
  DestroyCaret();
  if (bitmap) {
    caret.picture = BitmapImage(bitmap);
  } else {
    caret.picture = QImage(std::max(width, 1), std::max(height, 1), QImage::Format_RGB32);
    caret.picture.fill(Qt::white);
  }
  caret.window = window;
  caret.hidden = 1;
  return true;
}

bool DestroyCaret() {
  if (!caret.window) return false;
  // Before the window is forgotten, since Refresh finds the place through it.
  if (!caret.hidden) Refresh();
  caret.window = nullptr;
  return true;
}

bool ShowCaret(HWND window) {
  if (!caret.window || (window && window != caret.window)) return false;
  // Never below 0: showing twice doesn't make up for a later HideCaret.
  if (caret.hidden > 0 && --caret.hidden == 0) {
    StartBlinking();
    Refresh();
  }
  return true;
}

bool HideCaret(HWND window) {
  if (!caret.window || (window && window != caret.window)) return false;
  if (caret.hidden++ == 0) Refresh();
  return true;
}

bool SetCaretPos(int x, int y) {
  if (!caret.window) return false;
  if (caret.place == QPoint(x, y)) return true;
  // Once for the old place, to wipe the caret there, and below once for the new one.
  if (!caret.hidden) Refresh();
  caret.place = QPoint(x, y);
  StartBlinking();
  if (!caret.hidden) Refresh();
  return true;
}

bool GetCaretPos(POINT* point) {
  *point = ToPoint(caret.place);
  return caret.window;
}
