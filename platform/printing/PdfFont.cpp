/*
 * Cuts a TrueType font down to the glyphs that were drawn, and writes the tables that a PDF needs
 * beside it. Use and Add fill the map of glyphs; Name, File, Widths and Characters are computed
 * afresh from that map at each call. They agree with one another only if no glyph is added in
 * between, so ask for them after the last letter. A font with PostScript outlines goes out as its
 * whole CFF table.
 */
#include "platform/printing/PdfFont.h"

#include <QCryptographicHash>
#include <set>
#include <span>

namespace {

using Bytes = std::vector<uint8_t>;

// Big-endian, as font tables are. Bytes past the end count as 0, so a table that is cut short can
// still be read: {1} taken as two bytes gives 0x0100.
unsigned Read(const Bytes& bytes, size_t at, int count) {
  unsigned value = 0;
  for (int i = 0; i < count; ++i) value = value << 8 | (at + i < bytes.size() ? bytes[at + i] : 0);
  return value;
}

void Write(Bytes& bytes, size_t at, unsigned value, int count) {
  for (int i = 0; i < count && at + i < bytes.size(); ++i)
    bytes[at + i] = static_cast<uint8_t>(value >> 8 * (count - 1 - i));
}

void Append(QByteArray& to, unsigned value, int count) {
  while (count--) to += static_cast<char>(value >> 8 * count);
}

// A letter with an accent consists of two others. Visits the place of each part, and tells where the last one ends; 0
// for a glyph that has an outline of its own.
template <class Visit>
size_t ForParts(const Bytes& shape, Visit visit) {
  constexpr size_t header = 10;
  if (shape.size() < header || !(shape[0] & 0x80)) return 0;
  enum { WordArguments = 1, OneScale = 8, More = 0x20, TwoScales = 0x40, Matrix = 0x80 };
  size_t at = header;
  // A part takes 4 bytes for flags and glyph number, 2 or 4 for its offsets, then its scale: with
  // WordArguments and OneScale that is 4 + 4 + 2 = 10.
  for (unsigned flags = More; flags & More && at + 4 <= shape.size();) {
    flags = Read(shape, at, 2);
    visit(at);
    at += 4 + (flags & WordArguments ? 4 : 2) + (flags & OneScale ? 2 : flags & TwoScales ? 4 : flags & Matrix ? 8 : 0);
  }
  return std::min(at, shape.size());
}

// Programs for coarse screens take half the room, and no reader of PDF files runs them.
Bytes WithoutHints(std::span<const uint8_t> outline) {
  Bytes shape(outline.begin(), outline.end());
  constexpr unsigned hasProgram = 0x100;
  // The program follows the last part, so cutting there removes it; the flag that announces it
  // must go too, or readers would look for it.
  const size_t end = ForParts(shape, [&](size_t at) { Write(shape, at, Read(shape, at, 2) & ~hasProgram, 2); });
  if (end) {
    shape.resize(end);
  } else if (shape.size() > 12) {
    // The end points of the contours, 2 bytes each, stand between the header and the program's
    // length: with 2 contours the length is at 14 and the program starts at 16.
    const size_t at = 10 + size_t{Read(shape, 0, 2)} * 2, length = Read(shape, at, 2);
    if (at + 2 + length > shape.size()) return shape;
    Write(shape, at, 0, 2);
    shape.erase(shape.begin() + static_cast<ptrdiff_t>(at + 2),
                shape.begin() + static_cast<ptrdiff_t>(at + 2 + length));
  }
  return shape;
}

// Where the outline of each glyph lies in the table of outlines.
class Outlines {
 public:
  explicit Outlines(const Face& face)
      : head_(face.Table(MAKEFONTTAG('h', 'e', 'a', 'd'))),
        places_(face.Table(MAKEFONTTAG('l', 'o', 'c', 'a'))),
        shapes_(face.Table(MAKEFONTTAG('g', 'l', 'y', 'f'))) {}

  // A glyph ends where the next one starts, so equal places mean no outline, as for a blank. Short
  // places count in units of 2 bytes: 30 stands for byte 60. The span lives no longer than this
  // object.
  std::span<const uint8_t> Of(unsigned glyph) const {
    const bool wide = Read(head_, 50, 2) != 0;
    const size_t from = wide ? Read(places_, glyph * size_t{4}, 4) : Read(places_, glyph * size_t{2}, 2) * 2;
    const size_t to = wide ? Read(places_, glyph * size_t{4} + 4, 4) : Read(places_, glyph * size_t{2} + 2, 2) * 2;
    if (to <= from || to > shapes_.size()) return {};
    return std::span(shapes_).subspan(from, to - from);
  }

  void AddParts(unsigned glyph, std::set<unsigned>& wanted) const {
    Bytes shape(Of(glyph).begin(), Of(glyph).end());
    ForParts(shape, [&](size_t at) {
      const unsigned part = Read(shape, at + 2, 2);
      // Parts can have parts. Going on only with new numbers also ends the recursion when glyphs
      // refer to each other in a circle.
      if (wanted.insert(part).second) AddParts(part, wanted);
    });
  }

 private:
  const Bytes head_, places_, shapes_;
};

QByteArray Hex(unsigned value, int digits) { return QByteArray::number(value, 16).rightJustified(digits, '0'); }

}  // namespace

PdfFont::PdfFont(const Face& face) : face(face), postscript(!face.HasTable(MAKEFONTTAG('g', 'l', 'y', 'f'))) {}

bool PdfFont::CanEmbed() const {
  if (!face.File() || !FT_IS_SCALABLE(face.File()) || face.index >> 16) return false;  // a cut of a variable font
  return !postscript || face.HasTable(MAKEFONTTAG('C', 'F', 'F', ' '));
}

QByteArray PdfFont::Name() const {
  const char* name = FT_Get_Postscript_Name(face.File());
  QByteArray tag;
  // The tag comes from the used glyphs and their widths, so different subsets of one font get
  // different names, barring a chance match. A byte of 30 gives 30 % 26 = 4, the letter E.
  const QByteArray hash = QCryptographicHash::hash(Widths(), QCryptographicHash::Md5);
  for (int i = 0; i < 6; ++i) tag += static_cast<char>('A' + static_cast<uint8_t>(hash[i]) % 26);
  return (postscript ? "" : tag + '+') + (name ? QByteArray(name) : QByteArray("Font"));
}

QByteArray PdfFont::File() const {
  if (postscript) {
    const Bytes table = face.Table(MAKEFONTTAG('C', 'F', 'F', ' '));
    return QByteArray(reinterpret_cast<const char*>(table.data()), static_cast<qsizetype>(table.size()));
  }
  const Outlines outlines(face);
  std::set<unsigned> wanted{0};
  for (const auto& [glyph, code] : glyphs) {
    wanted.insert(glyph);
    outlines.AddParts(glyph, wanted);
  }
  const unsigned count = *wanted.rbegin() + 1;

  // Glyphs keep their numbers; those that nobody uses have no outline.
  Bytes shapes, places;
  // One round more than there are glyphs: the last place tells where the last outline ends.
  for (unsigned glyph = 0; glyph <= count; ++glyph) {
    const size_t at = places.size();
    places.resize(at + 4);
    Write(places, at, static_cast<unsigned>(shapes.size()), 4);
    if (!wanted.contains(glyph)) continue;
    const Bytes shape = WithoutHints(outlines.Of(glyph));
    shapes.insert(shapes.end(), shape.begin(), shape.end());
    while (shapes.size() % 4) shapes.push_back(0);
  }
  Bytes head = face.Table(MAKEFONTTAG('h', 'e', 'a', 'd')), most = face.Table(MAKEFONTTAG('m', 'a', 'x', 'p'));
  Bytes across = face.Table(MAKEFONTTAG('h', 'h', 'e', 'a')), widths = face.Table(MAKEFONTTAG('h', 'm', 't', 'x'));
  Write(head, 50, 1, 2);  // long places
  Write(most, 4, count, 2);
  // The first glyphs have 4 bytes each, width and bearing, the rest 2 for the bearing alone: 100
  // glyphs with 80 full ones take 320 + 40 = 360 bytes.
  const unsigned full = std::min(Read(across, 34, 2), count);
  Write(across, 34, full, 2);
  widths.resize(std::min(widths.size(), size_t{full} * 4 + size_t{count - full} * 2));

  // The map sorts by name, the order that the directory must have.
  std::map<std::string, Bytes> tables{{"glyf", shapes}, {"head", head},   {"hhea", across},
                                      {"hmtx", widths}, {"loca", places}, {"maxp", most}};
  const auto number = static_cast<unsigned>(tables.size());
  // Six tables give power 4 and log 2, thus 64, 2 and 32 in the header, meant for a binary search.
  unsigned power = 1, log = 0;
  while (power * 2 <= number) power *= 2, ++log;
  QByteArray directory, data;
  Append(directory, 0x10000, 4);
  Append(directory, number, 2);
  Append(directory, power * 16, 2);
  Append(directory, log, 2);
  Append(directory, number * 16 - power * 16, 2);
  for (auto& [name, table] : tables) {
    const auto size = static_cast<unsigned>(table.size());
    while (table.size() % 4) table.push_back(0);
    unsigned sum = 0;
    for (size_t at = 0; at < table.size(); at += 4) sum += Read(table, at, 4);
    directory.append(name.data(), 4);
    Append(directory, sum, 4);
    Append(directory, 12 + number * 16 + static_cast<unsigned>(data.size()), 4);
    Append(directory, size, 4);
    data.append(reinterpret_cast<const char*>(table.data()), static_cast<qsizetype>(table.size()));
  }
  return directory + data;
}

// Neighbours share a bracket: glyphs 36, 37 and 40 become [36[722.0 667.0]40[500.0]]. UINT_MAX
// marks the start, when no bracket is open yet.
QByteArray PdfFont::Widths() const {
  QByteArray text = "[";
  unsigned next = UINT_MAX;
  for (const auto& [glyph, code] : glyphs) {
    if (glyph != next)
      text += (next == UINT_MAX ? "" : "]") + QByteArray::number(glyph) + '[';
    else
      text += ' ';
    text += QByteArray::number(Width(glyph), 'f', 1);
    next = glyph + 1;
  }
  return text + (glyphs.empty() ? "]" : "]]");
}

QByteArray PdfFont::Characters() const {
  QByteArray text =
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo << /Registry (Adobe) /Ordering "
      "(UCS) /Supplement 0 >> def\n/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n1 begincodespacerange\n<0000> "
      "<FFFF>\nendcodespacerange\n";
  constexpr size_t most = 100;  // entries in one block
  QByteArray block;
  size_t entries = 0;
  const auto close = [&] {
    // The number stands before the entries, so a block is collected first and written when it is
    // full or the glyphs run out.
    if (entries) text += QByteArray::number(static_cast<int>(entries)) + " beginbfchar\n" + block + "endbfchar\n";
    block.clear();
    entries = 0;
  };
  for (const auto& [glyph, code] : glyphs) {
    if (!code) continue;
    // UTF-16, so characters beyond 0xFFFF take a pair: 0x1F600 becomes d83dde00.
    QByteArray units =
        code < 0x10000 ? Hex(code, 4) : Hex(0xD800 + ((code - 0x10000) >> 10), 4) + Hex(0xDC00 + (code & 0x3FF), 4);
    block += '<' + Hex(glyph, 4) + "> <" + units + ">\n";
    if (++entries == most) close();
  }
  close();
  return text + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend";
}

double PdfFont::Add(unsigned glyph, char32_t code) {
  char32_t& known = glyphs[glyph];
  if (!known && glyph) known = code;
  // Left out of used_, so that Use comes here again and a later call can still bring the
  // character.
  if (!known) return Width(glyph);
  if (glyph >= used_.size()) used_.resize(glyph + 1);
  used_[glyph] = {Width(glyph), known};
  return used_[glyph].width;
}
