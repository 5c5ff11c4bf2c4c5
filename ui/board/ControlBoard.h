// The control board: a panel beside the documents that shows one of its panes at a time. It has a header, a tab for
// each pane, the pane's page (BoardPage.h), and a bar with the page's commands. What it shows stands in the view
// options (Panes.h): commands change those, and the boards follow at the next update of the interface. A board that is
// too low for its page scrolls, and keeps what has the focus in sight.
#pragma once

#include "ui/board/BoardPage.h"

class TCommandBar;
class TScrollBarEx;
class TSpeedButton;

class TControlBoard : public TCustomControl {
 public:
  TControlBoard(TWinControl* mainForm, int index);
  ~TControlBoard() override;

  const int BoardIndex;
  TCommandBar *const TabBar, *const PageCommandBar;

  void Refresh(TDoc& doc);           // shows it, as the options want it
  void Withdraw();                   // hides it
  void ScrollTo(TControl& control);  // of its page, or of the bar below it

  TWheelKind GetWheelKind() const override;
  void ScrollByWheel(int direction, int lines, bool page) override;

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void AddHeaderButton(std::string hint, void (*draw)(HDC dc, const RECT& box), std::function<void()> click);
  TPopupMenu* GetPopupMenu() override;
  void TakePlace();
  void Layout();
  int LayoutTabs();
  void ShowPage(TPane pane);
  void HidePage();

  std::vector<TSpeedButton*> buttons_;  // of the header, from the right
  TBoardPage* page_ = nullptr;
  TScrollBarEx* const scroller_;
  RECT contents_{};  // where the rest is placed: it begins above the board when that is scrolled
  RECT card_{};      // round the page and its title

  struct TArrangement {  // what the layout was made for
    std::vector<TPane> Panes;
    TPane Current = PaneCount;
    int Width = 0, Height = 0, Button = 0, Gap = 0, LeastPage = 0, Scrolled = 0;
    bool OnTheRight = false;
    bool operator==(const TArrangement&) const = default;
  } arranged_;
};

TControlBoard* GetControlBoard(int index = 0);  // null while it isn't shown
int ControlBoardMinWidth();

// --- For the main window
void UpdateControlBoards(TWinControl& mainForm, TDoc* doc);  // a step of the update of the interface
bool BoardPagesWantSteps();
bool StepBoardPages(TDoc& doc);  // true while there is more to do
