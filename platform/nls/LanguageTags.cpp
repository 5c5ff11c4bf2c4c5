/*
 * Converts between language tags and numeric locale ids by ICU's tables. A tag becomes an ICU name
 * and then a number, with 0 for one that cannot be placed. The way back tries a shortened tag
 * before the full one and returns the first that reads back as the same number, so writing relies
 * on reading.
 */
#include "platform/LanguageTags.h"

#include <unicode/uloc.h>

#include "platform/Nls.h"
#include "platform/nls/Locale.h"

LCID LocaleNameToLCID(std::string_view tag) {
  UErrorCode error = U_ZERO_ERROR;
  char name[ULOC_FULLNAME_CAPACITY], whole[ULOC_FULLNAME_CAPACITY], part[ULOC_COUNTRY_CAPACITY];
  if (uloc_forLanguageTag(std::string(tag).c_str(), name, sizeof name, nullptr, &error) == 0 || U_FAILURE(error))
    return 0;
  if (uloc_getLanguage(name, part, sizeof part, &error) == 0) return 0;  // "x-none", which would be taken for English
  const bool hasCountry = uloc_getCountry(name, part, sizeof part, &error) > 0;
  // ICU may need a country to find a full id: "en" becomes "en_Latn_US".
  if (!hasCountry) uloc_addLikelySubtags(name, whole, sizeof whole, &error);
  if (U_FAILURE(error)) return 0;
  const auto id = static_cast<LCID>(uloc_getLCID(hasCountry ? name : whole));
  constexpr int firstNeutral = 0x1A;  // ids from there on stand for a language in a script, without a country
  if (PRIMARYLANGID(id) == 0 || (SUBLANGID(id) > 0 && SUBLANGID(id) < firstNeutral)) return id;
  const bool isShort = uloc_getLanguage(name, part, sizeof part, &error) == 2;
  // Sublanguage 1 stands in for a missing one, so 0x0C becomes 0x040C. A longer language code with
  // a country gets no such substitute.
  return isShort || !hasCountry ? MAKELANGID(PRIMARYLANGID(id), 1) : 0;
}

std::string LCIDToLocaleName(LCID locale) {
  UErrorCode error = U_ZERO_ERROR;
  char tag[ULOC_FULLNAME_CAPACITY];
  const int32_t length = uloc_toLanguageTag(IcuLocale(locale).c_str(), tag, sizeof tag, true, &error);
  if (U_FAILURE(error) || length == 0) return {};
  const std::string name(tag, static_cast<size_t>(length));
  // Most programs know "zh-CN" and "es", but neither "zh-Hans-CN" nor "es-ES-u-co-trad".
  const size_t second = name.find('-'), third = name.find('-', second + 1);
  std::string brief = name;
  if (name.find("-u-") != std::string::npos) {
    brief.resize(second);
  } else if (third != std::string::npos && third - second == 5) {
    // A distance of 5 means a script of four letters: in "zh-Hans-CN" the hyphens are at 2 and 7,
    // and erasing from 2 leaves "zh-CN".
    brief.erase(second, 5);
  }
  for (const std::string& each : {brief, name}) {
    if (LocaleNameToLCID(each) == locale) return each;
  }
  return {};
}
