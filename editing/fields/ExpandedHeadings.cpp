#include "editing/fields/ExpandedHeadings.h"

#include "document/model/DocModel.h"

TExpandedHeadings::TExpandedHeadings(TDocModel& doc) : doc_(doc) {
  if (!HiddenTextCounts || doc.GetCollapsedRanges().empty()) return;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->Format[ppCollapsed] > 0) headings_.push_back(par);
  }
  for (const int par : headings_) doc_.ToggleCollapse(par);
}

TExpandedHeadings::~TExpandedHeadings() {
  for (const int par : headings_) doc_.ToggleCollapse(par);
}
