// Tables of plain text: lines and blanks put its columns below each other, as long as all letters are equally wide.
#pragma once

#include <string_view>

bool HasDrawnColumns(std::u16string_view text);  // lines end with "\n"
