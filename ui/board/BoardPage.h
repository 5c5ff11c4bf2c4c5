// What a pane of the control board shows. There is one page of each class: it is made when its pane is first shown, and
// goes to whichever board shows it. A page's file ends with a function that InstallBoard.h calls:
//
//   void InstallBookmarksPage() {
//     RegisterPage(pnBookmarks, NewPage<TBookmarksPage>, {cmNewBookmarkOnBoard, cmRenameBookmark, …});
//     AddCommands(commands);  // they find the page with ShownPage<TBookmarksPage>(pnBookmarks)
//   }
#pragma once

#include <map>

#include "commands/CommandHost.h"
#include "formats/Document.h"
#include "ui/board/Panes.h"
#include "ui/framework/core/CustomControl.h"

class TControlBoard;

// Its colour is that of fields (Look().Field), and its controls need no frames: the board draws one round the page.
// Tab also leads to its buttons, and to those of the bar below it: they have no windows, so the page has the focus for
// them, and is a tab stop while one of them can be pressed.
class TBoardPage : public TCustomControl {
 public:
  explicit TBoardPage(TComponent* owner);
  ~TBoardPage() override;

  // At every update of the interface, so after every key: compare first, and leave what takes long to Step. It isn't
  // called while the document previews a place.
  virtual void Refresh(TDoc& doc) = 0;
  virtual void LayoutControls(int width, int height) {}  // when the size has changed
  virtual void ApplyColorMode() {}                       // Look() has changed; a Refresh follows
  virtual void Leave() {}                                // it is no longer shown
  virtual int GetLeastHeight() const;                    // a lower board scrolls

  // A little of the work that was asked for, once the user has paused. True while there is more.
  virtual bool Step(TDoc& doc) { return false; }
  void RequestSteps();
  bool WantsSteps = false;

  std::vector<int> Rules;  // the heights at which lines part its controls
  void FollowScale();      // before its controls are laid out: they get the size of the desktop's scale
  void FollowButtons();    // after they have changed

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;
  void Notification(TComponent* component, TComponentOperation operation) override;

 private:
  TControlBoard* GetBoard() const;
  std::vector<TControl*> GetButtons() const;                          // line by line
  TControl* NextButton(const TControl* current, bool forward) const;  // that can be pressed; null for none
  void ChooseButton(TControl* button);
  void ShowChosen(bool focused);
  bool TakesKey(WORD key);  // while it has the focus

  TControl* chosen_ = nullptr;  // the one that has the focus, or had it last
  int scaledFor_;               // pixels per inch
};

using TPageFactory = TBoardPage* (*)(TComponent* owner);
void RegisterPage(TPane pane, TPageFactory create, std::vector<int> commands = {});  // those of the bar below it
bool HasPage(TPane pane);                                                            // it is registered
const std::vector<int>& CommandsOfPage(TPane pane);
template <class T>
TBoardPage* NewPage(TComponent* owner) {
  return new T(owner);
}
TBoardPage& EnsurePage(TPane pane, TComponent* owner);

TBoardPage* FindPage(TPane pane);  // null before it was first shown
template <class T = TBoardPage>
T* ShownPage(TPane pane) {  // null unless it is on the screen
  TBoardPage* page = FindPage(pane);
  return page && page->GetVisible() ? static_cast<T*>(page) : nullptr;
}

// Makes the pane the current one of its board. Switches the boards on, and the pane, when they are off.
void ShowPaneOnItsBoard(TPane pane);

void FocusDocument();       // the keys go to the active document again
bool WantsHoverPreviews();  // the user has them on, and the mouse is only passing
COLORREF BoardStripeColor();
TPopupMenu* NewCommandMenu(TComponent* owner, std::string_view name);  // of resources/menus

// What a page remembers of each open document.
template <class T>
class TPerDocument {
 public:
  T& operator[](const TDoc& doc) {
    if (!states_.contains(doc.Serial)) ForgetClosed();
    return states_[doc.Serial];
  }

 private:
  void ForgetClosed() {
    const TList<TDoc*>& docs = CommandHost.Documents();
    std::erase_if(states_, [&](const auto& state) {
      return std::none_of(docs.begin(), docs.end(), [&](TDoc* doc) { return doc->Serial == state.first; });
    });
  }
  std::map<int32_t, T> states_;
};
