#include "document/view/FoldedSelection.h"

#include "document/view/DocView.h"

bool GoesOnBehindHeading(TDocView& doc, const TFragment& before, const TFragment& range) {
  return range.Start.Offset == 0 && range.Start.Par > before.End.Par + 1 &&
         doc.GetVisibleParBefore(range.Start.Par - 1) == before.End.Par &&
         before.End.Offset >= doc.GetParLength(before.End.Par) - 1;
}

TFragment GetSelectionAcrossHeadings(TDocView& doc, int index) {
  const TCompoundFragment& ranges = doc.Selection;
  int first = index, last = index;
  while (first > 0 && GoesOnBehindHeading(doc, ranges[first - 1], ranges[first])) first--;
  while (last + 1 < ranges.Count() && GoesOnBehindHeading(doc, ranges[last], ranges[last + 1])) last++;
  return {ranges[first].Start, ranges[last].End};
}
