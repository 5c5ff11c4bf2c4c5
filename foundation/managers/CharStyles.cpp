/*
 * Gives names of character styles small numbers that stay the same while the program runs, and
 * tells which names are usual ones. The list and the map in Names() grow together: a name's number
 * is its position in the list.
 */
#include "foundation/managers/CharStyles.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

// Documents have the marks of notes and links as such.
constexpr std::u16string_view Others[] = {u"default paragraph font", u"hyperlink",       u"internet link",
                                          u"footnote reference",     u"footnote anchor", u"footnote characters",
                                          u"endnote reference",      u"endnote anchor",  u"endnote characters"};

struct TNames {
  // A deque, because GetCharStyleName hands out references, which adding at the end leaves valid.
  std::deque<std::u16string> All;
  std::unordered_map<std::u16string, int32_t> Numbers;  // by the names in lower case
};

TNames& Names() {
  static TNames names;
  return names;
}

}  // namespace

// Case doesn't matter, and the first spelling is kept: "Strong" and then "STRONG" give one number
// and the name "Strong". Empty names and those in Others give -1, which must not be passed to
// GetCharStyleName.
int32_t GetCharStyleNumber(std::u16string_view name) {
  const std::u16string lower = LowerCaseW(name);
  if (lower.empty() || std::ranges::count(Others, lower) > 0) return -1;
  TNames& names = Names();
  const auto [place, fresh] = names.Numbers.try_emplace(lower, static_cast<int32_t>(names.All.size()));
  if (fresh) names.All.emplace_back(name);
  return place->second;
}

const std::u16string& GetCharStyleName(int32_t number) { return Names().All[static_cast<size_t>(number)]; }

bool IsUsualCharStyle(std::u16string_view name) {
  constexpr std::u16string_view usual[] = {u"visited internet link", u"bullet symbols", u"numbering symbols",
                                           u"index link", u"placeholder text"};
  const std::u16string lower = LowerCaseW(name);
  return BuiltinStyleByEnglishName(name) >= 0 || std::ranges::count(Others, lower) > 0 ||
         std::ranges::count(usual, lower) > 0 || lower.starts_with(u"listlabel");
}
