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
