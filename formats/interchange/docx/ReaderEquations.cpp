// Equations, and sounds above words, as a line of text says them: "1/2", "√(a+b)", "東 (tō)".
#include "formats/interchange/docx/Docx.h"
#include "formats/interchange/docx/Reader.h"

namespace docx {

namespace {

// Joins the text of all descendants in document order, with nothing between the pieces. It is
// empty where no text element lies below the node.
std::u16string TextOf(const TXML* node) {
  if (node->Name == "w:t" || node->Name == "m:t") return std::u16string(node->Text);
  std::u16string text;
  for (const TXML* child : *node) text += TextOf(child);
  return text;
}

// A sign that an element draws; an empty value stands for none.
std::u16string_view Sign(const TXML* props, std::string_view name, std::u16string_view usual) {
  // Only an absent element gives the usual sign. One that is there with an empty value yields an
  // empty sign, so a bracket can be left out on one side.
  const TXML* sign = props->FindChild(name);
  return Exists(sign) ? sign->Attr("m:val") : usual;
}

// In lines below each other, "&" marks what stands below what, and "#" the number at the end of the line.
std::u16string WithoutMarks(std::u16string_view text) {
  // "a&=b#(1)" becomes "a=b", an em space and "(1)".
  std::u16string shown(text);
  std::erase(shown, u'&');
  std::ranges::replace(shown, u'#', u'\u2003');
  return shown;
}

std::vector<TFormula> FormulasIn(const TXML* node, bool inLines);

// Turns an element into a formula, in mutual recursion with FormulasIn. An element that no case
// names becomes a row of its children, so its text is kept. inLines is passed down unchanged until
// an equation array turns it on for everything below it.
TFormula FormulaOf(const TXML* node, bool inLines) {
  const std::string_view name = node->Name;
  // Stays the null node where the element has no properties, so that each Sign below gives its
  // usual value.
  const TXML* props = XMLNullNode;
  for (const TXML* child : *node) {
    if (child->Name.ends_with("Pr")) props = child;
  }
  const auto part = [&](std::string_view child) { return TFormula::Row(FormulasIn(node->FindChild(child), inLines)); };
  const bool isAtTop = Sign(props, "m:pos", u"bot") == u"top";
  if (IsOneOf(name, {"m:t", "w:t"})) return TFormula(inLines ? WithoutMarks(node->Text) : std::u16string(node->Text));
  if (name == "m:f") {
    // Parts stacked without a bar, as in a binomial coefficient, are no quotient.
    if (Sign(props, "m:type", u"bar") == u"noBar") return TFormula::Table({part("m:num"), part("m:den")}, u"; ");
    return TFormula::Fraction(part("m:num"), part("m:den"));
  }
  if (name == "m:rad") return TFormula::Root(part("m:deg"), part("m:e"));
  if (name == "m:func") return TFormula::Function(part("m:fName"), part("m:e"));
  if (IsOneOf(name, {"m:sSub", "m:sSup", "m:sSubSup"}))
    return TFormula::Indexed(part("m:e"), part("m:sub"), part("m:sup"));
  // These indices stand before their base, so they are hung on an empty one and the base follows
  // in the row.
  if (name == "m:sPre") return TFormula::Row({TFormula::Indexed({}, part("m:sub"), part("m:sup")), part("m:e")});
  if (name == "m:limLow") return TFormula::Indexed(part("m:e"), part("m:lim"), {});
  if (name == "m:limUpp") return TFormula::Indexed(part("m:e"), {}, part("m:lim"));
  if (name == "m:nary") {
    const TFormula sign(Sign(props, "m:chr", u"∫"));
    return TFormula::Large(TFormula::Indexed(sign, part("m:sub"), part("m:sup")), part("m:e"));
  }
  if (name == "m:d") {
    // Each child but the properties is an entry of the table, so two of them with the usual signs
    // read as "(a|b)".
    return TFormula::Enclosed(Sign(props, "m:begChr", u"("),
                              TFormula::Table(FormulasIn(node, inLines), Sign(props, "m:sepChr", u"|")),
                              Sign(props, "m:endChr", u")"));
  }
  if (name == "m:acc") return TFormula::Accented(part("m:e"), Sign(props, "m:chr", u"\u0302"));
  if (name == "m:bar") return TFormula::Accented(part("m:e"), isAtTop ? u"\u0305" : u"\u0332");
  if (name == "m:groupChr") {  // braces are left out, but not the arrow of a reaction
    const std::u16string_view sign = Sign(props, "m:chr", u"⏟");
    // The size is tested first, so the comparisons see exactly one character. The usual brace lies
    // outside the range of arrows, and only the base is returned for it.
    if (sign.size() != 1 || sign < u"←" || sign > u"⇿") return part("m:e");
    // The position is that of the sign: with an arrow at the top, the text belongs below it.
    return isAtTop ? TFormula::Indexed(TFormula(sign), part("m:e"), {})
                   : TFormula::Indexed(TFormula(sign), {}, part("m:e"));
  }
  if (IsOneOf(name, {"m:m", "m:eqArr"})) return TFormula::Table(FormulasIn(node, inLines || name == "m:eqArr"), u"; ");
  if (name == "m:mr") return TFormula::Table(FormulasIn(node, inLines), u" ");
  return TFormula::Row(FormulasIn(node, inLines));
}

std::vector<TFormula> FormulasIn(const TXML* node, bool inLines) {
  std::vector<TFormula> formulas;
  const bool isRun = IsOneOf(node->Name, {"m:r", "w:r"});
  for (const TXML* child : *node) {
    // Text that was deleted or moved away is not part of the formula.
    if (child->Name.ends_with("Pr") || IsOneOf(child->Name, {"w:del", "w:moveFrom"})) continue;
    // What a run holds besides text is kept as a node, which Equation later hands to RunItem.
    const bool isItem = isRun && !IsOneOf(child->Name, {"m:t", "w:t"});
    formulas.push_back(isItem ? TFormula::OfItem(child) : FormulaOf(child, inLines));
  }
  return formulas;
}

}  // namespace

void TReader::Ruby(const TXML* node) {
  builder_.Lose();  // its place
  Children(node->FindChild("w:rubyBase"));
  if (const std::u16string sounds = TextOf(node->FindChild("w:rt")); !sounds.empty()) Text(u" (" + sounds + u")");
}

void TReader::Equation(const TXML* node) {
  builder_.Lose(lkEquations);
  const TFormula formula = FormulaOf(node, false);
  for (const TFormula::TPiece& piece : formula.Pieces()) {
    // Begins afresh for each piece, or the raised position of an exponent would carry over to the
    // next one.
    builder_.Filler.Format = at_.Base;
    if (piece.Position != vpBaseline) builder_.Filler.Format[cpVertPos] = piece.Position;
    if (piece.Item)
      RunItem(piece.Item);
    else
      Text(piece.Text);
  }
  // The last piece may have been raised or lowered, and the text behind the equation must not be.
  builder_.Filler.Format = at_.Base;
}

// Of a paragraph that is nothing but formulas. Unset for another.
int32_t TReader::EquationAlignment(const TXML* par) {
  const TXML* display = par->FindChild("m:oMathPara");
  if (!Exists(display)) return Unset;
  for (const TXML* child : *par) {
    // Siblings without text, such as properties, don't count.
    if (child->Name != "m:oMathPara" && !TextOf(child).empty()) return Unset;
  }
  const TXML* usual = parts_.ByKind("settings").Root->FindChild("m:mathPr");
  // The paragraph's own setting goes before the document's, and without either it is centred. Any
  // value but left and right also ends as centred.
  const std::u16string_view side = Sign(display->FindChild("m:oMathParaPr"), "m:jc", Sign(usual, "m:defJc", u"center"));
  return side == u"left" ? paLeft : side == u"right" ? paRight : paCenter;
}

}  // namespace docx
