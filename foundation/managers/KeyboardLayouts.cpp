/*
 * Fetches the installed keyboard layouts from the system and finds the current one, or one for a
 * language, among them.
 */
#include "foundation/managers/KeyboardLayouts.h"

#include <algorithm>

TLayoutManager& GetLayoutManager() {
  static TLayoutManager manager;
  return manager;
}

int TLayoutManager::Refresh() {
  Layouts = GetKeyboardLayoutList();
  const auto current = std::find(Layouts.rbegin(), Layouts.rend(), GetKeyboardLayout());
  if (current == Layouts.rend()) return -1;
  // The distance to rend() is the forward index plus 1.
  CurrentIndex = static_cast<int>(Layouts.rend() - current) - 1;
  return CurrentIndex;
}

int TLayoutManager::IndexOfLanguage(int lang) const {
  // The low 16 bits of a layout handle hold its language id.
  for (int i = static_cast<int>(Layouts.size()) - 1; i >= 0; --i)
    if (static_cast<int>(Layouts[static_cast<size_t>(i)] & 0xFFFF) == lang) return i;
  return CurrentIndex;
}
