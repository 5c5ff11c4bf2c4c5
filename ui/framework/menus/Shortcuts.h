// A shortcut: a virtual key with Shift, Ctrl and Alt, in 16 bits, and its French text ("Ctrl+Maj+A").
#pragma once

#include "ui/framework/core/Control.h"

using TShortCut = WORD;
enum : TShortCut { scShift = 0x2000, scCtrl = 0x4000, scAlt = 0x8000 };

TShortCut MakeShortCut(WORD key, TShiftState shift);
std::string ShortCutToText(TShortCut shortCut);
std::string KeyNameText(BYTE key);
// A key word has the shift state in its lowest byte, then the key, then the second key of a chord ("Ctrl+K, Y").
std::string HotKeyToText(uint32_t word);
