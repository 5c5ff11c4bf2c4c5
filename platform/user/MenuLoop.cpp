// Running a menu: popups one over the other, moved through by mouse and keyboard until something is chosen or given up.
#include <QGuiApplication>
#include <QPolygon>
#include <algorithm>

#include "platform/Look.h"
#include "platform/MenuKeys.h"
#include "platform/MousePresses.h"
#include "platform/user/Accessible.h"
#include "platform/user/Desktop.h"
#include "platform/user/Input.h"
#include "platform/user/Keyboard.h"
#include "platform/user/Menu.h"
#include "platform/user/Wayland.h"

namespace {

constexpr UINT submenuDelay = 220;

int Edge() { return Look().Line + LookPixels(3); }  // border and the air inside it

class MenuLoop {
 public:
  MenuLoop(HWND owner, Window* bar);
  ~MenuLoop();
  MenuLoop(const MenuLoop&) = delete;

  // Both return the chosen id, 0 for none.
  UINT RunPopup(HMENU menu, QPoint at, UINT flags, const RECT* exclude);
  UINT RunBar(int entry, bool byKeyboard, bool open);

  void End() { running_ = false; }
  void Vanish();
  void Paint(HWND window);

 private:
  struct Level {
    HMENU menu;
    HWND window;
    int selected = -1;
    int scroll = 0, contentHeight = 0;  // of a menu that is taller than the screen
  };

  void Run();
  bool Open(HMENU menu, QPoint at, const QRect& exclude, bool vertical, int position, UINT flags = 0);
  void CloseTo(size_t count);
  void Select(size_t level, int index);
  void OpenSubmenu(bool selectFirst);
  void SelectOnBar(int index, bool open);
  void Choose(size_t level, int index);
  void Mouse(const MSG& message);
  bool HeadsForSubmenu(size_t level, QPoint from, QPoint to) const;
  void WaitForRest();
  void MouseRests();
  void PressOutside(QPoint screen, bool left);
  void Key(int key);
  void Letter(WCHAR letter);
  void Step(int direction);
  bool LevelAt(QPoint screen, size_t& level, int& index);
  static int ArrowHeight() { return LookPixels(18); }  // at both ends of a menu that scrolls
  void ScrollBy(Level& level, int amount);
  QRect AreaOnScreen(const Level& level, int index) const;
  void SendSelect();

  HWND owner_, bar_;
  std::optional<MouseGrab> grab_;
  int barEntry_ = -1;
  std::vector<Level> levels_;
  bool running_ = true, keyboard_ = false;
  bool barFirst_ = false;  // Alt alone has led to the bar, and no menu was open yet
  bool moved_ = false;     // the mouse has moved since the menu opened: a release then chooses
  QPoint start_, mouse_;
  QRect opener_;  // what the menu drops down from
  uintptr_t timer_ = 0;
  UINT chosen_ = 0;
};

MenuLoop* loop = nullptr;

MenuLoop::MenuLoop(HWND owner, Window* bar) : owner_(owner), bar_(HandleOf(bar)) { loop = this; }

MenuLoop::~MenuLoop() { loop = nullptr; }

LRESULT PopupProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    case WM_PAINT: {
      PAINTSTRUCT paint;
      BeginPaint(window, &paint);
      EndPaint(window, &paint);
      if (loop) loop->Paint(window);
      return 0;
    }
    case WM_ERASEBKGND:
      return true;
    case WM_MOUSEACTIVATE:
      return MA_NOACTIVATE;
  }
  return DefWindowProc(window, message, wParam, lParam);
}

const WCHAR popupClass[] = u"MenuPopup";

void MenuLoop::SendSelect() {
  if (levels_.empty() || levels_.back().selected < 0) return;
  const Level& level = levels_.back();
  const MenuEntry& entry = level.menu->Entries[level.selected];
  UINT flags = entry.Type | entry.State | (entry.Submenu ? MF_POPUP : 0) | MF_HILITE;
  TellMenuChoice(bar_ ? bar_ : owner_, level.menu, level.selected);
  SendMessage(owner_, WM_MENUSELECT,
              MAKEWPARAM(static_cast<int>(entry.Submenu ? level.selected : entry.Id), static_cast<int>(flags)),
              reinterpret_cast<LPARAM>(level.menu));
}

// Shows a menu at a point of the screen, beside or below what it must leave free.
bool MenuLoop::Open(HMENU menu, QPoint at, const QRect& exclude, bool vertical, int position, UINT flags) {
  SendMessage(owner_, WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(menu), MAKELPARAM(position, 0));
  if (!IsMenu(menu) || menu->Entries.empty()) return false;

  // Columns of entries, each as wide as its widest.
  int edge = Edge(), x = edge, y = edge, width = 0, height = 0;
  size_t columnStart = 0;
  auto endColumn = [&](size_t end) {
    for (size_t i = columnStart; i < end; ++i) menu->Entries[i].Area.setWidth(width);
    height = std::max(height, y);
    x += width;
    columnStart = end;
  };
  for (size_t i = 0; i < menu->Entries.size(); ++i) {
    if (menu->Entries[i].Type & (MFT_MENUBREAK | MFT_MENUBARBREAK) && i > 0) {
      endColumn(i);
      if (menu->Entries[i].Type & MFT_MENUBARBREAK) x += 2 * edge;
      y = edge, width = 0;
    }
    QSize size = MeasureEntry(menu, static_cast<int>(i), owner_, false);
    if (!IsMenu(menu) || i >= menu->Entries.size()) return false;
    menu->Entries[i].Area = QRect(x, y, size.width(), size.height());
    width = std::max(width, size.width());
    y += size.height();
  }
  endColumn(menu->Entries.size());
  QSize whole(x + edge, height + edge);

  MONITORINFO monitor;
  GetMonitorInfo(MonitorFromPoint(ToPoint(at), MONITOR_DEFAULTTONEAREST), &monitor);
  QRect screen = ToQRect(monitor.rcWork);
  int right = screen.x() + screen.width(), bottom = screen.y() + screen.height();
  // What it drops from stays free: a menu for which there is room neither below nor above scrolls.
  bool drops = vertical && !exclude.isEmpty();
  int under = exclude.y() + exclude.height();
  int room = drops ? std::max(bottom - under, exclude.y() - screen.y()) : screen.height();
  QRect place(at, QSize(whole.width(), std::min(whole.height(), room)));
  if (flags & TPM_RIGHTALIGN) place.moveLeft(at.x() - whole.width());
  if (flags & TPM_CENTERALIGN) place.moveLeft(at.x() - whole.width() / 2);
  if (flags & TPM_BOTTOMALIGN) place.moveTop(at.y() - place.height());
  if (flags & TPM_VCENTERALIGN) place.moveTop(at.y() - place.height() / 2);
  if (!vertical && !exclude.isEmpty() && place.x() + place.width() > right)
    place.moveLeft(std::max(screen.x(), exclude.x() - place.width()));
  place.moveLeft(std::max(screen.x(), std::min(place.x(), right - place.width())));
  bool fits = place.y() >= screen.y() && place.y() + place.height() <= bottom;
  if (drops && (!fits || place.intersects(exclude)))
    place.moveTop(under + place.height() <= bottom ? under : exclude.y() - place.height());
  place.moveTop(std::max(screen.y(), std::min(place.y(), bottom - place.height())));
  if (!vertical && !exclude.isEmpty() && place.intersects(exclude) &&
      exclude.x() + exclude.width() + place.width() <= right)
    place.moveLeft(exclude.x() + exclude.width());

  static bool registered = (RegisterClassFor(popupClass, PopupProcedure, CS_SAVEBITS | CS_DROPSHADOW, IDC_ARROW), true);
  (void)registered;
  // The desktop may have moved the menu that this one belongs to: it is placed from there.
  const HWND owner = !levels_.empty() ? levels_.back().window : bar_ ? bar_ : owner_;
  levels_.push_back({menu, nullptr, -1, whole.height() > place.height() ? -ArrowHeight() : 0, whole.height()});
  HWND window = CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_NOACTIVATE, popupClass, nullptr, WS_POPUP,
                                place.x(), place.y(), place.width(), place.height(), owner, nullptr, nullptr);
  levels_.back().window = window;
  ShowWindow(window, SW_SHOWNA);
  UpdateWindow(window);
  return true;
}

void MenuLoop::CloseTo(size_t count) {
  while (levels_.size() > count) {
    HWND window = levels_.back().window;
    levels_.pop_back();
    DestroyWindow(window);
  }
}

// The menus vanish also for a dialog that opens before the loop gets to its end.
void MenuLoop::Vanish() {
  End();
  grab_.reset();
  CloseTo(0);
  if (Window* bar = FindWindow(bar_); bar && barEntry_ >= 0) DrawMenuBarEntry(*bar, std::exchange(barEntry_, -1), 0);
  loop = nullptr;  // the dialog may have menus
  POINT mouse;
  GetCursorPos(&mouse);
  LRESULT part = HTNOWHERE;
  Window* below = WindowAt(ToQPoint(mouse), &part);
  MouseOverMenuBar(below, part, ToQPoint(mouse));  // it may have left the bar meanwhile
}

void MenuLoop::Paint(HWND window) {
  for (const Level& level : levels_) {
    if (level.window != window || !IsMenu(level.menu)) continue;
    HDC dc = GetDC(window);
    RECT area;
    GetClientRect(window, &area);
    HBRUSH background = level.menu->Background ? level.menu->Background : GetSysColorBrush(COLOR_MENU);
    FillRect(dc, &area, background);
    HBRUSH border = CreateSolidBrush(Look().Border);
    for (int i = 0; i < Look().Line; ++i) {
      FrameRect(dc, &area, border);
      InflateRect(&area, -1, -1);
    }
    bool tall = level.contentHeight > area.bottom + Look().Line;
    int arrow = tall ? ArrowHeight() : 0;
    IntersectClipRect(dc, area.left, area.top + arrow, area.right, area.bottom - arrow);
    SetViewportOrgEx(dc, 0, -level.scroll, nullptr);
    for (size_t i = 0; IsMenu(level.menu) && i < level.menu->Entries.size(); ++i) {
      const MenuEntry& entry = level.menu->Entries[i];
      if (entry.Type & MFT_MENUBARBREAK) {
        RECT line{entry.Area.x() - Edge(), Edge(), entry.Area.x() - Edge() + Look().Line, level.contentHeight - Edge()};
        FillRect(dc, &line, border);
      }
      DrawEntry(level.menu, static_cast<int>(i), owner_, false, dc,
                level.selected == static_cast<int>(i) ? ODS_SELECTED : 0);
    }
    DeleteObject(border);
    if (tall) {
      SetViewportOrgEx(dc, 0, 0, nullptr);
      SelectClipRgn(dc, nullptr);
      DrawArrow(dc, {area.left, area.top, area.right, area.top + arrow}, arUp, Look().Text);
      DrawArrow(dc, {area.left, area.bottom - arrow, area.right, area.bottom}, arDown, Look().Text);
    }
    ReleaseDC(window, dc);
    return;
  }
}

QRect MenuLoop::AreaOnScreen(const Level& level, int index) const {
  Window* window = FindWindow(level.window);
  if (!window || !IsMenu(level.menu)) return {};
  return level.menu->Entries[index].Area.translated(window->ClientOrigin() - QPoint(0, level.scroll));
}

void MenuLoop::ScrollBy(Level& level, int amount) {
  RECT area;
  GetClientRect(level.window, &area);
  const int hidden = level.contentHeight - static_cast<int>(area.bottom);
  if (hidden <= 0) return;
  // The first and the last entry come out from under the arrows.
  int scroll = std::clamp(level.scroll + amount, -ArrowHeight(), hidden + ArrowHeight());
  if (scroll == level.scroll) return;
  level.scroll = scroll;
  InvalidateRect(level.window, nullptr, false);
}

void MenuLoop::Select(size_t number, int index) {
  if (number >= levels_.size()) return;
  if (levels_[number].selected == index) {
    return;
  }
  CloseTo(number + 1);
  Level& level = levels_[number];
  if (!IsMenu(level.menu)) return End();
  level.selected = index;
  if (index >= 0 && keyboard_) {  // keep it in sight
    RECT area;
    GetClientRect(level.window, &area);
    QRect entry = level.menu->Entries[index].Area;
    int margin = level.contentHeight > area.bottom ? LookPixels(22) : 0;
    if (entry.y() - level.scroll < margin) ScrollBy(level, entry.y() - level.scroll - margin);
    if (entry.y() + entry.height() - level.scroll > area.bottom - margin)
      ScrollBy(level, entry.y() + entry.height() - level.scroll - area.bottom + margin);
  }
  InvalidateRect(level.window, nullptr, false);
  SendSelect();
}

void MenuLoop::OpenSubmenu(bool selectFirst) {
  if (levels_.empty() || levels_.back().selected < 0) return;
  Level& level = levels_.back();
  const MenuEntry& entry = level.menu->Entries[level.selected];
  if (!entry.Submenu || !entry.IsEnabled()) return;
  QRect area = AreaOnScreen(level, level.selected);
  if (Open(entry.Submenu, QPoint(area.x() + area.width() - 1, area.y() - Edge()), area.adjusted(0, 0, -2, 0), false,
           level.selected) &&
      selectFirst) {
    Step(1);
  }
}

void MenuLoop::SelectOnBar(int index, bool open) {
  Window* bar = FindWindow(bar_);
  if (!bar || !IsMenu(bar->Menu)) return End();
  if (index != barEntry_) {
    CloseTo(0);
    if (barEntry_ >= 0) DrawMenuBarEntry(*bar, barEntry_, 0);
    barEntry_ = index;
    if (index >= 0) DrawMenuBarEntry(*bar, index, ODS_SELECTED);
  }
  if (!open || index < 0 || !levels_.empty()) return;
  const MenuEntry& entry = bar->Menu->Entries[index];
  if (!entry.IsEnabled()) return;
  if (!entry.Submenu) {  // a command that stands on the bar itself
    chosen_ = entry.Id;
    return End();
  }
  QRect area = entry.Area.translated(bar->ScreenOrigin());
  Open(entry.Submenu, QPoint(area.x(), area.y() + area.height()), area, true, index);
}

void MenuLoop::Choose(size_t number, int index) {
  const MenuEntry& entry = levels_[number].menu->Entries[index];
  if (!entry.IsEnabled()) return;
  if (entry.Submenu) {
    if (levels_.size() == number + 1) OpenSubmenu(keyboard_);
    return;
  }
  chosen_ = entry.Id;
  End();
}

bool MenuLoop::LevelAt(QPoint screen, size_t& number, int& index) {
  for (number = levels_.size(); number-- > 0;) {
    const Level& level = levels_[number];
    Window* window = FindWindow(level.window);
    if (!window || !window->Bounds.contains(screen) || !IsMenu(level.menu)) continue;
    index = -1;
    for (size_t i = 0; i < level.menu->Entries.size(); ++i)
      if (!level.menu->Entries[i].IsSeparator() && AreaOnScreen(level, static_cast<int>(i)).contains(screen))
        index = static_cast<int>(i);
    if (level.contentHeight > window->Bounds.height()) {
      int arrow = ArrowHeight(), y = screen.y() - window->Bounds.y();
      if (y < arrow || y >= window->Bounds.height() - arrow) {
        ScrollBy(levels_[number], y < arrow ? -LookPixels(26) : LookPixels(26));
        index = -1;
      }
    }
    return true;
  }
  return false;
}

// On its way to an open submenu the mouse crosses other entries, which must not close it.
bool MenuLoop::HeadsForSubmenu(size_t number, QPoint from, QPoint to) const {
  Window* submenu = number + 1 < levels_.size() ? FindWindow(levels_[number + 1].window) : nullptr;
  if (!submenu) return false;
  QRect area = submenu->Bounds;
  int edge = area.left() > to.x() ? area.left() : area.right();
  return QPolygon({from, {edge, area.top() - Edge()}, {edge, area.bottom() + Edge()}})
      .containsPoint(to, Qt::OddEvenFill);
}

void MenuLoop::WaitForRest() {
  if (timer_) KillTimer(nullptr, timer_);
  timer_ = SetTimer(nullptr, 0, submenuDelay, nullptr);
}

void MenuLoop::MouseRests() {
  KillTimer(nullptr, std::exchange(timer_, 0));
  size_t number;
  int index;
  if (keyboard_ || !LevelAt(mouse_, number, index) || index < 0) return;
  Select(number, index);
  if (levels_.size() == number + 1) OpenSubmenu(false);
}

// It closes the menu and does what it would have done without it; but it does not open the same menu again.
void MenuLoop::PressOutside(QPoint screen, bool left) {
  End();
  if (!left || !opener_.contains(screen)) RepeatLastPress();
}

void MenuLoop::Mouse(const MSG& message) {
  QPoint screen = ToQPoint(message.pt);
  bool press =
      message.message == WM_LBUTTONDOWN || message.message == WM_RBUTTONDOWN || message.message == WM_LBUTTONDBLCLK;
  bool release = message.message == WM_LBUTTONUP || message.message == WM_RBUTTONUP;
  if (message.message == WM_MOUSEMOVE) {
    if (screen == start_) return;
    if ((screen - start_).manhattanLength() > GetSystemMetrics(SM_CXDRAG)) moved_ = true;
    keyboard_ = false;
  }
  QPoint before = std::exchange(mouse_, screen);
  size_t number;
  int index;
  if (LevelAt(screen, number, index)) {
    if (message.message == WM_MOUSEMOVE && HeadsForSubmenu(number, before, screen)) return WaitForRest();
    if (message.message == WM_MOUSEWHEEL) return ScrollBy(levels_[number], -GET_WHEEL_DELTA_WPARAM(message.wParam) / 2);
    bool isNew = levels_[number].selected != index;
    if (index >= 0 || number + 1 == levels_.size()) Select(number, index);
    if (number >= levels_.size() || index < 0) return;
    const MenuEntry& entry = levels_[number].menu->Entries[index];
    if (entry.Submenu && isNew && message.message == WM_MOUSEMOVE) WaitForRest();
    if (press) moved_ = true;
    if (press && entry.Submenu) Choose(number, index);
    if (release && moved_) Choose(number, index);
    return;
  }
  Window* bar = FindWindow(bar_);
  int barIndex = bar ? MenuBarEntryAt(*bar, screen) : -1;
  if (barIndex >= 0) {
    if (press && barIndex == barEntry_ && !levels_.empty()) return End();  // a second press closes
    if (press || barIndex != barEntry_) SelectOnBar(barIndex, press || !levels_.empty());
    return;
  }
  if (press) PressOutside(screen, message.message != WM_RBUTTONDOWN);
  if (message.message == WM_MOUSEMOVE && !levels_.empty()) Select(levels_.size() - 1, -1);
}

void MenuLoop::Step(int direction) {
  Level& level = levels_.back();
  const std::vector<MenuEntry>& entries = level.menu->Entries;
  int count = static_cast<int>(entries.size()), index = level.selected;
  // The first step leads to something that can be chosen, the others also explain why the rest can't.
  bool skips = index < 0 && std::any_of(entries.begin(), entries.end(), [](auto& entry) { return entry.IsEnabled(); });
  if (index < 0) index = direction > 0 ? -1 : count;
  for (int tries = 0; tries < count; ++tries) {
    index = (index + direction + count) % count;
    if (skips ? entries[index].IsEnabled() : !entries[index].IsSeparator()) return Select(levels_.size() - 1, index);
  }
}

void MenuLoop::Key(int key) {
  keyboard_ = true;
  Window* bar = FindWindow(bar_);
  int barCount = bar && IsMenu(bar->Menu) ? static_cast<int>(bar->Menu->Entries.size()) : 0;
  bool open = !levels_.empty();
  auto beside = [&](int direction) { SelectOnBar((barEntry_ + direction + barCount) % barCount, open); };
  switch (key) {
    case VK_MENU:
    case VK_F10:
      return End();
    case VK_ESCAPE:  // one step back: to the bar only if that was entered by itself
      if (levels_.size() > (barFirst_ ? 0u : 1u)) return CloseTo(levels_.size() - 1);
      return End();
    case VK_UP:
    case VK_DOWN:
      if (!open) SelectOnBar(barEntry_, true);
      if (!levels_.empty()) Step(key == VK_DOWN ? 1 : -1);
      return;
    case VK_HOME:
    case VK_END:
      if (!open) return;
      levels_.back().selected = -1;
      return Step(key == VK_HOME ? 1 : -1);
    case VK_LEFT:
      if (levels_.size() > 1) return CloseTo(levels_.size() - 1);
      if (barCount) beside(-1);
      if (barCount && !levels_.empty()) Step(1);
      return;
    case VK_RIGHT: {
      size_t before = levels_.size();
      if (before > 1 && levels_.back().selected < 0) return Step(1);  // into the submenu that the mouse has opened
      OpenSubmenu(true);
      if (levels_.size() != before || !barCount) return;
      beside(1);
      if (!levels_.empty()) Step(1);
      return;
    }
    case VK_RETURN:
      if (!open) {
        SelectOnBar(barEntry_, true);
        if (!levels_.empty()) Step(1);
        return;
      }
      if (levels_.back().selected >= 0) Choose(levels_.size() - 1, levels_.back().selected);
      return;
  }
}

void MenuLoop::Letter(WCHAR letter) {
  if (letter <= ' ') return;
  Window* bar = FindWindow(bar_);
  HMENU menu = !levels_.empty() ? levels_.back().menu : bar ? bar->Menu : nullptr;
  if (!IsMenu(menu)) return;
  int selected = levels_.empty() ? barEntry_ : levels_.back().selected;
  int index = -1;
  bool choose = false;
  bool ownerDrawn = std::any_of(menu->Entries.begin(), menu->Entries.end(),
                                [](const MenuEntry& entry) { return entry.Type & MFT_OWNERDRAW; });
  if (ownerDrawn) {
    // Which entry stands out, for the owner to look on from there.
    for (MenuEntry& entry : menu->Entries) entry.State &= ~MFS_HILITE;
    if (selected >= 0) menu->Entries[selected].State |= MFS_HILITE;
    auto answer = static_cast<uintptr_t>(SendMessage(
        owner_, WM_MENUCHAR, MAKEWPARAM(letter, static_cast<int>(MF_POPUP)), reinterpret_cast<LPARAM>(menu)));
    if (!IsMenu(menu)) return End();
    if (selected >= 0 && selected < static_cast<int>(menu->Entries.size()))
      menu->Entries[selected].State &= ~MFS_HILITE;
    if (HIWORD(answer) == MNC_CLOSE) return End();
    if (HIWORD(answer) == MNC_IGNORE) return;
    index = LOWORD(answer);
    choose = HIWORD(answer) == MNC_EXECUTE;
  } else {
    index = EntryForLetter(menu, letter, selected);
    choose = index >= 0 && EntryForLetter(menu, letter, index) == index;  // the only one
  }
  if (index < 0 || index >= static_cast<int>(menu->Entries.size())) return;
  keyboard_ = true;
  if (levels_.empty()) {
    SelectOnBar(index, true);
    if (!levels_.empty()) Step(1);
    return;
  }
  Select(levels_.size() - 1, index);
  if (choose && !levels_.empty()) Choose(levels_.size() - 1, index);
}

void MenuLoop::Run() {
  HWND captor = levels_.empty() ? bar_ : levels_.front().window;
  POINT mouse;
  GetCursorPos(&mouse);
  start_ = ToQPoint(mouse);
  SetCapture(captor);
  grab_.emplace();
  SetCursor(LoadCursor(IDC_ARROW));
  MSG message;
  while (running_ && IsWindow(owner_)) {
    if (!GetMessage(&message, nullptr, 0, 0)) {
      PostQuitMessage(static_cast<int>(message.wParam));
      break;
    }
    if (message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST) {
      Mouse(message);
    } else if (message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN) {
      if (MenuKeyFilter && MenuKeyFilter(message)) {
        End();
      } else {
        Key(static_cast<int>(message.wParam));
      }
      if (running_) TranslateMessage(&message);
    } else if (message.message == WM_CHAR || message.message == WM_SYSCHAR) {
      Letter(LatinLetterFor(static_cast<WCHAR>(message.wParam)));
    } else if (message.message == WM_KEYUP || message.message == WM_SYSKEYUP) {
      continue;
    } else if (message.message == WM_TIMER && !message.hwnd && message.wParam == timer_) {
      MouseRests();
    } else {
      DispatchMessage(&message);
    }
    // The popup that held the mouse may have gone; what took the mouse away from us ends the menu.
    if (!IsWindow(captor) && running_) SetCapture(captor = levels_.empty() ? bar_ : levels_.front().window);
    if (GetCapture() != captor) running_ = false;
  }
  if (timer_) KillTimer(nullptr, timer_);
  Vanish();
  if (GetCapture() == captor) ReleaseCapture();
  SendMessage(owner_, WM_MENUSELECT, MAKEWPARAM(0, 0xFFFF), 0);
}

UINT MenuLoop::RunPopup(HMENU menu, QPoint at, UINT flags, const RECT* exclude) {
  // Without a better word, what opened it is the window that was just clicked.
  POINT mouse;
  GetCursorPos(&mouse);
  RECT clicked{};
  if (LastPressWasLeft()) GetWindowRect(WindowFromPoint(mouse), &clicked);
  opener_ = ToQRect(exclude && PtInRect(exclude, mouse) ? *exclude : clicked);
  if (Open(menu, at, exclude ? ToQRect(*exclude) : QRect(), flags & TPM_VERTICAL || !exclude, 0, flags)) Run();
  return chosen_;
}

UINT MenuLoop::RunBar(int entry, bool byKeyboard, bool open) {
  keyboard_ = byKeyboard;
  barFirst_ = !open;
  SelectOnBar(entry, open);
  if (byKeyboard && !levels_.empty()) Step(1);
  Run();
  return chosen_;
}

}  // namespace

MouseGrab::MouseGrab() {
  if (IsHeadless() || IsWayland()) return;
  for (Window* window : TopLevels)
    if (window->Desktop && window->Desktop->isExposed() && !window->Desktop->IsPopup() &&
        window->Desktop->setMouseGrabEnabled(true)) {
      grabbed_ = window->Handle;
      return;
    }
}

MouseGrab::~MouseGrab() {
  Window* window = FindWindow(grabbed_);
  if (window && window->Desktop) window->Desktop->setMouseGrabEnabled(false);
}

bool IsMenuRunning() { return loop; }

bool EndMenu() {
  if (!loop) return false;
  loop->End();
  PostMessage(nullptr, WM_NULL, 0, 0);
  return true;
}

void CancelMenu() {
  if (loop) loop->Vanish();
}

int TrackPopupMenuEx(HMENU menu, UINT flags, int x, int y, HWND window, const TPMPARAMS* params) {
  if (loop || !IsMenu(menu) || !FindWindow(window)) return false;
  SendMessage(window, WM_ENTERMENULOOP, true, 0);
  UINT chosen = MenuLoop(window, nullptr).RunPopup(menu, QPoint(x, y), flags, params ? &params->rcExclude : nullptr);
  SendMessage(window, WM_EXITMENULOOP, true, 0);
  if (flags & TPM_RETURNCMD) return static_cast<int>(chosen);
  if (chosen) PostMessage(window, WM_COMMAND, chosen, 0);
  return true;
}

void RunMenuBar(Window& window, QPoint screen) {
  if (loop) return;
  HWND handle = window.Handle;
  int entry = MenuBarEntryAt(window, screen);
  if (entry < 0) return;
  Call(window, WM_ENTERMENULOOP, false);
  if (!FindWindow(handle)) return;
  UINT chosen = MenuLoop(handle, &window).RunBar(entry, false, true);
  SendMessage(handle, WM_EXITMENULOOP, false, 0);
  if (chosen) PostMessage(handle, WM_COMMAND, chosen, 0);
}

void RunMenuBarByKey(Window& window, WCHAR letter) {
  HWND handle = window.Handle;
  if (loop || !MenuBarHeight(window)) return;
  int entry = 0;
  if (letter) {
    bool ownerDrawn = window.Menu->Entries[0].Type & MFT_OWNERDRAW;
    if (ownerDrawn) {
      auto answer = static_cast<uintptr_t>(
          SendMessage(handle, WM_MENUCHAR, MAKEWPARAM(letter, 0), reinterpret_cast<LPARAM>(window.Menu)));
      entry = HIWORD(answer) >= MNC_EXECUTE ? LOWORD(answer) : -1;
    } else {
      entry = EntryForLetter(window.Menu, letter, -1);
    }
    if (entry < 0 || entry >= GetMenuItemCount(window.Menu)) return;
  }
  Call(window, WM_ENTERMENULOOP, false);
  if (!FindWindow(handle)) return;
  UINT chosen = MenuLoop(handle, &window).RunBar(entry, true, letter != 0);
  SendMessage(handle, WM_EXITMENULOOP, false, 0);
  if (chosen) PostMessage(handle, WM_COMMAND, chosen, 0);
}
