/*
 * Runs a drag of one control onto another, with its state in the single record `drag`. BeginDrag
 * gives the mouse capture to a utility window, whose messages lead to DragMoveTo and DragFinish.
 * These find the control under the pointer and tell it what happens by sending CM_DRAG to its
 * window, where DragMessage turns it into DragOver and DragDrop. The answer to DragOver picks the
 * cursor and decides whether a drop counts. At the end the drag object's Finished reports the
 * outcome to the source.
 */
#include "ui/framework/core/ControlDrag.h"

#include "ui/framework/App.h"

namespace {

// The one drag that may be going on.
struct TDrag {
  TControl* SourceControl = nullptr;  // that started it
  TDragObject* Object = nullptr;
  std::unique_ptr<TDragObject> OwnObject;  // made here, when the control gave none
  TControl* Target = nullptr;              // under the mouse, if it takes part
  HWND Window = nullptr;                   // of the target
  POINT Origin, Point;                     // on the screen
  HCURSOR CursorBefore = nullptr;
  HWND CaptureWindow = nullptr;
  bool Started = false;  // at once, or once the mouse had moved far enough
} drag;

// Without a target the answer is 0, which callers read as a refusal. The record can live on the
// stack because SendMessage returns only after the window has handled it.
LRESULT SendDragMessage(TDragMessage what) {
  if (!drag.Target) return 0;
  TDragRecord record{drag.Point, drag.Object, drag.Target};
  return SendMessage(drag.Window, CM_DRAG, what, reinterpret_cast<LPARAM>(&record));
}

void DragMoveTo(POINT pos) {
  // Once started, a drag stays started, even if the mouse comes back to its origin.
  if (!drag.Started && !DragThresholdExceeded(drag.Origin, pos)) return;
  drag.Started = true;
  const HWND window = WindowFromPoint(pos);
  TControl* target = nullptr;
  if (window) {
    TDragRecord record{pos, drag.Object, nullptr};
    target = reinterpret_cast<TControl*>(SendMessage(window, CM_DRAG, dmFindTarget, reinterpret_cast<LPARAM>(&record)));
  }
  if (target != drag.Target) {
    // Sent before drag.Point changes, so the old target gets the last position it was told of, not
    // one outside it.
    SendDragMessage(dmLeave);
    drag.Target = target;
    drag.Window = window;
    drag.Point = pos;
    SendDragMessage(dmEnter);
  }
  drag.Point = pos;
  const bool accepted = SendDragMessage(dmMove);
  if (drag.Object) SetCursor(App->GetCursor(drag.Object->GetDragCursor(accepted, pos.x, pos.y)));
}

void ReleaseMouse() {
  drag.SourceControl = nullptr;
  if (drag.CaptureWindow) DeallocateUtilWindow(std::exchange(drag.CaptureWindow, nullptr));
  SetCursor(drag.CursorBefore);
}

void DragFinish(bool drop) {
  ReleaseMouse();
  POINT point = drag.Target ? drag.Target->ScreenToClient(drag.Point) : POINT{};
  // The reply to dmLeave is the target's last word: a drop counts only if the drag had started,
  // the target still accepts and the caller wants it. Leave is sent even when drop is false.
  const bool accepted = drag.Started && SendDragMessage(dmLeave) && drop;
  if (!accepted) drag.Point = point = {};
  SendDragMessage(accepted ? dmDrop : dmCancel);
  // The record is emptied before Finished runs, so a handler that calls AbortDrag finds no object
  // to finish again. The local ownObject keeps an object made here alive until Finished has
  // returned.
  TDragObject* object = std::exchange(drag.Object, nullptr);
  const auto ownObject = std::move(drag.OwnObject);
  TControl* target = std::exchange(drag.Target, nullptr);
  if (object) object->Finished(target, point.x, point.y, accepted);
}

bool DragWindowMethod(TWndMessage& message) {
  if (message.Msg == WM_MOUSEMOVE || message.Msg == WM_LBUTTONUP) {
    // Asked from the system in screen coordinates, because those in the message are relative to
    // the utility window.
    POINT pos;
    GetCursorPos(&pos);
    if (message.Msg == WM_MOUSEMOVE) {
      DragMoveTo(pos);
    } else {
      DragFinish(true);
    }
    return true;
  }
  if (message.Msg == WM_CANCELMODE) {
    DragFinish(false);
    return true;
  }
  return false;
}

}  // namespace

void TDragObject::BeginDrag(bool immediate) {
  drag.Object = this;
  drag.Target = nullptr;
  GetCursorPos(&drag.Origin);
  drag.CursorBefore = GetCursor();
  drag.Started = immediate;
  drag.CaptureWindow = AllocateUtilWindow(DragWindowMethod);
  SetCapture(drag.CaptureWindow);
  // Finds the target and sets the cursor at once, without waiting for the first mouse move.
  if (immediate) DragMoveTo(drag.Origin);
}

int TDragControlObject::GetDragCursor(bool accepted, int, int) { return accepted ? Control->DropCursor : int{crNo}; }

void TDragControlObject::Finished(TControl* target, int x, int y, bool accepted) {
  Control->DoEndDrag(accepted ? target : nullptr, x, y);
}

void TControl::BeginDrag(bool immediate) {
  if (drag.SourceControl) return;
  // Set before any handler runs, so that a nested BeginDrag returns at once. A handler that aborts
  // clears it again, which the check below notices.
  drag.SourceControl = this;
  TControlWatch watch(this);
  // The control gets its button release now, since the capture is about to move and the real one
  // will go to the utility window.
  if (StateFlags & stLeftButtonDown) Perform(WM_LBUTTONUP, 0, PointToLParam(GetMousePosInControl(*this)));
  if (watch.Gone() || drag.SourceControl != this) return;
  TDragObject* object = nullptr;
  DoStartDrag(object);
  if (!object) {
    drag.OwnObject = std::make_unique<TDragControlObject>(this);
    object = drag.OwnObject.get();
  }
  object->BeginDrag(immediate);
}

void TControl::EndDrag(bool drop) {
  if (Dragging()) DragFinish(drop);
}

bool TControl::Dragging() const { return drag.SourceControl == this; }

void AbortDrag() {
  // Before an object exists there is nothing to finish; clearing the source then is what stops a
  // BeginDrag still under way.
  if (drag.Object) DragFinish(false);
  drag.SourceControl = nullptr;
}

bool DragThresholdExceeded(POINT start, POINT pos) {
  // Either axis is enough: with SM_CXDRAG at 4 and a start at x = 100, 103 is still a click and
  // 104 a drag.
  return std::abs(pos.x - start.x) >= GetSystemMetrics(SM_CXDRAG) ||
         std::abs(pos.y - start.y) >= GetSystemMetrics(SM_CYDRAG);
}

void ForgetDragControl(const TControl* control) {
  if (drag.Target == control) drag.Target = nullptr;
  if (drag.SourceControl != control) return;
  // Finished is not called here, as it would run the end handler of a control that is being
  // destroyed.
  ReleaseMouse();
  drag.Object = nullptr;
  drag.OwnObject.reset();
  drag.Target = nullptr;
}

// ---- What a control does with the messages of a drag

void TWinControl::DragMessage(TWndMessage& message) {
  TDragRecord& record = *message.Object<TDragRecord>();
  switch (message.WParam) {
    case dmFindTarget: {
      TControl* child = ControlAtPos(ScreenToClient(record.Pos), false);
      // Where no child lies under the point, the window's own control is the target.
      message.Result = reinterpret_cast<LRESULT>(child ? child : static_cast<TControl*>(this));
      return;
    }
    case dmEnter:
    case dmLeave:
    case dmMove:
    case dmDrop: {
      TControl& target = *record.Target;
      const POINT point = target.ScreenToClient(record.Pos);
      TPersistent* source = record.Source;
      // Handlers get the dragged control itself as source, not the object wrapped around it.
      if (auto* object = dynamic_cast<TDragControlObject*>(record.Source)) source = object->Control;
      if (message.WParam == dmDrop) {
        target.DragDrop(source, point.x, point.y);
      } else {
        bool accept = false;
        // The cast needs TDragState to number enter, leave and move as TDragMessage does.
        target.DragOver(source, point.x, point.y, static_cast<TDragState>(message.WParam), accept);
        message.Result = accept;
      }
      return;
    }
  }
}

void TControl::DragDrop(TPersistent* source, int x, int y) { Fire(OnDragDrop, this, source, x, y); }
void TControl::DoStartDrag(TDragObject*& object) { Fire(OnDragStart, this, object); }
void TControl::DoEndDrag(TControl* target, int x, int y) { Fire(OnEndDrag, this, target, x, y); }
void TControl::DragOver(TPersistent* source, int x, int y, TDragState state, bool& accept) {
  // A control without a handler refuses; one with a handler accepts unless the handler sets accept
  // to false.
  accept = static_cast<bool>(OnDragOver);
  Fire(OnDragOver, this, source, x, y, state, accept);
}
