// What a document's file says about it.
#pragma once

#include <cstdint>
#include <string>

// Dates are days since 30 December 1899, 0 for none.
struct TAutoDocProps {
  std::u16string LastAuthor;
  double Created = 0, LastSaved = 0, LastPrinted = 0;
  int64_t FileSize = 0;
  int32_t Chars = 0, CharsWithSpaces = 0, Words = 0, Pages = 0;
  int32_t Revision = 0, Version = 0;
  bool operator==(const TAutoDocProps&) const = default;
};

struct TDocProps {
  std::u16string Title, Subject, Author, Manager, Company, Category, Keywords, Comments;
  TAutoDocProps Auto;
  bool operator==(const TDocProps&) const = default;
};

enum TDocFormat : int32_t { dfRtf, dfDoc, dfDocx, dfOdt, dfEncrypted, dfWrite, dfText };
const char16_t* DocFormatExtension(TDocFormat format);  // ".rtf"

struct THyphenation {
  bool Automatic = false;
  bool Capitals = true;
  int32_t Zone = 360;            // twips at the end of a line that may stay empty
  int32_t ConsecutiveLimit = 0;  // hyphenated lines in a row, 0 any number
  bool operator==(const THyphenation&) const = default;
};
