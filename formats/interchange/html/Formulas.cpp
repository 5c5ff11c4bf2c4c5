#include "formats/interchange/html/Formulas.h"

#include <algorithm>

#include "formats/interchange/html/Css.h"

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

void Enclose(TNode& operand, std::string_view before, std::string_view after) {
  if (std::string* text = TextAtEnd(operand, false)) text->insert(0, before);
  if (std::string* text = TextAtEnd(operand, true)) text->append(after);
}

// It needs brackets where something else applies to it.
bool IsCompound(const TNode& operand) {
  if (operand.Is("msub msup msubsup")) return false;
  const auto isElement = [](const TNode* child) { return !child->Name.empty(); };
  return operand.Is("mfrac") || std::ranges::count_if(operand.Children, isElement) > 1 ||
         std::ranges::any_of(operand.Children, [](const TNode* child) { return IsCompound(*child); });
}

void WriteFormula(TNode& node) {
  std::vector<TNode*> parts;
  for (TNode* child : node.Children) {
    child->Text = Trimmed(child->Text);
    if (!child->Name.empty()) parts.push_back(child);
    WriteFormula(*child);
  }
  const auto place = [&](size_t part, const char* position) {
    if (part < parts.size()) parts[part]->Attributes.emplace_back("style", std::string("vertical-align:") + position);
  };
  if (node.Is("mfrac") && parts.size() == 2) {
    for (TNode* part : parts) {
      if (IsCompound(*part)) Enclose(*part, "(", ")");
    }
    Enclose(*parts[1], "/", "");
  }
  if (node.Is("msqrt")) Enclose(node, IsCompound(node) ? "√(" : "√", IsCompound(node) ? ")" : "");
  if (node.Is("mroot") && parts.size() == 2) {
    Enclose(*parts[0], "√(", ")");
    std::ranges::reverse(node.Children);
  }
  if (node.Is("mtable mtr")) {
    for (size_t i = 1; i < parts.size(); i++) Enclose(*parts[i], node.Is("mtr") ? " " : "; ", "");
  }
  if (node.Is("msub msubsup munder munderover")) place(1, "sub");
  if (node.Is("msup mroot")) place(1, "super");
  if (node.Is("msubsup munderover")) place(2, "super");
}

// Some pages have brackets of their own there.
void WriteRuby(TNode& node) {
  if (node.Child("rp")) return;
  const auto isWord = [](const TNode* child) { return !child->Is("rt"); };
  const auto sounds = std::stable_partition(node.Children.begin(), node.Children.end(), isWord);
  if (sounds == node.Children.end()) return;
  if (std::string* text = TextAtEnd(**sounds, false)) text->insert(0, " (");
  if (std::string* text = TextAtEnd(*node.Children.back(), true)) text->append(")");
}

}  // namespace

void WriteInLines(TNode& root) {
  for (TNode* child : root.Children) {
    if (child->Is("math")) {
      WriteFormula(*child);
    } else {
      if (child->Is("ruby")) WriteRuby(*child);
      WriteInLines(*child);
    }
  }
}

}  // namespace html
