// What the user has chosen to hear: a scheme, wave files of his own for single events, and events that stay silent.
#pragma once

#include <map>
#include <string>
#include <vector>

class TSettingsStorage;

struct TSoundSettings {
  std::u16string SchemePath;  // empty for none; a bare name is looked for in the user's folder
  std::vector<int> Disabled;
  std::map<int, std::u16string> Overrides;

  // Both hold for the whole group of an event (GetEventGroup).
  bool IsDisabled(int event) const;
  std::u16string GetOverride(int event) const;

  void Load(TSettingsStorage& settings);
  void Save(TSettingsStorage& settings) const;
  bool operator==(const TSoundSettings&) const = default;
};
