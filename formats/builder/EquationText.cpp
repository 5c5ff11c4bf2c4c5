/*
 * Reads the code of an equation field by recursive descent and builds a TFormula from it.
 * ReadText() collects plain signs and hands each backslash with a letter to ReadPart(), which
 * calls ReadText() again for every argument. Both move the same position at_: ReadText() stops on
 * the sign that ends an argument, ReadPart() on its closing bracket, and the caller steps over it.
 */
#include "formats/builder/EquationText.h"

#include <algorithm>
#include <vector>

namespace {

bool IsAsciiLetter(char16_t c) { return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z'); }

TFormula Ruby(const TFormula& sounds, const TFormula& word) {
  std::u16string text;
  for (const TFormula::TPiece& piece : word.Pieces()) text += piece.Text;
  text += u" (";
  for (const TFormula::TPiece& piece : sounds.Pieces()) text += piece.Text;
  return TFormula(text + u")");
}

class TEquation {
 public:
  // A semicolon anywhere makes commas ordinary text: "\f(1,5;2)" is 1,5 over 2, while "\f(1,2)" is
  // 1 over 2.
  explicit TEquation(std::u16string_view code) : code_(code), separator_(code.find(u';') != code.npos ? u';' : u',') {}

  // Up to the end, or, of an argument, to what ends it.
  TFormula ReadText(int depth) {
    std::vector<TFormula> parts;
    std::u16string text;
    for (int open = 0; at_ < code_.size(); at_++) {
      const char16_t c = code_[at_];
      if (depth == 0 && code_.substr(at_).starts_with(u"\\*")) {
        SkipFormat();
        continue;
      }
      if (c == u'\\' && at_ + 1 < code_.size()) {
        at_++;
        // From the deepest level on, the letter is taken as text, which limits the recursion.
        // Other signs behind a backslash, such as a bracket, are text as well and are not counted
        // in open.
        if (IsAsciiLetter(code_[at_]) && depth < Deepest) {
          parts.emplace_back(std::exchange(text, {}));
          parts.push_back(ReadPart(depth));
        } else {
          text += code_[at_];
        }
        continue;
      }
      // Brackets within an argument are counted, so that in "\r(2;f(x))" the first closing one
      // belongs to f(x) and only the second ends the argument.
      if (depth > 0 && open == 0 && (c == separator_ || c == u')')) break;
      open += (c == u'(') - (c == u')');
      if (c != u' ' || !text.empty() || !parts.empty()) text += c;
    }
    // If there are only blanks, npos + 1 is 0 and the text becomes empty.
    text.resize(text.find_last_not_of(u' ') + 1);
    parts.emplace_back(text);
    return TFormula::Row(std::move(parts));
  }

 private:
  static constexpr int Deepest = 20;

  // To the last character of "\* hps10" or "\* "Font:Arial"".
  void SkipFormat() {
    at_ = std::min(code_.find_first_not_of(u' ', at_ + 2), code_.size());
    const bool quoted = code_.substr(at_).starts_with(u'"');
    const size_t end = quoted ? code_.find(u'"', at_ + 1) : code_.find_first_of(u" \\", at_);
    // Stops on the closing quote, or on the last character of an unquoted word, since the loop in
    // ReadText() goes one further. The blank behind "hps10" is thus still read.
    at_ = std::min(end, code_.size()) - !quoted;
  }

  // "\f(1;2)", from its letter to its last character. Options may stand in front of the arguments: "\s\up8(2)".
  TFormula ReadPart(int depth) {
    const char16_t kind = code_[at_] | 0x20;
    const size_t begin = at_;
    for (; at_ < code_.size() && code_[at_] != u'('; at_++) {
      if (code_[at_] == u'\\') at_++;  // a bracket to be drawn may follow
    }
    // A backslash at the very end takes at_ one beyond the code, where substr() would throw.
    at_ = std::min(at_, code_.size());
    const std::u16string_view options = code_.substr(begin, at_ - begin);
    // Sounds written above a word.
    const bool isRuby = kind == u'o' && code_.substr(at_).starts_with(u"(\\s\\up");
    std::vector<TFormula> arguments;
    while (at_ < code_.size() && code_[at_] != u')') {
      // Steps over the opening bracket first, then over each separator: "(1;2)" gives two
      // arguments.
      at_++;
      arguments.push_back(ReadText(depth + 1));
    }
    if (arguments.size() == 2) {
      TFormula &first = arguments[0], &second = arguments[1];
      if (kind == u'f') return TFormula::Fraction(std::move(first), std::move(second));
      if (kind == u'r') return TFormula::Root(std::move(first), std::move(second));
      if (isRuby) return Ruby(first, second);
    }
    if (arguments.size() == 1) {
      TFormula& only = arguments[0];
      if (kind == u'r') return TFormula::Root({}, std::move(only));
      if (options.starts_with(u"s\\up")) return TFormula::Indexed({}, {}, std::move(only));
      if (options.starts_with(u"s\\do")) return TFormula::Indexed({}, std::move(only), {});
      // The brackets of "\b" are added below, so its argument is not returned bare.
      if (kind != u'b') return std::move(only);
    }
    TFormula text = TFormula::Table(std::move(arguments), u" ");
    return kind == u'b' ? TFormula::Enclosed(u"(", std::move(text), u")") : text;
  }

  std::u16string_view code_;
  const char16_t separator_;  // which depends on the author's country
  size_t at_ = 0;
};

}  // namespace

TFormula EquationOf(std::u16string_view code) {
  // Drops the name of the field. Without a blank nothing is left, and the formula is empty.
  code.remove_prefix(std::min(code.find(u' '), code.size()));
  return TEquation(code).ReadText(0);
}
