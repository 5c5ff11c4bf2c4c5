// The key map that the desktop has loaded: all layouts the user can switch between, and what each key types in them.
#pragma once

#include <memory>

struct xkb_keymap;

std::shared_ptr<xkb_keymap> GetDesktopKeyMap();    // null when there is none
std::shared_ptr<xkb_keymap> GetKeyMapOfCountry();  // the usual one where the user lives; null when there is none
