#include "formats/interchange/html/ColumnWidths.h"

#include <algorithm>
#include <numeric>

#include "document/layout/FormatFonts.h"
#include "document/layout/LineFormatter.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

constexpr int32_t TabWidth = 720;
constexpr int32_t Endless = 1'000'000;  // no line is longer, so that sums of columns stay within their type

int32_t Sum(const std::vector<TTextWidth>& columns, int32_t TTextWidth::*width) {
  return std::accumulate(columns.begin(), columns.end(), 0,
                         [&](int32_t sum, const TTextWidth& column) { return sum + column.*width; });
}

std::vector<size_t> FromNarrowToWide(const std::vector<TTextWidth>& columns) {
  std::vector<size_t> order(columns.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](size_t column) { return columns[column].Line; });
  return order;
}

std::vector<TTextWidth> MakeNearOnesEqual(std::vector<TTextWidth> columns) {
  constexpr int32_t FewLetters = 240;
  const std::vector<size_t> order = FromNarrowToWide(columns);
  for (size_t first = 0, end = 0; first < order.size(); first = end) {
    const int32_t most = columns[order[first]].Line / 4 * 5 + FewLetters;
    TTextWidth widest;
    for (; end < order.size() && columns[order[end]].Line <= most; end++) {
      const TTextWidth& column = columns[order[end]];
      widest = {std::max(widest.Word, column.Word), std::max(widest.Line, column.Line)};
    }
    for (size_t i = first; i < end; i++) columns[order[i]] = widest;
  }
  return columns;
}

}  // namespace

TTextWidth MeasureText(const TPar& par) {
  TTextWidth widest;
  int32_t word = 0, line = 0;  // measuring units
  const auto add = [&](int32_t width, bool breaks) {
    line = std::min(line + width, Endless);
    word = breaks ? 0 : std::min(word + width, Endless);
    widest = {std::max(widest.Word, word), std::max(widest.Line, line)};
  };
  TCharFormat format = DefaultCharFormat();
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    if (item.IsText()) {
      TSharedFont& font = *GetFormatFont(format, false).Font;
      for (const char16_t c : format[cpAllCaps] ? UpperCaseW(item.Text) : std::u16string(item.Text)) {
        add(font.GetCharWidth(c), c == u' ');
        if (c == u'-') word = 0;
      }
    } else if (item.IsTag(tkChar) && item.Value == scLineBreak) {
      word = line = 0;
    } else if (item.IsTag(tkChar) && item.Value == scNoBreakSpace) {
      add(GetFormatFont(format, false).Font->GetCharWidth(u' '), false);
    } else if (item.IsTag(tkChar) && item.Value == scTab) {
      add(ToMeasure(TabWidth), true);
    }
  }
  const int32_t indents = std::max(0, par.Format[ppLeftIndent]) + std::max(0, par.Format[ppRightIndent]);
  return {ToTwips(widest.Word) + indents, ToTwips(widest.Line) + indents};
}

std::vector<int32_t> ShareWidth(std::vector<TTextWidth> columns, int32_t width) {
  if (std::vector<TTextWidth> equal = MakeNearOnesEqual(columns); Sum(equal, &TTextWidth::Word) <= width) {
    columns = std::move(equal);
  }
  std::vector<int32_t> widths(columns.size());
  if (const int32_t lines = Sum(columns, &TTextWidth::Line); lines > 0 && lines <= width) {
    for (size_t i = 0; i < columns.size(); i++) widths[i] = MulDiv(columns[i].Line, width, lines);
    return widths;
  }
  // Short ones needn't wrap. The others get room for their words, and share the rest by what they hold.
  int32_t words = Sum(columns, &TTextWidth::Word), rest = width;
  std::vector<size_t> order = FromNarrowToWide(columns);
  size_t served = 0;
  for (; served < order.size(); served++) {
    const TTextWidth& column = columns[order[served]];
    const bool isShort = column.Line <= rest / static_cast<int32_t>(order.size() - served);
    if (!isShort || rest - column.Line < words - column.Word) break;
    widths[order[served]] = column.Line;
    rest -= column.Line;
    words -= column.Word;
  }
  order.erase(order.begin(), order.begin() + static_cast<ptrdiff_t>(served));
  int64_t wishes = 0;
  for (const size_t i : order) wishes += columns[i].Line - columns[i].Word;
  for (const size_t i : order) {
    const int64_t wish = columns[i].Line - columns[i].Word;
    const int64_t more = wishes > 0 ? std::max(0, rest - words) * wish / wishes : 0;
    widths[i] = columns[i].Word + static_cast<int32_t>(more);
  }
  return widths;
}

}  // namespace html
