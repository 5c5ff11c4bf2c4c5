// A ruler of a document window, above the text or beside it. It is painted only when what it shows has changed.
//
// RulerState.h is what it shows, RulerFace.h how that looks, RulerDrag.h what dragging does to it. A drag is one of the
// window's works: the window holds the mouse, scrolls, and gives up on Escape.
#pragma once

#include "ui/docwindow/rulers/RulerDrag.h"
#include "ui/framework/forms/Hints.h"

class TDocForm;

class TRuler : public TCustomControl {
 public:
  TRuler(TDocForm& form, bool vertical);

  const bool Vertical;
  void Refresh();  // looks at the document
  const TRulerState& GetState() const { return state_; }

  // --- For the window, during a drag. Points are the window's.
  void DragTo(POINT point);
  void Drop();
  void CancelDrag();
  POINT GetOvershoot(POINT point) const;  // how far beyond its ends, where scrolling would show more of the page

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Press(POINT point);
  void DoubleClick(POINT point);
  void Hover(POINT point);
  void ShowHint(THintInfo& info, LRESULT& refused);
  void ShowNewTab(int32_t position);
  int32_t GetNewTabPos(POINT point) const;  // Unset where a click adds none
  void AddTab(POINT point);
  void ShowFeedback();

  TDocForm& form_;
  TRulerState state_;
  TRulerMarks marks_;
  std::unique_ptr<TRulerDrag> drag_;
  int grab_ = 0;  // of the mouse from the exact line
  std::unique_ptr<THintWindow> dragHint_;
};
