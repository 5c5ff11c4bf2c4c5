/*
 * Finds the samples for an event in a sound scheme. The constructor only notes each event's
 * deflated wave; GetEventData inflates and decodes it at the first request and keeps the result
 * for later ones. EnsureBasicScheme stands apart: it writes the built-in scheme to the user's
 * folder if no file of that name is there.
 */
#include "foundation/sounds/SoundScheme.h"

#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/sounds/Wave.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"
#include "platform/Resources.h"

namespace {

// Damaged data end where the damage is.
std::string Inflate(std::string_view deflated) {
  TCustomMemoryStream source(deflated.data(), std::ssize(deflated));
  TZDecompressionStream stream(source);
  std::string bytes;
  char piece[0x4000];
  // The limit is tested before each piece, so the result can exceed it by less than one piece.
  for (int64_t count; bytes.size() < MaxWaveBytes && (count = stream.Read(piece, sizeof piece)) > 0;) {
    bytes.append(piece, static_cast<size_t>(count));
  }
  return bytes;
}

}  // namespace

TSoundScheme::TSoundScheme(std::u16string_view path) {
  if (path.empty()) return;
  Valid = module_.Open(ResolveDataPluginPath(path), SoundSchemeSignature);
  for (const TDPElement& sound : module_.Elements) {
    if (sound.Name != "SOUND") continue;
    const std::optional<TDPElementList> parts = TDPElementList::Read(sound.Data);
    // One unreadable sound makes the whole scheme invalid and drops those already found.
    if (!parts) {
      Valid = false;
      samples_.clear();
      return;
    }
    const TDPElement *name = parts->Find("EVENT"), *wave = parts->Find("WAVE");
    // A missing part gives -1, and a negative id is skipped without making the scheme invalid. Of
    // two sounds for one event the later wins.
    if (const int event = name && wave ? EventIdFromName(name->Data) : -1; event >= 0) samples_[event] = {wave->Data};
  }
}

std::shared_ptr<const TAudioSamples> TSoundScheme::GetEventData(int event) {
  if (!HasEvent(event)) return nullptr;
  TSoundSample& sample = samples_[event];
  if (!sample.Decoded) sample.Decoded = std::make_shared<TAudioSamples>(DecodeWave(Inflate(sample.Deflated)));
  return sample.Decoded;
}

void EnsureBasicScheme() {
  const std::u16string path = GetAppFolder(UserFolder).append(BasicSchemeName);
  try {
    if (!GetFileInfo(path).Exists) SaveFileBytes(path, FindResource("sounds", "Basic"));
  } catch (const EAbort&) {  // whoever chooses it will be told
  }
}
