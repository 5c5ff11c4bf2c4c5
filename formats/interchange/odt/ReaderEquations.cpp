// Equations, which are objects of their own, as a line of text says them.
#include "formats/interchange/html/Formulas.h"
#include "formats/interchange/odt/Reader.h"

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
  builder_.Formula(html::FormulaOf(*equation));
  return true;
}

}  // namespace odt
