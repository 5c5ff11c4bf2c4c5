/*
 * Searches, cuts, trims, converts and compares text, in pairs of functions for byte strings and
 * for UTF-16. Templates in the unnamed namespace do the shared work, and the public functions fix
 * the character type. ASCII functions change only the 26 letters; the others go through the
 * system's case mapping and comparison under SortLocale, and their byte versions convert from
 * UTF-8 first. Positions count from 1, with 0 for not found.
 */
#include "foundation/text/Text.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace {

template <typename C>
using TView = std::basic_string_view<C>;
template <typename C>
using TText = std::basic_string<C>;

// Turns the index of a find into a position: index 0 gives 1, npos gives 0.
template <typename C>
int Position(size_t found) {
  return found == TView<C>::npos ? 0 : static_cast<int>(found) + 1;
}

template <typename C>
TText<C> Without(TView<C> text, C c) {
  TText<C> result(text);
  std::erase(result, c);
  return result;
}

template <typename C>
TText<C> Replaced(TView<C> text, C from, C to) {
  TText<C> result(text);
  std::replace(result.begin(), result.end(), from, to);
  return result;
}

// The pieces are gathered from the last to the first, so that a long text is copied once.
template <typename C>
TText<C> ReplaceAll(TView<C> text, TView<C> from, TView<C> to) {
  std::vector<size_t> places;
  size_t end = text.size();
  // An empty search text would match everywhere, so it leaves the text as it is. The second
  // condition keeps the subtraction below from wrapping.
  while (!from.empty() && end >= from.size()) {
    // The match must finish at or before the last one found, so matches never overlap and the
    // rightmost wins: with "aa" replaced in "aaa", the first "a" stays.
    const size_t place = text.rfind(from, end - from.size());
    if (place == TView<C>::npos) break;
    places.push_back(place);
    end = place;
  }
  TText<C> result;
  // An upper bound, as the replaced parts aren't subtracted.
  result.reserve(text.size() + places.size() * to.size());
  size_t start = 0;
  for (auto place = places.rbegin(); place != places.rend(); ++place) {
    result.append(text, start, *place - start).append(to);
    start = *place + from.size();
  }
  return result.append(text, start);
}

template <typename C>
void TrimSpaces(TText<C>& text) {
  // In a text of spaces alone the search gives npos, and npos + 1 wraps to 0, so everything is
  // erased. Tabs and no-break spaces stay.
  text.erase(text.find_last_not_of(C(' ')) + 1);
  text.erase(0, text.find_first_not_of(C(' ')));
}

template <typename C>
void TrimAtNul(TText<C>& text) {
  // Without a NUL, find gives npos and the minimum keeps the full length.
  text.resize(std::min(text.size(), text.find(C(0))));
}

// The system answers 1, 2 or 3 with CSTR_EQUAL as 2; this makes it -1, 0 or 1.
int Sign(int comparison) { return comparison - CSTR_EQUAL; }

template <typename TTest>
bool AnyWord(std::u16string_view text, TTest test) {
  // Two separators in a row, or one at the end, yield an empty word, so a test must accept empty
  // text.
  for (size_t start = 0;;) {
    const size_t end = std::min(text.size(), text.find_first_of(u" '-\u2019", start));
    if (test(text.substr(start, end - start))) return true;
    if (end == text.size()) return false;
    start = end + 1;
  }
}

}  // namespace

int CharPosA(std::string_view text, char c) { return Position<char>(text.find(c)); }
int CharPosW(std::u16string_view text, char16_t c) { return Position<char16_t>(text.find(c)); }
// The part comes first, unlike in CharPosA. An empty part counts as not found, though find would
// report index 0.
int PosA(std::string_view part, std::string_view text) { return part.empty() ? 0 : Position<char>(text.find(part)); }
int PosW(std::u16string_view part, std::u16string_view text) {
  return part.empty() ? 0 : Position<char16_t>(text.find(part));
}

std::string RemoveCharA(std::string_view text, char c) { return Without(text, c); }
std::u16string RemoveCharW(std::u16string_view text, char16_t c) { return Without(text, c); }
std::string ReplaceCharA(std::string_view text, char from, char to) { return Replaced(text, from, to); }
std::u16string ReplaceCharW(std::u16string_view text, char16_t from, char16_t to) { return Replaced(text, from, to); }
std::string ReplaceTextA(std::string_view text, std::string_view from, std::string_view to) {
  return ReplaceAll(text, from, to);
}
std::u16string ReplaceTextW(std::u16string_view text, std::u16string_view from, std::u16string_view to) {
  return ReplaceAll(text, from, to);
}

// A negative count gives an empty text, one beyond the end the whole text.
std::string LeftStrA(std::string_view text, int count) {
  return std::string(text.substr(0, static_cast<size_t>(std::max(count, 0))));
}
std::u16string LeftStrW(std::u16string_view text, int count) {
  return std::u16string(text.substr(0, static_cast<size_t>(std::max(count, 0))));
}
// Position 2 of "abc" gives "bc", and anything below 1 counts as 1. The minimum is needed because
// substr throws when it starts past the end.
std::string CopyFromA(std::string_view text, int position) {
  return std::string(text.substr(std::min(text.size(), static_cast<size_t>(std::max(position, 1) - 1))));
}
std::u16string CopyFromW(std::u16string_view text, int position) {
  return std::u16string(text.substr(std::min(text.size(), static_cast<size_t>(std::max(position, 1) - 1))));
}
char LastCharA(std::string_view text) { return text.empty() ? '\0' : text.back(); }
char16_t LastCharW(std::u16string_view text) { return text.empty() ? u'\0' : text.back(); }

void TrimSpacesA(std::string& text) { TrimSpaces(text); }
void TrimSpacesW(std::u16string& text) { TrimSpaces(text); }
void TrimAtNulA(std::string& text) { TrimAtNul(text); }
void TrimAtNulW(std::u16string& text) { TrimAtNul(text); }

// Leading spaces are skipped, but anything left after the number, even a space, gives the
// fallback, as do empty text and overflow.
int StrToIntDef(std::string_view text, int fallback) {
  text.remove_prefix(std::min(text.size(), text.find_first_not_of(' ')));
  // from_chars refuses a plus sign, so it is dropped here. In "+-5" it stays, which makes the
  // conversion fail instead of giving -5.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  int value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return error == std::errc() && end == text.data() + text.size() ? value : fallback;
}

int StrToIntDefW(std::u16string_view text, int fallback) { return StrToIntDef(WideToUtf8(text), fallback); }

char UpCaseAsciiChar(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 0x20) : c; }
char LowCaseAsciiChar(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 0x20) : c; }

std::string LowerCaseAsciiA(std::string_view text) {
  std::string result(text);
  std::transform(result.begin(), result.end(), result.begin(), LowCaseAsciiChar);
  return result;
}

std::string UpperCaseAsciiA(std::string_view text) {
  std::string result(text);
  std::transform(result.begin(), result.end(), result.begin(), UpCaseAsciiChar);
  return result;
}

char16_t UpCaseCharW(char16_t c) {
  if (c == u'ΐ' || c == u'ΰ') return c == u'ΐ' ? u'Ϊ' : u'Ϋ';  // among capitals, the only ones there are
  return LCMapCharW(SortLocale, LCMAP_UPPERCASE, c);
}
char16_t LowerCaseCharW(char16_t c) { return LCMapCharW(SortLocale, LCMAP_LOWERCASE, c); }
// Lower case means having a different capital, so digits and signs are neither lower nor upper.
bool IsLowerCaseCharW(char16_t c) { return UpCaseCharW(c) != c; }
bool IsUpperCaseCharW(char16_t c) { return LowerCaseCharW(c) != c; }
char16_t StripDiacriticW(char16_t c) { return FoldToBaseLetter(c); }

std::u16string LowerCaseW(std::u16string_view text) { return LCMapStringW(SortLocale, LCMAP_LOWERCASE, text); }
std::u16string UpperCaseW(std::u16string_view text) { return LCMapStringW(SortLocale, LCMAP_UPPERCASE, text); }
std::string LowerCaseA(std::string_view text) { return WideToUtf8(LowerCaseW(Utf8ToWide(text))); }
std::string UpperCaseA(std::string_view text) { return WideToUtf8(UpperCaseW(Utf8ToWide(text))); }
// Also true of empty text and of "123", as it only looks for a capital.
bool IsAllLowerW(std::u16string_view text) { return std::none_of(text.begin(), text.end(), IsUpperCaseCharW); }
bool IsAllUpperW(std::u16string_view text) { return std::none_of(text.begin(), text.end(), IsLowerCaseCharW); }

// The first character need only not be lower case, so "1er" passes as well as "Paris".
bool IsCapitalizedWordW(std::u16string_view word) {
  return !word.empty() && !IsLowerCaseCharW(word[0]) && IsAllLowerW(word.substr(1));
}

// True of "MHz" (two capitals) and "eBook" (one, after a small first letter); false of "Paris" and
// "USA".
bool IsMixedCaseWordW(std::u16string_view word) {
  const auto upper = std::count_if(word.begin(), word.end(), IsUpperCaseCharW);
  return upper > 0 && !IsAllUpperW(word) && (upper > 1 || IsLowerCaseCharW(word[0]));
}

bool HasCapitalizedWordW(std::u16string_view text) { return AnyWord(text, IsCapitalizedWordW); }
bool HasMixedCaseWordW(std::u16string_view text) { return AnyWord(text, IsMixedCaseWordW); }

int CompareStrAsciiNoCase(std::string_view a, std::string_view b) {
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
    // The casts make bytes from 0x80 up sort after ASCII, whether or not char is signed.
    const int difference = static_cast<uint8_t>(UpCaseAsciiChar(a[i])) - static_cast<uint8_t>(UpCaseAsciiChar(b[i]));
    if (difference != 0) return difference;
  }
  return static_cast<int>(a.size()) - static_cast<int>(b.size());
}

bool SameTextAscii(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareStrAsciiNoCase(a, b) == 0;
}

// Capitals are made under the fixed language 0x0409, so the order, by code unit, doesn't depend on
// SortLocale.
int CompareOrdinalW(std::u16string_view a, std::u16string_view b, bool ignoreCase) {
  if (!ignoreCase) return a.compare(b);
  return LCMapStringW(0x0409, LCMAP_UPPERCASE, a).compare(LCMapStringW(0x0409, LCMAP_UPPERCASE, b));
}

// SORT_STRINGSORT gives hyphens and apostrophes the weight of other signs; by default they hardly
// count.
int CompareStrLocaleW(std::u16string_view a, std::u16string_view b) {
  return Sign(CompareStringW(SortLocale, SORT_STRINGSORT, a, b));
}
int CompareTextW(std::u16string_view a, std::u16string_view b) {
  return Sign(CompareStringW(SortLocale, SORT_STRINGSORT | NORM_IGNORECASE, a, b));
}
int CompareStrLocale(std::string_view a, std::string_view b) { return CompareStrLocaleW(Utf8ToWide(a), Utf8ToWide(b)); }
int CompareStrLocaleNoCase(std::string_view a, std::string_view b) {
  return CompareTextW(Utf8ToWide(a), Utf8ToWide(b));
}
