// Menus built from the program's resources, and the context menu that joins several of them.
//
// A menu is a text, resources/menus/NAME.menu: one line for each entry, deeper lines are its sub-menu.
//
//   # A comment.
//   &Fichier                         a caption; "-" is a separator line, "?" a text that the program sets later
//     180 Enre&gistrer               with the command that it runs (TMenuItem::Tag)
//     3370 Options de colla&ge
//       @PASTEOPTIONS                the entries of another menu
#pragma once

#include <map>
#include <memory>

#include "ui/framework/menus/Menus.h"

void LoadMenuResource(TMenu& menu, std::string_view name);
void BuildMenu(TMenuItem& holder, std::string_view text);

// Sub-items are searched before the item that holds them, from the last to the first.
TMenuItem* FindMenuItemByCommand(TMenu& menu, intptr_t command);
void CopyMenuItemInto(TMenuItem& dest, const TMenuItem& source);

// Context menus that are loaded once, by name. They must not outlive StopMenus, which frees them.
extern std::map<std::string, std::unique_ptr<TPopupMenu>> KeptMenus;
void FreeKeptMenus();

// Shows one menu made of copies of several; null stands for a separator line. keepFree is not covered.
void ShowCommandPopup(int x, int y, const std::vector<TPopupMenu*>& menus, const RECT* keepFree = nullptr);
