// Owns the two toolbar layouts and the menu that drops down from a button of a bar. What stands in that menu is said in
// ToolbarMenus.cpp.
#pragma once

#include <memory>

#include "commands/toolbars/ToolbarSettings.h"

class TControl;
class TPopupMenu;

class TToolbarManager {
 public:
  TToolbarManager();
  ~TToolbarManager();

  TToolbarSettings BandedLayout{TToolbarSettings::Banded}, ClassicLayout{TToolbarSettings::Classic};
  TToolbarSettings& CurrentSettings();  // of the mode in the view options
  int Revision = 0;                     // counts the calls of ApplyToolbarLayout
  void Load(TSettingsStorage& storage);
  void Save(TSettingsStorage& file) const;  // into its open section

  // Shows the menu or the palette of the button's command (its Tag) below it; returns when that has closed.
  void DropDown(TControl& button);
  TControl* OpenMenuButton = nullptr;  // meanwhile
  void FreeMenu();                     // before the main window goes

 private:
  std::unique_ptr<TPopupMenu> menu_;  // the one opened last: the chosen entry's click arrives after it has closed
};

TToolbarManager& GetToolbarManager();
// At the start, after the options: reads the layouts, and has them written with the settings.
void LoadToolbarSettings();
// After a change of the current layout: builds the bars anew, at once, and all that takes its sizes from them.
void ApplyToolbarLayout();
