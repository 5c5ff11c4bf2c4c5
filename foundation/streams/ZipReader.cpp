// Reads zip archives. Nothing in them is trusted: every offset and size is checked before it is used.
#include <algorithm>

#include "foundation/core/Errors.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// The fixed parts only; names, extra fields and comments come on top.
constexpr size_t LocalHeaderSize = 30, RecordSize = 46, EndSize = 22;
constexpr uint32_t Encrypted = 1, SizesBehind = 8, Utf8Name = 0x0800;  // flags of an entry

// Little-endian numbers; the caller has checked that they are there.
uint32_t Number(std::string_view bytes, size_t position, int size) {
  // Starts with the last byte, the highest: 34 12 gives 0x12, then 0x1234.
  uint32_t value = 0;
  for (int i = size - 1; i >= 0; --i)
    value = value << 8 | static_cast<uint8_t>(bytes[position + static_cast<size_t>(i)]);
  return value;
}

// Subtracts instead of adding, since position + size could overflow. A position of npos fails the
// first test, which Salvage uses to end its loops.
bool Fits(std::string_view bytes, uint64_t position, uint64_t size) {
  return position <= bytes.size() && size <= bytes.size() - position;
}

// A name that could lead out of the folder into which entries are put.
bool IsUnsafe(std::u16string_view name) {
  // Expects "/" as the only separator; Add has replaced the backslashes before.
  if (name.starts_with(u'/') || name.find(u'\0') != std::u16string_view::npos) return true;
  if (name.size() > 1 && name[1] == ':') return true;
  // Compares whole parts of the path: "a/../b" is refused, "a..b" is not. With <= the loop also
  // handles a name that ends in "/".
  for (size_t start = 0; start <= name.size();) {
    const size_t end = std::min(name.find(u'/', start), name.size());
    if (name.substr(start, end - start) == u"..") return true;
    start = end + 1;
  }
  return false;
}

// The locale is fixed, so that keys don't depend on the user's language. Add and Find must both
// use it.
std::u16string KeyOf(std::u16string_view name) { return LCMapStringW(0x0409, LCMAP_LOWERCASE, name); }

}  // namespace

TUnpackedZip::TUnpackedZip(HFILE file, std::u16string_view folder) : folder_(folder) {
  // The caller's place in the file is remembered here and restored after reading.
  const int64_t position = SetFilePointer(file, 0, FILE_CURRENT), size = SetFilePointer(file, 0, FILE_END);
  SetFilePointer(file, 0, FILE_BEGIN);
  own_.resize(static_cast<size_t>(std::max<int64_t>(size, 0)));
  own_.resize(static_cast<size_t>(ReadFile(file, own_.data(), size)));
  SetFilePointer(file, position, FILE_BEGIN);
  // Set only when own_ has its final size, because resizing could move the bytes under the view.
  // Entries point into them as well.
  archive_ = own_;
  List();
}

TUnpackedZip::TUnpackedZip(std::u16string_view path, std::u16string_view folder)
    : own_(LoadFileBytes(path)), archive_(own_), folder_(folder) {
  List();
}

TUnpackedZip::TUnpackedZip(std::string_view bytes) : archive_(bytes) { List(); }

void TUnpackedZip::List() {
  if (!folder_.empty() && folder_.back() != '/') folder_ += '/';
  // What doesn't begin with an entry's header gives an empty list and isn't reported as damaged.
  if (!archive_.starts_with("PK\3\4")) return;
  damaged_ = !ReadDirectory();
  // What ReadDirectory added before it failed stays. Add keeps the first entry of a name, so the
  // directory's sizes win over those found here.
  if (damaged_) Salvage();
}

void TUnpackedZip::Add(std::string_view name, uint32_t flags, TEntry entry) {
  // Without the flag the name is in the OEM code page. Backslashes must go before IsUnsafe looks
  // at the parts.
  entry.Name = ReplaceCharW((flags & Utf8Name) != 0 ? Utf8ToWide(name) : CodePageToWide(name, GetOEMCP()), '\\', '/');
  // Deflate packs at most 1032 to 1: more is a lie that would only cost memory.
  const int64_t packed = std::ssize(entry.Data);
  // Ten deflated bytes may claim up to 10320. A stored entry must have exactly its packed size.
  const bool possible = entry.Deflated ? entry.Size <= 1032 * packed : entry.Size == packed;
  if (entry.Name.empty() || entry.Name.back() == '/' || entry.Size <= 0 || !possible || IsUnsafe(entry.Name)) return;
  std::u16string key = KeyOf(entry.Name);
  // Of names that differ only in case, the first one stays.
  entries_.try_emplace(std::move(key), std::move(entry));
}

// Each entry has a header of its own, with its sizes there or behind its data.
void TUnpackedZip::Salvage() {
  const std::string_view bytes = archive_;
  // The next header is looked for behind the data of the last one, so that signatures within the
  // data aren't taken for entries.
  for (size_t header = 0; Fits(bytes, header, LocalHeaderSize); header = bytes.find("PK\3\4", header)) {
    const uint32_t flags = Number(bytes, header + 6, 2), method = Number(bytes, header + 8, 2);
    const uint32_t nameLength = Number(bytes, header + 26, 2);
    // Data follow the name and the extra field: a name of 5 bytes and no extra field put them at
    // header + 35. The check below covers the name too.
    const size_t data = header + LocalHeaderSize + nameLength + Number(bytes, header + 28, 2);
    if (data > bytes.size() || (flags & Encrypted) != 0 || (method != 0 && method != 8)) return;
    size_t sizes = header + 14;  // checksum, packed size, size
    if (flags & SizesBehind) {
      // The signature may also occur by chance in the data. Only a record whose packed size equals
      // its distance from the start of the data is taken.
      size_t end = bytes.find("PK\7\b", data);
      while (Fits(bytes, end, 16) && Number(bytes, end + 8, 4) != end - data) end = bytes.find("PK\7\b", end + 1);
      // Behind the signature come checksum, packed size and size, in the order of the header at
      // 14, so both cases are read alike below.
      sizes = Fits(bytes, end, 16) ? end + 4 : std::string_view::npos;
    }
    TEntry entry{.Deflated = method == 8};
    if (sizes != std::string_view::npos && Fits(bytes, data, Number(bytes, sizes + 4, 4))) {
      entry.Crc = Number(bytes, sizes, 4);
      entry.Data = bytes.substr(data, Number(bytes, sizes + 4, 4));
      entry.Size = Number(bytes, sizes + 8, 4);
    } else {  // the one that was cut: its size is a guess
      // Takes all that is left. Fifty times the packed size leaves room for unpacking and stays
      // below the limit in Add; Read then cuts the result to what really came.
      entry.Data = bytes.substr(data);
      entry.Size = std::ssize(entry.Data) * (entry.Deflated ? 50 : 1);
    }
    const std::string_view name = bytes.substr(header + LocalHeaderSize, nameLength);
    // Must come before the entry is moved away. data lies behind header even when the entry is
    // empty, so the loop advances.
    header = data + entry.Data.size();
    Add(name, flags, std::move(entry));
  }
}

bool TUnpackedZip::ReadDirectory() {
  const std::string_view bytes = archive_;
  if (bytes.size() < EndSize) return false;
  // The last record may be followed by a comment of up to 65535 bytes.
  const size_t end = bytes.rfind(std::string_view("PK\5\6"), bytes.size() - EndSize);
  if (end == std::string_view::npos || bytes.size() - end > EndSize + 0xFFFF) return false;
  const uint32_t count = Number(bytes, end + 10, 2);
  uint64_t position = Number(bytes, end + 16, 4);
  for (uint32_t i = 0; i < count; ++i) {
    // Each record is checked before its fields are read. Returning false here sends List to
    // Salvage.
    if (!Fits(bytes, position, RecordSize) || bytes.substr(position, 4) != "PK\1\2") return false;
    const uint32_t flags = Number(bytes, position + 8, 2), method = Number(bytes, position + 10, 2);
    if ((flags & Encrypted) != 0 || (method != 0 && method != 8)) return false;
    const uint32_t nameLength = Number(bytes, position + 28, 2), packed = Number(bytes, position + 20, 4);
    const uint64_t header = Number(bytes, position + 42, 4);
    if (!Fits(bytes, position + RecordSize, nameLength) || !Fits(bytes, header, LocalHeaderSize)) return false;
    // The lengths come from the entry's own header, since its extra field may differ from the one
    // in the directory.
    const uint64_t data = header + LocalHeaderSize + Number(bytes, header + 26, 2) + Number(bytes, header + 28, 2);
    if (bytes.substr(header, 4) != "PK\3\4" || !Fits(bytes, data, packed)) return false;

    Add(bytes.substr(position + RecordSize, nameLength), flags,
        {.Data = bytes.substr(data, packed),
         .Size = Number(bytes, position + 24, 4),
         .Crc = Number(bytes, position + 16, 4),
         .Deflated = method == 8});
    // The next record follows the name, the extra field and the comment of this one.
    position += RecordSize + nameLength + Number(bytes, position + 30, 2) + Number(bytes, position + 32, 2);
  }
  return true;
}

// The pointer stays valid as long as the object, because entries are added only during
// construction.
const TUnpackedZip::TEntry* TUnpackedZip::Find(std::u16string_view name) const {
  const auto place = entries_.find(KeyOf(name));
  return place != entries_.end() ? &place->second : nullptr;
}

std::vector<std::u16string> TUnpackedZip::Names() const {
  std::vector<std::u16string> names;
  // Sorted by the lower-case key, but given as spelled in the archive.
  for (const auto& [key, entry] : entries_) names.push_back(entry.Name);
  return names;
}

bool TUnpackedZip::Contains(std::u16string_view name) const { return Find(name) != nullptr; }

int64_t TUnpackedZip::SizeOf(std::u16string_view name) const {
  const TEntry* entry = Find(name);
  return entry != nullptr ? entry->Size : -1;
}

bool TUnpackedZip::Read(std::u16string_view name, std::string& bytes) const {
  bytes.clear();
  const TEntry* entry = Find(name);
  if (entry == nullptr) return false;
  if (entry->Deflated) {
    TCustomMemoryStream source(entry->Data.data(), static_cast<int64_t>(entry->Data.size()));
    TZDecompressionStream inflated(source, RawDeflate);
    // Makes room for the size that the archive states; the second resize cuts it to what was
    // unpacked.
    bytes.resize(static_cast<size_t>(entry->Size));
    inflated.Read(bytes.data(), entry->Size);
    bytes.resize(static_cast<size_t>(inflated.GetPosition()));
  } else {
    bytes = entry->Data;
  }
  // A result that is too short or has another checksum gives false, but bytes keeps it.
  return std::ssize(bytes) == entry->Size && UpdateCRC32(0, bytes.data(), bytes.size()) == entry->Crc;
}

std::u16string TUnpackedZip::PathOf(std::u16string_view name) const {
  const TEntry* entry = Find(name);
  return folder_ + (entry != nullptr ? entry->Name : std::u16string(name));
}

bool TUnpackedZip::Extract(std::u16string_view name, std::u16string_view target) {
  const TEntry* entry = Find(name);
  if (entry == nullptr || (target.empty() && folder_.empty())) return false;
  // Only extraction to the entry's own place is remembered; one with a target writes each time.
  if (target.empty() && entry->Extracted) return true;
  const std::u16string path = target.empty() ? folder_ + entry->Name : std::u16string(target);
  std::string bytes;
  const bool whole = Read(name, bytes);
  // Takes the path up to its last "/". Without one, npos + 1 is 0 and the path is empty.
  CreateDirectoryW(path.substr(0, path.rfind('/') + 1));
  DeleteFileW(path);  // a link in its place would lead elsewhere
  try {
    TFileStream(path, CreateNewFile).WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
  } catch (const EAbort&) {
    return false;
  }
  entry->Extracted = entry->Extracted || target.empty();
  return whole;
}
