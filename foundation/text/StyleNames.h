// Word files have styles of their own beside the built-in ones of Tables.h.
#pragma once

#include <string_view>

std::u16string_view FrenchNameOfWordStyle(std::u16string_view name);  // case ignored; empty for any other style
