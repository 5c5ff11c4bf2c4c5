/*
 * Encrypts and decrypts byte streams with two chained ciphers whose state depends on the text that
 * went before. A document's header holds a signature and two random keys, themselves encrypted
 * under a key that repeated hashing derives from the password. The random keys then drive the
 * body, and a check value over its plain text shows after decryption whether the password was
 * right. Bytes must be decrypted in the order of their encryption, by a cipher that began in the
 * same state.
 */
#include "foundation/files/Encryption.h"

#include <algorithm>
#include <cstring>

#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "platform/System.h"

namespace {

// These 10 bytes and two keys of 16 fill the 42 bytes of TEncryptionHeader exactly.
constexpr std::string_view Signature = "987D Dizev";

// Every hash begins with it, and so does every password's key: files depend on this value for good.
constexpr TCipherKey HashStartKey = {0x6A, 0x09, 0xE6, 0x67, 0xF3, 0xBC, 0xC9, 0x08,
                                     0xB2, 0xFB, 0x13, 0x66, 0xEA, 0x95, 0x7D, 0x3E};

// Slow on purpose: whoever tries passwords must do this for each.
TCipherKey PasswordKey(std::string_view password, bool showProgress) {
  // As fixed as HashStartKey: with another count the same password gives another key, and existing
  // files no longer open.
  constexpr int rounds = 2048;
  std::optional<TProgressScope> progress;
  if (showProgress) progress.emplace(rounds, u"Cryptage en cours ...");
  TCipherKey key = HashBuffer(password.data(), password.size());
  for (int i = 0; i < rounds; ++i) {
    key = HashBuffer(key.data(), key.size());
    if (showProgress) ReportProgress(i);
  }
  return key;
}

}  // namespace

TPC1::TPC1(const TCipherKey& key) {
  // High byte first: 0x6A, 0x09 becomes 0x6A09.
  for (size_t i = 0; i < 8; ++i) key_[i] = static_cast<uint16_t>(key[2 * i] << 8 | key[2 * i + 1]);
}

// Each call moves sum_ and product_ on, so exactly one byte must be drawn for each byte of text.
uint8_t TPC1::NextByte() {
  uint32_t word = 0, result = 0, sum = sum_, product = product_;
  for (uint32_t i = 0; i < 8; ++i) {
    word = (word ^ key_[i] ^ feedback_) & 0xFFFF;
    sum = ((sum + i) * 20021 + 346 * word + product) & 0xFFFF;
    product = 346 * word & 0xFFFF;
    word = (word * 20021 + 1) & 0xFFFF;
    result ^= word ^ sum;
  }
  sum_ = static_cast<uint16_t>(sum);
  product_ = static_cast<uint16_t>(product);
  return static_cast<uint8_t>(result >> 8 ^ result);
}

TCipherKey HashBuffer(const void* data, size_t count) {
  const auto* bytes = static_cast<const uint8_t*>(data);
  TPC1 cipher(HashStartKey);
  TCipherKey hash{};
  size_t position = 0;
  const auto turn = [&](uint8_t byte) {
    hash[position] = cipher.NextByte();
    cipher.Feed(byte);
    position = (position + 1) % hash.size();
  };
  for (size_t i = 0; i < count; ++i) turn(bytes[i]);
  // Ten more rounds over the 16 bytes, also for empty input. turn takes its byte by value, so the
  // old hash byte is fed after the new one has replaced it.
  for (int i = 0; i < 160; ++i) turn(hash[position]);
  return hash;
}

void TCipher::EncryptBuffer(void* buffer, size_t count) {
  auto* bytes = static_cast<uint8_t*>(buffer);
  for (size_t i = 0; i < count; ++i) {
    const uint8_t plain = bytes[i];
    // Plain bytes 0, 16, 32 and so on are combined in the same slot.
    checkSum_[checkPosition_] ^= plain;
    checkPosition_ = (checkPosition_ + 1) % checkSum_.size();
    const uint8_t between = plain ^ a_.NextByte();
    a_.Feed(plain);
    bytes[i] = between ^ b_.NextByte();
    b_.Feed(between);
  }
}

void TCipher::DecryptBuffer(void* buffer, size_t count) {
  auto* bytes = static_cast<uint8_t*>(buffer);
  for (size_t i = 0; i < count; ++i) {
    // The reverse order of EncryptBuffer: b_ must come off first, as it gives the byte that a_
    // produced. Each cipher is fed the same byte as there, or the streams drift apart.
    const uint8_t between = bytes[i] ^ b_.NextByte();
    b_.Feed(between);
    const uint8_t plain = between ^ a_.NextByte();
    a_.Feed(plain);
    checkSum_[checkPosition_] ^= plain;
    checkPosition_ = (checkPosition_ + 1) % checkSum_.size();
    bytes[i] = plain;
  }
}

TCipherKey TCipher::CheckValue() const { return HashBuffer(checkSum_.data(), checkSum_.size()); }

TEncryptionHeader TCipher::MakeHeader(std::string_view password, bool showProgress, TCipher& body) {
  TCipherKey keys[2];
  GetRandomBytes(keys, sizeof keys);
  // Must precede the encryption below, which overwrites the keys in place.
  body = TCipher(keys[0], keys[1]);
  const TCipherKey key = PasswordKey(password, showProgress);
  TCipher(key, key).EncryptBuffer(keys, sizeof keys);
  TEncryptionHeader header;
  std::memcpy(header.data(), Signature.data(), Signature.size());
  std::memcpy(header.data() + Signature.size(), keys, sizeof keys);
  return header;
}

// Does not look at the signature; HasEncryptionSignature tests that separately.
TCipher TCipher::ReadHeader(const TEncryptionHeader& header, std::string_view password) {
  TCipherKey keys[2];
  std::memcpy(keys, header.data() + Signature.size(), sizeof keys);
  const TCipherKey key = PasswordKey(password, false);
  TCipher(key, key).DecryptBuffer(keys, sizeof keys);
  return TCipher(keys[0], keys[1]);
}

bool HasEncryptionSignature(std::string_view bytes) { return bytes.starts_with(Signature); }

static TCipher StringCipher() {
  // Made at the first call and kept for the whole run. Each call returns a new cipher in its
  // starting state, without which DecryptString could not read what EncryptString wrote.
  static const TCipherKey key = [] {
    TCipherKey random;
    GetRandomBytes(random.data(), random.size());
    return random;
  }();
  return TCipher(key, key);
}

std::string EncryptString(std::string_view text) {
  std::string result(text);
  StringCipher().EncryptBuffer(result.data(), result.size());
  return result;
}

std::string DecryptString(std::string_view text) {
  std::string result(text);
  StringCipher().DecryptBuffer(result.data(), result.size());
  return result;
}
