// The streams that deflate and inflate, and checksums, all through zlib.
#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>

#include "foundation/core/Errors.h"
#include "foundation/streams/Streams.h"

namespace {
constexpr size_t BlockSize = 65536;

// zlib counts in 32 bits.
uInt Portion(int64_t count) { return static_cast<uInt>(std::min<int64_t>(count, 1 << 30)); }
}  // namespace

// Compressed output passes through Buffer on its way to Destination; Written counts the
// uncompressed bytes.
struct TZCompressionStream::TState {
  explicit TState(TStream& stream) : Destination(stream) {}
  TStream& Destination;
  z_stream Z{};
  int64_t Written = 0;
  bool Finished = false;
  Bytef Buffer[BlockSize];

  // A full buffer can mean that deflate has more to give, so it is called again until room is left
  // or the stream has ended.
  void Pump(int flush) {
    int result;
    do {
      Z.next_out = Buffer;
      Z.avail_out = BlockSize;
      result = deflate(&Z, flush);
      Destination.WriteBuffer(Buffer, static_cast<int64_t>(BlockSize - Z.avail_out));
    } while (Z.avail_out == 0 && result != Z_STREAM_END);
  }
};

TZCompressionStream::TZCompressionStream(TStream& destination, int level, int windowBits)
    : state_(std::make_unique<TState>(destination)) {
  if (deflateInit2(&state_->Z, level, Z_DEFLATED, windowBits, 9, Z_DEFAULT_STRATEGY) != Z_OK) throw std::bad_alloc();
}

TZCompressionStream::~TZCompressionStream() {
  try {
    // Without this, data still held by zlib would not reach the destination.
    Finish();
  } catch (const std::exception&) {
    // Whoever needs to know calls Finish.
  }
  deflateEnd(&state_->Z);
}

int64_t TZCompressionStream::Write(const void* buffer, int64_t count) {
  const auto* bytes = static_cast<const Bytef*>(buffer);
  for (int64_t left = count; left > 0;) {
    // 3 GiB make three steps of 1 GiB. Pump returns only when a step is used up, so the address
    // can move on.
    const uInt step = Portion(left);
    state_->Z.next_in = bytes;
    state_->Z.avail_in = step;
    state_->Pump(Z_NO_FLUSH);
    bytes += step;
    left -= step;
  }
  state_->Written += std::max<int64_t>(count, 0);
  return count;
}

// Only tells how many uncompressed bytes have been written; it moves nothing, whatever the
// arguments.
int64_t TZCompressionStream::Seek(int64_t offset, TSeekOrigin origin) { return state_->Written; }

void TZCompressionStream::Finish() {
  if (state_->Finished) return;
  // Set before pumping, so that after a failed write the destructor doesn't try again.
  state_->Finished = true;
  state_->Z.avail_in = 0;
  state_->Pump(Z_FINISH);
}

struct TZDecompressionStream::TState {
  explicit TState(TStream& stream) : Source(stream) {}
  TStream& Source;
  z_stream Z{};
  int64_t Start = 0;           // where the compressed data begin in Source
  int64_t SourcePosition = 0;  // where we left off: others may read from Source in between
  int64_t ReadLimit = 0, BytesRead = 0;
  int64_t Position = 0;  // in the inflated data
  bool Ended = false, Damaged = false;
  Bytef Buffer[BlockSize];

  bool Fill() {
    // No more than ReadLimit bytes are taken from the source in all, so what lies behind them
    // there stays unread.
    const int64_t wanted = std::min<int64_t>(BlockSize, ReadLimit - BytesRead);
    if (wanted <= 0) return false;
    if (Source.GetPosition() != SourcePosition) Source.SetPosition(SourcePosition);
    const int64_t count = Source.Read(Buffer, wanted);
    if (count <= 0) return false;
    SourcePosition = Source.GetPosition();
    BytesRead += count;
    Z.next_in = Buffer;
    Z.avail_in = static_cast<uInt>(count);
    return true;
  }

  // Doesn't touch the source: the next Fill goes back to Start. Input still in Buffer is dropped,
  // as it belongs to the old place.
  void Rewind() {
    inflateReset(&Z);
    Z.avail_in = 0;
    SourcePosition = Start;
    BytesRead = Position = 0;
    Ended = Damaged = false;
  }
};

TZDecompressionStream::TZDecompressionStream(TStream& source, int windowBits, int64_t readLimit)
    : state_(std::make_unique<TState>(source)) {
  state_->Start = state_->SourcePosition = source.GetPosition();
  state_->ReadLimit = readLimit;
  if (inflateInit2(&state_->Z, windowBits) != Z_OK) throw std::bad_alloc();
}

TZDecompressionStream::~TZDecompressionStream() { inflateEnd(&state_->Z); }

int64_t TZDecompressionStream::Read(void* buffer, int64_t count) {
  TState& s = *state_;
  int64_t done = 0;
  while (done < count && !s.Ended && !s.Damaged) {
    // New input is fetched only when the old is used up. If the source has run dry, the call ends
    // with the bytes it has, and this doesn't count as damage.
    if (s.Z.avail_in == 0 && !s.Fill()) break;
    const uInt step = Portion(count - done);
    s.Z.next_out = static_cast<Bytef*>(buffer) + done;
    s.Z.avail_out = step;
    const int result = inflate(&s.Z, Z_NO_FLUSH);
    done += step - s.Z.avail_out;
    s.Ended = result == Z_STREAM_END;
    // Z_BUF_ERROR only says that no progress was possible, for want of input or room.
    s.Damaged = result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR;
  }
  s.Position += done;
  // After damage each further Read also gives -1, until Seek goes back and rewinds.
  return s.Damaged ? -1 : done;
}

// Deflated data can't be entered in the middle: going back starts over, going forward inflates and
// discards. From the end, the offset is ignored and everything is inflated, so the answer is the
// length.
int64_t TZDecompressionStream::Seek(int64_t offset, TSeekOrigin origin) {
  TState& s = *state_;
  const int64_t target = origin == FromStart     ? offset
                         : origin == FromCurrent ? s.Position + offset
                                                 : std::numeric_limits<int64_t>::max();
  if (target < s.Position) s.Rewind();
  std::vector<char> block(target > s.Position ? BlockSize : 0);
  while (s.Position < target) {
    // Stops at the end or at damage, so the answer can be less than the target.
    if (Read(block.data(), std::min<int64_t>(BlockSize, target - s.Position)) <= 0) break;
  }
  return s.Position;
}

bool TZDecompressionStream::AtEnd() const { return state_->Ended; }

std::unique_ptr<TMemoryStream> NewMemoryStream() { return std::make_unique<TMemoryStream>(); }

std::unique_ptr<TMemoryStream> DecompressToMemoryStream(const void* input, int64_t size) {
  auto result = NewMemoryStream();
  TCustomMemoryStream source(input, size);
  TZDecompressionStream inflated(source);
  std::vector<char> block(BlockSize);
  for (;;) {
    const int64_t count = inflated.Read(block.data(), BlockSize);
    // Damage empties the result, while data that merely break off keep what was inflated.
    if (count < 0) result->Clear();
    if (count <= 0) break;
    result->Write(block.data(), count);
  }
  result->SetPosition(0);
  return result;
}

std::unique_ptr<TMemoryStream> CompressToMemoryStream(const void* input, int64_t size) {
  auto result = NewMemoryStream();
  TZCompressionStream deflated(*result);
  deflated.Write(input, size);
  // Called here rather than left to the destructor, which would drop an error and write only after
  // the position was reset.
  deflated.Finish();
  result->SetPosition(0);
  return result;
}

std::string DecompressBuf(std::string_view input, size_t estimate, int windowBits) {
  TCustomMemoryStream source(input.data(), static_cast<int64_t>(input.size()));
  TZDecompressionStream inflated(source, windowBits);
  // An estimate comes from the outside too: no more than these data can possibly hold.
  std::string output(std::clamp<size_t>(estimate, 256, 1032 * input.size() + 256), 0);
  size_t length = 0;
  for (;;) {
    const int64_t count = inflated.Read(output.data() + length, static_cast<int64_t>(output.size() - length));
    if (count < 0) throw Exception("Données compressées endommagées.");
    length += static_cast<size_t>(count);
    if (inflated.AtEnd()) break;
    // No bytes although there was room: the input ran out before the end of the stream.
    if (count == 0 && length < output.size()) throw Exception("Données compressées incomplètes.");
    // The output starts with at least 256 bytes, so doubling makes room each time: 256, 512, 1024.
    if (length == output.size()) output.resize(2 * length);
  }
  output.resize(length);
  return output;
}

uint32_t UpdateCRC32(uint32_t crc, const void* buffer, size_t length) {
  if (length == 0) return crc;  // zlib begins anew for an empty buffer without an address
  return static_cast<uint32_t>(crc32_z(crc, static_cast<const Bytef*>(buffer), length));
}
