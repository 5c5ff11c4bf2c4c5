// Writes zip archives.
#include <algorithm>
#include <set>

#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "platform/System.h"

namespace {

constexpr uint16_t Utf8Names = 0x0800, MaximalDeflate = 0x0002;
// Of an archive from another system, unzip takes all names for those of DOS.
constexpr uint32_t MadeOnUnix = 3 << 8, PlainFile = 0100644;

// Lowest byte first: 0x1234 in 2 bytes gives 34 12. Higher bytes are cut without notice, so
// callers check the range of what may grow too large.
void Append(std::string& bytes, uint64_t value, int size) {
  for (int i = 0; i < size; ++i, value >>= 8) bytes += static_cast<char>(value & 0xFF);
}

// Two 16-bit numbers, the time in the low one. What lies before 1980 or after 2107 becomes the nearest that fits.
uint32_t DosDateTime(int64_t sinceEpoch) {
  const SYSTEMTIME t = LocalTimeFromNanoseconds(sinceEpoch);
  // The first of January 1980: month 1 at bit 21 and day 1 at bit 16.
  if (t.wYear < 1980) return 0x00210000;
  // The year has 7 bits. A later one becomes 2107, with month, day and time unchanged.
  const uint32_t year = std::min<uint32_t>(t.wYear - 1980u, 127);
  // Seconds are halved to fit into 5 bits. 2024-05-17 10:30:20 has year 44 and seconds 10, and
  // gives 0x58B153CA.
  return year << 25 | static_cast<uint32_t>(t.wMonth) << 21 | static_cast<uint32_t>(t.wDay) << 16 |
         static_cast<uint32_t>(t.wHour) << 11 | static_cast<uint32_t>(t.wMinute) << 5 | t.wSecond / 2u;
}

bool IsPicture(std::u16string_view path) {
  const std::string extension = LowerCaseAsciiA(WideToUtf8(ExtractFileExt(path)));
  return extension == ".png" || extension == ".jpeg" || extension == ".jpg";
}

}  // namespace

// The entry being written: its record in the directory is complete but for the checksum and the sizes.
struct TZipFile::TEntry {
  std::string Name;
  uint16_t Flags, Method;
  uint32_t Time, Crc = 0;
  // Header and Data are positions in the target; Size counts the bytes before deflating.
  int64_t Header, Data, Size = 0;
  // Null for a stored entry; WriteEntryData and EndEntry go by that.
  std::unique_ptr<TZCompressionStream> Deflated;

  std::string Common(uint32_t packed) const {  // what both kinds of header share, from the flags on
    std::string bytes;
    Append(bytes, Flags, 2);
    Append(bytes, Method, 2);
    Append(bytes, Time, 4);
    Append(bytes, Crc, 4);
    Append(bytes, packed, 4);
    Append(bytes, static_cast<uint64_t>(Size), 4);
    Append(bytes, Name.size(), 2);
    Append(bytes, 0, 2);
    return bytes;
  }
  // Its length depends only on the name. EndEntry relies on this when it writes the header again
  // over the first one.
  std::string LocalHeader(uint32_t packed) const {
    std::string bytes = "PK\3\4";
    Append(bytes, 20, 2);
    return bytes + Common(packed) + Name;
  }
};

TZipFile::TZipFile() = default;
// Stands here because the header only declares TEntry, and deleting entry_ needs the whole type.
TZipFile::~TZipFile() = default;

// Resets what an earlier archive left, so an object can be used again; Stored and ShowProgress
// stay. The target isn't owned and must live until Finish.
void TZipFile::Open(TStream& target) {
  names_.clear();
  directory_.clear();
  // Goes before file_, since its deflating stream refers to the target.
  entry_.reset();
  file_.reset();
  count_ = 0;
  failed_ = false;
  target_ = &target;
}

bool TZipFile::Open(std::u16string_view path) {
  try {
    auto file = std::make_unique<TReplaceFileStream>(path);
    Open(*file);
    // Only after the call above, which resets file_ and would otherwise delete the stream just
    // made.
    file_ = std::move(file);
    return true;
  } catch (const EAbort&) {
    // Makes a later Finish return false.
    target_ = nullptr;
    return false;
  }
}

std::u16string TZipFile::UniqueName(std::u16string_view name) const {
  std::u16string result(name);
  const std::u16string extension = ExtractFileExt(name);
  // A second "a.txt" becomes "a (2).txt", a third "a (3).txt". Each try starts from the given
  // name, so the numbers don't pile up. Case counts in the comparison.
  for (int number = 2; std::find(names_.begin(), names_.end(), result) != names_.end(); ++number) {
    result = std::u16string(name.substr(0, name.size() - extension.size())) +
             Utf8ToWide(" (" + std::to_string(number) + ")") + extension;
  }
  return result;
}

void TZipFile::BeginEntry(std::u16string_view name, int64_t modified) {
  const std::u16string unique = UniqueName(name);
  entry_ = std::make_unique<TEntry>();
  entry_->Name = WideToUtf8(unique);
  // The flag for UTF-8 is set only when the name isn't plain ASCII.
  entry_->Flags = (HasHighBytes(entry_->Name) ? Utf8Names : 0) | (Stored ? 0 : MaximalDeflate);
  entry_->Method = Stored ? 0 : 8;
  entry_->Time = DosDateTime(modified);
  entry_->Header = target_->GetPosition();
  // The format has 16 bits for the length of a name and for the number of entries. Thrown before
  // anything of this entry is written.
  if (entry_->Name.size() > 0xFFFF || count_ == 0xFFFF) throw EAbort();
  // Checksum and sizes aren't known yet. This header holds the place until EndEntry.
  const std::string header = entry_->LocalHeader(0);
  target_->WriteBuffer(header.data(), static_cast<int64_t>(header.size()));
  entry_->Data = target_->GetPosition();
  if (!Stored) entry_->Deflated = std::make_unique<TZCompressionStream>(*target_, 6, RawDeflate);
  names_.push_back(unique);
}

void TZipFile::WriteEntryData(std::string_view data) {
  // Both the checksum and the size are those of the original data, even when they are deflated on
  // their way to the target.
  entry_->Crc = UpdateCRC32(entry_->Crc, data.data(), data.size());
  entry_->Size += static_cast<int64_t>(data.size());
  TStream& target = entry_->Deflated ? static_cast<TStream&>(*entry_->Deflated) : *target_;
  target.WriteBuffer(data.data(), static_cast<int64_t>(data.size()));
}

void TZipFile::EndEntry() {
  // Writes what the compressor still holds. It must come before the position is taken, or packed
  // would be too small.
  if (entry_->Deflated) entry_->Deflated->Finish();
  const int64_t end = target_->GetPosition(), packed = end - entry_->Data;
  // The limit on end also covers the entry's start and its packed size, which can't be larger.
  if (end > 0xFFFFFFFF || entry_->Size > 0xFFFFFFFF) throw EAbort();  // the format counts in 32 bits
  const std::string header = entry_->LocalHeader(static_cast<uint32_t>(packed));
  // Goes back to fill in the header, so the target must allow seeking. Afterwards the position
  // returns to the end, where the next entry begins.
  target_->SetPosition(entry_->Header);
  target_->WriteBuffer(header.data(), static_cast<int64_t>(header.size()));
  target_->SetPosition(end);
  // The directory is collected in memory and written by Finish, behind all entries.
  directory_ += "PK\1\2";
  Append(directory_, MadeOnUnix | 20, 2);
  Append(directory_, 20, 2);
  directory_ += entry_->Common(static_cast<uint32_t>(packed));
  Append(directory_, 0, 2 + 2 + 2);  // comment, disk, kind of text
  Append(directory_, PlainFile << 16, 4);
  Append(directory_, static_cast<uint64_t>(entry_->Header), 4);
  directory_ += entry_->Name;
  entry_.reset();
  ++count_;
}

bool TZipFile::AddFile(std::u16string_view source, std::u16string_view name) {
  TFileStream file(source, OpenForRead | ShareDenyNone);
  if (!file.IsOpen()) {
    Host().ShowMessageBox("Impossible d'ouvrir le fichier \"" + WideToUtf8(source) + "\".", bkError, bbOk);
    failed_ = true;
    return false;
  }
  const TFileInfo info = GetFileInfo(file.Handle());
  std::optional<TProgressScope> progress;
  if (ShowProgress) progress.emplace(info.Size, u"Compression du fichier \"" + std::u16string(name) + u"\" ...");
  try {
    BeginEntry(name, info.Modified);
    std::vector<char> block(1 << 16);
    // Reads blocks of 64 KB, so a large file never has to be in memory as a whole. A count of 0
    // ends the loop.
    for (int64_t position = 0; const int64_t count = file.Read(block.data(), static_cast<int64_t>(block.size()));) {
      WriteEntryData({block.data(), static_cast<size_t>(count)});
      if (ShowProgress) ReportProgress(position += count);
    }
    EndEntry();
    return true;
  } catch (const EStopped&) {
    // Passed on to the caller, so that the handler below doesn't make it an ordinary failure.
    throw;
  } catch (const std::exception&) {
    // The target may hold half an entry now, so Finish must refuse the archive.
    failed_ = true;
    return false;
  }
}

bool TZipFile::AddBytes(std::string_view bytes, std::u16string_view name) {
  try {
    // A time of 0 lies before 1980, so DosDateTime turns it into the same fixed date for each
    // entry.
    BeginEntry(name,
               file_ ? NanosecondsFromLocalTime(GetLocalTime()) : 0);  // in memory, equal entries give equal bytes
    // 150000 bytes go in blocks of 65536, 65536 and 18928. Empty bytes skip the loop but still
    // give an entry.
    for (constexpr size_t block = 1 << 16; !bytes.empty(); bytes.remove_prefix(std::min(block, bytes.size()))) {
      WriteEntryData(bytes.substr(0, block));
      ReportProgress(INT64_MAX);  // the text itself was all written before
    }
    EndEntry();
    return true;
  } catch (const EStopped&) {
    throw;
  } catch (const std::exception&) {
    failed_ = true;
    return false;
  }
}

bool TZipFile::Finish() {
  // Taken out of the object, so a second Finish returns false.
  TStream* target = std::exchange(target_, nullptr);
  // Held only here: on each return without Commit the stream goes, and the archive doesn't appear.
  const std::unique_ptr<TReplaceFileStream> file = std::move(file_);
  if (!target || failed_) return false;
  try {
    // The directory begins where the last entry ended; its position goes into the closing record.
    const int64_t start = target->GetPosition();
    std::string end = "PK\5\6";
    Append(end, 0, 4);
    // The number is written twice: entries on this disk and entries in all, the same for an
    // archive in one piece.
    Append(end, static_cast<uint64_t>(count_), 2);
    Append(end, static_cast<uint64_t>(count_), 2);
    Append(end, directory_.size(), 4);
    Append(end, static_cast<uint64_t>(start), 4);
    Append(end, 0, 2);
    if (start + static_cast<int64_t>(directory_.size()) > 0xFFFFFFFF) return false;
    target->WriteBuffer(directory_.data(), static_cast<int64_t>(directory_.size()));
    target->WriteBuffer(end.data(), static_cast<int64_t>(end.size()));
    // Comes last, when everything has been written without an exception.
    if (file) file->Commit();
    return true;
  } catch (const EAbort&) {
    return false;
  }
}

bool ZipFolder(std::u16string_view folder, std::u16string_view archive, const TZipFolderOptions& options) {
  TZipFile zip;
  zip.ShowProgress = options.ShowProgress;
  std::u16string root(folder);
  // With the slash, cutting root.size() characters off a path leaves a name relative to the
  // folder.
  AddTrailingSlash(root);
  std::vector<std::u16string> paths = ListFiles(root);
  // Sorting makes the order of entries independent of the order in which the files are listed.
  std::sort(paths.begin(), paths.end());
  if (!zip.Open(archive)) return false;
  if (!options.MimeType.empty()) {
    // ODF and EPUB want this entry first and not deflated, so that the type can be read at a fixed
    // place.
    zip.Stored = true;
    zip.AddBytes(options.MimeType, u"mimetype");
  }
  for (const std::u16string& path : paths) {
    const auto source = options.Sources.find(path);
    // Set anew for each file, which also ends the storing that "mimetype" needed.
    zip.Stored = options.StorePictures && IsPicture(path);
    // The entry keeps the name from the folder even when its data come from elsewhere. After a
    // failure the rest is skipped, and Finish returns false because AddFile has set failed_.
    if (!zip.AddFile(source != options.Sources.end() ? source->second : path, path.substr(root.size()))) break;
  }
  return zip.Finish();
}
