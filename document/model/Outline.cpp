// Collapsed headings: what stands under them is hidden, with its notes.
#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/Folds.h"
#include "document/model/StateFlags.h"
#include "foundation/settings/CollapsedHeadings.h"

bool TDocModel::CanCollapseHeading(int par) {
  // The last paragraph of the main text has nothing below it, so leaving here also keeps par + 1
  // within the story.
  if (CollapsingIsOff() || par >= GetStoryEnd(stMainText) || IsInTable(par)) return false;
  const int level = Pars[par]->Format[ppOutlineLevel];
  // A greater outline level stands lower. A table right below a heading counts as standing under
  // it, whatever levels its paragraphs have.
  return Pars[par + 1]->Format[ppOutlineLevel] > level || (level < BodyText && IsInTable(par + 1));
}

// Notes that newCount paragraphs now stand where oldCount stood, or that their levels changed.
// Only the bounds are moved here; GetCollapsedRanges searches later. With first 10, oldCount 3 and
// newCount 1, paragraph 11 becomes 10 and paragraph 20 becomes 18.
void TDocModel::LevelsChanged(int first, int oldCount, int newCount) {
  if (oldCount != newCount) {
    const auto shift = [&](int& par) {
      if (par >= first) par = par < first + oldCount ? first : par + newCount - oldCount;
    };
    for (auto& [begin, end] : collapsedRanges_) {
      shift(begin);
      shift(end);
    }
    shift(levelsTo_);
  }
  // Needs no shift: had it been behind first, the minimum would make it first anyway.
  levelsFrom_ = std::min(levelsFrom_, first);
  levelsTo_ = std::max(levelsTo_, first + newCount);
}

const std::vector<std::pair<int, int>>& TDocModel::GetCollapsedRanges() {
  if (StateFlags[sfCollapsedRangesStale]) {
    collapsedRanges_.clear();
    levelsFrom_ = 0;
    levelsTo_ = Pars.Count();
    StateFlags.reset(sfCollapsedRangesStale);
  }
  // Bounds that cross mean that nothing has changed since the last search.
  if (levelsTo_ < levelsFrom_ || CollapsingIsOff()) return collapsedRanges_;
  // What ends before the paragraphs that changed stays. The search goes on until no change, and no range that was known
  // before, reaches any farther.
  const auto reached =
      std::ranges::partition_point(collapsedRanges_, [&](const auto& range) { return range.second + 1 < levelsFrom_; });
  // A range that ends right before the first change is searched again too, since the paragraph
  // that stopped it may now belong to it.
  const std::vector<std::pair<int, int>> known(reached, collapsedRanges_.end());
  collapsedRanges_.erase(reached, collapsedRanges_.end());
  // Begins one paragraph earlier, because the heading stands in front of its range, and an
  // unchanged heading may have gained something to hide.
  int par = std::max(0, std::min(levelsFrom_, known.empty() ? INT_MAX : known[0].first) - 1);
  int changedTo = std::exchange(levelsTo_, -1);
  levelsFrom_ = INT_MAX;
  const int end = GetStoryEnd(stMainText);
  auto next = known.begin();
  for (;; par++) {
    // An old range that the search has come upon is dropped, and the search must reach its end: if
    // its heading was expanded, collapsed headings inside it now need ranges of their own.
    for (; next != known.end() && (next->first <= par || par > end); ++next)
      changedTo = std::max(changedTo, next->second);
    if (par > std::min(changedTo, end)) break;
    const TParFormat& heading = Pars[par]->Format;
    if (heading[ppCollapsed] <= 0 || heading[ppOutlineLevel] >= BodyText || IsInTable(par)) continue;
    int last = par;
    while (last < end && (IsInTable(last + 1) || Pars[last + 1]->Format[ppOutlineLevel] > heading[ppOutlineLevel]))
      last++;
    if (last > par) collapsedRanges_.emplace_back(par + 1, last);
    // Headings inside the range are skipped, so ranges never overlap and stay sorted, as the
    // binary search in FindCollapsedRange requires.
    par = last;
  }
  collapsedRanges_.insert(collapsedRanges_.end(), next, known.end());
  return collapsedRanges_;
}

// Both ends belong to the range, and the heading is first - 1. With ranges 5 to 8 and 12 to 15,
// paragraph 7 is found in the first, while 10 lies in none and leaves first and last unset.
bool TDocModel::FindCollapsedRange(int par, int& first, int& last) {
  if (!HasWindow()) return false;
  const auto& ranges = GetCollapsedRanges();
  const auto next =
      std::upper_bound(ranges.begin(), ranges.end(), par, [](int p, const auto& r) { return p < r.first; });
  if (next == ranges.begin() || par > (next - 1)->second) return false;
  first = (next - 1)->first;
  last = (next - 1)->second;
  return true;
}

// A note is hidden when the place it is related to in the text lies in a collapsed range.
bool TDocModel::IsHiddenNotePar(int par) {
  if (!HasWindow() || GetCollapsedRanges().empty() || !IsNotePar(par)) return false;
  const TField* note = FindMarkOfKind({par, 0}, fkNote);
  int first, last;
  return note && note->Related && FindCollapsedRange(note->Related->Start.Par, first, last);
}

bool TDocModel::IsParHidden(int par) {
  int first, last;
  return IsVMergeContinuation(par) || FindCollapsedRange(par, first, last) || IsHiddenNotePar(par);
}

int TDocModel::GetVisibleParBefore(int par) {
  int first, last;
  // The heading itself is visible, since a heading within another range gets no range of its own.
  if (FindCollapsedRange(par, first, last)) return first - 1;
  while (par > 0 && IsHiddenNotePar(par)) par--;
  return par;
}

TDocPos TDocModel::ClampToVisible(const TDocPos& pos) {
  const int par = GetVisibleParBefore(pos.Par);
  return par == pos.Par ? pos : GetParEndPos(par);
}

void TDocModel::ToggleCollapse(int par) {
  SetCollapsed(*Pars[par], Pars[par]->Format[ppCollapsed] <= 0);
  // Not a change of count, but it makes the next search look at this heading again.
  LevelsChanged(par, 1, 1);
  InvalidateFromPar(par);
  OutlineChanged(par);
}

bool TDocModel::ExpandCollapsed(const TCompoundFragment& fragments) {
  if (fragments.IsCaretOnly() || GetCollapsedRanges().empty()) return false;
  int earliest = -1;
  const auto expand = [&](int par) {
    int first, last;
    while (FindCollapsedRange(par, first, last)) {  // one heading may hide another
      SetCollapsed(*Pars[first - 1], false);
      // Without this the next FindCollapsedRange would find the same range again and the loop
      // would not end.
      LevelsChanged(first - 1, 1, 1);
      earliest = earliest < 0 ? first - 1 : std::min(earliest, first - 1);
    }
  };
  for (const TFragment& fragment : fragments) {
    for (int par = fragment.End.Par; par >= fragment.Start.Par; par--) {
      // A hidden note is shown by expanding the heading over its mark. IsHiddenNotePar has made
      // sure that Related is set.
      const TField* note = IsHiddenNotePar(par) ? FindMarkOfKind({par, 0}, fkNote) : nullptr;
      expand(note ? note->Related->Start.Par : par);
    }
  }
  if (earliest < 0) return false;
  InvalidateFromPar(earliest);
  OutlineChanged(-1);
  return true;
}
