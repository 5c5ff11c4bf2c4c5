// A page as a tree of elements and texts. Nothing is malformed: what is left open ends with the page, and an end tag
// without a beginning is passed over. All texts are UTF-8.
#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace html {

struct TNode {
  std::string Name;  // in lower case; empty for a text, and for the root
  std::string Text;  // "\r" ends a line; for what a browser shows see Blanks.h
  std::vector<std::pair<std::string, std::string>> Attributes;
  TNode* Parent = nullptr;
  std::vector<TNode*> Children;
  // How it is shown; see Display.h.
  bool Block = false;                // begins and ends a paragraph
  bool Unseen = false;               // with all that it holds
  bool PlacesTables = false;         // a table that has no columns itself, or the rows and cells of it round others
  char GapBefore = 0, GapAfter = 0;  // the blank or tab that keeps it apart on its line

  bool Is(std::string_view names) const;                    // one of these, which blanks separate: "td th"
  std::string_view Attribute(std::string_view name) const;  // empty when it is absent
  bool HasAttribute(std::string_view name) const;
  const TNode* Child(std::string_view names) const;  // the first of them; null for none
};

class TTree {
 public:
  explicit TTree(std::string_view page);
  TNode& Root() { return nodes_.front(); }
  TNode& Add(TNode& parent, TNode&& node);  // as its last child

 private:
  std::deque<TNode> nodes_;
};

std::string DecodeHtmlEntities(std::string_view text);

}  // namespace html
