// Comparison, case and kinds of characters, by ICU's rules.
#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/uloc.h>
#include <unicode/unorm2.h>

#include <map>
#include <memory>

#include "platform/Accents.h"
#include "platform/Nls.h"
#include "platform/nls/Locale.h"

namespace {

// Turkish and Azeri pair the dotted letters with each other, and so the dotless ones.
bool HasDottedCapitalI(LCID locale) { return PRIMARYLANGID(locale) == 0x1F || PRIMARYLANGID(locale) == 0x2C; }

// A user's language also serves for the program's own words, for names and addresses, in which "I" and "i" are a pair.
// Only a text that is known to be Turkish has Turkish pairs.
LCID WithPlainPairs(LCID locale) {
  // A concrete id passes through, so 0x041F keeps its Turkish pairs. Only the user's default is
  // replaced, and only when that default is Turkish or Azeri.
  if (locale != LOCALE_USER_DEFAULT) return locale;
  return HasDottedCapitalI(GetUserDefaultLCID()) ? 0x0409 : GetUserDefaultLCID();
}

// Making a collator is slow, using it is not: one for each language and strength, kept per thread.
const UCollator* GetCollator(LCID locale, DWORD flags) {
  // The map owns the collators, so they are closed when their thread ends.
  struct TClose {
    void operator()(UCollator* collator) const { ucol_close(collator); }
  };
  thread_local std::map<std::pair<LCID, DWORD>, std::unique_ptr<UCollator, TClose>> collators;
  // The id of all ones makes the first ordinary call miss this shortcut, while last is still null.
  thread_local std::pair<LCID, DWORD> lastKey{~0u, 0};
  thread_local const UCollator* last = nullptr;
  // Other flags, such as SORT_STRINGSORT, do not change the collator and stay out of the key. The
  // locale goes in as given, because WithPlainPairs treats the default differently from the same
  // language named outright.
  const std::pair key(locale, flags & (NORM_IGNORECASE | NORM_IGNORENONSPACE));
  if (key == lastKey) return last;
  // If opening fails, the empty entry stays and lastKey is untouched, so the next call tries
  // again.
  auto& collator = collators[key];
  if (!collator) {
    UErrorCode error = U_ZERO_ERROR;
    collator.reset(ucol_open(IcuLocale(WithPlainPairs(locale)).c_str(), &error));
    if (!collator) return nullptr;
    const bool noCase = (flags & NORM_IGNORECASE) != 0, noMarks = (flags & NORM_IGNORENONSPACE) != 0;
    // Primary strength sees only base letters, secondary adds marks, tertiary adds case.
    ucol_setStrength(collator.get(), noMarks ? UCOL_PRIMARY : noCase ? UCOL_SECONDARY : UCOL_TERTIARY);
    // Primary strength drops case along with the marks. The case level brings it back, so "é"
    // equals "e" but "E" does not.
    if (noMarks && !noCase) ucol_setAttribute(collator.get(), UCOL_CASE_LEVEL, UCOL_ON, &error);
  }
  lastKey = key;
  return last = collator.get();
}

// Maps one unit to one unit. The Turkish pairs come first, since the ASCII branch would turn "i"
// into "I".
char16_t MapUnit(bool dotted, bool upper, char16_t c) {
  if (dotted && upper && c == 'i') return 0x130;
  if (dotted && !upper && c == 'I') return 0x131;
  if (c < 0x80) {
    if (upper) return c >= 'a' && c <= 'z' ? c - 0x20 : c;
    return c >= 'A' && c <= 'Z' ? c + 0x20 : c;
  }
  // Full case mapping would give "i" and a combining dot, which do not fit in one unit.
  if (!upper && c == 0x130) return 'i';
  if (c == u'µ') return c;  // "micro" has no capital: "5 µg" would become megagrams
  // The usual capital form "SS" would need two units.
  if (upper && c == u'ß') return u'ẞ';
  const UChar32 mapped = upper ? u_toupper(c) : u_tolower(c);
  return mapped < 0x10000 ? static_cast<char16_t>(mapped) : c;
}

constexpr std::u16string_view WordJoints = u"-'\u2010\u2011\u2019";

std::u16string WithoutJoints(std::u16string_view text) {
  std::u16string letters(text);
  std::erase_if(letters, [](char16_t c) { return WordJoints.find(c) != WordJoints.npos; });
  return letters;
}

}  // namespace

// Sorts words as if hyphens and apostrophes were absent, so "co-op" lands beside "coop". Setting
// SORT_STRINGSORT in the inner calls ends the recursion.
int CompareStringW(LCID locale, DWORD flags, std::u16string_view a, std::u16string_view b) {
  const auto joined = [](std::u16string_view text) { return text.find_first_of(WordJoints) != text.npos; };
  if (!(flags & SORT_STRINGSORT) && (joined(a) || joined(b))) {
    flags |= SORT_STRINGSORT;
    const int order = CompareStringW(locale, flags, WithoutJoints(a), WithoutJoints(b));
    // The joints decide only a tie. The arguments are swapped because a hyphen sorts before
    // letters: "co-op" would precede "coop", and swapping puts the plain word first.
    return order != CSTR_EQUAL ? order : CompareStringW(locale, flags, b, a);  // "coop", "co-op"
  }
  const UCollator* collator = GetCollator(locale, flags);
  // Without a collator the order is that of the code units, and case and marks count whatever the
  // flags say.
  if (collator == nullptr) return a < b ? CSTR_LESS_THAN : a == b ? CSTR_EQUAL : CSTR_GREATER_THAN;
  const int order =
      ucol_strcoll(collator, a.data(), static_cast<int32_t>(a.size()), b.data(), static_cast<int32_t>(b.size()));
  // ICU answers -1, 0 or 1, which moves CSTR_EQUAL to its neighbours for less and greater.
  return CSTR_EQUAL + order;
}

char16_t LCMapCharW(LCID locale, DWORD flags, char16_t c) {
  return MapUnit(HasDottedCapitalI(locale), (flags & LCMAP_UPPERCASE) != 0, c);
}

// The length never changes. Letters beyond U+FFFF are mapped as pairs: D801 DC28 becomes D801 DC00
// in upper case.
std::u16string LCMapStringW(LCID locale, DWORD flags, std::u16string_view text) {
  std::u16string result(text);
  const bool upper = (flags & LCMAP_UPPERCASE) != 0, dotted = HasDottedCapitalI(locale);
  for (size_t i = 0; i < result.size(); ++i) {
    if ((result[i] & 0xFC00) == 0xD800 && i + 1 < result.size()) {
      UChar32 code = U16_GET_SUPPLEMENTARY(result[i], result[i + 1]);
      code = upper ? u_toupper(code) : u_tolower(code);
      if (code >= 0x10000) {
        result[i] = U16_LEAD(code);
        result[i + 1] = U16_TRAIL(code);
      }
      ++i;
    } else {
      result[i] = MapUnit(dotted, upper, result[i]);
    }
  }
  return result;
}

// Marks count as letters: they belong to the word that they stand in.
bool IsCharAlphaW(char16_t c) {
  // Setting bit 0x20 folds capitals onto small letters; "@" becomes 0x60 and "[" becomes 0x7B,
  // both just outside the range.
  if (c < 0x80) return (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
  return (U_GET_GC_MASK(c) & (U_GC_L_MASK | U_GC_M_MASK)) != 0;
}

bool IsCharAlphaNumericW(char16_t c) {
  if (c < 0x80) return IsCharAlphaW(c) || (c >= '0' && c <= '9');
  const bool isSign = (U_GET_GC_MASK(c) & U_GC_NO_MASK) != 0 && c >= 0x20A0;  // "crue①", but not "CO₂"
  return !isSign && (U_GET_GC_MASK(c) & (U_GC_L_MASK | U_GC_M_MASK | U_GC_N_MASK)) != 0;
}

// Takes the first unit of the full canonical decomposition, so "ế" gives "e" in one step. A letter
// without one, such as "ø", comes back unchanged.
char16_t FoldToBaseLetter(char16_t c) {
  if (c < 0xC0) return c;
  UErrorCode error = U_ZERO_ERROR;
  UChar decomposed[8];
  const int32_t length = unorm2_getDecomposition(unorm2_getNFDInstance(&error), c, decomposed, 8, &error);
  return U_SUCCESS(error) && length > 0 && !U16_IS_SURROGATE(decomposed[0]) ? decomposed[0] : c;
}

// Gives 0 when the two have no single composed unit: "e" with U+0301 gives "é", but "q" with
// U+0301 stays two units.
char16_t JoinAccent(char16_t letter, char16_t accent) {
  UErrorCode error = U_ZERO_ERROR;
  const UChar apart[] = {letter, accent};
  UChar joined[4];
  const int32_t length = unorm2_normalize(unorm2_getNFCInstance(&error), apart, 2, joined, 4, &error);
  return U_SUCCESS(error) && length == 1 ? joined[0] : 0;
}

// Needs at < text.size(). Returns the composed letter and the position after what it used; an
// accent that does not join is left for the next read.
std::pair<char16_t, size_t> ReadWithAccents(std::u16string_view text, size_t at) {
  char16_t c = text[at++];
  for (; at < text.size() && IsAccent(text[at]); at++) {
    const char16_t joined = JoinAccent(c, text[at]);
    if (!joined) break;
    c = joined;
  }
  return {c, at};
}

std::u16string WithJoinedAccents(std::u16string_view text) {
  std::u16string joined;
  for (size_t at = 0; at < text.size();) {
    const auto [c, end] = ReadWithAccents(text, at);
    joined += c;
    at = end;
  }
  return joined;
}
