// Equations, which are objects of their own, as a line of text says them.
#include "formats/interchange/html/Formulas.h"
#include "formats/interchange/odt/Reader.h"
#include "foundation/text/Encoding.h"

namespace odt {

// False for any other object.
bool TReader::Equation(const TXML* object) {
  const std::u16string folder = office::ResolvePath({}, office::Unescaped(object->Attr("xlink:href")));
  const std::string content = at_.Par ? package_.ReadBytes(folder + u"/content.xml") : "";
  if (content.find("<math") == content.npos) return false;
  package_.Spend(EstimateXMLTreeSize(content));
  html::TTree tree(content);
  const html::TNode* equation = tree.Root().Child("math");
  if (!equation) return false;
  html::WriteInLines(tree.Root());
  EquationPart(*equation);
  return true;
}

void TReader::EquationPart(const html::TNode& node) {
  if (node.Is("annotation")) return;
  const int32_t position = builder_.Filler.Format[cpVertPos];
  if (node.Attribute("style") == "vertical-align:super") builder_.Filler.Format[cpVertPos] = vpSuperscript;
  if (node.Attribute("style") == "vertical-align:sub") builder_.Filler.Format[cpVertPos] = vpSubscript;
  builder_.Text(Utf8ToWide(node.Text));
  for (const html::TNode* child : node.Children) EquationPart(*child);
  builder_.Filler.Format[cpVertPos] = position;
}

}  // namespace odt
