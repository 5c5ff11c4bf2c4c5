// The lists that files describe become those that the document counts: each for itself.
#include <algorithm>

#include "document/model/ListCounters.h"
#include "formats/files/AfterLoad.h"
#include "foundation/text/Encoding.h"

void JoinListInstances(TLoadContext& context) {
  struct TCount {
    const TAutoList* Current = nullptr;
    TListCounters Counters;
  };
  std::unordered_map<int32_t, TCount> definitions;
  for (int i = 0; i < context.Doc.Pars.Count(); i++) {
    TPar& par = *context.Doc.Pars[i];
    const auto found = context.ListInstances.find(par.Format[ppList]);
    if (found == context.ListInstances.end()) continue;
    TListInstance& instance = found->second;
    TAutoList& named = *par.GetList();
    auto& [current, counters] = definitions[instance.Definition];
    const int level = named.SingleLevel ? 0 : std::clamp(par.Format[ppListLevel], 0, TAutoList::LevelCount - 1);
    int32_t number = named.Level(level).Start;
    if (!current || instance.BeginsAnew[static_cast<size_t>(level)]) {
      instance.BeginsAnew.reset();
      for (int above = 0; above < level; above++) {
        named.Levels[static_cast<size_t>(above)].Start = counters.Shown(named, above);
      }
      current = &named;
    } else {
      number = counters.Next(*current, level);
    }
    counters.Count(*current, level, number);
    par.Format.Set(ppList, static_cast<int32_t>(current->Handle()));
  }
}

// --- Old numbering: a list for each paragraph, until they are joined here.

namespace {

TAutoList* Merged(TAutoList* list) {
  while (list && list->MergedInto) list = list->MergedInto;
  return list;
}

bool NumbersAlike(const TListLevel& one, const TListLevel& other) {
  return one.NumberStyle == other.NumberStyle && one.TextBefore == other.TextBefore && one.TextAfter == other.TextAfter;
}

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

void MergeOldStyleLists(TDocFiles& doc) {
  for (int story = 0; story < StoryCount; story++) {
    TAutoList* run = nullptr;
    std::vector<TAutoList*> runs;  // without other text between them
    for (int i = doc.GetStoryStart(TStory(story)); i <= doc.GetStoryEnd(TStory(story)); i++) {
      const TParFormat& format = doc.Pars[i]->Format;
      TAutoList* list = Merged(TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[ppList]))));
      if (!list || !list->OldNumbering) {
        run = nullptr;
        runs.clear();
        continue;
      }
      if (!run) runs.push_back(run = list);
      if (list == run) continue;
      const auto index = static_cast<size_t>(std::clamp(format[ppListLevel], 0, TAutoList::LevelCount - 1));
      if (index == 0 && !IsNumberStyle(list->Levels[0].NumberStyle)) continue;
      if (index == 0 && run->Levels[0].IsSet && !IsNumberStyle(run->Levels[0].NumberStyle)) {
        run = list;  // numbers don't go on with bullets
        continue;
      }
      if (index == 0 && run->Levels[0].IsSet && !NumbersAlike(run->Levels[0], list->Levels[0])) {
        // "(a)" isn't counted on behind "2.", but "3." is behind "(b)".
        const auto earlier = std::ranges::find_if(
            runs, [&](const TAutoList* one) { return NumbersAlike(one->Levels[0], list->Levels[0]); });
        if (earlier == runs.end()) {
          runs.push_back(run = list);
          continue;
        }
        run = *earlier;
        if (list == run) continue;
      }
      if (!run->Levels[index].IsSet) run->Levels[index] = list->Levels[index];
      if (index > 0) run->SingleLevel = false;
      list->MergedInto = run;
    }
  }
  // Bulleted lists that look the same are one.
  std::vector<TAutoList*> bullets;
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
    if (Merged(list)->SingleLevel) format.Set(ppListLevel, 0);
  };
  for (int i = 0; i < doc.Pars.Count(); i++) replace(doc.Pars[i]->Format);
  for (int i = 0; i < doc.Styles.Count(); i++) replace(doc.Styles[i]->ParFormat);
  std::erase_if(doc.AutoLists, [](const auto& list) { return list->MergedInto != nullptr; });
}
