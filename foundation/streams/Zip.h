// Zip archives, the containers of DOCX, ODT and EPUB. Entry names are separated by "/".
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/streams/Streams.h"
#include "platform/Files.h"

// Writes an archive. It appears under its name when Finish has succeeded, and not before.
class TZipFile {
 public:
  bool Stored = false;        // the next entries are not deflated
  bool ShowProgress = false;  // in the main window, for each file

  TZipFile();
  ~TZipFile();  // without Finish nothing remains

  bool Open(std::u16string_view path);
  void Open(TStream& target);  // such as a TMemoryStream, which holds the archive after Finish
  // A name that is there already becomes "name (2).ext". A file that cannot be read is reported to the user. One
  // failure, and Finish fails too.
  bool AddFile(std::u16string_view source, std::u16string_view name);
  bool AddBytes(std::string_view bytes, std::u16string_view name);
  bool Finish();

 private:
  struct TEntry;
  std::u16string UniqueName(std::u16string_view name) const;
  void BeginEntry(std::u16string_view name, int64_t modified);
  void WriteEntryData(std::string_view data);
  void EndEntry();

  std::unique_ptr<TReplaceFileStream> file_;
  TStream* target_ = nullptr;
  std::vector<std::u16string> names_;
  std::string directory_;
  std::unique_ptr<TEntry> entry_;
  int count_ = 0;
  bool failed_ = false;
};

struct TZipFolderOptions {
  std::string MimeType;        // becomes the first entry, "mimetype", stored
  bool StorePictures = false;  // PNG and JPEG files are not deflated again
  bool ShowProgress = false;
  std::map<std::u16string, std::u16string> Sources;  // files of the folder whose data come from another file
};
// Packs all files of a folder tree, in the order of their paths.
bool ZipFolder(std::u16string_view folder, std::u16string_view archive, const TZipFolderOptions& options = {});

// Reads an archive. Entries are found ignoring case. Folders, empty entries, and names that lead out of the archive's
// folder are not listed; damage ends the listing. Of an archive that has lost its directory, the entries are found
// that still follow each other.
class TUnpackedZip {
 public:
  // folder is where Extract puts entries. The handle may be closed afterwards.
  explicit TUnpackedZip(HFILE file, std::u16string_view folder = {});
  explicit TUnpackedZip(std::u16string_view path, std::u16string_view folder = {});
  explicit TUnpackedZip(std::string_view bytes);  // which must live as long as it does
  TUnpackedZip(const TUnpackedZip&) = delete;

  bool IsDamaged() const { return damaged_; }  // entries may be missing
  std::vector<std::u16string> Names() const;   // sorted
  bool Contains(std::u16string_view name) const;
  int64_t SizeOf(std::u16string_view name) const;  // -1 when there is no such entry
  // The bytes of an entry. False when it is missing or damaged; bytes then holds what could be read.
  bool Read(std::u16string_view name, std::string& bytes) const;
  // Writes an entry to a file: target, or its own place below the folder (once). False when it is missing, damaged (the
  // file then holds what could be read) or cannot be written.
  bool Extract(std::u16string_view name, std::u16string_view target = {});
  std::u16string PathOf(std::u16string_view name) const;  // where Extract puts it

 private:
  struct TEntry {
    std::u16string Name;
    std::string_view Data;
    int64_t Size = 0;
    uint32_t Crc = 0;
    bool Deflated = false;
    mutable bool Extracted = false;
  };
  void List();
  bool ReadDirectory();
  void Salvage();
  void Add(std::string_view name, uint32_t flags, TEntry entry);
  const TEntry* Find(std::u16string_view name) const;

  std::string own_;
  std::string_view archive_;
  bool damaged_ = false;
  std::u16string folder_;
  std::map<std::u16string, TEntry> entries_;  // by lower-case name
};
