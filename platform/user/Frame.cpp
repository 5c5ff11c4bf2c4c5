// What lies round a window's client area: borders, title bars of document windows, menu bar and scroll bars.
// The title bar and sizing border of a top-level window are the desktop's.
#include <algorithm>

#include "platform/Look.h"
#include "platform/user/Desktop.h"
#include "platform/user/Input.h"
#include "platform/user/MDI.h"

namespace {

// The buttons of a title bar, from the right.
enum class TitleButton { None, Close, Maximize, Minimize };

// Without WS_SYSMENU there are no buttons at all; with it the close button is always there, and
// the other two need their own style bits.
bool HasButton(const Window& window, TitleButton button) {
  if (!(window.Style & WS_SYSMENU)) return false;
  return button == TitleButton::Close ||
         (window.Style & (button == TitleButton::Maximize ? WS_MAXIMIZEBOX : WS_MINIMIZEBOX));
}

// The area is relative to the window's top left corner. With a border of 4, a window 300 wide has
// a title from x = 4, 292 wide.
QRect TitleArea(const Window& window) {
  if (!HasCaption(window)) return {};
  int border = FrameThickness(window.Style, window.ExStyle, false);
  return QRect(border, border, window.Bounds.width() - 2 * border, GetSystemMetrics(SM_CYCAPTION));
}

QRect TitleButtonArea(const Window& window, TitleButton wanted) {
  QRect title = TitleArea(window);
  int width = GetSystemMetrics(SM_CXSIZE), right = title.x() + title.width();
  // Places are dealt out from the right, and a missing button leaves no gap. With a title ending
  // at 296 and buttons 30 wide, close starts at 266 and maximize at 236; without maximize,
  // minimize starts at 236.
  for (TitleButton button : {TitleButton::Close, TitleButton::Maximize, TitleButton::Minimize}) {
    if (!HasButton(window, button)) continue;
    right -= width;
    if (button == wanted) return QRect(right, title.y(), width, title.height());
  }
  return {};
}

void DrawTitleButton(HDC dc, const Window& window, TitleButton button, UINT state) {
  RECT area = ToRect(TitleButtonArea(window, button));
  if (IsRectEmpty(&area)) return;
  RECT face = area;
  InflateRect(&face, -LookPixels(2), -LookPixels(2));
  DrawFlatFace(dc, face, state);
  COLORREF color = Input.Active && (window.Style & WS_CHILD) ? Look().Text : Look().GrayText;
  // The minimize button of a minimized window falls through to the last sign, as it then restores;
  // PressTitleButton chooses its command by the same condition.
  if (button == TitleButton::Close)
    DrawCross(dc, area, color);
  else if (button == TitleButton::Minimize && window.State != ShowState::Minimized)
    DrawSign(dc, area, {{4.5, 8.5}, {11.5, 8.5}}, 1.3f, color);
  else if (button == TitleButton::Maximize)
    DrawSign(dc, area, {{4.5, 4.5}, {11.5, 4.5}, {11.5, 11.5}, {4.5, 11.5}, {4.5, 4.5}}, 1.3f, color);
  else
    DrawSign(dc, area, {{4.5, 6.5}, {9.5, 6.5}, {9.5, 11.5}, {4.5, 11.5}, {4.5, 6.5}}, 1.3f, color);
}

COLORREF TitleColor(const Window& window) {
  return IsActiveDocument(window) ? Look().Window : MixColors(Look().Window, Look().Border, 48);
}

void DrawTitle(HDC dc, Window& window, TitleButton hot, TitleButton pressed) {
  QRect area = TitleArea(window);
  RECT title = ToRect(area);
  HBRUSH back = CreateSolidBrush(TitleColor(window));
  FillRect(dc, &title, back);
  DeleteObject(back);
  RECT text = title;
  text.left += LookPixels(10);
  for (TitleButton button : {TitleButton::Close, TitleButton::Maximize, TitleButton::Minimize}) {
    QRect place = TitleButtonArea(window, button);
    // The buttons come from right to left, so the text ends up bounded by the leftmost one
    // present.
    if (!place.isEmpty()) text.right = place.left();
    DrawTitleButton(dc, window, button,
                    button == pressed && button == hot ? lsPressed
                    : button == hot                    ? lsHot
                                                       : lsNormal);
  }
  if (window.SmallIcon) {
    int size = GetSystemMetrics(SM_CXSMICON);
    // The icon is centred in the height: 16 in a title of 30 leaves 7 above it.
    DrawIconEx(dc, text.left, title.top + (area.height() - size) / 2, window.SmallIcon, size, size, 0, nullptr,
               DI_NORMAL);
    text.left += size + LookPixels(6);
  }
  NONCLIENTMETRICSW metrics;
  SystemParametersInfo(SPI_GETNONCLIENTMETRICS, &metrics);
  HFONT font = CreateFontIndirectW(&metrics.lfCaptionFont);
  HGDIOBJ before = SelectObject(dc, font);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, IsActiveDocument(window) ? Look().Text : Look().GrayText);
  DrawTextW(dc, window.Text.c_str(), static_cast<int>(window.Text.size()), &text,
            DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
  // The font must leave the device context before it can be deleted.
  SelectObject(dc, before);
  DeleteObject(font);
}

TitleButton ButtonOfPart(LRESULT part) {
  return part == HTCLOSE       ? TitleButton::Close
         : part == HTMAXBUTTON ? TitleButton::Maximize
         : part == HTMINBUTTON ? TitleButton::Minimize
                               : TitleButton::None;
}

// Takes mouse messages until the button is released or the window goes. `moved` hears each point on the screen.
// True when it ended by the release.
bool FollowMouse(Window& window, const std::function<void(QPoint)>& moved) {
  // The handle is kept because dispatched messages may destroy the window, and only a lookup can
  // tell.
  HWND handle = window.Handle;
  SetCapture(handle);
  MSG message;
  // The capture is the loop's condition: anyone who takes it ends the tracking, and Escape works
  // by releasing it.
  while (GetCapture() == handle && GetMessage(&message, nullptr, 0, 0)) {
    if (message.message == WM_MOUSEMOVE) {
      moved(ToQPoint(message.pt));
    } else if (message.message == WM_LBUTTONUP) {
      // The point of release is reported too, so the last position counts even if no move preceded
      // it.
      moved(ToQPoint(message.pt));
      ReleaseCapture();
      return FindWindow(handle);
    } else if (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE) {
      ReleaseCapture();
    } else if (message.message < WM_MOUSEFIRST || message.message > WM_MOUSELAST) {
      TranslateMessage(&message);
      DispatchMessage(&message);
    }
  }
  return false;
}

void PressTitleButton(Window& window, TitleButton button) {
  HWND handle = window.Handle;
  auto draw = [&](TitleButton hot, TitleButton pressed) {
    HDC dc = GetWindowDC(handle);
    if (FindWindow(handle)) DrawTitle(dc, window, hot, pressed);
    ReleaseDC(handle, dc);
  };
  draw(button, button);
  bool inside = true;
  bool released = FollowMouse(window, [&](QPoint screen) {
    // The area is worked out again at each move, and the point is brought into the window's own
    // coordinates to match it.
    inside = TitleButtonArea(window, button).contains(screen - window.ScreenOrigin());
    draw(inside ? button : TitleButton::None, button);
  });
  // Without a release over a living window nothing is carried out.
  if (!released) return;
  draw(TitleButton::None, TitleButton::None);
  if (!inside) return;
  // Maximize needs no case for restoring, because a maximized window has no caption here and so no
  // title buttons.
  WPARAM command = button == TitleButton::Close                                              ? SC_CLOSE
                   : button == TitleButton::Maximize                                         ? SC_MAXIMIZE
                   : button == TitleButton::Minimize && window.State != ShowState::Minimized ? SC_MINIMIZE
                                                                                             : SC_RESTORE;
  SendMessage(handle, WM_SYSCOMMAND, command, 0);
}

}  // namespace

bool HasCaption(const Window& window) {
  // WS_CAPTION consists of two bits, one of them WS_BORDER, so it must be compared whole;
  // otherwise a window with a plain border would seem to have a title.
  return window.Parent && (window.Style & WS_CAPTION) == WS_CAPTION && window.State != ShowState::Maximized;
}

int FrameThickness(DWORD style, DWORD exStyle, bool topLevel) {
  // The desktop draws the frame, or a document window fills its parent and needs none.
  if ((style & WS_CAPTION) == WS_CAPTION && (topLevel || style & WS_MAXIMIZE)) return 0;
  // The order decides when several styles are set: an edge goes before a sizing border, and that
  // before a thin one.
  if (exStyle & (WS_EX_CLIENTEDGE | WS_EX_STATICEDGE)) return GetSystemMetrics(SM_CXEDGE);
  if (style & WS_THICKFRAME) return GetSystemMetrics(SM_CXFRAME);
  return style & (WS_BORDER | WS_DLGFRAME) ? GetSystemMetrics(SM_CXBORDER) : 0;
}

// The parts are taken off from the outside inwards. For 300 x 200 with a border of 4, a caption of
// 30, no menu and both scroll bars 17 thick, the client area starts at (4, 34) and measures 275 x
// 145.
QRect ClientAreaOf(const Window& window, QSize size) {
  int border = FrameThickness(window.Style, window.ExStyle, !window.Parent);
  QRect client = QRect(QPoint(), size).adjusted(border, border, -border, -border);
  if (HasCaption(window)) client.setTop(client.top() + GetSystemMetrics(SM_CYCAPTION));
  client.setTop(client.top() + MenuBarHeight(const_cast<Window&>(window)));
  if (window.Style & WS_VSCROLL) client.setWidth(std::max(0, client.width() - GetSystemMetrics(SM_CXVSCROLL)));
  if (window.Style & WS_HSCROLL) client.setHeight(std::max(0, client.height() - GetSystemMetrics(SM_CYHSCROLL)));
  return client;
}

// The bars lie beside the client area, not in it, so window.Client must be up to date. Each is as
// long as the client area, which leaves a corner free when there are two.
QRect ScrollBarArea(const Window& window, int which) {
  const QRect& client = window.Client;
  int border = FrameThickness(window.Style, window.ExStyle, !window.Parent);
  if (which == SB_VERT && window.Style & WS_VSCROLL)
    return QRect(client.x() + client.width(), client.y(), GetSystemMetrics(SM_CXVSCROLL), client.height());
  if (which == SB_HORZ && window.Style & WS_HSCROLL)
    return QRect(border, client.y() + client.height(), client.width(), GetSystemMetrics(SM_CYHSCROLL));
  return {};
}

// The order matters: the client area and the scroll bars are ruled out first, so that the later
// tests only see what is left of the frame.
LRESULT HitTestFrame(Window& window, QPoint screen) {
  QPoint point = screen - window.ScreenOrigin();
  if (!QRect(QPoint(), window.Bounds.size()).contains(point)) return HTNOWHERE;
  // A minimized window has no client area to hit, whatever its rectangle says.
  if (window.State != ShowState::Minimized && window.Client.contains(point)) return HTCLIENT;
  if (ScrollBarArea(window, SB_VERT).contains(point)) return HTVSCROLL;
  if (ScrollBarArea(window, SB_HORZ).contains(point)) return HTHSCROLL;
  if (MenuBarHeight(window) && point.y() < window.Client.y() && !HasCaption(window)) return HTMENU;
  if (!HasCaption(window)) return HTBORDER;
  int border = FrameThickness(window.Style, window.ExStyle, false);
  if (window.Style & WS_THICKFRAME && window.State == ShowState::Normal) {
    // Corners reach further than the border is thick.
    int corner = 3 * border, right = window.Bounds.width(), bottom = window.Bounds.height();
    bool atLeft = point.x() < border, atRight = point.x() >= right - border;
    bool atTop = point.y() < border, atBottom = point.y() >= bottom - border;
    // A point must be on the border to size the window; the longer corner reach then only chooses
    // the direction. With a border of 4 in a large window, (2, 10) is the top left corner, as 10 <
    // 12, while (2, 50) is the left side.
    if (atLeft || atRight || atTop || atBottom) {
      bool left = point.x() < corner, top = point.y() < corner;
      bool isRight = point.x() >= right - corner, isBottom = point.y() >= bottom - corner;
      if (top && left) return HTTOPLEFT;
      if (top && isRight) return HTTOPRIGHT;
      if (isBottom && left) return HTBOTTOMLEFT;
      if (isBottom && isRight) return HTBOTTOMRIGHT;
      return atLeft ? HTLEFT : atRight ? HTRIGHT : atTop ? HTTOP : HTBOTTOM;
    }
  }
  if (TitleButtonArea(window, TitleButton::Close).contains(point)) return HTCLOSE;
  if (TitleButtonArea(window, TitleButton::Maximize).contains(point)) return HTMAXBUTTON;
  if (TitleButtonArea(window, TitleButton::Minimize).contains(point)) return HTMINBUTTON;
  return TitleArea(window).contains(point) ? HTCAPTION : HTBORDER;
}

// The colour of what surrounds a window, just outside its corner: round corners let it through.
COLORREF ColorAround(Window& window, HDC dc) {
  if (!window.Parent) return Look().Window;
  Window& root = window.Root();
  // One pixel up and left of the window, in the coordinates of the top-level window's image. The
  // colour is whatever has been drawn there by now; outside the image the plain window colour
  // serves.
  QPoint outside = window.ScreenOrigin() - root.Bounds.topLeft() - QPoint(1, 1);
  if (!root.Desktop || !root.Desktop->Image.image.rect().contains(outside)) return Look().Window;
  QRgb pixel = root.Desktop->Image.image.pixel(outside);
  return RGB(qRed(pixel), qGreen(pixel), qBlue(pixel));
}

void PaintFrame(Window& window) {
  HDC dc = GetWindowDC(window.Handle);
  RECT whole{0, 0, window.Bounds.width(), window.Bounds.height()};
  // The client area is cut out of the clip, so that filling the whole rectangle below leaves its
  // contents alone. For a minimized window the cut-out has no height, and the frame covers
  // everything.
  ExcludeClipRect(
      dc, window.Client.x(), window.Client.y(), window.Client.x() + window.Client.width(),
      window.State == ShowState::Minimized ? window.Client.y() : window.Client.y() + window.Client.height());
  int border = FrameThickness(window.Style, window.ExStyle, !window.Parent);
  if (window.ExStyle & (WS_EX_CLIENTEDGE | WS_EX_STATICEDGE)) {
    HBRUSH around = CreateSolidBrush(ColorAround(window, dc));
    FillRect(dc, &whole, around);
    DeleteObject(around);
    // Where the window has data of its own, these decide whether it looks focused; otherwise the
    // focus must be on this very window.
    bool focused = window.Data ? window.Data->ShowsFocus() : Input.Focus == window.Handle;
    DrawFieldFrame(dc, whole, (window.IsEnabled() ? lsNormal : lsDisabled) | (focused ? lsFocused : lsNormal));
  } else if (border) {
    RECT rim = whole;
    // The title colour is laid under the whole frame first, because the lines drawn next may be
    // thinner than the border. With a border of 4 and a line of 1, the inner 3 pixels keep it.
    if (HasCaption(window)) {
      HBRUSH face = CreateSolidBrush(TitleColor(window));
      FillRect(dc, &whole, face);
      DeleteObject(face);
    }
    HBRUSH brush = CreateSolidBrush(Look().Border);
    for (int i = 0; i < std::min(border, Look().Line); ++i) {
      FrameRect(dc, &rim, brush);
      InflateRect(&rim, -1, -1);
    }
    DeleteObject(brush);
  }
  if (HasCaption(window)) DrawTitle(dc, window, TitleButton::None, TitleButton::None);
  if (MenuBarHeight(window)) DrawMenuBarOf(window, dc);
  for (int which : {SB_HORZ, SB_VERT}) {
    QRect area = ScrollBarArea(window, which);
    if (!area.isEmpty())
      DrawScrollBar(dc, window, window.Bars[which], area, which == SB_VERT, ScrollPart::None, ScrollPart::None);
  }
  // Neither bar reaches into this square, so it would keep old pixels if it weren't filled here.
  if (window.Style & WS_VSCROLL && window.Style & WS_HSCROLL) {  // the corner between the two
    RECT corner{window.Client.x() + window.Client.width(), window.Client.y() + window.Client.height(),
                whole.right - border, whole.bottom - border};
    FillRect(dc, &corner, ScrollBarBrush(window));
  }
  ReleaseDC(window.Handle, dc);
}

void PressFrame(Window& window, LRESULT part, QPoint screen) {
  switch (part) {
    case HTCLOSE:
    case HTMAXBUTTON:
    case HTMINBUTTON:
      PressTitleButton(window, ButtonOfPart(part));
      break;
    case HTVSCROLL:
      TrackScrollBar(window, SB_VERT, screen);
      break;
    case HTHSCROLL:
      TrackScrollBar(window, SB_HORZ, screen);
      break;
    case HTMENU:
      // The buttons of a document in the menu bar get the press first; only if none takes it does
      // the menu open.
      if (!PressDocumentButton(window, screen)) RunMenuBar(window, screen);
      break;
    case HTCAPTION:
      if (window.State == ShowState::Normal) MoveOrSizeByUser(window, HTCAPTION);
      break;
    default:
      // The hit codes of the sides and corners are consecutive, so one range covers all eight.
      if (part >= HTLEFT && part <= HTBOTTOMRIGHT) MoveOrSizeByUser(window, part);
  }
}

void MoveOrSizeByUser(Window& window, LRESULT part) {
  HWND handle = window.Handle;
  POINT start;
  GetCursorPos(&start);
  // Each new place is worked out from these starting bounds and the whole way of the mouse, not
  // from the last step. So the window meets the mouse again after it was held at a limit.
  QRect before = window.Bounds;
  MINMAXINFO limits{
      {}, {}, {}, {GetSystemMetrics(SM_CXSIZE) * 4, GetSystemMetrics(SM_CYCAPTION) + 8}, {INT32_MAX, INT32_MAX}};
  // The window may change the limits prepared above; of its answer only the smallest size is used
  // here.
  CallWith(window, WM_GETMINMAXINFO, 0, &limits);
  int minWidth = limits.ptMinTrackSize.x, minHeight = limits.ptMinTrackSize.y;
  bool done = FollowMouse(window, [&](QPoint screen) {
    if (!FindWindow(handle)) return;
    QPoint by = screen - ToQPoint(start);
    QRect bounds = before;
    if (part == HTCAPTION) {
      bounds.translate(by);
      // The title stays within reach.
      if (window.Parent) bounds.moveTop(std::max(bounds.top(), 0));
    }
    // The opposite edge stays put when the limit is reached. From left 100 and width 200 with a
    // smallest width of 120, the left edge stops at 300 - 120 = 180. The top edge works likewise.
    if (part == HTLEFT || part == HTTOPLEFT || part == HTBOTTOMLEFT)
      bounds.setLeft(std::min(bounds.left() + by.x(), bounds.right() + 1 - minWidth));
    if (part == HTRIGHT || part == HTTOPRIGHT || part == HTBOTTOMRIGHT)
      bounds.setWidth(std::max(bounds.width() + by.x(), minWidth));
    if (part == HTTOP || part == HTTOPLEFT || part == HTTOPRIGHT)
      bounds.setTop(std::min(bounds.top() + by.y(), bounds.bottom() + 1 - minHeight));
    if (part == HTBOTTOM || part == HTBOTTOMLEFT || part == HTBOTTOMRIGHT)
      bounds.setHeight(std::max(bounds.height() + by.y(), minHeight));
    // Unchanged bounds are skipped, so mouse moves beyond a limit cause no needless moving.
    if (bounds != window.Bounds) MoveWindow(handle, bounds.x(), bounds.y(), bounds.width(), bounds.height(), true);
  });
  // Escape or a lost capture puts the window back where it was, provided it still exists.
  if (!done && FindWindow(handle)) MoveWindow(handle, before.x(), before.y(), before.width(), before.height(), true);
}
