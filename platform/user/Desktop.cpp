/*
 * Gives a top-level window its counterpart on the desktop: a Qt window that shows its image and
 * reports what the user does. Drawing changes only the image in memory and marks it dirty;
 * PresentWindows later has each window copy the dirty part to its backing store. In the other
 * direction, event() turns Qt's events into input records and queues them with AddInput instead of
 * calling the program directly. Place sends bounds to the desktop, and RecordGeometry reports what
 * the desktop made of them.
 */
#include "platform/user/Desktop.h"

#include <sys/mman.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QPainter>
#include <QPixmap>
#include <QStyleHints>

#include "platform/System.h"
#include "platform/user/Accessible.h"
#include "platform/user/Application.h"
#include "platform/user/ComposedText.h"
#include "platform/user/DropEvents.h"
#include "platform/user/Input.h"
#include "platform/user/Keyboard.h"
#include "platform/user/SessionEnd.h"
#include "platform/user/TextUnderWay.h"
#include "platform/user/Units.h"
#include "platform/user/Wayland.h"

namespace {

// Both states are reported to the program as maximized.
constexpr Qt::WindowStates FillsScreen = Qt::WindowMaximized | Qt::WindowFullScreen;

// Shared by all windows, so that PresentWindows costs nothing while none has changed.
bool somethingDrawn = false;

Qt::WindowFlags FlagsFor(const Window& window) {
  // WS_CAPTION consists of two bits, one of which is WS_BORDER, so both must be there: a window
  // with only a border has 0x800000 of 0xC00000 and no caption.
  bool hasCaption = (window.Style & WS_CAPTION) == WS_CAPTION;
  if (!hasCaption) {
    // What floats over other windows for a while is placed by us; the rest is the window manager's.
    bool floats = window.Owner || (window.ExStyle & (WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_NOACTIVATE));
    return (floats ? Qt::ToolTip : Qt::Window) | Qt::FramelessWindowHint;
  }
  Qt::WindowFlags flags = window.ExStyle & WS_EX_TOOLWINDOW                  ? Qt::Tool
                          : window.Owner && !(window.Style & WS_MINIMIZEBOX) ? Qt::Dialog
                                                                             : Qt::Window;
  // With CustomizeWindowHint Qt adds no decorations by itself, so only the buttons that the style
  // asks for are requested.
  flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint;
  if (window.Style & WS_SYSMENU) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
  if (window.Style & WS_MINIMIZEBOX) flags |= Qt::WindowMinimizeButtonHint;
  if (window.Style & WS_MAXIMIZEBOX) flags |= Qt::WindowMaximizeButtonHint;
  // Owned windows stay in front of their owner anyway, and need not cover other programs.
  if (window.ExStyle & WS_EX_TOPMOST && !window.Owner) flags |= Qt::WindowStaysOnTopHint;
  return flags;
}

// The desktop wants to know which of its windows a dialog belongs to; owners without a window of their own don't count.
QWindow* TransientParent(const Window& window) {
  for (Window* owner = window.Owner; owner; owner = owner->Owner)
    if (owner->Desktop) return owner->Desktop.get();
  // Reached when no owner has a desktop window. A window that has an owner and can't be minimized
  // is treated as a dialog and attached to the active window instead.
  if (!window.Owner || (window.Style & WS_MINIMIZEBOX)) return nullptr;
  Window* active = FindWindow(Input.Active);
  // The window itself may be the active one, and must not become its own parent.
  return active && active != &window && active->Desktop ? active->Desktop.get() : nullptr;
}

// A pop-up stands above its owner; a hint has none, and speaks of what is under the mouse.
QWindow* WindowBeneath(const Window& popup) {
  // The owner comes first, then the window last under the mouse, then the active one. From each
  // the search climbs through the owners to one that is visible and no pop-up itself.
  if (popup.Owner && popup.Owner->Desktop && popup.Owner->IsVisible()) return popup.Owner->Desktop.get();
  for (Window* candidate : {popup.Owner, FindWindow(LastMouseRoot()), FindWindow(Input.Active)})
    for (Window* window = candidate; window; window = window->Owner)
      if (window->Desktop && window->IsVisible() && !window->Desktop->IsPopup()) return window->Desktop.get();
  return nullptr;
}

// The count of milliseconds is cut to 32 bits and starts again from 0 after about 49.7 days, so
// times should be compared by their difference.
DWORD Now() { return static_cast<DWORD>(GetTickCount64()); }

// Which of the desktop's windows is active, and when its session ends.
void ListenToDesktop() {
  ListenToKeyTimes();
  QObject::connect(qGuiApp, &QGuiApplication::focusWindowChanged, [](QWindow* focused) {
    // If another program gets the focus, no window matches and Root keeps its initial value; the
    // record is still added, so that the loss of activation is noticed.
    InputRecord record;
    record.What = InputRecord::Activation;
    for (::Window* window : TopLevels)
      if (focused && window->Desktop.get() == focused) record.Root = window->Handle;
    AddInput(record);
  });
  ListenToSessionEnd();
}

}  // namespace

// The comma runs Application() before the backing store is made. Only the handle is kept, not the
// reference, so later methods look the window up and can find it gone.
DesktopWindow::DesktopWindow(::Window& window) : handle_(window.Handle), store_((Application(), this)) {
  static bool listens = (ListenToDesktop(), true);
  (void)listens;
  setSurfaceType(QSurface::RasterSurface);
  Qt::WindowFlags flags = FlagsFor(window);
  // Windows that float without a caption; Place, Appear and ApplySizeLimits treat them
  // differently.
  isPopup_ = (flags & Qt::WindowType_Mask) == Qt::ToolTip;
  setFlags(flags);
  FollowOwner(window);
  setTitle(QString::fromStdU16String(window.Text));
  if (const HICON icon = window.BigIcon ? window.BigIcon : window.SmallIcon)
    setIcon(QPixmap::fromImage(IconImage(icon)));
  setGeometry(ToUnits(window.Bounds));
  Image.changed = [] { somethingDrawn = true; };
  // The desktop has yet to say how large that is. Memory costs only when it is first drawn on.
  if (window.State == ShowState::Maximized) memory_ = QImage(PixelsOf(*screen()).size(), QImage::Format_RGB32);
  // With memory as large as the screen already there, the image can grow to that size without
  // another allocation.
  ResizeImage(window.Bounds.size());
}

DesktopWindow::~DesktopWindow() = default;

void DesktopWindow::FollowOwner(const ::Window& window) { setTransientParent(TransientParent(window)); }

// Wayland places a pop-up once, when it appears, counting from a window that is on the screen.
void DesktopWindow::Place(const ::Window& window) {
  // Setting bounds that the desktop already has is needless, and on Wayland a maximized or
  // full-screen window must keep the size it was given.
  if (geometry() == ToUnits(window.Bounds) || (sizedByDesktop_ && IsWayland())) return;
  // These bounds are the ones FollowUnit was given; they are not sent to the desktop until
  // RecordGeometry has cleared them.
  if (window.Bounds == outdated_) return;
  const bool anew = isPopup_ && isVisible() && IsWayland();
  if (anew) hide();
  setGeometry(ToUnits(window.Bounds));
  if (anew) Appear(window);
}

void DesktopWindow::Appear(const ::Window& window) {
  // The parent is chosen at each appearance, since the windows on the screen may have changed
  // since the last.
  if (isPopup_ && IsWayland()) setTransientParent(WindowBeneath(window));
  setVisible(true);  // show() would forget that it is maximized
}

// Wayland maximizes any window, and ends a program whose window then has another size than it was given.
void DesktopWindow::ApplySizeLimits(::Window& window) {
  if (isPopup_ || IsWayland()) return;
  if (window.Style & WS_THICKFRAME || !(window.Style & WS_CAPTION)) {
    // These are the limits if the program leaves the message alone; its handler may change them in
    // place.
    MINMAXINFO limits{{}, {}, {}, {1, 1}, {INT32_MAX, INT32_MAX}};
    CallWith(window, WM_GETMINMAXINFO, 0, &limits);
    // The minimum is never above the present size, which the desktop would otherwise enlarge: a
    // window of 300 by 200 that asks for at least 400 by 100 gets 300 by 100.
    setMinimumSize(QSize(limits.ptMinTrackSize.x, limits.ptMinTrackSize.y).boundedTo(window.Bounds.size()));
    // Set as well, so that a fixed size from the branch below doesn't outlast a change of style.
    setMaximumSize(QSize(16777215, 16777215));
  } else {
    // Equal limits keep the user from sizing a window that has a caption but no sizing frame.
    setMinimumSize(window.Bounds.size());
    setMaximumSize(window.Bounds.size());
  }
}

QAccessibleInterface* DesktopWindow::accessibleRoot() const { return AccessibleWindow(handle_); }

bool IsHeadless() { return QGuiApplication::platformName() == "offscreen"; }

void DesktopWindow::Reorder(bool toFront) {
  if (IsHeadless()) return;  // nothing has an order there
  if (toFront)
    raise();
  else
    lower();
}

// Image.image is a view of the upper left part of memory_, which never shrinks here. Making a
// window smaller and larger again therefore needs no new memory.
void DesktopWindow::ResizeImage(QSize size) {
  size = size.expandedTo(QSize(1, 1));
  if (Image.image.size() == size) return;
  // Only what lies in both the old and the new image is worth keeping.
  const QSize kept = Image.image.size().boundedTo(size);
  if (!memory_.rect().contains(QRect(QPoint(), size))) {
    // Each direction takes the larger value: memory of 800 by 600 asked for 1000 by 500 becomes
    // 1000 by 600.
    QImage larger(size.expandedTo(memory_.size()), QImage::Format_RGB32);
    for (int y = 0; y < kept.height(); ++y)
      memcpy(larger.scanLine(y), memory_.constScanLine(y), static_cast<size_t>(kept.width()) * 4);
    memory_ = std::move(larger);
  }
  // Must follow the move at once, as the old view points into memory that has been given up. The
  // line length is that of memory_, whose rows may be longer than the image's.
  Image.image = QImage(memory_.bits(), size.width(), size.height(), memory_.bytesPerLine(), QImage::Format_RGB32);
  const COLORREF face = GetSysColor(COLOR_BTNFACE);
  for (int y = 0; y < size.height(); ++y) {
    auto* row = reinterpret_cast<QRgb*>(Image.image.scanLine(y));
    // Fills only what is new. From 100 by 50 to 120 by 60, rows 0 to 49 are filled from column 100
    // and rows 50 to 59 from column 0. Without this, leftovers from an earlier, larger size would
    // show.
    std::fill(row + (y < kept.height() ? kept.width() : 0), row + size.width(),
              qRgb(GetRValue(face), GetGValue(face), GetBValue(face)));
  }
  Image.dirty = QRect(QPoint(), size);
  somethingDrawn = true;
}

void DesktopWindow::Drawn(const QRegion& region) {
  Image.dirty |= region & Image.image.rect();
  if (!Image.dirty.isEmpty()) somethingDrawn = true;
}

// What is shared with the screen's server comes page by page, as it is written to; all at once it comes much faster.
static void TakePages(QPaintDevice* surface) {
  // Surfaces other than a QImage are left alone. The result of madvise is not looked at, since
  // painting works without it, only slower.
  auto* image = dynamic_cast<QImage*>(surface);
  if (image) madvise(image->bits(), static_cast<size_t>(image->sizeInBytes()), MADV_POPULATE_WRITE);
}

// Copies the dirty part of the image to the screen. While the window isn't exposed, nothing is
// done and Image.dirty stays as it is; the next exposure draws everything.
void DesktopWindow::Present() {
  ::Window* window = FindWindow(handle_);
  if (!isExposed() || !window) return;
  const bool isNew = store_.size() != size();
  // A resized store can't be relied on to hold the old picture, so the whole image is drawn again.
  if (isNew) {
    store_.resize(size());
    Image.dirty = QRect(QPoint(), Image.image.size());
  }
  QRegion region, units;
  // The dirty pixels are turned into units, which the store counts in, and back into pixels. So
  // the area painted is the one that is flushed, even where a unit is not a whole number of
  // pixels.
  for (const QRect& rect : Image.dirty) units |= ToUnits(rect) & QRect(QPoint(), size());
  for (const QRect& rect : units) region |= ToPixels(rect) & Image.image.rect();
  Image.dirty = QRegion();
  if (region.isEmpty()) return;
  store_.beginPaint(units);
  if (isNew) TakePages(store_.paintDevice());
  QPainter painter(store_.paintDevice());
  // Replaces the pixels instead of blending them with what the store held.
  painter.setCompositionMode(QPainter::CompositionMode_Source);
  // From here on the painter counts in image pixels: at 1.5 pixels per unit, pixel 300 lands on
  // unit 200.
  painter.scale(1.0 / PixelsPerUnit(), 1.0 / PixelsPerUnit());
  painter.setRenderHint(QPainter::SmoothPixmapTransform, devicePixelRatio() != PixelsPerUnit());  // on another screen
  for (const QRect& rect : region) painter.drawImage(rect.topLeft(), Image.image, rect);
  // The caret and the unfinished text are painted over the store only, never into the image.
  // Presenting the image there again removes them. The clip keeps them off parts that were not
  // refreshed, where they would be drawn twice.
  QRect caret = CaretRectOn(*window);
  if (region.intersects(caret)) {
    painter.setClipRegion(region);
    DrawCaretOn(painter, caret);
  }
  if (const QRect text = TextUnderWayOn(*window); region.intersects(text)) {
    painter.setClipRegion(region);
    DrawTextUnderWay(painter, text);
  }
  // The painter has to let go of the store before endPaint, and flush comes last.
  painter.end();
  store_.endPaint();
  store_.flush(units);
}

void PresentWindows() {
  if (!somethingDrawn) return;
  // Cleared first, so that anything drawn during the presentation is shown the next time. The list
  // is copied in case it changes meanwhile.
  somethingDrawn = false;
  for (Window* window : std::vector<Window*>(TopLevels))
    if (window->Desktop) window->Desktop->Present();
}

void PresentWhileBusy() {
  static QElapsedTimer last;
  // At most about 60 times a second. The clock starts after presenting, so a slow presentation
  // doesn't take up the whole pause.
  if (last.isValid() && last.elapsed() < 16) return;
  PresentWindows();
  last.start();
}

void DesktopWindow::FollowUnit(const QRect& bounds) {
  RecordGeometry();
  // Has to come second, because RecordGeometry clears outdated_.
  outdated_ = bounds;
}

void DesktopWindow::RecordGeometry() {
  outdated_ = {};
  InputRecord record;
  record.What = InputRecord::Geometry;
  record.Root = handle_;
  record.Bounds = ToPixels(geometry());
  // Minimized is asked first, since a window can be minimized and maximized at once.
  record.State = windowStates() & Qt::WindowMinimized ? ShowState::Minimized
                 : windowStates() & FillsScreen       ? ShowState::Maximized
                                                      : ShowState::Normal;
  AddInput(record);
}

// Unknown while AltGr is down.
static int HeldKeys(Qt::KeyboardModifiers modifiers) {
  if (modifiers & Qt::GroupSwitchModifier) return -1;
  return (modifiers & Qt::AltModifier ? MOD_ALT : 0) | (modifiers & Qt::ControlModifier ? MOD_CONTROL : 0) |
         (modifiers & Qt::ShiftModifier ? MOD_SHIFT : 0);
}

void DesktopWindow::RecordKey(QKeyEvent& event, bool down) {
  InputRecord record;
  record.What = InputRecord::Key;
  record.Root = handle_;
  record.Down = down;
  // Of a held key, X tells that it was released and pressed in the same moment. Qt doesn't always see that.
  static std::pair<quint32, quint64> released;
  const std::pair<quint32, quint64> moment(event.nativeScanCode(), event.timestamp());
  // A press repeats if the same key was released at the same time: key 38 released at 5000 and
  // pressed at 5000 repeats, pressed at 5040 it doesn't. A time of 0 means none is known, and
  // would make separate presses look alike.
  record.Repeats = event.isAutoRepeat() || (down && moment.second && moment == released);
  if (!down) released = moment;
  record.ScanCode = static_cast<int>(event.nativeScanCode());
  if (down && IsWayland()) NoteKeySymbol(record.ScanCode, event.nativeVirtualKey());
  record.VirtualKey = VirtualKeyFor(record.ScanCode, event.key(), event.modifiers() & Qt::KeypadModifier);
  record.Characters = event.text().toStdU16String();
  // A dead key is recorded with its accent, marked as Dead, in place of whatever text Qt gave.
  if (WCHAR accent = AccentOfDeadKey(event.key())) {
    record.Characters = accent;
    record.Dead = true;
  }
  const bool modifier =
      record.VirtualKey == VK_MENU || record.VirtualKey == VK_CONTROL || record.VirtualKey == VK_SHIFT;
  if (!modifier) record.Held = HeldKeys(event.modifiers());
  record.Time = Now();
  AddInput(record);
}

void DesktopWindow::AnswerInputMethod(QInputMethodQueryEvent& event) {
  POINT caret{};
  GetCaretPos(&caret);
  ::Window* focus = FindWindow(Input.Focus);
  // The caret counts from the client area, Qt from this window's corner. With the client area at
  // 110, 140, the window at 100, 100 and the caret at 5, 20, the place is 15, 60 in pixels, then
  // turned into units.
  QPoint origin = focus ? focus->ClientOrigin() - ToPixels(geometry()).topLeft() : QPoint();
  if (event.queries() & Qt::ImEnabled) event.setValue(Qt::ImEnabled, focus != nullptr);
  if (event.queries() & Qt::ImCursorRectangle)
    event.setValue(Qt::ImCursorRectangle,
                   ToUnits(QRect(origin + ToQPoint(caret), QSize(1, GetSystemMetrics(SM_CYMENU)))));
  if (event.queries() & Qt::ImHints) event.setValue(Qt::ImHints, static_cast<int>(Qt::ImhNoPredictiveText));
  event.accept();
}

// True means that the event ends here; a break passes it on to QWindow as well. Time and Root are
// filled in for all records, the rest by the kind of event.
bool DesktopWindow::event(QEvent* event) {
  if (event->type() == QEvent::MouseButtonPress) EndTextUnderWay();  // before the click, which puts the caret elsewhere
  // Must come before this event is recorded, or text composed earlier would end up behind it. The
  // time is cut to 32 bits to be comparable with that of X key events.
  if (event->isInputEvent()) ReleaseComposedText(static_cast<uint32_t>(static_cast<QInputEvent*>(event)->timestamp()));
  InputRecord record;
  record.Root = handle_;
  record.Time = Now();
  switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease: {
      auto* mouse = static_cast<QMouseEvent*>(event);
      record.What = event->type() == QEvent::MouseMove            ? InputRecord::Move
                    : event->type() == QEvent::MouseButtonRelease ? InputRecord::Release
                                                                  : InputRecord::Press;
      record.Screen = ToPixels(mouse->globalPosition());
      record.Button = mouse->button() == Qt::LeftButton     ? VK_LBUTTON
                      : mouse->button() == Qt::RightButton  ? VK_RBUTTON
                      : mouse->button() == Qt::MiddleButton ? VK_MBUTTON
                                                            : 0;
      // Buttons other than these three are swallowed without a record.
      if (record.What != InputRecord::Move && !record.Button) return true;
      record.Held = HeldKeys(mouse->modifiers());
      AddInput(record);
      return true;
    }
    case QEvent::Enter:
    case QEvent::Leave:
      if (IsHeadless()) break;  // only the tests move the mouse there
      record.What = event->type() == QEvent::Enter ? InputRecord::Enter : InputRecord::Leave;
      if (record.What == InputRecord::Enter)
        record.Screen = ToPixels(static_cast<QEnterEvent*>(event)->globalPosition());
      AddInput(record);
      break;
    case QEvent::MouseButtonDblClick:  // comes besides the second press, which has been recorded
      return true;
    case QEvent::Wheel: {
      auto* wheel = static_cast<QWheelEvent*>(event);
      record.What = InputRecord::Wheel;
      record.Screen = ToPixels(wheel->globalPosition());
      record.Held = HeldKeys(wheel->modifiers());
      QPoint turn = wheel->angleDelta();
      // With Alt, the desktop turns the wheel's direction; the program wants to know what the user did.
      record.Horizontal = turn.y() == 0 && !(wheel->modifiers() & Qt::AltModifier);
      // With Alt, a turn of 120 arrives as x = 120, y = 0; it is recorded as 120 and not as
      // horizontal. Without Alt the same values are a horizontal turn.
      record.Turn = turn.y() ? turn.y() : turn.x();
      if (record.Turn) AddInput(record);
      return true;
    }
    case QEvent::KeyPress:
      RecordKey(*static_cast<QKeyEvent*>(event), true);
      return true;
    case QEvent::KeyRelease:
      // The releases that Qt reports between repeats are dropped, so a held key gives many presses
      // and one release.
      if (!static_cast<QKeyEvent*>(event)->isAutoRepeat()) RecordKey(*static_cast<QKeyEvent*>(event), false);
      return true;
    case QEvent::InputMethod: {
      const auto* input = static_cast<QInputMethodEvent*>(event);
      // The caret stands behind the unfinished text unless the input method names another place.
      qsizetype caret = input->preeditString().size();
      for (const QInputMethodEvent::Attribute& attribute : input->attributes())
        if (attribute.type == QInputMethodEvent::Cursor) caret = attribute.start;
      ShowTextUnderWay(input->preeditString(), static_cast<int>(caret));
      record.What = InputRecord::Text;
      record.Characters = input->commitString().toStdU16String();
      // While the user is still composing, nothing is committed and there is nothing to record.
      if (!record.Characters.empty()) AddComposedText(record);
      event->accept();
      return true;
    }
    case QEvent::InputMethodQuery:
      AnswerInputMethod(*static_cast<QInputMethodQueryEvent*>(event));
      return true;
    case QEvent::Close:
      record.What = InputRecord::Close;
      AddInput(record);
      // Keeps Qt from closing the window itself; what becomes of it is decided when the record is
      // handled.
      event->ignore();
      return true;
    case QEvent::ThemeChange:
      record.What = InputRecord::Settings;
      AddInput(record);
      break;
    case QEvent::Move:
    case QEvent::Resize:
    case QEvent::WindowStateChange: {
      // Qt handles the event first, so that the geometry and state read afterwards are the new
      // ones.
      bool handled = QWindow::event(event);
      if (event->type() == QEvent::WindowStateChange) sizedByDesktop_ = windowStates() & FillsScreen;
      RecordGeometry();
      return handled;
    }
    case QEvent::Expose:
      if (IsUnitStale()) {
        record.What = InputRecord::Settings;
        AddInput(record);
      }
      if (isExposed()) {
        // The screen may have lost any part of the picture, so all of it is drawn, and at once
        // instead of with the next PresentWindows.
        Image.dirty = QRect(QPoint(), Image.image.size());
        Present();
      }
      return true;
    case QEvent::FocusIn:
    case QEvent::FocusOut:
      if (!SomebodyListens()) return true;  // Qt would only tell of it
      break;
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::DragLeave:
    case QEvent::Drop:
      HandleDropEvent(handle_, *event);
      return true;
    default:
      break;
  }
  return QWindow::event(event);
}
