/*
 * Turns texts into keys that sort by the values in them when they are compared as plain strings.
 * The constructor loads the names and the date order of the locale and looks through the texts to
 * learn whether "12/03" can be a date among them. Make then walks through a text, copies what is
 * no number and replaces each date, time or number by digits from ReadNumber, the one format that
 * they share. Tabs and line breaks pass through unchanged, so a key still has the columns by which
 * CompareColumns splits a text.
 */
#include "editing/text/SortKeys.h"

#include <algorithm>

#include "document/model/Content.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

// "1 250,50", written so that texts with numbers in them compare by their values: by sign, length, digits, decimals.
std::u16string ReadNumber(std::u16string_view text, size_t& at, bool negative) {
  constexpr size_t Longest = 99, Decimals = 12;
  const auto take = [&](size_t from) {
    const auto digits = text.substr(std::min(from, text.size()));
    return digits.substr(0, static_cast<size_t>(std::ranges::find_if_not(digits, IsDigit) - digits.begin()));
  };
  std::u16string whole(take(at));
  at += whole.size();
  // Only a first group of up to three digits can go on behind a blank: "1999 250" is two numbers.
  const bool grouped = whole.size() <= 3;
  while (grouped && at < text.size() && BlankChars.Contains(text[at]) && take(at + 1).size() == 3) {
    whole += take(at + 1);
    at += 4;
  }
  const std::u16string_view decimals = at < text.size() && text[at] == u',' ? take(at + 1) : u"";
  if (!decimals.empty()) at += 1 + decimals.size();
  // Zeros in front would count as length: "007" has to equal "7". A plain zero leaves no digits
  // and the length 00.
  whole.erase(0, whole.find_first_not_of(u'0'));
  const size_t length = std::min(whole.size(), Longest);
  std::u16string key = {u'5', char16_t(u'0' + length / 10), char16_t(u'0' + length % 10)};
  key += whole;
  key += decimals.substr(0, Decimals);
  // "1 250,50" gives 5, 04, 1250 and 50 with ten zeros. The fixed number of decimals keeps the
  // text behind the number out of the comparison. They are filled up before the digits are
  // reversed, so -1,5 equals -1,50; the leading 5 then becomes 4, which puts negative numbers
  // first and the largest of them foremost.
  key.resize(3 + whole.size() + Decimals, u'0');
  for (char16_t& digit : key) digit = negative ? char16_t(u'0' + u'9' - digit) : digit;
  return key;
}

// Up to so many digits; 0 without any.
int TakeDigits(std::u16string_view text, size_t& at, size_t most) {
  // The place stops behind the last digit taken, even if more follow; callers check that
  // themselves.
  int value = 0;
  for (const size_t end = std::min(at + most, text.size()); at < end && IsDigit(text[at]); at++)
    value = value * 10 + text[at] - u'0';
  return value;
}

// "9 h" comes before "9 h 30", whatever is written behind it.
bool ReadTime(std::u16string_view text, size_t& at, std::u16string& key) {
  const auto sign = [&](size_t place) { return place < text.size() ? text[place] : u'\0'; };
  size_t end = at, start = 0;
  const int hours = TakeDigits(text, end, 2);
  if (BlankChars.Contains(sign(end))) end++;
  if (sign(end) != u'h' || IsCharAlphaW(sign(end + 1))) return false;
  size_t minutesAt = ++end;
  if (BlankChars.Contains(sign(minutesAt))) minutesAt++;
  size_t behind = minutesAt;
  const int minutes = TakeDigits(text, behind, 2);
  // Minutes need exactly two digits. The 100 added keeps their zero: "9 h 05" is read as 9,105 and
  // "9 h 30" as 9,130, while "9 h" is 9,100.
  const bool exact = behind == minutesAt + 2 && !IsDigit(sign(behind));
  at = exact ? behind : end;
  key +=
      ReadNumber(Utf8ToWide(std::to_string(hours) + "," + std::to_string(exact ? 100 + minutes : 100)), start, false);
  return true;
}

// The closing zero lets the array be passed as a string.
constexpr char16_t ColumnEnds[] = {scTab, scLineBreak, 0};

// The one that begins with the word, whatever its accents: "févr.", "FEV", "février". The word and its point are
// passed.
template <class TNames>
size_t TakeName(std::u16string_view text, size_t& at, const TNames& names) {
  constexpr size_t Shortest = 3;
  const auto start = text.begin() + static_cast<ptrdiff_t>(std::min(at, text.size()));
  const std::u16string_view word(start,
                                 std::find_if_not(start, text.end(), [](char16_t c) { return IsCharAlphaW(c); }));
  // The first name that fits wins. Without one the place stays and the answer is the size of the
  // list.
  const auto name = std::ranges::find_if(names, [&](const std::u16string& each) {
    return word.size() >= Shortest && word.size() <= each.size() &&
           CompareStringW(UserLocale, NORM_IGNORECASE | NORM_IGNORENONSPACE, word, each.substr(0, word.size())) ==
               CSTR_EQUAL;
  });
  if (name == names.end()) return names.size();
  at += word.size();
  if (at < text.size() && text[at] == u'.') at++;
  return static_cast<size_t>(name - names.begin());
}

}  // namespace

TSortKeys::TSortKeys(LCID locale, const std::vector<std::u16string>& texts)
    : shortDate_(GetLocaleInfoW(locale, LOCALE_SSHORTDATE)) {
  for (DWORD i = 0; i < 12; i++) months_[i] = GetLocaleInfoW(locale, LOCALE_SMONTHNAME1 + i);
  for (DWORD i = 0; i < 7; i++) days_[i] = GetLocaleInfoW(locale, LOCALE_SDAYNAME1 + i);
  // A single text such as "15/20", which can't be a date, makes every "12/03" a pair of numbers.
  // ReadDate refuses dates without a year while datesWithoutYear_ is false, so it has to be true
  // during this test, and shortDate_ and the names have to be loaded before.
  datesWithoutYear_ = std::ranges::none_of(texts, [&](std::u16string_view text) {
    const size_t slash = text.find_first_not_of(u"0123456789,");
    if (slash == 0 || slash == text.npos || text[slash] != u'/') return false;
    size_t end = slash + 1, at = 0;
    while (end < text.size() && IsDigit(text[end])) end++;
    std::u16string key;
    return end > slash + 1 && (end == text.size() || text[end] != u'/') && !ReadDate(text, at, true, key);
  });
}

// "12/03/1999", "12/03/99", "12.03.1999", "12 mars 1999" and "12-mars-99" count as 1999, with the month and the day
// behind it; "12 mars" and, in front of a column, "12/03" come before all years. Any other number is none.
bool TSortKeys::ReadDate(std::u16string_view text, size_t& at, bool starts, std::u16string& key) const {
  constexpr int LastOfCentury = 29;  // "29" is 2029, "30" 1930
  const auto sign = [&](size_t place) { return place < text.size() ? text[place] : u'\0'; };
  size_t end = at;
  int day = TakeDigits(text, end, 2), month = 0, year = 0;
  const char16_t mark = sign(end);
  bool shortYear = false, withYear = true;
  if (IsDigit(sign(end + 1)) && (mark == u'/' || mark == u'.' || mark == u'-')) {
    const size_t monthAt = ++end;
    month = TakeDigits(text, end, 2);
    if (shortDate_.starts_with(u'M')) std::swap(day, month);
    // Two digits are taken for a year only behind the mark that the locale's own short date uses.
    shortYear = shortDate_.find(mark) != shortDate_.npos;
    withYear = sign(end) == mark && IsDigit(sign(end + 1));
    if (!withYear && (!starts || !datesWithoutYear_ || mark != u'/' || end != monthAt + 2 || IsDigit(sign(end))))
      return false;
  } else {
    while (sign(end) == u'e' || sign(end) == u'r' || sign(end) == u'.') end++;  // "1er", "1."
    const char16_t joint = sign(end);
    if (joint != u'-' && !BlankChars.Contains(joint)) return false;
    // Without a matching name the month comes out above 12 and is refused below.
    month = static_cast<int>(TakeName(text, ++end, months_)) + 1;
    if (IsCharAlphaW(sign(end))) return false;
    shortYear = joint == u'-';
    withYear = sign(end) == joint && IsDigit(sign(end + 1));
  }
  if (day < 1 || day > 31 || month < 1 || month > 12) return false;
  if (withYear) {
    const size_t yearAt = end + 1;
    size_t yearEnd = yearAt;
    year = TakeDigits(text, yearEnd, 4);
    const size_t digits = yearEnd - yearAt;
    const bool goesOn = IsDigit(sign(yearEnd)) || (sign(yearEnd) == mark && IsDigit(sign(yearEnd + 1)));
    if (!goesOn && (digits == 4 || (digits == 2 && shortYear))) {
      end = yearEnd;
      if (digits == 2) year += year > LastOfCentury ? 1900 : 2000;
    } else if (BlankChars.Contains(sign(yearAt - 1))) {
      // The date ends before the blank, so that Make reads the 14 as the next number or time.
      year = 0;  // "12 mars 14 h"
    } else {
      return false;
    }
  }
  // The place and the key change only once the date is certain; Make relies on that when it tries
  // a time or a number next.
  at = end;
  size_t start = 0;
  // 12 March 1999 is read as 1999,10312: the 10000 keeps the month and the day at a fixed width,
  // so March stays before December. Year 0 has the length 00 and so comes before the others.
  key += ReadNumber(Utf8ToWide(std::to_string(year) + "," + std::to_string(10000 + month * 100 + day)), start, false);
  return true;
}

// Of "lundi 12 janvier", the date alone counts.
size_t TSortKeys::SkipDayName(std::u16string_view text, size_t at) const {
  size_t end = at;
  if (TakeName(text, end, days_) == days_.size() || end == text.size() || !BlankChars.Contains(text[end])) return at;
  std::u16string key;
  size_t date = ++end;
  // ReadDate moves a copy of the place and fills a key that is dropped: only whether a date stands
  // there matters.
  return date < text.size() && IsDigit(text[date]) && ReadDate(text, date, true, key) ? end : at;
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
    if (starts) at = SkipDayName(text, at);
    if (!IsDigit(text[at]))
      key += text[at++];
    else if (hasSign || !(ReadDate(text, at, starts, key) || ReadTime(text, at, key)))
      key += ReadNumber(text, at, negative);
  }
  return key;
}

// Compares column by column, so that the first difference in an early column decides and the
// separators don't take part. When one text ends and the columns so far are equal, the one with
// more columns comes later: "a" against "a", tab, "b" gives -1.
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
