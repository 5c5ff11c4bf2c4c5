// Enhanced metafiles as bytes: their records, reading them safely and writing them.
#pragma once

#include <cstring>

#include "platform/gdi/Context.h"

// These numbers are stored in files. Most follow from their position, so a name inserted between
// two others would shift those after it, up to the next explicit value.
enum EmfType : DWORD {
  EMR_HEADER = 1,
  EMR_POLYBEZIER,
  EMR_POLYGON,
  EMR_POLYLINE,
  EMR_POLYBEZIERTO,
  EMR_POLYLINETO,
  EMR_POLYPOLYLINE,
  EMR_POLYPOLYGON,
  EMR_SETWINDOWEXTEX,
  EMR_SETWINDOWORGEX,
  EMR_SETVIEWPORTEXTEX,
  EMR_SETVIEWPORTORGEX,
  EMR_SETBRUSHORGEX,
  EMR_EOF,
  EMR_SETPIXELV,
  EMR_SETMAPPERFLAGS,
  EMR_SETMAPMODE,
  EMR_SETBKMODE,
  EMR_SETPOLYFILLMODE,
  EMR_SETROP2,
  EMR_SETSTRETCHBLTMODE,
  EMR_SETTEXTALIGN,
  EMR_SETCOLORADJUSTMENT,
  EMR_SETTEXTCOLOR,
  EMR_SETBKCOLOR,
  EMR_OFFSETCLIPRGN,
  EMR_MOVETOEX,
  EMR_SETMETARGN,
  EMR_EXCLUDECLIPRECT,
  EMR_INTERSECTCLIPRECT,
  EMR_SCALEVIEWPORTEXTEX,
  EMR_SCALEWINDOWEXTEX,
  EMR_SAVEDC,
  EMR_RESTOREDC,
  EMR_SETWORLDTRANSFORM,
  EMR_MODIFYWORLDTRANSFORM,
  EMR_SELECTOBJECT,
  EMR_CREATEPEN,
  EMR_CREATEBRUSHINDIRECT,
  EMR_DELETEOBJECT,
  EMR_ANGLEARC,
  EMR_ELLIPSE,
  EMR_RECTANGLE,
  EMR_ROUNDRECT,
  EMR_ARC,
  EMR_CHORD,
  EMR_PIE,
  EMR_SELECTPALETTE,
  EMR_CREATEPALETTE,
  EMR_SETPALETTEENTRIES,
  EMR_RESIZEPALETTE,
  EMR_REALIZEPALETTE,
  EMR_EXTFLOODFILL,
  EMR_LINETO,
  EMR_ARCTO,
  EMR_POLYDRAW,
  EMR_SETARCDIRECTION,
  EMR_SETMITERLIMIT,
  EMR_BEGINPATH,
  EMR_ENDPATH,
  EMR_CLOSEFIGURE,
  EMR_FILLPATH,
  EMR_STROKEANDFILLPATH,
  EMR_STROKEPATH,
  EMR_FLATTENPATH,
  EMR_WIDENPATH,
  EMR_SELECTCLIPPATH,
  EMR_ABORTPATH,
  // EMR_ABORTPATH is 68, so the value is given here to skip 69.
  EMR_GDICOMMENT = 70,
  EMR_FILLRGN,
  EMR_FRAMERGN,
  EMR_INVERTRGN,
  EMR_PAINTRGN,
  EMR_EXTSELECTCLIPRGN,
  EMR_BITBLT,
  EMR_STRETCHBLT,
  EMR_MASKBLT,
  EMR_PLGBLT,
  EMR_SETDIBITSTODEVICE,
  EMR_STRETCHDIBITS,
  EMR_EXTCREATEFONTINDIRECTW,
  EMR_EXTTEXTOUTA,
  EMR_EXTTEXTOUTW,
  EMR_POLYBEZIER16,
  EMR_POLYGON16,
  EMR_POLYLINE16,
  EMR_POLYBEZIERTO16,
  EMR_POLYLINETO16,
  EMR_POLYPOLYLINE16,
  EMR_POLYPOLYGON16,
  EMR_POLYDRAW16,
  EMR_CREATEMONOBRUSH,
  EMR_CREATEDIBPATTERNBRUSHPT,
  EMR_EXTCREATEPEN,
  EMR_SMALLTEXTOUT = 108,
  EMR_ALPHABLEND = 114,
  EMR_TRANSPARENTBLT = 116,
  EMR_GRADIENTFILL = 118
};

// What an HENHMETAFILE points to. The bytes hold the file as it is stored, starting with its own
// header, which may be shorter than ENHMETAHEADER; the separate header has the full set of fields,
// with 0 for those the file lacks. Code that changes one must keep the other in step.
struct HENHMETAFILE_ {
  std::vector<uint8_t> bytes;
  ENHMETAHEADER header;
};

// The bytes of one record. Numbers beyond its end are 0.
class RecordView {
 public:
  // The view doesn't own the bytes, so they must outlive it.
  RecordView(const uint8_t* data, size_t size) : data_(data), size_(size) {}
  const uint8_t* Data() const { return data_; }
  size_t Size() const { return size_; }

  // T must be a type that may be copied byte by byte. The copy also makes unaligned offsets work.
  template <class T>
  T Get(size_t at) const {
    T value{};
    // Comparing with size_ - at, after at <= size_, avoids the overflow that at + sizeof(T) could
    // have. With 10 bytes, a DWORD at 8 finds 2 left and reads as 0, not as half a number.
    if (at <= size_ && sizeof(T) <= size_ - at) std::memcpy(&value, data_ + at, sizeof(T));
    return value;
  }
  int Int(size_t at) const { return Get<int>(at); }
  DWORD Word(size_t at) const { return Get<DWORD>(at); }
  // Whether so many bytes stand there.
  bool Has(size_t at, size_t count) const { return at <= size_ && count <= size_ - at; }

 private:
  const uint8_t* data_;
  size_t size_;
};

// Puts the records of a metafile together.
class EmfWriter {
 public:
  // Leaves zeroed room for the header, so that the first record added lands right behind it.
  // Finish fills the room once the totals are known.
  EmfWriter() : bytes_(sizeof(ENHMETAHEADER)) {}

  void Add(DWORD type, std::initializer_list<int> numbers) { Add(type, numbers, nullptr, 0); }
  void Add(DWORD type, std::initializer_list<int> numbers, const void* more, size_t size);
  // An object that the following records select by its number.
  int NewHandle() { return ++handles_; }
  // The frame is in 0.01 mm; the device is the one whose pixels the records count in.
  HENHMETAFILE Finish(const RECT& frame, SIZE pixels, SIZE micrometers);

 private:
  std::vector<uint8_t> bytes_;
  // The last number given out; the first object gets 1.
  int handles_ = 0;
  // Starts at 1 for the header, which doesn't pass through Add.
  DWORD records_ = 1;
};
