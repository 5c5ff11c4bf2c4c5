// The paragraph format that the user has copied, to be given to other paragraphs.
#pragma once

#include <string>

#include "foundation/managers/Formats.h"

struct TParFormatClipboard {
  bool Valid = false;
  TParFormat Format;
  std::u16string Name;  // what it was copied from: a style's name

  // Without what ties a paragraph to its place: style, outline, list, table.
  void Copy(const TParFormat& format, std::u16string_view name) {
    Format = format;
    for (const TParProp prop : {ppStyle, ppOutlineLevel, ppList, ppListLevel, ppInTable, ppCollapsed})
      Format.Set(prop, Unset);
    Name = name;
    Valid = true;
  }
};

inline TParFormatClipboard ParFormatClipboard;
