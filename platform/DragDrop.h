// Drag and drop between windows of this program and with other programs.
#pragma once

#include "platform/Clipboard.h"
#include "platform/Types.h"

constexpr DWORD DROPEFFECT_NONE = 0, DROPEFFECT_COPY = 1, DROPEFFECT_MOVE = 2, DROPEFFECT_LINK = 4;

// What a window does with things dragged over it. `keys`: MK_ flags; `point`: on the screen; `effect`: on entry what
// the source allows, on return what a drop here would do.
class DropTarget {
 public:
  virtual ~DropTarget() = default;
  virtual void DragEnter(DataObject& data, DWORD keys, POINT point, DWORD& effect) = 0;
  virtual void DragOver(DWORD keys, POINT point, DWORD& effect) = 0;
  virtual void DragLeave() = 0;
  virtual void Drop(DataObject& data, DWORD keys, POINT point, DWORD& effect) = 0;
};

// The target stays the caller's, and must be revoked before it goes.
bool RegisterDragDrop(HWND window, DropTarget* target);
bool RevokeDragDrop(HWND window);

enum class DragAction { Continue, Drop, Cancel };

// Asked at every change of mouse or keys while a drag runs.
class DropSource {
 public:
  virtual ~DropSource() = default;
  virtual DragAction QueryContinueDrag(bool escapePressed, DWORD keys) = 0;
};

// Runs a drag that began with a button held. Returns the effect of the drop, DROPEFFECT_NONE when it was given up, or
// when another program did not take the data. Painting, timers and posted messages go on meanwhile.
DWORD DoDragDrop(DataObject& data, DropSource& source, DWORD allowedEffects);

// The simple form: the window gets WM_DROPFILES with the paths of dropped files.
void DragAcceptFiles(HWND window, bool accept);
