// The little of CSS that pasting needs: declarations, rules with simple selectors, lengths and colours.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/interchange/html/Tree.h"
#include "foundation/managers/Formats.h"

namespace html {

struct TDeclaration {
  std::string Name, Value;  // in lower case
};
using TDeclarations = std::vector<TDeclaration>;  // the later ones win

void ParseCssDeclarations(std::string_view text, TDeclarations& into);

class TCssRules {
 public:
  void ParseCssRules(std::string_view text);
  void MatchCssRules(const TNode& element, TDeclarations& into) const;
  TDeclarations StatedDeclarations(const TNode& element) const;  // by the rules and by its "style"

 private:
  std::vector<TDeclarations> blocks_;
  std::unordered_map<std::string, std::vector<size_t>> selectors_;  // "*", "p", "#id", ".note", "p.note": their blocks
};

std::string_view Trimmed(std::string_view text);
std::vector<std::string_view> SplitAt(std::string_view text, std::string_view separator);  // trimmed
std::vector<std::string_view> SplitCssValue(std::string_view value);  // at blanks outside of quotes and brackets

bool NamesMonospace(std::string_view families);

struct TCssLength {
  bool Valid = false;
  double Number = 0;
  std::string_view Unit;
  int32_t Twips = Unset;  // stays so for percentages and unknown units
};
// The sizes, in half-points, are those of "em" and "rem".
TCssLength ParseCssLength(std::string_view value, int32_t size, int32_t baseSize);
// As it looks on white, or without its transparency: text has to be read. See CssColors.cpp.
std::optional<TDocColor> ParseCssColor(std::string_view value, bool opaque = false);

}  // namespace html
