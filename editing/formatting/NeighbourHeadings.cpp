/*
 * Gives headings that came into a document the list and level of comparable ones that were there.
 * The constructor records which paragraphs came and how the other headings are numbered, before
 * anything changes. Each coming heading then takes its place from comers.Row or from Find, and its
 * sub-items go along. Find looks in the same chapter, then in chapters that are numbered alike,
 * and at last among the numbers remembered from earlier moves.
 */
#include "editing/formatting/NeighbourHeadings.h"

#include <algorithm>
#include <map>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListItems.h"
#include "editing/undo/Memory.h"

namespace {

bool HasNumber(const TPar& par) { return par.GetList() && ShowsNumbers(par.Format); }

bool LookAlike(const TPar& par, const TPar& other) {
  return par.GetList() == other.GetList() ? LevelOf(par) == LevelOf(other)
                                          : LookAlike(*par.GetList(), LevelOf(par), *other.GetList(), LevelOf(other));
}

bool IsNumberedHeading(const TPar& par) {
  return HasNumber(par) && par.Format[ppOutlineLevel] < BodyText && par.GetStyle() && par.GetStyle()->IsHeading();
}

struct TFormerNumber {  // of a heading that took that of others
  std::u16string Heading;
  uint32_t List;
  int Level;
};

class TNeighbourHeadings {
 public:
  TNeighbourHeadings(TDocEditing& doc, const TComers& comers) : doc_(doc), story_(GetArea(doc)) {
    // Counted from the start of the story, so Came may only be asked about paragraphs inside it.
    came_.resize(static_cast<size_t>(story_.End.Par - story_.Start.Par) + 1);
    for (const auto& [first, count] : comers.Texts) {
      for (int par = std::max(first, story_.Start.Par); par < first + count && par <= story_.End.Par; par++)
        came_[static_cast<size_t>(par - story_.Start.Par)] = true;
    }
    for (int par = story_.Start.Par; par <= story_.End.Par; par++) {
      if (Came(par) || !IsNumberedHeading(*doc.Pars[par])) continue;
      std::vector<const TPar*>& looks = looks_[KeyOf(*doc.Pars[par])];
      if (std::ranges::none_of(looks, [&](const TPar* other) { return LookAlike(*doc.Pars[par], *other); }))
        looks.push_back(doc.Pars[par]);
    }
    hasFormer_ = FindMemory<TFormerNumber>(doc, [](const auto&) { return true; });
  }

  bool Came(int par) const { return came_[static_cast<size_t>(par - story_.Start.Par)]; }

  // Empty when a heading keeps its number.
  TPlaceInList Find(int heading) const {
    const auto looks = looks_.find(KeyOf(*doc_.Pars[heading]));
    const auto isOther = [&](const TPar* other) { return !LookAlike(*doc_.Pars[heading], *other); };
    // Without another look for this style and level, and without a remembered number, there is
    // nothing to change to, and the searches are spared.
    if (!hasFormer_ && (looks == looks_.end() || std::ranges::none_of(looks->second, isOther))) return {};
    const int above = FindInChapter(heading, -1), below = FindInChapter(heading, 1);
    for (const int other : {above, below}) {
      if (other >= 0 && LookAlike(*doc_.Pars[heading], *doc_.Pars[other])) return {};
    }
    const int found = above >= 0 ? above : below >= 0 ? below : FindInLikeChapter(heading);
    if (found < 0) return RecallNumber(heading);
    const TPar& other = *doc_.Pars[found];
    // A different neighbour isn't enough by itself. The heading has to stand between two that look
    // alike, or the neighbour must have the number of its style, or all in the neighbour's chapter
    // must look alike.
    const bool isBetween = above >= 0 && below >= 0 && LookAlike(*doc_.Pars[above], *doc_.Pars[below]);
    const bool decides = isBetween || HasNumberOfStyle(other) || AreAllLike(found);
    if (!decides || LookAlike(*doc_.Pars[heading], other)) return {};
    return {other.GetList(), LevelOf(other)};
  }

 private:
  using TKey = std::pair<const TStyle*, int32_t>;  // style and level
  static TKey KeyOf(const TPar& heading) { return {heading.GetStyle(), heading.Format[ppOutlineLevel]}; }
  int32_t OutlineOf(int par) const { return doc_.Pars[par]->Format[ppOutlineLevel]; }
  bool IsIn(int par) const { return par >= story_.Start.Par && par <= story_.End.Par; }
  bool IsNeighbour(int heading, int other) const {
    return !Came(other) && OutlineOf(other) == OutlineOf(heading) && IsNumberedHeading(*doc_.Pars[other]) &&
           doc_.Pars[other]->GetStyle() == doc_.Pars[heading]->GetStyle();
  }

  int FindInChapter(int heading, int direction) const {
    // Body text and deeper headings are passed over; a paragraph of a higher level ends the
    // chapter.
    for (int par = heading + direction; IsIn(par) && OutlineOf(par) >= OutlineOf(heading); par += direction) {
      if (IsNeighbour(heading, par)) return par;
    }
    return -1;
  }

  // Annexes may stand behind the chapters whose style they have: what comes to the end is none.
  bool AreAllLike(int heading) const {
    for (const int direction : {-1, 1}) {
      for (int other = heading; (other = FindInChapter(other, direction)) >= 0;) {
        if (!LookAlike(*doc_.Pars[heading], *doc_.Pars[other])) return false;
      }
    }
    return true;
  }

  const TPar* ChapterOf(int heading) const {
    int par = heading - 1;
    while (IsIn(par) && OutlineOf(par) >= OutlineOf(heading)) par--;
    // Null for a heading with nothing higher above it; FindInLikeChapter then finds none.
    return IsIn(par) ? doc_.Pars[par] : nullptr;
  }

  // Where a chapter has none yet, those do that are numbered as it is.
  int FindInLikeChapter(int heading) const {
    const TPar* chapter = ChapterOf(heading);
    if (!chapter) return -1;
    const auto isLike = [&](int par) {
      if (!IsNeighbour(heading, par)) return false;
      const TPar* other = ChapterOf(par);
      // Two chapters without numbers are alike too. LookAlike is asked only when both have
      // numbers, because it needs the lists of both.
      return other && HasNumber(*other) == HasNumber(*chapter) && (!HasNumber(*other) || LookAlike(*other, *chapter));
    };
    for (int par = heading - 1; par >= story_.Start.Par; par--) {
      if (isLike(par)) return par;
    }
    for (int par = heading + 1; par <= story_.End.Par; par++) {
      if (isLike(par)) return par;
    }
    return -1;
  }

  // That with which it left the minutes where nobody else has one now.
  TPlaceInList RecallNumber(int heading) const {
    const std::u16string text = doc_.Pars[heading]->GetText();
    // The whole text has to match, so a heading that was reworded since then isn't recognised. Its
    // list is looked up by handle, and there may be none.
    const auto* former = FindMemory<TFormerNumber>(doc_, [&](const auto& each) { return each.Heading == text; });
    TAutoList* list = former ? FindList(doc_, former->List) : nullptr;
    const TPar& par = *doc_.Pars[heading];
    const bool isOther = list && !LookAlike(*par.GetList(), LevelOf(par), *list, former->Level);
    return isOther ? TPlaceInList{list, former->Level} : TPlaceInList();
  }

  const TDocEditing& doc_;
  const TFragment story_;
  std::vector<bool> came_;
  std::map<TKey, std::vector<const TPar*>> looks_;  // of the numbers here, one heading for each
  bool hasFormer_ = false;
};

}  // namespace

void CountAsNeighbourHeadings(TDocEditing& doc, TComers& comers) {
  if (comers.ReplacedAll) return;
  const TNeighbourHeadings neighbours(doc, comers);
  const TFragment story = GetArea(doc);
  for (int heading = story.Start.Par; heading <= story.End.Par; heading++) {
    const TPar& par = *doc.Pars[heading];
    TAutoList* const own = par.GetList();
    if (!neighbours.Came(heading) || !IsNumberedHeading(par) || comers.Kept.contains(own) ||
        !comers.Lists.contains(own))
      continue;
    // A row in front that has the same outline level decides without a search. If it has no list,
    // the heading stays as it is.
    const bool hasRow = comers.Row && comers.Row->Format[ppOutlineLevel] == par.Format[ppOutlineLevel];
    const TPlaceInList place =
        hasRow ? TPlaceInList{comers.Row->GetList(), LevelOf(*comers.Row)} : neighbours.Find(heading);
    if (!place.List) continue;
    const TAutoList* left = comers.Lists.at(own).Left;
    const int level = LevelOf(par);
    // This has to come before PutIntoList, while the heading still has its former level.
    if (comers.Moved && left) Remember(doc, TFormerNumber{par.GetText(), left->Handle(), level});
    std::vector<std::pair<int, int>> parts;  // paragraphs, and their levels there
    for (int next = heading + 1; next <= story.End.Par && neighbours.Came(next); next++) {
      if (doc.Pars[next]->GetList() != own) continue;
      // Sub-items keep their distance from the heading: when it goes from level 1 to level 0, an
      // item at 3 goes to 2. The next item of the heading's own level or a higher one ends them,
      // while paragraphs of other lists are passed over.
      const int below = LevelOf(*doc.Pars[next]) - level;
      if (below <= 0) break;
      if (TakeLevel(doc, *place.List, place.Level + below, *own, level + below))
        parts.emplace_back(next, place.Level + below);
    }
    // The heading gets a new list that is assigned from its neighbours' but has the Id and
    // FileNumber of its old one. This comes after the TakeLevel calls, so that the new list has
    // whatever they changed in place.List.
    TAutoList& list = *doc.NewAutoList();
    list.AssignWithPictures(*place.List, doc);
    list.Id = own->Id;
    list.FileNumber = own->FileNumber;
    const TLevelIndents indents = AgreedIndents(doc, *place.List, story);
    PutIntoList(doc, heading, list, place.Level, indents);
    for (const auto& [part, deeper] : parts) PutIntoList(doc, part, list, deeper, indents);
    // Deeper headings that were just put into the new list are still ahead in this loop, and would
    // be passed over if comers.Lists didn't contain it.
    comers.Lists[&list] = {comers.Moved ? place.List : nullptr, comers.Lists.at(own).Place};
  }
}
