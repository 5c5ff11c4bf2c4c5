#include "document/view/FoundRanges.h"

namespace {

// Paragraphs that follow each other in a cell are one range: together they may be all of it.
TCompoundFragment JoinInCells(TDocView& doc, const TCompoundFragment& found) {
  TCompoundFragment joined;
  for (const TFragment& range : found) {
    const int before = range.Start.Par - 1;
    const bool goesOn = !joined.IsCaretOnly() && range.Start.Offset == 0 && doc.IsInTable(range.Start.Par) &&
                        joined.Last().End == doc.GetParEndPos(before) && doc.InSameCell(before, range.Start.Par);
    if (goesOn)
      joined.Last().End = range.End;
    else
      joined.Gather(range);
  }
  return joined;
}

}  // namespace

TCompoundFragment AsSelection(TDocView& doc, TCompoundFragment found) {
  doc.SplitAtCells(found);
  TCompoundFragment ranges;
  for (TFragment range : JoinInCells(doc, found)) {
    doc.OrderRange(range, false);
    if (doc.IsInTable(range.End.Par)) {
      const TFragment cell = doc.GetCellRange(range.End.Par);
      if (range.End == cell.End && cell.Start < range.Start) range.End.Offset--;
    }
    if (range.Start < range.End) ranges.Gather(range);
  }
  doc.NormalizeSelection(ranges);
  TCompoundFragment selection;
  for (TFragment range : ranges) {
    // A row's end stands for the whole row.
    if (doc.IsRowEnd(range.End.Par) && doc.GetRowRange(range.End.Par).Start < range.Start)
      range.End = doc.GetParEndPos(range.End.Par - 1);
    if (range.Start < range.End) selection.Gather(range);
  }
  return selection;
}
