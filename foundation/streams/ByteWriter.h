// Builds the bytes of a binary file: little-endian numbers, one after the other. TBytes (Bytes.h) reads them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class TByteWriter {
 public:
  TByteWriter() = default;
  explicit TByteWriter(size_t zeros) : Data(zeros, '\0') {}

  std::string Data;

  size_t Size() const { return Data.size(); }

  // Only as many low bytes of a number count as are written.
  TByteWriter& Byte(uint64_t value) { return Number(value, 1); }
  TByteWriter& Word(uint64_t value) { return Number(value, 2); }
  TByteWriter& Long(uint64_t value) { return Number(value, 4); }
  TByteWriter& Number(uint64_t value, size_t size) {
    for (; size > 0; size--, value >>= 8) Data += static_cast<char>(value);
    return *this;
  }
  TByteWriter& Add(std::string_view bytes) {
    Data += bytes;
    return *this;
  }
  TByteWriter& Utf16(std::u16string_view text) {
    for (const char16_t unit : text) Word(unit);
    return *this;
  }
  TByteWriter& Zeros(size_t count) {
    Data.append(count, '\0');
    return *this;
  }
  TByteWriter& Align(size_t multiple) { return Zeros((multiple - Size() % multiple) % multiple); }

  // Over bytes that are there.
  void SetByte(size_t at, uint64_t value) { Data.at(at) = static_cast<char>(value); }
  void SetWord(size_t at, uint64_t value) {
    SetByte(at, value);
    SetByte(at + 1, value >> 8);
  }
  void SetLong(size_t at, uint64_t value) {
    SetWord(at, value);
    SetWord(at + 2, value >> 16);
  }
};
