// Reading a 16-bit metafile: its records are translated into those of an enhanced one.
//
// Such a file counts in its own units and leaves open how large it is; whoever holds it says so. Its records therefore
// fill the frame given, whatever they say about the device they were once made for.
#include "platform/Nls.h"
#include "platform/gdi/Dibs.h"
#include "platform/gdi/Metafile.h"
#include "platform/gdi/Wmf.h"

namespace {

// Turns 16-bit records into enhanced ones in one walk: Read checks the header and hands each
// record to Translate, which rereads its reversed words and adds matching records to emf_. Objects
// of the old format have no names, just places in a table, so Create and the select and delete
// cases must fill and free places exactly as a player would. Meanwhile Cover gathers bounds from
// drawing records. SetWinMetaFileBits needs them when no window extent turned up: it then
// translates the same bytes again with the covered area as window.
struct Window {
  POINT origin;
  SIZE extent;
};

// One instance serves one pass. Bounds, object places, window and code page carry over from record
// to record and nothing resets them, so a second pass needs a new Translator.
class Translator {
 public:
  // Nothing when the bytes aren't such a file.
  bool Read(const uint8_t* bits, size_t size, SIZE device, const Window* window);
  // Ends the pass, so it belongs after Read; the frame decides how large the picture is, while the
  // records merely fill it.
  HENHMETAFILE Finish(const RECT& frame, SIZE pixels, SIZE micrometers) {
    return emf_.Finish(frame, pixels, micrometers);
  }

  // Becomes true with the first window extent whose sides are both nonzero. An origin alone
  // doesn't count, as it says nothing about size.
  bool HasWindow() const { return hasWindow_; }
  // What the drawing covers, for files that never say it.
  Window Covered() const {
    // Bounds that are empty or flat in one direction can't serve as a window, since an extent of
    // zero can't be scaled; a square of 1000 units stands in.
    if (left_ >= right_ || top_ >= bottom_) return {{0, 0}, {1000, 1000}};
    // With y growing upwards the window starts at the largest y and has a negative height. Points
    // from (10, 20) to (110, 70) give origin (10, 70) and extent (100, -50), so y = 70 lands at
    // the top.
    if (upwards_) return {{left_, bottom_}, {right_ - left_, top_ - bottom_}};
    return {{left_, top_}, {right_ - left_, bottom_ - top_}};
  }

 private:
  void Translate(uint16_t function, const RecordView& r);
  void Text(const RecordView& r, size_t at, int count, POINT place, int options, const RECT& rect, size_t advancesAt);
  void Bitmap(const RecordView& r, size_t at, int usage, const QRect& to, const QRect& from, DWORD operation,
              bool corner);
  // Gives the object's place.
  size_t Create(DWORD type, std::vector<int> description, const void* more = nullptr, size_t size = 0);

  // The parameters stand in reverse order.
  static int Number(const RecordView& r, size_t index) { return r.Get<int16_t>(index * 2); }
  // From index on, the words are bottom, right, top, left; reading them backwards gives the order
  // RECT wants.
  static RECT Rect(const RecordView& r, size_t index) {
    return {Number(r, index + 3), Number(r, index + 2), Number(r, index + 1), Number(r, index)};
  }
  void Cover(int x, int y) {
    left_ = std::min(left_, x), right_ = std::max(right_, x);
    top_ = std::min(top_, y), bottom_ = std::max(bottom_, y);
  }
  // Two opposite corners are enough, and they may come in either order, because each point is
  // compared with all four bounds.
  void Cover(const RECT& rect) { Cover(rect.left, rect.top), Cover(rect.right, rect.bottom); }

  EmfWriter emf_;
  std::vector<bool> used_;  // the places of objects; a new one takes the first that is free
  // The enhanced handle of each place. It is drawn once, when the place is first made, and kept
  // when a later object takes the place over.
  std::vector<int> numbers_;
  std::vector<int> codePages_;  // of the fonts among them
  // Code page of the font selected last; 1252 holds until a font is selected.
  int codePage_ = 1252;
  // The window as last set. It is kept here because offset and scale records are relative, while
  // the enhanced records written for them carry absolute values.
  Window window_{{0, 0}, {1, 1}};
  bool hasWindow_ = false, upwards_ = false;
  // Starts inside out, so the first point sets all four bounds, and bounds nobody touched are
  // recognised by left_ >= right_.
  int left_ = INT32_MAX, top_ = INT32_MAX, right_ = INT32_MIN, bottom_ = INT32_MIN;
};

// A damaged record ends the walk but not the result: what came before it is kept and the answer is
// still true. Just an unfit header gives false.
bool Translator::Read(const uint8_t* bits, size_t size, SIZE device, const Window* window) {
  RecordView file(bits, size);
  int headerWords = file.Get<uint16_t>(2);
  // The header is 9 words, or 18 bytes, and the shortest record has 6, hence at least 24 bytes.
  if (size < 24 || file.Get<uint16_t>(0) < 1 || file.Get<uint16_t>(0) > 2 || headerWords != 9) return false;
  // Anisotropic mapping stretches the window over the viewport in each direction separately. That
  // is what makes the drawing fill the frame; the file's own map mode is therefore not passed on
  // by Translate.
  emf_.Add(EMR_SETMAPMODE, {MM_ANISOTROPIC});
  emf_.Add(EMR_SETVIEWPORTEXTEX, {device.cx, device.cy});
  // Without a given window the extent is 1 by 1 until the file sets its own.
  if (window) window_ = *window;
  emf_.Add(EMR_SETWINDOWEXTEX, {window_.extent.cx, window_.extent.cy});
  emf_.Add(EMR_SETWINDOWORGEX, {window_.origin.x, window_.origin.y});
  emf_.Add(EMR_SETSTRETCHBLTMODE, {HALFTONE});
  for (size_t at = 18; size - at >= 6;) {
    size_t words = file.Word(at);
    uint16_t function = file.Get<uint16_t>(at + 4);
    // Sizes count words, including the three of the record head. Fewer than 3 could stop the walk
    // from moving on, and more than what is left would reach past the end; this check also keeps
    // size - at from wrapping around. Function 0 closes the file.
    if (words < 3 || words > (size - at) / 2 || !function) break;
    // A record of 5 words has 10 bytes: 6 of head and 4 of parameters, which Translate sees from
    // offset 0.
    Translate(function, RecordView(bits + at + 6, words * 2 - 6));
    at += words * 2;
  }
  return true;
}

// Records select and delete objects by place alone, so each creating record must come through
// here, even one whose object can't be translated. Skipping one would shift the places of those
// after it.
size_t Translator::Create(DWORD type, std::vector<int> description, const void* more, size_t size) {
  // The first free place is taken, as a player does: with places 0 and 2 in use, the new object
  // becomes 1.
  size_t place = static_cast<size_t>(std::find(used_.begin(), used_.end(), false) - used_.begin());
  if (place == used_.size()) {
    used_.push_back(false);
    numbers_.push_back(emf_.NewHandle());
    codePages_.push_back(0);
  }
  used_[place] = true;
  // The place may have held a font before; a pen put there must not change the code page when it
  // is selected.
  codePages_[place] = 0;
  if (!type) return place;  // something that is never selected
  // Enhanced creation records begin with the handle, so callers pass just what follows it.
  description.insert(description.begin(), numbers_[place]);
  std::vector<uint8_t> data(description.size() * 4 + size);
  std::memcpy(data.data(), description.data(), description.size() * 4);
  if (size) std::memcpy(data.data() + description.size() * 4, more, size);
  emf_.Add(type, {}, data.data(), data.size());
  return place;
}

void Translator::Text(const RecordView& r, size_t at, int count, POINT place, int options, const RECT& rect,
                      size_t advancesAt) {
  // The length comes from the file; a negative one, or one reaching beyond the record, drops the
  // text.
  if (count < 0 || !r.Has(at, static_cast<size_t>(count))) return;
  std::string_view bytes(reinterpret_cast<const char*>(r.Data() + at), static_cast<size_t>(count));
  std::u16string text;
  // Page 42 has no converter in this program, so converting would give an empty string.
  if (codePage_ == 42) {  // symbols keep their numbers
    for (char letter : bytes) text += static_cast<char16_t>(static_cast<uint8_t>(letter));
  } else {
    text = MultiByteToWideChar(static_cast<UINT>(codePage_), bytes);
  }
  // Advances are stored one per byte. Where two bytes became one letter the counts differ and the
  // advances no longer match the letters, so they are left out.
  bool spaced = advancesAt && text.size() == bytes.size() && r.Has(advancesAt, bytes.size() * 2);
  // Letters are padded to a multiple of four because 32-bit advances follow: 3 letters take 6
  // bytes, padded to 8, and the advances start at 76 + 8 = 84.
  size_t textBytes = (text.size() * 2 + 3) & ~size_t{3};
  std::vector<uint8_t> data(textBytes + (spaced ? text.size() * 4 : 0));
  std::copy_n(reinterpret_cast<const uint8_t*>(text.data()), text.size() * 2, data.begin());
  for (size_t i = 0; spaced && i < text.size(); ++i) {
    int advance = r.Get<int16_t>(advancesAt + i * 2);
    std::memcpy(data.data() + textBytes + i * 4, &advance, 4);
  }
  Cover(place.x, place.y);
  // Offsets count from the start of the record: 8 bytes of head and 17 numbers of 4 bytes make 76,
  // where the letters begin. Changing the list of numbers means changing 76 too.
  emf_.Add(EMR_EXTTEXTOUTW,
           {0, 0, -1, -1, 2, 0, 0, place.x, place.y, static_cast<int>(text.size()), 76, options, rect.left, rect.top,
            rect.right, rect.bottom, spaced ? static_cast<int>(76 + textBytes) : 0},
           data.data(), data.size());
}

// Takes a packed DIB at offset `at`, header and colours directly followed by pixels, and passes it
// on unchanged as one block. The two enhanced records used differ in their fixed part and in the
// order of their numbers.
void Translator::Bitmap(const RecordView& r, size_t at, int usage, const QRect& to, const QRect& from, DWORD operation,
                        bool corner) {
  // The target counts as covered even if the bitmap turns out unusable below.
  Cover(to.x(), to.y());
  Cover(to.x() + to.width(), to.y() + to.height());
  if (r.Size() <= at + 12) return;
  BITMAPINFOHEADER header;
  header.biSize = r.Word(at);
  // The 12-byte header has another layout, with the bit count at offset 10; the longer ones share
  // their first 40 bytes.
  if (header.biSize == 12)
    header.biBitCount = r.Get<WORD>(at + 10);
  else if (r.Has(at, 40))
    std::memcpy(&header, r.Data() + at, 40);
  if (header.biBitCount > 32) return;
  size_t infoSize = DibInfoSize(header, static_cast<UINT>(usage)), rest = r.Size() - at;
  // Nothing would be left for pixels. From here on both parts are known to be nonempty.
  if (infoSize >= rest) return;
  int info = static_cast<int>(infoSize), bits = static_cast<int>(rest - infoSize);
  // Size of the fixed part: 8 bytes of head plus 25 numbers make 108, plus 18 numbers make 80.
  int start = corner ? 108 : 80;
  if (corner) {
    emf_.Add(EMR_STRETCHBLT,
             {0,
              0,
              -1,
              -1,
              to.x(),
              to.y(),
              to.width(),
              to.height(),
              static_cast<int>(operation),
              from.x(),
              from.y(),
              0,
              0,
              0,
              0,
              0,
              0,
              0,
              usage,
              start,
              info,
              start + info,
              bits,
              from.width(),
              from.height()},
             r.Data() + at, rest);
  } else {
    emf_.Add(EMR_STRETCHDIBITS,
             {0, 0, -1, -1, to.x(), to.y(), from.x(), from.y(), from.width(), from.height(), start, info, start + info,
              bits, usage, static_cast<int>(operation), to.width(), to.height()},
             r.Data() + at, rest);
  }
}

void Translator::Translate(uint16_t function, const RecordView& r) {
  auto n = [&](size_t index) { return Number(r, index); };
  // Also counts the rectangle as drawn; shapes use this, clip records use plain Rect.
  auto box = [&](size_t index) {
    RECT rect = Rect(r, index);
    Cover(rect);
    return rect;
  };
  // Here the words are height, width, y, x: a size rather than a second corner.
  auto area = [&](size_t index) { return QRect(n(index + 3), n(index + 2), n(index + 1), n(index)); };
  // The top byte isn't part of the red, green and blue values and is cut off. Only some cases use
  // this; in others the first words mean something else.
  int color = static_cast<int>(r.Word(0) & 0xFFFFFF);
  switch (function) {
    case META_SETBKCOLOR:
      emf_.Add(EMR_SETBKCOLOR, {color});
      break;
    case META_SETTEXTCOLOR:
      emf_.Add(EMR_SETTEXTCOLOR, {color});
      break;
    case META_SETBKMODE:
      emf_.Add(EMR_SETBKMODE, {n(0)});
      break;
    case META_SETROP2:
      emf_.Add(EMR_SETROP2, {n(0)});
      break;
    case META_SETPOLYFILLMODE:
      emf_.Add(EMR_SETPOLYFILLMODE, {n(0)});
      break;
    case META_SETTEXTALIGN:
      emf_.Add(EMR_SETTEXTALIGN, {n(0)});
      break;
    case META_SAVEDC:
      emf_.Add(EMR_SAVEDC, {});
      break;
    case META_RESTOREDC:
      emf_.Add(EMR_RESTOREDC, {n(0)});
      break;

    case META_SETMAPMODE:
      // Remembered for Covered alone: in these modes y grows upwards.
      upwards_ = n(0) >= MM_LOMETRIC && n(0) <= MM_TWIPS;
      break;
    case META_SETWINDOWEXT:
      // A side of zero would leave nothing to divide by when mapping, so the previous extent
      // stays.
      if (!n(0) || !n(1)) break;
      hasWindow_ = true;
      window_.extent = {n(1), n(0)};
      emf_.Add(EMR_SETWINDOWEXTEX, {n(1), n(0)});
      break;
    case META_SETWINDOWORG:
      window_.origin = {n(1), n(0)};
      emf_.Add(EMR_SETWINDOWORGEX, {n(1), n(0)});
      break;
    case META_OFFSETWINDOWORG:
      window_.origin = {window_.origin.x + n(1), window_.origin.y + n(0)};
      emf_.Add(EMR_SETWINDOWORGEX, {window_.origin.x, window_.origin.y});
      break;
    case META_SCALEWINDOWEXT:
      // Fractions for x and y, each denominator before its numerator. With an extent of 1000 by
      // 800 and the words 2, 1, 4, 3 the result is 750 by 400.
      window_.extent = {MulDiv(window_.extent.cx, n(3), n(2)), MulDiv(window_.extent.cy, n(1), n(0))};
      emf_.Add(EMR_SETWINDOWEXTEX, {window_.extent.cx, window_.extent.cy});
      break;

    case META_MOVETO:
    case META_LINETO:
      Cover(n(1), n(0));
      emf_.Add(function == META_MOVETO ? EMR_MOVETOEX : EMR_LINETO, {n(1), n(0)});
      break;
    case META_SETPIXEL:
      // The colour fills words 0 and 1, so the point starts at word 2.
      emf_.Add(EMR_SETPIXELV, {n(3), n(2), color});
      break;
    case META_RECTANGLE:
    case META_ELLIPSE:
    case META_INTERSECTCLIPRECT:
    case META_EXCLUDECLIPRECT: {
      // Clipping draws nothing, so its rectangles don't widen the covered area.
      RECT b = function == META_RECTANGLE || function == META_ELLIPSE ? box(0) : Rect(r, 0);
      DWORD type = function == META_RECTANGLE           ? EMR_RECTANGLE
                   : function == META_ELLIPSE           ? EMR_ELLIPSE
                   : function == META_INTERSECTCLIPRECT ? EMR_INTERSECTCLIPRECT
                                                        : EMR_EXCLUDECLIPRECT;
      emf_.Add(type, {b.left, b.top, b.right, b.bottom});
      break;
    }
    case META_OFFSETCLIPRGN:
      emf_.Add(EMR_OFFSETCLIPRGN, {n(1), n(0)});
      break;
    case META_ROUNDRECT: {
      RECT b = box(2);
      emf_.Add(EMR_ROUNDRECT, {b.left, b.top, b.right, b.bottom, n(1), n(0)});
      break;
    }
    case META_ARC:
    case META_PIE:
    case META_CHORD: {
      RECT b = box(4);
      DWORD type = function == META_ARC ? EMR_ARC : function == META_PIE ? EMR_PIE : EMR_CHORD;
      // After the box come the start point and the end point of the arc, x before y once reversed.
      emf_.Add(type, {b.left, b.top, b.right, b.bottom, n(3), n(2), n(1), n(0)});
      break;
    }
    case META_POLYGON:
    case META_POLYLINE: {
      size_t count = r.Get<uint16_t>(0);
      if (!count || !r.Has(2, count * 4)) break;
      // Points are an exception to the reversed order: x comes before y, so the block can be
      // copied as it stands.
      for (size_t i = 0; i < count; ++i) Cover(n(1 + i * 2), n(2 + i * 2));
      emf_.Add(function == META_POLYGON ? EMR_POLYGON16 : EMR_POLYLINE16, {0, 0, -1, -1, static_cast<int>(count)},
               r.Data() + 2, count * 4);
      break;
    }
    case META_POLYPOLYGON: {
      size_t figures = r.Get<uint16_t>(0), total = 0;
      if (!figures || !r.Has(2, figures * 2)) break;
      std::vector<int> data;
      for (size_t i = 0; i < figures; ++i)
        data.push_back(r.Get<uint16_t>(2 + i * 2)), total += r.Get<uint16_t>(2 + i * 2);
      // Two figures of 3 and 4 points: counts end at byte 6, seven points take 28 bytes, and data
      // ends up with 2 + 7 = 9 numbers.
      size_t points = 2 + figures * 2;
      if (!r.Has(points, total * 4)) break;
      for (size_t i = 0; i < total; ++i) {
        Cover(r.Get<int16_t>(points + i * 4), r.Get<int16_t>(points + i * 4 + 2));
        // One number carries both 16-bit coordinates of a point unchanged.
        data.push_back(r.Int(points + i * 4));
      }
      emf_.Add(EMR_POLYPOLYGON16, {0, 0, -1, -1, static_cast<int>(figures), static_cast<int>(total)}, data.data(),
               data.size() * 4);
      break;
    }

    case META_TEXTOUT: {
      int count = n(0);
      // The position follows the letters, which are padded to whole words: 5 letters occupy 6
      // bytes, so y is at 8 and x at 10. A negative count is taken as 0 here and refused in Text.
      size_t after = 2 + ((static_cast<size_t>(std::max(0, count)) + 1) & ~size_t{1});
      Text(r, 2, count, {r.Get<int16_t>(after + 2), r.Get<int16_t>(after)}, 0, {}, 0);
      break;
    }
    case META_EXTTEXTOUT: {
      int count = n(2), options = n(3);
      // The rectangle is present just with one of these flags, and then moves the letters from
      // byte 8 to byte 16. Unlike other rectangles it stands in the order left, top, right,
      // bottom.
      bool boxed = options & (ETO_OPAQUE | ETO_CLIPPED);
      size_t text = boxed ? 16 : 8;
      RECT rect = boxed ? RECT{n(4), n(5), n(6), n(7)} : RECT{};
      size_t advances = text + ((static_cast<size_t>(std::max(0, count)) + 1) & ~size_t{1});
      Text(r, text, count, {n(1), n(0)}, options & (ETO_OPAQUE | ETO_CLIPPED), rect, advances);
      break;
    }

    case META_PATBLT: {
      QRect to = area(2);
      // Edges are computed from the size because QRect::right() and bottom() lie one short of
      // them.
      Cover({to.left(), to.top(), to.left() + to.width(), to.top() + to.height()});
      emf_.Add(EMR_BITBLT, {0, 0, -1, -1, to.x(), to.y(), to.width(), to.height(), r.Int(0), 0, 0, 0,
                            0, 0, 0,  0,  0,      0,      0,          0,           0,        0, 0});
      break;
    }
    case META_DIBBITBLT: {
      QRect to = area(4);
      // No stretching in this record: the source takes its size from the target.
      Bitmap(r, 16, DIB_RGB_COLORS, to, QRect(QPoint(n(3), n(2)), to.size()), r.Word(0), true);
      break;
    }
    case META_DIBSTRETCHBLT:
      Bitmap(r, 20, DIB_RGB_COLORS, area(6), area(2), r.Word(0), true);
      break;
    case META_STRETCHDIB:
      Bitmap(r, 22, n(2), area(7), area(3), r.Word(0), false);
      break;
    case META_SETDIBTODEV: {
      QRect to = area(5);
      Bitmap(r, 18, n(0), to, QRect(QPoint(n(4), n(3)), to.size()), SRCCOPY, false);
      break;
    }

    case META_SELECTOBJECT:
    case META_DELETEOBJECT: {
      size_t place = r.Get<uint16_t>(0);
      // A place that is free or was never made is ignored, so a bad index can't reach the tables.
      if (place >= used_.size() || !used_[place]) break;
      if (function == META_DELETEOBJECT)
        used_[place] = false;
      else if (codePages_[place])
        codePage_ = codePages_[place];
      emf_.Add(function == META_SELECTOBJECT ? EMR_SELECTOBJECT : EMR_DELETEOBJECT, {numbers_[place]});
      break;
    }
    case META_CREATEPENINDIRECT:
      Create(EMR_CREATEPEN, {n(0), n(1), 0, static_cast<int>(r.Word(6) & 0xFFFFFF)});
      break;
    case META_CREATEBRUSHINDIRECT:
      Create(EMR_CREATEBRUSHINDIRECT, {std::min(n(0), 2), static_cast<int>(r.Word(2) & 0xFFFFFF), n(3)});
      break;
    case META_CREATEFONTINDIRECT: {
      LOGFONTW font;
      font.lfHeight = n(0), font.lfWidth = n(1), font.lfEscapement = n(2), font.lfOrientation = n(3),
      font.lfWeight = n(4);
      font.lfItalic = r.Get<BYTE>(10), font.lfUnderline = r.Get<BYTE>(11), font.lfStrikeOut = r.Get<BYTE>(12);
      font.lfCharSet = r.Get<BYTE>(13), font.lfPitchAndFamily = r.Get<BYTE>(17);
      std::string name;
      for (size_t i = 18; i < 50 && r.Get<char>(i); ++i) name += r.Get<char>(i);
      CHARSETINFO info;
      // The charset decides how later text is read, so its code page is noted with the font and
      // takes effect on selection.
      int codePage = TranslateCharsetInfo(font.lfCharSet, &info, TCI_SRCCHARSET) ? static_cast<int>(info.ciACP) : 1252;
      std::u16string wide = MultiByteToWideChar(1252, name);
      // At most 31 letters are copied, one less than the field holds.
      std::copy_n(wide.begin(), std::min<size_t>(wide.size(), LF_FACESIZE - 1), font.lfFaceName);
      std::vector<uint8_t> data(320);
      std::memcpy(data.data(), &font, sizeof font);
      size_t made = Create(EMR_EXTCREATEFONTINDIRECTW, {}, data.data(), data.size());
      // Has to come after Create, which sets the entry to 0.
      codePages_[made] = codePage;
      break;
    }
    case META_DIBCREATEPATTERNBRUSH: {
      BITMAPINFOHEADER header;
      if (r.Has(4, 40)) std::memcpy(&header, r.Data() + 4, 40);
      size_t info = header.biBitCount <= 32 ? DibInfoSize(header, r.Get<WORD>(2)) : 0,
             rest = r.Size() - std::min<size_t>(r.Size(), 4);
      // A pattern that can't be read becomes a grey brush instead of being dropped: its place must
      // be filled and later selections need a brush.
      if (!info || header.biSize < 40 || info >= rest) {
        Create(EMR_CREATEBRUSHINDIRECT, {0, 0x808080, 0});
        break;
      }
      // Create puts the handle in front, so the fixed part is 8 + 6 * 4 = 32 bytes and the bitmap
      // starts there.
      Create(EMR_CREATEDIBPATTERNBRUSHPT,
             {n(1), 32, static_cast<int>(info), static_cast<int>(32 + info), static_cast<int>(rest - info)},
             r.Data() + 4, rest);
      break;
    }
    case META_CREATEPATTERNBRUSH:
      Create(EMR_CREATEBRUSHINDIRECT, {0, 0x808080, 0});
      break;
    case META_CREATEPALETTE:
    case META_CREATEREGION:
      // Takes a place without writing a record, so that later objects keep their numbers.
      Create(0, {});
      break;
    default:
      break;
  }
}

}  // namespace

HENHMETAFILE SetWinMetaFileBits(UINT size, const BYTE* bits, HDC, const METAFILEPICT* picture) {
  // Always for the same device, of 96 pixels to the inch and whole millimetres: else the picture's size would depend on
  // the screen before which it was read.
  constexpr SIZE pixels{1920, 1440}, micrometers{508'000, 381'000};
  // Without a size the picture is as large as the device.
  SIZE extent{micrometers.cx / 10, micrometers.cy / 10};
  if (picture && picture->xExt > 0 && picture->yExt > 0) extent = {picture->xExt, picture->yExt};
  // Extents are in hundredths of a millimetre, the device in micrometres, hence the factor 10:
  // 2540, one inch, gives 2540 * 19200 / 508000 = 96 pixels. At least 1 keeps the viewport from
  // vanishing.
  SIZE device{std::max(1, MulDiv(extent.cx, pixels.cx * 10, micrometers.cx)),
              std::max(1, MulDiv(extent.cy, pixels.cy * 10, micrometers.cy))};
  if (!bits) return nullptr;
  Translator translator;
  if (!translator.Read(bits, size, device, nullptr)) return nullptr;
  // The file named its window, so the first pass stands.
  if (translator.HasWindow()) return translator.Finish({0, 0, extent.cx, extent.cy}, pixels, micrometers);
  Window covered = translator.Covered();
  Translator again;
  // The result needs no check, as the same bytes have just passed.
  again.Read(bits, size, device, &covered);
  return again.Finish({0, 0, extent.cx, extent.cy}, pixels, micrometers);
}
