// Drag and drop. A drag stays within the program's own message loop while it is over the program's windows; the desktop
// takes it over when the mouse leaves them.
#include "platform/DragDrop.h"

#include <QDrag>
#include <QDropEvent>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QPointer>
#include <QTimer>
#include <deque>

#include "platform/user/Desktop.h"
#include "platform/user/DragAnswers.h"
#include "platform/user/DropEvents.h"
#include "platform/user/Input.h"
#include "platform/user/Keyboard.h"
#include "platform/user/MimeFormats.h"
#include "platform/user/Queue.h"
#include "platform/user/Units.h"

namespace {

// It is kept as a handle and looked up at each use, because the window may go while the drag is
// over it.
HWND hovered = nullptr;  // the window whose target the drag is over

// The window below the point that takes drops, or its nearest parent that does.
Window* ReceiverAt(QPoint screen) {
  LRESULT part;
  Window* window = WindowAt(screen, &part);
  if (part == HTERROR) return nullptr;
  while (window && !window->Drop && !window->AcceptsFiles) window = window->Parent;
  return window;
}

// The handle is cleared before the target is called, so a second Leave does nothing, even from
// within DragLeave.
void Leave() {
  Window* window = FindWindow(std::exchange(hovered, nullptr));
  if (window && window->Drop) window->Drop->DragLeave();
}

// Moves a drag to a point; what a drop there would do.
DWORD Hover(DataObject& data, DWORD keys, QPoint screen, DWORD allowed) {
  Window* window = ReceiverAt(screen);
  DWORD effect = allowed;
  // The old target hears DragLeave before the new one hears DragEnter. Entering takes the place of
  // DragOver for this point.
  if (HandleOf(window) != hovered) {
    Leave();
    hovered = HandleOf(window);
    if (!window) return DROPEFFECT_NONE;
    // The effect goes in as all that the source allows and comes back as the target's choice.
    if (window->Drop) window->Drop->DragEnter(data, keys, ToPoint(screen), effect);
    if (!window->Drop) effect = !data.GetData(CF_HDROP).empty() ? DROPEFFECT_COPY : DROPEFFECT_NONE;
    return effect;
  }
  if (!window) return DROPEFFECT_NONE;
  if (window->Drop)
    window->Drop->DragOver(keys, ToPoint(screen), effect);
  else
    effect = !data.GetData(CF_HDROP).empty() ? DROPEFFECT_COPY : DROPEFFECT_NONE;
  return effect;
}

DWORD DropHere(DataObject& data, DWORD keys, QPoint screen, DWORD allowed) {
  // The drop goes to the window last hovered over, so Hover must have run before. Clearing the
  // handle keeps a DragLeave from following the drop.
  Window* window = FindWindow(std::exchange(hovered, nullptr));
  if (!window) return DROPEFFECT_NONE;
  if (window->Drop) {
    window->Drop->Drop(data, keys, ToPoint(screen), allowed);
    return allowed;
  }
  std::vector<std::u16string> files = GetDroppedFiles(data.GetData(CF_HDROP));
  if (files.empty()) return DROPEFFECT_NONE;
  // The message comes later than this call returns, so that whoever gave the files need not wait.
  static std::deque<std::vector<std::u16string>> delivered;
  // The message carries a pointer into this deque. Adding and removing at the ends leaves the
  // other elements in place, so a list stays valid until eight more have been delivered.
  delivered.push_back(std::move(files));
  if (delivered.size() > 8) delivered.pop_front();
  PostMessage(window->Handle, WM_DROPFILES, reinterpret_cast<WPARAM>(&delivered.back()), 0);
  return DROPEFFECT_COPY;
}

Qt::DropActions ToActions(DWORD effects) {
  Qt::DropActions actions;
  if (effects & DROPEFFECT_COPY) actions |= Qt::CopyAction;
  if (effects & DROPEFFECT_MOVE) actions |= Qt::MoveAction;
  if (effects & DROPEFFECT_LINK) actions |= Qt::LinkAction;
  return actions;
}

DWORD ToEffects(Qt::DropActions actions) {
  return (actions & Qt::CopyAction ? DROPEFFECT_COPY : 0) | (actions & Qt::MoveAction ? DROPEFFECT_MOVE : 0) |
         (actions & Qt::LinkAction ? DROPEFFECT_LINK : 0);
}

// The left button always counts as held: with Shift and Control the result is 1 + 4 + 8 = 13.
DWORD KeysOf(Qt::KeyboardModifiers modifiers) {
  return static_cast<DWORD>(MK_LBUTTON | (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) |
                            (modifiers & Qt::ControlModifier ? MK_CONTROL : 0));
}

// Tells whether anybody has asked for the data.
class WatchedData : public DataObject {
 public:
  explicit WatchedData(DataObject& data) : data_(data) {}
  bool Asked = false;
  std::vector<UINT> GetFormats() override { return data_.GetFormats(); }
  // Asking for the formats doesn't count, only fetching data does. DragOutside needs this to tell
  // a real transfer from a drop that was merely accepted.
  std::string GetData(UINT format) override {
    Asked = true;
    return data_.GetData(format);
  }

 private:
  DataObject& data_;
};

// The desktop's part of a drag. Messages go on from a timer, as its loop knows nothing of them.
DWORD DragOutside(DataObject& data, DropSource& source, DWORD allowed, Window& root) {
  DesktopCall inside;
  auto* drag = new QDrag(root.Desktop.get());
  WatchedData watched(data);
  // The drag owns the mime data, so this pointer turns null when Qt deletes the drag. The wait
  // below takes that as the end of the transfer.
  QPointer<OfferedData> offered = new OfferedData(&watched);
  drag->setMimeData(offered);
  const DragAnswers answers(offered);
  QTimer pump;
  QObject::connect(&pump, &QTimer::timeout, [&] {
    AskDesktopForMouse();
    DWORD keys = KeysOf(QGuiApplication::queryKeyboardModifiers());
    if (source.QueryContinueDrag(false, keys) == DragAction::Cancel) return QDrag::cancel();
    MSG message;
    // The limit of 50 messages for each tick keeps a steady stream of them from holding up the
    // drag's own loop.
    for (int i = 0; i < 50 && PeekMessage(&message, nullptr, 0, 0, PM_REMOVE); ++i) DispatchMessage(&message);
  });
  pump.start(15);
  Qt::DropAction done = drag->exec(ToActions(allowed), allowed & DROPEFFECT_MOVE ? Qt::MoveAction : Qt::CopyAction);
  // The receiver asks for the data after the button was released, and says when it has them.
  constexpr int patience = 3000;
  QElapsedTimer waiting;
  waiting.start();
  // Deferred deletion would otherwise wait for an outer event loop, so it is delivered by hand
  // here; without it the pointer would stay set until the patience ran out.
  while (done != Qt::IgnoreAction && offered && waiting.elapsed() < patience) {
    PumpDesktop(20);
    QCoreApplication::sendPostedEvents(drag, QEvent::DeferredDelete);
  }
  // Both signs are needed. A move reported for data that nobody fetched could make the source
  // delete its only copy.
  const bool taken = watched.Asked && !offered;
  // The offered data may outlive this call, but they refer to `watched`, which ends with it.
  if (offered) offered->Withdraw();
  return taken ? ToEffects(done) : DROPEFFECT_NONE;
}

}  // namespace

bool RegisterDragDrop(HWND handle, DropTarget* target) {
  Window* window = FindWindow(handle);
  // A window has one target at a time; a second registration fails until the first is revoked.
  if (!window || window->Drop) return false;
  window->Drop = target;
  return true;
}

bool RevokeDragDrop(HWND handle) {
  Window* window = FindWindow(handle);
  if (!window || !window->Drop) return false;
  // The handle is cleared without a DragLeave, so a revoked target isn't called again.
  if (hovered == handle) hovered = nullptr;
  window->Drop = nullptr;
  return true;
}

void DragAcceptFiles(HWND handle, bool accept) {
  if (Window* window = FindWindow(handle)) window->AcceptsFiles = accept;
}

DWORD DoDragDrop(DataObject& data, DropSource& source, DWORD allowed) {
  POINT start;
  GetCursorPos(&start);
  Window* captor = FindWindow(Input.Capture ? Input.Capture : Input.Focus ? Input.Focus : Input.Active);
  if (!captor) return DROPEFFECT_NONE;
  HWND handle = captor->Handle;
  HCURSOR cursorBefore = GetCursor();
  DWORD result = DROPEFFECT_NONE, effect = DROPEFFECT_NONE;
  SetCapture(handle);
  // The empty message counts as input, so the first pass asks the source and hovers at the
  // starting point before any message has arrived.
  MSG message{};
  message.pt = start;
  for (bool escape = false;; escape = false) {
    QPoint screen = ToQPoint(message.pt);
    bool isInput = message.message == 0 || (message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST) ||
                   (message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST);
    // Mouse and keyboard messages end here and reach no window; the others are dispatched, so that
    // windows go on working during the drag.
    if (isInput) {
      escape = message.message == WM_KEYDOWN && message.wParam == static_cast<WPARAM>(VK_ESCAPE);
      DragAction action = source.QueryContinueDrag(escape, MouseKeys());
      if (action == DragAction::Cancel) {
        Leave();
        break;
      }
      const bool outside = !IsHeadless() && !WindowFromPoint(message.pt);
      if (outside) Leave();
      // The high bit means down and the low bit is the toggle: 0x81 >> 7 is 1, held, while 0x01 >>
      // 7 is 0, released.
      const bool released = KeysNow[VK_LBUTTON] >> 7 == 0;  // the desktop would wait for it
      if (outside && action == DragAction::Continue && !released && FindWindow(handle) && captor->Root().Desktop) {
        ReleaseCapture();
        result = DragOutside(data, source, allowed, captor->Root());
        break;
      }
      effect = outside ? DROPEFFECT_NONE : Hover(data, MouseKeys(), screen, allowed);
      if (action == DragAction::Drop) {
        if (effect)
          result = DropHere(data, MouseKeys(), screen, allowed);
        else
          Leave();
        break;
      }
      SetCursor(LoadCursor(effect ? IDC_ARROW : IDC_NO));
    } else {
      DispatchMessage(&message);
    }
    // Whoever takes the capture away ends the drag, as does the quit message. The result is then
    // still DROPEFFECT_NONE.
    if (GetCapture() != handle || !GetMessage(&message, nullptr, 0, 0)) {
      Leave();
      break;
    }
  }
  if (GetCapture() == handle) ReleaseCapture();
  SetCursor(cursorBefore);
  return result;
}

void HandleDropEvent(HWND window, QEvent& event) {
  DesktopCall inside;
  // A leave event isn't a QDropEvent, so it must be dealt with before the cast.
  if (event.type() == QEvent::DragLeave) return Leave();
  auto& drop = static_cast<QDropEvent&>(event);
  Window* root = FindWindow(window);
  if (!root) return;
  ReceivedData data(drop.mimeData());
  QPoint screen = root->Bounds.topLeft() + ToPixels(drop.position());
  DWORD keys = KeysOf(drop.modifiers()), allowed = ToEffects(drop.possibleActions());
  DWORD effect =
      event.type() == QEvent::Drop ? DropHere(data, keys, screen, allowed) : Hover(data, keys, screen, allowed);
  // Qt takes a single action, so of several effects move goes before copy and copy before link: 1
  // | 2 is reported as a move.
  drop.setDropAction(effect & DROPEFFECT_MOVE   ? Qt::MoveAction
                     : effect & DROPEFFECT_COPY ? Qt::CopyAction
                     : effect & DROPEFFECT_LINK ? Qt::LinkAction
                                                : Qt::IgnoreAction);
  drop.setAccepted(effect != DROPEFFECT_NONE);
}
