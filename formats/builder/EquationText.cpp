#include "formats/builder/EquationText.h"

#include <algorithm>
#include <vector>

#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

bool IsAsciiLetter(char16_t c) { return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z'); }

// As an operand of a fraction.
std::u16string Grouped(const std::u16string& text) {
  const auto isSimple = [](char16_t c) { return IsCharAlphaNumericW(c) || c == u',' || c == u'.'; };
  const bool inBrackets = text.starts_with(u'(') && text.find(u')') == text.size() - 1;
  return inBrackets || std::ranges::all_of(text, isSimple) ? text : u"(" + text + u")";
}

class TEquation {
 public:
  explicit TEquation(std::u16string_view code) : code_(code), separator_(code.find(u';') != code.npos ? u';' : u',') {}

  // Up to the end, or, of an argument, to what ends it.
  std::u16string ReadText(int depth) {
    std::u16string text;
    for (int open = 0; at_ < code_.size(); at_++) {
      const char16_t c = code_[at_];
      if (depth == 0 && code_.substr(at_).starts_with(u"\\*")) {
        SkipFormat();
        continue;
      }
      if (c == u'\\' && at_ + 1 < code_.size()) {
        at_++;
        text += IsAsciiLetter(code_[at_]) && depth < Deepest ? ReadPart(depth) : std::u16string(1, code_[at_]);
        continue;
      }
      if (depth > 0 && open == 0 && (c == separator_ || c == u')')) break;
      open += (c == u'(') - (c == u')');
      text += c;
    }
    TrimSpacesW(text);
    return text;
  }

 private:
  static constexpr int Deepest = 20;

  // To the last character of "\* hps10" or "\* "Font:Arial"".
  void SkipFormat() {
    at_ = std::min(code_.find_first_not_of(u' ', at_ + 2), code_.size());
    const bool quoted = code_.substr(at_).starts_with(u'"');
    const size_t end = quoted ? code_.find(u'"', at_ + 1) : code_.find_first_of(u" \\", at_);
    at_ = std::min(end, code_.size()) - !quoted;
  }

  // "\f(1;2)", from its letter to its last character. Options may stand in front of the arguments: "\s\up8(2)".
  std::u16string ReadPart(int depth) {
    const char16_t kind = code_[at_] | 0x20;
    for (; at_ < code_.size() && code_[at_] != u'('; at_++) {
      if (code_[at_] == u'\\') at_++;  // a bracket to be drawn may follow
    }
    // Sounds written above a word.
    const bool isRuby = kind == u'o' && code_.substr(std::min(at_, code_.size())).starts_with(u"(\\s\\up");
    std::vector<std::u16string> arguments;
    while (at_ < code_.size() && code_[at_] != u')') {
      at_++;
      arguments.push_back(ReadText(depth + 1));
    }
    if (kind == u'f' && arguments.size() == 2) return Grouped(arguments[0]) + u"/" + Grouped(arguments[1]);
    if (isRuby && arguments.size() == 2) return arguments[1] + u" (" + arguments[0] + u")";
    std::u16string text;
    for (const std::u16string& argument : arguments) {
      if (kind == u'r' && &argument == &arguments.back())
        text += u"√(" + argument + u")";
      else
        text += (text.empty() ? u"" : u" ") + argument;
    }
    return kind == u'b' ? u"(" + text + u")" : text;
  }

  std::u16string_view code_;
  const char16_t separator_;  // which depends on the author's country
  size_t at_ = 0;
};

}  // namespace

std::u16string EquationText(std::u16string_view code) {
  code.remove_prefix(std::min(code.find(u' '), code.size()));
  return TEquation(code).ReadText(0);
}
