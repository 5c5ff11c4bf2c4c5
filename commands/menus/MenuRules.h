// What some entries of menus do beyond being enabled and checked: captions that tell the state, entries that hide while
// they are of no use, and the one in bold that a plain click would choose.
#pragma once

#include <string>

#include "commands/menus/CommandMenus.h"

struct TMenuEntry {
  int Id;
  TMenuPlace Place;
  TDoc* Doc;  // null when none is open
  bool Enabled = true, Checked = false, Visible = true, Default = false;
  std::string Caption;  // empty: it keeps that of the menu
};

void ApplyMenuRules(TMenuEntry& entry);
