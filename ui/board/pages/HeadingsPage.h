// The page of the headings: the outline of the document. A click goes to a heading, as Enter does to the one that the
// arrows have chosen; dragged up or down it moves with its text, dragged sideways it takes another level.
#pragma once

#include "editing/places/Outline.h"
#include "ui/board/BoardList.h"
#include "ui/board/BoardPage.h"

class THeadingsPage : public TBoardPage {
 public:
  explicit THeadingsPage(TComponent* owner);

  void Refresh(TDoc& doc) override;
  void LayoutControls(int width, int height) override;
  void Leave() override;

  TOutline GetOutline(TDoc& doc);  // up to date
  bool HasRows() const { return !rows_.empty(); }
  void FoldAll(TDoc& doc, bool folded);
  void KeepChosen(TDoc& doc);  // though what was done with them has moved the caret
  std::u16string GetAsText() const;
  TBoardList& GetList() const;

 private:
  class TRows;
  const THeading& HeadingOf(int row) const {
    return headings_[static_cast<size_t>(rows_[static_cast<size_t>(row)].Index)];
  }
  void ShowRows(TDoc& doc);
  void DrawRow(int row, RECT rect);
  int GetTextLeft(int level) const;
  void Hover(TDoc& doc, int row);
  void ToggleFold(TDoc& doc, int row);
  void TakeSelection(TDoc& doc);  // of the list
  void Choose(TDoc& doc, int row, TShiftState shift);

  struct TRow {
    int Index;  // of its heading
    bool HasChildren, Folded, Selected;
    bool operator==(const TRow&) const = default;
  };
  TRows* const list_;
  TScrollBarEx* const bar_;  // sideways
  std::vector<THeading> headings_;
  std::vector<TRow> rows_;
  int32_t shownDoc_ = -1;  // its serial number
  int current_ = -1;       // the heading of the caret
  int contentWidth_ = 0;
  struct TMemory {
    POINT Scrolled;  // pixels, rows
    TDocPos Caret;   // where it stood when the headings were chosen
  };
  TPerDocument<TMemory> memories_;
};
