// Scroll bars, flat and without arrows to aim at: the ends of the track still step by a line. Used for windows' own
// bars and for the SCROLLBAR control.
#include <algorithm>

#include "platform/Controls.h"
#include "platform/Look.h"
#include "platform/user/Window.h"

namespace {

// A bar of a window, or of a scroll-bar control.
ScrollBar* BarOf(Window* window, int which) {
  if (!window) return nullptr;
  if (which == SB_CTL) {
    // A control keeps its bar in its own data; for a window of another kind the cast gives null,
    // and callers treat it as having no bar.
    auto* data = dynamic_cast<ScrollBarData*>(window->Data.get());
    return data ? &data->Bar : nullptr;
  }
  return which == SB_HORZ || which == SB_VERT ? &window->Bars[which] : nullptr;
}

bool HasRoom(const ScrollBar& bar) { return bar.LastPosition() > bar.Min; }

void ShowOwnBar(Window& window, int which, bool show) {
  DWORD style = which == SB_VERT ? WS_VSCROLL : WS_HSCROLL;
  // Also ends a recursion: the new frame can bring WM_SIZE, whose handler may set the scroll range
  // again. The style is flipped before SetWindowPos, so that inner call finds it done.
  if (static_cast<bool>(window.Style & style) == show) return;
  window.Style ^= style;
  SetWindowPos(window.Handle, nullptr, 0, 0, 0, 0,
               SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

void Redraw(Window& window, int which, ScrollPart hot = ScrollPart::None, ScrollPart pressed = ScrollPart::None) {
  if (!window.IsShown()) return;
  // A control is painted later through its own WM_PAINT, while a window's own bar is drawn here at
  // once.
  if (which == SB_CTL) {
    Invalidate(window, QRect(QPoint(), window.Client.size()), false);
    return;
  }
  QRect area = ScrollBarArea(window, which);
  if (area.isEmpty()) return;
  HDC dc = GetWindowDC(window.Handle);
  DrawScrollBar(dc, window, window.Bars[which], area, which == SB_VERT, hot, pressed);
  ReleaseDC(window.Handle, dc);
}

}  // namespace

ScrollBarParts LayOutScrollBar(const ScrollBar& bar, QRect area, bool vertical) {
  auto part = [&](int from, int to) {
    return vertical ? QRect(area.x(), area.y() + from, area.width(), to - from)
                    : QRect(area.x() + from, area.y(), to - from, area.height());
  };
  int length = vertical ? area.height() : area.width(), thickness = vertical ? area.width() : area.height();
  // The ends are square, unless the bar is too short for two squares; then they share its length.
  int end = std::min(thickness, length / 2);
  ScrollBarParts parts{part(0, end), part(length - end, length), part(end, length - end), {}};
  int track = length - 2 * end, range = bar.Max - bar.Min + 1;
  // The thumb stays empty when there is nothing to scroll or too little track. An empty thumb is
  // how the other functions know a bar that cannot be used.
  if (!HasRoom(bar) || track < thickness) return parts;
  // In a bar 200 long and 16 thick the track is 168. A page of 10 in a range of 100 would give 17,
  // so the least size of 24 applies.
  int thumb = bar.Page > 0 ? std::max(thickness * 3 / 2, MulDiv(track, bar.Page, range)) : thickness * 3 / 2;
  thumb = std::min(thumb, track);
  // HasRoom above keeps the divisor over 0. Continuing the example with Min 0, a last position of
  // 90 and a track position of 45, the thumb starts at 16 + 144 * 45 / 90 = 88.
  int start = end + MulDiv(track - thumb, bar.TrackPosition - bar.Min, bar.LastPosition() - bar.Min);
  parts.Thumb = part(start, start + thumb);
  return parts;
}

ScrollPart ScrollPartAt(const ScrollBarParts& parts, QPoint point, bool vertical) {
  // Without a thumb the ends do not react either.
  if (parts.Thumb.isEmpty()) return ScrollPart::None;
  if (parts.First.contains(point)) return ScrollPart::First;
  if (parts.Last.contains(point)) return ScrollPart::Last;
  // Asked before the track, which contains the thumb.
  if (parts.Thumb.contains(point)) return ScrollPart::Thumb;
  if (!parts.Track.contains(point)) return ScrollPart::None;
  bool before = vertical ? point.y() < parts.Thumb.y() : point.x() < parts.Thumb.x();
  return before ? ScrollPart::Before : ScrollPart::After;
}

HBRUSH ScrollBarBrush(const Window& window) {
  bool field = window.Data && (window.ExStyle & WS_EX_CLIENTEDGE || window.Style & WS_BORDER);
  return GetSysColorBrush(field ? COLOR_WINDOW : COLOR_SCROLLBAR);
}

void DrawScrollBar(HDC dc, const Window& window, const ScrollBar& bar, QRect area, bool vertical, ScrollPart hot,
                   ScrollPart pressed) {
  RECT whole = ToRect(area);
  FillRect(dc, &whole, ScrollBarBrush(window));
  ScrollBarParts parts = LayOutScrollBar(bar, area, vertical);
  COLORREF arrow = parts.Thumb.isEmpty() ? Look().Divider : Look().ScrollPressed;
  auto stateOf = [&](ScrollPart part) { return part == pressed ? lsPressed : part == hot ? lsHot : lsNormal; };
  DrawArrow(dc, ToRect(parts.First), vertical ? arUp : arLeft, arrow);
  DrawArrow(dc, ToRect(parts.Last), vertical ? arDown : arRight, arrow);
  if (parts.Thumb.isEmpty()) return;
  // The thumb is drawn narrower than the area that reacts to the mouse: a bar 16 thick loses 4 on
  // both sides and shows 8.
  int side = (vertical ? area.width() : area.height()) / 4;
  QRect thumb = vertical ? parts.Thumb.adjusted(side, 0, -side, 0) : parts.Thumb.adjusted(0, side, 0, -side);
  DrawScrollThumb(dc, ToRect(thumb), stateOf(ScrollPart::Thumb));
}

// Runs a message loop of its own and returns when the button is released, the capture is lost, or
// the window or its bar is gone.
void TrackScrollBar(Window& window, int which, QPoint screen) {
  HWND handle = window.Handle;
  ScrollBar* bar = BarOf(&window, which);
  bool isControl = which == SB_CTL;
  bool vertical = isControl ? window.Style & SBS_VERT : which == SB_VERT;
  // Computed at each use, because the listener may resize the window or change the bar while it is
  // being dragged.
  auto area = [&] { return isControl ? QRect(QPoint(), window.Client.size()) : ScrollBarArea(window, which); };
  auto origin = [&] { return isControl ? window.ClientOrigin() : window.ScreenOrigin(); };
  auto inside = [&](QPoint point) { return point - origin(); };
  ScrollPart pressed = ScrollPartAt(LayOutScrollBar(*bar, area(), vertical), inside(screen), vertical);
  if (pressed == ScrollPart::None) return;

  // A control tells its parent, a window's own bar the window.
  HWND listener = isControl ? HandleOf(window.Parent) : handle;
  auto tell = [&](int code, int position = 0) {
    // The message has room for just the low 16 bits of the position. The whole number is in
    // TrackPosition, which GetScrollInfo gives out for SIF_TRACKPOS.
    SendMessage(listener, vertical ? WM_VSCROLL : WM_HSCROLL, MAKEWPARAM(code, position),
                isControl ? reinterpret_cast<LPARAM>(handle) : 0);
    // False when the handler destroyed the window or made its bar disappear; `bar` and `window`
    // must then be left alone.
    return FindWindow(handle) && (isControl || !ScrollBarArea(window, which).isEmpty());
  };
  int start = bar->Position, grab = vertical ? screen.y() : screen.x();
  ScrollPart hot = pressed;
  auto step = [&] {
    // Paging stops when the thumb has come under the mouse.
    if (hot != pressed) return true;
    int code = pressed == ScrollPart::First    ? SB_LINEUP
               : pressed == ScrollPart::Last   ? SB_LINEDOWN
               : pressed == ScrollPart::Before ? SB_PAGEUP
                                               : SB_PAGEDOWN;
    return tell(code);
  };
  SetCapture(handle);
  Redraw(window, which, hot, pressed);
  constexpr UINT firstDelay = 350, nextDelay = 50;
  uintptr_t timer = 0;
  bool alive = true;
  // Holding an end or the track steps once at once, again after 350 ms, and then with pauses of 50
  // ms.
  if (pressed != ScrollPart::Thumb) {
    alive = step();
    timer = SetTimer(nullptr, 0, firstDelay, nullptr);
  }
  MSG message;
  while (alive && GetCapture() == handle && GetMessage(&message, nullptr, 0, 0)) {
    if (message.message == WM_TIMER && !message.hwnd && message.wParam == timer) {
      // The next timer starts only after the step has been handled, so a slow listener does not
      // find steps piled up.
      KillTimer(nullptr, timer);
      alive = step();
      timer = SetTimer(nullptr, 0, nextDelay, nullptr);
    } else if (message.message == WM_MOUSEMOVE) {
      QPoint point = ToQPoint(message.pt);
      ScrollBarParts parts = LayOutScrollBar(*bar, area(), vertical);
      if (pressed == ScrollPart::Thumb) {
        int track = vertical ? parts.Track.height() - parts.Thumb.height() : parts.Track.width() - parts.Thumb.width();
        int moved = (vertical ? point.y() : point.x()) - grab, range = bar->LastPosition() - bar->Min;
        // Reckoned from where the drag began, so rounding does not add up. With a range of 90 over
        // 144 pixels of free track, 16 pixels from a start of 20 give 20 + 10 = 30.
        int position =
            track > 0 ? std::clamp(start + MulDiv(moved, range, track), bar->Min, bar->LastPosition()) : start;
        if (position != bar->TrackPosition) {
          // Set before the listener is told, so that it can already ask for the new position.
          bar->TrackPosition = position;
          Redraw(window, which, pressed, pressed);
          alive = tell(SB_THUMBTRACK, position);
        }
      } else {
        hot = ScrollPartAt(parts, inside(point), vertical);
      }
    } else if (message.message == WM_LBUTTONUP) {
      break;
    } else if (message.message < WM_MOUSEFIRST || message.message > WM_MOUSELAST) {
      TranslateMessage(&message);
      DispatchMessage(&message);
      alive = FindWindow(handle);
    }
  }
  if (timer) KillTimer(nullptr, timer);
  if (!alive || !FindWindow(handle)) {
    ReleaseCapture();
    return;
  }
  if (GetCapture() == handle) ReleaseCapture();
  // Sent while TrackPosition still holds where the thumb was let go.
  if (pressed == ScrollPart::Thumb && !tell(SB_THUMBPOSITION, bar->TrackPosition)) return;
  if (!tell(SB_ENDSCROLL)) return;
  // If the listener did not take over the position, the thumb returns to where the content really
  // is.
  bar->TrackPosition = bar->Position;
  Redraw(window, which);
}

int SetScrollInfo(HWND handle, int which, const SCROLLINFO* info, bool redraw) {
  Window* window = FindWindow(handle);
  ScrollBar* bar = BarOf(window, which);
  if (!bar) return 0;
  ScrollBar before = *bar;
  // The order matters: the page is limited by the new range, and the position by both.
  if (info->fMask & SIF_RANGE) bar->Min = info->nMin, bar->Max = std::max(info->nMin, info->nMax);
  if (info->fMask & SIF_PAGE) bar->Page = static_cast<int>(info->nPage);
  bar->Page = std::clamp(bar->Page, 0, bar->Max - bar->Min + 1);
  if (info->fMask & SIF_POS) bar->Position = info->nPos;
  // The inner max keeps the upper limit from falling below the lower one, which clamp does not
  // allow.
  bar->Position = std::clamp(bar->Position, bar->Min, std::max(bar->Min, bar->LastPosition()));
  // During a drag, a new range or page alone must not pull the thumb away from the mouse; setting
  // the position does move it.
  if (GetCapture() != handle || info->fMask & SIF_POS) bar->TrackPosition = bar->Position;
  if (info->fMask & (SIF_RANGE | SIF_PAGE)) {
    bool room = HasRoom(*bar);
    // A window's own bar comes and goes with the need for it, unless SIF_DISABLENOSCROLL asks to
    // keep it in view. A control stays visible.
    if (which != SB_CTL) ShowOwnBar(*window, which, room || info->fMask & SIF_DISABLENOSCROLL);
  }
  bool changed =
      before.Min != bar->Min || before.Max != bar->Max || before.Page != bar->Page || before.Position != bar->Position;
  if (redraw && changed && FindWindow(handle)) Redraw(*window, which);
  return bar->Position;
}

bool GetScrollInfo(HWND handle, int which, SCROLLINFO* info) {
  ScrollBar* bar = BarOf(FindWindow(handle), which);
  if (!bar) return false;
  // Only the fields asked for in the mask are written; the others keep what the caller had in
  // them.
  if (info->fMask & SIF_RANGE) info->nMin = bar->Min, info->nMax = bar->Max;
  if (info->fMask & SIF_PAGE) info->nPage = static_cast<UINT>(bar->Page);
  if (info->fMask & SIF_POS) info->nPos = bar->Position;
  if (info->fMask & SIF_TRACKPOS) info->nTrackPos = bar->TrackPosition;
  return true;
}

int SetScrollPos(HWND window, int which, int position, bool redraw) {
  // Read before the change, because the earlier position is the result.
  int before = GetScrollPos(window, which);
  SCROLLINFO info;
  info.fMask = SIF_POS;
  info.nPos = position;
  SetScrollInfo(window, which, &info, redraw);
  return before;
}

int GetScrollPos(HWND window, int which) {
  ScrollBar* bar = BarOf(FindWindow(window), which);
  return bar ? bar->Position : 0;
}
