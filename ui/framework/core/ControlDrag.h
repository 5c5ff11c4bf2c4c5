// Dragging one control of the program onto another. Texts and files that come from or go to other programs are not
// dragged this way.
#pragma once

#include "ui/framework/core/Control.h"

// What is being dragged.
class TDragObject : public TPersistent {
 public:
  virtual int GetDragCursor(bool accepted, int x, int y) { return accepted ? crDragText : crNo; }
  virtual void Finished(TControl* target, int x, int y, bool accepted) {}
  // Starts at once, or when the mouse has moved far enough for it not to be a click.
  void BeginDrag(bool immediate);
};

class TDragControlObject : public TDragObject {
 public:
  explicit TDragControlObject(TControl* control) : Control(control) {}
  int GetDragCursor(bool accepted, int x, int y) override;
  void Finished(TControl* target, int x, int y, bool accepted) override;

  TControl* const Control;
};

// lParam of CM_DRAG; wParam says what happens.
enum TDragMessage { dmEnter, dmLeave, dmMove, dmDrop, dmCancel, dmFindTarget };
struct TDragRecord {
  POINT Pos;  // on the screen
  TDragObject* Source;
  TControl* Target;
};

void AbortDrag();
// It is being destroyed: as target it drops out, as source it ends the drag.
void ForgetDragControl(const TControl* control);
// Far enough from the press to be a drag.
bool DragThresholdExceeded(POINT start, POINT pos);
