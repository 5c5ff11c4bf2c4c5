// Old fonts say in their names for which script they are: "Arial CE", "Times New Roman Cyr".
#pragma once

#include <string_view>

struct TFontScript {
  std::u16string_view Suffix;  // of the name, in lower case
  unsigned CodePage;
};

const TFontScript* FindFontScript(std::u16string_view fontName);  // null when the name says nothing
