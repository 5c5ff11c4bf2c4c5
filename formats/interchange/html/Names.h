// The names that pages have for characters and for colours.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/managers/Formats.h"

namespace html {

std::optional<char32_t> CharacterNamed(std::string_view name);  // "eacute"
std::optional<TDocColor> ColorNamed(std::string_view name);     // in lower case

TDocColor SwapRedAndBlue(int32_t color);     // between 0xRRGGBB and a document's colour
std::string HtmlColorCode(TDocColor color);  // "#563412"
std::string HtmlColorName(TDocColor color);  // "red" for the sixteen oldest names, else the code

}  // namespace html
