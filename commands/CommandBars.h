// The toolbars under the menu bar of the main window: rows of buttons and boxes that run commands and show their state.
// What stands on them is said in resources/commands/Toolbars.txt.
#pragma once

#include "commands/Commands.h"
#include "foundation/managers/Formats.h"
#include "ui/framework/CustomControl.h"
#include "ui/framework/Menus.h"

// A flat button with the picture of a command (its Tag), or with an arrow that opens a menu.
class TCommandBarButton : public TGraphicControl {
  PUBLISHED(TCommandBarButton)

 public:
  enum TFace : uint8_t { bfCommand, bfMenuArrow, bfMore };
  explicit TCommandBarButton(TWinControl* bar, int command, TFace face = bfCommand);

  void UpdateState();
  const TFace Face;

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void PaintColor(const RECT& image);
  TCheckState check_ = csOff;
  TDocColor toolColor_ = 0;  // of the line below the pictures of highlight and font colour
  bool hot_ = false;
};

class TCommandBarBand : public TCustomControl {
  PUBLISHED(TCommandBarBand)

 public:
  explicit TCommandBarBand(TWinControl* form);  // lies at its top

  // With each refresh of the interface.
  void UpdateStates();
  // Opens the list or menu that belongs to a command, as if the user had clicked there.
  void DropDown(int command);
  // The button or box of a command, also one that has no room now; null when there is none.
  TControl* FindItem(int command) const;

  void SetBounds(int left, int top, int width, int height) override;

 protected:
  void Paint() override;

 private:
  struct TItem {
    TControl* Control;
    int Category;
    int Gap;  // in front of it
  };
  struct TRow {
    std::vector<TItem> Items;
    std::vector<std::pair<int, int>> InMenu;  // category, command
    TCommandBarButton* More = nullptr;
  };
  void Load();
  void AddItem(TRow& row, int category, int command, int gap);
  void PlaceItems();
  void OpenMenu(TControl& below, std::unique_ptr<TPopupMenu> menu);
  std::unique_ptr<TPopupMenu> MakeMoreMenu(const TRow& row);

  std::vector<TRow> rows_;
  std::unique_ptr<TPopupMenu> menu_;  // the one opened last: its commands arrive after it has closed
};
