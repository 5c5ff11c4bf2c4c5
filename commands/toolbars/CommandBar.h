// One toolbar: the buttons and boxes of a list of commands, in rows. What finds no room goes to its overflow, which
// opens while the mouse rests on the bar. Its Tag is the index of the toolbar.
#pragma once

#include <climits>
#include <span>

#include "commands/toolbars/ToolbarSettings.h"
#include "ui/framework/core/CustomControl.h"

class TExtCommandBarForm;

class TCommandBar : public TCustomControl {
  PUBLISHED(TCommandBar)

 public:
  TCommandBar(TWinControl* parent, int toolbar);

  // Makes the controls anew and takes the size for them. A single row without an overflow grows instead of wrapping.
  static constexpr int AnyRows = INT_MAX;
  void Populate(std::span<const int> commands, int rows, int width);
  int GetIndex() const { return static_cast<int>(Tag); }
  int GetUsedWidth() const;
  bool HasOverflow = false;

  // --- While the toolbars are customised (ToolbarEditing.h)
  bool IsCommandList = false;  // of the dialog: no arrows, and every entry is a plain item
  bool RightSide = false;      // it grows to the left
  int FirstListIndex = 0;      // of its first entry, in the toolbar's list
  int GetCursorAt(int x, int y) override;

  // --- These include the overflow
  void UpdateButtonStates();
  bool HasItem(int command) const;
  TControl* FindItem(int command);  // the button, not its arrow
  bool HasFocusInside() const;
  bool HasOpenMenu() const;  // or list

  void BeginHover();         // the mouse came to another control, or left one
  int GetHoverTime() const;  // milliseconds since then

  // --- The overflow
  void OpenOverflow();
  void CloseOverflow();
  void TrackOverflow();  // follows the mouse for as long as something is about to open or close
  bool IsOverflowOpen() const;
  TExtCommandBarForm* GetOpenOverflow() const { return IsOverflowOpen() ? overflow_ : nullptr; }
  TCommandBar* OwnerBar = nullptr;  // of the bar inside an overflow

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;
  void Notification(TComponent* component, TComponentOperation operation) override;

 private:
  int GetItemWidth(int entry);
  void AddItem(int entry, int listIndex, int left, int top, int width);
  TExtCommandBarForm& GetOverflow();
  bool IsMouseInside();
  bool StepOverflow();

  std::vector<int> hidden_;                 // the commands of the overflow
  TExtCommandBarForm* overflow_ = nullptr;  // made when it is first needed
  int ticks_ = 0;                           // since the overflow was asked to open or close
  POINT mouseLeft_{-1, -1};                 // while a menu of the bar was last open
  uint64_t hoverStart_ = 0;
  bool painter_ = false;  // the boxes are framed for the format painter
};

RECT GetBoundsOnScreen(TControl& control);
