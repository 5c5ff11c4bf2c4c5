// Locale ids and the tags that files and web pages name languages by: "fr-FR", "br", "sr-Latn-RS".
#pragma once

#include <string>
#include <string_view>

#include "platform/Types.h"

// A language without a country stands for its main one, and so does one of two letters with a country that it isn't
// known for. 0 for what is no tag, or has no id.
LCID LocaleNameToLCID(std::string_view tag);
// The shortest tag that comes back as the same id; empty when there is none.
std::string LCIDToLocaleName(LCID locale);
