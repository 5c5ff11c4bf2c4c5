#include "editing/places/CollapsedText.h"

#include <algorithm>
#include <climits>
#include <set>

#include "editing/DocEditing.h"
#include "editing/text/BreakFormat.h"

namespace {

// Without the breaks in front of the next chapter.
int CountHidden(const TDocEditing& doc, int first, int last) {
  while (last >= first && IsBreakAlone(*doc.Pars[last])) last--;
  return last - first + 1;
}

}  // namespace

TCollapsedText::TCollapsedText(TDocEditing& doc) : doc_(doc) {
  for (const auto& [first, last] : doc.GetCollapsedRanges())
    hidden_[doc.Pars[first - 1]] = {CountHidden(doc, first, last), doc.Pars[first]};
}

void TCollapsedText::ShowWhatCame() const {
  TCompoundFragment opened;
  for (const auto& [first, last] : doc_.GetCollapsedRanges()) {
    const auto heading = hidden_.find(doc_.Pars[first - 1]);
    const bool known = heading != hidden_.end();
    bool opens = known && heading->second.Count < CountHidden(doc_, first, last);
    for (int par = first; par <= last && !known && !opens; par++) opens = doc_.Pars[par]->IsPlaced();
    if (opens) opened.Gather(doc_.GetParRange(last));
  }
  doc_.ExpandCollapsed(opened);
}

// The headings that no longer hide what followed them. Another paragraph may have taken the place of the heading, or of
// the first one that it hides.
std::vector<const TPar*> TCollapsedText::FindOpened() const {
  std::set<const TPar*> closed;
  for (const auto& [first, last] : doc_.GetCollapsedRanges()) closed.insert({doc_.Pars[first - 1], doc_.Pars[first]});
  std::vector<const TPar*> opened;
  for (const auto& [heading, text] : hidden_) {
    if (!closed.contains(heading) && !closed.contains(text.First)) opened.push_back(heading);
  }
  return opened;
}

void TCollapsedText::Replayed(const std::vector<const TPar*>& opened, bool undone) {
  for (int par = 0; !opened.empty() && par < doc_.GetStoryEnd(stMainText); par++) {
    if (std::ranges::find(opened, doc_.Pars[par]) == opened.end()) continue;
    if ((doc_.Pars[par]->Format[ppCollapsed] > 0) != undone) doc_.ToggleCollapse(par);
    if (undone) hidden_[doc_.Pars[par]] = {INT_MAX, nullptr};
  }
}

TDocPos SkipHiddenText(TDocEditing& doc, const TDocPos& pos) {
  int first = 0, last = 0;
  const bool atEnd = pos.Par < doc.GetStoryEnd(stMainText) && pos.Offset == doc.GetParLength(pos.Par) - 1;
  if (!atEnd || !doc.FindCollapsedRange(pos.Par + 1, first, last) || first != pos.Par + 1 || doc.IsInTable(last))
    return pos;
  return {last, doc.GetParLength(last) - 1};
}
