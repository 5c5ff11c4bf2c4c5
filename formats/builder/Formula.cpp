/*
 * Writes formulas as one line of text, with brackets where the line would otherwise be read
 * differently from the drawing. A formula is a list of pieces, each text at one height or an XML
 * item, with a bond_ that tells how tightly it holds together; a looser bond is a greater value.
 * The building functions compare the bonds of their parts to decide on brackets, join the pieces
 * with Append(), which leaves bond_ alone, and then set the bond of the result. Row() does the
 * same for neighbours, by the signs that meet.
 */
#include "formats/builder/Formula.h"

#include <algorithm>
#include <utility>

#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

constexpr std::u16string_view TimesSigns = u"·×*⋅∗•";

bool IsOneOfSigns(char16_t c, std::u16string_view signs) { return signs.find(c) != signs.npos; }

// It keeps apart what stands before it from what follows: "+", "=", a comma, a wide blank.
bool Separates(char16_t c) {
  if (IsOneOfSigns(c, u"+-−–±=<>,;|¬\t\n") || IsOneOfSigns(c, TimesSigns)) return true;
  if (c >= 0x2000 && c <= 0x2003) return true;
  // Arrows and mathematical operators separate, except for those listed, which belong to what
  // follows or stand for a quantity.
  return c >= 0x2190 && c <= 0x22FF && !IsOneOfSigns(c, u"∂∆∇∏∐∑√∛∜∞∫∬∭∮∅∠∕");
}

// True for "(a+b)", false for "(a)(b)", where the first bracket closes before the end. The kinds
// of brackets are not told apart.
bool IsInOneBracket(std::u16string_view text) {
  if (text.size() < 2 || !IsOneOfSigns(text.front(), u"([{")) return false;
  int open = 0;
  for (size_t i = 0; i < text.size(); i++) {
    open += IsOneOfSigns(text[i], u"([{") - IsOneOfSigns(text[i], u")]}");
    if (open <= 0) return i + 1 == text.size();
  }
  return false;
}

bool IsMark(char16_t c) { return c >= 0x0300 && c <= 0x036F; }

// Accents, primes and the second half of a surrogate pair do not count, so x with a bar or a prime
// is one letter.
size_t CountLetters(std::u16string_view text) {
  return static_cast<size_t>(
      std::ranges::count_if(text, [](char16_t c) { return !IsMark(c) && (c & 0xFC00) != 0xDC00 && c != u'′'; }));
}

}  // namespace

// For a word, "3,14", "x" and "abcd" are Single, but "ab" is a Product. "dx" and "n!" are Power,
// "a/b" is a Quotient, "a+b" a Sum. An empty word passes as a number, so front() is not reached
// for it.
TFormula::TBond TFormula::BondOf(std::u16string_view text, bool isWord) {
  constexpr size_t shortestWord = 4;  // with fewer letters it is rather a product
  const auto isDigit = [](char16_t c) { return (c >= u'0' && c <= u'9') || c == u',' || c == u'.' || c == u'\u00A0'; };
  if (IsInOneBracket(text)) return Single;
  const size_t letters = CountLetters(text);
  if (isWord && (std::ranges::all_of(text, isDigit) || (letters == 1 && !Separates(text.front())) ||
                 (letters >= shortestWord && std::ranges::all_of(text, IsCharAlphaW))))
    return Single;
  if (letters == 2 && (IsOneOfSigns(text.front(), u"d∂Δ∆δ") || text.back() == u'!')) return Power;
  TBond bond = Product;
  int open = 0;
  for (const char16_t c : text) {
    open += IsOneOfSigns(c, u"([{") - IsOneOfSigns(c, u")]}");
    // What stands in brackets does not loosen the whole: "f(a+b)" stays a Product.
    if (open > 0) continue;
    // Nothing is looser than a sum, so the search can end; behind a quotient it goes on, since
    // "a/b+c" is a Sum.
    if (Separates(c) && !IsOneOfSigns(c, TimesSigns)) return Sum;
    if (IsOneOfSigns(c, u"/∕÷:")) bond = Quotient;
  }
  return bond;
}

TFormula::TFormula(std::u16string_view signs) {
  Append(signs);
  bond_ = BondOf(Text(), true);
}

TFormula TFormula::OfItem(const TXML* item) {
  TFormula formula;
  formula.pieces_.push_back({.Item = item});
  // Keeps Row() from merging the item with the signs beside it.
  formula.signsOnly_ = false;
  return formula;
}

void TFormula::Append(std::u16string_view text, TVertPos position) {
  if (text.empty()) return;
  // Text at the same height continues the last piece; behind an item a new one is begun.
  if (pieces_.empty() || pieces_.back().Item || pieces_.back().Position != position)
    pieces_.push_back({.Position = position});
  pieces_.back().Text += text;
}

void TFormula::Append(TFormula part) {
  for (TPiece& piece : part.pieces_) {
    if (piece.Item)
      pieces_.push_back(std::move(piece));
    else
      Append(piece.Text, piece.Position);
  }
}

// Text is raised only once: a power in it is written with the signs that there are for it.
void TFormula::Shift(TVertPos position) {
  static constexpr std::u16string_view digits = u"⁰¹²³⁴⁵⁶⁷⁸⁹";
  TFormula shifted;
  for (TPiece& piece : pieces_) {
    std::u16string text = std::move(piece.Text);
    if (piece.Position == vpSuperscript) {
      // In a raised x², the 2 becomes the sign "²", while n becomes "^n" and n+1 becomes "^(n+1)".
      // The empty text of an item counts as a number and so gets no "^".
      const bool isNumber = std::ranges::all_of(text, [](char16_t c) { return c >= u'0' && c <= u'9'; });
      for (char16_t& c : text) c = isNumber ? digits[c - u'0'] : c;
      if (!isNumber) text = CountLetters(text) == 1 ? u"^" + text : u"^(" + text + u")";
    }
    shifted.Append(text, position);
    if (piece.Item) shifted.pieces_.push_back({.Position = position, .Item = piece.Item});
  }
  pieces_ = std::move(shifted.pieces_);
}

std::u16string TFormula::Text() const {
  std::u16string text;
  for (const TPiece& piece : pieces_) {
    // An item appears as a line feed, which Separates() takes for a separating sign.
    if (piece.Position == vpBaseline) text += piece.Item ? u"\n" : piece.Text;
  }
  TrimSpacesW(text);
  return text;
}

// Raised and lowered text is passed over. An item, or nothing at all, gives a line feed, so that
// neighbours do not count as tied to it.
char16_t TFormula::SignAt(bool end) const {
  for (size_t i = 0; i < pieces_.size(); i++) {
    const TPiece& piece = pieces_[end ? pieces_.size() - 1 - i : i];
    if (piece.Item) break;
    const size_t at = end ? piece.Text.find_last_not_of(u' ') : piece.Text.find_first_not_of(u' ');
    if (piece.Position == vpBaseline && at != piece.Text.npos) return piece.Text[at];
  }
  return u'\n';
}

TFormula TFormula::Bracketed(bool isNeeded) && {
  return isNeeded ? Enclosed(u"(", std::move(*this), u")") : std::move(*this);
}

TFormula TFormula::Enclosed(std::u16string_view before, TFormula content, std::u16string_view after) {
  TFormula formula;
  formula.Append(before);
  formula.Append(std::move(content));
  formula.Append(after);
  // With a bracket on one side only, the content is still open to its neighbours and counts as
  // loosely as a sum.
  formula.bond_ = before.empty() || after.empty() ? Sum : Single;
  formula.signsOnly_ = false;
  return formula;
}

TFormula TFormula::Row(std::vector<TFormula> parts) {
  std::vector<TFormula> joined;
  for (TFormula& part : parts) {
    if (part.IsEmpty()) continue;
    // Signs that arrive one by one are joined first, since BondOf() can tell a number or word only
    // from the whole.
    if (part.signsOnly_ && !joined.empty() && joined.back().signsOnly_)
      joined.back().Append(std::move(part));
    else
      joined.push_back(std::move(part));
  }
  for (TFormula& part : joined) {
    if (part.signsOnly_) part.bond_ = BondOf(part.Text(), true);
  }
  if (joined.empty()) return {};
  if (joined.size() == 1) return std::move(joined.front());
  const bool endsOpen = joined.back().bond_ == Open;
  TFormula row;
  for (size_t i = 0; i < joined.size(); i++) {
    TFormula& part = joined[i];
    // The part before is read from the finished row, brackets included; the part after has not
    // been moved yet.
    const char16_t before = row.SignAt(true), after = i + 1 < joined.size() ? joined[i + 1].SignAt(false) : u'\n';
    const bool isTied = !Separates(before) && !IsOneOfSigns(before, u"([{");
    const bool ties = !Separates(after) && !IsOneOfSigns(after, u")]}");
    const auto isFunction = [&](const TFormula& each) {
      return each.bond_ == Open && IsCharAlphaW(each.SignAt(false));
    };
    // Raised text in front of its sign, as in ³√x, would go with what stands before it.
    bool needsBrackets = isTied && part.pieces_.front().Position != vpBaseline && part.SignAt(false) != u'\n';
    // "2" in front of a/b gives "2(a/b)", but "1+" leaves the fraction as it is.
    if (part.bond_ == Quotient) needsBrackets |= isTied || ties;
    // √x in front of y becomes "(√x)y". For the last part, after is a line feed and ties is false,
    // so joined[i + 1] is not read beyond the end.
    if (part.isRoot_ || isFunction(part)) needsBrackets |= ties && !isFunction(joined[i + 1]);
    if (isFunction(part) && IsCharAlphaNumericW(before)) row.Append(u" ");
    row.Append(std::move(part).Bracketed(needsBrackets && !part.signsOnly_));
  }
  // Judged as a row and not as a word, so that four letters from separate parts remain a product.
  // A row that ends open is at least Open itself.
  row.bond_ = std::max(BondOf(row.Text(), false), endsOpen ? Open : Single);
  row.signsOnly_ = false;
  return row;
}

TFormula TFormula::Fraction(TFormula over, TFormula under) {
  // std::move() alone changes nothing, so the bond is still intact when it is compared. Above the
  // line only sums and quotients get brackets, below it products too: "2a/(bc)".
  TFormula formula = std::move(over).Bracketed(over.bond_ > Product);
  formula.Append(u"/");
  formula.Append(std::move(under).Bracketed(under.bond_ > Power && !under.isRoot_));
  formula.bond_ = Quotient;
  // The formula grew out of the upper part and would otherwise keep its flags.
  formula.signsOnly_ = formula.isRoot_ = false;
  return formula;
}

TFormula TFormula::Root(TFormula degree, TFormula content) {
  const bool isSingle = content.bond_ == Single;
  TFormula formula;
  degree.Shift(vpSuperscript);
  formula.Append(std::move(degree));
  formula.Append(u"√");
  formula.Append(std::move(content).Bracketed(!isSingle));
  // "√x" has no visible end and stays Open; "√(a+b)" is closed by its bracket.
  formula.bond_ = isSingle ? Open : Power;
  formula.isRoot_ = isSingle;
  formula.signsOnly_ = false;
  return formula;
}

TFormula TFormula::Function(TFormula name, TFormula argument) {
  // "sin" with x gives "sin x"; with 2x, a product, it gives "sin(2x)", where the bracket makes
  // the blank unnecessary.
  TFormula operand = std::move(argument).Bracketed(argument.bond_ > Open);
  if (!operand.Text().starts_with(u'(')) name.Append(u" ");
  return Large(std::move(name), std::move(operand));
}

TFormula TFormula::Large(TFormula sign, TFormula operand) {
  sign.Append(std::move(operand));
  sign.bond_ = Open;
  sign.signsOnly_ = sign.isRoot_ = false;
  return sign;
}

// On the page, the index of "a+b" belongs to b.
TFormula TFormula::Indexed(TFormula base, TFormula lower, TFormula upper) {
  if (lower.IsEmpty() && upper.IsEmpty()) return base;
  // A fraction is bracketed before it is raised, as in "(a/b)" with a raised 2; plain signs are
  // left alone.
  TFormula formula = std::move(base).Bracketed(!base.signsOnly_ && base.bond_ != Single);
  if (!upper.IsEmpty()) formula.bond_ = std::max(formula.bond_, Power);
  lower.Shift(vpSubscript);
  upper.Shift(vpSuperscript);
  formula.Append(std::move(lower));
  formula.Append(std::move(upper));
  formula.signsOnly_ = false;
  return formula;
}

TFormula TFormula::Table(std::vector<TFormula> cells, std::u16string_view separator) {
  TFormula formula;
  for (TFormula& cell : cells) {
    // Compared by address, to leave out the separator before the first cell.
    if (&cell != &cells.front()) formula.Append(separator);
    formula.Append(std::move(cell));
  }
  formula.bond_ = Quotient;
  formula.signsOnly_ = false;
  return formula;
}

TFormula TFormula::Accented(TFormula base, std::u16string_view accent) {
  static constexpr std::pair<std::u16string_view, char16_t> marks[] = {
      {u"¯‾ˉ―_\u0304\u0305", u'\u0305'}, {u"^ˆ\u0302", u'\u0302'}, {u"~˜\u0303", u'\u0303'},
      {u"→\u20D7", u'\u20D7'},           {u"˙.\u0307", u'\u0307'}, {u"¨\u0308", u'\u0308'}};
  // An accent that is not exactly one unit long is dropped, and the base returned unchanged.
  if (accent.size() != 1) return base;
  char16_t mark = accent.front();
  for (const auto& [signs, each] : marks) {
    // Different spellings of an accent become one combining mark; a sign that is not in the table
    // is appended as it is.
    if (IsOneOfSigns(mark, signs)) mark = each;
  }
  const bool isLine = mark == u'\u0305' || mark == u'\u0332';
  for (TPiece& piece : base.pieces_) {
    std::u16string text;
    for (size_t i = 0; i < piece.Text.size(); i++) {
      text += piece.Text[i];
      const bool isHalf = (piece.Text[i] & 0xFC00) == 0xD800;
      const bool isLast = &piece == &base.pieces_.back() && i + 1 == piece.Text.size();
      // A line covers all signs, so AB gets a mark behind each letter; any other accent is set
      // once, behind the last. Between the halves of a surrogate pair a mark would destroy the
      // character.
      if (isLast || (isLine && !isHalf)) text += mark;
    }
    piece.Text = std::move(text);
  }
  base.signsOnly_ = false;
  return base;
}
