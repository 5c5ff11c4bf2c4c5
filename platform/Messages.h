// The numbers of the window messages, and the records that some of them carry.
// A message that has a number here is really sent; what the sender fills in stands beside the record.
#pragma once

#include "platform/Types.h"

// Life, place and state of a window
constexpr UINT WM_NULL = 0x0000, WM_CREATE = 0x0001, WM_DESTROY = 0x0002, WM_MOVE = 0x0003, WM_SIZE = 0x0005;
constexpr UINT WM_ACTIVATE = 0x0006, WM_SETFOCUS = 0x0007, WM_KILLFOCUS = 0x0008, WM_ENABLE = 0x000A;
constexpr UINT WM_SETREDRAW = 0x000B, WM_SETTEXT = 0x000C, WM_GETTEXT = 0x000D, WM_GETTEXTLENGTH = 0x000E;
constexpr UINT WM_PAINT = 0x000F, WM_CLOSE = 0x0010, WM_QUERYENDSESSION = 0x0011, WM_QUIT = 0x0012;
constexpr UINT WM_ERASEBKGND = 0x0014, WM_SYSCOLORCHANGE = 0x0015, WM_ENDSESSION = 0x0016, WM_SHOWWINDOW = 0x0018;
constexpr UINT WM_SETTINGCHANGE = 0x001A, WM_ACTIVATEAPP = 0x001C, WM_FONTCHANGE = 0x001D, WM_CANCELMODE = 0x001F;
constexpr UINT WM_SETCURSOR = 0x0020, WM_MOUSEACTIVATE = 0x0021, WM_CHILDACTIVATE = 0x0022, WM_GETMINMAXINFO = 0x0024;
constexpr UINT WM_DRAWITEM = 0x002B, WM_MEASUREITEM = 0x002C, WM_DELETEITEM = 0x002D, WM_COMPAREITEM = 0x0039;
constexpr UINT WM_SETFONT = 0x0030, WM_GETFONT = 0x0031, WM_WINDOWPOSCHANGING = 0x0046, WM_WINDOWPOSCHANGED = 0x0047;
constexpr UINT WM_NOTIFY = 0x004E, WM_HELP = 0x0053, WM_CONTEXTMENU = 0x007B;
constexpr UINT WM_GETICON = 0x007F, WM_SETICON = 0x0080;
// The frame of a window
constexpr UINT WM_NCCREATE = 0x0081, WM_NCDESTROY = 0x0082, WM_NCCALCSIZE = 0x0083, WM_NCHITTEST = 0x0084;
constexpr UINT WM_NCPAINT = 0x0085, WM_NCACTIVATE = 0x0086, WM_GETDLGCODE = 0x0087, WM_NCMOUSEMOVE = 0x00A0;
constexpr UINT WM_NCLBUTTONDOWN = 0x00A1, WM_NCLBUTTONUP = 0x00A2, WM_NCLBUTTONDBLCLK = 0x00A3;
constexpr UINT WM_NCRBUTTONDOWN = 0x00A4, WM_NCRBUTTONUP = 0x00A5, WM_NCRBUTTONDBLCLK = 0x00A6;
constexpr UINT WM_NCMBUTTONDOWN = 0x00A7, WM_NCMBUTTONUP = 0x00A8, WM_NCMBUTTONDBLCLK = 0x00A9;
// Keyboard. wParam: virtual key or UTF-16 unit; lParam: key data (repeat count, bit 29 Alt, bit 30 was down, bit 31
// release).
constexpr UINT WM_KEYFIRST = 0x0100, WM_KEYDOWN = 0x0100, WM_KEYUP = 0x0101, WM_CHAR = 0x0102, WM_DEADCHAR = 0x0103;
constexpr UINT WM_SYSKEYDOWN = 0x0104, WM_SYSKEYUP = 0x0105, WM_SYSCHAR = 0x0106, WM_SYSDEADCHAR = 0x0107;
constexpr UINT WM_KEYLAST = 0x0108;
// Commands, menus and timers
constexpr UINT WM_COMMAND = 0x0111, WM_SYSCOMMAND = 0x0112, WM_TIMER = 0x0113;
constexpr UINT WM_HSCROLL = 0x0114, WM_VSCROLL = 0x0115, WM_INITMENUPOPUP = 0x0117, WM_MENUSELECT = 0x011F;
constexpr UINT WM_MENUCHAR = 0x0120, WM_ENTERMENULOOP = 0x0211, WM_EXITMENULOOP = 0x0212;
constexpr UINT WM_CHANGEUISTATE = 0x0127, WM_UPDATEUISTATE = 0x0128, WM_QUERYUISTATE = 0x0129;
// Colours of controls: wParam the device context, lParam the control; the answer is the background's brush.
constexpr UINT WM_CTLCOLORMSGBOX = 0x0132, WM_CTLCOLOREDIT = 0x0133, WM_CTLCOLORLISTBOX = 0x0134;
constexpr UINT WM_CTLCOLORBTN = 0x0135, WM_CTLCOLORDLG = 0x0136, WM_CTLCOLORSCROLLBAR = 0x0137;
constexpr UINT WM_CTLCOLORSTATIC = 0x0138;
// Mouse. wParam: MK_ flags (the wheel's: turn in the high word); lParam: client point (the wheel's: screen point).
constexpr UINT WM_MOUSEFIRST = 0x0200, WM_MOUSEMOVE = 0x0200, WM_LBUTTONDOWN = 0x0201, WM_LBUTTONUP = 0x0202;
constexpr UINT WM_LBUTTONDBLCLK = 0x0203, WM_RBUTTONDOWN = 0x0204, WM_RBUTTONUP = 0x0205, WM_RBUTTONDBLCLK = 0x0206;
constexpr UINT WM_MBUTTONDOWN = 0x0207, WM_MBUTTONUP = 0x0208, WM_MBUTTONDBLCLK = 0x0209, WM_MOUSEWHEEL = 0x020A;
constexpr UINT WM_MOUSEHWHEEL = 0x020E, WM_MOUSELAST = 0x020E, WM_CAPTURECHANGED = 0x0215;
// Sent to the window that the mouse was over, when it leaves it.
constexpr UINT WM_MOUSELEAVE = 0x02A3;
// Parents, and windows within a frame
constexpr UINT WM_PARENTNOTIFY = 0x0210, WM_MDICREATE = 0x0220, WM_MDIDESTROY = 0x0221, WM_MDIACTIVATE = 0x0222;
constexpr UINT WM_MDIRESTORE = 0x0223, WM_MDINEXT = 0x0224, WM_MDIMAXIMIZE = 0x0225, WM_MDITILE = 0x0226;
constexpr UINT WM_MDICASCADE = 0x0227, WM_MDIICONARRANGE = 0x0228, WM_MDIGETACTIVE = 0x0229, WM_MDISETMENU = 0x0230;
// Clipboard. WM_CLIPBOARDUPDATE goes to every listener when the content has changed (AddClipboardFormatListener).
constexpr UINT WM_CUT = 0x0300, WM_COPY = 0x0301, WM_PASTE = 0x0302, WM_CLEAR = 0x0303, WM_UNDO = 0x0304;
constexpr UINT WM_CLIPBOARDUPDATE = 0x031D;
// Files dropped on a window that asked for them (DragAcceptFiles). wParam: const std::vector<std::u16string>*, the
// paths.
constexpr UINT WM_DROPFILES = 0x0233;
// The program's own messages
constexpr UINT WM_USER = 0x0400, WM_APP = 0x8000;

struct MSG {
  HWND hwnd = nullptr;
  UINT message = 0;
  WPARAM wParam = 0;
  LPARAM lParam = 0;
  DWORD time = 0;
  POINT pt;
};

// WM_CREATE and WM_NCCREATE
struct CREATESTRUCTW {
  void* lpCreateParams;
  HMENU hMenu;
  HWND hwndParent;
  int cy, cx, y, x;
  LONG style;
  const WCHAR* lpszName;
  const WCHAR* lpszClass;
  DWORD dwExStyle;
};

// WM_WINDOWPOSCHANGING (may be changed) and WM_WINDOWPOSCHANGED; flags: SWP_
struct WINDOWPOS {
  HWND hwnd, hwndInsertAfter;
  int x, y, cx, cy;
  UINT flags;
};

// WM_NCCALCSIZE: rgrc[0] holds the window's rectangle and receives its client rectangle.
struct NCCALCSIZE_PARAMS {
  RECT rgrc[3];
  WINDOWPOS* lppos;
};

// WM_GETMINMAXINFO
struct MINMAXINFO {
  POINT ptReserved, ptMaxSize, ptMaxPosition, ptMinTrackSize, ptMaxTrackSize;
};

// WM_NOTIFY
struct NMHDR {
  HWND hwndFrom;
  WPARAM idFrom;
  UINT code;
};

// WM_DRAWITEM
struct DRAWITEMSTRUCT {
  UINT CtlType, CtlID, itemID, itemAction, itemState;
  HWND hwndItem;  // the menu's handle for a menu entry
  HDC hDC;
  RECT rcItem;
  uintptr_t itemData;
};

// WM_MEASUREITEM
struct MEASUREITEMSTRUCT {
  UINT CtlType, CtlID, itemID, itemWidth, itemHeight;
  uintptr_t itemData;
};

// WM_DELETEITEM
struct DELETEITEMSTRUCT {
  UINT CtlType, CtlID, itemID;
  HWND hwndItem;
  uintptr_t itemData;
};

// WM_COMPAREITEM
struct COMPAREITEMSTRUCT {
  UINT CtlType, CtlID;
  HWND hwndItem;
  UINT itemID1;
  uintptr_t itemData1;
  UINT itemID2;
  uintptr_t itemData2;
  DWORD dwLocaleId;
};

// CtlType
constexpr UINT ODT_MENU = 1, ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4, ODT_STATIC = 5;
// itemAction
constexpr UINT ODA_DRAWENTIRE = 1;
// itemState
constexpr UINT ODS_SELECTED = 0x0001, ODS_GRAYED = 0x0002, ODS_DISABLED = 0x0004, ODS_CHECKED = 0x0008;
constexpr UINT ODS_FOCUS = 0x0010, ODS_DEFAULT = 0x0020, ODS_HOTLIGHT = 0x0040;
constexpr UINT ODS_NOACCEL = 0x0100, ODS_NOFOCUSRECT = 0x0200, ODS_COMBOBOXEDIT = 0x1000;

// WM_HELP
struct HELPINFO {
  UINT cbSize;
  int iContextType, iCtrlId;
  HWND hItemHandle;
  uintptr_t dwContextId;
  POINT MousePos;
};

// WM_MDICREATE
struct MDICREATESTRUCTW {
  const WCHAR* szClass;
  const WCHAR* szTitle;
  int x, y, cx, cy;
  DWORD style;
  LPARAM lParam;
};

// WM_ACTIVATE, low word of wParam
constexpr WPARAM WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2;
// WM_SIZE, wParam
constexpr WPARAM SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2;
// WM_SETICON, WM_GETICON, wParam
constexpr WPARAM ICON_SMALL = 0, ICON_BIG = 1;
// Answers to WM_MOUSEACTIVATE
constexpr LRESULT MA_ACTIVATE = 1, MA_ACTIVATEANDEAT = 2, MA_NOACTIVATE = 3, MA_NOACTIVATEANDEAT = 4;
// Answers to WM_NCHITTEST
constexpr LRESULT HTERROR = -2, HTTRANSPARENT = -1, HTNOWHERE = 0, HTCLIENT = 1, HTCAPTION = 2;
constexpr LRESULT HTMENU = 5, HTHSCROLL = 6, HTVSCROLL = 7, HTMINBUTTON = 8, HTMAXBUTTON = 9, HTLEFT = 10;
constexpr LRESULT HTRIGHT = 11, HTTOP = 12, HTTOPLEFT = 13, HTTOPRIGHT = 14, HTBOTTOM = 15, HTBOTTOMLEFT = 16;
constexpr LRESULT HTBOTTOMRIGHT = 17, HTBORDER = 18, HTCLOSE = 20;
// Answers to WM_GETDLGCODE
constexpr LRESULT DLGC_WANTARROWS = 0x0001, DLGC_WANTTAB = 0x0002, DLGC_WANTALLKEYS = 0x0004, DLGC_HASSETSEL = 0x0008;
constexpr LRESULT DLGC_DEFPUSHBUTTON = 0x0010, DLGC_UNDEFPUSHBUTTON = 0x0020, DLGC_RADIOBUTTON = 0x0040;
constexpr LRESULT DLGC_WANTCHARS = 0x0080, DLGC_STATIC = 0x0100, DLGC_BUTTON = 0x2000;
// Answers to WM_MENUCHAR, in the high word
constexpr WORD MNC_IGNORE = 0, MNC_CLOSE = 1, MNC_EXECUTE = 2, MNC_SELECT = 3;
// WM_SYSCOMMAND, wParam without its low four bits; SC_KEYMENU: lParam the key, or 0 for Alt or F10 alone
constexpr WPARAM SC_SIZE = 0xF000, SC_MOVE = 0xF010, SC_MINIMIZE = 0xF020, SC_MAXIMIZE = 0xF030;
constexpr WPARAM SC_NEXTWINDOW = 0xF040, SC_PREVWINDOW = 0xF050, SC_CLOSE = 0xF060;
constexpr WPARAM SC_KEYMENU = 0xF100, SC_RESTORE = 0xF120;
// WM_HSCROLL and WM_VSCROLL, low word of wParam; the high word holds the thumb's position (GetScrollInfo gives all of
// it)
constexpr int SB_LINEUP = 0, SB_LINEDOWN = 1, SB_PAGEUP = 2;
constexpr int SB_PAGEDOWN = 3, SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5, SB_TOP = 6;
constexpr int SB_BOTTOM = 7, SB_ENDSCROLL = 8;
// Keyboard cues: WM_CHANGEUISTATE and WM_UPDATEUISTATE, low word the action, high word the flags
constexpr WORD UIS_SET = 1, UIS_CLEAR = 2, UIS_INITIALIZE = 3, UISF_HIDEFOCUS = 1, UISF_HIDEACCEL = 2;
// WM_MDITILE, wParam
constexpr WPARAM MDITILE_VERTICAL = 0, MDITILE_HORIZONTAL = 1;
// Keys and buttons held, in mouse messages and drags
constexpr WPARAM MK_LBUTTON = 0x0001, MK_RBUTTON = 0x0002, MK_SHIFT = 0x0004, MK_CONTROL = 0x0008, MK_MBUTTON = 0x0010;
constexpr int WHEEL_DELTA = 120;

// The signed halves of lParam in mouse messages
constexpr int GET_X_LPARAM(LPARAM value) { return static_cast<int16_t>(value); }
constexpr int GET_Y_LPARAM(LPARAM value) { return static_cast<int16_t>(value >> 16); }
constexpr int GET_WHEEL_DELTA_WPARAM(WPARAM value) { return static_cast<int16_t>(value >> 16); }
constexpr LPARAM MAKELPARAM(int low, int high) { return static_cast<LPARAM>(MAKELONG(low, high)); }
constexpr WPARAM MAKEWPARAM(int low, int high) { return MAKELONG(low, high); }
