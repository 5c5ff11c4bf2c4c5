// What a document asks of the window that shows it. The window of the program implements it, and so does the stand-in
// of the tests, which paints into a picture. A document without a window is never asked.
#pragma once

#include <cstdint>

#include "platform/Types.h"

class TDocWindow {
 public:
  virtual ~TDocWindow() = default;

  // The part of the window that shows text, without rulers and scroll bars, in its client coordinates.
  virtual RECT GetTextViewRect() const = 0;
  virtual HDC GetDrawingDC() = 0;  // of the whole client area
  virtual void ReleaseDrawingDC(HDC dc) = 0;
  // Moves what the text view shows, and marks as invalid what comes to light.
  virtual void ScrollContents(int dx, int dy) = 0;
  virtual void PaintOver(HDC dc) {}  // what belongs to the window and lies on the text
  virtual void UpdateNow() {}        // paints at once what is invalid
  virtual void UpdateScrollBars() {}
  virtual void UpdateRulers() {}
  virtual void UpdateSize() {}                        // the surface has another size, or the bars came or went
  virtual int GetOverlayHeight() const { return 0; }  // of toolbars that come out over the top of the text view
  virtual void HeaderEntered() {}
  virtual bool IsSplit() const { return false; }
  virtual void SyncSplitPane() {}  // a link is about to be followed: perhaps in the other pane

  // The caret of the system, which blinks. Its picture and place are the document's.
  virtual bool HasFocus() const { return false; }
  virtual bool IsActive() const { return false; }  // its document is the active one
  virtual void DestroyCaret() {}
  virtual void CreateCaret(HBITMAP picture) {}
  virtual void PlaceCaret(int x, int y) {}  // client coordinates
  virtual void UpdateCaretVisibility() {}
  virtual void RecreateCaret() {}
  virtual void HideCaretMarks() {}  // what was drawn by inverting pixels goes before a paint
  virtual bool IsOvertyping() const { return false; }

  virtual bool IsUserDragging() const { return false; }  // text, objects, edges or rulers
  virtual bool IsUserDraggingText() const { return false; }
  virtual bool IsMouseSelecting() const { return false; }
  virtual void SelectionMoved() {}  // pop-ups of typing go, a selection was made
};
