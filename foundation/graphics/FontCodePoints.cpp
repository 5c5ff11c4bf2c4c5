/*
 * Lists the characters a font maps by reading its character map directly. ReadRanges picks one map
 * and returns its ranges; GetFontCodePoints spreads them into single codes, filters, sorts and,
 * for symbol fonts, shifts them. Damaged or missing tables lead to zeros, not to errors, because
 * reads are checked against the table's end.
 */
#include "foundation/graphics/FontCodePoints.h"

#include <algorithm>

namespace {

// A font table; what lies beyond its end reads as 0. Numbers are big-endian.
class TTable {
 public:
  TTable(HDC dc, DWORD tag) {
    // The first call only asks for the size. A missing table leaves bytes_ empty.
    const DWORD size = GetFontData(dc, tag, 0, nullptr, 0);
    if (size == GDI_ERROR) return;
    bytes_.resize(size);
    GetFontData(dc, tag, 0, bytes_.data(), size);
  }
  uint32_t Word(size_t at) const {
    return at + 2 <= bytes_.size() ? static_cast<uint32_t>(bytes_[at] << 8 | bytes_[at + 1]) : 0;
  }
  uint32_t Long(size_t at) const { return Word(at) << 16 | Word(at + 2); }
  size_t Size() const { return bytes_.size(); }

 private:
  std::vector<uint8_t> bytes_;
};

struct TRange {
  char32_t First, Last;
};

// The widest Unicode map of the font: all planes before the first one.
std::vector<TRange> ReadRanges(const TTable& table) {
  size_t map = 0;
  for (uint32_t i = 0, best = 0; i < table.Word(2); ++i) {
    const size_t record = 4 + size_t{8} * i;
    const uint32_t encoding = table.Word(record + 2), rank = encoding == 10 ? 3 : encoding == 1 ? 2 : encoding == 0;
    if (table.Word(record) != 3 || rank <= best) continue;
    best = rank;
    map = table.Long(record + 4);
  }
  std::vector<TRange> ranges;
  if (!map) return ranges;
  if (table.Word(map) == 4) {
    const uint32_t size = table.Word(map + 6);  // of each array, in bytes
    // The end codes start at 14; the start codes follow after the end codes and two spare bytes,
    // hence 16 + size.
    for (uint32_t i = 0; i + 2 < size; i += 2)  // the last range is an end mark
      ranges.push_back({table.Word(map + 16 + size + i), table.Word(map + 14 + i)});
  } else if (table.Word(map) == 12) {
    // The count is held to what the table could contain at 12 bytes a group, so a damaged number
    // cannot cause a huge loop.
    const size_t count = std::min<size_t>(table.Long(map + 12), table.Size() / 12);
    for (size_t i = 0; i < count; ++i) ranges.push_back({table.Long(map + 16 + 12 * i), table.Long(map + 20 + 12 * i)});
  }
  return ranges;
}

}  // namespace

std::vector<char32_t> GetFontCodePoints(HDC dc) {
  std::vector<TRange> ranges = ReadRanges(TTable(dc, MAKEFONTTAG('c', 'm', 'a', 'p')));
  if (ranges.empty()) ranges.push_back({0, 255});
  std::vector<char32_t> codes;
  for (const TRange range : ranges) {
    for (char32_t code = std::max<char32_t>(32, range.First); code <= std::min<char32_t>(range.Last, 0x10FFFF);
         ++code) {
      if ((code < 128 || code > 159) && code != 0xFFFF) codes.push_back(code);
    }
  }
  std::sort(codes.begin(), codes.end());
  codes.erase(std::unique(codes.begin(), codes.end()), codes.end());
  // The codes are sorted, so the first one tells whether all lie in the private area or above:
  // U+F041 becomes 0x41.
  if (!codes.empty() && codes.front() > 0xEFFF && codes.front() < 0xF900) {
    for (char32_t& code : codes) code -= 0xF000;
  }
  return codes;
}
