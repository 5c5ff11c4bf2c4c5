/*
 * Answers two separate questions about copied lists, each in one pass: which lists go on across a
 * parting between copied and staying items, and how far before a place the text last looks like
 * the item's number.
 */
#include "formats/files/CopiedLists.h"

#include <algorithm>
#include <map>

#include "document/model/ParKinds.h"
#include "editing/formatting/ItemHabits.h"

std::set<const TAutoList*> FindListsThatRunOn(const TDocModel& doc, const TCompoundFragment& copied) {
  struct TItem {
    bool IsCopied = false;
    int Partings = 0;  // headings and texts above it
  };
  std::map<const TAutoList*, TItem> last;
  std::set<const TAutoList*> runOn;
  int partings = 0;
  for (int index = 0; index <= doc.GetStoryEnd(stMainText); index++) {
    const TPar& par = *doc.Pars[index];
    const TAutoList* list = par.GetList();
    // Counted before the list is looked at, so a heading that is itself an item is parted from the
    // item before it.
    partings += IsHeading(par) || TItemHabits::PartsItems(doc, index);
    if (!list) continue;
    const bool isCopied = std::ranges::any_of(copied, [&](const TFragment& range) {
      // The paragraph where a range ends counts only if the range reaches into it: from 2 to the
      // start of 5 covers 2 to 4.
      return index >= range.Start.Par && index < range.End.Par + (range.End.Offset > 0);
    });
    const auto [before, isFirst] = last.try_emplace(list, isCopied, partings);
    if (!isFirst && before->second.IsCopied != isCopied && before->second.Partings != partings) runOn.insert(list);
    before->second = {isCopied, partings};
  }
  return runOn;
}

std::optional<int32_t> FindLetterLikeNumber(TPar& item, int32_t end) {
  std::optional<int32_t> found;
  TCharFormat letters = DefaultCharFormat(), number = item.GetPlainFormat(item.Length());
  // With this, and with language changes skipped below, the language makes no difference.
  number[cpLanguage] = letters[cpLanguage];
  for (const TContentItem& each : item.Content) {
    if (each.IsProp() && each.Kind != cpLanguage) letters[TCharProp(each.Kind)] = static_cast<int32_t>(each.Value);
    if (end <= 0) break;
    end -= each.Length();
    // A place 3 letters into a matching text of 5 leaves -2, which becomes 0: the match reaches up
    // to the place.
    if (each.IsText() && letters == number) found = std::max(0, end);
  }
  return found;
}
