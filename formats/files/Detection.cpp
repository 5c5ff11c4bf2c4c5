#include "formats/files/Detection.h"

#include "foundation/files/Encryption.h"
#include "foundation/streams/Bytes.h"

bool IsRtf(std::string_view bytes) { return bytes.size() >= 6 && bytes.starts_with("{\\rtf"); }

bool IsEncrypted(std::string_view bytes) { return bytes.size() >= 59 && HasEncryptionSignature(bytes); }

bool IsWri(std::string_view bytes) {
  const TBytes file{bytes};
  return bytes.size() >= 128 && bytes.size() % 128 == 0 && (file.Word(0) == 0xBE31 || file.Word(0) == 0xBE32) &&
         file.Word(4) == 0xAB00 && file.Word(96) != 0;
}
