// Two windows of the program may be open, and each writes the settings when it ends. Here the second one takes in what
// the first has changed.
#include <algorithm>
#include <set>

#include "foundation/settings/Settings.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

namespace {

using TTexts = std::vector<std::string>;

bool Holds(const TTexts& texts, const std::string& text) { return std::ranges::count(texts, text) > 0; }

// What the others have added stands behind what this run has put in front.
TTexts Join(TTexts own, const TTexts& before, const TTexts& now) {
  // Without changes of its own, this run takes the others' list as it is, their order included.
  if (own == before) return now;
  // A text that was there before and is gone now was removed by the others, so it goes here too.
  std::erase_if(own, [&](const std::string& text) { return Holds(before, text) && !Holds(now, text); });
  // New texts go in before the first old one: with before "a, b", own "x, a, b" and now "y, a, b"
  // the result is "x, y, a, b". When no old text is left, they go to the end.
  auto place = std::ranges::find_if(own, [&](const std::string& text) { return Holds(before, text); });
  for (const std::string& text : now) {
    // A text in both before and now but not in own was removed by this run, so it isn't brought
    // back. Insertion may move the storage, hence the fresh iterator; the step of one keeps the
    // others' order.
    if (!Holds(before, text) && !Holds(own, text)) place = own.insert(place, text) + 1;
  }
  return own;
}

// An empty text gives no parts, and a separator at the very end adds no empty one: "a||b||" gives
// "a" and "b".
TTexts Split(std::string_view text, std::string_view separator) {
  TTexts parts;
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    parts.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + separator.size(), text.size()));
  }
  return parts;
}

std::string JoinTexts(const std::string& own, const std::string& before, const std::string& now,
                      std::string_view separator) {
  std::string text;
  for (const std::string& part : Join(Split(own, separator), Split(before, separator), Split(now, separator)))
    text.append(text.empty() ? "" : separator).append(part);
  return text;
}

std::string JoinValues(TSharing sharing, const std::string& own, const std::string& before, const std::string& now) {
  switch (sharing) {
    case shBits: {
      // Bits this run has changed come from own, the rest from now: own 5, before 1 and now 3
      // differ in bit 4, which gives 3 | 4 = 7. A text that isn't a number counts as 0.
      const auto bits = [](const std::string& text) { return static_cast<uint32_t>(StrToIntDef(text, 0)); };
      const uint32_t changed = bits(own) ^ bits(before);
      return std::to_string(static_cast<int32_t>((bits(now) & ~changed) | (bits(own) & changed)));
    }
    case shLines:
      return JoinTexts(own, before, now, "||");
    case shBinaryLines:
      return BytesToHex(JoinTexts(HexToBytes(own), HexToBytes(before), HexToBytes(now), "\n"));
  }
  return own;
}

// Two missing values are the same, but a missing one differs from an empty text.
bool Same(const std::string* a, const std::string* b) { return a && b ? *a == *b : a == b; }

}  // namespace

// The default stands in for a value missing from any of the three states when they are joined. A
// second call for the same name replaces the first.
void TSettingsStorage::Share(std::string_view name, TSharing sharing, std::string_view defaultValue) {
  sections_[current_].Shared[std::string(name)] = {sharing, std::string(defaultValue)};
}
void TSettingsStorage::ShareList(std::string_view prefix, int first, std::string_view count) {
  sections_[current_].Lists.push_back({std::string(prefix), std::string(count), first});
}
void TSettingsStorage::KeepTogether() { sections_[current_].Whole = true; }

void TSettingsStorage::TakeFromOthers(const TSettingsStorage& before, const TSettingsStorage& now) {
  static const TSection none;
  const auto in = [](const TSettingsStorage& storage, const std::string& name) -> const TSection& {
    const auto found = storage.sections_.find(name);
    return found == storage.sections_.end() ? none : found->second;
  };
  // Sections that only the others have must exist here before the loop below, which visits just
  // this storage's own.
  for (const std::string& name : now.order_) {
    if (sections_.try_emplace(name).second) order_.push_back(name);
  }
  for (auto& [name, section] : sections_) section.TakeFromOthers(in(before, name), in(now, name));
}

// Reading stops at the first missing number, so items behind a gap don't belong to the list.
std::vector<std::string> TSettingsStorage::TSection::Read(const TList& list) const {
  std::vector<std::string> items;
  for (int i = list.First; const std::string* item = Find(list.Prefix + std::to_string(i)); i++) items.push_back(*item);
  return items;
}

void TSettingsStorage::TSection::TakeFromOthers(const TSection& before, const TSection& now) {
  // Values that depend on each other aren't mixed: one change of this run keeps its whole section.
  if (Whole && Values != before.Values) return;
  // Set and Remove change this section during the merge, while the pointers and the lists below
  // need its state from before.
  const TSection own = *this;
  std::set<std::string> names(Names.begin(), Names.end());
  names.insert(now.Names.begin(), now.Names.end());
  for (const std::string& name : names) {
    const std::string *mine = own.Find(name), *old = before.Find(name), *others = now.Find(name);
    // What the others left alone stays as this run has it, whether changed, added or removed.
    if (Same(others, old)) continue;
    if (!Same(mine, old)) {
      const auto shared = Shared.find(name);
      // Both sides changed a value that has no rule for joining: this run wins.
      if (shared == Shared.end()) continue;
      const auto& [how, standard] = shared->second;
      const auto text = [&](const std::string* value) { return value ? *value : standard; };
      Set(name, JoinValues(how, text(mine), text(old), text(others)));
    } else if (others) {
      Set(name, *others);
    } else {
      Remove(name);
    }
  }
  for (const TList& list : Lists) {
    // The loop above may have mixed items of both sides, as it compares them number by number. The
    // lists are therefore joined again from the three untouched states and written over that.
    const std::vector<std::string> items = Join(own.Read(list), before.Read(list), now.Read(list));
    // Items are numbered anew without gaps, then what is left of a longer list goes: three items
    // over five, counted from 1, rewrite 1 to 3 and remove 4 and 5.
    int number = list.First;
    for (const std::string& item : items) Set(list.Prefix + std::to_string(number++), item);
    while (Find(list.Prefix + std::to_string(number))) Remove(list.Prefix + std::to_string(number++));
    if (list.Count.empty()) continue;
    if (items.empty())
      Remove(list.Count);
    else
      Set(list.Count, std::to_string(items.size()));
  }
}
