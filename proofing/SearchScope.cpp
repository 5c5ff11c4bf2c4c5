/*
 * Holds a search to the ranges selected when it was made, and tells by comparison with the caret
 * and selection last noted whether something else has moved them since.
 */
#include "proofing/SearchScope.h"

#include "editing/DocEditing.h"
#include "proofing/Search.h"

TSearchScope::TSearchScope(TDocEditing& doc) : ranges_(doc, TFollowedSelection::TakesIn) { SearchMoved(); }

bool TSearchScope::HoldsIn(const TDocEditing& doc) const {
  return ranges_.GetDoc() == &doc && doc.Selection == leftSelected_ && doc.Caret == leftCaret_;
}

void TSearchScope::SearchMoved() {
  leftSelected_ = ranges_.GetDoc()->Selection;
  leftCaret_ = ranges_.GetDoc()->Caret;
}

void TSearchScope::Narrow(TSearch& search) const {
  const TCompoundFragment ranges = ranges_.GetRanges();
  std::vector<int> inside;
  // Going upwards through the matches gives the indexes in ascending order, which Keep requires.
  for (int i = 0; i < search.Count(); i++) {
    if (ranges.IndexOfContaining(search.GetRange(i)) >= 0) inside.push_back(i);
  }
  search.Keep(inside);
}

void TSearchScope::Select() const {
  ranges_.Restore();
  ranges_.GetDoc()->Repaint();
}
