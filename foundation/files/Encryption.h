// The cipher of encrypted documents, and the passwords that the program keeps in memory.
// Each encrypted stream has a TCipher of its own.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

using TCipherKey = std::array<uint8_t, 16>;
using TEncryptionHeader = std::array<uint8_t, 42>;

// One PC1 cipher. Every byte of plain text changes the key.
class TPC1 {
 public:
  explicit TPC1(const TCipherKey& key = {});
  uint8_t NextByte();  // of the stream that hides the text
  void Feed(uint8_t plain) { feedback_ ^= plain * 0x0101; }

 private:
  uint16_t key_[8];
  uint16_t feedback_ = 0;  // all that was fed, in both halves: it is part of every word of the key
  uint16_t sum_ = 0, product_ = 0;
};

// Two PC1 ciphers with 128-bit keys, one after the other. The state runs on from call to call, so that a text may be
// split anywhere.
class TCipher {
 public:
  TCipher() = default;
  TCipher(const TCipherKey& a, const TCipherKey& b) : a_(a), b_(b) {}

  // Begins an encrypted document: makes new random keys, and the header that hides them under the password.
  static TEncryptionHeader MakeHeader(std::string_view password, bool showProgress, TCipher& body);
  // The cipher of the body that follows a header. A wrong password gives a wrong one; the check value behind the body
  // tells.
  static TCipher ReadHeader(const TEncryptionHeader& header, std::string_view password);

  void EncryptBuffer(void* buffer, size_t count);
  void DecryptBuffer(void* buffer, size_t count);
  TCipherKey CheckValue() const;  // of all plain text so far: written behind the body

 private:
  TPC1 a_, b_;
  TCipherKey checkSum_{};
  size_t checkPosition_ = 0;
};

TCipherKey HashBuffer(const void* data, size_t count);
bool HasEncryptionSignature(std::string_view bytes);  // an encrypted document begins so

// Passwords in memory: the same text gives the same result within one run of the program only.
std::string EncryptString(std::string_view text);
std::string DecryptString(std::string_view text);
