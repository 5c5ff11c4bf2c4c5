// Menus: trees of entries behind handles, the menu bar of a window, and popup menus.
// The layer places the entries, runs the menu by mouse and keyboard and draws background and border; the entries
// themselves are drawn by the program (MFT_OWNERDRAW) or plainly by the layer.
#pragma once

#include "platform/Types.h"

// State and kind of an entry, as GetMenuState, CheckMenuItem and EnableMenuItem use them
constexpr UINT MF_ENABLED = 0x0000, MF_GRAYED = 0x0001, MF_DISABLED = 0x0002, MF_UNCHECKED = 0x0000;
constexpr UINT MF_CHECKED = 0x0008, MF_POPUP = 0x0010, MF_HILITE = 0x0080;
constexpr UINT MF_BYCOMMAND = 0x0000, MF_BYPOSITION = 0x0400;

// MENUITEMINFOW::fMask
constexpr UINT MIIM_STATE = 0x01, MIIM_ID = 0x02, MIIM_SUBMENU = 0x04, MIIM_TYPE = 0x10, MIIM_DATA = 0x20;
// MENUITEMINFOW::fType
constexpr UINT MFT_STRING = 0x0000, MFT_MENUBARBREAK = 0x0020, MFT_MENUBREAK = 0x0040, MFT_OWNERDRAW = 0x0100;
constexpr UINT MFT_SEPARATOR = 0x0800;
// MENUITEMINFOW::fState
constexpr UINT MFS_ENABLED = 0x0000, MFS_GRAYED = 0x0003, MFS_DISABLED = 0x0003, MFS_CHECKED = 0x0008;
constexpr UINT MFS_HILITE = 0x0080, MFS_DEFAULT = 0x1000;

struct MENUITEMINFOW {
  UINT fMask = 0, fType = 0, fState = 0, wID = 0;
  HMENU hSubMenu = nullptr;
  uintptr_t dwItemData = 0;
  std::u16string dwTypeData;  // the text, kept for owner-drawn entries too
};

HMENU CreateMenu();
HMENU CreatePopupMenu();
// Destroys the submenus too.
bool DestroyMenu(HMENU menu);
bool IsMenu(HMENU menu);

// An item beyond the last position appends.
bool InsertMenuItemW(HMENU menu, UINT item, bool byPosition, const MENUITEMINFOW* info);
// A submenu stays alive. flags: MF_BYCOMMAND or MF_BYPOSITION, here and below.
bool RemoveMenu(HMENU menu, UINT item, UINT flags);
// Return the state before, or -1 when there is no such entry.
int CheckMenuItem(HMENU menu, UINT item, UINT flags);
int EnableMenuItem(HMENU menu, UINT item, UINT flags);

int GetMenuItemCount(HMENU menu);
// MF_ flags; for a submenu MF_POPUP, with the count of its entries in the high byte of the low word. -1: no such entry.
UINT GetMenuState(HMENU menu, UINT item, UINT flags);
HMENU GetSubMenu(HMENU menu, int position);

// The brush behind the entries, for the menu and all its submenus.
constexpr DWORD MIM_BACKGROUND = 0x00000002, MIM_APPLYTOSUBMENUS = 0x80000000;
struct MENUINFO {
  DWORD fMask = 0;
  HBRUSH hbrBack = nullptr;
};
bool SetMenuInfo(HMENU menu, const MENUINFO* info);

// The menu bar of a top-level window.
HMENU GetMenu(HWND window);
bool SetMenu(HWND window, HMENU menu);
bool DrawMenuBar(HWND window);

constexpr UINT TPM_RIGHTBUTTON = 0x0002, TPM_CENTERALIGN = 0x0004;
constexpr UINT TPM_RIGHTALIGN = 0x0008, TPM_VCENTERALIGN = 0x0010, TPM_BOTTOMALIGN = 0x0020;
constexpr UINT TPM_VERTICAL = 0x0040, TPM_NONOTIFY = 0x0080, TPM_RETURNCMD = 0x0100;
// The part of the screen that the menu leaves free: it moves above or below it with TPM_VERTICAL, else beside it.
struct TPMPARAMS {
  RECT rcExclude;
};

// Runs a popup menu until the user has chosen or given up; the messages go to `window`, the choice as a posted
// WM_COMMAND. With TPM_RETURNCMD the chosen id is returned instead, else true. Only one menu runs at a time: a second
// call fails.
int TrackPopupMenuEx(HMENU menu, UINT flags, int x, int y, HWND window, const TPMPARAMS* params);
// Closes the running menu without a choice.
bool EndMenu();
