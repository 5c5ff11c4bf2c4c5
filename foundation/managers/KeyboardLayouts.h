// The keyboard layouts that the user has installed, and what a text typed under one of them would be under another.
#pragma once

#include <vector>

#include "platform/Keys.h"

class TLayoutManager {
 public:
  std::vector<HKL> Layouts;  // in the system's order
  int CurrentIndex = 0;

  int Refresh();                        // the index of the current layout, -1 when it is not in the list
  int IndexOfLanguage(int lang) const;  // the last layout of that language; the current one when there is none
  // What the key of a character types under another layout; the character itself when the first layout has no such key.
  char16_t CharForLayout(char16_t code, HKL from, HKL to) const { return CharacterOnSameKey(code, from, to); }
};
TLayoutManager& GetLayoutManager();
