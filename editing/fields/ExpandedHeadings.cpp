/*
 * Opens the collapsed headings of the main text on construction and, on destruction, collapses the
 * same paragraphs again with the folds noted before.
 */
#include "editing/fields/ExpandedHeadings.h"

#include "document/model/DocModel.h"
#include "document/model/Folds.h"

TExpandedHeadings::TExpandedHeadings(TDocModel& doc) : doc_(doc) {
  if (!HiddenTextCounts || doc.GetCollapsedRanges().empty()) return;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->Format[ppCollapsed] > 0) headings_.emplace_back(par, GetFold(*doc.Pars[par]));
  }
  for (const auto& [par, fold] : headings_) SetCollapsed(*doc.Pars[par], false);
  Changed();
}

TExpandedHeadings::~TExpandedHeadings() {
  if (headings_.empty()) return;
  for (const auto& [par, fold] : headings_) {
    SetCollapsed(*doc_.Pars[par], true);
    SetFold(*doc_.Pars[par], fold);
  }
  Changed();
}

void TExpandedHeadings::Changed() {
  // The list was filled in ascending order, so its two ends enclose all changes: headings at 3 and
  // 7 report five paragraphs.
  const auto [first, last] = std::pair(headings_.front().first, headings_.back().first);
  doc_.LevelsChanged(first, last - first + 1, last - first + 1);
  doc_.InvalidateFromPar(first);
  doc_.OutlineChanged(-1);
}
