// Menus of commands. The entries of a menu carry the numbers of commands (TMenuItem::Tag); here they get their keys,
// pictures and clicks, and before they show what can be done now, what is on, and captions that tell the state.
#pragma once

class TMenu;
class TMenuItem;

void PrepareMenu(TMenu& menu);  // once, after it was loaded
void UpdateMenu(TMenu& menu);   // before it shows; the menu bar with each refresh of the interface
void RemoveRedundantSeparators(TMenuItem& holder);

// The lists inside the main menu, after what they show has changed: open windows and recent documents.
void RebuildDocumentMenus(TMenu& menu);
