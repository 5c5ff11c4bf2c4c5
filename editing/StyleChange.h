// What a dialog of styles hands over: a changed copy of the style sheet, and which styles look different in it.
#pragma once

#include <string>
#include <vector>

#include "foundation/managers/Styles.h"

struct TStyleChange {
  explicit TStyleChange(const TStyleList& styles) : Styles(styles) {}
  TStyleList Styles;
  std::vector<std::u16string> ChangedStyles;  // stored names
  int ApplyStyle = -1;                        // to the selection, once the sheet is in place
  bool WholeFormats = false;  // their paragraphs take all formats of the changed styles, not only what changed
  void Changed(int index);    // with all styles that are based on it
};
