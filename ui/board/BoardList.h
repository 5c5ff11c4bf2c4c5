// The list that the pages of the board share: rows, or a grid of cells, that the page draws. It holds no items, only
// their number and which of them are selected, so that a long list costs no more than a short one.
#pragma once

#include <optional>

#include "commands/CommandHost.h"
#include "ui/framework/controls/ScrollBarEx.h"

class TBoardList : public TCustomControl {
 public:
  explicit TBoardList(TComponent* owner);

  int RowHeight;
  int CellWidth = 0;  // above 0: as many cells side by side as there is room for
  bool MultiSelect = false;
  std::string EmptyText;  // says why there is nothing

  int GetCount() const { return static_cast<int>(selected_.size()); }
  void SetCount(int count);  // and repaints; also after a change of the fields above
  int GetItemIndex() const { return current_; }
  void SetItemIndex(int index);  // selects it alone; -1 for none
  bool IsSelected(int index) const { return selected_[static_cast<size_t>(index)]; }
  void SetSelected(int index, bool value);
  std::vector<int> GetSelection() const;
  int GetTopRow() const { return bar_->GetPosition(); }
  void SetTopRow(int row) { bar_->SetPosition(row); }
  void ScrollIntoView(int index);
  int GetHotIndex() const { return hot_; }  // under the mouse
  int ItemAtPos(POINT point) const;         // -1 for none
  RECT GetItemRect(int index) const;

  std::function<std::u16string(int index)> ItemText;  // drawn without OnDrawItem; the hint, when it doesn't fit
  std::function<void(int index, const RECT& rect)> OnDrawItem;  // on Canvas, over the background
  std::function<std::string(int index)> ItemHint;
  // For OnDrawItem: one line, shortened to fit. Answers where it ends.
  int DrawLabel(const RECT& rect, std::u16string_view text, TFontStyles style = 0, bool gray = false);
  int TextIndent = 0;  // what stands in front of ItemText

  // What the user does, with the active document. When the last one has closed, nothing more is told.
  using TEvent = std::function<void(TDoc& doc)>;
  TEvent OnChange;                                    // has selected other items
  TEvent OnActivate;                                  // double click or Enter
  TEvent OnDelete;                                    // the key
  TEvent OnDragItem;                                  // pulls at the current item
  std::function<void(TDoc& doc, int index)> OnHover;  // the mouse came to another item; -1: to none

  TWheelKind GetWheelKind() const override { return bar_->GetVisible() ? wkScrolls : wkNone; }
  void ScrollByWheel(int direction, int lines, bool page) override { bar_->ScrollByWheel(direction, lines, page); }

 protected:
  template <class TOneOfThem, class... T>
  static void Tell(const TOneOfThem& event, T... rest) {
    if (TDoc* doc = CommandHost.ActiveDocument()) Fire(event, *doc, rest...);
  }
  void Paint() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void KeyDown(WORD& key, TShiftState shift) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Arrange();
  int GetItemsWidth() const { return bar_->GetVisible() ? bar_->GetLeft() : GetWidth(); }
  int GetVisibleRows() const { return std::max(1, GetHeight() / RowHeight); }
  void Choose(int index, TShiftState shift);
  void SetHot(int index);
  bool FillHint(THintInfo& hint);

  TScrollBarEx* const bar_;
  std::vector<bool> selected_;
  int columns_ = 1;
  int current_ = -1, anchor_ = -1, hot_ = -1;
  int hovered_ = -1;     // what OnHover was told
  POINT mouse_{-1, -1};  // where it was last
  std::optional<POINT> pressed_;
};

// A few grey words in the middle of an area that has nothing else to show.
void DrawEmptyText(TCanvas& canvas, RECT rect, std::string_view text);
