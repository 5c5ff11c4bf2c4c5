// What screen readers and other helpers are told of windows, standard controls and menus: name, role, state and value.
// Everything is asked of the controls by their own messages when somebody wants to know it.
#pragma once

#include <QAccessible>

#include "platform/user/Window.h"

QAccessibleInterface* AccessibleWindow(HWND window);
void ForgetAccessible(HWND window);  // it is being destroyed

bool SomebodyListens();  // from a second after the start on

// All three do nothing while nobody listens.
void TellFocus(HWND window);
void TellChange(HWND control);  // of its value, its choice or its caret
void TellMenuChoice(HWND window, HMENU menu, int entry);
