// A window in two panes. One is live: the document's own view. The other is a picture, painted from time to time by
// lending the document that pane's view mode, zoom, place and selection. Using the picture exchanges the two.
#pragma once

#include <memory>

#include "platform/Types.h"

class TBitmap;
class TControl;
class TDocForm;

class TSplitView {
 public:
  explicit TSplitView(TDocForm& form);
  ~TSplitView();

  static constexpr int Whole = 10000;
  bool IsOn() const { return resting_ != nullptr; }
  bool IsSideBySide() const { return sideBySide_; }
  int GetRatio() const { return ratio_; }  // the share of the first pane

  void Toggle();
  void SetSideBySide(bool value);
  void SetRatio(int ratio);
  void SwapPanes();                     // their places
  void SwitchPane(bool keepSelection);  // the other one becomes live

  struct TAreas {
    RECT Active{}, Bar{}, Inactive{};
  };
  TAreas Divide(const RECT& client) const;
  bool IsInInactivePane(POINT point, int inset = 0) const;

  // --- For the window
  void PlaceControls();
  void LayoutChanged();
  void Idle();     // sets the timer when the picture is out of date
  void Refresh();  // paints it anew, unless the document is busy

 private:
  struct TPaneView;
  class TPane;
  class TBar;

  void Show(const TPaneView& view);
  void PaintLiveView();
  void PaintRestingView();
  bool NeedsRewrap() const;
  void Rearranged();

  TDocForm& form_;
  bool sideBySide_ = false, secondActive_ = false;
  int ratio_ = Whole / 2;
  std::unique_ptr<TPaneView> resting_;
  std::unique_ptr<TBitmap> picture_;  // as large as the window
  bool misplaced_ = false;            // it shows the pane as that lay before
  bool timerRuns_ = false;
  TControl *pane_ = nullptr, *bar_ = nullptr;
};
