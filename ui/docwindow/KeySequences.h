// What several keys make together: a character of two halves, an accent and its letter, the digits of a code, three
// taps on Ctrl. It is remembered here from one key to the next.
#pragma once

#include <cstdint>
#include <string>

struct TKeySequences {
  bool DeadKey = false;     // the next character will carry an accent
  bool EnterWaits = false;  // Enter was pressed meanwhile
  std::string AltDigits;    // typed on the numeric pad while Alt is held
  bool AltClicked = false;  // so its release does not open the menu bar
  bool CtrlAlone = false;   // nothing has happened since it was pressed
  int64_t NudgeStart = 0;   // since when an arrow moves shapes

  std::u16string Complete(char16_t character);  // with the half that came before; empty for one that is still a half
  bool CountCtrlTap(bool tapped);               // true at the third quick one; not tapped: something else happened

 private:
  char16_t highSurrogate_ = 0;
  int ctrlTaps_ = 0;
  int32_t ctrlTapTime_ = 0;
};
