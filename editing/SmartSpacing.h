// Where a language sets spaces beside its punctuation.
#pragma once

#include <cstdint>
#include <string>

struct TSeamPunctuation {
  std::u16string Opening, Closing;  // they stick to the text behind them, and to the text before them
  bool Elides = false;              // an apostrophe behind a letter joins two words
  bool TwoSpacesAfterSentence = false;
};
TSeamPunctuation& GetSeamPunctuation(int32_t language);
