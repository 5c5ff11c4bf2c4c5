// Reads the bytes of a file that can't be trusted: no place and no count leads outside of them.
#pragma once

#include <cstdint>
#include <string_view>

// Little-endian numbers at any place; 0 beyond the end.
struct TBytes {
  std::string_view Data;
  uint8_t Byte(size_t at) const { return at < Data.size() ? static_cast<uint8_t>(Data[at]) : 0; }
  uint16_t Word(size_t at) const { return static_cast<uint16_t>(Byte(at) | Byte(at + 1) << 8); }
  int16_t Short(size_t at) const { return static_cast<int16_t>(Word(at)); }
  uint32_t Long(size_t at) const { return Word(at) | uint32_t{Word(at + 2)} << 16; }
  std::string_view Part(size_t at, size_t count) const { return at < Data.size() ? Data.substr(at, count) : ""; }
};
