// The blocks of Unicode in French, in the order of their codes: for the choice of a symbol, and to name a character's
// script.
#pragma once

#include <span>

struct TUnicodeBlock {
  char32_t First, Last;
  const char* Name;
};
extern const std::span<const TUnicodeBlock> UnicodeBlocks;

// Null for a code that belongs to none.
const TUnicodeBlock* FindUnicodeBlock(char32_t code);
