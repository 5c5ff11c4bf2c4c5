// Lists as spreadsheets write them: what holds a separator stands in quotes, and quotes in it are doubled.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Each row has equally many values, and some are in quotes.
bool IsQuotedList(const std::vector<std::u16string>& rows, char16_t separator);
// Where the separators stand that are not within quotes.
std::vector<int32_t> FindSeparators(std::u16string_view row, char16_t separator, bool quoted);
// The quotes to be taken away from a value, in order; none when it isn't in quotes.
std::vector<int32_t> FindQuotes(std::u16string_view value);
// The values of each line, without such quotes. What stands in them may have lines of its own.
std::vector<std::vector<std::u16string>> ReadQuotedLines(std::u16string_view text, char16_t separator);
