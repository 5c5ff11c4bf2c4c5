// The paragraph format that the user has copied, to be given to other paragraphs.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "foundation/managers/Formats.h"

class TAutoList;

struct TParFormatClipboard {
  struct TListPlace {
    std::shared_ptr<const TAutoList> List;  // a copy; null for a paragraph that is in none
    int32_t Level = 0;
    uint32_t Handle = 0;  // of the list itself, which may be gone, or in another document
    TCharFormat Mark;     // of the end of the paragraph: its number looks like that
  };

  bool Valid = false;
  TParFormat Format;
  std::u16string Name;         // what it was copied from: a style's name
  std::optional<bool> Listed;  // whether it is that of an item of a list; not known of one that was put together
  // What the painter doesn't carry, but the commands that copy and paste formats do.
  std::optional<TListPlace> Place;
  int32_t HeadingLevel = Unset;  // Unset for ordinary text

  // Copies all but what ties a paragraph to its place: style, outline, list, table.
  void Copy(const TParFormat& format, std::u16string_view name) {
    Format = format;
    Listed.reset();
    Place.reset();
    HeadingLevel = Unset;
    if (format[ppList] != Unset) Listed = format[ppList] != 0;
    for (const TParProp prop : {ppStyle, ppOutlineLevel, ppList, ppListLevel, ppInTable, ppCollapsed})
      Format.Set(prop, Unset);
    Name = name;
    Valid = true;
  }

  // What a paragraph takes of it. The indents of items make room for their numbers: between these and other paragraphs
  // they don't pass.
  TParFormat FormatFor(const TParFormat& target) const {
    TParFormat format = Format;
    if (Listed && target[ppList] != Unset && *Listed != (target[ppList] != 0)) {
      for (const TParProp indent : {ppLeftIndent, ppFirstIndent}) format.Set(indent, Unset);
    }
    return format;
  }
};

inline TParFormatClipboard ParFormatClipboard;
