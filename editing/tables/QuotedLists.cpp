/*
 * Splits rows of text into values, where a value in quotes may hold separators and line ends of
 * its own. The others rest on SkipQuoted: it finds the end of such a value, and they go on from
 * there. IsQuotedList judges whether rows have this form, and ReadQuotedLines cuts a text into
 * lines and values and unwraps each with FindQuotes.
 */
#include "editing/tables/QuotedLists.h"

#include <algorithm>

#include "editing/tables/TableEditing.h"

namespace {

constexpr char16_t Quote = u'"';

bool IsLineEnd(char16_t c) { return c == u'\r' || c == u'\n'; }

// The place behind the value in quotes that begins here; here when there is none.
size_t SkipQuoted(std::u16string_view row, size_t start, char16_t separator) {
  if (start >= row.size() || row[start] != Quote) return start;
  for (size_t at = start + 1; at < row.size(); at++) {
    if (row[at] != Quote) continue;
    if (at + 1 < row.size() && row[at + 1] == Quote) {
      at++;
    } else {
      // A closing quote counts only where the value ends, too. In "a"b text follows it, so the
      // start is returned and the quotes are taken as plain characters.
      const bool ends = at + 1 == row.size() || IsCellSeparator(row[at + 1], separator) || IsLineEnd(row[at + 1]);
      return ends ? at + 1 : start;
    }
  }
  return start;
}

}  // namespace

std::vector<int32_t> FindSeparators(std::u16string_view row, char16_t separator, bool quoted) {
  std::vector<int32_t> found;
  for (size_t at = quoted ? SkipQuoted(row, 0, separator) : 0; at < row.size(); at++) {
    if (!IsCellSeparator(row[at], separator)) continue;
    found.push_back(static_cast<int32_t>(at));
    // One less, as the loop adds it again. In "a;b";c only the separator at 5 is found.
    if (quoted) at = SkipQuoted(row, at + 1, separator) - 1;
  }
  return found;
}

bool IsQuotedList(const std::vector<std::u16string>& rows, char16_t separator) {
  if (separator != u';' && separator != u',' && separator != u'\t') return false;
  size_t count = 0;
  bool quotes = false;
  for (const std::u16string& row : rows) {
    if (row.empty()) continue;
    const size_t own = FindSeparators(row, separator, true).size();
    if (own == 0 || (count > 0 && own != count)) return false;
    count = own;
    quotes |= row.find(Quote) != std::u16string::npos;
  }
  return quotes;
}

std::vector<int32_t> FindQuotes(std::u16string_view value) {
  if (value.size() < 2 || SkipQuoted(value, 0, 0) != value.size()) return {};
  std::vector<int32_t> found{0};
  for (size_t at = 1; at + 1 < value.size(); at++) {
    // The first of two doubled quotes goes and the second is stepped over: "a""b" gives 0, 2 and
    // 5, which leaves a"b.
    if (value[at] == Quote) found.push_back(static_cast<int32_t>(at++));
  }
  found.push_back(static_cast<int32_t>(value.size()) - 1);
  return found;
}

std::vector<std::vector<std::u16string>> ReadQuotedLines(std::u16string_view text, char16_t separator) {
  std::vector<std::vector<std::u16string>> lines;
  for (size_t at = 0; at < text.size(); at++) {
    std::vector<std::u16string>& line = lines.emplace_back();
    // Only a separator is stepped over here, so one at the very end still yields an empty last
    // value.
    for (bool more = true; more; at += more) {
      const size_t from = at;
      at = SkipQuoted(text, at, separator);
      while (at < text.size() && !IsCellSeparator(text[at], separator) && !IsLineEnd(text[at])) at++;
      std::u16string& value = line.emplace_back(text.substr(from, at - from));
      const std::vector<int32_t> quotes = FindQuotes(value);
      // From the back, so that the places still to come stay right.
      for (size_t i = quotes.size(); i-- > 0;) value.erase(static_cast<size_t>(quotes[i]), 1);
      more = at < text.size() && !IsLineEnd(text[at]);
    }
    if (text.substr(at, 2) == u"\r\n") at++;
  }
  return lines;
}
