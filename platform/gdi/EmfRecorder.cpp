// Recording an enhanced metafile.
#include "platform/gdi/Dibs.h"
#include "platform/gdi/Metafile.h"
#include "platform/gdi/Recorder.h"

namespace {

// Turns drawing calls into the records of an enhanced metafile, collected in emf_. The constructor
// sets up a coordinate space in which Recorder::fineness units make one device pixel. Each drawing
// method first selects the pen, brush or font it needs and then adds its drawing record. The
// fields at the end remember what was last made and selected, so repeated settings add no records.
// CreateEnhMetaFileW puts the writer behind a Recorder in a new context, and CloseEnhMetaFile
// finds it there, finishes the metafile and deletes the context.
class EmfRecordWriter : public RecordWriter {
 public:
  explicit EmfRecordWriter(const RECT& frame, SIZE pixels, SIZE micrometers)
      : frame_(frame), pixels_(pixels), micrometers_(micrometers) {
    // The mode must come before the extents, since the fixed mapping modes ignore them.
    emf_.Add(EMR_SETMAPMODE, {MM_ANISOTROPIC});
    emf_.Add(EMR_SETWINDOWEXTEX, {1000 * Recorder::fineness, 1000 * Recorder::fineness});
    emf_.Add(EMR_SETVIEWPORTEXTEX, {1000, 1000});
    emf_.Add(EMR_SETBKMODE, {TRANSPARENT});
    emf_.Add(EMR_SETTEXTALIGN, {TA_BASELINE});
    emf_.Add(EMR_SETSTRETCHBLTMODE, {HALFTONE});
  }

  HENHMETAFILE Finish() { return emf_.Finish(frame_, pixels_, micrometers_); }

  void Clip(const QRegion& region) override {
    if (region.isNull()) {
      // A size of 0 with RGN_COPY carries no region data and removes the clipping.
      emf_.Add(EMR_EXTSELECTCLIPRGN, {0, RGN_COPY});
      return;
    }
    // The region header is 32 bytes: these four numbers and the bounding rectangle. Each rectangle
    // adds 16 bytes, so a region of one rectangle gives 12 numbers and a size of 48. Clip regions
    // count in device pixels, so nothing is multiplied by the fineness here.
    std::vector<int> data{32, RDH_RECTANGLES, region.rectCount(), region.rectCount() * 16};
    // QRect's right and bottom lie inside the rectangle, while a RECT ends just outside, hence the
    // + 1.
    auto add = [&](const QRect& r) { data.insert(data.end(), {r.left(), r.top(), r.right() + 1, r.bottom() + 1}); };
    add(region.boundingRect());
    for (const QRect& rect : region) add(rect);
    int size = static_cast<int>(data.size()) * 4;
    emf_.Add(EMR_EXTSELECTCLIPRGN, {size, RGN_COPY}, data.data(), data.size() * 4);
  }

  void Area(const QRect& area, const Brush& brush, DWORD operation) override {
    SelectBrush(brush);
    auto [x, y, width, height] = Fine(area);
    // All offsets and sizes of a source bitmap are 0, so the operation can combine only the brush
    // and what is already drawn. Bounds of 0, 0, -1, -1 are the empty rectangle.
    emf_.Add(EMR_BITBLT, {0, 0, -1, -1, x, y, width, height, static_cast<int>(operation),      0,
                          0, 0, 0,  0,  0, 0, 0,     0,      static_cast<int>(DIB_RGB_COLORS), 0,
                          0, 0, 0});
  }

  void Polygons(const QList<QPolygon>& polygons, bool winding, const Brush& brush) override {
    SelectBrush(brush);
    // The high bit marks a stock object. Without the null pen the polygons would also be outlined.
    // penNumber_ keeps its value, so Lines can select its pen again without making a new one.
    Select(pen_, 0x80000000 | NULL_PEN);
    emf_.Add(EMR_SETPOLYFILLMODE, {winding ? WINDING : ALTERNATE});
    Points(EMR_POLYPOLYGON, polygons);
  }

  void Lines(const QList<QPolygon>& lines, const Pen& pen, int width) override {
    // A width above 0 makes a geometric pen, the only kind with caps and joins. Others are
    // cosmetic and must have width 1.
    int geometric = pen.width > 0 ? 0x10000 : 0;
    int style = static_cast<int>(pen.style) | geometric | (geometric ? pen.cap << 8 | pen.join << 12 : 0);
    bool own = pen.style == PS_USERSTYLE;
    // The pen's record without its handle number. The number differs for every pen made, so it has
    // to stay out of the comparison with penMade_.
    std::vector<int> data{0,     0,
                          0,     0,
                          style, geometric ? width : 1,
                          0,     static_cast<int>(pen.color),
                          0,     own ? static_cast<int>(pen.dashes.size()) : 0};
    // Dashes grow by the same factor as the width: with pen.width 2 and width 32, a dash of 6
    // becomes 96. The lower limit of 1 keeps a pen of width 0 from dividing by zero.
    if (own)
      for (double dash : pen.dashes)
        data.push_back(static_cast<int>(std::lround(dash * width / std::max(1.0, pen.width))));
    if (data != penMade_) {
      int number = emf_.NewHandle();
      std::vector<int> record{number};
      record.insert(record.end(), data.begin(), data.end());
      emf_.Add(EMR_EXTCREATEPEN, {}, record.data(), record.size() * 4);
      penMade_ = data;
      penNumber_ = static_cast<DWORD>(number);
    }
    Select(pen_, penNumber_);
    Points(EMR_POLYPOLYLINE, lines);
  }

  bool Text(const TextRun& run, const LOGFONTW& font, QPoint origin, const std::vector<int>& advances) override {
    // Compares whole structures, so bytes behind the end of the face name count too. A difference
    // there only costs another font record.
    if (!fontMade_ || std::memcmp(&font, &*fontMade_, sizeof font)) {
      fontMade_ = font;
      int number = emf_.NewHandle();
      // The font's record goes on with names and details that may be empty.
      std::vector<uint8_t> data(320);
      std::memcpy(data.data(), &font, sizeof font);
      emf_.Add(EMR_EXTCREATEFONTINDIRECTW, {number}, data.data(), data.size());
      emf_.Add(EMR_SELECTOBJECT, {number});
    }
    // color_ starts as 0, black, which is also the text colour of a new context, so black text
    // needs no record at first.
    if (color_ != run.color) emf_.Add(EMR_SETTEXTCOLOR, {static_cast<int>(color_ = run.color)});
    // The advances must start at a multiple of 4 bytes: 3 characters take 6 bytes and are padded
    // to 8.
    int count = static_cast<int>(run.text.size()), textBytes = (count * 2 + 3) & ~3;
    std::vector<uint8_t> data(static_cast<size_t>(textBytes + count * 4));
    std::memcpy(data.data(), run.text.data(), run.text.size() * 2);
    // The buffer has room for one advance per UTF-16 unit, so advances must not hold more than
    // that.
    std::memcpy(data.data() + textBytes, advances.data(), advances.size() * 4);
    // The fixed part takes 76 bytes: 8 for type and size, then 17 numbers. The text starts there
    // and the advances follow at 76 + textBytes. The 2 is GM_ADVANCED, which leaves the two scales
    // after it unused.
    emf_.Add(EMR_EXTTEXTOUTW,
             {0, 0, -1, -1, 2, 0, 0, origin.x(), origin.y(), count, 76, 0, 0, 0, -1, -1, 76 + textBytes}, data.data(),
             data.size());
    return true;
  }

  void Image(const QRect& place, const QImage& image, DWORD operation) override {
    bool alpha = image.hasAlphaChannel();
    // 24 bits are enough without opacity; rows come from the bottom.
    int width = image.width(), height = image.height(), stride = static_cast<int>(RowBytes(width, alpha ? 32 : 24));
    BITMAPINFOHEADER header;
    header.biWidth = width;
    header.biHeight = height;
    header.biBitCount = alpha ? 32 : 24;
    header.biSizeImage = static_cast<DWORD>(stride * height);
    std::vector<uint8_t> data(sizeof header + header.biSizeImage);
    std::memcpy(data.data(), &header, sizeof header);
    for (int y = 0; y < height; ++y) {
      // Both branches read 4 bytes per pixel, so the image must have such a format. Without alpha
      // the fourth byte is dropped.
      const uchar* from = image.constScanLine(height - 1 - y);
      uint8_t* to = data.data() + sizeof header + ptrdiff_t{y} * stride;
      if (alpha)
        std::memcpy(to, from, static_cast<size_t>(width) * 4);
      else
        for (int x = 0; x < width; ++x) std::memcpy(to + x * 3, from + x * 4, 3);
    }
    int x = place.x(), y = place.y(), w = place.width(), h = place.height();
    int size = static_cast<int>(header.biSizeImage), one;
    float scale = 1;
    // The record's numbers are integers, so the 1.0 of the identity matrix is passed as its bit
    // pattern.
    std::memcpy(&one, &scale, 4);
    if (alpha) {
      constexpr int blend = 255 << 16 | AC_SRC_ALPHA << 24;
      // The header's 40 bytes start at 108, behind the fixed part, and the pixels at 148. Here the
      // operation isn't used, as the pixels' own alpha decides, with a constant alpha of 255
      // leaving it unchanged.
      emf_.Add(EMR_ALPHABLEND,
               {0, 0, -1, -1, x, y, w, h, blend, 0, 0, one, 0, 0, one, 0, 0, 0, 0, 108, 40, 148, size, width, height},
               data.data(), data.size());
    } else {
      // This fixed part is shorter: the header starts at 80 and the pixels at 120. The size to
      // draw comes last, behind the operation.
      emf_.Add(EMR_STRETCHDIBITS,
               {0, 0, -1, -1, x, y, 0, 0, width, height, 80, 40, 120, size, 0, static_cast<int>(operation), w, h},
               data.data(), data.size());
    }
  }

 private:
  struct FineRect {
    int x, y, width, height;
  };
  static FineRect Fine(const QRect& r) {
    constexpr int f = Recorder::fineness;
    return {r.x() * f, r.y() * f, r.width() * f, r.height() * f};
  }

  void Select(DWORD& current, DWORD number) {
    if (current != number) emf_.Add(EMR_SELECTOBJECT, {static_cast<int>(current = number)});
  }

  void SelectBrush(const Brush& brush) {
    if (brush.style == BS_PATTERN) {
      // The pattern's average colour: a pattern counts in the pixels of a screen, which a metafile doesn't know.
      uint64_t red = 0, green = 0, blue = 0, count = std::max<size_t>(1, brush.pattern.size());
      for (uint32_t pixel : brush.pattern) red += pixel >> 16 & 0xFF, green += pixel >> 8 & 0xFF, blue += pixel & 0xFF;
      Brush plain;
      plain.color = RGB(static_cast<int>(red / count), static_cast<int>(green / count), static_cast<int>(blue / count));
      // This goes one level deep as long as a new Brush doesn't start with BS_PATTERN. An empty
      // pattern comes out black, and one red and one blue pixel give 127, 0, 127.
      SelectBrush(plain);
      return;
    }
    std::array<int, 3> data{static_cast<int>(brush.style), static_cast<int>(brush.color), brush.hatch};
    // A solid black brush is all zeros, just like the initial brushMade_. Only the number 0 tells
    // that no brush has been made yet.
    if (!brushNumber_ || data != brushMade_) {
      brushMade_ = data;
      brushNumber_ = static_cast<DWORD>(emf_.NewHandle());
      emf_.Add(EMR_CREATEBRUSHINDIRECT, {static_cast<int>(brushNumber_), data[0], data[1], data[2]});
    }
    Select(brush_, brushNumber_);
  }

  void Points(DWORD type, const QList<QPolygon>& figures) {
    QRect bounds;
    // Four places for the bounds, then the number of figures and of all points. Two triangles give
    // 2, 6, 3, 3 and then 12 coordinates.
    std::vector<int> data{0, 0, 0, 0, static_cast<int>(figures.size()), 0};
    for (const QPolygon& figure : figures) {
      bounds |= figure.boundingRect();
      data[5] += static_cast<int>(figure.size());
      data.push_back(static_cast<int>(figure.size()));
    }
    constexpr int f = Recorder::fineness;
    // Bounds are in device pixels, unlike the points, which stay in fine units.
    data[0] = bounds.left() / f, data[1] = bounds.top() / f, data[2] = bounds.right() / f + 1,
    data[3] = bounds.bottom() / f + 1;
    // A second loop, because the record wants all counts before the first point.
    for (const QPolygon& figure : figures)
      for (QPoint point : figure) data.insert(data.end(), {point.x(), point.y()});
    emf_.Add(type, {}, data.data(), data.size() * 4);
  }

  EmfWriter emf_;
  RECT frame_;
  SIZE pixels_, micrometers_;
  DWORD pen_ = 0, brush_ = 0, penNumber_ = 0, brushNumber_ = 0;
  std::vector<int> penMade_;
  std::array<int, 3> brushMade_{};
  std::optional<LOGFONTW> fontMade_;
  COLORREF color_ = 0;
};

}  // namespace

HDC CreateEnhMetaFileW(HDC reference, const WCHAR*, const RECT* frame, const WCHAR*) {
  // At least 1, so that no measure of the device is zero.
  auto caps = [&](int index) { return std::max(1, reference ? GetDeviceCaps(reference, index) : ScreenCaps(index)); };
  SIZE pixels{caps(HORZRES), caps(VERTRES)}, micrometers{caps(HORZSIZE) * 1000, caps(VERTSIZE) * 1000};
  // Frames count in hundredths of a millimetre: 320 mm are 320000 micrometers and give 32000.
  RECT whole{0, 0, micrometers.cx / 10, micrometers.cy / 10};
  auto writer = std::make_unique<EmfRecordWriter>(frame ? *frame : whole, pixels, micrometers);
  return NewContext(std::make_unique<Recorder>(std::move(writer), pixels, micrometers));
}

HENHMETAFILE CloseEnhMetaFile(HDC dc) {
  auto* recorder = dc ? dynamic_cast<Recorder*>(dc->output.get()) : nullptr;
  auto* writer = recorder ? dynamic_cast<EmfRecordWriter*>(&recorder->Writer()) : nullptr;
  // Any other context is left alone, not deleted.
  if (!writer) return nullptr;
  // Must come before DeleteDC, because the writer belongs to the context's Recorder.
  HENHMETAFILE metafile = writer->Finish();
  DeleteDC(dc);
  return metafile;
}
