/*
 * Converts the small packed values of Word files to the model's values and back: position tables,
 * string tables, dates, numbering and style ids, borders, shadings. Readers take a slice of bytes
 * and, for borders and shadings, choose the form by the slice's size, so a caller must cut it
 * exactly. The functions keep no state between calls. ImposeListLevel differs from the rest: it
 * changes a paragraph format in place and enters the merged tab stops with TabManager.
 */
#include "formats/interchange/doc/Structures.h"

#include <algorithm>
#include <chrono>

#include "document/model/AutoLists.h"
#include "formats/files/AfterLoad.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Units.h"
#include "platform/Nls.h"

namespace worddoc {

// Binary search for the first index whose position is not below the wanted one, so it needs
// ascending positions and finds the first of equal ones. The test of first against count_ is
// needed because Position(count_) is the closing position, which has no item.
TBytes TPlc::ItemAt(uint32_t position) const {
  size_t first = 0;
  for (size_t end = count_; first < end;) {
    const size_t middle = (first + end) / 2;
    if (Position(middle) < position)
      first = middle + 1;
    else
      end = middle;
  }
  return first < count_ && Position(first) == position ? Item(first) : TBytes{};
}

// The closing position makes n + 1 positions for n items, from which TPlc gets the count back:
// three items of 2 bytes take 16 + 6 bytes, and (22 - 4) / 6 is 3.
std::string TPlcWriter::Finish(size_t end) const {
  return Count() == 0 ? "" : TByteWriter().Add(Positions.Data).Long(end).Add(Items.Data).Data;
}

// --- Tables of strings

std::u16string ReadUtf16(std::string_view bytes) {
  std::u16string text(bytes.size() / 2, u'\0');
  for (size_t i = 0; i < text.size(); i++) text[i] = TBytes{bytes}.Word(2 * i);
  return text;
}

std::vector<std::u16string> ReadStrings(TBytes table, bool old, unsigned codePage) {
  const bool wide = !old && table.Word(0) == 0xFFFF;
  size_t at = old ? 2 : wide ? 6 : 4;
  // The word just before the first string gives the size of the extra data that follows each
  // string and is skipped. The count in the header isn't consulted: reading goes on to the table's
  // end or to 65536 strings.
  const size_t extra = old ? 0 : table.Word(at - 2), unit = wide ? 2 : 1;
  std::vector<std::u16string> strings;
  while (at < table.Data.size() && strings.size() <= UINT16_MAX) {
    const size_t size = wide ? 2 * table.Word(at) : table.Byte(at);
    const std::string_view bytes = table.Part(at + unit, size);
    strings.push_back(wide ? ReadUtf16(bytes) : CodePageToWide(bytes, codePage));
    at += unit + size + extra;
  }
  return strings;
}

std::string WriteStrings(std::span<const std::u16string> strings) {
  constexpr size_t longest = 255;
  TByteWriter table;
  table.Word(0xFFFF).Word(strings.size()).Word(0);
  // The length counts UTF-16 units, not bytes, and text beyond 255 of them is cut.
  for (const std::u16string& text : strings) table.Word(std::min(text.size(), longest)).Utf16(text.substr(0, longest));
  return table.Data;
}

// --- Small values

TDateTime DttmToDateTime(uint32_t dttm) {
  if (dttm == 0) return 0;
  const auto bits = [&](int first, int count) { return static_cast<WORD>(dttm >> first & ((1u << count) - 1)); };
  const SYSTEMTIME time{.wYear = static_cast<WORD>(1900 + bits(20, 9)),
                        .wMonth = bits(16, 4),
                        .wDay = bits(11, 5),
                        .wHour = bits(6, 5),
                        .wMinute = bits(0, 6)};
  // An impossible date, such as 31 February, becomes the current time.
  return (std::chrono::year(time.wYear) / time.wMonth / time.wDay).ok() ? SystemTimeToDateTime(time) : Now();
}

uint32_t DateTimeToDttm(TDateTime date) {
  const SYSTEMTIME time = DateTimeToSystemTime(date);
  // Nine bits hold the year, counted from 1900, so years outside 1900 to 2411 give 0, which
  // DttmToDateTime reads as no date.
  if (time.wYear < 1900 || time.wYear >= 1900 + 512) return 0;
  return static_cast<uint32_t>((time.wYear - 1900) << 20 | time.wMonth << 16 | time.wDay << 11 | time.wHour << 6 |
                               time.wMinute);
}

// Swaps 1 with 4 and 2 with 3, so it is its own inverse and serves both directions. Other values
// become 0.
int32_t WordNfcToNumberFormat(int32_t nfc) { return nfc >= 1 && nfc <= 4 ? 5 - nfc : 0; }

namespace {

constexpr int32_t FirstListStyle = 48;
constexpr int32_t ListStyleIds[] = {52, 57, 48, 49, 50, 51, 53, 54, 55, 56};

}  // namespace

int32_t StyleIdOfSti(int32_t sti) {
  // As unsigned, an sti below 48 wraps to a huge index and fails the range test. Sti 50 has index
  // 2 and gives id 48; StiOfStyleId finds 48 at index 2 and gives 50 again.
  const auto index = static_cast<size_t>(sti - FirstListStyle);
  return index < std::size(ListStyleIds) ? ListStyleIds[index] : sti <= LastBuiltinStyle ? sti : -1;
}

int32_t StiOfStyleId(int32_t id) {
  if (id < 0 || id > LastBuiltinStyle) return UserStyle;
  const auto* found = std::ranges::find(ListStyleIds, id);
  return found == std::end(ListStyleIds) ? id : FirstListStyle + static_cast<int32_t>(found - ListStyleIds);
}

void ImposeListLevel(TParFormat& format) {
  const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[ppList])));
  if (!list) return;
  const TParFormat& imposed = list->Level(format[ppListLevel]).ParFormat;
  TTabTable tabs = TabManager->GetTable(format[ppTabs]);
  // Where both have a stop at the same position, the paragraph's own stays.
  for (const TTabStop& stop : TabManager->GetTable(imposed[ppTabs])) {
    if (!tabs.HasStopAt(stop.Position)) tabs.AddStop(stop);
  }
  tabs.SortStops();
  // Must be built before the level's format is laid over the paragraph's, as it reads from the
  // latter. The second override then restores list, level and style, and sets the merged tabs.
  const TParFormat kept{{ppTabs, TabManager->AddTable(tabs)},
                        {ppList, format[ppList]},
                        {ppListLevel, format[ppListLevel]},
                        {ppStyle, format[ppStyle]}};
  OverrideParProps(format, imposed);
  OverrideParProps(format, kept);
}

TDocColor IndexedColor(unsigned index) { return index < BasicColors.size() ? BasicColors[index] : AutoColor; }
TDocColor FullColor(uint32_t value) {
  return value >> 24 == 0xFF ? AutoColor : static_cast<TDocColor>(value & 0xFFFFFF);
}

// --- Borders: their widths are eighths of a point, their spaces points.

namespace {

TBorder ReadOldBorder(unsigned value) {
  // Widths go in steps of 15 twips, but 6 and 7 stand for dotted and dashed lines of one step. A
  // width field of 7 gives 105, which is 7 * 15, hence dashed with a width of 15.
  constexpr int32_t step = 15, dotted = 6, dashed = 7;
  TBorder border{static_cast<int32_t>(value & 7) * step, static_cast<int32_t>(value >> 3 & 3),
                 IndexedColor(value >> 6 & 31), static_cast<int32_t>(value >> 11) * 20};
  if (border.Width >= dotted * step) {
    border.Style = border.Width == dashed * step ? bsDashSmallGap : bsDotted;
    border.Width = step;
  }
  return border;
}

// From twips, rounded and clamped to a byte: 15 gives (120 + 10) / 20 = 6 eighths, which
// ReadBorder turns back into 15.
int32_t Eighths(const TBorder& border) { return std::clamp((border.Width * 8 + 10) / 20, 0, 255); }
int32_t Points(const TBorder& border) { return std::clamp((border.Space + 10) / 20, 0, 31); }

}  // namespace

TBorder ReadBorder(TBytes bytes) {
  if (bytes.Data.size() == 2) return bytes.Word(0) == 0xFFFF ? TBorder() : ReadOldBorder(bytes.Word(0));
  const bool full = bytes.Data.size() == 8;
  // The 8-byte form begins with a full colour, which moves width and style behind it; the 4-byte
  // form has a colour index after them.
  const size_t at = full ? 4 : 0;
  const int32_t style = bytes.Byte(at + 1);
  if (style == bsNone) return {};
  return {bytes.Byte(at) * 20 / 8, style > bsInset ? bsSingle : style,
          full ? FullColor(bytes.Long(0)) : IndexedColor(bytes.Byte(2)), (bytes.Byte(full ? 6 : 3) & 31) * 20};
}

bool DrawsLine(TBytes border) {
  const int32_t style = ReadBorder(border).Style;
  return style != bsNone && style != 0;
}

uint32_t BorderToBrc80(const TBorder& border) {
  if (!border.IsVisible()) return 0xFFFFFFFF;
  const int32_t style = border.Style == bsOutset ? 14 : border.Style == bsInset ? 15 : border.Style;
  return static_cast<uint32_t>(Eighths(border) | style << 8 | NearestBasicColor(border.Color) << 16 |
                               Points(border) << 24);
}

std::string BorderToBrc(const TBorder& border) {
  if (!border.IsVisible()) return std::string(8, '\xFF');
  return TByteWriter().Long(border.Color).Byte(Eighths(border)).Byte(border.Style).Word(Points(border)).Data;
}

TShading ReadShading(TBytes bytes) {
  const unsigned old = bytes.Word(0);
  if (bytes.Data.size() == 2) return {IndexedColor(old & 31), IndexedColor(old >> 5 & 31), old >> 10};
  return {FullColor(bytes.Long(0)), FullColor(bytes.Long(4)), bytes.Word(8)};
}

TDocColor TShading::Color() const {
  // In tenths of a percent: dots, then dark and light lines, then dots that came later.
  constexpr int16_t drawn[] = {0,   1000, 50,  100, 200, 250, 300, 400, 500, 600, 700, 750, 800, 900, 500, 500,
                               500, 500,  750, 750, 250, 250, 250, 250, 400, 400, 0,   0,   0,   0,   0,   0,
                               0,   0,    0,   25,  75,  125, 150, 175, 225, 275, 325, 350, 375, 425, 450, 475,
                               525, 550,  575, 625, 650, 675, 725, 775, 825, 850, 875, 925, 950, 975, 970};
  // The table's tenths of a percent become hundredths: pattern 3 is 100 there and 1000 here, a
  // tenth. Patterns beyond the table count as 0.
  return MixShading(Foreground, Background, Pattern < std::size(drawn) ? 10 * drawn[Pattern] : 0);
}

std::string WriteShading(TDocColor color) {
  // With the clear pattern the foreground has no share, so the background alone carries the
  // colour.
  return TByteWriter().Long(AutoColor).Long(color).Word(TShading::Clear).Data;
}

}  // namespace worddoc
