// Code pages. Those with one byte a character get two tables, built from ICU's converter when first needed; those with
// two go through the converter each time.
#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>
#include <unicode/unorm2.h>

#include <array>
#include <map>
#include <memory>
#include <mutex>

#include "platform/Nls.h"
#include "platform/nls/Utf8.h"

namespace {

// Converts between UTF-16 and code pages, and relates code pages to font charsets. Both
// conversions first resolve pseudo pages, then try UTF-8, the single-byte tables and the
// double-byte converters in that order; a page found nowhere gives an empty string. Tables are
// built once under a lock and shared by later calls, while each double-byte call opens a converter
// of its own. Outside UTF-8, bytes without meaning become the character of the same number, and a
// character the page lacks is, as a rule, replaced by a similar one or a question mark.
struct TPageName {
  UINT Page;
  const char* Converter;
};

// Being listed here or in the next table is what makes a page valid. The names are ICU's, and the
// choice of table decides between lookup and converter.
constexpr TPageName SingleBytePages[] = {
    {437, "ibm-437"},         {720, "ibm-720"},          {737, "ibm-737"},
    {775, "ibm-775"},         {850, "ibm-850"},          {852, "ibm-852"},
    {855, "ibm-855"},         {857, "ibm-857"},          {858, "ibm-858"},
    {860, "ibm-860"},         {861, "ibm-861"},          {862, "ibm-862"},
    {863, "ibm-863"},         {865, "ibm-865"},          {866, "ibm-866"},
    {869, "ibm-869"},         {874, "windows-874-2000"}, {1250, "ibm-5346"},
    {1251, "ibm-5347"},       {1252, "ibm-5348"},        {1253, "ibm-5349"},
    {1254, "ibm-5350"},       {1255, "ibm-9447"},        {1256, "ibm-9448"},
    {1257, "ibm-9449"},       {1258, "ibm-5354"},        {10000, "macintosh"},
    {10006, "x-mac-greek"},   {10007, "x-mac-cyrillic"}, {10029, "x-mac-centraleurroman"},
    {10081, "x-mac-turkish"}, {20866, "KOI8-R"},         {21866, "KOI8-U"},
    {28591, "ISO-8859-1"},    {28592, "ISO-8859-2"},     {28593, "ISO-8859-3"},
    {28594, "ISO-8859-4"},    {28595, "ISO-8859-5"},     {28596, "ISO-8859-6"},
    {28597, "ISO-8859-7"},    {28598, "ISO-8859-8"},     {28599, "ISO-8859-9"},
    {28603, "ISO-8859-13"},   {28605, "ISO-8859-15"}};
constexpr TPageName DoubleBytePages[] = {
    {932, "ibm-943_P15A-2003"}, {936, "windows-936-2000"}, {949, "windows-949-2000"}, {950, "windows-950-2000"}};

// Taking the table by auto reference keeps its length, so tables of different sizes share this
// search. A null result means the page isn't in that table.
const char* FindConverter(UINT page, const auto& pages) {
  for (const TPageName& entry : pages) {
    if (entry.Page == page) return entry.Converter;
  }
  return nullptr;
}

using TConverter = std::unique_ptr<UConverter, decltype(&ucnv_close)>;
TConverter OpenConverter(const char* name) {
  UErrorCode error = U_ZERO_ERROR;
  return {ucnv_open(name, &error), ucnv_close};
}

// What a person would write in place of a character that a code page lacks; the same character when nothing is near.
char16_t SimilarChar(char16_t c) {
  // These come before the decomposition below because Unicode has none for curly quotes or the
  // long dashes, and for others gives a poorer start: U+2033 would begin with a single prime.
  switch (c) {
    case 0x2010:
    case 0x2011:
    case 0x2012:
    case 0x2013:
    case 0x2014:
    case 0x2212:
      return '-';
    case 0x2018:
    case 0x2019:
    case 0x201B:
    case 0x2032:
      return '\'';
    case 0x201A:
      return ',';
    case 0x201C:
    case 0x201D:
    case 0x201E:
    case 0x201F:
    case 0x2033:
      return '"';
    case 0x2022:
      return 0xB7;
    case 0x2026:
      return '.';
    case 0x2039:
      return '<';
    case 0x203A:
      return '>';
    case 0x2044:
      return '/';
    case 0x202F:
    case 0x2009:
    case 0x200A:
    case 0x2003:
    case 0x2002:
      return ' ';
    default:
      break;
  }
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* normalizer = unorm2_getNFKDInstance(&error);
  UChar decomposed[20];
  const int32_t length = unorm2_getDecomposition(normalizer, c, decomposed, 20, &error);
  // Just the first unit is used, so é gives e and the ligature ﬁ gives f. A decomposition that
  // starts with a space belongs to a free-standing accent, for instance U+00A8, and a blank would
  // be no likeness.
  return U_SUCCESS(error) && length > 0 && decomposed[0] != 0x20 ? decomposed[0] : c;
}

struct TSingleBytePage {
  std::array<char16_t, 256> ToWide;
  // One byte for each UTF-16 unit, so encoding is a single lookup.
  std::array<uint8_t, 0x10000> ToBytes{};  // 0: not there (but for U+0000)

  explicit TSingleBytePage(const char* converterName) {
    const TConverter converter = OpenConverter(converterName);
    for (int byte = 0; byte < 256; ++byte) {
      const char source = static_cast<char>(byte);
      const char* position = &source;
      UErrorCode error = U_ZERO_ERROR;
      const UChar32 code = ucnv_getNextUChar(converter.get(), &position, &source + 1, &error);
      // U+FFFD is the converter's sign for no meaning, and anything from 0x10000 up wouldn't fit
      // the table.
      const bool known = U_SUCCESS(error) && code != 0xFFFD && code < 0x10000;
      // A control character is itself, whatever old tables say.
      const char16_t wide = static_cast<char16_t>(known && byte >= 0x20 && byte != 0x7F ? code : byte);
      ToWide[static_cast<size_t>(byte)] = wide;
      // If two bytes share a character, the lower one is used for encoding. Unknown bytes below
      // 0xA0 go both ways; from 0xA0 on they are only decoded, because the characters of those
      // numbers are real letters and signs that the page lacks.
      if ((known || byte < 0xA0) && ToBytes[wide] == 0) ToBytes[wide] = static_cast<uint8_t>(byte);
    }
  }

  char Encode(char16_t c) const {
    // U+0000 needs its own test, as its entry of 0 otherwise means absent.
    if (c == 0 || ToBytes[c] != 0) return static_cast<char>(ToBytes[c]);
    // SimilarChar returns the same character when it finds nothing; the lookup then gives 0 again
    // and leads to the question mark.
    const uint8_t near = ToBytes[SimilarChar(c)];
    return near != 0 ? static_cast<char>(near) : '?';
  }
};

// Pages are few and stay for good; documents may be read on a worker thread.
const TSingleBytePage* GetSingleBytePage(UINT page) {
  static std::mutex mutex;
  static std::map<UINT, std::unique_ptr<TSingleBytePage>> pages;
  // Held while a table is built too, so two threads can't build the same one. Afterwards the table
  // is read without the lock, which works because it is constant and never removed.
  const std::lock_guard lock(mutex);
  auto& entry = pages[page];
  if (!entry) {
    const char* name = FindConverter(page, SingleBytePages);
    // The empty entry stays in the map, and the next call for this page searches the names again.
    if (name == nullptr) return nullptr;
    entry = std::make_unique<TSingleBytePage>(name);
  }
  return entry.get();
}

// ICU asks this for bytes without a meaning: the character of the same number for each.
void U_CALLCONV KeepUnknownByte(const void*, UConverterToUnicodeArgs* args, const char* bytes, int32_t length,
                                UConverterCallbackReason reason, UErrorCode* error) {
  // Higher reasons report a reset, closing or cloning of the converter and carry no bytes to
  // translate.
  if (reason > UCNV_IRREGULAR) return;
  *error = U_ZERO_ERROR;
  for (int32_t i = 0; i < length; ++i) {
    const UChar unit = static_cast<uint8_t>(bytes[i]);
    ucnv_cbToUWriteUChars(args, &unit, 1, 0, error);
  }
}

std::string EncodeUtf8(std::u16string_view text) {
  std::string result;
  result.reserve(text.size() + text.size() / 8);
  for (size_t i = 0; i < text.size();) {
    if (text[i] < 0x80) {
      result += static_cast<char>(text[i++]);
    } else {
      AppendAsUtf8(result, NextUtf16(text, i));
    }
  }
  return result;
}

std::u16string DecodeUtf8(std::string_view text) {
  std::u16string result(text.size(), 0);  // never more units than bytes
  // Units are written through a pointer into the string, which is cut to length at the end.
  char16_t* end = result.data();
  for (size_t i = 0; i < text.size();) {
    if (static_cast<uint8_t>(text[i]) < 0x80) {
      *end++ = static_cast<char16_t>(text[i++]);
      continue;
    }
    const int32_t code = NextUtf8(text, i);
    // Above the basic plane two surrogates are needed. 0xD7C0 is 0xD800 less 0x40, which takes off
    // the 0x10000: U+1F600 gives 0xD83D and 0xDE00. A negative code, for malformed bytes, adds
    // nothing.
    if (code >= 0x10000) {
      *end++ = static_cast<char16_t>(0xD7C0 + (code >> 10));
      *end++ = static_cast<char16_t>(0xDC00 | (code & 0x3FF));
    } else if (code >= 0) {
      *end++ = static_cast<char16_t>(code);
    }
  }
  result.resize(static_cast<size_t>(end - result.data()));
  return result;
}

// The pseudo pages stand for whatever the system uses, so they must be replaced before a table is
// searched.
UINT ResolvePage(UINT codePage) {
  switch (codePage) {
    case CP_ACP:
      return GetACP();
    case CP_OEMCP:
      return GetOEMCP();
    case CP_MACCP:
      return 10000;
    default:
      return codePage;
  }
}

}  // namespace

// Looks at the lists alone; no converter is opened.
bool IsValidCodePage(UINT codePage) {
  const UINT page = ResolvePage(codePage);
  return page == CP_UTF8 || FindConverter(page, SingleBytePages) || FindConverter(page, DoubleBytePages);
}

std::u16string MultiByteToWideChar(UINT codePage, std::string_view text) {
  const UINT page = ResolvePage(codePage);
  if (page == CP_UTF8) return DecodeUtf8(text);
  if (const TSingleBytePage* table = GetSingleBytePage(page)) {
    std::u16string result(text.size(), 0);
    for (size_t i = 0; i < text.size(); ++i) result[i] = table->ToWide[static_cast<uint8_t>(text[i])];
    return result;
  }
  const char* name = FindConverter(page, DoubleBytePages);
  if (name == nullptr) return {};
  const TConverter converter = OpenConverter(name);
  UErrorCode error = U_ZERO_ERROR;
  // Without this ICU would put U+FFFD for unknown bytes and their values would be lost.
  ucnv_setToUCallBack(converter.get(), KeepUnknownByte, nullptr, nullptr, nullptr, &error);
  // A byte gives at most one unit here; the extra one is for the terminator ICU adds.
  std::u16string result(text.size() + 1, 0);
  const int32_t length = ucnv_toUChars(converter.get(), result.data(), static_cast<int32_t>(result.size()), text.data(),
                                       static_cast<int32_t>(text.size()), &error);
  // On failure the result is empty, not a partial text.
  result.resize(U_SUCCESS(error) ? static_cast<size_t>(length) : 0);
  return result;
}

std::string WideCharToMultiByte(UINT codePage, std::u16string_view text) {
  const UINT page = ResolvePage(codePage);
  if (page == CP_UTF8) return EncodeUtf8(text);
  std::string result;
  result.reserve(text.size());
  if (const TSingleBytePage* table = GetSingleBytePage(page)) {
    for (size_t i = 0; i < text.size();) {
      const char32_t code = NextUtf16(text, i);
      // A surrogate pair is read as one character and yields one question mark, not two.
      result += code < 0x10000 ? table->Encode(static_cast<char16_t>(code)) : '?';
    }
    return result;
  }
  const char* name = FindConverter(page, DoubleBytePages);
  if (name == nullptr) return {};
  const TConverter converter = OpenConverter(name);
  UErrorCode error = U_ZERO_ERROR;
  // ICU would by default write its own substitute. Stopping shows that a character is missing, so
  // a similar one can be tried.
  ucnv_setFromUCallBack(converter.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
  for (size_t i = 0; i < text.size();) {
    const size_t start = i;
    const char32_t code = NextUtf16(text, i);
    // ASCII is the same in these pages and needn't pass through the converter.
    if (code < 0x80) {
      result += static_cast<char>(code);
      continue;
    }
    char bytes[8];
    const auto convert = [&](const char16_t* units, size_t count) {
      // ICU functions return at once when handed an earlier error, so it is cleared for each
      // attempt.
      error = U_ZERO_ERROR;
      const int32_t length =
          ucnv_fromUChars(converter.get(), bytes, sizeof bytes, units, static_cast<int32_t>(count), &error);
      return U_SUCCESS(error) ? length : 0;
    };
    int32_t length = convert(&text[start], i - start);
    // SimilarChar takes a single unit, so pairs go straight to the question mark.
    if (length == 0 && code < 0x10000) {
      const char16_t near = SimilarChar(static_cast<char16_t>(code));
      if (near != code) length = convert(&near, 1);
    }
    // Counterpart of KeepUnknownByte for the range from 0x80 to 0x9F. Lead bytes are excepted,
    // since written alone they would swallow the byte after them: in page 936, 0x80 may stand by
    // itself, 0x85 may not.
    if (length == 0 && code < 0xA0 && !IsDBCSLeadByteEx(page, static_cast<BYTE>(code))) {
      bytes[length++] = static_cast<char>(code);
    }
    result.append(length > 0 ? std::string_view(bytes, static_cast<size_t>(length)) : "?");
  }
  return result;
}

bool IsDBCSLeadByteEx(UINT codePage, BYTE byte) {
  switch (ResolvePage(codePage)) {
    case 932:
      // The gap between the two ranges holds half-width katakana, which take one byte.
      return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
    case 936:
    case 949:
    case 950:
      return byte >= 0x81 && byte <= 0xFE;
    default:
      return false;
  }
}

namespace {
// The table is searched in both directions and the first match counts, so the order matters: page
// 932 gives 128, not 78, and 437 gives 255, not 254.
struct TCharsetPage {
  int Charset;
  UINT Page;
};
// The first one of a page is its usual charset. Those from 77 to 89 are of the old Macintosh, whose pages for East Asia
// are nearly those of Windows.
constexpr TCharsetPage Charsets[] = {
    {0, 1252},   {77, 10000}, {128, 932},  {129, 949},  {134, 936},  {136, 950},  {161, 1253}, {162, 1254}, {163, 1258},
    {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {255, 437},  {255, 850},  {254, 437},
    {78, 932},   {79, 949},   {80, 936},   {81, 950},   {85, 10006}, {86, 10081}, {88, 10029}, {89, 10007}};
}  // namespace

UINT CodePageFromCharset(int charset) {
  // Depends on the system, so the table's entries for 255 serve just the way back from a page.
  if (charset == 255) return GetOEMCP();
  for (const TCharsetPage& entry : Charsets) {
    if (entry.Charset == charset) return entry.Page;
  }
  // No page has the number 0 here, so it can mean an unknown charset.
  return 0;
}

int CharsetFromCodePage(UINT codePage) {
  for (const TCharsetPage& entry : Charsets) {
    if (entry.Page == ResolvePage(codePage)) return entry.Charset;
  }
  // Also the charset of page 1252, so an unknown page can't be told from that one.
  return 0;
}
