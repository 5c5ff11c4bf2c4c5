// From locale ids to ICU's names.
#pragma once

#include <string>

#include "platform/Types.h"

// "fr_FR"; the root locale "" for an id that nobody has.
std::string IcuLocale(LCID locale);
