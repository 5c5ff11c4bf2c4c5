#include "editing/text/SortKeys.h"

#include <algorithm>

#include "document/model/Content.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"

namespace {

bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }

// "1 250,50", written so that texts with numbers in them compare by their values: by sign, length, digits, decimals.
std::u16string ReadNumber(std::u16string_view text, size_t& at, bool negative) {
  constexpr size_t Longest = 99, Decimals = 12;
  const auto take = [&](size_t from) {
    const auto digits = text.substr(std::min(from, text.size()));
    return digits.substr(0, static_cast<size_t>(std::ranges::find_if_not(digits, IsDigit) - digits.begin()));
  };
  std::u16string whole(take(at));
  at += whole.size();
  const bool grouped = whole.size() <= 3;
  while (grouped && at < text.size() && BlankChars.Contains(text[at]) && take(at + 1).size() == 3) {
    whole += take(at + 1);
    at += 4;
  }
  const std::u16string_view decimals = at < text.size() && text[at] == u',' ? take(at + 1) : u"";
  if (!decimals.empty()) at += 1 + decimals.size();
  whole.erase(0, whole.find_first_not_of(u'0'));
  const size_t length = std::min(whole.size(), Longest);
  std::u16string key = {u'5', char16_t(u'0' + length / 10), char16_t(u'0' + length % 10)};
  key += whole;
  key += decimals.substr(0, Decimals);
  key.resize(3 + whole.size() + Decimals, u'0');
  for (char16_t& digit : key) digit = negative ? char16_t(u'0' + u'9' - digit) : digit;
  return key;
}

// Up to so many digits; 0 without any.
int TakeDigits(std::u16string_view text, size_t& at, size_t most) {
  int value = 0;
  for (const size_t end = std::min(at + most, text.size()); at < end && IsDigit(text[at]); at++)
    value = value * 10 + text[at] - u'0';
  return value;
}

constexpr size_t LongestMonth = 20;
constexpr char16_t ColumnEnds[] = {scTab, scLineBreak, 0};

}  // namespace

TSortKeys::TSortKeys(LCID locale) : monthFirst_(GetLocaleInfoW(locale, LOCALE_SSHORTDATE).starts_with(u'M')) {
  for (DWORD i = 0; i < 12; i++) months_[i] = LowerCaseW(GetLocaleInfoW(locale, LOCALE_SMONTHNAME1 + i));
}

// "12/03/1999", "12.03.1999" and "12 mars 1999" count as 1999, with the month and the day behind it. Any other number
// is taken as it is.
std::u16string TSortKeys::ReadDate(std::u16string_view text, size_t& at) const {
  const auto sign = [&](size_t place) { return place < text.size() ? text[place] : u'\0'; };
  size_t end = at;
  int day = TakeDigits(text, end, 2), month = 0;
  const char16_t mark = sign(end);
  if (IsDigit(sign(end + 1)) && (mark == u'/' || mark == u'.' || mark == u'-')) {
    month = TakeDigits(text, ++end, 2);
    if (monthFirst_) std::swap(day, month);
    if (sign(end++) != mark) month = 0;
  } else {
    while (sign(end) == u'e' || sign(end) == u'r' || sign(end) == u'.') end++;  // "1er", "1."
    const std::u16string rest = LowerCaseW(text.substr(std::min(end, text.size()), LongestMonth + 2));
    const auto name = std::ranges::find_if(months_, [&](const std::u16string& each) {
      return rest.size() > each.size() + 1 && BlankChars.Contains(rest[0]) && rest.substr(1).starts_with(each) &&
             BlankChars.Contains(rest[each.size() + 1]);
    });
    if (name != months_.end()) {
      month = static_cast<int>(name - months_.begin()) + 1;
      end += name->size() + 2;
    }
  }
  const size_t yearAt = end;
  const int year = TakeDigits(text, end, 4);
  const bool isDate = day >= 1 && day <= 31 && month >= 1 && month <= 12 && end == yearAt + 4 && !IsDigit(sign(end));
  if (!isDate) return ReadNumber(text, at, false);
  at = end;
  size_t start = 0;
  return ReadNumber(Utf8ToWide(std::to_string(year) + "," + std::to_string(10000 + month * 100 + day)), start, false);
}

// A sign counts in front of a column, where no dash can be meant.
std::u16string TSortKeys::Make(std::u16string_view text) const {
  constexpr std::u16string_view Ends = ColumnEnds, Signs = u"+-−";
  const auto is = [](std::u16string_view set, char16_t c) { return set.find(c) != set.npos; };
  std::u16string key;
  for (size_t at = 0; at < text.size();) {
    const bool starts = at == 0 || is(Ends, text[at - 1]);
    const bool hasSign = starts && is(Signs, text[at]) && at + 1 < text.size() && IsDigit(text[at + 1]);
    const bool negative = hasSign && text[at] != u'+';
    if (hasSign) at++;
    if (IsDigit(text[at]))
      key += hasSign ? ReadNumber(text, at, negative) : ReadDate(text, at);
    else
      key += text[at++];
  }
  return key;
}

int CompareColumns(LCID locale, DWORD flags, std::u16string_view a, std::u16string_view b) {
  for (;;) {
    const size_t endA = std::min(a.find_first_of(ColumnEnds), a.size());
    const size_t endB = std::min(b.find_first_of(ColumnEnds), b.size());
    const int order = CompareStringW(locale, flags, a.substr(0, endA), b.substr(0, endB)) - CSTR_EQUAL;
    if (order != 0 || endA == a.size() || endB == b.size())
      return order != 0 ? order : static_cast<int>(endA < a.size()) - static_cast<int>(endB < b.size());
    a.remove_prefix(endA + 1);
    b.remove_prefix(endB + 1);
  }
}
