// What is to be painted, and device contexts on windows.
#include <algorithm>
#include <unordered_map>

#include "platform/gdi/Context.h"
#include "platform/user/Desktop.h"

// Whatever changes how windows lie or show must raise this: VisibleRegion keeps its answers until
// the number differs.
unsigned LayoutVersion = 0;

namespace {

int windowsToPaint = 0;  // at least this many have something in Update or a dirty frame; 0 is exact

// Where a window's corner lies in its root's image.
QPoint OriginInImage(Window& window) { return window.ScreenOrigin() - window.Root().Bounds.topLeft(); }

// What shows of a window with its children, or without the parts that they cover.
QRegion ComputeVisible(Window& window, bool withFrame, bool withChildren = false) {
  if (!window.IsShown() || (window.State == ShowState::Minimized && !withFrame)) return {};
  QPoint origin = OriginInImage(window);
  QRegion visible =
      withFrame ? QRect(origin, window.Bounds.size()) : QRect(origin + window.Client.topLeft(), window.Client.size());
  for (Window* level = &window; level->Parent && !visible.isEmpty(); level = level->Parent) {
    QPoint client = OriginInImage(*level->Parent) + level->Parent->Client.topLeft();
    visible &= QRect(client, level->Parent->Client.size());
    // Only what lies over it hides a window. A transparent one (a group's frame) gives way to all its siblings.
    bool givesWay = level->ExStyle & WS_EX_TRANSPARENT;
    // Children holds the topmost first, so those before the window lie over it and the loop can
    // end at the window itself; a transparent one goes through all its siblings. Their Bounds are
    // relative to the parent's client area, hence the shift by client.
    for (Window* sibling : level->Parent->Children) {
      if (sibling == level && !givesWay) break;
      if (sibling != level && sibling->IsVisible() && !(sibling->ExStyle & WS_EX_TRANSPARENT))
        visible -= sibling->Bounds.translated(client);
    }
  }
  QPoint client = origin + window.Client.topLeft();
  QRect inside(client, window.Client.size());  // a child that is larger doesn't cover the scroll bars
  // A transparent child isn't cut out, so the parent also paints beneath it.
  if (window.State != ShowState::Minimized && !withChildren)
    for (Window* child : window.Children)
      if (child->IsVisible() && !(child->ExStyle & WS_EX_TRANSPARENT))
        visible -= child->Bounds.translated(client) & inside;
  return visible;
}

Window* FindBelow(Window& window) {
  if (!window.IsVisible() || window.Bounds.isEmpty()) return nullptr;
  // The window comes before its children, since they are painted over it.
  if (!window.Update.isEmpty() || window.FrameDirty) return &window;
  if (window.State == ShowState::Minimized) return nullptr;
  // The lowest first, so that what lies over it is painted later.
  for (auto child = window.Children.rbegin(); child != window.Children.rend(); ++child)
    if (Window* found = FindBelow(**child)) return found;
  return nullptr;
}

void Forget(Window& window) {
  window.Update = QRegion();
  window.EraseFirst = window.FrameDirty = false;
}

HDC ContextOf(HWND handle, bool withFrame) {
  Window* window = FindWindow(handle);
  if (!window) return nullptr;
  Window& root = window->Root();
  static Surface nowhere{QImage(1, 1, QImage::Format_RGB32), {}, {}};
  // Without a desktop window there is no image to draw on. The caller still gets a context, but on
  // a single pixel and with an empty region, so nothing shows.
  if (!root.Desktop) return CreateSurfaceDC(&nowhere, handle, QPoint(), QRegion());
  QPoint origin = OriginInImage(*window);
  if (!withFrame) origin += window->Client.topLeft();
  return CreateSurfaceDC(&root.Desktop->Image, handle, origin, VisibleRegion(*window, withFrame));
}

// Set while static objects are initialised, which gives gdi its way to make contexts for windows;
// the variable exists only for that.
const bool contextsReady = (WindowContext = ContextOf, true);

}  // namespace

QRegion VisibleRegion(Window& window, bool withFrame) {
  // Drawing asks again and again for the same few windows.
  struct Entry {
    // LayoutVersion counts up from 0, so a new entry differs from it and gets computed.
    unsigned version = ~0u;
    QRegion region;
  };
  static std::unordered_map<HWND, Entry> known[2];
  // Entries of destroyed windows aren't removed singly, so this bounds the table. It has to come
  // before the reference below is taken, which clearing would leave dangling.
  if (known[withFrame].size() > 500) known[withFrame].clear();
  Entry& entry = known[withFrame][window.Handle];
  if (entry.version != LayoutVersion) entry = {LayoutVersion, ComputeVisible(window, withFrame)};
  return entry.region;
}

void Invalidate(Window& window, const QRegion& region, bool erase) {
  if (window.RedrawLocked || !window.IsShown()) return;
  QRegion inside = region & QRect(QPoint(), window.Client.size());
  if (inside.isEmpty()) return;
  window.Update |= inside;
  window.EraseFirst |= erase;
  // This counts calls, not windows: two for the same window add 2. Painting doesn't count it down;
  // only a search in FindWindowToPaint that finds nothing sets it back to 0.
  ++windowsToPaint;
}

void InvalidateAll(Window& window) {
  if (!window.IsShown()) return;
  window.FrameDirty = true;
  ++windowsToPaint;
  Invalidate(window, QRect(QPoint(), window.Client.size()), true);
  for (Window* child : window.Children)
    if (child->IsVisible()) InvalidateAll(*child);
}

Window* FindWindowToPaint() {
  if (!windowsToPaint) return nullptr;
  for (Window* window : TopLevels)
    if (Window* found = FindBelow(*window)) return found;
  // The whole tree was searched in vain, so later calls can return at once until something is
  // invalidated again.
  windowsToPaint = 0;
  return nullptr;
}

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
  *paint = {};
  Window* window = FindWindow(handle);
  if (!window) return nullptr;
  if (window->FrameDirty) {
    window->FrameDirty = false;
    Call(*window, WM_NCPAINT, 1);
    // The frame's handler may have destroyed the window. hdc is still null then, so EndPaint
    // releases nothing.
    if (!FindWindow(handle)) return nullptr;
  }
  // Taken and cleared before the handlers below draw, so that what gets invalidated during
  // painting asks for another WM_PAINT instead of being lost.
  QRegion region = window->Update;
  bool erase = window->EraseFirst;
  Forget(*window);
  paint->hdc = GetDC(handle);
  HRGN_ clip{region};
  SelectClipRgn(paint->hdc, &clip);
  paint->rcPaint = ToRect(region.boundingRect());
  // Set when the handler returns 0: the background is then left for the painter to erase.
  if (erase) paint->fErase = !Call(*window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(paint->hdc));
  return paint->hdc;
}

void EndPaint(HWND window, const PAINTSTRUCT* paint) {
  if (paint->hdc) ReleaseDC(window, paint->hdc);
}

bool InvalidateRect(HWND handle, const RECT* rect, bool erase) {
  Window* window = FindWindow(handle);
  if (window) Invalidate(*window, rect ? ToQRect(*rect) : QRect(QPoint(), window->Client.size()), erase);
  return window;
}

int GetUpdateRgn(HWND handle, HRGN region, bool erase) {
  Window* window = FindWindow(handle);
  HRGN_ update{window ? window->Update : QRegion()};
  return CombineRgn(region, &update, nullptr, RGN_COPY);
}

bool UpdateWindow(HWND handle) {
  // Each round paints one window of this tree and looks the handle up anew, since WM_PAINT may
  // destroy the window.
  for (Window* window = FindWindow(handle); window; window = FindWindow(handle)) {
    Window* next = windowsToPaint && window->IsShown() ? FindBelow(*window) : nullptr;
    if (!next) break;
    QRegion before = next->Update;
    HWND painted = next->Handle;
    Call(*next, WM_PAINT);
    // A window that does not paint when asked must not hold everybody up.
    if (FindWindow(painted) && next->Update == before) Forget(*next);
  }
  PresentWhileBusy();
  return FindWindow(handle);
}

bool RedrawWindow(HWND handle, const RECT* rect, HRGN region, UINT flags) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  QRegion area = region ? region->region
                 : rect ? QRegion(ToQRect(*rect))
                        : QRegion(QRect(QPoint(), window->Client.size()));
  if (flags & RDW_INVALIDATE) {
    Invalidate(*window, area, flags & RDW_ERASE);
    if (flags & RDW_FRAME && window->IsShown()) window->FrameDirty = true, ++windowsToPaint;
    // A child that the area merely touches is invalidated as a whole, with its frame and its own
    // children.
    if (flags & RDW_ALLCHILDREN)
      for (Window* child : window->Children)
        if (child->IsVisible() && area.intersects(child->Bounds)) InvalidateAll(*child);
  } else if (flags & RDW_VALIDATE) {
    // Only Update shrinks; FrameDirty and EraseFirst stay as they are.
    window->Update -= area;
  }
  if (flags & RDW_UPDATENOW) UpdateWindow(handle);
  return true;
}

// Copies a part of an image to where it is `by` further on.
void MovePixels(QImage& image, const QRegion& target, QPoint by) {
  // The target is where the pixels go; they are read from `by` before it. The image must have 32
  // bits a pixel.
  QRect box = target.boundingRect();
  if (box.isEmpty()) return;
  // One rectangle moves in place, in the order of rows that never reads what was written.
  QImage copy = target.rectCount() == 1 ? QImage() : image.copy(box.translated(-by));
  for (const QRect& part : target)
    for (int i = 0; i < part.height(); ++i) {
      // Moving down by 10, row 50 is read from row 40, which must not have been written yet: so
      // the bottom row goes first. Moving up, the top row does.
      int y = by.y() > 0 ? part.bottom() - i : part.top() + i;
      auto* to = reinterpret_cast<uint32_t*>(image.scanLine(y)) + part.x();
      auto* from = copy.isNull()
                       ? reinterpret_cast<const uint32_t*>(image.constScanLine(y - by.y())) + part.x() - by.x()
                       : reinterpret_cast<const uint32_t*>(copy.constScanLine(y - box.y())) + part.x() - box.x();
      // In a sideways move source and target overlap within the row, hence memmove.
      memmove(to, from, static_cast<size_t>(part.width()) * 4);
    }
}

int ScrollWindowEx(HWND handle, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN updateRegion,
                   RECT* updateRect, UINT flags) {
  Window* window = FindWindow(handle);
  if (!window) return ERROR_REGION;
  QPoint by(dx, dy);
  QRect area(QPoint(), window->Client.size());
  if (scroll) area &= ToQRect(*scroll);
  QRect limits = clip ? area & ToQRect(*clip) : area;
  std::vector<Window*> moving;
  // Without a scroll rectangle all children move, even those outside the client area; with one,
  // those that touch it.
  if (flags & SW_SCROLLCHILDREN)
    for (Window* child : window->Children)
      if (!scroll || child->Bounds.intersects(area)) moving.push_back(child);

  QRegion uncovered;
  Window& root = window->Root();
  if (root.Desktop && window->IsShown()) {
    // Pixels move from where the window, or a child that moves with it, is seen to where it is seen.
    QPoint origin = OriginInImage(*window) + window->Client.topLeft();
    // Children are left in, because the pixels of those that move go along. The ones that stay are
    // cut out next.
    QRegion seen = ComputeVisible(*window, false, true).translated(-origin);
    for (Window* child : window->Children)
      if (child->IsVisible() && std::find(moving.begin(), moving.end(), child) == moving.end()) seen -= child->Bounds;
    seen &= limits;
    // A pixel moves if both its old and its new place are seen and it wasn't waiting to be
    // painted. Scrolling 100 rows by -20 fills rows 0 to 79 and uncovers 80 to 99.
    QRegion target = (seen & seen.translated(by)) - window->Update.translated(by);
    uncovered = seen - target;
    // MovePixels writes to rows without checking bounds, so the target is held to the image.
    QRegion inImage = target.translated(origin) & root.Desktop->Image.image.rect();
    MovePixels(root.Desktop->Image.image, inImage, by);
    root.Desktop->Drawn(inImage);
  }
  // The children move only now, since what was seen above had to be worked out from their old
  // places.
  for (Window* child : moving) {
    child->Bounds.translate(by);
    if (child->State == ShowState::Normal) child->Normal = child->Bounds;
  }
  // Raised before the handlers below can draw, or they would get the visible regions of the old
  // layout.
  ++LayoutVersion;
  for (Window* child : moving)  // what came into view of it was never drawn
    if (child->IsVisible() && uncovered.intersects(child->Bounds)) InvalidateAll(*child);
  for (Window* child : moving)
    if (!child->Destroying)
      Call(*child, WM_MOVE, 0,
           MAKELPARAM(child->Bounds.x() + child->Client.x(), child->Bounds.y() + child->Client.y()));
  // A handler of WM_MOVE may have destroyed the window, which is used again below.
  if (!FindWindow(handle)) return ERROR_REGION;

  if (updateRect) *updateRect = ToRect(uncovered.boundingRect());
  HRGN_ result{uncovered};
  // CombineRgn tells the kind of the region even if the caller wants no copy; the result is then
  // copied onto itself.
  int kind = CombineRgn(updateRegion ? updateRegion : &result, &result, nullptr, RGN_COPY);
  if (flags & SW_INVALIDATE) Invalidate(*window, uncovered, flags & SW_ERASE);
  return kind;
}

// The result is false if the window wasn't found or went during the scroll; uncovering nothing
// still counts as success.
bool ScrollWindow(HWND window, int dx, int dy) {
  return ScrollWindowEx(window, dx, dy, nullptr, nullptr, nullptr, nullptr,
                        SW_SCROLLCHILDREN | SW_INVALIDATE | SW_ERASE) != ERROR_REGION;
}
