// Byte streams over files, memory and resources, and the streams that deflate and inflate through zlib.
// A file that cannot be opened reads as empty; what cannot be created, or comes up short where an exact number of
// bytes was asked for, raises EAbort.
#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

enum TSeekOrigin { FromStart = 0, FromCurrent = 1, FromEnd = 2 };

class TStream {
 public:
  virtual ~TStream() = default;
  TStream() = default;
  TStream(const TStream&) = delete;
  TStream& operator=(const TStream&) = delete;

  virtual void SetSize(int64_t size) {}
  // The number of bytes done: fewer than asked for at the end or on failure, -1 for damaged compressed data.
  virtual int64_t Read(void* buffer, int64_t count) = 0;
  virtual int64_t Write(const void* buffer, int64_t count) = 0;
  virtual int64_t Seek(int64_t offset, TSeekOrigin origin) = 0;  // the new position

  int64_t GetPosition() { return Seek(0, FromCurrent); }
  void SetPosition(int64_t position) { Seek(position, FromStart); }
  virtual int64_t GetSize();

  // All or EAbort.
  void ReadBuffer(void* buffer, int64_t count);
  void WriteBuffer(const void* buffer, int64_t count);
  // Copies count bytes from where source stands; 0 copies the whole of source from its start. Returns the number
  // copied.
  int64_t CopyFrom(TStream& source, int64_t count);
};

// How a file is opened: access (bits 0-1) and sharing (bits 4-7). Sharing is kept among programs that lock as we do.
enum TFileMode : uint16_t {
  OpenForRead = 0x00,
  OpenForWrite = 0x01,
  OpenForReadWrite = 0x02,
  ShareExclusive = 0x10,
  ShareDenyWrite = 0x20,
  ShareDenyRead = 0x30,
  ShareDenyNone = 0x40,
  CreateNewFile = 0xFFFF,  // creates or empties the file, for reading and writing, not shared; EAbort when impossible
};

class TFileStream : public TStream {
 public:
  TFileStream(std::u16string_view fileName, uint16_t mode);
  ~TFileStream() override;

  bool IsOpen() const { return handle_ >= 0; }
  int Handle() const { return handle_; }

  void SetSize(int64_t size) override;
  int64_t Read(void* buffer, int64_t count) override;
  int64_t Write(const void* buffer, int64_t count) override;
  int64_t Seek(int64_t offset, TSeekOrigin origin) override;

 protected:
  explicit TFileStream(int handle) : handle_(handle) {}
  int handle_;
};

// The way to save anything that a user has: writes a new file beside the target and puts it in its place at the end.
// Without Commit (an exception, a full disk, a killed program) the target stays as it was.
class TReplaceFileStream : public TFileStream {
 public:
  explicit TReplaceFileStream(std::u16string_view target);  // EAbort when the file beside it cannot be created
  ~TReplaceFileStream() override;                           // removes what was not committed

  int64_t Write(const void* buffer, int64_t count) override;
  void Commit();  // flushes to the disk and renames; EAbort when any write, the flush or the renaming failed

 private:
  std::u16string target_, temporary_;
  bool failed_ = false, committed_ = false;
};

// The whole content of a file (empty when it cannot be read), and its safe replacement (EAbort on failure).
std::string LoadFileBytes(std::u16string_view fileName);
void SaveFileBytes(std::u16string_view fileName, std::string_view bytes);

// Reads a block of memory that it does not own.
class TCustomMemoryStream : public TStream {
 public:
  TCustomMemoryStream() = default;
  TCustomMemoryStream(const void* memory, int64_t size) { SetPointer(memory, size); }
  void SetPointer(const void* memory, int64_t size);

  const uint8_t* Memory() const { return memory_; }
  int64_t Size() const { return size_; }
  std::string_view Bytes() const { return {reinterpret_cast<const char*>(memory_), static_cast<size_t>(size_)}; }

  int64_t Read(void* buffer, int64_t count) override;
  int64_t Write(const void* buffer, int64_t count) override { return 0; }
  int64_t Seek(int64_t offset, TSeekOrigin origin) override;  // may leave the data; reading there gives nothing

 protected:
  const uint8_t* memory_ = nullptr;
  int64_t size_ = 0, position_ = 0;
};

// Grows as it is written to; a gap left by seeking past the end is zeros.
class TMemoryStream : public TCustomMemoryStream {
 public:
  void SetSize(int64_t size) override;
  int64_t Write(const void* buffer, int64_t count) override;
  void Clear() { SetSize(0); }
  uint8_t* Data() { return data_.data(); }

 private:
  std::vector<uint8_t> data_;
};

// The bytes of a resource of the program (platform/Resources.h); a missing one is empty.
class TResourceStream : public TCustomMemoryStream {
 public:
  TResourceStream(std::string_view name, std::string_view type);
};

inline constexpr int ZlibFormat = 15, RawDeflate = -15;  // window bits: with zlib's header, or without (zip entries)

// Deflates what is written to it into destination. Finish (or the destructor, which swallows errors) writes the end.
class TZCompressionStream : public TStream {
 public:
  explicit TZCompressionStream(TStream& destination, int level = 9, int windowBits = ZlibFormat);
  ~TZCompressionStream() override;

  int64_t Read(void* buffer, int64_t count) override { return 0; }
  int64_t Write(const void* buffer, int64_t count) override;
  int64_t Seek(int64_t offset, TSeekOrigin origin) override;  // only tells how much was written
  void Finish();

 private:
  struct TState;
  std::unique_ptr<TState> state_;
};

// Inflates source from where it stands. Stops at the end of the compressed data, at readLimit bytes of input, and at
// truncated input; damaged data give -1. Seeks forward by reading on, and back by beginning again.
class TZDecompressionStream : public TStream {
 public:
  explicit TZDecompressionStream(TStream& source, int windowBits = ZlibFormat,
                                 int64_t readLimit = std::numeric_limits<int64_t>::max());
  ~TZDecompressionStream() override;

  int64_t Read(void* buffer, int64_t count) override;
  int64_t Write(const void* buffer, int64_t count) override { return 0; }
  int64_t Seek(int64_t offset, TSeekOrigin origin) override;
  bool AtEnd() const;  // the compressed data ended as they should

 private:
  struct TState;
  std::unique_ptr<TState> state_;
};

// Whole blocks (zlib format). Cut input gives what could be inflated; damaged input gives an empty stream.
std::unique_ptr<TMemoryStream> NewMemoryStream();
std::unique_ptr<TMemoryStream> DecompressToMemoryStream(const void* input, int64_t size);
std::unique_ptr<TMemoryStream> CompressToMemoryStream(const void* input, int64_t size);
// The same for a caller that must know about damage: raises Exception. estimate is the expected size, 0 if unknown.
std::string DecompressBuf(std::string_view input, size_t estimate = 0, int windowBits = ZlibFormat);

// CRC-32 as in zip and PNG, continued from a previous value; begin with 0.
uint32_t UpdateCRC32(uint32_t crc, const void* buffer, size_t length);
