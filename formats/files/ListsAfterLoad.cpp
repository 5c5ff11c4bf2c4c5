// The lists that files describe become those that the document counts: each for itself.
#include <algorithm>
#include <map>
#include <optional>

#include "document/model/ListCounters.h"
#include "editing/formatting/ListItems.h"
#include "formats/files/AfterLoad.h"
#include "foundation/text/Encoding.h"

// Walks the paragraphs in document order and gives each one the list that is innermost at its
// level. Instances of one definition share a stack of begun lists and one set of counters, so a
// change of instance alone doesn't restart the numbers.
void JoinListInstances(TLoadContext& context) {
  // A list that began on some level holds what follows on that level and deeper ones. Behind it, the one around it goes
  // on.
  struct TBegun {
    const TAutoList* List;
    int Level;
    const TListInstance* Instance;
  };
  struct TCount {
    std::vector<TBegun> Lists;
    TListCounters Counters;
  };
  std::unordered_map<int32_t, TCount> definitions;
  for (int i = 0; i < context.Doc.Pars.Count(); i++) {
    TPar& par = *context.Doc.Pars[i];
    const auto found = context.ListInstances.find(par.Format[ppList]);
    if (found == context.ListInstances.end()) continue;
    TListInstance& instance = found->second;
    TAutoList* named = par.GetList();
    auto& [lists, counters] = definitions[instance.Definition];
    // The clamp matters because the level becomes an index into Levels and BeginsAnew.
    const int level = named->SingleLevel ? 0 : std::clamp(par.Format[ppListLevel], 0, TAutoList::LevelCount - 1);
    const auto at = static_cast<size_t>(level);
    while (lists.size() > 1 && level < lists.back().Level) lists.pop_back();
    // With no list begun this is true, which also keeps the null current from being used below.
    const bool beginsAnew = lists.empty() || instance.BeginsAnew[at];
    const TListInstance* current = lists.empty() ? nullptr : lists.back().Instance;
    // The shift drops the bits of deeper levels, so only levels 0 to at count. Were there nine
    // levels and at 2, a shift by 6 would move bits 0 to 2 to 6 to 8 and push the others out. The
    // look of both instances matters: going back from a redefined one to a plain one is a change
    // too.
    const bool changesLook =
        !beginsAnew && &instance != current &&
        ((instance.Redefined | current->Redefined) << (instance.Redefined.size() - 1 - at)).any();  // or that above
    const int32_t number = beginsAnew ? named->Level(level).Start : counters.Next(*named, level);
    // All levels at once: an instance begins anew only at its first paragraph, whatever level that
    // has.
    if (beginsAnew) instance.BeginsAnew.reset();
    // The third paragraph has an instance with another look, so it gets a new list that starts at
    // 3 and shows C. The fourth returns to the first look and gets one more list, which starts at
    // 4.
    if (changesLook) {  // 1. 2. C) 4.
      TAutoList* goesOn = context.Doc.NewAutoList();
      goesOn->AssignLevels(*named);
      goesOn->Levels[at].Start = number;
      named = goesOn;
    }
    if (beginsAnew || changesLook) {
      for (int above = 0; above < level; above++) {
        // The new list has counted nothing on the levels around it. If the counters show 3 on
        // level 0, its level 0 starts at 3, and a number such as "3.1" comes out right.
        named->Levels[static_cast<size_t>(above)].Start = counters.Shown(*named, above);
      }
      lists.push_back({named, lists.empty() ? 0 : level, &instance});
    }
    const TAutoList& list = *lists.back().List;
    counters.Count(list, level, number);
    par.Format.Set(ppList, static_cast<int32_t>(list.Handle()));
  }
}

// Moves numbering into a heading style when its headings in the main text all have it on the same
// level. One heading without a counting number, or on another level, leaves the style as it is.
void NumberHeadingStyles(TDocFiles& doc) {
  std::map<int32_t, const TPar*> numbered;  // by style, the first heading: null when they are not numbered alike
  for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
    const TPar& par = *doc.Pars[i];
    if (par.Length() < 2 || !par.GetStyle()->IsHeading() || StyleHasList(par)) continue;
    // An entry that has become null stays null, since try_emplace doesn't replace it. The first
    // heading is tested like the others and can strike itself out.
    const TPar*& first = numbered.try_emplace(par.Format[ppStyle], &par).first->second;
    const bool counts = par.GetList() && CountsParts(*par.GetList(), LevelOf(par));
    if (first && (!counts || LevelOf(par) != LevelOf(*first))) first = nullptr;
  }
  for (const auto& [style, heading] : numbered) {
    if (!heading) continue;
    for (const TParProp prop : {ppList, ppListLevel}) doc.Styles[style]->ParFormat.Set(prop, heading->Format[prop]);
  }
}

// --- Old numbering: a list for each paragraph, until they are joined here.

namespace {

// Follows the whole chain, as a list may be merged into one that is itself merged later.
TAutoList* Merged(TAutoList* list) {
  while (list && list->MergedInto) list = list->MergedInto;
  return list;
}

bool NumbersAlike(const TListLevel& one, const TListLevel& other) {
  return one.NumberStyle == other.NumberStyle && one.TextBefore == other.TextBefore && one.TextAfter == other.TextAfter;
}

// The lists of a story, and how far they have counted.
class TOldLists {
 public:
  void EndRun() { run_++; }  // by text without a number

  // The next paragraph, with the list that was made for it, or the one that this has become a part of.
  void Add(TAutoList& list, int level, std::optional<TShownNumber> shown) {
    const auto index = static_cast<size_t>(level);
    // Such a bullet is left out of the count, and current_ stays on the numbered list before it.
    if (index == 0 && !IsNumberStyle(list.Levels[0].NumberStyle) && IsInRun()) return;  // numbers go on behind bullets
    const auto known = std::find_if(lists_.rbegin(), lists_.rend(), [&](const auto& one) { return one.List == &list; });
    std::optional<size_t> found;
    if (known != lists_.rend()) {
      // Turns the reverse iterator into an index: of three lists, the last one gives 3 - 0 - 1 =
      // 2.
      found = lists_.rend() - known - 1;
    } else if (found = shown ? FindByNumber(list, index, *shown) : FindInRun(list, index); found) {
      TAutoList& joined = *lists_[*found].List;
      if (!joined.Levels[index].IsSet) joined.Levels[index] = list.Levels[index];
      if (index > 0) joined.SingleLevel = false;
      // From now on Merged leads to the joined list, so later paragraphs of this one are found as
      // known.
      list.MergedInto = &joined;
    }
    // For a new list this is the index that push_back is about to fill.
    current_ = found.value_or(lists_.size());
    if (!found) {
      if (shown) list.Levels[index].Start = shown->Number;
      lists_.push_back({.List = &list, .IsOutline = shown && shown->InOutline});
    }
    TCount& count = lists_[current_];
    count.Run = run_;
    count.Counters.Count(*count.List, level,
                         found ? count.Counters.Next(*count.List, level) : list.Levels[index].Start);
  }

 private:
  struct TCount {
    TAutoList* List;
    TListCounters Counters = {};
    bool IsOutline = false;
    int Run = 0;  // the last one with a paragraph of it
  };

  bool IsInRun() const { return !lists_.empty() && lists_[current_].Run == run_; }

  // The latest list whose next number it is.
  std::optional<size_t> FindByNumber(const TAutoList& list, size_t index, const TShownNumber& shown) const {
    const TListLevel& level = list.Levels[index];
    // After 1. and 2. a shown 3 continues the list if it looks the same; a shown 5 finds none and
    // starts its own. A level not yet set can be taken in below one that is, if its start is the
    // number shown.
    for (size_t i = lists_.size(); i-- > 0;) {
      const auto& [earlier, counters, isOutline, run] = lists_[i];
      if (isOutline != shown.InOutline) continue;
      const bool goesOn = earlier->Levels[index].IsSet
                              ? counters.Next(*earlier, static_cast<int>(index)) == shown.Number &&
                                    NumbersAlike(earlier->Levels[index], level)
                              : index > 0 && earlier->Levels[index - 1].IsSet && level.Start == shown.Number;
      if (goesOn) return i;
    }
    return std::nullopt;
  }

  // Where the file doesn't say the number.
  std::optional<size_t> FindInRun(const TAutoList& list, size_t index) const {
    if (!IsInRun()) return std::nullopt;
    const TListLevel &level = list.Levels[0], &before = lists_[current_].List->Levels[0];
    // A deeper level belongs to the current list without comparing looks.
    if (index > 0 || !before.IsSet || NumbersAlike(before, level)) return current_;
    // "(a)" isn't counted on behind "2.", but "3." is behind "(b)".
    for (size_t i = lists_.size(); i-- > 0;) {
      if (lists_[i].Run == run_ && NumbersAlike(lists_[i].List->Levels[0], level)) return i;
    }
    return std::nullopt;
  }

  std::vector<TCount> lists_;
  size_t current_ = 0;
  int run_ = 0;
};

// Fills unset levels from the one above, each 720 further in. With only level 0 set, at 360, level
// 1 gets 1080 and level 2 gets 1800, because the copied level counts as set for the next.
void JoinLevels(TAutoList& list) {
  if (list.SingleLevel) return;
  for (size_t i = 0; i < list.Levels.size(); i++) {
    TListLevel& level = list.Levels[i];
    if (!level.IsSet && i > 0) {
      level = list.Levels[i - 1];
      level.ParFormat.Set(ppLeftIndent, level.ParFormat[ppLeftIndent] + 720);
    }
  }
}

// Builds the text of each number, with the index of the level as the character where its number
// goes. A level that shows the one above starts with that one's text: "0." becomes "0.1." on level
// 1, digits standing for those characters. Levels must go upwards, as each may use the text just
// built.
void NumberLevels(TAutoList& list) {
  for (size_t i = 0; i < list.Levels.size(); i++) {
    TListLevel& level = list.Levels[i];
    if (!IsNumberStyle(level.NumberStyle) || !level.IsSet) continue;
    const std::u16string before = Utf8ToWide(level.TextBefore);
    std::u16string after = Utf8ToWide(level.TextAfter);
    if (before.empty() && after.empty() && level.NumberStyle != nsNone) after = u".";
    const bool follows = i > 0 && level.ShowsLevelAbove && IsNumberStyle(list.Levels[i - 1].NumberStyle);
    level.NumberText = follows ? list.Levels[i - 1].NumberText + before : before;
    if (level.NumberStyle != nsNone) level.NumberText += static_cast<char16_t>(list.SingleLevel ? 0 : i);
    level.NumberText += after;
  }
}

}  // namespace

void MergeOldStyleLists(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  for (int story = 0; story < StoryCount; story++) {
    // New for each story, so numbers don't run from one story into another.
    TOldLists lists;
    for (int i = doc.GetStoryStart(TStory(story)); i <= doc.GetStoryEnd(TStory(story)); i++) {
      const TParFormat& format = doc.Pars[i]->Format;
      TAutoList* list = Merged(TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[ppList]))));
      if (!list || !list->OldNumbering) {
        lists.EndRun();
        continue;
      }
      const auto shown = context.ShownNumbers.find(static_cast<int32_t>(list->Handle()));
      lists.Add(*list, std::clamp(format[ppListLevel], 0, TAutoList::LevelCount - 1),
                shown != context.ShownNumbers.end() ? std::optional(shown->second) : std::nullopt);
    }
  }
  // Bulleted lists that look the same are one.
  std::vector<TAutoList*> bullets;
  // Only after all paragraphs have been joined is it known which lists remain and which levels
  // they have.
  for (const auto& list : doc.AutoLists) {
    if (list->MergedInto || !list->OldNumbering) continue;
    // A list whose only level is a deeper one has that level.
    if (list->SingleLevel && !list->Levels[0].IsSet) {
      const auto set = std::find_if(list->Levels.begin(), list->Levels.end(), [](const auto& l) { return l.IsSet; });
      if (set != list->Levels.end()) list->Levels[0] = *set;
    }
    JoinLevels(*list);
    NumberLevels(*list);
    if (!list->SingleLevel || !list->IsBulletLevel(0)) continue;
    // Equals comes after the levels and their texts have been completed, so it compares finished
    // lists. Only the first hundred different looks are remembered, which bounds the search; a
    // later new look keeps its own list.
    const auto same =
        std::find_if(bullets.begin(), bullets.end(), [&](TAutoList* other) { return other->Equals(*list); });
    if (same != bullets.end()) {
      list->MergedInto = *same;
    } else if (bullets.size() < 100) {
      bullets.push_back(list.get());
    }
  }
  const auto replace = [](TParFormat& format) {
    TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[ppList])));
    if (!list || !list->OldNumbering) return;
    format.Set(ppList, static_cast<int32_t>(Merged(list)->Handle()));
    // A list with one level has its format on level 0, so a deeper level in the paragraph would
    // miss it.
    if (Merged(list)->SingleLevel) format.Set(ppListLevel, 0);
  };
  for (int i = 0; i < doc.Pars.Count(); i++) replace(doc.Pars[i]->Format);
  for (int i = 0; i < doc.Styles.Count(); i++) replace(doc.Styles[i]->ParFormat);
  // Last, when neither paragraphs nor styles refer to the merged lists any more.
  std::erase_if(doc.AutoLists, [](const auto& list) { return list->MergedInto != nullptr; });
}
