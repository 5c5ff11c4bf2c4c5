// What a document's file says about it.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/core/System.h"

// Dates are 0 when there are none.
struct TAutoDocProps {
  std::u16string LastAuthor;
  TDateTime Created = 0, LastSaved = 0, LastPrinted = 0;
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

struct THyphenation {
  bool Automatic = false;
  bool Capitals = true;
  int32_t Zone = 360;            // twips at the end of a line that may stay empty
  int32_t ConsecutiveLimit = 0;  // hyphenated lines in a row, 0 any number
  bool operator==(const THyphenation&) const = default;
};
