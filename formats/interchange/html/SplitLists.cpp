/*
 * Joins lists that stand side by side into nested ones by relinking their nodes. JoinSplitLists
 * keeps the lists still open, with rising levels: a list of the same level, name and data-listid
 * gives its items to the open one, and a deeper one moves into the last item there. Anything else
 * between them closes all and is searched in turn.
 */
#include "formats/interchange/html/SplitLists.h"

#include <algorithm>

#include "foundation/text/Text.h"

namespace html {
namespace {

constexpr std::string_view LevelText = "data-leveltext";

// The list that the element holds and nothing else; null when it isn't one of these.
TNode* ListIn(TNode& node) {
  TNode* list = &node;
  while (list->Is("div") && list->Children.size() == 1) list = list->Children[0];
  const auto isItem = [](const TNode* child) { return child->Is("li") && child->HasAttribute(LevelText); };
  const bool isList = list->Is("ol ul") && !list->Children.empty() && std::ranges::all_of(list->Children, isItem);
  return isList ? list : nullptr;
}

void Move(TNode& node, TNode& parent) {
  node.Parent = &parent;
  parent.Children.push_back(&node);
}

void ShowAsItem(TNode& item) {
  for (auto& [name, value] : item.Attributes) {
    // Later declarations win in CSS, so this overrides an earlier display in the same style.
    if (name == "style") value += ";display:list-item";
  }
}

}  // namespace

void JoinSplitLists(TNode& root) {
  struct TOpenList {
    int Level;
    TNode* List;
  };
  std::vector<TOpenList> open;
  std::vector<TNode*> children;
  for (TNode* child : root.Children) {
    TNode* list = ListIn(*child);
    if (!list) {
      JoinSplitLists(*child);
      open.clear();
      children.push_back(child);
      continue;
    }
    std::ranges::for_each(list->Children, [](TNode* item) { ShowAsItem(*item); });
    const TNode& first = *list->Children[0];
    // With levels 1, 2 and 3 open, a list of level 2 closes only the third.
    const int level = StrToIntDef(first.Attribute("data-aria-level"), 1);
    while (!open.empty() && open.back().Level > level) open.pop_back();
    if (!open.empty() && open.back().Level == level) {
      TNode& before = *open.back().List;
      if (before.Name == list->Name && before.Children[0]->Attribute("data-listid") == first.Attribute("data-listid")) {
        for (TNode* item : list->Children) Move(*item, before);
        continue;
      }
      open.pop_back();
    }
    if (open.empty())
      children.push_back(child);
    else
      Move(*list, *open.back().List->Children.back());
    open.push_back({level, list});
  }
  // Collected apart, as the loop above still walks through the old children.
  root.Children = std::move(children);
}

}  // namespace html
