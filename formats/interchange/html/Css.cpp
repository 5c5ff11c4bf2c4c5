/*
 * Turns style sheets and "style" attributes into lists of names and values, and reads lengths and
 * font families out of such values. Each block of a sheet is kept once, in the order of the text,
 * and a map leads from a selector to the numbers of its blocks. An element gets the blocks of its
 * selectors in that order and then its own style, so precedence rests on position alone and not on
 * how specific a selector is. The views that the splitting functions return point into the
 * caller's text, which has to outlive them.
 */
#include "formats/interchange/html/Css.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "foundation/text/Text.h"

namespace html {

// Without the casts, bytes of UTF-8 above 127 could count as negative where char is signed, and be
// cut off as blanks.
std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
  while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ') text.remove_suffix(1);
  return text;
}

// Empty parts in the middle are kept, one at the end is not: "a;;b;" gives "a", "" and "b". The
// separator must not be empty, or the loop would stay where it is.
std::vector<std::string_view> SplitAt(std::string_view text, std::string_view separator) {
  std::vector<std::string_view> parts;
  for (size_t from = 0; from < text.size();) {
    const size_t end = std::min(text.find(separator, from), text.size());
    parts.push_back(Trimmed(text.substr(from, end - from)));
    from = end + separator.size();
  }
  return parts;
}

std::vector<std::string_view> SplitCssValue(std::string_view value) {
  std::vector<std::string_view> parts;
  bool quoted = false;
  int depth = 0;
  for (size_t from = 0, at = 0; at <= value.size(); at++) {
    // One step past the end a blank is made up, so the last part is closed like the others.
    const char c = at < value.size() ? value[at] : ' ';
    quoted ^= c == '"';
    if (!quoted) depth += (c == '(') - (c == ')');
    // Quotes and brackets hold a part together, as in "rgb(1, 2, 3)", but not at the made-up
    // blank: a bracket left open still yields its part.
    if (static_cast<unsigned char>(c) > ' ' || (at < value.size() && (quoted || depth > 0))) continue;
    if (at > from) parts.push_back(value.substr(from, at - from));
    from = at + 1;
  }
  return parts;
}

void ParseCssDeclarations(std::string_view text, TDeclarations& into) {
  for (const std::string_view declaration : SplitAt(text, ";")) {
    // The first colon divides, so a value may hold more of them.
    const size_t colon = declaration.find(':');
    if (colon == declaration.npos) continue;
    into.push_back({LowerCaseAsciiA(Trimmed(declaration.substr(0, colon))),
                    LowerCaseAsciiA(Trimmed(declaration.substr(colon + 1)))});
  }
}

void TCssRules::ParseCssRules(std::string_view text) {
  // Word processors wrap their rules in a comment for the oldest browsers.
  if (text = Trimmed(text); text.starts_with("<!--")) text.remove_prefix(4);
  // What follows the last bracket, such as the "-->" of that comment, has no "{" and is skipped.
  for (const std::string_view rule : SplitAt(text, "}")) {
    const size_t brace = rule.find('{');
    if (brace == rule.npos) continue;
    for (const std::string_view selector : SplitAt(rule.substr(0, brace), ",")) {
      // This is the number of the block that is added below, so it has to be taken before
      // emplace_back. Both selectors of "h1, h2 {...}" lead to the same block.
      selectors_[LowerCaseAsciiA(selector)].push_back(blocks_.size());
    }
    ParseCssDeclarations(rule.substr(brace + 1), blocks_.emplace_back());
  }
}

// Looks up the selectors that could mean the element instead of testing the rules: a "p" with the
// classes "a b" asks for "*", "p", ".a", "p.a", ".b" and "p.b".
void TCssRules::MatchCssRules(const TNode& element, TDeclarations& into) const {
  if (blocks_.empty()) return;
  std::vector<std::string> selectors = {"*", element.Name};
  if (!element.Attribute("id").empty()) selectors.push_back("#" + LowerCaseAsciiA(element.Attribute("id")));
  for (const std::string_view name : SplitCssValue(element.Attribute("class"))) {
    selectors.push_back("." + LowerCaseAsciiA(name));
    selectors.push_back(element.Name + selectors.back());
  }
  std::vector<size_t> matches;
  for (const std::string& selector : selectors) {
    const auto found = selectors_.find(selector);
    if (found != selectors_.end()) matches.insert(matches.end(), found->second.begin(), found->second.end());
  }
  // The matches were gathered by selector. Sorting brings back the order of the sheet, which
  // decides what wins, and a block found by two selectors is then taken once.
  std::ranges::sort(matches);
  matches.erase(std::unique(matches.begin(), matches.end()), matches.end());
  for (const size_t block : matches) into.insert(into.end(), blocks_[block].begin(), blocks_[block].end());
}

TDeclarations TCssRules::StatedDeclarations(const TNode& element) const {
  TDeclarations declarations;
  MatchCssRules(element, declarations);
  ParseCssDeclarations(element.Attribute("style"), declarations);
  return declarations;
}

// One such family anywhere in the list is enough, also as the fallback at its end. The names are
// compared as they are, so they have to come in lower case.
bool NamesMonospace(std::string_view families) {
  constexpr std::string_view others[] = {"courier", "courier new", "consolas", "menlo", "monaco", "lucida console"};
  return std::ranges::any_of(SplitAt(families, ","), [&](std::string_view family) {
    const std::string name = RemoveCharA(RemoveCharA(family, '"'), '\'');
    return name.ends_with("monospace") || name.ends_with(" mono") || std::ranges::find(others, name) != end(others);
  });
}

TCssLength ParseCssLength(std::string_view value, int32_t size, int32_t baseSize) {
  constexpr double Largest = 1e6;
  TCssLength length;
  const size_t digits = std::min(value.find_first_not_of("-.0123456789"), value.size());
  const auto [end, error] = std::from_chars(value.data(), value.data() + digits, length.Number);
  // The number has to reach up to the unit, so "1-2" is refused, and so is "auto", which has no
  // digits.
  if (error != std::errc() || end != value.data() + digits) return {};
  length.Valid = true;
  length.Number = std::clamp(length.Number, -Largest, Largest);
  length.Unit = value.substr(digits);
  // Twips for one of each unit. A half-point is 10 twips, so at a size of 24 "1.5em" gives 1.5 *
  // 240 = 360.
  const std::pair<std::string_view, double> units[] = {{"", 15},
                                                       {"px", 15},
                                                       {"pt", 20},
                                                       {"pc", 240},
                                                       {"in", 1440},
                                                       {"cm", 144000 / 254.0},
                                                       {"mm", 14400 / 254.0},
                                                       {"em", size * 10.0},
                                                       {"rem", baseSize * 10.0}};
  for (const auto& [unit, twips] : units) {
    if (unit != length.Unit) continue;
    // The clamp keeps the rounded value within int32_t, however large the size is.
    length.Twips = static_cast<int32_t>(std::lround(std::clamp(length.Number * twips, -Largest, Largest)));
  }
  return length;
}

}  // namespace html
