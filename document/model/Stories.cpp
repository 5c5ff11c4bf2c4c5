// The list of paragraphs and the four stories in it.
#include <algorithm>
#include <numeric>

#include "document/model/DocModel.h"
#include "document/model/StateFlags.h"

// Subtracts the length of one story after the other until the index turns negative. With 10 and 3
// paragraphs in the first two, 11 becomes 1, then -2: the second story. An index past the end
// counts as stHeadersFooters.
TStory TDocModel::GetStory(int par) const {
  for (int story = 0; story < stHeadersFooters; story++) {
    par -= StoryCounts[static_cast<size_t>(story)];
    if (par < 0) return TStory(story);
  }
  return stHeadersFooters;
}

bool TDocModel::IsNotePar(int par) const {
  const TStory story = GetStory(par);
  return story == stFootnotes || story == stEndnotes;
}

int TDocModel::GetStoryStart(TStory story) const {
  return std::accumulate(StoryCounts.begin(), StoryCounts.begin() + story, 0);
}

// Inclusive, so for an empty story it is one less than the start.
int TDocModel::GetStoryEnd(TStory story) const { return GetStoryStart(story) + StoryCounts[story] - 1; }

// The clamp is to the whole list, not to the story: a distance that is too large can land in the
// next story.
int TDocModel::GetPar(const TStoryPar& par) const {
  return std::clamp(GetStoryStart(TStory(par.Story)) + par.Distance, 0, Pars.Count() - 1);
}

namespace {

bool HoldSectionBreak(const TParList& pars) {
  for (int i = 0; i < pars.Count(); i++) {
    if (pars[i]->EndsWithMark(scSectionBreak)) return true;
  }
  return false;
}

}  // namespace

void TDocModel::InsertPars(int index, TStory story, TParList&& pars) {
  const int count = pars.Count();
  if (count == 0) return;
  // Asked before the paragraphs are moved away below. A new break splits a section, which shifting
  // the ranges can't express.
  if (HoldSectionBreak(pars)) StateFlags.set(sfSectionRangesStale);
  // The sections only grow or move along: typing in a long document need not look for their breaks again.
  if (story == stMainText && !StateFlags[sfSectionRangesStale]) {
    for (const auto& section : Sections) {
      // With sections 0-4 and 5-9, two paragraphs inserted at 5 leave the first alone and make the
      // second 5-11. The last section also takes what is appended right behind it.
      if (section->LastPar >= index || section == Sections.back()) section->LastPar += count;
      if (section->FirstPar > index) section->FirstPar += count;
    }
  }
  Pars.InsertList(index, std::move(pars));
  StoryCounts[story] += count;
  StructureChanged(index, 0, count);
}

TPar* TDocModel::InsertPar(int index, TStory story) {
  TParList pars;
  TPar* par = pars.Add(std::make_unique<TPar>(*this));
  InsertPars(index, story, std::move(pars));
  return par;
}

TParList TDocModel::TakePars(int index, int count) {
  TParList pars = Pars.Take(index, count);
  if (HoldSectionBreak(pars)) StateFlags.set(sfSectionRangesStale);
  // The paragraphs are gone from Pars, but StoryCounts still includes them, so GetStory can tell
  // whose they were. Taking 4 at 8 from stories of 10 and 3 takes 2 from the first; its count is
  // then 8, and index 8 falls into the second story.
  for (int first = index, left = count; left > 0;) {  // they may belong to several stories
    const TStory story = GetStory(first);
    const int taken = std::min(left, GetStoryEnd(story) - first + 1);
    if (taken <= 0) break;
    if (story == stMainText && !StateFlags[sfSectionRangesStale]) {
      for (const auto& section : Sections) {
        // Places inside the gap collapse to its start, later ones move up. The end is shifted as
        // an exclusive one: section 5-9 losing 3 from 8 on gives 10 - 2 - 1 = 7.
        const auto moved = [&](int par) { return par - std::clamp(par - first, 0, taken); };
        section->FirstPar = moved(section->FirstPar);
        section->LastPar = moved(section->LastPar + 1) - 1;
      }
    }
    StoryCounts[story] -= taken;
    left -= taken;
  }
  StructureChanged(index, count, 0);
  return pars;
}

void TDocModel::StructureChanged() {
  StateFlags.set(sfCollapsedRangesStale);
  StructureChanged(0, 0, 0);
}

void TDocModel::StructureChanged(int first, int oldCount, int newCount) {
  TextChanges++;
  ClearTableCaches();
  StateFlags.set(sfFieldIndexStale);
  StateFlags.set(sfDocMapStale);
  StateFlags.set(sfListsStale);
  LevelsChanged(first, oldCount, newCount);
}
