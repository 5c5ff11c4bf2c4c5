// The raw records that mouse, keyboard and desktop leave, and how the queue turns them into messages.
// Which window a record is for is settled when it is taken: capture and focus may change before.
#pragma once

#include <optional>

#include "platform/user/Window.h"

struct InputRecord {
  enum Kind { Move, Press, Release, Wheel, Enter, Leave, Key, Text, Activation, Geometry, Close, Settings };
  Kind What = Move;
  HWND Root = nullptr;  // the top-level window it arrived at, if any
  QPoint Screen;        // of the mouse
  int Button = 0;       // VK_LBUTTON, VK_RBUTTON, VK_MBUTTON
  int Turn = 0;         // of the wheel
  bool Horizontal = false;
  int VirtualKey = 0;
  int ScanCode = 0;
  bool Down = false;
  bool Repeats = false;       // the key is held
  std::u16string Characters;  // what the key types, or the input method's text
  bool Dead = false;          // the character is an accent for the next one
  bool KeepApart = false;     // a move that is not to be joined with the next
  int Held = -1;              // MOD_ALT, MOD_CONTROL, MOD_SHIFT that the desktop says are down; -1: unknown
  QRect Bounds;
  ShowState State = ShowState::Normal;
  DWORD Time = 0;
};

void AddInput(InputRecord record);
// See Session.h. False when a window refused.
bool QueryEndSession(bool mayAsk);
void EndSession(bool screenGone = false);
bool IsSessionEnded();  // nobody is there to answer any more
bool HasInput();
bool NextInputIsUsers();  // of mouse or keys, not news of the desktop
// The next message made from the records; none when they only changed the state of things.
std::optional<MSG> TakeInput();

int LastKeyPressed();  // as of the last message
bool LastPressWasKey();
bool LastPressWasLeft();          // of the mouse
HWND LastMouseRoot();             // the top-level window that the desktop last told of the mouse
void MouseRootHidden(HWND root);  // a top-level window that the mouse may have been over
// While the desktop has the mouse (a drag to other programs) no records come: asks it where the mouse is.
void AskDesktopForMouse();

// The characters of a key-down message: posts WM_CHAR and its kin.
bool PostCharacters(const MSG& message);

DWORD MouseKeys();  // MK_ flags as of the last message
Window* WindowAt(QPoint screen, LRESULT* part);
void MouseLeft(Window* except);
