// A sound scheme (".asn"): a module whose elements "SOUND" each hold the name of an "EVENT" and a deflated "WAVE".
#pragma once

#include <map>
#include <memory>

#include "foundation/sounds/DataPlugin.h"
#include "platform/Audio.h"

inline constexpr uint32_t SoundSchemeSignature = 0xAFE54C04;

class TSoundScheme {
 public:
  explicit TSoundScheme(std::u16string_view path = {});  // without a path: valid and silent
  TSoundScheme(const TSoundScheme&) = delete;

  bool Valid = true;
  bool HasEvent(int event) const { return samples_.contains(event); }
  std::shared_ptr<const TAudioSamples> GetEventData(int event);  // decoded when first asked for; null for none

 private:
  struct TSoundSample {
    std::string_view Deflated;
    std::shared_ptr<const TAudioSamples> Decoded;
  };
  TDataPlugin module_;
  std::map<int, TSoundSample> samples_;
};

// The scheme that comes with the program: a typewriter. EnsureBasicScheme puts it into the user's folder.
inline constexpr std::u16string_view BasicSchemeName = u"Basic.asn";
void EnsureBasicScheme();
