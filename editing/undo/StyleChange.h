// What a dialog of styles hands over: a changed copy of the style sheet, and which styles look different in it.
#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "foundation/managers/Styles.h"

class TAutoList;

struct TStyleChange {
  explicit TStyleChange(const TStyleList& styles) : Styles(styles) {}
  TStyleList Styles;
  std::vector<std::u16string> ChangedStyles;  // stored names
  int ApplyStyle = -1;                        // to the selection, once the sheet is in place
  // With all styles that are based on it. One that was just named like a built-in style is that style from now on.
  void Changed(int index);

  // New definitions for lists of the document that styles use.
  std::map<TAutoList*, std::shared_ptr<const TAutoList>> Lists;

  // A renamed style keeps its paragraphs.
  std::map<std::u16string, std::u16string> NewNames;  // by the one in the document
  void Rename(int index, const std::u16string& name) {
    TStyle& style = *Styles[index];
    const auto earlier = std::ranges::find(NewNames, style.StoredName, [](const auto& names) { return names.second; });
    if (earlier != NewNames.end())
      earlier->second = name;
    else
      NewNames.try_emplace(style.StoredName, name);
    style.StoredName = style.DisplayName = name;
  }
  const std::u16string& NameNow(const TStyle& old) const {
    const auto renamed = NewNames.find(old.StoredName);
    return renamed == NewNames.end() ? old.StoredName : renamed->second;
  }
};
