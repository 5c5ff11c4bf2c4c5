/*
 * Chooses and plays the sound of an event. PlayEvent drops muted and disabled events, FindSound
 * prefers the user's own file to the scheme, and PlayData decides whether one more voice may
 * start. The scheme is loaded when first asked for, and decoded files are kept until the next load
 * of a scheme.
 */
#include "foundation/sounds/SoundManager.h"

#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/sounds/Wave.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "platform/Files.h"

namespace {

constexpr size_t MostAtOnce = 6;

// They tell of something that the user didn't do himself, and are heard whatever else plays.
bool IsUrgent(int event) {
  return event == esRecoveryCopy || event == esMisspelled || event == esWordCompletion || event == esAutocorrect ||
         event == esMarginBell;
}

bool ComesFromKey(int event) {
  // esOvertypingKey is named here because its number lies outside the group of the keys.
  return event == esDeleted || event == esCopied || event == esPasted || event == esOvertypingKey ||
         GetEventGroup(event) == esKey;
}

void PlaySystemSound(int event) {
  constexpr const char* names[] = {"dialog-warning", "dialog-error", "dialog-information", "dialog-question"};
  // The names stand in the order of the four consecutive event numbers: esError, 1001, takes the
  // second. Other events stay silent.
  if (event >= esWarning && event <= esConfirmation) PlayThemeSound(names[event - esWarning]);
}

}  // namespace

TSoundManager& SoundManager() {
  static TSoundManager manager;
  return manager;
}

// A scheme that isn't valid leaves the empty one in place. Its path is forgotten only when the
// user answers No; otherwise the next load tries it again.
void TSoundManager::LoadScheme() {
  const TMuteScope mute;
  ownSounds_.clear();
  scheme_ = std::make_unique<TSoundScheme>();  // for whoever asks while a message is open
  auto scheme = std::make_unique<TSoundScheme>(Settings.SchemePath);
  if (scheme->Valid) {
    scheme_ = std::move(scheme);
    return;
  }
  const std::string question = "Le fichier \"" + WideToUtf8(Settings.SchemePath) +
                               "\" est altéré ou n'est pas un module additionnel valide.\rSouhaitez-vous conserver ce "
                               "module additionnel pour renouveler votre tentative plus tard ?";
  if (Host().ShowMessageBox(question, bkWarning, bbYes | bbNo) == mrNo) Settings.SchemePath.clear();
}

TSoundScheme& TSoundManager::Scheme() {
  if (!scheme_) LoadScheme();
  return *scheme_;
}

bool TSoundManager::HasSchemeSound(int event) { return Scheme().HasEvent(event); }

bool TSoundManager::HasEventSound(int event) {
  // A path chosen by the user counts here without a look at its file; FindSound does that.
  return !Settings.IsDisabled(event) && (!Settings.GetOverride(event).empty() || HasSchemeSound(event));
}

std::shared_ptr<const TAudioSamples> TSoundManager::FindSound(int event) {
  const std::u16string path = Settings.GetOverride(event);
  if (path.empty()) return Scheme().GetEventData(event);
  const TFileInfo file = GetFileInfo(path);
  if (!file.Exists || file.Size > int64_t{MaxWaveBytes}) return nullptr;
  TOwnSound& own = ownSounds_[path];
  // A file is decoded at its first use and again when its time of change differs from the one
  // noted.
  if (!own.Samples || own.Modified != file.Modified) {
    own = {file.Modified, std::make_shared<TAudioSamples>(DecodeWave(LoadFileBytes(path)))};
  }
  return own.Samples;
}

// True means that the event's sound has started or is already playing. A system sound in its place
// still gives false.
bool TSoundManager::PlayEvent(int event) {
  if (muteCount_ || Settings.IsDisabled(event) || HasCmdSwitch(swShutDown)) return false;
  if (HasEventSound(event)) return PlayData(FindSound(event), event);
  PlaySystemSound(event);
  return false;
}

// Neither the mute nor the event's switch is asked. With event 0 the rules for repeated and urgent
// sounds don't apply, but the limit on voices does.
bool TSoundManager::Listen(int event) { return PlayData(FindSound(event), 0); }

bool TSoundManager::PlayData(std::shared_ptr<const TAudioSamples> samples, int event) {
  if (!samples || samples->empty()) return false;
  // Voices that have ended must go first, or they would count as playing in both tests below.
  std::erase_if(playing_, [](const TPlaying& sound) { return sound.Voice->Ended.load(); });
  const bool single = event == esRecoveryCopy || event == esAutocorrect || (KeyRepeats && ComesFromKey(event));
  // The event itself is compared, not its group, so two different letters may sound together.
  if (single && std::ranges::count(playing_, event, &TPlaying::Event)) return true;
  // With six voices playing, a seventh is dropped unless it is urgent; urgent ones may exceed the
  // limit.
  if (playing_.size() >= MostAtOnce && !IsUrgent(event)) return false;
  const auto voice = std::make_shared<TVoice>(std::move(samples));
  playing_.push_back({event, voice});
  Output(voice);
  return true;
}
