/*
 * Sets bits in 64-bit words, added as needed; AddRange counts in 32 bits, so a range up to 0xFFFF
 * ends.
 */
#include "foundation/containers/CharSet.h"

void TCharSetW::Add(char16_t code) {
  const size_t word = code / 64;
  if (word >= bits_.size()) bits_.resize(word + 1);
  bits_[word] |= uint64_t{1} << (code % 64);
}

void TCharSetW::AddRange(char16_t first, char16_t last) {
  for (uint32_t code = first; code <= last; ++code) Add(static_cast<char16_t>(code));
}
