#include "editing/places/CollapsedText.h"

#include "editing/DocEditing.h"

TCollapsedText::TCollapsedText(TDocEditing& doc) : doc_(doc) {
  for (const auto& [first, last] : doc.GetCollapsedRanges()) hidden_[doc.Pars[first - 1]] = last - first + 1;
}

void TCollapsedText::ShowWhatCame() const {
  TCompoundFragment opened;
  for (const auto& [first, last] : doc_.GetCollapsedRanges()) {
    const auto heading = hidden_.find(doc_.Pars[first - 1]);
    const bool known = heading != hidden_.end();
    bool opens = known && heading->second <= last - first;
    for (int par = first; par <= last && !known && !opens; par++) opens = doc_.Pars[par]->IsPlaced();
    if (opens) opened.Gather(doc_.GetParRange(last));
  }
  doc_.ExpandCollapsed(opened);
}

TDocPos SkipHiddenText(TDocEditing& doc, const TDocPos& pos) {
  int first = 0, last = 0;
  const bool atEnd = pos.Par < doc.GetStoryEnd(stMainText) && pos.Offset == doc.GetParLength(pos.Par) - 1;
  if (!atEnd || !doc.FindCollapsedRange(pos.Par + 1, first, last) || first != pos.Par + 1 || doc.IsInTable(last))
    return pos;
  return {last, doc.GetParLength(last) - 1};
}
