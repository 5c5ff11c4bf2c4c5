// What a compound file says about itself: two streams of numbered texts, numbers and dates.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>

#include "foundation/core/System.h"

struct TPropertySetKind {
  std::u16string_view StreamName;
  std::string_view FormatId;  // 16 bytes
};
extern const TPropertySetKind SummaryInformation, DocumentSummaryInformation;

// The properties by number, from 2: number 1 is the code page of the texts.
using TPropertySet = std::map<uint32_t, std::variant<int32_t, std::u16string, TDateTime>>;

// Dates and values of other types are left out. Empty when the code page is neither UTF-8 nor one of 1250 to 1257.
TPropertySet ReadPropertySet(const TPropertySetKind& kind, std::string_view stream);
std::string WritePropertySet(const TPropertySetKind& kind, const TPropertySet& properties);  // in UTF-8
