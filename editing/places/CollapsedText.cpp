/*
 * Gives a collapsed heading and the text hidden under it one shared fold number, so that whatever
 * comes there later is known by lacking it. The TCollapsedText constructor ties these ranges
 * before an edit, and ShowWhatCame then expands where a stranger would be hidden. FindOpened
 * compares the numbers kept with those still closed, and Replayed takes its list to close or open
 * the same headings again.
 */
#include "editing/places/CollapsedText.h"

#include <algorithm>
#include <set>

#include "editing/DocEditing.h"

namespace {

uint32_t newestFold = 0;  // none yet

void Tie(const TParList& pars, int heading, int last) {
  // Steps by the lowest bit of the mask: with 0xF0 that is 0x10. Zero is skipped when the sum
  // wraps, as it means untied.
  do newestFold += pfFold & -pfFold;
  while (newestFold == 0);
  for (int par = heading; par <= last; par++) SetFold(*pars[par], newestFold);
}

// One paragraph with another number stops the walk back before the heading, so a partly tied range
// fails.
bool IsTied(const TParList& pars, int heading, int last) {
  const uint32_t fold = GetFold(*pars[heading]);
  while (last > heading && GetFold(*pars[last]) == fold) last--;
  return fold != 0 && last == heading;
}

}  // namespace

TCollapsedText::TCollapsedText(TDocEditing& doc) : doc_(doc) {
  int shown = 0;
  const auto showTo = [&](int end) {
    while (shown < end) SetFold(*doc.Pars[shown++], 0);
  };
  for (const auto& [first, last] : doc.GetCollapsedRanges()) {
    showTo(first - 1);
    if (!IsTied(doc.Pars, first - 1, last)) Tie(doc.Pars, first - 1, last);
    headings_.emplace_back(doc.Pars[first - 1], GetFold(*doc.Pars[first - 1]));
    shown = last + 1;
  }
  if (newestFold != 0) showTo(doc.GetStoryEnd(stMainText) + 1);  // also what another heading took from a folded one
}

void ShowWhatCame(TDocEditing& doc) {
  TCompoundFragment shown;
  for (const auto& [first, last] : doc.GetCollapsedRanges()) {
    const uint32_t fold = GetFold(*doc.Pars[first - 1]);
    for (int par = first; par <= last; par++) {
      const TPar& text = *doc.Pars[par];
      const bool belongs = fold != 0 && GetFold(text) == fold;
      // Paragraphs of mere breaks may stay hidden, unless the caret is in them.
      const bool isSeen = !text.OnlyBreaksBefore(text.Length() - 1) || par == doc.GetPostActions().Caret.Par;
      if (!belongs && isSeen) shown.Gather(doc.GetParRange(par));
    }
  }
  doc.ExpandCollapsed(shown);
}

void HideAsBefore(TParList& pars) {
  const auto level = [&](int par) {
    return pars[par]->Format[ppInTable] > 0 ? BodyText : pars[par]->Format[ppOutlineLevel];
  };
  for (int heading = 0; heading < pars.Count(); heading++) {
    if (pars[heading]->Format[ppCollapsed] <= 0 || level(heading) >= BodyText) continue;
    int last = heading;
    while (last + 1 < pars.Count() && level(last + 1) > level(heading)) last++;
    Tie(pars, heading, last);
    // Collapsed headings further down in the range are passed over, as a paragraph bears one
    // number only.
    heading = last;
  }
}

// The headings that no longer hide what followed them.
std::vector<const TPar*> TCollapsedText::FindOpened() const {
  std::set<uint32_t> closed;
  for (const auto& [first, last] : doc_.GetCollapsedRanges()) closed.insert(GetFold(*doc_.Pars[first - 1]));
  std::vector<const TPar*> opened;
  for (const auto& [heading, fold] : headings_) {
    if (!closed.contains(fold)) opened.push_back(heading);
  }
  return opened;
}

void TCollapsedText::Replayed(const std::vector<const TPar*>& opened, bool undone) {
  if (opened.empty()) return;
  const auto wasOpened = [&](int par) { return std::ranges::find(opened, doc_.Pars[par]) != opened.end(); };
  for (int par = 0; par < doc_.GetStoryEnd(stMainText); par++) {
    // Undoing toggles only headings that are open, redoing only collapsed ones.
    if (wasOpened(par) && (doc_.Pars[par]->Format[ppCollapsed] > 0) != undone) doc_.ToggleCollapse(par);
  }
  for (const auto& [first, last] : doc_.GetCollapsedRanges()) {
    // A fresh number covers all that is hidden now, so none of it counts as new.
    if (wasOpened(first - 1)) Tie(doc_.Pars, first - 1, last);
  }
}

TDocPos SkipHiddenText(TDocEditing& doc, const TDocPos& pos) {
  int first = 0, last = 0;
  const bool atEnd = pos.Par < doc.GetStoryEnd(stMainText) && pos.Offset == doc.GetParLength(pos.Par) - 1;
  // A range that begins earlier means that this paragraph is itself hidden, so the position stays.
  if (!atEnd || !doc.FindCollapsedRange(pos.Par + 1, first, last) || first != pos.Par + 1 || doc.IsInTable(last))
    return pos;
  return {last, doc.GetParLength(last) - 1};
}
