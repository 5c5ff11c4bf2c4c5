/*
 * Reads compound files from memory and writes new ones. The reader's constructor loads the
 * allocation table, then walks the directory tree into entries_; later calls follow chains of
 * sectors through that table. Streams below SmallStreamLimit lie in small sectors, which are
 * themselves packed into the stream of the root entry and have a table of their own. The writer
 * collects large and small sectors side by side, then adds the packed small ones, the directory
 * and the tables, since each step needs sector numbers from the steps before.
 */
#include "foundation/streams/CompoundFile.h"

#include <algorithm>

#include "foundation/streams/ByteWriter.h"
#include "foundation/streams/Bytes.h"
#include "foundation/text/Text.h"

namespace {

constexpr std::string_view Signature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr size_t HeaderSize = 512, EntrySize = 128, SmallSectorSize = 64;
constexpr size_t SmallStreamLimit = 4096;  // shorter streams lie in small sectors
constexpr size_t IndexInHeader = 109;      // sectors of the allocation table that the header names itself
// Far above the sector numbers of ordinary files, so FollowChain ends at them by its bounds check
// alone.
constexpr uint32_t IndexSector = 0xFFFFFFFC, AllocationSector = 0xFFFFFFFD, EndOfChain = 0xFFFFFFFE, None = 0xFFFFFFFF;

enum THeaderField { hfShift = 0x1E, hfDirectory = 0x30, hfSmallAllocation = 0x3C, hfMoreIndex = 0x44, hfIndex = 0x4C };
enum TEntryField { efNameSize = 64, efKind = 66, efLeft = 68, efRight = 72, efChild = 76, efStart = 116, efSize = 120 };
enum TEntryKind { ekStorage = 1, ekStream = 2, ekRoot = 5 };

// No chain is longer than all sectors together, and one that loops ends where it meets itself.
std::string FollowChain(TBytes sectors, size_t sectorSize, TBytes allocation, uint32_t sector, size_t limit) {
  std::string bytes;
  if (limit != SIZE_MAX) bytes.reserve(std::min(limit, sectors.Data.size()));
  std::vector<bool> seen(std::min(allocation.Data.size() / 4, sectors.Data.size() / sectorSize + 1));
  for (; bytes.size() < limit && sector < seen.size() && !seen[sector]; sector = allocation.Long(size_t{sector} * 4)) {
    seen[sector] = true;
    const std::string_view part = sectors.Part(sector * sectorSize, std::min(sectorSize, limit - bytes.size()));
    bytes += part;
    if (part.size() < sectorSize) break;
  }
  return bytes;
}

}  // namespace

// --- Reading

TCompoundFile::TCompoundFile(std::string_view bytes) : header_(bytes.substr(0, HeaderSize)) {
  const int shift = TBytes{header_}.Word(hfShift);
  if (!bytes.starts_with(Signature) || (shift != 9 && shift != 12)) return;
  sectorSize_ = size_t{1} << shift;
  // The header takes up a whole sector: with a shift of 12, sector 0 begins at 4096, not at 512.
  sectors_ = TBytes{bytes}.Part(sectorSize_, bytes.size());
  ReadAllocation();
  cutShort_ |= TBytes{header_}.Long(hfDirectory) >= SectorCount();
  // An entry in use beyond the last sector shows that the file was once longer. What AddAllocation
  // fills up with is None and doesn't count.
  for (size_t i = SectorCount(); i < allocation_.size() / 4; i++) cutShort_ |= TBytes{allocation_}.Long(4 * i) != None;
  ReadDirectory();
}

// The sectors of the table are named by the header, then by a chain of their own.
void TCompoundFile::ReadAllocation() {
  const TBytes header{header_}, sectors{sectors_};
  // Leaves room for one entry beyond the last sector, which the constructor tests. It also bounds
  // the loop: AddAllocation adds a full sector's worth even for a missing sector, so an index
  // chain that runs in circles comes to an end.
  const size_t needed = (SectorCount() + 1) * 4;
  TBytes index{header.Part(hfIndex, IndexInHeader * 4)};
  for (uint32_t more = header.Long(hfMoreIndex); index.Data.size() >= 4;) {
    for (size_t at = 0; at < index.Data.size(); at += 4) {
      if (allocation_.size() >= needed) return;
      AddAllocation(index.Long(at));
    }
    // The last four bytes of an index sector name the next one: 512 bytes hold 127 table sectors
    // and this link.
    index.Data = sectors.Part(more * sectorSize_, sectorSize_ - 4);
    more = sectors.Long((more + size_t{1}) * sectorSize_ - 4);
  }
}

// One that is missing or dead says nothing. The usual order is the best guess: each sector goes on in the next one.
void TCompoundFile::AddAllocation(uint32_t sector) {
  const size_t end = allocation_.size() + sectorSize_;
  const std::string_view part = TBytes{sectors_}.Part(size_t{sector} * sectorSize_, sectorSize_);
  if (sector != None && part.find_first_not_of('\0') == part.npos) {
    cutShort_ |= part.empty();
    guessed_ = true;
    TByteWriter guess;
    // With 512-byte sectors, a guess for the first table gives entry 0 the number 1 and entry 127
    // the number 128. The last sector of the file has no next one, and its entry becomes None
    // below.
    const size_t last = std::min(end / 4, SectorCount() - 1);
    for (size_t next = allocation_.size() / 4 + 1; next <= last; next++) guess.Long(next);
    allocation_ += guess.Data;
  } else {
    allocation_ += part;
  }
  // Each call must add exactly one sector's worth, or the entries of later tables would belong to
  // the wrong sectors.
  allocation_.resize(end, '\xFF');
}

void TCompoundFile::ReadDirectory() {
  const std::string directory = ReadChain(TBytes{header_}.Long(hfDirectory), SIZE_MAX);
  const auto record = [&](uint32_t index) { return TBytes{TBytes{directory}.Part(index * EntrySize, EntrySize)}; };
  const auto entry = [](TBytes bytes) {
    TEntry read{{}, bytes.Byte(efKind) == ekStream, bytes.Long(efStart), bytes.Long(efSize)};
    // The size counts the closing zero: for "Root Entry" it is 22, and the loop takes the 10 units
    // at 0 to 18.
    for (size_t at = 0; at + 2 < std::min<size_t>(bytes.Word(efNameSize), efNameSize); at += 2) {
      read.Name += bytes.Word(at);
    }
    return read;
  };
  root_ = entry(record(0));
  std::vector<bool> seen(directory.size() / EntrySize);
  lostEntries_ = seen.empty() || record(0).Byte(efKind) != ekRoot;
  for (std::vector<uint32_t> waiting = {record(0).Long(efChild)}; !waiting.empty();) {
    const uint32_t index = waiting.back();
    waiting.pop_back();
    lostEntries_ |= index != None && index >= seen.size();
    if (index == 0 || index >= seen.size() || seen[index]) continue;
    seen[index] = true;
    const TBytes bytes = record(index);
    lostEntries_ |= bytes.Byte(efKind) == 0;
    if (bytes.Byte(efKind) == ekStream || bytes.Byte(efKind) == ekStorage) entries_.push_back(entry(bytes));
    // The child of a storage is not followed, so only the root's own entries are collected.
    waiting.insert(waiting.end(), {bytes.Long(efLeft), bytes.Long(efRight)});
  }
}

const TCompoundFile::TEntry* TCompoundFile::Find(std::u16string_view name) const {
  const auto found =
      std::ranges::find_if(entries_, [&](const TEntry& entry) { return CompareOrdinalW(entry.Name, name, true) == 0; });
  return found == entries_.end() ? nullptr : &*found;
}

std::string TCompoundFile::ReadChain(uint32_t start, size_t limit) const {
  return FollowChain({sectors_}, sectorSize_, {allocation_}, start, limit);
}

std::string TCompoundFile::Read(std::u16string_view name, size_t limit) const {
  const TEntry* entry = Find(name);
  if (!entry || !entry->IsStream) return {};
  limit = std::min(limit, entry->Size);
  // The stream's full size decides where it lies, not the limit: the first 10 bytes of one with
  // 5000 still come from the large sectors.
  if (entry->Size >= SmallStreamLimit) return ReadChain(entry->Start, limit);
  const std::string sectors = ReadChain(root_.Start, root_.Size);
  const std::string allocation = ReadChain(TBytes{header_}.Long(hfSmallAllocation), SIZE_MAX);
  return FollowChain({sectors}, SmallSectorSize, {allocation}, entry->Start, limit);
}

bool TCompoundFile::IsDamaged() const {
  return guessed_ || lostEntries_ || std::ranges::any_of(entries_, [&](const TEntry& entry) {
           const bool hasSectors = entry.IsStream && entry.Size >= SmallStreamLimit;
           return hasSectors && ReadChain(entry.Start, entry.Size).size() < entry.Size;
         });
}

// --- Writing

namespace {

constexpr size_t SectorSize = 512, NumbersPerSector = SectorSize / 4;

size_t SectorsFor(size_t count, size_t perSector) { return (count + perSector - 1) / perSector; }

// Sectors of one size with their allocation table.
struct TSectors {
  size_t Size;
  TByteWriter Bytes, Allocation;

  uint32_t Count() const { return static_cast<uint32_t>(Allocation.Size() / 4); }
  uint32_t AddChain(std::string_view bytes) {
    if (bytes.empty()) return EndOfChain;
    const uint32_t start = Count();
    Bytes.Add(bytes).Align(Size);
    // Count grows with each entry: 1100 bytes from sector 5 on give 6, 7 and EndOfChain.
    for (size_t left = SectorsFor(bytes.size(), Size); left > 1; left--) Allocation.Long(Count() + 1);
    Allocation.Long(EndOfChain);
    return start;
  }
};

void FillSector(TByteWriter& numbers) {
  while (numbers.Size() % SectorSize != 0) numbers.Long(None);
}

void AddEntry(TByteWriter& directory, std::u16string_view name, int kind, uint32_t start, size_t size) {
  constexpr int black = 1;  // a tree of black nodes alone is allowed
  // A name may have at most 31 units, so that its closing zero still fits into the 64 bytes.
  directory.Utf16(name).Zeros(efNameSize - 2 * name.size()).Word(kind ? 2 * name.size() + 2 : 0);
  directory.Byte(kind).Byte(kind ? black : 0).Long(None).Long(None).Long(None).Zeros(36).Long(start).Number(size, 8);
}

// Makes a balanced tree of sorted entries, and answers with its top.
uint32_t LinkEntries(TByteWriter& directory, size_t first, size_t end) {
  // The end itself is left out: entries 1 to 7 come as 1 and 8, entry 4 is the top, and 2 and 6
  // hang below it.
  if (first >= end) return None;
  const size_t middle = (first + end) / 2;
  directory.SetLong(middle * EntrySize + efLeft, LinkEntries(directory, first, middle));
  directory.SetLong(middle * EntrySize + efRight, LinkEntries(directory, middle + 1, end));
  return static_cast<uint32_t>(middle);
}

// Puts the allocation table behind all other sectors, and writes where it is at the end of the header.
void AddAllocation(TSectors& sectors, TByteWriter& header) {
  size_t tables = 0, indexes = 0;  // the table has to describe its own sectors too
  // For 1000 sectors, 7 tables hold 896 entries and are too few; 8 hold 1024, enough for 1000 + 8.
  // Index sectors are needed only beyond 109 tables.
  while (tables * NumbersPerSector < sectors.Count() + tables + indexes) {
    tables++;
    indexes = SectorsFor(tables - std::min(tables, IndexInHeader), NumbersPerSector - 1);
  }
  const size_t firstTable = sectors.Count(), firstIndex = firstTable + tables;
  for (size_t i = 0; i < tables + indexes; i++) sectors.Allocation.Long(i < tables ? AllocationSector : IndexSector);
  FillSector(sectors.Allocation);
  sectors.Bytes.Add(sectors.Allocation.Data);

  size_t table = 0;
  const auto addIndex = [&](TByteWriter& to, size_t count) {
    for (; count > 0; count--, table++) to.Long(table < tables ? firstTable + table : None);
  };
  // The header must be filled up to hfMoreIndex by now; the two numbers and 109 names that follow
  // bring it to 512 bytes.
  header.SetLong(hfDirectory - 4, tables);
  addIndex(header.Long(indexes > 0 ? firstIndex : EndOfChain).Long(indexes), IndexInHeader);
  for (size_t i = 1; i <= indexes; i++) {
    addIndex(sectors.Bytes, NumbersPerSector - 1);
    sectors.Bytes.Long(i < indexes ? firstIndex + i : EndOfChain);
  }
}

}  // namespace

std::string WriteCompoundFile(std::vector<TCompoundStream> streams, std::string_view classId) {
  // Other programs search the tree by this order: the shorter name first, then by upper case.
  std::ranges::sort(streams, {},
                    [](const auto& stream) { return std::pair(stream.Name.size(), UpperCaseW(stream.Name)); });
  TSectors sectors{SectorSize, TByteWriter(HeaderSize)}, small{SmallSectorSize};
  size_t total = 0;
  for (const TCompoundStream& stream : streams) total += stream.Bytes.size() + 2 * SectorSize;
  sectors.Bytes.Data.reserve(total + total / 64 + 8 * SectorSize);

  TByteWriter directory;
  AddEntry(directory, u"Root Entry", ekRoot, 0, 0);
  for (const auto& [name, bytes] : streams) {
    AddEntry(directory, name, ekStream, (bytes.size() < SmallStreamLimit ? small : sectors).AddChain(bytes),
             bytes.size());
  }
  while (directory.Size() % SectorSize != 0) AddEntry(directory, {}, 0, 0, 0);
  // The class lies behind the child link of the root, which is entry 0. Replacing as many bytes as
  // it has keeps the entry's size.
  directory.Data.replace(efChild + 4, classId.size(), classId);
  directory.SetLong(efChild, LinkEntries(directory, 1, streams.size() + 1));
  // Only now are all small streams collected. The directory is copied into its sectors further
  // down, so the root's fields must be set before that.
  directory.SetLong(efStart, sectors.AddChain(small.Bytes.Data));
  directory.SetLong(efSize, small.Bytes.Size());
  FillSector(small.Allocation);

  TByteWriter header;
  header.Add(Signature).Zeros(16).Word(0x3E).Word(3).Word(0xFFFE).Word(9).Word(6).Zeros(14);
  header.Long(sectors.AddChain(directory.Data)).Long(0).Long(SmallStreamLimit);
  header.Long(sectors.AddChain(small.Allocation.Data)).Long(small.Allocation.Size() / SectorSize);
  AddAllocation(sectors, header);
  return std::move(sectors.Bytes.Data.replace(0, HeaderSize, header.Data));
}
