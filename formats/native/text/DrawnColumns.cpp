#include "formats/native/text/DrawnColumns.h"

#include <algorithm>
#include <set>

namespace {

bool IsDrawnLine(char16_t c) { return c > u'─' && c < u'▀' && c != u'━' && c != u'═'; }  // those may be dashes

// Where something stands behind a gap, or a line goes down.
std::set<size_t> ColumnsOf(std::u16string_view line) {
  constexpr std::u16string_view gap = u"   ";
  std::set<size_t> columns;
  const size_t first = line.find_first_not_of(u' ');
  for (size_t at = first; at < line.size(); at++) {
    const bool behindGap = at > first && line[at] != u' ' && line.substr(0, at).ends_with(gap);
    if (behindGap || line[at] == u'|') columns.insert(at);
  }
  return columns;
}

}  // namespace

bool HasDrawnColumns(std::u16string_view text) {
  if (std::ranges::any_of(text, IsDrawnLine)) return true;
  std::set<size_t> above, twice;  // the columns of the line above, and those that it shares with the one before
  for (size_t from = 0; from < text.size();) {
    const size_t end = std::min(text.find(u'\n', from), text.size());
    const std::set<size_t> columns = ColumnsOf(text.substr(from, end - from));
    std::set<size_t> shared;
    std::ranges::set_intersection(columns, above, std::inserter(shared, shared.end()));
    if (std::ranges::any_of(shared, [&](size_t column) { return twice.contains(column); })) return true;
    above = columns;
    twice = shared;
    from = end + 1;
  }
  return false;
}
