// Formulas written in a line keep their meaning.
#include "formats/builder/Formula.h"

#include <gtest/gtest.h>

#include "foundation/text/Encoding.h"

namespace {

using F = TFormula;

F S(std::u16string_view signs) { return F(signs); }
F Over(F over, F under) { return F::Fraction(std::move(over), std::move(under)); }
// The empty first part is the degree; with a 3 there, the line gets a raised 3 before the root
// sign.
F Root(F content) { return F::Root({}, std::move(content)); }
// The middle part, left empty, is the lower index.
F Raised(F base, F power) { return F::Indexed(std::move(base), {}, std::move(power)); }

// Raised text as <2>.
std::string Line(const F& formula) {
  // Only superscript is marked; a piece in any other position would come out like plain text.
  std::u16string line;
  for (const F::TPiece& piece : formula.Pieces()) {
    line += piece.Position == vpSuperscript ? u"<" + piece.Text + u">" : piece.Text;
  }
  return WideToUtf8(line);
}

TEST(Formula, KeepsItsMeaningInALine) {
  const F half = Over(S(u"1"), S(u"2")), ratio = Over(S(u"a"), S(u"b")), square = Raised(S(u"x"), S(u"2"));
  // Brackets appear where the line would otherwise read differently: λ/2π could mean half of λ
  // times π, hence λ/(2π), while 12,5 is one number and needs none. A base of plain signs stays as
  // it is, so a+b<2> raises only the b, but a fraction or a power as base is bracketed. Raised
  // text can't be raised again, so the inner power becomes the sign ².
  const std::pair<F, std::string> cases[] = {
      {F::Row({half, S(u"m"), Raised(S(u"v"), S(u"2"))}), "(1/2)mv<2>"},
      {F::Row({S(u"x"), S(u"="), ratio, S(u" + c")}), "x=a/b + c"},
      {F::Row({S(u"2·"), ratio, S(u"·c")}), "2·a/b·c"},
      {F::Row({S(u"2"), half}), "2(1/2)"},
      {F::Row({S(u"f("), ratio, S(u")")}), "f(a/b)"},
      {Over(S(u"λ"), S(u"2π")), "λ/(2π)"},
      {Over(S(u"2π"), S(u"12,5")), "2π/12,5"},
      {Over(ratio, S(u"c")), "(a/b)/c"},
      {Over(S(u"a+b"), ratio), "(a+b)/(a/b)"},
      {Over(S(u"(a+b)"), S(u"(c)(d)")), "(a+b)/((c)(d))"},
      {Over(S(u"distance"), S(u"temps")), "distance/temps"},
      {Over(S(u"∂T"), F::Row({S(u"∂"), square})), "∂T/∂x<2>"},
      {Root(S(u"2")), "√2"},
      {Root(S(u"xy")), "√(xy)"},
      {Root(square), "√(x<2>)"},
      {F::Row({S(u"2"), Root(S(u"x")), S(u"y")}), "2(√x)y"},
      {F::Row({S(u"2"), F::Root(S(u"3"), S(u"x"))}), "2(<3>√x)"},
      {Over(Root(S(u"x")), Root(S(u"y"))), "(√x)/√y"},
      {Over(F::Row({S(u"2"), Root(S(u"x"))}), S(u"3")), "(2√x)/3"},
      {Raised(ratio, S(u"2")), "(a/b)<2>"},
      {F::Row({S(u"x"), Raised({}, S(u"2"))}), "x<2>"},
      {Raised(square, S(u"3")), "(x<2>)<3>"},
      {Raised(S(u"a+b"), S(u"2")), "a+b<2>"},
      {Raised(S(u"e"), F::Row({S(u"−"), square})), "e<−x²>"},
      {F::Function(S(u"sin"), ratio), "sin(a/b)"},
      {Over(F::Function(S(u"sin"), S(u"a")), S(u"b")), "(sin a)/b"},
      {F::Row({F::Function(S(u"sin"), S(u"x")), F::Function(S(u"cos"), S(u"x"))}), "sin x cos x"},
      {F::Row({F::Accented(S(u"T"), u"¯"), S(u"−T")}), "T\u0305−T"},
      {F::Accented(S(u"AB"), u"\u0305"), "A\u0305B\u0305"},
  };
  // The line is the expected value; a case that fails doesn't keep the others from being checked.
  for (const auto& [formula, line] : cases) EXPECT_EQ(Line(formula), line);
}

}  // namespace
