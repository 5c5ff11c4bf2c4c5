// The menus that open below buttons of the toolbars.
#pragma once

#include "ui/framework/Menus.h"

bool HasButtonMenu(int command);
std::unique_ptr<TPopupMenu> MakeButtonMenu(int command);

// An entry with a command's name and picture; PrepareMenu gives it the rest.
void AddCommandItem(TMenuItem& holder, int command);
