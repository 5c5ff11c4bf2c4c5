// How long the user has worked on each file, kept from run to run.
#pragma once

#include <cstdint>
#include <map>
#include <string>

class TSettingsStorage;

struct TEditingTimes {
  struct TEntry {
    int32_t Seconds = 0, TypedChars = 0;
    int32_t Day = 0;  // on which it was stored
  };
  std::map<std::u16string, TEntry> ByFile;

  void Load(TSettingsStorage& storage);
  void Save(TSettingsStorage& storage) const;  // the files that were saved last, up to some hundreds
};
extern TEditingTimes EditingTimes;
