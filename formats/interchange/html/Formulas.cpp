/*
 * Rewrites the tree of a page in place so that formulas and ruby become plain inline text.
 * WriteInLines walks the tree; at a formula, FormulaOf builds a TFormula from the leaves up, and
 * WriteFormula puts its pieces back as text and as raised or lowered spans. Ruby keeps its nodes,
 * which are only reordered and given brackets.
 */
#include "formats/interchange/html/Formulas.h"

#include <algorithm>

#include "formats/interchange/html/Css.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace html {
namespace {

// The text that the element begins with, or the one that it ends with. Null for none.
std::string* TextAtEnd(TNode& node, bool last) {
  if (!node.Text.empty()) return &node.Text;
  std::string* found = nullptr;
  for (size_t i = 0; i < node.Children.size() && !found; i++) {
    found = TextAtEnd(*node.Children[last ? node.Children.size() - 1 - i : i], last);
  }
  return found;
}

// Some pages have brackets of their own there.
void WriteRuby(TNode& node) {
  if (node.Child("rp")) return;
  const auto isWord = [](const TNode* child) { return !child->Is("rt"); };
  // Sounds may alternate with their words, so they move behind all of them, each kind in its old
  // order: 東 tō 京 kyō becomes 東京 (tōkyō).
  const auto sounds = std::stable_partition(node.Children.begin(), node.Children.end(), isWord);
  if (sounds == node.Children.end()) return;
  if (std::string* text = TextAtEnd(**sounds, false)) text->insert(0, " (");
  if (std::string* text = TextAtEnd(*node.Children.back(), true)) text->append(")");
}

void WriteFormula(TTree& tree, TNode& math) {
  // Must be built before the children are cleared, for it is read from them.
  const TFormula formula = FormulaOf(math);
  math.Children.clear();
  for (const TFormula::TPiece& piece : formula.Pieces()) {
    TNode* parent = &math;
    if (piece.Position != vpBaseline) {
      const char* const style = piece.Position == vpSuperscript ? "vertical-align:super" : "vertical-align:sub";
      parent = &tree.Add(math, {.Name = "span", .Attributes = {{"style", style}}});
    }
    tree.Add(*parent, {.Text = WideToUtf8(piece.Text)});
  }
}

void WriteInLines(TTree& tree, TNode& root) {
  for (TNode* child : root.Children) {
    if (child->Is("math")) {
      WriteFormula(tree, *child);
    } else {
      // The children of a ruby are still walked afterwards, since a formula may stand in them;
      // those of a formula are finished.
      if (child->Is("ruby")) WriteRuby(*child);
      WriteInLines(tree, *child);
    }
  }
}

}  // namespace

TFormula FormulaOf(const TNode& node) {
  if (node.Name.empty()) return TFormula(Utf8ToWide(Trimmed(node.Text)));
  if (node.Is("annotation annotation-xml")) return {};
  std::vector<TFormula> parts;
  for (const TNode* child : node.Children) {
    // Blanks between the tags would count as operands, and the checks for two or three parts below
    // would fail.
    const bool isBlank = child->Name.empty() && Trimmed(child->Text).empty();
    if (!isBlank) parts.push_back(FormulaOf(*child));
  }
  if (node.Is("msqrt")) return TFormula::Root({}, TFormula::Row(std::move(parts)));
  if (node.Is("mtable")) return TFormula::Table(std::move(parts), u"; ");
  if (node.Is("mtr")) return TFormula::Table(std::move(parts), u" ");
  if (parts.size() == 3 && node.Is("msubsup munderover"))
    return TFormula::Indexed(std::move(parts[0]), std::move(parts[1]), std::move(parts[2]));
  if (parts.size() == 2) {
    TFormula &first = parts[0], &second = parts[1];
    // A fraction without a line, such as a binomial, has its parts written like the rows of a
    // table.
    if (node.Is("mfrac") && node.Attribute("linethickness").starts_with('0'))
      return TFormula::Table(std::move(parts), u"; ");
    if (node.Is("mfrac")) return TFormula::Fraction(std::move(first), std::move(second));
    if (node.Is("mroot")) return TFormula::Root(std::move(second), std::move(first));
    if (node.Is("msub munder")) return TFormula::Indexed(std::move(first), std::move(second), {});
    if (node.Is("mover")) {
      // A single sign such as → is an accent; a letter, a digit or longer text becomes an upper
      // index below.
      const std::u16string above = second.Text();
      if (above.size() == 1 && !IsCharAlphaNumericW(above[0])) return TFormula::Accented(std::move(first), above);
    }
    if (node.Is("msup mover")) return TFormula::Indexed(std::move(first), {}, std::move(second));
  }
  return TFormula::Row(std::move(parts));
}

void WriteInLines(TTree& tree) { WriteInLines(tree, tree.Root()); }

}  // namespace html
