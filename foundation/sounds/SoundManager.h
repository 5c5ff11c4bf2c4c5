// Gives events their sounds: the user's own file for the event, else the scheme's sample, else for a message box the
// desktop's sound. Callers announce events with PlayEventSound; only who chooses between sounds needs this header.
#pragma once

#include <functional>
#include <memory>

#include "foundation/sounds/SoundEvents.h"
#include "foundation/sounds/SoundScheme.h"
#include "foundation/sounds/SoundSettings.h"

class TSoundManager {
 public:
  TSoundSettings Settings;
  void LoadScheme();  // after Settings.SchemePath has changed; asks what to do about a bad one

  bool PlayEvent(int event);      // true when a sound of ours has started, or still plays for this event
  bool HasEventSound(int event);  // it has one and isn't switched off; muting doesn't count
  bool HasSchemeSound(int event);
  bool Listen(int event);  // plays its sound whatever the switches say; false when that can't be done

  void BeginMute() { muteCount_++; }
  void EndMute() { muteCount_--; }
  bool KeyRepeats = false;  // a key is held down: what it does starts no sound on top of the same one

  std::function<void(std::shared_ptr<TVoice>)> Output = PlayVoice;

 private:
  TSoundScheme& Scheme();
  std::shared_ptr<const TAudioSamples> FindSound(int event);
  bool PlayData(std::shared_ptr<const TAudioSamples> samples, int event);

  struct TPlaying {
    int Event;
    std::shared_ptr<TVoice> Voice;
  };
  struct TOwnSound {
    int64_t Modified = 0;
    std::shared_ptr<const TAudioSamples> Samples;
  };
  std::vector<TPlaying> playing_;
  std::map<std::u16string, TOwnSound> ownSounds_;  // by their files
  std::unique_ptr<TSoundScheme> scheme_;
  int muteCount_ = 0;
};

TSoundManager& SoundManager();

// What the program does by itself meanwhile is not heard.
struct TMuteScope {
  TMuteScope() { SoundManager().BeginMute(); }
  ~TMuteScope() { SoundManager().EndMute(); }
  TMuteScope(const TMuteScope&) = delete;
};
