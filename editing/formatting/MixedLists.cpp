/*
 * Lists with their levels are gathered in the order of their first items, and each is then
 * compared with those behind it. Where two say the same and stand among each other, the items of
 * the later one move into the earlier one.
 */
#include "editing/formatting/MixedLists.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListItems.h"

void JoinMixedLists(TDocEditing& doc, int first, int last) {
  using TPlace = std::pair<TAutoList*, int>;  // with the level
  std::map<TPlace, std::vector<int>> items;
  std::vector<TPlace> lists;  // as a reader meets them
  for (int par = first; par <= last; par++) {
    const TPar& item = *doc.Pars[par];
    if (!item.GetList() || IsHeading(item) || !ShowsNumbers(item.Format)) continue;
    std::vector<int>& pars = items[{item.GetList(), LevelOf(item)}];
    if (pars.empty()) lists.emplace_back(item.GetList(), LevelOf(item));
    pars.push_back(par);
  }
  for (size_t i = 0; i < lists.size(); i++) {
    const auto& [list, level] = lists[i];
    std::vector<int>& own = items[lists[i]];
    for (size_t next = i + 1; next < lists.size(); next++) {
      std::vector<int>& others = items[lists[next]];
      // An earlier list with items 3 and 9 takes over 5 and 12, as 9 lies between them; it
      // wouldn't take over 5 and 7.
      const auto isBetween = [&](int par) { return par > others.front() && par < others.back(); };
      if (others.empty() || !SayTheSame(*list, level, *lists[next].first, lists[next].second) ||
          std::ranges::none_of(own, isBetween))
        continue;
      const TLevelIndents indents = AgreedIndents(doc, *list, doc.GetDocumentRange());
      for (const int par : others) PutIntoList(doc, par, *list, level, indents);
      own.insert(own.end(), others.begin(), others.end());
      others.clear();
    }
  }
}
