#include "editing/places/CollapsedText.h"

#include "editing/DocEditing.h"

TCollapsedText::TCollapsedText(TDocEditing& doc) : doc_(doc) {
  for (const auto& [first, last] : doc.GetCollapsedRanges()) hidden_[doc.Pars[first - 1]] = last - first + 1;
}

void TCollapsedText::ShowWhatCame() const {
  if (hidden_.empty()) return;
  TCompoundFragment grown;
  for (const auto& [first, last] : doc_.GetCollapsedRanges()) {
    const auto heading = hidden_.find(doc_.Pars[first - 1]);
    if (heading != hidden_.end() && heading->second <= last - first) grown.Gather(doc_.GetParRange(last));
  }
  doc_.ExpandCollapsed(grown);
}
