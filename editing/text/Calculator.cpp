//   sum      term {("+" | "-") term}                 200 + 10% is 220
//   term     [operator] factor {[operator] factor}   200 * 10% is 20; "2(3+4)" needs no operator
//   factor   {sign} ("(" sum ")" | number | fraction) [power] ["%"]
//   power    raised digits, perhaps with a sign, right behind the factor: 10², 10⁻³
//   fraction raised digits "/" lowered digits         ¹/₂
//
// Blanks and the names of currencies may stand between any two of these, but for the power.
#include "editing/text/Calculator.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "document/view/DocView.h"
#include "foundation/core/System.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

struct TCurrency {
  // Places that are not filled hold empty names, so FindCurrency must not be asked for an empty
  // word; its callers check for the end of the text first.
  std::array<std::u16string_view, 3> Names;
  std::u16string_view Before, After;  // the result
};
// When several currencies were met, the result has the first one here.
constexpr TCurrency Currencies[] = {
    {{u"dollars", u"dollar", u"$"}, u"$", u""}, {{u"usd"}, u"USD", u""}, {{u"eur"}, u"", u" EUR"},
    {{u"euros", u"euro", u"€"}, u"", u" €"},    {{u"£"}, u"£", u""},     {{u"¥"}, u"", u"¥"},
};

// How the operands were written; the result follows them.
struct TNotation {
  char16_t ThousandsMark = 0;  // but for spaces
  // The end of the table means that none was met. Peek keeps the smaller pointer, which is why the
  // order of the table decides.
  const TCurrency* Currency = std::end(Currencies);
  bool TwoDecimals = false;
  char16_t Groups = 0;  // what stood between thousands
};

// The range counts from the start of the text that was evaluated; Calculate turns it into offsets
// in the paragraph.
struct TFailure {
  std::string Message;
  size_t From, To;
};
constexpr const char* Overflow = "dépassement de capacité";

bool IsOneOf(char16_t c, std::u16string_view set) { return set.find(c) != set.npos; }
bool IsSpace(char16_t c) {
  return c == u' ' || c == scNoBreakSpace || c == 0xA0 || c == 0x202F || (c >= 0x2002 && c <= 0x200A);
}
// Control characters such as tabs separate like spaces, but the no-break hyphen has to remain
// visible as a minus sign.
bool IsBlank(char16_t c) { return IsSpace(c) || (c < u' ' && c != scNoBreakHyphen); }

// A run of letters, or any other one character.
std::u16string_view WordAt(std::u16string_view text, size_t at) {
  size_t end = at;
  while (end < text.size() && IsCharAlphaW(text[end])) end++;
  // At least one character, so that a loop which steps from word to word gets on.
  return text.substr(at, std::max<size_t>(1, end - at));
}

const TCurrency* FindCurrency(std::u16string_view name) {
  // Whole words are compared, without regard to case: "EUR" is found, "euro5" is found as "euro",
  // but "eurox" is not.
  const std::u16string word = LowerCaseW(name);
  return std::ranges::find_if(Currencies, [&](auto& currency) { return std::ranges::count(currency.Names, word) > 0; });
}

bool IsPriceEnd(std::u16string_view text, size_t at) {
  while (at < text.size() && IsSpace(text[at])) at++;
  return at < text.size() && FindCurrency(WordAt(text, at)) != std::end(Currencies);
}

// In "1.250 + 12,50" the point stands between thousands, in "1,250 + 12.50" the comma; in "1.250 €" it is the one that
// isn't the user's decimal sign, as no price has three decimals. 0 where both may be decimal marks.
char16_t FindThousandsMark(std::u16string_view text) {
  // The arrays below are indexed by the place of the mark in here.
  constexpr std::u16string_view Marks = u".,";
  bool groups[2] = {}, decimals[2] = {}, prices[2] = {};
  size_t number = 0;  // where the digits before the mark begin
  for (size_t at = 0; at < text.size(); at++) {
    if (IsDigit(text[at])) continue;
    if (const size_t mark = Marks.find(text[at]); mark != Marks.npos) {
      const size_t next = std::min(text.find_first_not_of(u"0123456789", at + 1), text.size());
      const char16_t before = number > 0 ? text[number - 1] : u' ';
      // A group either continues one with the same mark, as in "1.250.000", or follows a number
      // that does not begin with 0: "0.125" is a decimal number.
      const bool goesOn = before == text[at], starts = !IsOneOf(before, Marks) && text[number] != u'0';
      // Three digits behind the mark and one to three in front. In "1,250 + 12.50" the comma is at
      // 1 and its digits end at 5, which makes 4 and a group; the point is at 10 and its digits
      // end at 13, which makes 3 and a decimal mark.
      const bool group = next - at == 4 && at > number && at - number <= 3 && (goesOn || starts);
      (group ? groups : decimals)[mark] = true;
      prices[mark] |= group && text[at] != DecimalSeparator && IsPriceEnd(text, next);
    }
    number = at + 1;
  }
  for (const size_t mark : {0, 1}) {
    // One use as a decimal mark rules a mark out. "1.250" on its own proves nothing and is left to
    // be read as a decimal number.
    if (groups[mark] && !decimals[mark] && (decimals[1 - mark] || prices[mark])) return Marks[mark];
  }
  return 0;
}

// By their digits.
constexpr std::u16string_view Raised = u"⁰¹²³⁴⁵⁶⁷⁸⁹", Lowered = u"₀₁₂₃₄₅₆₇₈₉";
constexpr char16_t RaisedPlus = u'⁺', RaisedMinus = u'⁻';

// The 0 ends the array, which is converted to a view by its length up to there. It is not part of
// that view, so the 0 that Peek gives at the end of the text is no sign.
constexpr char16_t MinusSigns[] = {u'-', u'−', u'–', u'‑', scNoBreakHyphen, 0};
constexpr std::u16string_view Times = u"*·×", DividedBy = u"/:÷";

// "12 + 16 =" asks for its result, too.
std::u16string_view WithoutEqualsSign(std::u16string_view text) {
  // Cutting at the end keeps the offsets of errors valid.
  size_t end = text.size();
  while (end > 0 && IsBlank(text[end - 1])) end--;
  return end > 0 && text[end - 1] == u'=' ? text.substr(0, end - 1) : text;
}

// A parser by recursive descent, with a method for each rule of the grammar above. They share at_,
// which a method leaves behind what it has read, and write what they learn about currencies and
// groups to the notation. An object evaluates its text once, as at_ is not set back.
class TEvaluator {
 public:
  TEvaluator(std::u16string_view text, TNotation& notation) : text_(WithoutEqualsSign(text)), notation_(notation) {}

  // Raises TFailure.
  long double Evaluate() {
    const long double value = Sum();
    // Sum stops at the end or at a bracket that closes nothing, as in "3)".
    if (Peek()) throw NoNumber(at_, at_ + 1);
    return value;
  }

 private:
  struct TOperand {
    long double Value;
    bool Percent = false;
    long double Fraction() const { return Percent ? Value / 100 : Value; }
  };

  // Gives 0 behind the end, so looking several characters ahead needs no check.
  char16_t At(size_t index) const { return index < text_.size() ? text_[index] : u'\0'; }
  bool AtSign() { return Peek() == u'+' || IsOneOf(Peek(), MinusSigns); }

  std::u16string_view Word() const { return WordAt(text_, at_); }

  // The next character that counts; 0 at the end.
  char16_t Peek() {
    for (; at_ < text_.size(); at_ += Word().size()) {
      if (IsBlank(text_[at_])) continue;
      const TCurrency* currency = FindCurrency(Word());
      if (currency == std::end(Currencies)) break;
      notation_.Currency = std::min(notation_.Currency, currency);
    }
    return At(at_);
  }

  long double Checked(long double value, size_t from) const {
    // Catches infinity and what is not a number, for instance a root of a negative one, before it
    // spreads through further steps.
    if (!std::isfinite(value)) throw TFailure{Overflow, from, at_};
    return value;
  }

  TFailure NoNumber(size_t from, size_t to) const {
    constexpr size_t Longest = 64;
    std::u16string token(text_.substr(from, std::min(to - from, Longest)));
    std::ranges::replace_if(token, IsBlank, u' ');
    return {"\"" + WideToUtf8(token) + (to - from > Longest ? "..." : "") + "\" n'est pas un nombre valide", from, to};
  }

  long double Sum() {
    const size_t from = at_;
    long double sum = Term().Value;
    while (AtSign()) {
      const TOperand term = Term();  // with its sign
      // A percentage refers to the sum so far: 200 - 10% is 200 + 200 * -0.1 = 180, as Factor has
      // already put the sign into the value.
      sum = Checked(sum + (term.Percent ? sum * term.Fraction() : term.Value), from);
    }
    return sum;
  }

  TOperand Term() {
    const size_t from = at_;
    // With an operator in front the term begins with 1, and the loop reads the operator: "/4"
    // gives 0.25.
    TOperand term = IsOneOf(Peek(), Times) || IsOneOf(Peek(), DividedBy) ? TOperand{1} : Factor();
    while (Peek() && Peek() != u')' && !AtSign()) {
      const bool divides = IsOneOf(Peek(), DividedBy);
      // Where there is no operator nothing is skipped, and the next factor is multiplied: "2(3+4)"
      // is 14.
      if (divides || IsOneOf(Peek(), Times) || Word() == u"x" || Word() == u"X") at_++;
      // Moves at_ across blanks, so that an error marks the operand without them.
      Peek();
      const size_t operand = at_;
      const long double factor = Factor().Fraction();
      if (divides && factor == 0) throw TFailure{"division par zéro", operand, operandEnd_};
      // The product is no percentage any more: in "200 + 10% * 2" the term is 0.2, and the sum
      // 200.2.
      term = {Checked(divides ? term.Fraction() / factor : term.Fraction() * factor, from)};
    }
    return term;
  }

  TOperand Factor() {
    bool negative = false;
    // AtSign brings at_ to the sign through Peek. Several signs cancel each other: "--5" is 5.
    for (; AtSign(); at_++) negative ^= Peek() != u'+';
    const size_t from = at_;
    TOperand factor{Peek() == u'(' ? Bracket() : IsOneOf(Peek(), Raised) ? Fraction() : Number()};
    // Before the sign is applied: "-2²" is -4, while "(-2)²" is 4.
    factor.Value = Checked(std::pow(factor.Value, Power()), from);
    // Kept apart from at_, which the search for "%" moves across blanks.
    operandEnd_ = at_;
    if (negative) factor.Value = -factor.Value;
    factor.Percent = Peek() == u'%';
    if (factor.Percent) operandEnd_ = ++at_;
    return factor;
  }

  long double Bracket() {
    constexpr int Deepest = 200;
    // Brackets call Sum again, so their depth is limited to keep the stack from running out.
    if (++depth_ > Deepest) throw TFailure{Overflow, 0, text_.size()};
    at_++;
    const long double value = Sum();
    if (Peek() != u')') throw TFailure{"parenthèse fermante \")\" manquante", at_, at_};
    at_++;
    depth_--;
    return value;
  }

  std::string DigitsOf(std::u16string_view set) {
    std::string digits;
    // The place of a character in the set is its digit: "²" is at 2 and gives '2'.
    for (; IsOneOf(At(at_), set); at_++) digits += static_cast<char>('0' + set.find(At(at_)));
    return digits;
  }
  long double WholeNumberOf(std::u16string_view set) { return std::strtold(DigitsOf(set).c_str(), nullptr); }

  long double Power() {
    // Looks with At instead of Peek, as a blank would end the factor. A raised sign without digits
    // behind it is left unread.
    const bool negative = At(at_) == RaisedMinus, hasSign = negative || At(at_) == RaisedPlus;
    if (!IsOneOf(At(at_ + hasSign), Raised)) return 1;
    at_ += hasSign;
    const long double power = WholeNumberOf(Raised);
    return negative ? -power : power;
  }

  long double Fraction() {
    const size_t from = at_;
    const long double above = WholeNumberOf(Raised);
    const bool hasStroke = IsOneOf(At(at_), u"/⁄");
    at_ += hasStroke;
    // Checked before the digits are read, since no digits at all would count as 0 and look like a
    // division by zero.
    if (!hasStroke || !IsOneOf(At(at_), Lowered)) throw NoNumber(from, at_);
    const long double below = WholeNumberOf(Lowered);
    if (below == 0) throw TFailure{"division par zéro", from, at_};
    return above / below;
  }

  // "1 250": a space in front of exactly three digits.
  bool AtThousands() const {
    return IsSpace(At(at_)) && IsDigit(At(at_ + 1)) && IsDigit(At(at_ + 2)) && IsDigit(At(at_ + 3)) &&
           !IsDigit(At(at_ + 4));
  }

  std::string Digits() {
    std::string digits;
    // Spaces group thousands only in front of the decimal mark. "1 250,5" becomes "1250.5": the
    // space is dropped and the comma written as a point.
    for (; IsDigit(At(at_)) || IsOneOf(At(at_), u",.") || (digits.find('.') == digits.npos && AtThousands()); at_++) {
      if (IsSpace(At(at_)) || At(at_) == notation_.ThousandsMark) {
        // The first mark met decides for the result. The document's own character for a no-break
        // space is replaced by the usual one.
        if (notation_.Groups == 0) notation_.Groups = At(at_) == scNoBreakSpace ? u'\xA0' : At(at_);
        continue;
      }
      digits += At(at_) == u',' ? '.' : static_cast<char>(At(at_));
    }
    // Digits behind the mark may be raised: "12,⁵⁰" becomes "12.50".
    if (digits.size() > 1 && digits.back() == '.') digits += DigitsOf(Raised);  // of a price
    return digits;
  }

  std::string Exponent() {
    const size_t from = at_, digit = at_ + 1 + IsOneOf(At(at_ + 1), u"+-");
    // Nothing is read unless a digit follows, so the "e" of "2eur" remains for the currency.
    if (!IsOneOf(At(at_), u"eE") || !IsDigit(At(digit))) return {};
    for (at_ = digit; IsDigit(At(at_));) at_++;
    return WideToUtf8(text_.substr(from, at_ - from));
  }

  long double Number() {
    const size_t from = at_;
    const char16_t first = Peek();
    if (!first || first == u')' || IsOneOf(first, Times) || IsOneOf(first, DividedBy)) {
      throw TFailure{"expression manquante", at_, at_};
    }
    std::string number = Digits();
    if (number.empty()) throw NoNumber(from, from + Word().size());
    // "12.50" has its point at the third place from the end. Asked before the exponent is added,
    // which would shift that place.
    notation_.TwoDecimals |= number.size() > 3 && number[number.size() - 3] == '.';
    number += Exponent();
    const size_t end = at_;
    // Peek has moved on only if something stood between: raised digits right behind the number are
    // its power, those behind a blank another number.
    const bool raised = IsOneOf(Peek(), Raised) && at_ > end;
    if (IsDigit(Peek()) || IsOneOf(Peek(), u",.") || raised) {  // two numbers side by side are no product
      // Reads the second number just to let the error cover both.
      Digits();
      DigitsOf(Raised);
      throw NoNumber(from, at_);
    }
    // Back in front of the blanks, or Power would accept raised digits that do not follow
    // directly.
    at_ = end;
    long double value = 0;
    const auto [stop, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    if (error == std::errc::result_out_of_range) throw TFailure{Overflow, from, end};
    // A second decimal mark ends the conversion early: "1.2.3" stops behind "1.2" and is refused.
    if (stop != number.data() + number.size()) throw NoNumber(from, end);
    return value;
  }

  const std::u16string_view text_;
  TNotation& notation_;
  size_t at_ = 0, operandEnd_ = 0;
  int depth_ = 0;
};

std::u16string FormatResult(long double value, const TNotation& notation) {
  constexpr int Decimals = 6;
  // Up to there the sign, the digits and the decimals fit into the buffer; larger values get an
  // exponent and no groups.
  const bool plain = std::abs(value) < 1e10L;
  // Smaller amounts would round to zero with six decimals and could keep their minus.
  if (std::abs(value) < 5e-7L) value = 0;  // never "-0"
  char buffer[32];
  const auto format = plain ? std::chars_format::fixed : std::chars_format::scientific;
  std::string text(buffer, std::to_chars(buffer, std::end(buffer), value, format, Decimals).ptr);
  // 12.500000 becomes 12.50 where an operand had two decimals, else 12.5. The count keeps the
  // zeros of whole numbers: 100.000000 ends as "100." and loses its point below.
  for (int left = Decimals; plain && left > (notation.TwoDecimals ? 2 : 0) && text.back() == '0'; left--)
    text.pop_back();
  if (text.back() == '.') text.pop_back();
  std::u16string result = Utf8ToWide(UseLocaleDecimalSeparator(text));
  if (plain && notation.Groups != 0) {
    // Groups are inserted from the decimal mark to the left: "1234567" becomes "1234 567", then "1
    // 234 567". The test for a digit stops at a minus, so "-123456" gives "-123 456". If the
    // groups use the user's decimal sign, the decimals get the other mark.
    size_t mark = std::min(result.find(DecimalSeparator), result.size());
    if (mark < result.size() && notation.Groups == DecimalSeparator)
      result[mark] = notation.Groups == u',' ? u'.' : u',';
    while (mark > 3 && IsDigit(result[mark - 4])) result.insert(mark -= 3, 1, notation.Groups);
  }
  if (notation.Currency == std::end(Currencies)) return result;
  return result.insert(0, notation.Currency->Before).append(notation.Currency->After);
}

bool IsExpression(std::u16string_view text) {
  try {
    TNotation notation{FindThousandsMark(text)};
    TEvaluator(text, notation).Evaluate();
    return true;
  } catch (const TFailure&) {
    return false;
  }
}

// The text with what is raised or lowered written in characters of their own.
std::u16string TextWithLevels(TPar& par) {
  // Before the text is taken, so that text and items match. One character replaces one, and
  // offsets in the result are valid in the paragraph.
  par.Normalize();
  std::u16string text = par.GetText();
  const auto move = [](char16_t c, int32_t level) {
    const bool raised = level == vpSuperscript;
    if (IsDigit(c)) return (raised ? Raised : Lowered)[c - u'0'];
    if (raised && c == u'+') return RaisedPlus;
    return raised && IsOneOf(c, MinusSigns) ? RaisedMinus : c;
  };
  int32_t level = DefaultCharFormat()[cpVertPos];
  size_t offset = 0;
  for (const TContentItem& item : par.Content) {
    // A tag sets the level for the items behind it, until the next such tag.
    if (item.IsTag(cpVertPos)) level = static_cast<int32_t>(item.Value);
    for (const size_t end = offset + static_cast<size_t>(item.Length()); offset < end; offset++) {
      if (level != vpBaseline) text[offset] = move(text[offset], level);
    }
  }
  return text;
}

}  // namespace

// Evaluates the selected part of each paragraph as an expression of its own and adds up the
// results. The first one that fails ends the calculation with its message and place. Blank parts
// are skipped; if nothing else is there, the result is 0.
TCalculation Calculate(TDocModel& doc, const TCompoundFragment& ranges) {
  struct TPart {
    int Par;
    int32_t From;
    std::u16string Text;
  };
  std::vector<TPart> parts;
  std::u16string all;
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const int32_t mark = doc.GetParLength(par) - 1;
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = par == range.End.Par ? std::min(range.End.Offset, mark) : mark;
      if (from >= to) continue;
      const std::u16string text =
          TextWithLevels(*doc.Pars[par]).substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
      if (std::ranges::all_of(text, IsBlank)) continue;
      // The separator keeps the digits of two paragraphs from running together when the marks are
      // examined.
      all.append(text).append(u"\r");
      parts.push_back({par, from, text});
    }
  }
  // Shared by the parts: "12.50" in one paragraph settles what the comma of "1,250" in another
  // means, and a currency met in one is given to the sum.
  TNotation notation{FindThousandsMark(all)};
  long double sum = 0;
  for (const TPart& part : parts) {
    try {
      sum += TEvaluator(part.Text, notation).Evaluate();
      if (!std::isfinite(sum)) throw TFailure{Overflow, 0, part.Text.size()};
    } catch (const TFailure& failure) {
      const auto offset = [&](size_t index) { return part.From + static_cast<int32_t>(index); };
      return {.Error = failure.Message,
              .ErrorRange = MakeParFragment(part.Par, offset(failure.From), offset(failure.To))};
    }
  }
  return {.Result = FormatResult(sum, notation)};
}

// Tries the ranges around the caret and takes the longest that can be evaluated, the leftmost
// among equals.
std::optional<TFragment> FindExpressionAtCaret(TDocView& doc) {
  constexpr int32_t Window = 64;
  const std::u16string text = TextWithLevels(*doc.Pars[doc.Caret.Par]);
  const int32_t caret = doc.Caret.Offset, behind = static_cast<int32_t>(text.size()) - 1 - caret;
  // A side with little text leaves its share to the other. With the caret at 100 and 10 characters
  // behind it, left is 100 - (64 - 10) = 46 and right is 110.
  int32_t left = caret - std::min(caret, Window - std::min(behind, Window / 2));
  int32_t right = caret + std::min(behind, Window - std::min(caret, Window / 2));
  const auto at = [&](int32_t offset) { return text[static_cast<size_t>(offset)]; };
  const auto parts = [&](int32_t offset) { return at(offset) == scTab || at(offset) == scLineBreak; };
  // Tabs and line breaks bound the window: the last one before the caret on the left, the first
  // one from the caret on to the right.
  for (int32_t i = left; i < caret; i++) left = parts(i) ? i + 1 : left;
  for (int32_t i = right; i-- > caret;) right = parts(i) ? i : right;
  TDocSpan best;
  for (int32_t start = left; start <= caret; start++) {
    for (int32_t end = right; end >= caret; end--) {
      // Blanks at the ends are not selected, nor is a division sign in front, which may just
      // separate words.
      int32_t from = start, to = end;
      while (from < to && (IsBlank(at(from)) || IsOneOf(at(from), DividedBy))) from++;
      while (from < to && IsBlank(at(to - 1))) to--;
      // Further ends give shorter ranges for this start, so none of them could be better; this
      // also saves most evaluations once a long one is found.
      if (to - from <= best.Length) break;
      if (IsExpression({text.data() + from, text.data() + to})) best = {{doc.Caret.Par, from}, to - from};
    }
  }
  return best.Length > 0 ? std::optional(MakeFragmentFromSpan(best)) : std::nullopt;
}
