// RIFF WAVE files: whole numbers of 8 to 32 bits or floating point, at any rate, with any number of channels.
#pragma once

#include <string_view>

#include "platform/Audio.h"

inline constexpr size_t MaxWaveBytes = 64 << 20;

// The sound as the loudspeaker wants it, at most two minutes. Empty when there is nothing that can be played.
TAudioSamples DecodeWave(std::string_view bytes);
