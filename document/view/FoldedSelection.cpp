/*
 * Compares neighbouring ranges of a selection to tell whether hidden text alone parts them, and
 * builds on that test to rejoin them, to notice that everything shown is selected and to shorten
 * ranges that end before hidden text.
 */
#include "document/view/FoldedSelection.h"

#include "document/view/DocView.h"

bool GoesOnBehindHeading(TDocView& doc, const TFragment& before, const TFragment& range) {
  // With 5 to 7 hidden, ranges ending in 4 and starting at 8 belong together; the end may lack the
  // paragraph's last position.
  return range.Start.Offset == 0 && range.Start.Par > before.End.Par + 1 &&
         doc.GetVisibleParBefore(range.Start.Par - 1) == before.End.Par &&
         before.End.Offset >= doc.GetParLength(before.End.Par) - 1;
}

bool IsAllShownSelected(TDocView& doc) {
  const int last = doc.GetVisibleParBefore(doc.GetStoryEnd(stMainText));
  return doc.HasSelection() && doc.Selection[0].Start == TDocPos() &&
         doc.Selection.Last().End >= doc.GetParEndPos(last) &&
         GetSelectionAcrossHeadings(doc, 0).End == doc.Selection.Last().End;
}

void LeaveFoldedText(TDocView& doc, TCompoundFragment& ranges) {
  if (IsAllShownSelected(doc)) return;
  for (int i = 0; i < ranges.Count(); i++) {
    TDocPos& end = ranges[i].End;
    int first = 0, last = 0;
    const bool folds = end == doc.GetParEndPos(end.Par) && end.Par + 1 < doc.Pars.Count() &&
                       doc.FindCollapsedRange(end.Par + 1, first, last) && first == end.Par + 1;
    // Stepping back by one leaves out the heading's mark; ranges that go on behind it stay whole.
    if (folds && (i + 1 == ranges.Count() || !GoesOnBehindHeading(doc, ranges[i], ranges[i + 1]))) end.Offset--;
  }
}

TFragment GetSelectionAcrossHeadings(TDocView& doc, int index) {
  const TCompoundFragment& ranges = doc.Selection;
  int first = index, last = index;
  while (first > 0 && GoesOnBehindHeading(doc, ranges[first - 1], ranges[first])) first--;
  while (last + 1 < ranges.Count() && GoesOnBehindHeading(doc, ranges[last], ranges[last + 1])) last++;
  return {ranges[first].Start, ranges[last].End};
}
