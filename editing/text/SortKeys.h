// What lines are sorted by: the numbers and dates in them count by their values.
#pragma once

#include <array>
#include <string>

#include "platform/Nls.h"

class TSortKeys {
 public:
  explicit TSortKeys(LCID locale);
  std::u16string Make(std::u16string_view text) const;

 private:
  std::u16string ReadDate(std::u16string_view text, size_t& at) const;

  bool monthFirst_;
  std::array<std::u16string, 12> months_;
};

// Keys, or texts: column by column, and line by line, so that "cale" comes before "calé", whatever stands behind the
// tab.
int CompareColumns(LCID locale, DWORD flags, std::u16string_view a, std::u16string_view b);
