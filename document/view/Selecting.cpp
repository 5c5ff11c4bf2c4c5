// Setting and changing the selection: one or more ranges, whole cells and rows where it crosses a table.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/DocView.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"

// Clamps both ends into the text, puts them in order and moves an end that takes nothing of its
// paragraph to the neighbouring one. There must be a paragraph, since the clamp needs an upper
// bound of 0 or more.
void TDocView::OrderRange(TFragment& range, bool tableAware) {
  TDocPos &start = range.Start, &end = range.End;
  for (TDocPos* pos : {&start, &end}) {
    pos->Par = std::clamp(pos->Par, 0, Pars.Count() - 1);
    pos->Offset = std::clamp(pos->Offset, 0, GetParLength(pos->Par));
  }
  if (end < start) std::swap(start, end);
  if (IsFragmentEmpty(range)) return;
  const bool lastOfCell = IsInTable(start.Par) && GetCellRange(start.Par).End.Par == start.Par;
  // A start behind the paragraph's mark takes nothing of it and moves on, from the end of
  // paragraph 4 to {5, 0}. The last paragraph of a cell is exempt, which keeps the start in its
  // cell.
  if (start.Offset == GetParLength(start.Par) && start.Par + 1 < Pars.Count() && !lastOfCell) {
    start = {start.Par + 1, 0};
  }
  // From outside, a row counts when something of it is selected; within the table, also an empty cell.
  const auto takesCell = [&] {
    if (!tableAware || !IsInTable(end.Par) || InSameCell(end.Par - 1, end.Par)) return false;
    return start.Par >= GetTable(end.Par).First || GetRowRange(end.Par).Start != end;
  };
  // An end at offset 0 takes nothing of its paragraph, so {6, 0} becomes the end of paragraph 5,
  // unless a cell counts as taken.
  if (end.Offset == 0 && end.Par > 0 && !takesCell()) end = GetParEndPos(end.Par - 1);
  // The two moves can cross: outside tables, with a range from the end of 4 to {5, 0}, the start
  // becomes {5, 0} and the end goes back to 4, which leaves an empty range.
  if (end < start) end = start;
}

void TDocView::Select(int par1, int32_t offset1, int par2, int32_t offset2, int flags) {
  const TCompoundFragment before = Selection;

  TFragment range =
      MakeFragment(par1, std::min(offset1, GetParLength(par1)), par2, std::min(offset2, GetParLength(par2)));
  // While something is selected, the anchor survives as long as the new range contains it, edges
  // included; otherwise it goes to the start.
  if (!HasSelection() || Anchor < range.Start || Anchor > range.End) Anchor = range.Start;
  OrderRange(range, true);
  range.Start.Line = INT32_MAX;
  if (flags & slAdd && !(flags & slReplace)) {
    // Adding starts from the remembered ranges, not from the current ones, so repeated calls
    // replace the range added last instead of piling up. RememberSelection has to run first.
    Selection = savedSelection_;
    Selection.Gather(range);
  } else {
    Selection = TCompoundFragment(range);
    savedSelection_.Reset();
  }
  Selection.ColumnBlock = false;
  AdjustSelectionToTables();
  // An empty result counts as no selection; ClearSelection relies on this.
  if (Selection.IsCaretOnly()) Selection.Reset();
  if (!(flags & slNoRefresh)) SelectionChanged();

  if (!StateFlags[sfNoSelectionRepaint] && !(flags & (slReplace | slNoRefresh))) {
    if (before.Count() == 1 && Selection.Count() == 1) {
      const bool objectInside = !before.IsCaretOnly() && HasSelection() && IsSingleObject(*this, before[0]) &&
                                Selection.IndexOfContaining(before[0]) >= 0;
      if (objectInside)
        RepaintFragment(Selection);
      else
        RepaintSelectionChange(before[0]);
    } else if (Selection.IsCaretOnly()) {
      RepaintFragment(before);
    } else {
      TFragment both = Selection.GetBounds();
      if (!before.IsCaretOnly()) {
        both.Start = std::min(both.Start, before.GetBounds().Start);
        both.End = std::max(both.End, before.GetBounds().End);
      }
      RepaintFragment(both);
    }
  }
  if (!(flags & slNoUpdate)) Host().RequestUIUpdate();
  if (Window) Window->SelectionMoved();
}

// What collapsed headings hide can't be selected: it comes to light, and so does what lies hidden behind one of several
// ranges, which would seem to be selected with them.
void TDocView::SelectRanges(TCompoundFragment ranges) {
  if (ranges.IsCaretOnly()) return;
  TCompoundFragment shown = ranges;
  for (const TFragment& range : ranges) {
    const int next = range.End.Par + 1;
    int first = 0, last = 0;
    const bool behind = ranges.Count() > 1 && range.End.Offset >= GetParLength(range.End.Par) - 1;
    if (behind && FindCollapsedRange(next, first, last) && first == next) shown.Gather(GetParRange(next));
  }
  // Unfolding comes before SelectionChanged, which cuts text that is still collapsed out of the
  // selection.
  ExpandCollapsed(shown);
  Selection = std::move(ranges);
  SelectionChanged();
  {
    // The caret moves without scrolling here, so that the view moves only if caret and selection
    // are both out of sight afterwards.
    const TFlagScope still(*this, {sfNoCaretScroll});
    GoToSelectionStart();
  }
  if (Window && !IsCaretVisible() && IsSelectionOffScreen()) {
    const TFlagScope later(*this, {sfDeferWindowUpdate});
    ScrollCaretIntoView(spWithContext);
  }
  Repaint();
  Host().RequestUIUpdate();
}

void TDocView::ClearSelection(int flags) {
  if (HasSelection()) Select(0, 0, 0, 0, flags);
}

void TDocView::SelectStory() {
  const TFragment story = GetCaretStoryRange(*this);
  Select(story);
}

void TDocView::InvertSelection() {
  // Stays within the caret's story. With nothing selected the complement is the whole story, and
  // with all of it selected nothing is left.
  ComplementFragments(Selection, GetCaretStoryRange(*this));
  SelectionChanged();
  Host().RequestUIUpdate();
  Repaint();
}

// Sets the base to which Select adds under slAdd. Cells become ranges of their own; joining them
// again is left to NormalizeSelection.
void TDocView::RememberSelection() {
  savedSelection_ = Selection;
  SplitAtCells(savedSelection_);
}

// Has to run after a change of Selection, since it brings what is derived from it up to date.
// Flags such as sfWholeParSelection are cleared here, so a caller sets them after the call.
void TDocView::SelectionChanged() {
  DeactivateOvertypeMulSelection();
  ClearOccurrences();
  if (!StateFlags[sfKeepShapeSelection] && !SelectedShapes.IsEmpty()) {
    SelectedShapes.Clear();
    ScheduleRepaint(0);
  }
  ShapesInSelection.Clear();
  // Backwards because entries are deleted. A shape anchored in a selected paragraph leaves this
  // list, since it can come back through ShapesInSelection and CollectSelectedObjects adds up
  // both.
  for (int i = SelectedShapes.Count() - 1; i >= 0; i--) {
    const TPar* anchor = SelectedShapes[i]->AnchorPar;
    if (anchor && HasSelection() && IsParInSelection(*this, anchor->GetIndex())) SelectedShapes.Delete(i);
  }
  DropWrapEditingShape();
  StateFlags.reset(sfFieldContextValid);
  if (StateFlags[sfListNumberSelection]) ScheduleRepaint(0);  // texts are drawn in the place of numbers
  StateFlags.reset(sfListNumberSelection);                    // who selects numbers says so afterwards
  StateFlags.reset(sfWholeParSelection);                      // likewise

  if (HasSelection()) {
    if (!GetCollapsedRanges().empty()) ExtendOverCollapsedRanges(Selection);
    if (HasFloatingShapes()) ShapesInSelection = CollectShapesInSelection(*this, Selection);
  } else {
    // Behind a paragraph's mark the caret stands only as the end of a selection.
    if (Window && !StateFlags[sfInEditAction] && Caret.Offset > 0 && Caret.Offset == GetParLength(Caret.Par)) {
      Caret.Offset--;
      Window->RecreateCaret();
    }
  }
  LeaveNextFormat(*this);
}

void TDocView::DropWrapEditingShape() {
  if (!WrapEditingShape) return;
  const int wrap = WrapEditingShape->GetWrapKind();
  if (SelectedShapes.Contains(WrapEditingShape) && (wrap == wkTight || wrap == wkThrough)) return;
  WrapEditingShape = nullptr;
  ScheduleRepaint(0);
}

// Moves the anchor to the nearer edge of the range that holds it; a tie goes to the start. In one
// paragraph offsets count: with 10 to 20 and the anchor at 17, the end is 3 away and wins over 7.
// Across paragraphs only paragraph numbers count.
void TDocView::UpdateAnchor() {
  if (!HasSelection()) return;
  const int index = Selection.IndexOfContaining({Anchor, Anchor});
  if (index < 0) {
    Anchor = Selection[0].Start;
    return;
  }
  const TFragment range = GetSelectionAcrossHeadings(*this, index);
  const auto distance = [&](const TDocPos& a, const TDocPos& b) {
    return range.Start.Par == range.End.Par ? std::abs(a.Offset - b.Offset) : std::abs(a.Par - b.Par);
  };
  Anchor = distance(Anchor, range.End) < distance(Anchor, range.Start) ? range.End : range.Start;
}

// --- Tables

void TDocView::AdjustSelectionToTables() {
  if (Selection.IsCaretOnly()) return;
  if (Selection.Count() == 1 && IsInTable(Selection[0].Start.Par) &&
      Selection[0] == GetTableRange(Selection[0].Start.Par)) {
    return;
  }
  // Backwards, so the cells appended below are not visited again.
  for (int i = Selection.Count() - 1; i >= 0; i--) {
    TFragment range = Selection[i];
    OrderRange(range, true);
    if (IsInTable(range.End.Par)) {
      const TFragment cell = GetCellRange(range.End.Par);
      // A range that begins within a cell and reaches its end takes the cell from its start.
      if (range.End == cell.End && cell.Start <= range.Start) range.Start = cell.Start;
    }
    Selection[i] = range;
    if (range.Start.Par == range.End.Par) continue;
    const bool startIn = IsInTable(range.Start.Par), endIn = IsInTable(range.End.Par);
    if (!startIn && !endIn) continue;
    const bool sameTable = startIn && endIn && GetTableRange(range.Start.Par) == GetTableRange(range.End.Par);
    if (sameTable && InSameCell(range.Start.Par, range.End.Par)) continue;
    // A range between two cells of one table turns into a block of cells: the last replaces it,
    // the others are appended, and NormalizeSelection joins what can be joined.
    if (sameTable && !StateFlags[sfWholeRowSelection]) {
      std::vector<TFragment> cells = GetCellBlock(range.Start.Par, range.End.Par);
      Selection[i] = cells.back();
      cells.pop_back();
      for (const TFragment& cell : cells) Selection.Add(cell);
      continue;
    }
    if (startIn) Selection[i].Start = GetRowRange(range.Start.Par).Start;
    if (endIn) Selection[i].End = GetRowRange(range.End.Par).End;
  }
  NormalizeSelection(Selection);
}

// The cells from one row to another that lie between the outer edges of two.
std::vector<TFragment> TDocView::GetCellBlock(int startPar, int endPar) {
  LocateParEnd(GetTable(startPar).Last);  // cells get their edges when they are laid out
  int32_t left1 = 0, right1 = 0, left2 = 0, right2 = 0;
  const bool first = GetCellExtent(startPar, left1, right1), last = GetCellExtent(endPar, left2, right2);
  std::vector<TFragment> cells;
  if (!first || !last) {  // a row's end stands for its whole row
    cells.push_back({GetRowRange(startPar).Start, GetRowRange(endPar).End});
    return cells;
  }
  const int32_t left = std::min(left1, left2), right = std::max(right1, right2);
  const TTable& table = GetTable(startPar);
  const int firstRow = table.CellAt(startPar).Row, lastRow = table.CellAt(endPar).Row;
  // Cells are stored in the order of their rows, so the scan can begin at the first row's first
  // cell and stop at the first cell beyond the last row.
  for (auto at = static_cast<size_t>(table.Rows[static_cast<size_t>(firstRow)].FirstCell); at < table.Cells.size();
       at++) {
    const TTable::TCell& cell = table.Cells[at];
    if (cell.Row > lastRow) break;
    int32_t cellLeft = 0, cellRight = 0;
    if (!GetCellExtent(cell.First, cellLeft, cellRight)) continue;
    // A cell must overlap the block in width; one that merely meets an outer edge is left out.
    if (WidthDiff(cellRight, left) <= 0 || WidthDiff(right, cellLeft) <= 0) continue;
    cells.push_back({{cell.First, 0}, GetParEndPos(cell.Last)});
  }
  // The result is never empty, which AdjustSelectionToTables needs when it takes the last entry.
  if (cells.empty()) cells.push_back({GetRowRange(startPar).Start, GetRowRange(endPar).End});
  return cells;
}

// Brings a selection into one form, so that SameSelection can compare directly: a range in one
// paragraph that reaches the end of its cell takes the whole cell, then neighbours are joined.
void TDocView::NormalizeSelection(TCompoundFragment& fragments) {
  for (TFragment& range : fragments) {
    if (IsFragmentEmpty(range) || range.Start.Par != range.End.Par || !IsInTable(range.End.Par)) continue;
    const TFragment cell = GetCellRange(range.End.Par);
    if (range.End == cell.End) range.Start = cell.Start;
  }
  fragments.Normalize();
  const auto sameCellBlock = [&](const TFragment& a, const TFragment& b) {
    if (!IsInTable(a.Start.Par) || !IsInTable(a.End.Par) || !IsInTable(b.Start.Par) || !IsInTable(b.End.Par)) {
      return false;
    }
    if (InSameCell(a.Start.Par, b.Start.Par) && InSameCell(a.End.Par, b.End.Par)) return true;
    return GetRowRange(b.End.Par) == GetRowRange(a.Start.Par) && a.Start == GetCellRange(a.Start.Par).Start &&
           b.End == GetCellRange(b.End.Par).End;
  };
  // Joins across a table's edge only where the side that lies in the table consists of whole rows;
  // a side outside tables passes as it is.
  const auto wholeRows = [&](const TFragment& a, const TFragment& b) {
    if (IsInTable(a.End.Par)) {
      const TFragment row = GetRowRange(a.End.Par);
      if (a.End != row.End || a.Start > row.Start) return false;
    }
    if (!IsInTable(b.Start.Par)) return true;
    const TFragment row = GetRowRange(b.Start.Par);
    return b.Start == row.Start && row.End <= b.End;
  };
  // The first pass joins cells into rows, and only then can the second join whole rows to each
  // other and to the text around them. Without tables one pass is enough.
  for (int pass = 0; pass < (TableRows.Count() > 0 ? 2 : 1); pass++) {
    TCompoundFragment joined(fragments.Last());  // from the last to the first
    joined.ColumnBlock = fragments.ColumnBlock;
    // With plain paragraphs 3, 4 and 7, 7 comes first, 4 does not adjoin it and is added, 3
    // adjoins 4 and widens it, and the reversal gives 3 to 4 and 7.
    for (int i = fragments.Count() - 2; i >= 0; i--) {
      const TFragment &a = fragments[i], &b = joined.Last();
      const bool adjoin = a.End == GetParEndPos(a.End.Par) && b.Start == TDocPos{a.End.Par + 1, 0} &&
                          GetStory(a.End.Par) == GetStory(b.Start.Par);
      const bool free = adjoin && !IsInTable(a.End.Par) && !IsInTable(b.Start.Par);
      if (free || (adjoin && (pass == 0 ? sameCellBlock(a, b) : wholeRows(a, b)))) {
        joined.Last().Start = a.Start;
      } else {
        joined.Add(a);
      }
    }
    std::reverse(joined.begin(), joined.end());
    fragments = std::move(joined);
  }
}

bool TDocView::SameSelection(TCompoundFragment a, TCompoundFragment b) {
  NormalizeSelection(a);
  NormalizeSelection(b);
  return a == b;
}

// Cuts ranges so that cells stand alone. From text in paragraph 3 to the end of the cell in 6,
// with another cell in 5, cell 6 is split off, then 5, and 3 to 4 remain.
void TDocView::SplitAtCells(TCompoundFragment& fragments) {
  for (int i = fragments.Count() - 1; i >= 0; i--) {
    for (int par = fragments[i].End.Par; par >= fragments[i].Start.Par;) {
      const TFragment range = fragments[i];
      if (!IsInTable(par)) {
        par--;
        continue;
      }
      const TFragment cell = GetCellRange(par);
      if (cell.Start < range.Start || (cell.Start == range.Start && cell.End >= range.End)) break;
      if (cell.End < range.End) fragments.Add({{cell.End.Par + 1, 0}, range.End});
      if (cell.Start == range.Start) {
        fragments[i] = cell;
        break;
      }
      fragments.Add({cell.Start, std::min(cell.End, range.End)});
      fragments[i].End = GetParEndPos(cell.Start.Par - 1);
      par = cell.Start.Par - 1;
    }
  }
  fragments.Normalize();
}

void TDocView::ComplementFragments(TCompoundFragment& fragments, const TFragment& range) {
  TCompoundFragment rest(range);
  if (!fragments.IsCaretOnly()) rest.Subtract(fragments);
  TCompoundFragment pieces;
  for (TFragment piece : rest) {
    OrderRange(piece, false);
    if (!IsFragmentEmpty(piece)) pieces.Gather(piece);
  }
  SplitAtCells(pieces);
  NormalizeSelection(pieces);
  fragments.Reset();
  for (TFragment piece : pieces) {
    // A row's end stands for the whole row.
    if (IsRowEnd(piece.End.Par) && piece.Start > GetRowRange(piece.End.Par).Start)
      piece.End = GetParEndPos(piece.End.Par - 1);
    // A piece that held nothing but a row's end now ends before its start and is dropped.
    if (piece.Start < piece.End) fragments.Gather(piece);
  }
}

// --- Collapsed headings

void TDocView::ExtendOverCollapsedRanges(TCompoundFragment& fragments) {
  // Takes hidden text out of the selection rather than adding it, together with the paragraphs of
  // hidden notes.
  TCompoundFragment hidden;
  for (const auto& [first, last] : GetCollapsedRanges()) hidden.Gather({{first, 0}, GetParEndPos(last)});
  for (const TStory story : {stFootnotes, stEndnotes}) {
    for (int par = GetStoryStart(story); par <= GetStoryEnd(story); par++) {
      if (IsHiddenNotePar(par)) hidden.Gather(GetParRange(par));
    }
  }
  if (hidden.IsCaretOnly()) return;
  fragments.Subtract(hidden);
  for (TFragment& range : fragments) {
    if (range.Start == GetParEndPos(range.Start.Par) && IsRowEnd(range.Start.Par))
      range.Start = {range.Start.Par + 1, 0};
    OrderRange(range, true);  // which would leave it in the table that is hidden
  }
  NormalizeSelection(fragments);
}

// What a selection means to whoever moves, replaces or marks text: a heading that is selected whole takes along what is
// hidden under it. One that is cut keeps that, and its mark.
void TDocView::ExtendOverFollowingCollapsed(TCompoundFragment& fragments) {
  if (fragments.ColumnBlock) return;
  bool changed = false;
  for (TFragment& range : fragments) {
    int first = 0, last = 0;
    if (range.End != GetParEndPos(range.End.Par) || range.End.Par + 1 >= Pars.Count()) continue;
    if (!FindCollapsedRange(range.End.Par + 1, first, last) || first != range.End.Par + 1) continue;
    const bool whole = range.Start.Offset == 0 || range.Start.Par < range.End.Par;
    // With 5 to 9 hidden under heading 4, a range from {4, 0} to its end grows to the end of 9;
    // one from {4, 3} stops before the mark instead.
    range.End = whole ? GetParEndPos(last) : TDocPos{range.End.Par, range.End.Offset - 1};
    changed = true;
  }
  if (changed) NormalizeSelection(fragments);
}
