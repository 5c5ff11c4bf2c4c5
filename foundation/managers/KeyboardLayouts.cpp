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
  CurrentIndex = static_cast<int>(Layouts.rend() - current) - 1;
  return CurrentIndex;
}

int TLayoutManager::IndexOfLanguage(int lang) const {
  for (int i = static_cast<int>(Layouts.size()) - 1; i >= 0; --i)
    if (static_cast<int>(Layouts[static_cast<size_t>(i)] & 0xFFFF) == lang) return i;
  return CurrentIndex;
}

char16_t TLayoutManager::CharForLayout(char16_t code, HKL from, HKL to) const {
  const int16_t key = VkKeyScanExW(code, from);
  if (key == -1) return code;
  BYTE state[256] = {};
  if (key & 0x100) state[VK_SHIFT] = 0xFF;
  WCHAR typed[8];
  return ToUnicodeEx(static_cast<UINT>(key & 0xFF), state, typed, 8, to) != 0 ? typed[0] : code;
}
