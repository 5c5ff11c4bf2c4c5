/*
 * Shows a tree of nodes as lines of marked text in a THyperBox, with two scroll bars at its edges.
 * Rebuild walks the open branches with WriteRows, which notes the key of a row in rows_ and writes
 * its line, so a line number is also an index into rows_; then PlaceParts lays out box and bars.
 * Mouse and keys turn a row back into a node through NodeOfRow, then select or toggle it and
 * rebuild. Changes to the nodes or to SelectedKey from outside are not seen until Rebuild is
 * called.
 */
#include "ui/framework/controls/TreeView.h"

#include "foundation/core/Published.h"
#include "foundation/core/ValueScope.h"
#include "platform/Look.h"
#include "ui/framework/viewers/Markup.h"

const TClassInfo& TTreeViewEx::Published() {
  static const TClassInfo info = Describe<This>("TTreeViewEx", TCustomControl::Published(), {});
  return info;
}

// ---- Nodes

TTreeNodeEx& TTreeNodeEx::Add(std::string_view text, int key) {
  // The nodes are held by pointer, so the returned reference stays good when siblings are added.
  // Children point back at this node, which must therefore stay where it is in memory.
  Children.push_back(std::make_unique<TTreeNodeEx>(TTreeNodeEx{std::string(text), key, false, this}));
  return *Children.back();
}

TTreeNodeEx* TTreeNodeEx::FindByKey(int key) {
  for (const auto& child : Children) {
    if (TTreeNodeEx* found = child->Key == key ? child.get() : child->FindByKey(key)) return found;
  }
  return nullptr;
}

// Climbs from the node to the top, so the cost is the depth and not the size of the branch. A node
// does not contain itself, and null gives false.
bool TTreeNodeEx::Contains(const TTreeNodeEx* node) const {
  while (node && node->Parent != this) node = node->Parent;
  return node;
}

void TTreeNodeEx::ExpandChain() {
  for (TTreeNodeEx* branch = Parent; branch; branch = branch->Parent) branch->Collapsed = false;
}

// ---- Rows

TTreeViewEx::TTreeViewEx(TComponent* owner)
    : TCustomControl(owner),
      Box(CreateControl<THyperBox>(this)),
      HorzBar(new TScrollBarEx(this, false)),
      VertBar(new TScrollBarEx(this)) {
  StyleFlags |= csAcceptsControls;
  SetTabStop(true);
  SetParentColor(false);
  SetSize(LookPixels(200), LookPixels(120));
  Box->Framed = Box->UnderlineLinks = Box->Wraps = false;
  Box->TextMargin = LookPixels(4);
  Box->TopMargin = 0;
  Box->LineSpacing = LookPixels(6);
  Box->OnLinkCursor = [](int) { return int{crArrow}; };
  Box->OnMouseDown = [this](TControl*, TMouseButton button, TShiftState shift, int x, int y) {
    if (button != mbMiddle) Pressed({x, y}, shift & ssDouble);
  };
  Box->WheelTarget = this;
  WheelTarget = VertBar;
  for (TScrollBarEx* bar : {HorzBar, VertBar}) {
    bar->TrackColor = DefaultColor;
    bar->Hide();
    bar->SetParent(this);
  }
  HorzBar->SmallChange = LookPixels(10);
  HorzBar->OnScroll = [this](TComponent*) { Box->SetOffsetX(HorzBar->GetPosition()); };
  VertBar->OnScroll = [this](TComponent*) { Box->SetTopLine(VertBar->GetPosition()); };
}

void TTreeViewEx::CreateParams(TCreateParams& params) {
  TCustomControl::CreateParams(params);
  params.ExStyle |= WS_EX_CLIENTEDGE;
}

// The branches that lead to the selected node are bold. The link of a branch's sign has the complement of its key.
void TTreeViewEx::WriteRows(TTreeNodeEx& branch, int depth, const TTreeNodeEx* selected, std::string& text) {
  for (const auto& node : branch.Children) {
    rows_.push_back(node->Key);
    const bool isSelected = node.get() == selected, leads = node->Contains(selected);
    if (isSelected) {
      text += MakeNumberMark(hmBackground, Focused() ? Look().Selection : Look().InactiveSelection) +
              MakeNumberMark(hmColor, Focused() ? Look().SelectionText : Look().Text);
    }
    text.append(static_cast<size_t>(depth), hmGap);
    // Keys are 0 or more, so the complement is below 0: key 5 gives link -6 and key 0 gives -1.
    // Pressed tells the sign from the name by that alone.
    text += node->Children.empty()
                ? std::string(1, hmGap)
                : MakeLinkText(~node->Key, std::string(1, node->Collapsed ? hmCollapsed : hmExpanded));
    const std::string name = MakeLinkText(node->Key, WithoutMarkup(node->Text));
    text += ' ' + (leads ? char{hmBold} + name + char{hmBold} : name);
    if (isSelected) text += {hmBackground, hmBackground, hmColor, hmColor};
    text += hmLineEnd;
    if (!node->Collapsed) WriteRows(*node, depth + 1, selected, text);
  }
}

void TTreeViewEx::Rebuild() {
  rows_.clear();
  std::string text;
  WriteRows(Root, 0, Root.FindByKey(SelectedKey), text);
  Box->SetCaption(text);
  PlaceParts();
}

// Each bar takes room from the other.
void TTreeViewEx::PlaceParts() {
  // SetHeight below can bring a WM_SIZE, which leads back here; placing_ stops that inner call.
  if (placing_ || !HandleAllocated()) return;
  const TValueScope placing(placing_, true);
  const int frame = GetHeight() - GetClientHeight(), bar = VertBar->GetWidth(), row = Box->GetLineHeight();
  const int wide = Box->GetMaxLineWidth() + 2 * Box->TextMargin, count = static_cast<int>(rows_.size());
  int width = GetClientWidth(), height = (MaxHeight > 0 ? MaxHeight : GetHeight()) - frame;
  // A vertical bar that is needed anyway narrows the room, and a horizontal one lowers it, which
  // may call for the vertical bar after all. With 6 rows of 20, a client of 200 x 125, bars of 17
  // and text 210 wide, 210 > 200 brings the lower bar, the height falls to 108, and 120 > 108
  // brings the other.
  const bool across = wide > width - (count * row > height ? bar : 0);
  if (across) height -= bar;
  const bool down = count * row > height;
  if (down) width -= bar;
  if (MaxHeight > 0) {
    // A MaxHeight of 100 with a frame of 4 and rows of 20 leaves 96, cut to 4 whole rows or 80. At
    // least one row is kept.
    height = std::max(1, height / row) * row;
    SetHeight(height + (across ? bar : 0) + frame);
  }
  Box->SetBounds(0, 0, width, height);
  HorzBar->SetBounds(0, height, width, bar);
  HorzBar->SetScroll(0, wide - 1, width, HorzBar->GetPosition());
  HorzBar->SetVisible(across);
  Box->SetOffsetX(HorzBar->GetPosition());
  VertBar->SetBounds(width, 0, bar, height);
  VertBar->SetScroll(0, count - 1, Box->GetVisibleLines(), GetTopRow());
  VertBar->SetVisible(down);
}

int TTreeViewEx::RowOf(int key) const {
  const auto found = std::ranges::find(rows_, key);
  return found == rows_.end() ? -1 : static_cast<int>(found - rows_.begin());
}

TTreeNodeEx* TTreeViewEx::NodeOfRow(int row) {
  // Rows hold keys and not pointers, so a node that was removed since the last Rebuild gives null
  // here.
  return row >= 0 && row < std::ssize(rows_) ? Root.FindByKey(rows_[static_cast<size_t>(row)]) : nullptr;
}

void TTreeViewEx::ScrollIntoView(int key) {
  // The top row moves only as far as needed: with 10 lines visible, row 25 allows tops from 16 to
  // 25, so 5 becomes 16 and 20 stays.
  if (const int row = RowOf(key); row >= 0) SetTopRow(std::clamp(GetTopRow(), row - Box->GetVisibleLines() + 1, row));
}

// ---- The user

void TTreeViewEx::SelectRow(int row) {
  // KeyDown passes rows outside the range, INT_MAX for End among them. The upper bound is applied
  // last, so an empty tree gives -1 and no node.
  const TTreeNodeEx* node = NodeOfRow(std::min(std::max(0, row), static_cast<int>(rows_.size()) - 1));
  if (!node || std::exchange(SelectedKey, node->Key) == node->Key) return;
  Rebuild();
  ScrollIntoView(SelectedKey);
  Fire(OnChange, this);
}

// A branch that closes over the selected node takes the selection.
void TTreeViewEx::Toggle(TTreeNodeEx& node) {
  node.Collapsed = !node.Collapsed;
  if (node.Collapsed && node.Contains(Root.FindByKey(SelectedKey))) SelectedKey = node.Key;
  Rebuild();
  Fire(OnExpand, this);
}

void TTreeViewEx::Pressed(POINT point, bool twice) {
  SetFocus();
  const int row = Box->LineAtPoint(point);
  TTreeNodeEx* node = NodeOfRow(row);
  if (!node) return;
  if (const THyperBoxHLink* link = Box->LinkAtPoint(point); link && link->Id < 0) return Toggle(*node);
  // The first press of a double click has already selected the node, so the second activates it. A
  // double press on a node that is not selected only selects it.
  if (!twice || node->Key != SelectedKey) return SelectRow(row);
  if (!OnActivate && !node->Children.empty()) return Toggle(*node);
  Fire(OnActivate, this);
}

void TTreeViewEx::KeyDown(WORD& key, TShiftState shift) {
  TControlWatch watch(this);
  TCustomControl::KeyDown(key, shift);
  if (watch.Gone() || shift) return;
  // A page is one row less than what is visible, so a row of the old view remains in the new one.
  const int row = RowOf(SelectedKey), page = std::max(1, Box->GetVisibleLines() - 1);
  TTreeNodeEx* node = NodeOfRow(row);
  const bool branch = node && !node->Children.empty();
  switch (key) {
    case VK_UP:
    case VK_DOWN:
      return SelectRow(row + (key == VK_UP ? -1 : 1));
    case VK_PRIOR:
    case VK_NEXT:
      return SelectRow(row + (key == VK_PRIOR ? -page : page));
    case VK_HOME:
    case VK_END:
      return SelectRow(key == VK_HOME ? 0 : INT_MAX);
    case VK_LEFT:
      if (branch && !node->Collapsed) return Toggle(*node);
      if (node && node->Parent != &Root) SelectRow(RowOf(node->Parent->Key));
      return;
    case VK_RIGHT:
      if (branch) {
        if (node->Collapsed)
          Toggle(*node);
        else
          SelectRow(row + 1);
      }
      return;
    case VK_RETURN:
      if (node) Fire(OnActivate, this);
      return;
  }
}

void TTreeViewEx::Dispatch(TWndMessage& message) {
  TControlWatch watch(this);
  TCustomControl::Dispatch(message);
  if (watch.Gone()) return;
  switch (message.Msg) {
    case WM_GETDLGCODE:
      // In a dialog the arrows would otherwise move the focus, and Enter would go to the default
      // button before OnActivate could fire.
      message.Result |= DLGC_WANTARROWS | (OnActivate ? DLGC_WANTALLKEYS : 0);
      return;
    case WM_SIZE:
      return PlaceParts();
    case WM_SETFONT:
      Box->Font = Font;
      return Rebuild();
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      // The colours of the selected row depend on the focus too, so the text is written anew after
      // the frame is redrawn.
      RedrawWindow(ExistingHandle(), nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
      [[fallthrough]];
    case CM_SYS_COLOR_CHANGE:
      return Rebuild();
  }
}
