/*
 * Fills, changes and saves the buffer; a reader hands out views into the caller's bytes, which
 * must outlive them.
 */
#include "foundation/containers/Memory.h"

#include "foundation/core/Errors.h"
#include "foundation/streams/Streams.h"

void TMemory::AssignBytes(const void* source, int count) {
  const auto* first = static_cast<const uint8_t*>(source);
  // The new vector is complete before the old bytes go, so the source may lie inside this buffer.
  bytes_ = std::vector<uint8_t>(first, first + count);
}

void TMemory::InsertBytes(const void* source, int position, int count) {
  const auto* first = static_cast<const uint8_t*>(source);
  const auto place = bytes_.begin() + position;
  if (first >= Data() && first < Data() + Length()) {
    // Inserting shifts or reallocates the very bytes being read, so they are copied first.
    const std::vector<uint8_t> copy(first, first + count);
    bytes_.insert(place, copy.begin(), copy.end());
  } else {
    bytes_.insert(place, first, first + count);
  }
}

void TMemory::DeleteBytes(int position, int count) {
  bytes_.erase(bytes_.begin() + position, bytes_.begin() + position + count);
}

void TMemory::LoadFromFile(std::u16string_view fileName) { AssignString(LoadFileBytes(fileName)); }

void TMemory::SaveToFile(std::u16string_view fileName) const { SaveFileBytes(fileName, AsString()); }

std::string_view TByteReader::ReadBytes(size_t count) {
  // Checked before anything is taken, so a failed read leaves rest_ as it was.
  if (count > rest_.size()) throw EAbort();
  const std::string_view bytes = rest_.substr(0, count);
  rest_.remove_prefix(count);
  return bytes;
}
