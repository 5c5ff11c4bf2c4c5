// Equations, and sounds above words, as a line of text says them: "1/2", "√(a+b)", "東 (tō)".
#include "formats/interchange/docx/Docx.h"
#include "formats/interchange/docx/Reader.h"
#include "platform/Nls.h"

namespace docx {

namespace {

std::u16string TextOf(const TXML* node) {
  if (node->Name == "w:t" || node->Name == "m:t") return std::u16string(node->Text);
  std::u16string text;
  for (const TXML* child : *node) text += TextOf(child);
  return text;
}

// A sign that an element draws; an empty value stands for none.
std::u16string_view Sign(const TXML* props, std::string_view name, std::u16string_view usual) {
  const TXML* sign = props->FindChild(name);
  return Exists(sign) ? sign->Attr("m:val") : usual;
}

// What keeps the parts of an element apart.
std::u16string_view SeparatorOf(const TXML* node) {
  const std::string_view name = node->Name;
  if (name == "m:d") return Sign(node->FindChild("m:dPr"), "m:sepChr", u"|");
  return name == "m:f"                       ? u"/"
         : IsOneOf(name, {"m:m", "m:eqArr"}) ? u"; "
         : IsOneOf(name, {"m:mr", "m:func"}) ? u" "
                                             : u"";
}

}  // namespace

void TReader::Ruby(const TXML* node) {
  builder_.Lose();  // its place
  Children(node->FindChild("w:rubyBase"));
  if (const std::u16string sounds = TextOf(node->FindChild("w:rt")); !sounds.empty()) Text(u" (" + sounds + u")");
}

void TReader::Equation(const TXML* node) {
  builder_.Lose(lkEquations);
  builder_.Filler.Format = at_.Base;
  EquationPart(node);
  builder_.Filler.Format = at_.Base;
}

void TReader::EquationPart(const TXML* node) {
  const std::string_view name = node->Name;
  const std::u16string_view separator = SeparatorOf(node);
  if (name == "m:rad") {
    EquationPart(node->FindChild("m:deg"));
    Text(u"√");
    return Operand(node->FindChild("m:e"));
  }
  if (name == "m:d") Text(Sign(node->FindChild("m:dPr"), "m:begChr", u"("));
  if (name == "m:nary") Text(Sign(node->FindChild("m:naryPr"), "m:chr", u"∫"));
  const int32_t position = builder_.Filler.Format[cpVertPos];
  if (IsOneOf(name, {"m:sup", "m:deg"})) builder_.Filler.Format[cpVertPos] = vpSuperscript;
  if (IsOneOf(name, {"m:sub", "m:lim"})) builder_.Filler.Format[cpVertPos] = vpSubscript;
  bool first = true;
  for (const TXML* part : *node) {
    if (part->Name.ends_with("Pr")) continue;
    if (!std::exchange(first, false)) Text(separator);
    if (part->Name == "m:t")
      Text(part->Text);
    else if (name == "m:f")
      Operand(part);
    else if (!RunItem(part))
      EquationPart(part);
  }
  builder_.Filler.Format[cpVertPos] = position;
  if (name == "m:acc") Text(Sign(node->FindChild("m:accPr"), "m:chr", u"\u0302"));
  if (name == "m:d") Text(Sign(node->FindChild("m:dPr"), "m:endChr", u")"));
}

// In brackets, unless it is one number or name.
void TReader::Operand(const TXML* node) {
  const auto isSimple = [](char16_t c) { return IsCharAlphaNumericW(c) || c == u',' || c == u'.'; };
  const bool simple = std::ranges::all_of(TextOf(node), isSimple);
  if (!simple) Text(u"(");
  EquationPart(node);
  if (!simple) Text(u")");
}

}  // namespace docx
