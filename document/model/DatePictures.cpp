/*
 * Translates between the date pictures in field codes and the formats that FormatDateTimeW takes,
 * and recognizes a written date. FormatByPicture goes through the picture piece by piece, collects
 * a format in which literal text stands in apostrophes, and formats the date with it at the end.
 * MakeDatePicture goes the other way.
 */
#include "document/model/DatePictures.h"

#include <algorithm>
#include <vector>

#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// What letters mean, and how often each may be repeated.
struct TLetter {
  char16_t Written, Format;  // in a picture, for FormatDateTimeW
  size_t Longest;
};
// The French j and a are mapped to d and y. A run longer than Longest makes FormatByPicture return
// an empty string, as an unknown letter does.
constexpr TLetter Letters[] = {{'d', 'd', 6}, {'D', 'd', 4}, {'j', 'd', 4}, {'M', 'M', 4}, {'y', 'y', 4},
                               {'Y', 'y', 4}, {'a', 'y', 4}, {'h', 'h', 2}, {'H', 'H', 2}, {'m', 'm', 2},
                               {'s', 's', 2}, {'S', 's', 2}, {'t', 't', 5}, {'g', 'g', 2}};

constexpr std::u16string_view HalfDay = u"AM/PM";

bool IsLetter(char16_t c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }

// Adds a text in apostrophes; two quoted texts side by side would have one between them.
void AddText(std::u16string& format, std::u16string_view text) {
  // Opens an empty pair unless one ends the format, then writes in front of the closing
  // apostrophe: after d, adding h and then i gives d'h' and then d'hi'.
  if (!format.ends_with(u'\'')) format += u"''";
  format.insert(format.size() - 1, text);
}

}  // namespace

std::u16string FormatByPicture(std::u16string_view picture, int language, TDateTime date) {
  const auto locale = static_cast<LCID>(language);
  std::u16string format;
  for (size_t i = 0, length = 0; i < picture.size(); i += length) {
    const std::u16string_view rest = picture.substr(i);
    length = 1;
    if (rest[0] == u'\'') {
      // Without a closing apostrophe find gives npos, and the quoted text reaches to the end of
      // the picture.
      length = std::min(rest.find(u'\'', 1), rest.size() - 1) + 1;
      format += RemoveCharW(rest.substr(0, length), u'\\');
    } else if (rest[0] == u'\\') {
      if (rest.size() == 1 || rest[1] == u'\'') continue;
      AddText(format, rest.substr(1, 1));
      length = 2;
    } else if (CompareTextW(rest.substr(0, HalfDay.size()), HalfDay) == 0) {
      // Tested before the single letters, or the a of am/pm would be taken for a year.
      length = HalfDay.size();
      const std::u16string half = FormatDateTimeW(u"tt", locale, date);
      AddText(format, rest[0] == u'A' ? half : LowerCaseW(half));
    } else if (IsLetter(rest[0])) {
      length = std::min(rest.find_first_not_of(rest[0]), rest.size());
      const TLetter* letter = std::ranges::find(Letters, rest[0], &TLetter::Written);
      if (letter == std::end(Letters) || length > letter->Longest) return {};
      format.append(length, letter->Format);
    } else {
      format += rest[0];
    }
  }
  return FormatDateTimeW(format, locale, date);
}

std::u16string MakeDatePicture(std::u16string_view format) {
  std::u16string picture;
  bool quoted = false, halfDay = false;
  for (const char16_t c : ExpandNamedDateFormats(format)) {
    quoted ^= c == u'\'';
    // Only the first t of a run outside apostrophes writes AM/PM: h:mm tt becomes h:mm AM/PM.
    const bool again = std::exchange(halfDay, c == u't' && !quoted);
    if (!halfDay) picture += c;
    if (halfDay && !again) picture += HalfDay;
  }
  return picture;
}

bool BeginsWithDay(std::u16string_view text, int language, TDateTime date) {
  const SYSTEMTIME time = DateTimeToSystemTime(date);
  std::vector<int> day{time.wDay, time.wYear % 100}, numbers;
  const std::u16string month = RemoveCharW(FormatDateTimeW(u"MMM", static_cast<LCID>(language), date), u'.');
  const bool asWord = LowerCaseW(text).find(LowerCaseW(month)) != text.npos;
  if (!asWord) day.push_back(time.wMonth);
  for (size_t i = 0; i < text.size() && numbers.size() < day.size(); i++) {
    const auto digit = [&](size_t at) { return at < text.size() && text[at] >= u'0' && text[at] <= u'9'; };
    if (!digit(i)) continue;
    numbers.push_back(0);
    // Keeping the last two digits lets both 2026 and 26 match the year, and no long number can
    // overflow.
    for (; digit(i); i++) numbers.back() = (numbers.back() * 10 + text[i] - u'0') % 100;
  }
  return std::ranges::is_permutation(day, numbers);
}
