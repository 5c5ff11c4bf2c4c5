/*
 * Works out which texts have been mixed after numbered headings came or moved. The lists of the
 * coming headings have to be noted first, before these get others. Afterwards they are either
 * remembered as one text or compared with the present lists, to find the stretches that should
 * follow the row in front.
 */
#include "editing/formatting/MixedTexts.h"

#include <set>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListItems.h"
#include "editing/undo/Memory.h"

namespace {

struct TWholeText {
  std::set<uint32_t> Lists;  // of its headings
};

bool IsNumberedHeading(const TPar& par) { return IsHeading(par) && par.GetList() && ShowsNumbers(par.Format); }

// Null for the document's own. Chapters and annexes that came together are of one text.
const TWholeText* TextOf(const TDocEditing& doc, const TAutoList& list) {
  return FindMemory<TWholeText>(doc, [&](const auto& text) { return text.Lists.contains(list.Handle()); });
}

bool IsLarger(TPar& line, TPar& heading) {
  return line.Length() > 1 && line.GetPlainFormat(line.Length() / 2)[cpSize] > heading.GetPlainFormat(1)[cpSize];
}

// The heading of its level in front of it, or -1 where something parts them. A larger line is the title of a text.
int FindRowInFront(const TDocEditing& doc, int heading) {
  const int level = TItemHabits::OutlineOf(*doc.Pars[heading]);
  for (int par = heading - 1; par >= 0; par--) {
    TPar& other = *doc.Pars[par];
    // Deeper headings are passed over; the first of this level or a higher one decides. From level
    // 2, a heading of level 3 is skipped, while one of level 1 gives -1.
    if (IsHeading(other) && TItemHabits::OutlineOf(other) <= level)
      return TItemHabits::OutlineOf(other) == level && IsNumberedHeading(other) ? par : -1;
    if (!IsHeading(other) && !doc.IsInTable(par) && IsLarger(other, *doc.Pars[heading])) return -1;
  }
  return -1;
}

}  // namespace

TListsOfHeadings ListComingHeadings(const TDocEditing& doc, const TComers& comers) {
  TListsOfHeadings lists;
  for (const auto& [first, count] : comers.Texts) {
    for (int par = first; par < first + count && par < doc.Pars.Count(); par++) {
      if (!IsNumberedHeading(*doc.Pars[par])) continue;
      const TAutoList* own = doc.Pars[par]->GetList();
      const auto origin = comers.Lists.find(own);
      // A moved chapter counts for the list that it left, where one is recorded, and not for the
      // one it has now.
      const bool hasLeft = comers.Moved && origin != comers.Lists.end() && origin->second.Left;
      lists[par] = hasLeft ? origin->second.Left : own;
    }
  }
  return lists;
}

void RememberWholeTexts(TDocEditing& doc, const TListsOfHeadings& came, const TComers& comers) {
  std::map<int, TWholeText> texts;  // several may come at once
  for (const auto& [par, own] : came) {
    const auto origin = comers.Lists.find(own);
    // Headings with the same Place share one entry, which takes the handles of the lists that they
    // have by now.
    if (comers.Kept.contains(own) && origin != comers.Lists.end())
      texts[origin->second.Place].Lists.insert(doc.Pars[par]->GetList()->Handle());
  }
  for (auto& [place, text] : texts) Remember(doc, std::move(text));
}

std::vector<TComers> FindMixedTexts(const TDocEditing& doc, const TListsOfHeadings& moved) {
  const auto levelOf = [&](int par) { return TItemHabits::OutlineOf(*doc.Pars[par]); };
  std::set<std::pair<const TAutoList*, int>> mixed;  // at their levels
  for (const auto& [par, left] : moved) {
    const TAutoList* list = doc.Pars[par]->GetList();
    // A move within one text mixes nothing, nor does one between two lists of the document's own,
    // as the text of both is null.
    if (!list || list == left || TextOf(doc, *list) == TextOf(doc, *left)) continue;
    for (const TAutoList* each : {left, list}) mixed.emplace(each, levelOf(par));
  }
  std::vector<TComers> texts;
  const int end = doc.GetStoryEnd(stMainText);
  for (int par = 0; par <= end && !mixed.empty(); par++) {
    TAutoList* list = doc.Pars[par]->GetList();
    if (!IsNumberedHeading(*doc.Pars[par]) || !mixed.contains({list, levelOf(par)})) continue;
    const int front = FindRowInFront(doc, par);
    if (front < 0 || TextOf(doc, *doc.Pars[front]->GetList()) == TextOf(doc, *list)) continue;
    const auto isOther = [&](int next) {
      return IsHeading(*doc.Pars[next]) && (doc.Pars[next]->GetList() != list || levelOf(next) < levelOf(par));
    };
    // The stretch ends in front of the next heading with another list or of a higher level. From
    // 10, with such a heading at 15, last is 14 and the count is 5.
    int last = par;
    while (last < end && !isOther(last + 1)) last++;
    TComers& text = texts.emplace_back(TComers{.Moved = true, .Row = doc.Pars[front]});
    text.Texts[par] = last - par + 1;
    text.Lists[list] = {list, 0};
    par = last;
  }
  return texts;
}
