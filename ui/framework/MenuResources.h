// Menus built from the program's resources (resources/menus), and the context menu that joins several of them.
#pragma once

#include "ui/framework/Menus.h"

// Fills a menu from the resource of that name. Its items carry their command ids in Tag; captions "?" are set later.
void LoadMenuResource(TMenu& menu, std::string_view name);
// The same from a resource's bytes. True when the resource held entries below one of the shared sub-menus, which are
// dropped. Damaged data raise Exception.
bool BuildMenuFromData(TMenu& menu, std::string_view data);

// Sub-items are searched before the item that holds them, from the last to the first.
TMenuItem* FindMenuItemByCommand(TPopupMenu& menu, intptr_t command);
void CopyMenuItemInto(TMenuItem& dest, const TMenuItem& source);

// Shows one menu made of copies of several; null stands for a separator line. keepFree is not covered.
void ShowCommandPopup(int x, int y, const std::vector<TPopupMenu*>& menus, const RECT* keepFree = nullptr);
