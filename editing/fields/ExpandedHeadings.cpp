#include "editing/fields/ExpandedHeadings.h"

#include "document/model/DocModel.h"
#include "document/model/Folds.h"

TExpandedHeadings::TExpandedHeadings(TDocModel& doc) : doc_(doc) {
  if (!HiddenTextCounts || doc.GetCollapsedRanges().empty()) return;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->Format[ppCollapsed] > 0) headings_.emplace_back(par, GetFold(*doc.Pars[par]));
  }
  for (const auto& [par, fold] : headings_) doc_.ToggleCollapse(par);
}

TExpandedHeadings::~TExpandedHeadings() {
  for (const auto& [par, fold] : headings_) {
    doc_.ToggleCollapse(par);
    SetFold(*doc_.Pars[par], fold);
  }
}
