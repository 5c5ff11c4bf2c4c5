// What a combo box shares with its field and its drop-down list.
#pragma once

#include "platform/Types.h"

// The window class of drop-down lists. The handle of the combo box is the creation parameter, and hears its
// notifications.
constexpr WCHAR dropListClass[] = u"ComboLBox";
// An edit field of a combo box: keys that it has no use for go to the box.
constexpr DWORD ES_INCOMBO = 0x0200;
