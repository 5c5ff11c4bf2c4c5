/*
 * Answers which events are switched off or have a file of their own, and moves these choices to
 * and from the settings storage. Load and Save must agree on sections and keys: entries are
 * numbered from 0 without a gap, and the file of override 3 stands under "Wav3".
 */
#include "foundation/sounds/SoundSettings.h"

#include "foundation/settings/Settings.h"
#include "foundation/sounds/SoundEvents.h"

bool TSoundSettings::IsDisabled(int event) const {
  return std::ranges::any_of(Disabled, [&](int off) { return off == event || off == GetEventGroup(event); });
}

std::u16string TSoundSettings::GetOverride(int event) const {
  const auto found = Overrides.find(GetEventGroup(event));
  return found == Overrides.end() ? u"" : found->second;
}

void TSoundSettings::Load(TSettingsStorage& settings) {
  *this = {};
  settings.PushPath("Sounds\\");
  settings.OpenSection("General Settings");
  SchemePath = settings.ReadPath("SoundScheme");
  settings.OpenSection("Disabled Events");
  // The list ends at the first number that is missing or negative: with keys 0, 1 and 3, the last
  // is not read.
  for (int i = 0, event; (event = settings.ReadInt(std::to_string(i), -1)) >= 0; i++) Disabled.push_back(event);
  settings.OpenSection("Overrides");
  for (int i = 0, event; (event = settings.ReadInt(std::to_string(i), -1)) >= 0; i++) {
    const std::u16string path = settings.ReadPath("Wav" + std::to_string(i));
    // An entry without a path is passed over and the reading goes on; of two for one event the
    // first stays.
    if (!path.empty()) Overrides.emplace(event, path);
  }
  settings.PopPath();
}

void TSoundSettings::Save(TSettingsStorage& settings) const {
  settings.PushPath("Sounds\\");
  settings.OpenSection("General Settings");
  settings.WritePath("SoundScheme", SchemePath);
  settings.OpenSection("Disabled Events");
  settings.ShareList("", 0);
  for (size_t i = 0; i < Disabled.size(); i++) settings.WriteInt(std::to_string(i), Disabled[i]);
  settings.OpenSection("Overrides");
  settings.KeepTogether();
  for (int i = 0; const auto& [event, path] : Overrides) {
    settings.WriteInt(std::to_string(i), event);
    settings.WritePath("Wav" + std::to_string(i++), path);
  }
  settings.PopPath();
}
