// Keys of the machine and virtual keys, and the state of both. Only platform/ includes this.
#pragma once

#include "platform/Keys.h"

// The desktop counts keys by their place (evdev codes plus 8); `qtKey` helps where it does not tell the place.
int VirtualKeyFor(int scanCode, int qtKey, bool onKeypad);
int ScanCodeFor(int virtualKey);
WCHAR AccentOfDeadKey(int qtKey);  // 0 when it is none

// The desktop's choice among the installed layouts; true when that is a change.
bool NoteKeyboardGroup(int group);
void NoteNewKeyMap();   // it is read when it is next needed
void FollowKeyboard();  // from now on both are noted whenever they change (KeyboardSwitches.cpp)
void NoteKeySymbol(int scanCode, uint32_t symbol);  // where the desktop doesn't tell, a key shows which one it is

// What the key that types this character means for menus and access keys: the letter of a layout that has Latin ones.
WCHAR LatinLetterFor(WCHAR character);

// What the characters "^" and "e" are together; both when they do not join.
std::u16string JoinAccent(WCHAR accent, std::u16string_view next);

// 256 keys: 0x80 down, 0x01 switched on. KeysNow follows the desktop, KeysOfMessage the message being handled.
extern BYTE KeysNow[256], KeysOfMessage[256];
void NoteKey(BYTE state[256], int key, bool down);
// A key that is let go while one window closes and the next one becomes active is told to neither. Modifiers come with
// each event anyway.
void ForgetReleasedKeys();
