// A text in the form in which the entries of an index are compared with it.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/model/Content.h"
#include "platform/Accents.h"

// A text as words are looked for in it. An apostrophe, a quote, a blank or a hyphen may be the one of the keyboard
// here, and that of typography there; accents may stand apart, and a hyphen may only show at the end of a line.
struct TPlainText {
  explicit TPlainText(std::u16string_view text) {
    constexpr std::pair<char16_t, char16_t> signs[] = {{u'‘', u'\''},          {u'’', u'\''},           {u'“', u'"'},
                                                       {u'”', u'"'},           {0x00A0, u' '},          {0x202F, u' '},
                                                       {scNoBreakSpace, u' '}, {scNoBreakHyphen, u'-'}, {0x2011, u'-'}};
    for (size_t at = 0; at < text.size();) {
      const auto [c, end] = ReadWithAccents(text, at);
      const auto* sign = std::ranges::find(signs, c, &std::pair<char16_t, char16_t>::first);
      if (c != scOptionalHyphen) {
        Text += sign != std::end(signs) ? sign->second : c;
        Offsets.push_back(static_cast<int32_t>(at));
      }
      at = end;
    }
    Offsets.push_back(static_cast<int32_t>(text.size()));
  }
  size_t Find(int32_t offset) const {
    return static_cast<size_t>(std::ranges::lower_bound(Offsets, offset) - Offsets.begin());
  }

  std::u16string Text;
  std::vector<int32_t> Offsets;  // of each character, and of the end, in the text as it is
};
