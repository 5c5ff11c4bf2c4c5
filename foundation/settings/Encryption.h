// The cipher of encrypted documents, and the passwords that the program keeps in memory.
// Each document stream has a TCipher of its own; the one TEncryptionManager gathers randomness and keeps strings
// unreadable while the program runs.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

using TCipherKey = std::array<uint8_t, 16>;
using TEncryptionHeader = std::array<uint8_t, 42>;

// Two PC1 ciphers with 128-bit keys, one after the other. The state runs on from call to call, so that a text may be
// split anywhere.
class TCipher {
 public:
  TCipher() = default;
  TCipher(const TCipherKey& a, const TCipherKey& b) { SetKeys(a, b); }
  void SetKeys(const TCipherKey& a, const TCipherKey& b);  // also clears the check sum

  // Begins an encrypted document: makes new random keys and the header that hides them under the password.
  TEncryptionHeader MakeHeader(std::string_view password, bool showProgress);
  // Takes the keys from a header. A wrong password gives wrong keys; the check value after the body tells.
  void ReadHeader(const TEncryptionHeader& header, std::string_view password);

  void EncryptBuffer(void* buffer, size_t count);
  void DecryptBuffer(void* buffer, size_t count);
  TCipherKey CheckValue() const;  // of all plain text so far: written after the body

 private:
  struct TState {
    TCipherKey Key{};
    uint16_t Sum = 0, Product = 0;
    uint8_t NextByte();
    void Feed(uint8_t plain);
  };
  friend TCipherKey HashBuffer(const void* data, size_t count);
  TState a_, b_;
  TCipherKey checkSum_{};
  int checkPosition_ = 0;
};

TCipherKey HashBuffer(const void* data, size_t count);
bool HasEncryptionSignature(const void* data, size_t count);  // an encrypted document begins so

// Passwords in memory: the same text gives the same result within one run of the program only.
std::string EncryptString(std::string_view text);
std::string DecryptString(std::string_view text);
