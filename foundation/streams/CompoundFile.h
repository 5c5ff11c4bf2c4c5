// Compound files, the containers of DOC: a small file system of sectors inside one file. Only the root's own entries
// are of use here; what lies in its storages belongs to embedded objects.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Reads one from memory. Names are found ignoring case. What is no compound file has no entries.
class TCompoundFile {
 public:
  explicit TCompoundFile(std::string_view bytes);  // which must live as long as this

  bool Contains(std::u16string_view name) const { return Find(name) != nullptr; }  // a stream or a storage
  // A stream, or its first bytes. Of a damaged one what can be read, of a missing one nothing.
  std::string Read(std::u16string_view name, size_t limit = SIZE_MAX) const;

  bool IsCutShort() const { return cutShort_; }  // the file ends before the last of its sectors
  bool IsDamaged() const;                        // some of its sectors are missing, or had to be guessed
  // Of a file that has lost entries of its directory, all that is behind the header: the streams are in there.
  std::string_view Remains() const { return lostEntries_ ? sectors_ : std::string_view(); }

 private:
  struct TEntry {
    std::u16string Name;
    bool IsStream;
    uint32_t Start;
    size_t Size;
  };
  size_t SectorCount() const { return (sectors_.size() + sectorSize_ - 1) / sectorSize_; }
  void ReadAllocation();
  void AddAllocation(uint32_t sector);
  void ReadDirectory();
  const TEntry* Find(std::u16string_view name) const;
  std::string ReadChain(uint32_t start, size_t limit) const;

  std::string_view sectors_;  // the file behind its header
  std::string_view header_;
  size_t sectorSize_ = 0;
  bool cutShort_ = false, guessed_ = false, lostEntries_ = false;
  std::string allocation_;  // for each sector the next one of its chain
  TEntry root_{};           // its stream holds the small streams
  std::vector<TEntry> entries_;
};

struct TCompoundStream {
  std::u16string_view Name;  // of at most 31 units
  std::string_view Bytes;
};
// A file of these streams. The class, 16 bytes or none, tells other programs whose file it is.
std::string WriteCompoundFile(std::vector<TCompoundStream> streams, std::string_view classId = {});
