// The loudspeaker. Sounds are mixed on a thread that lives, and holds the device, only while there is something to
// hear. Without a device, or without the system's sound library, every sound just ends at once.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

inline constexpr int AudioRate = 44100;
using TAudioSamples = std::vector<int16_t>;  // left and right in turn, AudioRate pairs a second

struct TVoice {
  std::shared_ptr<const TAudioSamples> Samples;
  size_t Position = 0;  // the mixer's
  std::atomic<bool> Ended = false;
};
void PlayVoice(std::shared_ptr<TVoice> voice);
bool HasAudioDevice();  // also while another program holds it

void PlayThemeSound(std::string_view name);  // of the desktop's theme, such as "dialog-error"; often there is none

void WaitForSilence(int milliseconds);  // at most so long
void StopAudio();                       // ends all sounds, and gives the device back
