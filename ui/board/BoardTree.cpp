/*
 * Shows a tree as a plain list, by writing the nodes in open branches into rows_, one for each
 * row. Rebuild has to follow a change of Root, since the rows point at its nodes; Toggle does so
 * itself.
 */
#include "ui/board/BoardTree.h"

#include "foundation/text/Encoding.h"
#include "platform/Look.h"

TBoardTree::TBoardTree(TComponent* owner) : TBoardList(owner) {
  ItemText = [this](int row) { return Utf8ToWide(NodeOf(row).Text); };
  OnDrawItem = [this](int row, RECT rect) {
    const TTreeNodeEx& node = NodeOf(row);
    const RECT sign = GetSignRect(row);
    if (!node.Children.empty()) DrawArrow(Canvas.GetHandle(), sign, node.Collapsed ? arRight : arDown, Look().GrayText);
    if (!flat_) rect.left = sign.right + LookPixels(2);
    OnDrawNode(node, rect);
  };
}

void TBoardTree::AddRows(TTreeNodeEx& branch, int depth) {
  for (const auto& node : branch.Children) {
    rows_.push_back({node.get(), depth});
    if (!node->Collapsed) AddRows(*node, depth + 1);
  }
}

void TBoardTree::Rebuild(int key) {
  TTreeNodeEx* selected = Root.FindByKey(key);
  // Before AddRows, which leaves out what lies in a collapsed branch, so that the selected node
  // gets a row.
  if (selected) selected->ExpandChain();
  rows_.clear();
  AddRows(Root, 0);
  flat_ = std::ranges::all_of(Root.Children, [](const auto& node) { return node->Children.empty(); });
  SetCount(static_cast<int>(rows_.size()));
  SetItemIndex(selected ? static_cast<int>(std::ranges::find(rows_, selected, &TRow::Node) - rows_.begin()) : -1);
}

RECT TBoardTree::GetSignRect(int row) const {
  RECT rect = GetItemRect(row);
  // At 100% scale the sign of depth 0 spans 2 to 18, that of depth 2 spans 30 to 46.
  rect.left += LookPixels(2 + 14 * rows_[static_cast<size_t>(row)].Depth);
  rect.right = rect.left + LookPixels(16);
  return rect;
}

// A branch that closes over the selected node takes the selection.
void TBoardTree::Toggle(TTreeNodeEx& node) {
  const int before = GetSelectedKey();
  node.Collapsed = !node.Collapsed;
  // Rebuild opens the way to the key it is given, so keeping a hidden selection would open the
  // branch again at once.
  Rebuild(node.Collapsed && node.Contains(Root.FindByKey(before)) ? node.Key : before);
  Tell(OnExpand);
  if (GetSelectedKey() != before) Tell(OnChange);
}

void TBoardTree::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const int row = ItemAtPos({x, y});
  if (row >= 0 && button == mbLeft && !NodeOf(row).Children.empty()) {
    // The space left of the sign folds too. A double click folds only if OnActivate has no use for
    // it.
    if (x < GetSignRect(row).right || (shift & ssDouble && !OnActivate)) return Toggle(NodeOf(row));
  }
  TBoardList::MouseDown(button, shift, x, y);
}

void TBoardTree::KeyDown(WORD& key, TShiftState shift) {
  TTreeNodeEx* node = GetItemIndex() < 0 ? nullptr : &NodeOf(GetItemIndex());
  // Right on an open branch and Left on a closed one fall through to the list, which moves by one
  // row.
  if (node && !node->Children.empty() && key == (node->Collapsed ? VK_RIGHT : VK_LEFT)) return Toggle(*node);
  TBoardList::KeyDown(key, shift);
}
