// Menus of commands. The entries of a menu carry the numbers of commands (TMenuItem::Tag); here they get their keys,
// pictures and clicks, and before they show what can be done now, what is on, and captions that tell the state.
#pragma once

#include <string>

class TDoc;
class TMenu;
class TMenuItem;

enum TMenuPlace { mpMenuBar, mpContext, mpBelowButton };

void PrepareMenu(TMenu& menu);  // once, after it was loaded. The menus of a menu bar then update themselves
void UpdateMenu(TMenu& menu, TMenuPlace place = mpContext);  // before it shows
void RemoveRedundantSeparators(TMenuItem& holder);

// What undo or redo would do next: "la mise en forme de la police". Empty when there is nothing.
std::string GetUndoName(const TDoc* doc, bool redo);
