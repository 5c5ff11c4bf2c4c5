/*
 * Joins surrogate halves and counts quick Ctrl taps, keeping between calls what came before.
 */
#include "ui/docwindow/KeySequences.h"

#include <utility>

#include "platform/User.h"

std::u16string TKeySequences::Complete(char16_t character) {
  if (character >= 0xD800 && character < 0xDC00) {
    highSurrogate_ = character;
    return {};
  }
  // Cleared whatever follows, so a stale half never joins a later character.
  const char16_t high = std::exchange(highSurrogate_, u'\0');
  if (character < 0xDC00 || character >= 0xE000) return {character};
  return high ? std::u16string{high, character} : std::u16string();
}

bool TKeySequences::CountCtrlTap(bool tapped) {
  CtrlAlone = false;
  if (!tapped) {
    ctrlTaps_ = 0;
    return false;
  }
  const LONG now = GetMessageTime();
  // Unsigned, the difference stays right when the tick count wraps.
  const bool quick =
      static_cast<DWORD>(now) - static_cast<DWORD>(std::exchange(ctrlTapTime_, now)) <= GetDoubleClickTime();
  ctrlTaps_ = quick ? ctrlTaps_ + 1 : 1;
  if (ctrlTaps_ < 3) return false;
  // A fourth quick tap starts over at 1.
  ctrlTaps_ = 0;
  return true;
}
