/*
 * Checks Ed25519 signatures against a public key in hex, and gives SHA-256 sums as hex, both with
 * libsodium.
 */
#include "platform/Signatures.h"

#include <sodium.h>

namespace {
const unsigned char* BytesOf(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }
}  // namespace

bool IsSignedBy(std::string_view publicKey, std::string_view bytes, std::string_view signature) {
  unsigned char key[crypto_sign_PUBLICKEYBYTES];
  // The sizes come first, since libsodium reads fixed lengths whatever it is given: 32 bytes of
  // key and 64 of signature.
  return sodium_init() >= 0 && publicKey.size() == 2 * sizeof key && signature.size() == crypto_sign_BYTES &&
         sodium_hex2bin(key, sizeof key, publicKey.data(), publicKey.size(), nullptr, nullptr, nullptr) == 0 &&
         crypto_sign_verify_detached(BytesOf(signature), BytesOf(bytes), bytes.size(), key) == 0;
}

std::string Sha256(std::string_view bytes) {
  unsigned char hash[crypto_hash_sha256_BYTES];
  // 64 digits and the closing zero that sodium_bin2hex writes.
  char digits[2 * sizeof hash + 1];
  crypto_hash_sha256(hash, BytesOf(bytes), bytes.size());
  return sodium_bin2hex(digits, sizeof digits, hash, sizeof hash);
}
