// Virtual keys and the keyboard: which keys are down, what a key types, what it is called.
// A virtual key belongs to the key, not to its character: on a French keyboard "&" is typed by key 0x31.
#pragma once

#include <vector>

#include "platform/Types.h"

constexpr int VK_LBUTTON = 0x01, VK_RBUTTON = 0x02, VK_CANCEL = 0x03, VK_MBUTTON = 0x04, VK_BACK = 0x08;
constexpr int VK_TAB = 0x09, VK_CLEAR = 0x0C, VK_RETURN = 0x0D, VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12;
constexpr int VK_PAUSE = 0x13, VK_CAPITAL = 0x14, VK_ESCAPE = 0x1B, VK_SPACE = 0x20, VK_PRIOR = 0x21, VK_NEXT = 0x22;
constexpr int VK_END = 0x23, VK_HOME = 0x24, VK_LEFT = 0x25, VK_UP = 0x26, VK_RIGHT = 0x27, VK_DOWN = 0x28;
constexpr int VK_EXECUTE = 0x2B, VK_SNAPSHOT = 0x2C, VK_INSERT = 0x2D, VK_DELETE = 0x2E, VK_HELP = 0x2F;
// 0x30 to 0x39 are the digits' keys, 0x41 to 0x5A the letters'
constexpr int VK_LWIN = 0x5B, VK_RWIN = 0x5C, VK_APPS = 0x5D, VK_NUMPAD0 = 0x60, VK_NUMPAD9 = 0x69;
constexpr int VK_MULTIPLY = 0x6A, VK_ADD = 0x6B, VK_SEPARATOR = 0x6C, VK_SUBTRACT = 0x6D, VK_DECIMAL = 0x6E;
constexpr int VK_DIVIDE = 0x6F, VK_F1 = 0x70, VK_F4 = 0x73, VK_F6 = 0x75, VK_F10 = 0x79, VK_F24 = 0x87;
constexpr int VK_NUMLOCK = 0x90, VK_SCROLL = 0x91;
constexpr int VK_OEM_1 = 0xBA, VK_OEM_PLUS = 0xBB, VK_OEM_COMMA = 0xBC, VK_OEM_MINUS = 0xBD, VK_OEM_PERIOD = 0xBE;
constexpr int VK_OEM_2 = 0xBF, VK_OEM_3 = 0xC0, VK_OEM_4 = 0xDB, VK_OEM_5 = 0xDC, VK_OEM_6 = 0xDD, VK_OEM_7 = 0xDE;
constexpr int VK_OEM_8 = 0xDF, VK_OEM_102 = 0xE2, VK_PACKET = 0xE7;

// Negative while the key is down, odd while a lock key is on; as of the message being handled.
int16_t GetKeyState(int key);
inline bool IsKeyDown(int key) { return GetKeyState(key) < 0; }
void GetKeyboardState(BYTE state[256]);

// Types a key as if the user had: down, or up with KEYEVENTF_KEYUP.
constexpr DWORD KEYEVENTF_KEYUP = 0x0002;
void keybd_event(BYTE key, DWORD flags);

// A keyboard layout; its low 16 bits are its language.
using HKL = uintptr_t;

// The layout in use, and all that are installed.
HKL GetKeyboardLayout();
std::vector<HKL> GetKeyboardLayoutList();

// Low byte: the key that types the character; high byte: 1 Shift, 2 Ctrl, 4 Alt. -1 when none does.
int16_t VkKeyScanExW(WCHAR character, HKL layout);
// The characters that a key types: their count, 0 for none, -1 for a dead key (buffer[0] then holds its accent).
int ToUnicodeEx(UINT key, const BYTE state[256], WCHAR* buffer, int size, HKL layout);
// What the key that types a character under one layout types under another, with the same modifiers; the character
// itself when the first layout does not have it.
WCHAR CharacterOnSameKey(WCHAR character, HKL from, HKL to);
// The name that the layout gives to a key, in French; empty when it has none.
std::u16string GetKeyNameTextW(UINT key, HKL layout);

constexpr UINT MOD_ALT = 1, MOD_CONTROL = 2, MOD_SHIFT = 4;
