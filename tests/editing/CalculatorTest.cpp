/*
 * Types expressions into a document, calculates its main text and compares the result, or the
 * error with the text it points at. Further cases raise and lower digits by character format
 * instead of by special characters, and look up the expression around a caret without calculating
 * it.
 */
#include "editing/text/Calculator.h"

#include "foundation/core/ValueScope.h"
#include "tests/editing/Thesis.h"

namespace {

// The result; or the error, and in brackets the text that it is about.
std::string Work(const std::u16string& text) {
  // The separator is global; the scope puts the former one back on return.
  const TValueScope french(DecimalSeparator, u',');
  TThesis doc("\\par");
  doc.Do.TypeText(text);
  const TCalculation calculation = Calculate(doc, doc.GetMainTextRange());
  if (calculation.Error.empty()) return WideToUtf8(calculation.Result);
  // The cut counts bytes of UTF-8, so "3 € ⁹" just fits with nine, while the long row of
  // parentheses is shortened.
  return calculation.Error + " [" + WideToUtf8(doc.GetText(calculation.ErrorRange)).substr(0, 9) + "]";
}

TEST(Calculator, WorksOutWhatPeopleWrite) {
  // Percentages after plus and minus are shares of what stands in front: 200 + 10% is 200 + 20,
  // but 200 * 10% is 20. A point groups thousands or marks decimals depending on the other
  // numbers: 1.250 + 12,50 is 1.262,50, but 1.250 + 1 is 2,25. Paragraphs are added up. The last
  // case nests so deep that it must end in an error.
  const std::pair<std::u16string, const char*> cases[] = {
      {u"3,5 + 1.5", "5"},
      {u"2(3+4)", "14"},
      {u"12+16= ", "28"},
      {u"-2 + 3 x 4 : 8", "-0,5"},
      {u"2·3×4 − 2*-3", "30"},
      {u"/4", "0,25"},
      {u"1E3 + 1", "1001"},
      {u"200 + 10%", "220"},
      {u"200 - 10 %", "180"},
      {u"200 * 10%", "20"},
      {u"12,50 € + 3 €", "15,50 €"},
      {u"1\u00A0250 euros - 2 USD", "USD1\u00A0248"},
      {u"$1/3", "$0,333333"},
      {u"10\r\r20", "30"},
      {u"1.250 + 12,50", "1.262,50"},
      {u"1.250\r12,50\r1.000.000,00", "1.001.262,50"},
      {u"1,250.00 + 1", "1,251.00"},
      {u"1.250 €\r45 €\r3.084 €", "4.379 €"},
      {u"26 412,00\r-1 015 680,00", "-989 268,00"},
      {u"1.125 * 40 €", "45 €"},
      {u"1,459 € * 2", "2,918 €"},
      {u"0.125 + 12,50", "12,625"},
      {u"1.250 + 1", "2,25"},
      {u"1e10 + 1e10", "2,000000e+10"},
      {u"100 / (5 - 5) + 1", "division par zéro [(5 - 5)]"},
      {u"2e", "\"e\" n'est pas un nombre valide [e]"},
      {u"10\t200", "\"10 200\" n'est pas un nombre valide [10\t200]"},
      {u"1,2,3", "\"1,2,3\" n'est pas un nombre valide [1,2,3]"},
      {u"(1 + 2", "parenthèse fermante \")\" manquante []"},
      {u"1 +", "expression manquante []"},
      {u"1e4000 * 1e4000", "dépassement de capacité [1e4000 * ]"},
      {u"2³ + 10²·10⁻¹ + (1+1)² - 2²", "18"},
      {u"-3² m", "\"m\" n'est pas un nombre valide [m]"},
      {u"¹/₂ + 12,⁵⁰", "13,00"},
      {u"3 ¹/₂", "\"3 ¹\" n'est pas un nombre valide [3 ¹]"},
      {u"3 € ⁹", "\"3 € ⁹\" n'est pas un nombre valide [3 € ⁹]"},
      {u"10₂ + 1", "\"₂\" n'est pas un nombre valide [₂]"},
      {std::u16string(100000, u'('), "dépassement de capacité [(((((((((]"},
  };
  for (const auto& [text, result] : cases) EXPECT_EQ(Work(text), result);
}

TEST(Calculator, RaisedDigitsAreAPowerAndLoweredOnesNoNumber) {
  const TValueScope french(DecimalSeparator, u',');
  // An empty string expects no result: a raised fraction or decimal is no power here, and a
  // lowered digit behind a number is no part of it.
  const std::pair<const char*, const char*> cases[] = {
      {R"(10{\super 2} + 5)", "105"}, {R"(2{\super -3})", "0,125"}, {R"({\super 1}/{\sub 4})", "0,25"},
      {R"(2{\super 1/2})", ""},       {R"(2{\super 1,5})", ""},     {R"(10{\sub 2} + 1)", ""},
  };
  for (const auto& [text, result] : cases) {
    TThesis doc(std::string(text) + "\\par");
    EXPECT_EQ(WideToUtf8(Calculate(doc, doc.GetMainTextRange()).Result), result) << text;
  }
}

TEST(Calculator, FindsTheExpressionAtTheCaret) {
  TThesis doc("Le total : 12 + (3 * 4) suffit\\par");
  // Offset 15 is just behind the plus sign. The expression reaches from there to both sides, but
  // not over the colon, although that divides elsewhere.
  doc.Caret = {0, 15};
  EXPECT_EQ(doc.GetText(FindExpressionAtCaret(doc).value()), u"12 + (3 * 4)");
  doc.Caret = {0, 4};
  EXPECT_FALSE(FindExpressionAtCaret(doc));
  TThesis columns("6,50\\tab 5,5 %\\tab 24*6,50\\par");
  // Offset 18 is the end of the last column; the tabs keep the other two out.
  columns.Caret = {0, 18};
  EXPECT_EQ(columns.GetText(FindExpressionAtCaret(columns).value()), u"24*6,50");
  TThesis typed("Soit 12+16=\\par");
  typed.Caret = {0, 11};
  EXPECT_EQ(typed.GetText(FindExpressionAtCaret(typed).value()), u"12+16=");
}

}  // namespace
