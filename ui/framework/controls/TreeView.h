// A tree whose branches open and close. Its owner changes the nodes below Root, then calls Rebuild, which writes the
// rows that can be seen as the text of a THyperBox.
#pragma once

#include "ui/framework/viewers/HyperBox.h"

struct TTreeNodeEx {
  std::string Text;  // UTF-8
  int Key = -1;      // 0 or more, and the only such in its tree
  bool Collapsed = false;
  TTreeNodeEx* Parent = nullptr;
  std::vector<std::unique_ptr<TTreeNodeEx>> Children;

  TTreeNodeEx& Add(std::string_view text, int key);
  TTreeNodeEx* FindByKey(int key);               // among all that lies below it; null when absent
  bool Contains(const TTreeNodeEx* node) const;  // below it
  void ExpandChain();                            // opens the branches that it lies in
};

class TTreeViewEx : public TCustomControl {
  PUBLISHED(TTreeViewEx)

 public:
  explicit TTreeViewEx(TComponent* owner = nullptr);

  TTreeNodeEx Root;  // not shown itself
  int SelectedKey = -1;
  int MaxHeight = 0;  // above 0: the control makes itself as high as the whole rows that fit into this
  void Rebuild();
  int RowOf(int key) const;  // -1 when it is absent, or lies in a closed branch
  void ScrollIntoView(int key);
  int GetTopRow() const { return Box->GetTopLine(); }
  void SetTopRow(int row) { VertBar->SetPosition(row); }

  THyperBox* const Box;
  TScrollBarEx *const HorzBar, *const VertBar;
  // What the user does.
  TNotifyEvent OnChange;    // has selected another node
  TNotifyEvent OnActivate;  // double click or Enter
  TNotifyEvent OnExpand;    // has opened or closed a branch

  bool IsEditable() const override { return true; }

 protected:
  void CreateParams(TCreateParams& params) override;
  void KeyDown(WORD& key, TShiftState shift) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void WriteRows(TTreeNodeEx& branch, int depth, const TTreeNodeEx* selected, std::string& text);
  void PlaceParts();
  void Pressed(POINT point, bool twice);
  void SelectRow(int row);
  void Toggle(TTreeNodeEx& node);
  TTreeNodeEx* NodeOfRow(int row);

  std::vector<int> rows_;  // their keys
  bool placing_ = false;
};
