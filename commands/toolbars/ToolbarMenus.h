// What opens below the buttons of the toolbars. `button` is the button's place on the screen.
#pragma once

#include "foundation/managers/Formats.h"
#include "ui/framework/menus/Menus.h"

class TDoc;

// What those who fill a menu are told.
struct TDropDownCall {
  int Command;
  TDoc& Doc;
  RECT Button;
};

// --- Menus and lists (ToolbarMenus.cpp)
std::unique_ptr<TPopupMenu> BuildDropDown(int command, const RECT& button);
TMenuItem& AddMenuEntry(TMenuItem& holder, std::string_view caption, std::function<void()> click);

// --- Colours of highlight, text, underline and cells (ToolbarColors.cpp)
bool HasColorPalette(int command);
void DropDownColors(int command, const RECT& button);  // returns when the palette has closed
TDocColor GetButtonColor(int command);                 // the one in use; unset when it is mixed
