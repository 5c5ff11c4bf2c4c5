// Word files have styles of their own beside the built-in ones of Tables.h.
#pragma once

#include <span>
#include <string_view>
#include <utility>

// Of a style in two programs or languages. The other name is empty for one that isn't listed; case is ignored.
using TNamePair = std::pair<std::u16string_view, std::u16string_view>;
std::u16string_view FindOtherName(std::span<const TNamePair> names, std::u16string_view name);

std::u16string_view FrenchNameOfWordStyle(std::u16string_view name);
