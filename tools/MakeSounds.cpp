// MakeSounds OUTPUT: synthesises the sound scheme that comes with the program, a typewriter (the format is told in
// foundation/sounds/SoundScheme.h).
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <numbers>
#include <random>
#include <string>
#include <vector>

namespace {

constexpr int Rate = 44100;

struct TSound {
  std::vector<double> Samples;
  std::minstd_rand Chance;

  // Something that is struck at a time (seconds), and dies away: to a third in each span of decay.
  template <class TShape>
  TSound& Strike(double at, double loudness, double decay, TShape shape) {
    const auto start = static_cast<size_t>(at * Rate), length = static_cast<size_t>(6 * decay * Rate);
    Samples.resize(std::max(Samples.size(), start + length));
    for (size_t i = 0; i < length; i++) {
      const double time = static_cast<double>(i) / Rate, attack = std::min(1., time / 0.0004);
      Samples[start + i] += loudness * attack * std::exp(-time / decay) * shape(time);
    }
    return *this;
  }
  TSound& Ring(double at, double loudness, double decay, double hertz) {
    return Strike(at, loudness, decay, [=](double time) { return std::sin(2 * std::numbers::pi * hertz * time); });
  }
  TSound& Knock(double at, double loudness, double decay, double brightness) {  // noise; 1 is the brightest
    return Strike(at, loudness, decay, [=, this, level = 0.](double) mutable {
      return level += brightness * (static_cast<double>(Chance() % 2001) / 1000 - 1 - level);
    });
  }
};

// The key goes down, and the type hits the paper.
TSound Key(double pitch) {
  TSound sound;
  sound.Knock(0, 0.12, 0.003, 0.3).Knock(0.012, 0.4, 0.004, 0.7);
  return sound.Ring(0.012, 0.14, 0.01, 190 * pitch).Ring(0.012, 0.07, 0.006, 2300 * pitch);
}

TSound Space() { return TSound().Knock(0, 0.4, 0.007, 0.15).Ring(0, 0.22, 0.016, 120).Knock(0.055, 0.14, 0.004, 0.3); }

// The carriage rattles back, and comes to a stop.
TSound Return() {
  TSound sound;
  for (int tooth = 0; tooth < 11; tooth++) sound.Knock(0.019 * tooth, 0.1 + 0.008 * tooth, 0.003, 0.5);
  return sound.Knock(0.23, 0.45, 0.009, 0.25).Ring(0.23, 0.25, 0.022, 95);
}

TSound Bell() { return TSound().Ring(0, 0.2, 0.17, 2093).Ring(0, 0.07, 0.08, 5023).Knock(0, 0.1, 0.002, 0.9); }

std::string Number(size_t value, int bytes) {
  std::string text;
  for (int i = 0; i < bytes; i++) text += static_cast<char>(value >> 8 * i);
  return text;
}

std::string Wave(const TSound& sound) {
  std::string data;
  for (const double sample : sound.Samples) {
    data += Number(static_cast<uint16_t>(std::lround(std::clamp(sample, -1., 1.) * INT16_MAX)), 2);
  }
  const std::string format = Number(1, 2) + Number(1, 2) + Number(Rate, 4) + Number(2 * Rate, 4) + Number(2, 2) +
                             Number(16, 2);  // whole numbers, one channel, 16 bits
  const std::string body = "WAVEfmt " + Number(format.size(), 4) + format + "data" + Number(data.size(), 4) + data;
  return "RIFF" + Number(body.size(), 4) + body;
}

std::string Deflated(const std::string& bytes) {
  uLongf size = compressBound(bytes.size());
  std::string result(size, 0);
  compress(reinterpret_cast<Bytef*>(result.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
  return result.substr(0, size);
}

std::string Element(const std::string& name, const std::string& data) {
  return Number(2 + name.size() + data.size(), 4) + Number(0, 1) + Number(name.size(), 1) + name + data;
}

}  // namespace

int main(int count, char** words) {
  if (count != 2) return 2;
  std::ofstream file(words[1], std::ios::binary);
  const auto add = [&](const std::string& event, const TSound& sound) {
    file << Element("SOUND", Element("EVENT", event) + Element("WAVE", Deflated(Wave(sound))));
  };
  file << Number(0xAFE54C04, 4);
  add("TYPE_DEFAULTKEY", Key(1));
  for (double pitch = 0.82; const char letter : std::string("EASINTRU")) {  // the commonest, so that no word drones
    add(std::string("TYPE_KEY_") + letter, Key(pitch));
    pitch += 0.055;
  }
  add("TYPE_SPACE", Space());
  add("TYPE_BREAK", Return());
  add("TYPE_ENDOFLINE_WARNING", Bell());
  return file.flush() ? 0 : 1;
}
