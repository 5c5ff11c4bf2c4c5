// A list of the board whose rows are the branches of a tree. Its page changes the nodes below Root, then calls Rebuild.
#pragma once

#include "ui/board/BoardList.h"
#include "ui/framework/controls/TreeView.h"

class TBoardTree : public TBoardList {
 public:
  explicit TBoardTree(TComponent* owner);

  TTreeNodeEx Root;       // not shown itself
  void Rebuild(int key);  // with that node selected, and the branches open that it lies in; -1: none
  int GetSelectedKey() const { return GetItemIndex() < 0 ? -1 : NodeOf(GetItemIndex()).Key; }
  TTreeNodeEx& NodeOf(int row) const { return *rows_[static_cast<size_t>(row)].Node; }

  std::function<void(const TTreeNodeEx& node, const RECT& rect)> OnDrawNode;  // behind the sign of its branch
  TEvent OnExpand;

 protected:
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void KeyDown(WORD& key, TShiftState shift) override;

 private:
  struct TRow {
    TTreeNodeEx* Node;
    int Depth;
  };
  void AddRows(TTreeNodeEx& branch, int depth);
  RECT GetSignRect(int row) const;
  void Toggle(TTreeNodeEx& node);

  std::vector<TRow> rows_;
  bool flat_ = true;  // no node has a branch, and none needs room for a sign
};
