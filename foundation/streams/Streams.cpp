/*
 * Reads and writes bytes at a position in files and in memory, with helpers built on the virtual
 * Read, Write and Seek. Those may do less than asked and say so in their result; ReadBuffer and
 * WriteBuffer turn a short count into EAbort, and CopyFrom relies on them. SaveFileBytes writes a
 * temporary file that takes the target's place in Commit, which has to follow the last write. The
 * memory streams share one pointer, size and position.
 */
#include "foundation/streams/Streams.h"

#include <algorithm>
#include <cstring>

#include "foundation/core/Errors.h"
#include "platform/Files.h"
#include "platform/Resources.h"

int64_t TStream::GetSize() {
  const int64_t position = GetPosition();
  const int64_t size = Seek(0, FromEnd);
  SetPosition(position);
  return size;
}

void TStream::ReadBuffer(void* buffer, int64_t count) {
  if (count > 0 && Read(buffer, count) != count) throw EAbort();
}

void TStream::WriteBuffer(const void* buffer, int64_t count) {
  if (count > 0 && Write(buffer, count) != count) throw EAbort();
}

int64_t TStream::CopyFrom(TStream& source, int64_t count) {
  if (count == 0) {
    source.SetPosition(0);
    count = source.GetSize();
  }
  // Blocks hold at most 65536 bytes: 150000 bytes go in steps of 65536, 65536 and 18928.
  std::vector<char> block(static_cast<size_t>(std::clamp<int64_t>(count, 0, 1 << 16)));
  for (int64_t left = count; left > 0;) {
    const int64_t step = std::min(left, static_cast<int64_t>(block.size()));
    source.ReadBuffer(block.data(), step);
    WriteBuffer(block.data(), step);
    left -= step;
  }
  return count;
}

// --- Files

namespace {

HFILE OpenByMode(std::u16string_view fileName, uint16_t mode) {
  // Has to come first: 0xFFFF has all access and sharing bits set, and the code below would take
  // it for a combination of those.
  if (mode == CreateNewFile) return CreateFileW(fileName, GENERIC_READ | GENERIC_WRITE, 0, CREATE_ALWAYS);
  // The fourth entry answers access bits of 3, which no mode names, so that the index stays within
  // the table.
  constexpr DWORD access[] = {GENERIC_READ, GENERIC_WRITE, GENERIC_READ | GENERIC_WRITE, GENERIC_READ};
  const int sharing = mode & 0xF0;
  const DWORD share = sharing == ShareDenyWrite  ? FILE_SHARE_READ
                      : sharing == ShareDenyRead ? FILE_SHARE_WRITE
                      : sharing == ShareDenyNone ? FILE_SHARE_READ | FILE_SHARE_WRITE
                                                 : 0;
  return CreateFileW(fileName, access[mode & 3], share, OPEN_EXISTING);
}

}  // namespace

TFileStream::TFileStream(std::u16string_view fileName, uint16_t mode) : handle_(OpenByMode(fileName, mode)) {
  if (mode == CreateNewFile && !IsOpen()) throw EAbort();
}

TFileStream::~TFileStream() { CloseFile(handle_); }

void TFileStream::SetSize(int64_t size) {
  Seek(size, FromStart);
  SetFileSize(handle_, size);
}

int64_t TFileStream::Read(void* buffer, int64_t count) { return IsOpen() ? ReadFile(handle_, buffer, count) : 0; }
int64_t TFileStream::Write(const void* buffer, int64_t count) {
  return IsOpen() ? WriteFile(handle_, buffer, count) : 0;
}
int64_t TFileStream::Seek(int64_t offset, TSeekOrigin origin) {
  // A file that is not open stands at 0, so GetSize gives 0 for it as well.
  return IsOpen() ? std::max<int64_t>(SetFilePointer(handle_, offset, origin), 0) : 0;
}

TReplaceFileStream::TReplaceFileStream(std::u16string_view target) : TFileStream(InvalidFile), target_(target) {
  // Not in the initializer list, because temporary_ is constructed only after the base and this
  // call needs it.
  handle_ = CreateFileBeside(target, temporary_);
  if (!IsOpen()) throw EAbort();
}

TReplaceFileStream::~TReplaceFileStream() {
  if (!committed_) DeleteFileW(temporary_);
}

int64_t TReplaceFileStream::Write(const void* buffer, int64_t count) {
  const int64_t done = TFileStream::Write(buffer, count);
  // Stays set once a write came up short, so later writes that succeed cannot hide the loss from
  // Commit.
  failed_ = failed_ || done != count;
  return done;
}

void TReplaceFileStream::Commit() {
  // After a failed write the renaming is not even tried; committed_ stays false and the destructor
  // deletes the temporary file.
  committed_ = !failed_ && PutInPlace(handle_, temporary_, target_);
  if (!committed_) throw EAbort();
}

std::string LoadFileBytes(std::u16string_view fileName) {
  TFileStream file(fileName, OpenForRead | ShareDenyNone);
  std::string bytes(static_cast<size_t>(file.GetSize()), 0);
  bytes.resize(static_cast<size_t>(file.Read(bytes.data(), static_cast<int64_t>(bytes.size()))));
  return bytes;
}

void SaveFileBytes(std::u16string_view fileName, std::string_view bytes) {
  TReplaceFileStream file(fileName);
  file.WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
  file.Commit();
}

// --- Memory

void TCustomMemoryStream::SetPointer(const void* memory, int64_t size) {
  // The block is not copied and must outlive its use here. position_ is left alone, so SetSize can
  // renew the pointer without losing the place.
  memory_ = static_cast<const uint8_t*>(memory);
  size_ = size;
}

int64_t TCustomMemoryStream::Read(void* buffer, int64_t count) {
  if (position_ < 0 || position_ >= size_ || count <= 0) return 0;
  count = std::min(count, size_ - position_);
  std::memcpy(buffer, memory_ + position_, static_cast<size_t>(count));
  position_ += count;
  return count;
}

int64_t TCustomMemoryStream::Seek(int64_t offset, TSeekOrigin origin) {
  return position_ = offset + (origin == FromStart ? 0 : origin == FromCurrent ? position_ : size_);
}

void TMemoryStream::SetSize(int64_t size) {
  data_.resize(static_cast<size_t>(std::max<int64_t>(size, 0)));
  // resize may move the bytes, so the inherited pointer is renewed; pointers taken earlier from
  // Memory, Data or Bytes may no longer hold.
  SetPointer(data_.data(), static_cast<int64_t>(data_.size()));
  position_ = std::min(position_, size_);
}

int64_t TMemoryStream::Write(const void* buffer, int64_t count) {
  if (position_ < 0 || count <= 0) return 0;
  // Writing 3 bytes at 15 into a stream of 10 makes it 18 long, and resize fills bytes 10 to 14
  // with zeros.
  if (position_ + count > size_) {
    const int64_t position = position_;
    SetSize(position + count);
    position_ = position;
  }
  std::memcpy(data_.data() + position_, buffer, static_cast<size_t>(count));
  position_ += count;
  return count;
}

TResourceStream::TResourceStream(std::string_view name, std::string_view type) {
  // The arguments change places: FindResource takes the type first.
  const std::string_view bytes = FindResource(type, name);
  SetPointer(bytes.data(), static_cast<int64_t>(bytes.size()));
}
