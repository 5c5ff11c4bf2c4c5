/*
 * Finds the code page that the ending of an old font name stands for: "Arial CE" gives 1250.
 */
#include "foundation/managers/FontScripts.h"

#include <algorithm>

#include "foundation/text/Text.h"

const TFontScript* FindFontScript(std::u16string_view fontName) {
  // Static, since callers get a pointer into it. The leading spaces keep "Venice" from matching.
  static constexpr TFontScript scripts[] = {
      {u" ce", 1250}, {u" cyr", 1251}, {u" greek", 1253}, {u" tur", 1254}, {u" baltic", 1257}};
  const std::u16string name = LowerCaseW(fontName);
  const auto script = std::ranges::find_if(scripts, [&](const auto& each) { return name.ends_with(each.Suffix); });
  return script != std::end(scripts) ? script : nullptr;
}
