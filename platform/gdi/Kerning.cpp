// Kerning pairs, from a font's "GPOS" table or, in older fonts, its "kern" table.
#include <map>

#include "platform/gdi/Context.h"

namespace {

// Big-endian numbers of a table; what lies beyond its end is 0.
class Reader {
 public:
  // Keeps only a pointer, so the bytes must outlive the Reader and all Readers made from it.
  Reader(const std::vector<uint8_t>& bytes, size_t start) : bytes_(&bytes), start_(start) {}
  int U16(size_t at) const {
    size_t i = start_ + at;
    return i + 2 > bytes_->size() ? 0 : (*bytes_)[i] << 8 | (*bytes_)[i + 1];
  }
  // The cast brings back the sign: 0xFFCE is 65486 unsigned and -50 here.
  int S16(size_t at) const { return static_cast<int16_t>(U16(at)); }
  uint32_t U32(size_t at) const { return static_cast<uint32_t>(U16(at)) << 16 | static_cast<uint32_t>(U16(at + 2)); }
  Reader At(size_t offset) const { return Reader(*bytes_, start_ + offset); }
  // Follows a 16-bit offset, which counts from the start of this table and not of the file.
  Reader Linked(size_t at) const { return At(static_cast<size_t>(U16(at))); }

 private:
  const std::vector<uint8_t>* bytes_;
  size_t start_;
};

// The place of a glyph in a coverage table, -1 when it isn't there.
int Covered(const Reader& table, unsigned glyph) {
  int count = table.U16(2), format = table.U16(0);
  // Format 1 lists single glyphs; otherwise there are ranges of first, last and the first one's
  // place. For 40 to 50 starting at place 7, glyph 43 has place 10. Both are sorted, as the
  // halving search needs.
  size_t size = format == 1 ? 2 : 6;
  int low = 0, high = count - 1, wanted = static_cast<int>(glyph);
  while (low <= high) {
    int middle = (low + high) / 2;
    size_t at = 4 + static_cast<size_t>(middle) * size;
    int first = table.U16(at), last = format == 1 ? first : table.U16(at + 2);
    if (wanted < first)
      high = middle - 1;
    else if (wanted > last)
      low = middle + 1;
    else
      return format == 1 ? middle : table.U16(at + 4) + wanted - first;
  }
  return -1;
}

// Gives 0 for a glyph that isn't listed, which is a class like the others and can have kerning.
// Format 1 is an array from a first glyph on: with first 30, glyph 32 is read at 6 + 2 * 2 = 10.
int ClassOf(const Reader& table, unsigned glyph) {
  int wanted = static_cast<int>(glyph);
  if (table.U16(0) == 1) {
    int index = wanted - table.U16(2);
    return index >= 0 && index < table.U16(4) ? table.U16(6 + static_cast<size_t>(index) * 2) : 0;
  }
  int low = 0, high = table.U16(2) - 1;
  while (low <= high) {
    int middle = (low + high) / 2;
    size_t at = 4 + static_cast<size_t>(middle) * 6;
    if (wanted < table.U16(at))
      high = middle - 1;
    else if (wanted > table.U16(at + 2))
      low = middle + 1;
    else
      return table.U16(at + 4);
  }
  return 0;
}

struct Letter {
  char16_t code;
  unsigned glyph;
};
using Pairs = std::map<std::pair<char16_t, char16_t>, int>;  // in design units

// Each bit set in the format stands for one 2-byte field: format 5 takes 4 bytes.
size_t ValueSize(int format) { return static_cast<size_t>(__builtin_popcount(static_cast<unsigned>(format))) * 2; }
// Where the advance stands in a value, -1 when it has none.
int AdvanceAt(int format) { return format & 4 ? __builtin_popcount(static_cast<unsigned>(format & 3)) * 2 : -1; }

// Looks a first letter's partners up. `settled` marks those that an earlier subtable has decided.
void ReadPairs(const Reader& table, const Letter& first, const std::vector<Letter>& letters, std::vector<bool>& settled,
               Pairs& pairs) {
  int place = Covered(table.Linked(2), first.glyph), format = table.U16(4);
  // Two placements may precede the advance: it stands at 0 in format 4, at 2 in format 5 and at 4
  // in format 7.
  int advance = AdvanceAt(format);
  if (place < 0) return;
  size_t values = ValueSize(format) + ValueSize(table.U16(6));
  auto settle = [&](size_t letter, int amount) {
    if (settled[letter]) return;
    // Done for an amount of 0 too: the first subtable that has the pair decides, even if it
    // decides on no kerning.
    settled[letter] = true;
    if (amount) pairs[{first.code, letters[letter].code}] += amount;
  };
  if (table.U16(0) == 1) {
    // Format 1: each first glyph has its own list of second glyphs with their values, sorted by
    // glyph.
    Reader set = table.Linked(10 + static_cast<size_t>(place) * 2);
    size_t size = 2 + values;
    for (size_t i = 0; i < letters.size(); ++i) {
      int low = 0, high = set.U16(0) - 1, wanted = static_cast<int>(letters[i].glyph);
      while (low <= high) {
        int middle = (low + high) / 2;
        size_t at = 2 + static_cast<size_t>(middle) * size;
        int second = set.U16(at);
        if (wanted < second)
          high = middle - 1;
        else if (wanted > second)
          low = middle + 1;
        else {
          settle(i, advance < 0 ? 0 : set.S16(at + 2 + static_cast<size_t>(advance)));
          break;
        }
      }
    }
  } else if (table.U16(0) == 2) {
    Reader seconds = table.Linked(10);
    int firstClass = ClassOf(table.Linked(8), first.glyph), count = table.U16(14);
    if (firstClass >= table.U16(12)) return;
    for (size_t i = 0; i < letters.size(); ++i) {
      int secondClass = ClassOf(seconds, letters[i].glyph);
      if (secondClass >= count) continue;
      // A grid with a row for each first class. With 5 second classes and values of 2 bytes,
      // classes 2 and 3 meet at 16 + (2 * 5 + 3) * 2 = 42.
      size_t at =
          16 +
          (static_cast<size_t>(firstClass) * static_cast<size_t>(count) + static_cast<size_t>(secondClass)) * values;
      settle(i, advance < 0 ? 0 : table.S16(at + static_cast<size_t>(advance)));
    }
  }
}

// False if there is no table or no kerning feature in it, and PairsOf then turns to the old table.
// Lookups without any pairs still count as true.
bool ReadPositions(const Face& face, const std::vector<Letter>& letters, Pairs& pairs) {
  std::vector<uint8_t> bytes = face.Table(MAKEFONTTAG('G', 'P', 'O', 'S'));
  if (bytes.empty()) return false;
  Reader table(bytes, 0);
  Reader features = table.Linked(6), lookups = table.Linked(8);
  std::vector<int> wanted;
  for (int i = 0; i < features.U16(0); ++i) {
    size_t at = 2 + static_cast<size_t>(i) * 6;
    if (features.U32(at) != 0x6B65726E) continue;  // "kern"
    Reader feature = features.Linked(at + 4);
    for (int j = 0; j < feature.U16(2); ++j) {
      int lookup = feature.U16(4 + static_cast<size_t>(j) * 2);
      // Scripts and languages often share a lookup. It must be taken once, as ReadPairs adds its
      // amounts up.
      if (std::find(wanted.begin(), wanted.end(), lookup) == wanted.end()) wanted.push_back(lookup);
    }
  }
  for (int index : wanted) {
    if (index >= lookups.U16(0)) continue;
    Reader lookup = lookups.Linked(2 + static_cast<size_t>(index) * 2);
    std::vector<Reader> tables;
    for (int i = 0; i < lookup.U16(4); ++i) {
      Reader part = lookup.Linked(6 + static_cast<size_t>(i) * 2);
      int type = lookup.U16(0);
      // Type 9 only wraps another type to reach it by a 32-bit offset.
      if (type == 9) type = part.U16(2), part = part.At(part.U32(4));
      if (type == 2) tables.push_back(part);
    }
    for (const Letter& first : letters) {
      // New for each lookup: within one the first subtable wins, but the amounts of different
      // lookups add up.
      std::vector<bool> settled(letters.size());
      for (const Reader& part : tables) ReadPairs(part, first, letters, settled, pairs);
    }
  }
  return !wanted.empty();
}

void ReadOldTable(const Face& face, const std::vector<Letter>& letters, Pairs& pairs) {
  std::vector<uint8_t> bytes = face.Table(MAKEFONTTAG('k', 'e', 'r', 'n'));
  if (bytes.empty()) return;
  // Several characters may share a glyph, and a pair of glyphs then counts for all of them.
  std::multimap<int, char16_t> codes;
  for (const Letter& letter : letters) codes.emplace(letter.glyph, letter.code);
  Reader table(bytes, 0);
  size_t at = 4;
  for (int i = 0; i < table.U16(2) && at < bytes.size(); ++i) {
    Reader part = table.At(at);
    // At least the 6 bytes of the header, so that a length of 0 can't hold the loop in place.
    at += std::max(6, part.U16(2));
    if (part.U16(4) >> 8 || !(part.U16(4) & 1)) continue;  // only horizontal lists of pairs
    size_t most = (bytes.size() - std::min(bytes.size(), at)) / 6 + static_cast<size_t>(part.U16(6));
    for (size_t pair = 0; pair < static_cast<size_t>(part.U16(6)) && pair < most; ++pair) {
      auto firsts = codes.equal_range(part.U16(14 + pair * 6)), seconds = codes.equal_range(part.U16(16 + pair * 6));
      for (auto first = firsts.first; first != firsts.second; ++first)
        for (auto second = seconds.first; second != seconds.second; ++second)
          pairs[{first->second, second->second}] = part.S16(18 + pair * 6);
    }
  }
}

// Letters that books set with kerning. Fonts keep whole classes of them together: all pairs of all characters would be
// millions.
const Pairs& PairsOf(const Face& face) {
  // Keyed by address, which is sound because faces stay open. Map entries don't move, so the
  // reference returned stays valid, and a face without pairs is remembered too.
  static std::map<const Face*, Pairs> known;
  auto [found, isNew] = known.try_emplace(&face);
  if (!isNew) return found->second;
  std::vector<Letter> letters;
  constexpr std::pair<char16_t, char16_t> ranges[] = {{0x21, 0x7E},    {0xA1, 0x17F},    {0x386, 0x3CE},
                                                      {0x400, 0x45F},  {0x1E80, 0x1E85}, {0x2010, 0x2027},
                                                      {0x2030, 0x203A}};
  for (auto [first, last] : ranges)
    for (char16_t code = first; code <= last; ++code)
      if (unsigned glyph = face.GlyphOf(code)) letters.push_back({code, glyph});
  if (!ReadPositions(face, letters, found->second)) ReadOldTable(face, letters, found->second);
  return found->second;
}

}  // namespace

// Without `out` it returns the number of pairs and ignores `count`; otherwise it writes at most
// `count`.
DWORD GetKerningPairsW(HDC dc, DWORD count, KERNINGPAIR* out) {
  if (!dc) return 0;
  const FontLook& look = LookOf(*dc->font);
  double scale = look.em * look.stretch / look.face->unitsPerEm;
  DWORD written = 0;
  for (const auto& [letters, units] : PairsOf(*look.face)) {
    int amount = static_cast<int>(std::lround(units * scale));
    // Pairs that round to nothing are left out in both uses, so the numbers agree. At an em of 20
    // and 1000 units, -80 becomes -2, while -20 becomes 0 and is skipped.
    if (!amount) continue;
    if (out && written == count) break;
    if (out) out[written] = {letters.first, letters.second, amount};
    ++written;
  }
  return written;
}
