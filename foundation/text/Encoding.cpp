/*
 * Converts text between encodings by way of the system's conversion calls, and translates language
 * numbers into tags, code pages and character sets. A language number passes through its code page
 * to reach its character set. Tags are looked up in a table of its own first and then left to the
 * system, and the way back from number to tag checks itself against that lookup. The sorting
 * language is shared state: pushing saves the current one on a stack and popping brings it back,
 * so the two calls must come in pairs.
 */
#include "foundation/text/Encoding.h"

#include <algorithm>
#include <map>
#include <vector>

#include "foundation/text/Text.h"
#include "platform/LanguageTags.h"
#include "platform/Nls.h"

// This and the next two are read once, at start-up; nothing here follows a later change of the
// system's settings.
LCID UserLocale = GetUserDefaultLCID();
unsigned UserAnsiCodePage = GetACP();
int UserCharset = CharsetFromCodePage(GetACP());
// Holds the user's default until the first PushSortLocale, and again after the last matching
// PopSortLocale.
LCID SortLocale = LOCALE_USER_DEFAULT;

namespace {

// A static inside a function exists from its first use on, so the stack is ready even for a push
// during start-up.
std::vector<LCID>& SortLocales() {
  static std::vector<LCID> saved;
  return saved;
}

// A language without its country stands for the first one.
LCID Complete(LCID locale) { return locale < 0x400 ? locale + 0x400 : locale; }

// Tag points into a string literal, so it stays valid for the whole run.
struct TLangTag {
  std::string_view Tag;
  LCID Locale;
};

// Names that old files have; those that everybody uses are the system's business. By tag, in ascending order.
constexpr TLangTag LangTags[] = {
    {"af-ZA", 0x0436},      {"am-ET", 0x045E},      {"ar-AE", 0x3801},      {"ar-BH", 0x3C01},
    {"ar-DZ", 0x1401},      {"ar-EG", 0x0C01},      {"ar-IQ", 0x0801},      {"ar-JO", 0x2C01},
    {"ar-KW", 0x3401},      {"ar-LB", 0x3001},      {"ar-LY", 0x1001},      {"ar-MA", 0x1801},
    {"ar-OM", 0x2001},      {"ar-QA", 0x4001},      {"ar-SA", 0x0401},      {"ar-SY", 0x2801},
    {"ar-TN", 0x1C01},      {"ar-YE", 0x2401},      {"as-IN", 0x044D},      {"az-AZ-Cyrl", 0x082C},
    {"az-AZ-Latn", 0x042C}, {"be-BY", 0x0423},      {"ber-DZ", 0x085F},     {"bg-BG", 0x0402},
    {"bn-IN", 0x0445},      {"bo-BT", 0x0851},      {"bo-CN", 0x0451},      {"ca-AD", 0x0403},
    {"cs-CZ", 0x0405},      {"cy-GB", 0x0452},      {"da-DK", 0x0406},      {"de-AT", 0x0C07},
    {"de-CH", 0x0807},      {"de-DE", 0x0407},      {"de-LI", 0x1407},      {"de-LU", 0x1007},
    {"div-MV", 0x0465},     {"el-GR", 0x0408},      {"en-AU", 0x0C09},      {"en-BZ", 0x2809},
    {"en-CA", 0x1009},      {"en-CB", 0x2409},      {"en-GB", 0x0809},      {"en-IE", 0x1809},
    {"en-IN", 0x4009},      {"en-JA", 0x2009},      {"en-MY", 0x4409},      {"en-NZ", 0x1409},
    {"en-PH", 0x3409},      {"en-SG", 0x4809},      {"en-TT", 0x2C09},      {"en-US", 0x0409},
    {"en-ZA", 0x1C09},      {"en-ZW", 0x3009},      {"es-AR", 0x2C0A},      {"es-BO", 0x400A},
    {"es-CL", 0x340A},      {"es-CO", 0x240A},      {"es-CR", 0x140A},      {"es-DO", 0x1C0A},
    {"es-EC", 0x300A},      {"es-ES", 0x0C0A},      {"es-ES-ts", 0x040A},   {"es-GT", 0x100A},
    {"es-HN", 0x480A},      {"es-MX", 0x080A},      {"es-NI", 0x4C0A},      {"es-PA", 0x180A},
    {"es-PE", 0x280A},      {"es-PR", 0x500A},      {"es-PY", 0x3C0A},      {"es-SV", 0x440A},
    {"es-UR", 0x380A},      {"es-US", 0x540A},      {"es-VE", 0x200A},      {"et-EE", 0x0425},
    {"eu-ES", 0x042D},      {"fa-IR", 0x0429},      {"fi-FI", 0x040B},      {"fil-PH", 0x0464},
    {"fo-FO", 0x0438},      {"fr-BE", 0x080C},      {"fr-CA", 0x0C0C},      {"fr-CH", 0x100C},
    {"fr-FR", 0x040C},      {"fr-LU", 0x140C},      {"fr-MC", 0x180C},      {"fy-NL", 0x0462},
    {"ga-IE", 0x083C},      {"gl-ES", 0x0456},      {"gu-IN", 0x0447},      {"ha-NG-Latn", 0x0468},
    {"he-IL", 0x040D},      {"hi-IN", 0x0439},      {"hr-BA", 0x101A},      {"hr-HR", 0x041A},
    {"hu-HU", 0x040E},      {"hy-AM", 0x042B},      {"id-ID", 0x0421},      {"ii-CN", 0x0478},
    {"is-IS", 0x040F},      {"it-CH", 0x0810},      {"it-IT", 0x0410},      {"iu-CA-Cans", 0x045D},
    {"ja-JP", 0x0411},      {"ka-GE", 0x0437},      {"kk-KZ", 0x043F},      {"km-KH", 0x0453},
    {"kn-IN", 0x044B},      {"ko-KR", 0x0412},      {"kok-IN", 0x0457},     {"ky-KG", 0x0440},
    {"la-Latn", 0x0476},    {"lo-LA", 0x0454},      {"lt-LT", 0x0427},      {"lv-LV", 0x0426},
    {"mi-NZ", 0x0481},      {"mk-MK", 0x042F},      {"ml-IN", 0x044C},      {"mr-IN", 0x044E},
    {"ms-BN", 0x083E},      {"ms-MY", 0x043E},      {"mt-MT", 0x043A},      {"nb-NO", 0x0414},
    {"ne-NP", 0x0461},      {"nl-BE", 0x0813},      {"nl-NL", 0x0413},      {"nn-NO", 0x0814},
    {"or-IN", 0x0448},      {"pa-IN", 0x0446},      {"pl-PL", 0x0415},      {"ps-AF", 0x0463},
    {"pt-BR", 0x0416},      {"pt-PT", 0x0816},      {"quz-BO", 0x046B},     {"quz-EC", 0x086B},
    {"quz-PE", 0x0C6B},     {"ro-RO", 0x0418},      {"ru-RU", 0x0419},      {"sa-IN", 0x044F},
    {"si-LK", 0x045B},      {"sk-SK", 0x041B},      {"sl-SI", 0x0424},      {"sq-AL", 0x041C},
    {"sr-SP-Cyrl", 0x0C1A}, {"sr-SP-Latn", 0x081A}, {"sv-FI", 0x081D},      {"sv-SE", 0x041D},
    {"sw-KE", 0x0441},      {"syr-SY", 0x045A},     {"ta-IN", 0x0449},      {"te-IN", 0x044A},
    {"tg-TJ-Cyrl", 0x0428}, {"th-TH", 0x041E},      {"tk-TM", 0x0442},      {"tn-ZA", 0x0432},
    {"tr-IN", 0x0820},      {"tr-TR", 0x041F},      {"tt-RU", 0x0444},      {"ug-CN", 0x0480},
    {"uk-UA", 0x0422},      {"ur-PK", 0x0420},      {"uz-UZ-Cyrl", 0x0843}, {"uz-UZ-Latn", 0x0443},
    {"vi-VN", 0x042A},      {"xh-ZA", 0x0434},      {"yo-NG", 0x046A},      {"zh-CN", 0x0804},
    {"zh-HK", 0x0C04},      {"zh-MO", 0x1404},      {"zh-SG", 0x1004},      {"zh-TW", 0x0404},
    {"zu-ZA", 0x0435},
};

// First and Last both belong to the range. Class counts from code page 1249, so 3 means 1252 and 5
// means 1254.
struct TScriptRange {
  uint16_t First, Last;
  uint8_t Class;
};

// The ranges are in the order of their first characters.
constexpr TScriptRange Scripts[] = {
    {0, 255, 3},     {256, 256, 8},   {257, 257, 8},   {258, 263, 1},   {268, 271, 1},   {272, 272, 3},
    {273, 273, 1},   {274, 274, 8},   {275, 275, 8},   {278, 278, 8},   {279, 279, 8},   {280, 283, 1},
    {286, 286, 5},   {287, 287, 5},   {290, 290, 8},   {291, 291, 8},   {298, 298, 8},   {299, 299, 8},
    {302, 302, 8},   {303, 303, 8},   {304, 304, 5},   {305, 305, 5},   {310, 310, 8},   {311, 311, 8},
    {313, 313, 1},   {314, 314, 1},   {315, 315, 8},   {316, 316, 8},   {317, 317, 1},   {318, 318, 1},
    {321, 324, 1},   {325, 325, 8},   {326, 326, 8},   {327, 327, 1},   {328, 328, 1},   {332, 332, 8},
    {333, 333, 8},   {336, 336, 1},   {337, 337, 1},   {338, 338, 3},   {339, 339, 3},   {340, 340, 1},
    {341, 341, 1},   {342, 342, 8},   {343, 343, 8},   {344, 347, 1},   {350, 350, 1},   {351, 351, 1},
    {352, 352, 3},   {353, 353, 3},   {354, 357, 1},   {362, 362, 8},   {363, 363, 8},   {366, 369, 1},
    {370, 370, 8},   {371, 371, 8},   {376, 376, 3},   {377, 380, 1},   {381, 381, 3},   {382, 382, 3},
    {393, 393, 3},   {401, 401, 3},   {402, 402, 3},   {699, 699, 1},   {710, 710, 3},   {711, 711, 1},
    {713, 713, 3},   {714, 714, 3},   {728, 728, 1},   {729, 729, 1},   {730, 730, 3},   {731, 731, 1},
    {732, 732, 3},   {733, 733, 1},   {769, 769, 3},   {771, 771, 5},   {772, 772, 3},   {773, 773, 3},
    {774, 774, 1},   {775, 775, 1},   {776, 776, 3},   {778, 778, 3},   {780, 780, 1},   {781, 781, 4},
    {782, 782, 5},   {807, 807, 3},   {900, 902, 4},   {904, 906, 4},   {908, 908, 4},   {910, 974, 4},
    {1025, 1036, 2}, {1038, 1103, 2}, {1105, 1116, 2}, {1118, 1118, 2}, {1119, 1119, 2}, {1168, 1168, 2},
    {1169, 1169, 2}, {1456, 1475, 6}, {1488, 1514, 6}, {1520, 1524, 6}, {1548, 1548, 7}, {1563, 1563, 7},
    {1567, 1567, 7}, {1569, 1594, 7}, {1600, 1618, 7}, {1657, 1657, 7}, {1662, 1662, 7}, {1670, 1670, 7},
    {1672, 1672, 7}, {1681, 1681, 7}, {1688, 1688, 7}, {1705, 1705, 7}, {1711, 1711, 7}, {1722, 1722, 7},
    {1726, 1726, 7}, {1729, 1729, 7}, {1740, 1740, 7}, {1746, 1746, 7}, {8216, 8216, 3}, {8217, 8217, 3},
    {8220, 8222, 3}, {8230, 8230, 3}, {8364, 8364, 3},
};

// Macintosh Roman from 0x80 on in code page 1252; what that lacks keeps its number.
constexpr uint8_t MacToAnsi[128] = {
    0xC4, 0xC5, 0xC7, 0xC9, 0xD1, 0xD6, 0xDC, 0xE1, 0xE0, 0xE2, 0xE4, 0xE3, 0xE5, 0xE7, 0xE9, 0xE8, 0xEA, 0xEB, 0xED,
    0xEC, 0xEE, 0xEF, 0xF1, 0xF3, 0xF2, 0xF4, 0xF6, 0xF5, 0xFA, 0xF9, 0xFB, 0xFC, 0x86, 0xB0, 0xA2, 0xA3, 0xA7, 0x95,
    0xB6, 0xDF, 0xAE, 0xA9, 0x99, 0xB4, 0xA8, 0xAD, 0xC6, 0xD8, 0xB0, 0xB1, 0xB2, 0xB3, 0xA5, 0xB5, 0xB6, 0xB7, 0xB8,
    0xB9, 0xBA, 0xAA, 0xBA, 0xBD, 0xE6, 0xF8, 0xBF, 0xA1, 0xAC, 0xC3, 0x83, 0xC5, 0xC6, 0xAB, 0xBB, 0x85, 0xA0, 0xC0,
    0xC3, 0xD5, 0x8C, 0x9C, 0x96, 0x97, 0x93, 0x94, 0x91, 0x92, 0xF7, 0xD7, 0xFF, 0x9F, 0xDA, 0xA4, 0x8B, 0x9B, 0xDE,
    0xDF, 0x87, 0xB7, 0x82, 0x84, 0x89, 0xC2, 0xCA, 0xC1, 0xCB, 0xC8, 0xCD, 0xCE, 0xCF, 0xCC, 0xD3, 0xD4, 0xF0, 0xD2,
    0xDA, 0xDB, 0xD9, 0xF5, 0x88, 0x98, 0xAF, 0xF9, 0xFA, 0xFB, 0xB8, 0xFD, 0xFE, 0xFF,
};

}  // namespace

std::string WideToUtf8(std::u16string_view text) { return WideCharToMultiByte(CP_UTF8, text); }
std::u16string Utf8ToWide(std::string_view text) { return MultiByteToWideChar(CP_UTF8, text); }

void AppendUtf16(std::u16string& text, char32_t code) {
  if (code >= 0x10000) {
    // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 that a surrogate pair leaves out.
    // For U+1F600 the shift gives 0x7D and the first half 0xD83D; the low ten bits, 0x200, give
    // the second half, 0xDE00. The code must not exceed 0x10FFFF.
    text += static_cast<char16_t>(0xD7C0 + (code >> 10));
    text += static_cast<char16_t>(0xDC00 | (code & 0x3FF));
  } else {
    text += static_cast<char16_t>(code);
  }
}

// Goes through UTF-16, so a lone surrogate half is treated here just as in WideToUtf8.
void AppendUtf8(std::string& text, char32_t code) {
  std::u16string wide;
  AppendUtf16(wide, code);
  text += WideToUtf8(wide);
}

std::u16string CodePageToWide(std::string_view text, unsigned codePage) { return MultiByteToWideChar(codePage, text); }
std::string WideToCodePage(std::u16string_view text, unsigned codePage) { return WideCharToMultiByte(codePage, text); }
std::string WideToAnsi(std::u16string_view text) { return WideCharToMultiByte(UserAnsiCodePage, text); }

bool HasHighBytes(std::string_view text) {
  // Where char is signed, bytes from 0x80 on are negative and would never compare as high without
  // the cast.
  return std::any_of(text.begin(), text.end(), [](char c) { return static_cast<uint8_t>(c) >= 0x80; });
}

std::string AddUtf8Bom(std::string_view text) {
  // Plain ASCII reads the same in UTF-8 and in the usual code pages, so it needs no mark.
  std::string result(HasHighBytes(text) ? "\xEF\xBB\xBF" : "");
  return result += text;
}

std::u16string StripAccelerators(std::u16string_view caption) {
  std::u16string result;
  for (size_t i = 0; i < caption.size(); ++i) {
    // Skips the "&" and lets the next character through unseen, which is how the second "&" of
    // "&&" survives. A lone "&" at the very end is dropped.
    if (caption[i] == '&' && ++i == caption.size()) break;
    result += caption[i];
  }
  return result;
}

std::string MacRomanToAnsi(std::string_view text) {
  std::string result(text);
  for (char& c : result) {
    // Bytes below 0x80 are the same in both sets. The others give an index from 0 to 127, within
    // the table, and each byte is replaced by one byte, so the length stays. The cast keeps a
    // negative char from becoming a wrong index.
    if (const uint8_t byte = static_cast<uint8_t>(c); byte >= 0x80) c = static_cast<char>(MacToAnsi[byte - 0x80]);
  }
  return result;
}

void PushSortLocale(LCID locale) {
  // The old value must be saved before it is replaced, also when both are equal, because each pop
  // takes one entry off.
  SortLocales().push_back(SortLocale);
  // Nothing, Latin, and numbers beyond the languages sort as English does.
  const LANGID primary = PRIMARYLANGID(locale);
  // Zero is caught first because Complete would make it 0x400, the user's default, and not
  // English. A bare language is filled up: 0x0C becomes 0x040C.
  SortLocale = locale == 0 || primary == 0x76 || primary > 0x92 ? 0x0409 : Complete(locale);
}

// Needs an earlier push that has not been popped; the stack is not checked for being empty.
// TSortLocaleScope keeps the pair together even when an exception leaves the block.
void PopSortLocale() {
  SortLocale = SortLocales().back();
  SortLocales().pop_back();
}

unsigned LocaleAnsiCodePage(LCID locale) {
  // Each thread has its own map, so no lock is needed.
  thread_local std::map<LCID, unsigned> pages;  // whoever types at thousands of places asks for each
  // A new entry starts at 0, which means not yet asked. The key is the number as given, so 0x0C
  // and 0x040C have separate entries, though Complete makes them ask the same question. The
  // reference lets the answer be stored without a second search.
  unsigned& page = pages[locale];
  if (page == 0)
    page = static_cast<unsigned>(StrToIntDefW(GetLocaleInfoW(Complete(locale), LOCALE_IDEFAULTANSICODEPAGE), 1252));
  return page;
}

int LocaleCharset(LCID locale, bool fallback) {
  const int charset = CharsetFromCodePage(LocaleAnsiCodePage(locale));
  // Character set 0 is the Western one. With fallback it gives way to that of the system's code
  // page, so on a Russian system a French locale gets the Cyrillic set; without fallback it stays
  // 0.
  return charset == 0 && fallback ? CharsetFromCodePage(GetACP()) : charset;
}

unsigned CharsetCodePage(int charset) {
  // Page 0 means that the character set is not known.
  const unsigned page = CodePageFromCharset(charset);
  return page != 0 ? page : UserAnsiCodePage;
}

// Tries digits, then the table, then the system. The comparison heeds case, so "fr-fr" misses the
// table and is left to the system.
LCID LangTagToLcid(std::string_view tag) {
  if (tag.empty()) return 0;
  // Decimal digits: "1036" gives 0x040C. Text that starts with a digit but is no number gives 0.
  if (tag[0] >= '0' && tag[0] <= '9') return static_cast<LCID>(StrToIntDef(tag, 0));
  // A binary search, so the table must stay sorted by the bytes of its tags; an entry out of place
  // may not be found.
  const auto entry = std::lower_bound(std::begin(LangTags), std::end(LangTags), tag,
                                      [](const TLangTag& a, std::string_view b) { return a.Tag < b; });
  // The search stops at the first tag that is not less than the one sought, which may be another
  // tag or the end.
  if (entry != std::end(LangTags) && entry->Tag == tag) return entry->Locale;
  return LocaleNameToLCID(tag);
}

std::string LcidToLangTag(LCID locale) {
  const std::string tag = LCIDToLocaleName(locale);
  // The system's name is used only if LangTagToLcid turns it back into the same number; otherwise
  // a tag written to a file could be read as another language.
  if (!tag.empty() && LangTagToLcid(tag) == locale) return tag;
  // The table is sorted by tag and not by number, so this goes through it from the start. A number
  // it lacks comes out in digits, 1036 as "1036", which LangTagToLcid reads back.
  const auto entry = std::ranges::find(LangTags, locale, &TLangTag::Locale);
  return entry != std::end(LangTags) ? std::string(entry->Tag) : std::to_string(locale);
}

int CharScriptClass(char32_t code) {
  // Finds the first range that starts beyond the code; only the one before it can hold the code.
  // This works because the ranges are sorted and don't overlap.
  const auto next = std::upper_bound(std::begin(Scripts), std::end(Scripts), code,
                                     [](char32_t c, const TScriptRange& range) { return c < range.First; });
  if (next == std::begin(Scripts)) return 0;
  const TScriptRange& range = *(next - 1);
  // The code may lie in the gap behind the range: 265 comes after 258 to 263 and before 268, so it
  // gives 0. 8221 lies within 8220 to 8222 and gives 3. Whatever is above 8364, the last entry,
  // gives 0.
  return code <= range.Last ? range.Class : 0;
}
