// The vocabulary of RTF, shared by the reader and the writer: control words by name (rw_par), and which word stands for
// which value where a property has a word for each.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "formats/native/rtf/RtfWordList.h"

enum TRtfWord : int16_t {
  rwUnknown = -1,
#define X(word) rw_##word,
  RTF_WORDS(X) RTF_FOREIGN_WORDS(X)
#undef X
      RtfWordCount
};

std::string_view RtfWordText(TRtfWord word);
TRtfWord FindRtfWord(std::string_view letters);  // in lower case; rwUnknown when it is none of ours

constexpr uint32_t KeyShift = 1, KeyAlt = 2, KeyCtrl = 4;  // in a style's hot key, whose second byte is the key

struct TRtfValue {
  TRtfWord Word;
  int32_t Value;
};
extern const std::span<const TRtfValue> RtfUnderlines;     // TUnderline
extern const std::span<const TRtfValue> RtfBorderStyles;   // TBorderStyle
extern const std::span<const TRtfValue> RtfSymbols;        // characters that have a word
extern const std::span<const TRtfValue> RtfShapeBases[2];  // across and down: what a shape is placed by, TShapeBase
// The word for a value, or the fallback when it has none.
TRtfWord RtfWordFor(std::span<const TRtfValue> values, int32_t value, TRtfWord fallback);
