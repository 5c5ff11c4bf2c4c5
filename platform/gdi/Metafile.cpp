// Metafile handles: their bytes, headers and palettes.
#include "platform/gdi/Metafile.h"

#include <memory>

// The size is rounded up to a multiple of 4, since each record must start on such a boundary: 3
// numbers and 5 extra bytes give 8 + 12 + 5 = 25, so 28. The resize zeroes the padding. It may
// also move the buffer, so `more` must not point into bytes_.
void EmfWriter::Add(DWORD type, std::initializer_list<int> numbers, const void* more, size_t size) {
  size_t whole = (8 + numbers.size() * 4 + size + 3) & ~size_t{3}, at = bytes_.size();
  bytes_.resize(at + whole);
  DWORD head[] = {type, static_cast<DWORD>(whole)};
  std::memcpy(bytes_.data() + at, head, 8);
  std::copy(numbers.begin(), numbers.end(), reinterpret_cast<int*>(bytes_.data() + at + 8));
  if (size) std::memcpy(bytes_.data() + at + 8 + numbers.size() * 4, more, size);
  ++records_;
}

// Closes the file and moves its bytes into the new metafile, so the writer is spent afterwards.
// The caller owns the result and frees it with DeleteEnhMetaFile.
HENHMETAFILE EmfWriter::Finish(const RECT& frame, SIZE pixels, SIZE micrometers) {
  // No palette entries, which would start at offset 16; the last number repeats the record's own
  // size, 8 + 3 * 4 = 20.
  Add(EMR_EOF, {0, 16, 20});
  auto metafile = std::make_unique<HENHMETAFILE_>();
  ENHMETAHEADER& header = metafile->header;
  header.nSize = sizeof header;
  header.rclFrame = frame;
  // A frame unit is 10 micrometers, hence the factor 10. With 1920 pixels on 480000 micrometers, a
  // right edge of 1000 gives 1000 * 19200 / 480000 = 40, less 1 because bounds include their last
  // pixel.
  header.rclBounds = {MulDiv(frame.left, pixels.cx * 10, micrometers.cx),
                      MulDiv(frame.top, pixels.cy * 10, micrometers.cy),
                      MulDiv(frame.right, pixels.cx * 10, micrometers.cx) - 1,
                      MulDiv(frame.bottom, pixels.cy * 10, micrometers.cy) - 1};
  header.nBytes = static_cast<DWORD>(bytes_.size());
  header.nRecords = records_;
  // One more than the objects made, because handle 0 is reserved.
  header.nHandles = static_cast<WORD>(std::min(handles_ + 1, 0xFFFF));
  header.szlDevice = pixels;
  header.szlMillimeters = {micrometers.cx / 1000, micrometers.cy / 1000};
  header.szlMicrometers = micrometers;
  std::memcpy(bytes_.data(), &header, sizeof header);
  metafile->bytes = std::move(bytes_);
  return metafile.release();
}

HENHMETAFILE SetEnhMetaFileBits(UINT size, const BYTE* bits) {
  constexpr UINT smallest = 88;  // the header of the first version
  RecordView file(bits, size);
  // The null test must come before the first Word, which would read through the pointer.
  if (!bits || size < smallest || file.Word(0) != EMR_HEADER || file.Word(40) != 0x464D4520) return nullptr;
  DWORD headerSize = file.Word(4);
  if (headerSize < smallest || headerSize > size || headerSize % 4) return nullptr;
  auto metafile = std::make_unique<HENHMETAFILE_>();
  ENHMETAHEADER& header = metafile->header;
  // The description counts as part of the header, and may begin where later versions have more of their own.
  const DWORD description = file.Word(60) != 0 && file.Word(64) >= smallest ? file.Word(64) : headerSize;
  // A header of 108 bytes whose description starts at 88 yields just 88 bytes of fields.
  const size_t fields = std::min({size_t{headerSize}, size_t{description}, sizeof header});
  std::memcpy(&header, bits, fields);
  // A cut at 104 bytes would leave a width without a height here.
  if (fields < sizeof header) header.szlMicrometers = {};
  // A frame or a device without a size can't be placed anywhere.
  if (header.szlDevice.cx <= 0 || header.szlDevice.cy <= 0 || header.szlMillimeters.cx <= 0 ||
      header.szlMillimeters.cy <= 0)
    return nullptr;
  // nBytes comes from the input and is held between headerSize and size: with 500 bytes given, a
  // claim of 900 keeps 500.
  metafile->bytes.assign(bits, bits + std::min(size, std::max(header.nBytes, headerSize)));
  return metafile.release();
}

// Null bits ask for the size needed. A buffer that is too small gets nothing, not a part.
UINT GetEnhMetaFileBits(HENHMETAFILE metafile, UINT size, BYTE* bits) {
  if (!metafile) return 0;
  UINT count = static_cast<UINT>(metafile->bytes.size());
  if (!bits) return count;
  if (size < count) return 0;
  std::memcpy(bits, metafile->bytes.data(), count);
  return count;
}

// Unlike the bits, the header may be fetched in part: a smaller size gets its first bytes.
UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header) {
  if (!metafile) return 0;
  if (!header) return sizeof *header;
  size = std::min<UINT>(size, sizeof *header);
  std::memcpy(header, &metafile->header, size);
  return size;
}

UINT GetEnhMetaFilePaletteEntries(HENHMETAFILE metafile, UINT count, PALETTEENTRY* entries) {
  if (!metafile || !metafile->header.nPalEntries) return 0;
  // They stand in the last record.
  const std::vector<uint8_t>& bytes = metafile->bytes;
  // The subtraction can't wrap, as a record is never stepped over unless it fits in what remains.
  for (size_t at = 0; bytes.size() - at >= 8;) {
    RecordView record(bytes.data() + at, bytes.size() - at);
    DWORD size = record.Word(4);
    // A size of 0 would keep the loop in place forever.
    if (size < 8 || size > record.Size()) return 0;
    if (record.Word(0) == EMR_EOF) {
      DWORD stored = record.Word(8), offset = record.Word(12);
      // The limit on the number keeps stored * 4 from overflowing, and the entries must lie within
      // this record, not just within the file.
      if (stored > 0xFFFF || !RecordView(record.Data(), size).Has(offset, stored * 4)) return 0;
      if (!entries) return stored;
      count = std::min(count, stored);
      std::memcpy(entries, record.Data() + offset, count * sizeof *entries);
      return count;
    }
    at += size;
  }
  return 0;
}

HENHMETAFILE CopyEnhMetaFileW(HENHMETAFILE metafile, const WCHAR*) {
  return metafile ? new HENHMETAFILE_(*metafile) : nullptr;
}

BOOL DeleteEnhMetaFile(HENHMETAFILE metafile) {
  delete metafile;
  return metafile != nullptr;
}
