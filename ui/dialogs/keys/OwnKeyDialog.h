// Asks for the key of a style, a symbol or a template of the format palette.
#pragma once

#include <string_view>

#include "commands/keys/HotKeys.h"

class TStyleList;

// Only a key that nothing else has is accepted, or 0 for none. styles: those being edited, when it is for one of them.
bool ExecuteOwnKeyDialog(std::u16string_view forWhat, TKeyWord& key, const TStyleList* styles = nullptr);
