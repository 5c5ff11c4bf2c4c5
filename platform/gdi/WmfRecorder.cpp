// Writing a 16-bit metafile from an enhanced one: the drawing is played into records that the old format has.
#include <QPainter>

#include "platform/Nls.h"
#include "platform/gdi/Metafile.h"
#include "platform/gdi/Recorder.h"
#include "platform/gdi/Wmf.h"

namespace {

// Receives drawing calls from a Recorder and appends them as 16-bit records to words_, which
// Finish completes with the header. GetWinMetaFileBits plays the enhanced metafile into a context
// that owns the writer, then takes the words before that context is deleted. Pens, brushes and
// fonts go through Select, which numbers objects as a player of the file will and skips what is
// already selected. Clip wraps clipped drawing in a saved state, so it must also forget selections
// and limits what Select may delete.
class WmfRecordWriter : public RecordWriter {
 public:
  // Coordinates are divided so that they fit into 16 bits.
  WmfRecordWriter(int width, int height, int divisor) : divisor_(divisor) {
    // Room for the header, which can be filled only at the end, when the total and the longest
    // record are known.
    words_.resize(9);
    Add(META_SETMAPMODE, {MM_ANISOTROPIC});
    Add(META_SETWINDOWORG, {0, 0});
    // Parameters are written in reverse, so height comes before width.
    Add(META_SETWINDOWEXT, {height, width});
    Add(META_SETBKMODE, {TRANSPARENT});
    Add(META_SETTEXTALIGN, {TA_BASELINE});
    Add(META_SETSTRETCHBLTMODE, {COLORONCOLOR});
  }

  std::vector<uint16_t> Finish() {
    // A record with function 0 and no parameters closes the file; it has to be added before the
    // size is taken.
    Add(0, {});
    uint32_t size = static_cast<uint32_t>(words_.size());
    uint16_t header[] = {1,
                         9,
                         0x300,
                         static_cast<uint16_t>(size),
                         static_cast<uint16_t>(size >> 16),
                         3,
                         static_cast<uint16_t>(longest_),
                         static_cast<uint16_t>(longest_ >> 16),
                         0};
    std::copy_n(header, 9, words_.begin());
    // Gives the words away, so this is the last call on a writer.
    return std::move(words_);
  }

  void Clip(const QRegion& region) override {
    // Only a rectangle can be said: the clip region is the whole again after RestoreDC.
    if (clipped_) {
      // Going back also brings back the objects and colour from before SaveDC. What was noted
      // since then is no longer true, so it is emptied and the next drawing selects anew.
      Add(META_RESTOREDC, {-1});
      pen_ = brush_ = font_ = {};
      color_ = CLR_INVALID;
      clipped_ = false;
    }
    // A null region means no clipping, and the restored state already has none.
    if (region.isNull()) return;
    Add(META_SAVEDC, {});
    QRect r = region.boundingRect();
    constexpr int f = Recorder::fineness;
    // QRect's right and bottom lie inside, hence + 1. A rectangle from x = 10 with width 100 has
    // right() = 109 and is written with 110. Multiplying by the fineness cancels the division in
    // Small.
    Add(META_INTERSECTCLIPRECT,
        {Small((r.bottom() + 1) * f), Small((r.right() + 1) * f), Small(r.top() * f), Small(r.left() * f)});
    clipped_ = true;
  }

  void Area(const QRect& area, const Brush& brush, DWORD operation) override {
    SelectBrush(brush);
    constexpr int f = Recorder::fineness;
    // The operation takes two words, low one first, then height, width, y and x.
    Add(META_PATBLT, {Low(operation), High(operation), Small(area.height() * f), Small(area.width() * f),
                      Small(area.top() * f), Small(area.left() * f)});
  }

  void Polygons(const QList<QPolygon>& polygons, bool winding, const Brush& brush) override {
    SelectBrush(brush);
    // A polygon record also draws an outline with the current pen; the null pen prevents that.
    SelectPen({PS_NULL, 0, 0, 0, 0});
    Add(META_SETPOLYFILLMODE, {winding ? WINDING : ALTERNATE});
    std::vector<int> numbers{static_cast<int>(polygons.size())};
    for (const QPolygon& polygon : polygons) numbers.push_back(static_cast<int>(polygon.size()));
    // A second loop, since the format wants the sizes of all polygons before the first point.
    for (const QPolygon& polygon : polygons) AddPoints(numbers, polygon);
    Add(META_POLYPOLYGON, numbers);
  }

  void Lines(const QList<QPolygon>& lines, const Pen& pen, int width) override {
    SelectPen({static_cast<int>(std::min<UINT>(pen.style, PS_NULL)), Small(width), 0, Low(pen.color), High(pen.color)});
    for (const QPolygon& line : lines) {
      std::vector<int> numbers{static_cast<int>(line.size())};
      AddPoints(numbers, line);
      Add(META_POLYLINE, numbers);
    }
  }

  bool Text(const TextRun& run, const LOGFONTW& font, QPoint origin, const std::vector<int>& advances) override {
    CHARSETINFO info;
    BYTE charset = font.lfCharSet == DEFAULT_CHARSET ? ANSI_CHARSET : font.lfCharSet;
    // Page 42 can't be converted here and would yield an empty string, so 1252 takes its place.
    UINT codePage = TranslateCharsetInfo(charset, &info, TCI_SRCCHARSET) && info.ciACP != 42 ? info.ciACP : 1252;
    // Letters that don't survive the way there and back would be changed in the file. The refusal
    // comes before anything is written.
    if (MultiByteToWideChar(codePage, WideCharToMultiByte(codePage, run.text)) != run.text) return false;
    std::string name = WideCharToMultiByte(codePage, font.lfFaceName);
    name.resize(32);
    // The name has a fixed field of 32 bytes and must end in a zero, which leaves 31 for letters.
    name.back() = 0;
    // Byte fields share words, the first in the low half: charset << 8 puts the charset at byte
    // 13, pitch and family land at byte 17.
    std::vector<int> description{Small(font.lfHeight),
                                 Small(font.lfWidth),
                                 font.lfEscapement,
                                 font.lfOrientation,
                                 font.lfWeight,
                                 font.lfItalic,
                                 charset << 8,
                                 0,
                                 font.lfPitchAndFamily << 8};
    for (size_t i = 0; i < name.size(); i += 2)
      description.push_back(static_cast<uint8_t>(name[i]) | static_cast<uint8_t>(name[i + 1]) << 8);
    Select(font_, META_CREATEFONTINDIRECT, description);
    // Works because a braced list is evaluated from left to right: color_ is set before High reads
    // it.
    if (color_ != run.color) Add(META_SETTEXTCOLOR, {Low(color_ = run.color), High(color_)});

    // One byte a letter keeps the letters and their distances together.
    std::vector<int> numbers{Small(origin.y()), Small(origin.x()), 0, 0};
    std::string text;
    std::vector<int> distances;
    double at = 0, written = 0;
    for (size_t i = 0; i < run.text.size(); ++i) {
      std::string letter = WideCharToMultiByte(codePage, run.text.substr(i, 1));
      at += advances[i];
      for (size_t byte = 0; byte < letter.size(); ++byte) {
        text += letter[byte];
        // Distances are taken between rounded positions, so rounding errors don't add up: ends at
        // 1.4, 2.8 and 4.2 become 1, 3 and 4, giving 1, 2 and 1. In a letter of two bytes the
        // first gets 0 and the last the whole distance.
        int end = byte + 1 < letter.size() ? static_cast<int>(written) : Small(static_cast<int>(at));
        distances.push_back(end - static_cast<int>(written));
        written = end;
      }
    }
    // The true length has to be noted before the padding to whole words.
    numbers[2] = static_cast<int>(text.size());
    if (text.size() % 2) text += '\0';
    for (size_t i = 0; i < text.size(); i += 2)
      numbers.push_back(static_cast<uint8_t>(text[i]) | static_cast<uint8_t>(text[i + 1]) << 8);
    numbers.insert(numbers.end(), distances.begin(), distances.end());
    Add(META_EXTTEXTOUT, numbers);
    return true;
  }

  void Image(const QRect& place, const QImage& image, DWORD operation) override {
    // No transparency in this format: it lies on white.
    QImage plain(image.size(), QImage::Format_RGB32);
    plain.fill(Qt::white);
    // The painter is a temporary and is gone at the end of the statement, before the pixels are
    // read.
    QPainter(&plain).drawImage(0, 0, image);
    int width = plain.width(), height = plain.height(), stride = static_cast<int>(RowBytes(width, 24));
    std::vector<int> numbers{
        Low(operation),       High(operation),    DIB_RGB_COLORS,     height, width, 0, 0, Small(place.height()),
        Small(place.width()), Small(place.top()), Small(place.left())};
    BITMAPINFOHEADER header;
    header.biWidth = width;
    header.biHeight = height;
    header.biBitCount = 24;
    header.biSizeImage = static_cast<DWORD>(stride * height);
    std::vector<uint16_t> data((sizeof header + header.biSizeImage) / 2);
    auto bytes = reinterpret_cast<uint8_t*>(data.data());
    std::memcpy(bytes, &header, sizeof header);
    for (int y = 0; y < height; ++y) {
      // A positive height means the bottom row comes first, so rows are fetched in reverse.
      const uchar* from = plain.constScanLine(height - 1 - y);
      uint8_t* to = bytes + sizeof header + ptrdiff_t{y} * stride;
      // Pixels have four bytes in the image and three in the file; the fourth is dropped.
      for (int x = 0; x < width; ++x) std::memcpy(to + x * 3, from + x * 4, 3);
    }
    Add(META_STRETCHDIB, numbers, data);
  }

 private:
  // What is selected now, by its description, which spares equal objects. An empty description and
  // place -1 mean unknown.
  struct Selected {
    std::vector<int> description;
    int place = -1;
  };

  static int Low(DWORD value) { return static_cast<int>(value & 0xFFFF); }
  static int High(DWORD value) { return static_cast<int>(value >> 16); }
  int Small(int fine) const {
    // Rounds after dividing and clamps, as a value beyond 16 bits would otherwise wrap to the
    // other side of the drawing.
    return std::clamp(static_cast<int>(std::lround(double(fine) / divisor_)), -32768, 32767);
  }

  void AddPoints(std::vector<int>& numbers, const QPolygon& polygon) const {
    for (QPoint point : polygon) numbers.push_back(Small(point.x())), numbers.push_back(Small(point.y()));
  }

  void Add(uint16_t function, const std::vector<int>& numbers, const std::vector<uint16_t>& more = {}) {
    // Counted in words with the three of the head: RestoreDC with -1 is 4, 0, the function and
    // 0xFFFF.
    uint32_t size = static_cast<uint32_t>(3 + numbers.size() + more.size());
    longest_ = std::max(longest_, size);
    words_.insert(words_.end(), {static_cast<uint16_t>(size), static_cast<uint16_t>(size >> 16), function});
    for (int number : numbers) words_.push_back(static_cast<uint16_t>(number));
    words_.insert(words_.end(), more.begin(), more.end());
  }

  // Makes an object and selects it in place of the last of its kind, whose place becomes free.
  void Select(Selected& selected, uint16_t function, const std::vector<int>& description) {
    if (selected.description == description) return;
    // Same rule as a player's: the first free place. The new object is made before the old one is
    // deleted, so changing pens alone alternates between places 0 and 1.
    size_t place = static_cast<size_t>(std::find(used_.begin(), used_.end(), false) - used_.begin());
    if (place == used_.size()) used_.push_back(false);
    used_[place] = true;
    Add(function, description);
    Add(META_SELECTOBJECT, {static_cast<int>(place)});
    // Inside a saved state the old one comes back later: it stays.
    if (selected.place >= 0 && !clipped_) {
      Add(META_DELETEOBJECT, {selected.place});
      used_[static_cast<size_t>(selected.place)] = false;
    }
    selected = {description, static_cast<int>(place)};
  }
  void SelectPen(const std::vector<int>& description) { Select(pen_, META_CREATEPENINDIRECT, description); }
  void SelectBrush(const Brush& brush) {
    // Patterns aren't carried over; a solid grey brush replaces them.
    UINT style = brush.style == BS_PATTERN ? BS_SOLID : brush.style;
    COLORREF color = brush.style == BS_PATTERN ? 0x808080 : brush.color;
    Select(brush_, META_CREATEBRUSHINDIRECT, {static_cast<int>(style), Low(color), High(color), brush.hatch});
  }

  std::vector<uint16_t> words_;
  uint32_t longest_ = 0;
  int divisor_;
  // Has to mirror the object table a player builds from these records, or selections would hit the
  // wrong object.
  std::vector<bool> used_;
  Selected pen_, brush_, font_;
  // Black, the text colour a new context starts with, so black text needs no record at first.
  COLORREF color_ = 0;
  bool clipped_ = false;
};

}  // namespace

UINT GetWinMetaFileBits(HENHMETAFILE metafile, UINT size, BYTE* bits, int, HDC) {
  if (!metafile) return 0;
  // Drawn at 1440 units an inch, or as many as 16 bits hold.
  const RECT& frame = metafile->header.rclFrame;
  double width = (double(frame.right) - frame.left) / 2540, height = (double(frame.bottom) - frame.top) / 2540;
  if (width <= 0 || height <= 0) return 0;
  // An edge of 10 inches gets 14400 units; one of 40 inches would need 57600, so the scale falls
  // to 750 and the edge has 30000.
  double scale = std::min(1440.0, 30000 / std::max(width, height));
  int across = std::max(1, static_cast<int>(std::lround(width * scale))),
      down = std::max(1, static_cast<int>(std::lround(height * scale)));
  auto writer = std::make_unique<WmfRecordWriter>(across, down, Recorder::fineness);
  // Ownership moves to the context below; this reference stays usable until DeleteDC.
  WmfRecordWriter& records = *writer;
  SIZE pixels{across, down}, micrometers{static_cast<LONG>(width * 25400), static_cast<LONG>(height * 25400)};
  HDC dc = NewContext(std::make_unique<Recorder>(std::move(writer), pixels, micrometers));
  RECT whole{0, 0, across - 1, down - 1};
  PlayEnhMetaFile(dc, metafile, &whole);
  // Must precede DeleteDC, which takes the writer with it.
  std::vector<uint16_t> words = records.Finish();
  DeleteDC(dc);
  UINT count = static_cast<UINT>(words.size() * 2);
  // Without a buffer the caller just learns the size in bytes; the drawing is played in full for
  // that as well.
  if (!bits) return count;
  if (size < count) return 0;
  std::memcpy(bits, words.data(), count);
  return count;
}
