// What lines are sorted by: the numbers and dates in them count by their values.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "platform/Nls.h"

class TSortKeys {
 public:
  TSortKeys(LCID locale, const std::vector<std::u16string>& texts);  // all that are to be compared
  std::u16string Make(std::u16string_view text) const;

 private:
  bool ReadDate(std::u16string_view text, size_t& at, bool starts, std::u16string& key) const;
  size_t SkipDayName(std::u16string_view text, size_t at) const;

  std::u16string shortDate_;  // "dd/MM/yyyy"
  std::array<std::u16string, 12> months_;
  std::array<std::u16string, 7> days_;
  bool datesWithoutYear_ = true;  // "12/01" is a date, and neither a mark nor a share
};

// Keys, or texts: column by column, and line by line, so that "cale" comes before "calé", whatever stands behind the
// tab.
int CompareColumns(LCID locale, DWORD flags, std::u16string_view a, std::u16string_view b);
