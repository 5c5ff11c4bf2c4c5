/*
 * Turns the bytes of a wave file into interleaved 16-bit stereo at AudioRate. DecodeWave finds the
 * format and the data, rejects kinds it can't play, then works out each output frame by
 * interpolating between two input frames. NumberAt gives 0 outside of the bytes, so a missing
 * chunk ends in an empty result.
 */
#include "foundation/sounds/Wave.h"

#include <bit>

namespace {

constexpr uint32_t Integers = 1, Floats = 3, Extensible = 0xFFFE;
constexpr size_t MostFrames = 120 * AudioRate;

uint32_t NumberAt(std::string_view bytes, size_t place, size_t size) {
  uint32_t value = 0;
  if (place + size <= bytes.size()) std::memcpy(&value, &bytes[place], size);
  return value;
}

// A chunk that claims more than the file holds has what is there.
std::string_view FindChunk(std::string_view file, std::string_view id) {
  for (size_t place = 12; place + 8 <= file.size();) {
    const size_t size = NumberAt(file, place + 4, 4);
    if (file.substr(place, 4) == id) return file.substr(place + 8, size);
    // A chunk of odd size is followed by a padding byte: one of 5 bytes takes 8 + 5 + 1 = 14.
    place += 8 + size + size % 2;
  }
  return {};
}

int SampleAt(std::string_view data, size_t place, size_t size, bool floating) {
  if (floating) {
    const float value = std::bit_cast<float>(NumberAt(data, place, 4));
    return std::isnan(value) ? 0 : static_cast<int>(std::clamp(value, -1.f, 1.f) * INT16_MAX);
  }
  if (size == 1) return (static_cast<uint8_t>(data[place]) - 128) * 256;
  // Only the top two bytes count: of a 24-bit sample those at place + 1 and place + 2.
  return static_cast<int16_t>(NumberAt(data, place + size - 2, 2));
}

}  // namespace

TAudioSamples DecodeWave(std::string_view bytes) {
  if (bytes.size() < 12 || !bytes.starts_with("RIFF") || bytes.substr(8, 4) != "WAVE") return {};
  const std::string_view format = FindChunk(bytes, "fmt "), data = FindChunk(bytes, "data");
  const uint32_t kind = NumberAt(format, NumberAt(format, 0, 2) == Extensible ? 24 : 0, 2);
  const size_t channels = NumberAt(format, 2, 2), size = (NumberAt(format, 14, 2) + 7) / 8;
  const uint64_t rate = NumberAt(format, 4, 4);
  const bool known = kind == Integers ? size >= 1 && size <= 4 : kind == Floats && size == 4;
  if (!known || !channels || !rate) return {};

  const size_t given = data.size() / (channels * size);
  const size_t frames = std::min<uint64_t>(given * AudioRate / rate, MostFrames);
  TAudioSamples samples;
  samples.reserve(2 * frames);
  for (uint64_t frame = 0; frame < frames; frame++) {
    // At half of AudioRate, output frame 3 lies at input position 1.5: before is 1, after is 2,
    // and between is half of AudioRate. At the last input frame, after stays on that frame.
    const size_t before = frame * rate / AudioRate, after = std::min(before + 1, given - 1);
    const auto between = static_cast<int64_t>(frame * rate % AudioRate);
    // Mono is heard on both sides; of more than two channels only the first two are used.
    for (const size_t channel : {size_t{0}, std::min<size_t>(1, channels - 1)}) {
      const int a = SampleAt(data, (before * channels + channel) * size, size, kind == Floats);
      const int b = SampleAt(data, (after * channels + channel) * size, size, kind == Floats);
      samples.push_back(static_cast<int16_t>(a + (b - a) * between / AudioRate));
    }
  }
  return samples;
}
