// A formula as a line of text says it: "(a+b)/2", "√(xy)", and powers as raised text. What held together by its shape
// does so by brackets, where the line would mean something else without them: "(λ/2)π" and "λ/(2π)", but "a/b + c".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/managers/Formats.h"

class TXML;

class TFormula {
 public:
  struct TPiece {
    std::u16string Text;
    TVertPos Position = vpBaseline;
    const TXML* Item = nullptr;  // of a file, in place of a text: a break, a note
  };

  TFormula() = default;
  explicit TFormula(std::u16string_view signs);
  static TFormula OfItem(const TXML* item);

  static TFormula Row(std::vector<TFormula> parts);
  static TFormula Fraction(TFormula over, TFormula under);
  static TFormula Root(TFormula degree, TFormula content);
  static TFormula Function(TFormula name, TFormula argument);
  static TFormula Large(TFormula sign, TFormula operand);  // a sum, an integral: the sign has its limits
  static TFormula Indexed(TFormula base, TFormula lower, TFormula upper);
  static TFormula Table(std::vector<TFormula> cells, std::u16string_view separator);
  static TFormula Enclosed(std::u16string_view before, TFormula content, std::u16string_view after);
  static TFormula Accented(TFormula base, std::u16string_view accent);  // which combines with letters, or stands alone

  const std::vector<TPiece>& Pieces() const { return pieces_; }
  bool IsEmpty() const { return pieces_.empty(); }
  std::u16string Text() const;  // of what stands neither raised nor lowered, without blanks round it

 private:
  // How firmly it holds together. Each is in need of brackets where those before it are.
  enum TBond : uint8_t {
    Single,    // a sign, a number, a word, anything in brackets
    Power,     // x², n!, Δt, √(xy)
    Product,   // 2πr
    Open,      // sin x, √x: what follows seems to belong to it
    Quotient,  // a/b
    Sum
  };
  static TBond BondOf(std::u16string_view text, bool isWord);

  void Append(std::u16string_view text, TVertPos position = vpBaseline);
  void Append(TFormula part);
  void Shift(TVertPos position);
  char16_t SignAt(bool end) const;  // of its text; a line's end for none
  TFormula Bracketed(bool isNeeded) &&;

  std::vector<TPiece> pieces_;
  TBond bond_ = Single;
  bool signsOnly_ = true;  // as they were typed
  bool isRoot_ = false;    // one that ends with a single sign
};
