// The desktop's window behind a top-level window: it shows the window's image and records what the desktop reports.
// None of the program's code runs from here (except drop targets, which must answer at once): the queue takes the
// records.
#pragma once

#include <QBackingStore>
#include <QWindow>

#include "platform/gdi/Surface.h"
#include "platform/user/Window.h"

class DesktopWindow : public QWindow {
 public:
  explicit DesktopWindow(::Window& window);
  ~DesktopWindow() override;

  Surface Image;  // of the whole window
  void ResizeImage(QSize size);
  void Drawn(const QRegion& region);  // it is to be shown
  void Present();                     // copies what was drawn to the screen
  void Reorder(bool toFront);
  void Place(const ::Window& window);
  void Appear(const ::Window& window);
  void FollowOwner(const ::Window& window);
  void ApplySizeLimits(::Window& window);
  void FollowUnit(const QRect& bounds);  // the same place in pixels of another size; these are the old ones
  bool IsPopup() const { return isPopup_; }
  QAccessibleInterface* accessibleRoot() const override;

 protected:
  bool event(QEvent* event) override;

 private:
  void RecordGeometry();
  void RecordKey(class QKeyEvent& event, bool down);
  void AnswerInputMethod(class QInputMethodQueryEvent& event);
  void DragOver(class QDropEvent& event, int stage);

  HWND handle_;
  QImage memory_;  // Image is its top left part, so that it can change its size in place
  QBackingStore store_;
  bool isPopup_ = false;
  QRect outdated_;               // the window's bounds, until it has taken those in the new pixels
  bool sizedByDesktop_ = false;  // it fills the screen, as the desktop last said
};

// Without a screen there is no order of windows, and the mouse can't be held.
bool IsHeadless();

// Shows on the screen all that was drawn since the last time.
void PresentWindows();
// The same for code that works for long without taking messages; not more often than the eye sees.
void PresentWhileBusy();
