/*
 * Keeps the work done on each file as numbered settings, counted from 1: the path under "1", the
 * rest under "1Seconds", "1Chars" and "1Day". Load replaces the map, and Save writes the entries
 * with the latest days first, so the limit cuts off the oldest.
 */
#include "foundation/settings/EditingTimes.h"

#include <algorithm>
#include <vector>

#include "foundation/settings/Settings.h"

TEditingTimes EditingTimes;

namespace {

constexpr std::string_view Section = "EditingTimes";
constexpr size_t MostFiles = 300;

}  // namespace

void TEditingTimes::Load(TSettingsStorage& storage) {
  ByFile.clear();
  storage.OpenSection(Section);
  for (size_t i = 1; i <= MostFiles; i++) {
    const std::string key = std::to_string(i);
    const std::u16string file = storage.ReadPath(key);
    // The first number without a path ends the list, so Save must number without gaps.
    if (file.empty()) break;
    const auto read = [&](const char* name) { return std::max(0, storage.ReadInt(key + name)); };
    ByFile[file] = {read("Seconds"), read("Chars"), read("Day")};
  }
}

void TEditingTimes::Save(TSettingsStorage& storage) const {
  std::vector<std::pair<std::u16string, TEntry>> files(ByFile.begin(), ByFile.end());
  // Has to come before the numbering: an empty path would end the next Load early.
  std::erase_if(files, [](const auto& file) { return file.first.empty(); });
  std::stable_sort(files.begin(), files.end(),
                   [](const auto& a, const auto& b) { return a.second.Day > b.second.Day; });
  storage.OpenSection(Section);
  for (size_t i = 0; i < std::min(files.size(), MostFiles); i++) {
    const std::string key = std::to_string(i + 1);
    storage.WritePath(key, files[i].first);
    storage.WriteInt(key + "Seconds", files[i].second.Seconds);
    storage.WriteInt(key + "Chars", files[i].second.TypedChars);
    storage.WriteInt(key + "Day", files[i].second.Day);
  }
}
