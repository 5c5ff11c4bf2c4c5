// The files of the installed fonts, for formats that carry their fonts with them.
#pragma once

#include <array>
#include <string>
#include <vector>

struct FontFamilyFiles {
  std::string Name;  // UTF-8
  // Regular, bold, italic, bold italic. A style that the family lacks has the file of the nearest one.
  std::array<std::string, 4> Paths;
};

std::vector<FontFamilyFiles> ListFontFiles();  // by name
