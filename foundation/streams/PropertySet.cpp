/*
 * Packs numbered properties into the stream layout that compound files use for their summaries,
 * and unpacks them again. Both directions share one layout: a header with the format identifier
 * and the offset of the set, then a table of numbers and places, then the typed values. The writer
 * gathers table and values separately, because a place depends on the size of the values before
 * it. Dates are written but not read, so a set read and written back loses them.
 */
#include "foundation/streams/PropertySet.h"

#include <algorithm>
#include <ctime>

#include "foundation/streams/ByteWriter.h"
#include "foundation/streams/Bytes.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

using namespace std::literals;

const TPropertySetKind SummaryInformation = {u"\5SummaryInformation",
                                             "\xE0\x85\x9F\xF2\xF9\x4F\x68\x10\xAB\x91\x08\x00\x2B\x27\xB3\xD9"sv};
const TPropertySetKind DocumentSummaryInformation = {
    u"\5DocumentSummaryInformation", "\x02\xD5\xCD\xD5\x9C\x2E\x1B\x10\x93\x97\x08\x00\x2B\x2C\xF9\xAE"sv};

namespace {

enum TValueType { vtShort = 2, vtLong = 3, vtText = 30, vtDate = 64 };
constexpr uint32_t CodePageProperty = 1, Utf8 = 65001;
constexpr size_t FormatIdAt = 28, OffsetAt = 44, MostProperties = 256;

// Tenths of a microsecond since 1601, UTC.
uint64_t ToFileTime(TDateTime date) {
  const SYSTEMTIME time = DateTimeToSystemTime(date);
  std::tm local{};
  local.tm_year = time.wYear - 1900, local.tm_mon = time.wMonth - 1, local.tm_mday = time.wDay;
  // mktime takes the fields as local time, and -1 lets it find out whether daylight saving
  // applied.
  local.tm_hour = time.wHour, local.tm_min = time.wMinute, local.tm_sec = time.wSecond, local.tm_isdst = -1;
  constexpr int64_t secondsTo1970 = 11644473600;
  return static_cast<uint64_t>(std::max<int64_t>(0, std::mktime(&local) + secondsTo1970)) * 10'000'000;
}

}  // namespace

TPropertySet ReadPropertySet(const TPropertySetKind& kind, std::string_view stream) {
  const TBytes bytes{stream};
  if (bytes.Part(FormatIdAt, 16) != kind.FormatId) return {};
  const TBytes set{bytes.Part(bytes.Long(OffsetAt), stream.size())};
  std::map<uint32_t, size_t> places;
  // The cap bounds the loop when a damaged stream claims a huge count. Of a number that occurs
  // twice, emplace keeps the first place.
  for (size_t i = 0; i < std::min<size_t>(set.Long(4), MostProperties); i++) {
    places.emplace(set.Long(8 + 8 * i), set.Long(12 + 8 * i));
  }
  const unsigned codePage = set.Word(places[CodePageProperty] + 4);
  if (codePage != Utf8 && (codePage < 1250 || codePage > 1257)) return {};
  TPropertySet properties;
  for (const auto& [id, at] : places) {
    if (id <= CodePageProperty) continue;
    if (set.Word(at) == vtLong) properties[id] = static_cast<int32_t>(set.Long(at + 4));
    if (set.Word(at) != vtText) continue;
    std::string_view text = set.Part(at + 8, set.Long(at + 4));
    // The stored length counts the closing zero, so the text is cut there; without one, find gives
    // npos and all of it stays.
    text = text.substr(0, text.find('\0'));
    properties[id] = codePage == Utf8 ? Utf8ToWide(text) : CodePageToWide(text, codePage);
  }
  return properties;
}

std::string WritePropertySet(const TPropertySetKind& kind, const TPropertySet& properties) {
  // Size and count take 8 bytes and each table entry 8 more: two properties and the code page make
  // 3 entries, so the values start at 32.
  const size_t count = properties.size() + 1, first = 8 + 8 * count;
  TByteWriter places, values;
  places.Long(CodePageProperty).Long(first);
  values.Long(vtShort).Long(Utf8);
  for (const auto& [id, value] : properties) {
    places.Long(id).Long(first + values.Size());
    if (const int32_t* number = std::get_if<int32_t>(&value)) {
      values.Long(vtLong).Long(*number);
    } else if (const TDateTime* date = std::get_if<TDateTime>(&value)) {
      values.Long(vtDate).Number(ToFileTime(*date), 8);
    } else {
      const std::string text = WideToUtf8(std::get<std::u16string>(value));
      values.Long(vtText).Long(text.size() + 1).Add(text).Byte(0).Align(4);
    }
  }
  TByteWriter stream;
  // 2 + 2 + 4 + 16 + 4 bytes put the identifier at 28, its 16 bytes put the offset field at 44,
  // and that field's own 4 make the set start at 48.
  stream.Word(0xFFFE).Word(0).Long(0x00020105).Zeros(16).Long(1).Add(kind.FormatId).Long(OffsetAt + 4);
  return stream.Long(first + values.Size()).Long(count).Add(places.Data).Add(values.Data).Data;
}
