/*
 * Tells the format of a document from signatures and from names found in its raw bytes; archives
 * aren't unpacked for it. DetectFormat asks HasFormat about one format after the other and takes
 * the first that fits, or else plain text.
 */
#include "formats/native/Detection.h"

#include <algorithm>

#include "foundation/settings/Encryption.h"
#include "foundation/settings/Options.h"

namespace {

// The low byte comes first: 31 BE gives 0xBE31. The caller makes sure that the bytes are there.
uint32_t NumberAt(std::string_view bytes, size_t offset, int size) {
  uint32_t value = 0;
  for (int i = size; i-- > 0;) value = value << 8 | static_cast<uint8_t>(bytes[offset + static_cast<size_t>(i)]);
  return value;
}

bool Contains(std::string_view bytes, std::string_view part) {
  return std::search(bytes.begin(), bytes.end(), std::boyer_moore_horspool_searcher(part.begin(), part.end())) !=
         bytes.end();
}

// The names of a zip archive's entries stand in its directory, at the end.
bool HasEntry(std::string_view bytes, std::string_view name) {
  // Only the last 4 MiB are searched, which spares a pass over all the pictures of a large file.
  constexpr size_t largestDirectory = 1 << 22;
  if (!bytes.starts_with("PK\3\4")) return false;
  return Contains(bytes.substr(bytes.size() - std::min(bytes.size(), largestDirectory)), name);
}

}  // namespace

bool HasFormat(std::string_view bytes, int format) {
  switch (format) {
    case dfRTF:
      return bytes.size() >= 6 && bytes.starts_with("{\\rtf");
    case dfDOC:  // a compound file with the stream that holds the text
      return bytes.starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1") &&
             Contains(bytes, std::string_view("W\0o\0r\0d\0D\0o\0c\0u\0m\0e\0n\0t\0", 24));
    case dfDOCX:
      return HasEntry(bytes, "word/") && HasEntry(bytes, "[Content_Types].xml");
    case dfODT:
      return bytes.starts_with("PK\3\4") && bytes.size() > 80 &&
             bytes.substr(0, 128).find("application/vnd.oasis.opendocument.text") != std::string_view::npos;
    case dfCOD:
      return bytes.size() >= 59 && HasEncryptionSignature(bytes);
    case dfWRI:
      // The size is tested first, as NumberAt reads up to byte 97 without a check of its own.
      return bytes.size() >= 128 && bytes.size() % 128 == 0 &&
             (NumberAt(bytes, 0, 2) == 0xBE31 || NumberAt(bytes, 0, 2) == 0xBE32) && NumberAt(bytes, 4, 2) == 0xAB00 &&
             NumberAt(bytes, 96, 2) != 0;
    // Includes plain text, which has no signature to fail.
    default:
      return true;
  }
}

int DetectFormat(std::string_view bytes) {
  for (const int format : {dfRTF, dfDOCX, dfCOD, dfDOC, dfODT, dfWRI}) {
    if (HasFormat(bytes, format)) return format;
  }
  return dfTXT;
}
