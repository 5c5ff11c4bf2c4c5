// Whoever edits headers and footers finds all of them, if only empty ones. Those that nobody has written in are as
// none: they leave the text its room, and files don't hold them.
#pragma once

#include <cstdint>

class TDocModel;
class TField;

constexpr uint8_t AddedEmpty = 1;  // TField::Type of such an fkHeaderFooter

bool IsBlankHeader(TDocModel& doc, const TField& header);   // a single empty line, perhaps with borders
bool IsUnusedHeader(TDocModel& doc, const TField& header);  // added empty, and still so
