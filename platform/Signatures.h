// Proofs of where a file comes from.
#pragma once

#include <string>
#include <string_view>

// Ed25519: the signature has 64 bytes, the key is 64 hexadecimal digits.
bool IsSignedBy(std::string_view publicKey, std::string_view bytes, std::string_view signature);
std::string Sha256(std::string_view bytes);  // in small hexadecimal digits
