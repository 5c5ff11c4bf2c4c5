// What kind of document some bytes are.
#pragma once

#include <string_view>

bool HasFormat(std::string_view bytes, int format);  // TDocFormat; plain text is anything
int DetectFormat(std::string_view bytes);
