// The record in which every message reaches an object, and the numbers of the framework's own messages.
// CM_ messages travel between controls; CN_ messages are those that the window system sends to a parent window (or, for
// keys, that the run loop takes from the queue) and that are handed to the control they concern.
#pragma once

#include "foundation/core/System.h"
#include "platform/User.h"

struct TWndMessage {
  UINT Msg = 0;
  WPARAM WParam = 0;
  LPARAM LParam = 0;
  LRESULT Result = 0;

  // Mouse messages: the client point. Key messages: the virtual key or the character.
  int X() const { return static_cast<int16_t>(LOWORD(static_cast<uintptr_t>(LParam))); }
  int Y() const { return static_cast<int16_t>(HIWORD(static_cast<uintptr_t>(LParam))); }
  POINT Point() const { return {X(), Y()}; }
  WORD Key() const { return LOWORD(WParam); }
  // CM_ messages that carry an object.
  template <typename T>
  T* Object() const {
    return reinterpret_cast<T*>(LParam);
  }
};

// sent or performed on a control; "control" = a pointer in lParam
enum : UINT {
  CM_ACTIVATE = 0xB000,       // to a form that becomes the active one
  CM_DEACTIVATE = 0xB001,     // to the form that was it
  CM_CANCEL_MODE = 0xB004,    // control that caused it: close what is dropped down
  CM_DIALOG_KEY = 0xB005,     // to the form: wParam key, lParam key data; non-zero result = used
  CM_DIALOG_CHAR = 0xB006,    // to the form: wParam character, lParam key data; non-zero result = used
  CM_FOCUS_CHANGED = 0xB007,  // control that has the focus now; broadcast
  CM_PARENT_COLOR_CHANGED = 0xB009,
  CM_HIT_TEST = 0xB00A,  // lParam client point; result 0 lets the mouse through
  CM_VISIBLE_CHANGED = 0xB00B,
  CM_ENABLED_CHANGED = 0xB00C,
  CM_COLOR_CHANGED = 0xB00D,
  CM_FONT_CHANGED = 0xB00E,
  CM_CURSOR_CHANGED = 0xB00F,
  CM_TEXT_CHANGED = 0xB012,
  CM_MOUSE_ENTER = 0xB013,  // control entered when it is a child; climbs to the parents
  CM_MOUSE_LEAVE = 0xB014,
  CM_MENU_CHANGED = 0xB015,
  CM_APP_SYS_COMMAND = 0xB017,  // lParam: the WM_SYSCOMMAND's TWndMessage
  CM_SHOWING_CHANGED = 0xB019,
  CM_ENTER = 0xB01A,  // the focus arrived in the control or below it
  CM_EXIT = 0xB01B,
  CM_WANT_SPECIAL_KEY = 0xB01E,  // wParam key; non-zero result = the control handles this dialog key itself
  CM_RELEASE = 0xB021,           // posted: the form frees itself
  CM_SYS_COLOR_CHANGE = 0xB024,
  CM_TAB_STOP_CHANGED = 0xB028,
  CM_UI_ACTIVATE = 0xB029,          // to the control that got the focus when its form became active
  CM_CONTROL_LIST_CHANGE = 0xB02C,  // wParam child; lParam 1 before it comes, 0 after it went; climbs
  CM_CHILD_KEY = 0xB02E,            // wParam key, lParam control; climbs; non-zero result = used
  CM_DRAG = 0xB02F,                 // see ControlDrag.h
  CM_HINT_SHOW = 0xB030,            // lParam THintInfo*; non-zero result = no hint
  CM_RECREATE_WND = 0xB033,
  CM_INVALIDATE = 0xB034,               // wParam 1: a child was invalidated; climbs
  CM_CONTROL_CHANGE = 0xB036,           // wParam child; lParam 1 after it came, 0 before it goes
  CM_CHANGED = 0xB037,                  // control whose value changed; climbs
  CM_SIBLING_ENABLED_CHANGED = 0xB038,  // to all children of a parent, one of which was enabled or disabled
};

constexpr UINT CN_BASE = 0xBC00;
enum : UINT {
  CN_KEYDOWN = CN_BASE + WM_KEYDOWN,
  CN_KEYUP = CN_BASE + WM_KEYUP,
  CN_CHAR = CN_BASE + WM_CHAR,
  CN_SYSKEYDOWN = CN_BASE + WM_SYSKEYDOWN,
  CN_SYSKEYUP = CN_BASE + WM_SYSKEYUP,
  CN_SYSCHAR = CN_BASE + WM_SYSCHAR,
  CN_COMMAND = CN_BASE + WM_COMMAND,
  CN_NOTIFY = CN_BASE + WM_NOTIFY,
  CN_HSCROLL = CN_BASE + WM_HSCROLL,
  CN_VSCROLL = CN_BASE + WM_VSCROLL,
  CN_DRAWITEM = CN_BASE + WM_DRAWITEM,
  CN_MEASUREITEM = CN_BASE + WM_MEASUREITEM,
};
