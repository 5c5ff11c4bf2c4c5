// ALSA's device "default" leads to PipeWire and PulseAudio too.
#include "platform/Audio.h"

#include <alsa/asoundlib.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/system/Library.h"

namespace {

using namespace std::chrono_literals;

constexpr int Channels = 2;
constexpr size_t PieceLength = AudioRate / 100 * Channels;
constexpr unsigned Latency = 50'000;  // microseconds
constexpr auto Linger = 1500ms;       // the next key comes sooner than the device would open again

void SayNothing(const char*, int, const char*, int, const char*, ...) {}

struct TAlsa : TLibrary {
  TAlsa() : TLibrary("libasound.so.2") {
    if (IsWhole()) snd_lib_error_set_handler(SayNothing);
  }
  LIBRARY_FUNCTION(snd_lib_error_set_handler);
  LIBRARY_FUNCTION(snd_pcm_open);
  LIBRARY_FUNCTION(snd_pcm_set_params);
  LIBRARY_FUNCTION(snd_pcm_writei);
  LIBRARY_FUNCTION(snd_pcm_recover);
  LIBRARY_FUNCTION(snd_pcm_drain);
  LIBRARY_FUNCTION(snd_pcm_prepare);
  LIBRARY_FUNCTION(snd_pcm_nonblock);
  LIBRARY_FUNCTION(snd_pcm_close);
};

const TAlsa& Alsa() {
  static const TAlsa alsa;
  return alsa;
}

class TDevice {
 public:
  ~TDevice() { Close(); }

  bool Write(const TAudioSamples& piece) {
    if (!pcm_ && !Open()) return false;
    for (size_t done = 0; done < piece.size();) {
      const snd_pcm_sframes_t frames = Alsa().snd_pcm_writei(pcm_, &piece[done], (piece.size() - done) / Channels);
      if (frames >= 0) {
        done += static_cast<size_t>(frames) * Channels;
      } else if (Alsa().snd_pcm_recover(pcm_, static_cast<int>(frames), 1) < 0) {
        Close();
        return false;
      }
    }
    return true;
  }

  void Drain() {
    if (!pcm_) return;
    Alsa().snd_pcm_drain(pcm_);
    Alsa().snd_pcm_prepare(pcm_);
  }

  void Close() {
    if (pcm_) Alsa().snd_pcm_close(std::exchange(pcm_, nullptr));
  }

 private:
  // A device that another program holds is not waited for.
  bool Open() {
    const TAlsa& alsa = Alsa();
    if (!alsa.IsWhole() || alsa.snd_pcm_open(&pcm_, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0) {
      pcm_ = nullptr;
      return false;
    }
    alsa.snd_pcm_nonblock(pcm_, 0);
    if (alsa.snd_pcm_set_params(pcm_, SND_PCM_FORMAT_S16, SND_PCM_ACCESS_RW_INTERLEAVED, Channels, AudioRate, 1,
                                Latency) < 0) {
      Close();
    }
    return pcm_;
  }

  snd_pcm_t* pcm_ = nullptr;
};

void PlayFromTheme(const std::string& name) {
  static TLibrary canberra("libcanberra.so.0");
  static const auto create = canberra.Find<int(void**)>("ca_context_create");
  static const auto play = canberra.Find<int(void*, uint32_t, ...)>("ca_context_play");
  static void* context = nullptr;
  if (!canberra.IsWhole()) return;
  Alsa();  // which it may use, and which is to keep its complaints to itself
  if (!context && create(&context) != 0) return;
  const auto plays = [](const char* id) { return play(context, 0, "event.id", id, nullptr) == 0; };
  if (!plays(name.c_str()) && name == "dialog-question") plays("dialog-warning");  // few themes have one for questions
}

struct TMixer {
  std::mutex Mutex;
  std::condition_variable Changed;
  std::vector<std::shared_ptr<TVoice>> Voices;
  std::string ThemeSound;
  bool Running = false, Sounding = false, Stopping = false;

  void Wake() {
    Sounding = true;
    Stopping = false;
    if (!std::exchange(Running, true)) std::thread(&TMixer::Run, this).detach();
    Changed.notify_all();
  }

  void EndVoices() {
    for (const auto& voice : std::exchange(Voices, {})) voice->Ended = true;
  }

  TAudioSamples MixPiece() {
    std::vector<int> sums;
    for (const auto& voice : Voices) {
      const size_t count = std::min(PieceLength, voice->Samples->size() - voice->Position);
      sums.resize(std::max(sums.size(), count));
      for (size_t i = 0; i < count; i++) sums[i] += (*voice->Samples)[voice->Position++];
      voice->Ended = voice->Position == voice->Samples->size();
    }
    std::erase_if(Voices, [](const auto& voice) { return voice->Ended.load(); });
    TAudioSamples piece;
    for (const int sum : sums) piece.push_back(static_cast<int16_t>(std::clamp(sum, INT16_MIN, INT16_MAX)));
    return piece;
  }

  void Run() {
    TDevice device;
    std::unique_lock lock(Mutex);
    const auto unlocked = [&](const auto& work) {
      lock.unlock();
      work();
      lock.lock();
    };
    const auto hasWork = [&] { return !Voices.empty() || !ThemeSound.empty(); };
    while (hasWork()) {
      if (const std::string name = std::exchange(ThemeSound, {}); !name.empty()) unlocked([&] { PlayFromTheme(name); });
      if (!Voices.empty()) {
        const TAudioSamples piece = MixPiece();
        bool heard = false;
        unlocked([&] { heard = device.Write(piece); });
        if (!heard) EndVoices();
      }
      if (!hasWork() && !Stopping) unlocked([&] { device.Drain(); });
      if (hasWork()) continue;
      Sounding = false;
      Changed.notify_all();
      Changed.wait_for(lock, Linger, [&] { return hasWork() || Stopping; });
      if (!hasWork()) unlocked([&] { device.Close(); });
    }
    Running = false;
    Changed.notify_all();
  }
};

// Never freed: a sound server that hangs may keep the thread beyond the program's end.
TMixer& Mixer() {
  static TMixer& mixer = *new TMixer;
  return mixer;
}

}  // namespace

bool HasAudioDevice() {
  const TAlsa& alsa = Alsa();
  snd_pcm_t* pcm = nullptr;
  const int error = alsa.IsWhole() ? alsa.snd_pcm_open(&pcm, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) : -1;
  if (error == 0) alsa.snd_pcm_close(pcm);
  return error == 0 || error == -EBUSY;
}

void PlayVoice(std::shared_ptr<TVoice> voice) {
  const std::lock_guard lock(Mixer().Mutex);
  Mixer().Voices.push_back(std::move(voice));
  Mixer().Wake();
}

void PlayThemeSound(std::string_view name) {
  const std::lock_guard lock(Mixer().Mutex);
  Mixer().ThemeSound = name;
  Mixer().Wake();
}

void WaitForSilence(int milliseconds) {
  std::unique_lock lock(Mixer().Mutex);
  Mixer().Changed.wait_for(lock, std::chrono::milliseconds(milliseconds), [] { return !Mixer().Sounding; });
}

void StopAudio() {
  TMixer& mixer = Mixer();
  std::unique_lock lock(mixer.Mutex);
  mixer.EndVoices();
  mixer.ThemeSound.clear();
  mixer.Stopping = true;
  mixer.Changed.notify_all();
  mixer.Changed.wait_for(lock, 1s, [&] { return !mixer.Running; });
}
