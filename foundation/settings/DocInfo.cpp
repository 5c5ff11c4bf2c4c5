/*
 * Stores four maps keyed by document path, each as one compressed binary value in the section
 * General. Saving first drops entries whose files have vanished, then TPathWriter shortens the
 * paths in map order and SaveList packs the bytes; loading goes the opposite way through LoadList
 * and TPathReader. Both sides must keep the same field order, as the bytes carry no names. The
 * maps are globals that loading replaces, so TakeDocInfoFromOthers sets copies aside before it
 * loads.
 */
#include "foundation/settings/DocInfo.h"

#include <algorithm>

#include "foundation/containers/Memory.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/Settings.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "platform/Files.h"
#include "platform/Nls.h"
#include "platform/System.h"

std::map<std::u16string, std::string> EbookMetaList;
std::map<std::u16string, TWritingData> WritingDataList;
std::map<std::u16string, std::u16string> ReadableCopyList;
std::map<std::u16string, int32_t> RefusedLanguageList;

namespace {

// The clip notes are a document without a file.
constexpr std::u16string_view ClipNotes = u"Pique-notes";
// Reaching this age is enough: with LastDay 100 an entry stays on day 280 and goes on day 281.
constexpr int MaxAge = 181;  // in days, of writing data

// Paths stand one after the other, without what each shares with the one before: a first character of code 13 + n
// stands for n characters, from 2 to 18. A length is one byte; 0 says that a longer one follows.
class TPathWriter {
 public:
  explicit TPathWriter(TMemory& data) : data_(data) {}
  // Compares stored forms, as the reader too puts paths together before decoding them. If encoding
  // changes neither, /home/a/y.txt after /home/a/x.txt shares 8 characters and becomes code 21 and
  // "y.txt".
  void Write(std::u16string_view path) {
    const std::u16string stored = EncodeStoredPath(path);
    const auto differ = std::mismatch(stored.begin(), stored.end(), previous_.begin(), previous_.end()).first;
    // More than 18 would give codes from 32 on, where ordinary characters begin.
    const size_t shared = std::min<size_t>(static_cast<size_t>(differ - stored.begin()), 18);
    const std::string text =
        WideToUtf8(shared < 2 ? stored : static_cast<char16_t>(13 + shared) + stored.substr(shared));
    // Counts bytes of UTF-8, not characters: 255 still fits, 256 takes the 0 and four bytes more.
    if (text.size() <= 255) {
      data_.AppendByte(static_cast<uint8_t>(text.size()));
    } else {
      data_.AppendByte(0);
      data_.AppendDWord(static_cast<uint32_t>(text.size()));
    }
    data_.AppendString(text);
    // Kept whole, not shortened, since the next path is compared with all of it.
    previous_ = stored;
  }

 private:
  TMemory& data_;
  std::u16string previous_;
};

// One reader must take all paths of a list in the order of writing, because each may lean on the
// one before.
class TPathReader {
 public:
  std::u16string Read(TByteReader& data) {
    size_t length = data.Read<uint8_t>();
    if (length == 0) length = data.Read<uint32_t>();
    std::u16string path = Utf8ToWide(data.ReadBytes(length));
    // Code 21 fetches the first 8 characters of the path before.
    if (!path.empty() && path[0] >= 14 && path[0] <= 31) path = previous_.substr(0, path[0] - 13u) + path.substr(1);
    previous_ = path;
    return DecodeStoredPath(path);
  }

 private:
  std::u16string previous_;
};

// Runs read on the unpacked value; damage empties the list.
template <typename List, typename ReadList>
void LoadList(TSettingsStorage& storage, const char* name, List& list, ReadList read) {
  // Cleared before anything is read, so a value that is absent leaves an empty list and not the
  // former one.
  list.clear();
  const std::string packed = storage.ReadBinary(name);
  if (packed.empty()) return;
  try {
    const std::string bytes = DecompressBuf(packed);
    TByteReader data(bytes);
    read(data);
  } catch (const std::exception&) {
    list.clear();
  }
}

void SaveList(TSettingsStorage& file, const char* name, const TMemory& data) {
  file.WriteBinary(name, CompressToMemoryStream(data.Data(), data.Length())->Bytes());
}

}  // namespace

void RenameDocInfo(const std::u16string& path, const std::u16string& newPath) {
  const auto rename = [&](auto& list) {
    auto entry = list.extract(path);
    if (!entry) return;
    entry.key() = newPath;
    // insert does not replace: an entry already under the new path would stay, and the renamed one
    // would be lost.
    list.erase(newPath);
    list.insert(std::move(entry));
  };
  rename(EbookMetaList);
  rename(WritingDataList);
  rename(ReadableCopyList);
  rename(RefusedLanguageList);
  // In this list the values are paths too, so a renamed original has to be followed in the entries
  // of its copies.
  for (auto& [copy, original] : ReadableCopyList) {
    if (original == path) original = newPath;
  }
  if (LoadSaveOptions.Ebook_LastSavedDoc == path) LoadSaveOptions.Ebook_LastSavedDoc = newPath;
}

void LoadDocInfo(TSettingsStorage& storage) {
  storage.OpenSection("General");
  LoadList(storage, "EbookMeta", EbookMetaList, [](TByteReader& data) {
    for (TPathReader paths; !data.AtEnd();) {
      // Read in a statement of its own: an assignment evaluates its right side first, which would
      // take the data before the path.
      const std::u16string path = paths.Read(data);
      EbookMetaList[path] = data.ReadBytes(data.Read<uint32_t>());
    }
  });
  LoadList(storage, "WritingData", WritingDataList, [](TByteReader& data) {
    // The record size stands once, ahead of all entries.
    const size_t size = data.Read<uint16_t>();
    for (TPathReader paths; !data.AtEnd();) {
      const std::u16string path = paths.Read(data);
      const std::string_view record = data.ReadBytes(size);
      // Copes with records of another size: 8 bytes fill Seconds and Characters and leave LastDay
      // at 0, and what exceeds the struct is skipped.
      std::memcpy(&WritingDataList[path], record.data(), std::min(size, sizeof(TWritingData)));
    }
  });
  LoadList(storage, "ReadableCopies", ReadableCopyList, [](TByteReader& data) {
    for (TPathReader paths; !data.AtEnd();) {
      const std::u16string copy = paths.Read(data);
      ReadableCopyList[copy] = paths.Read(data);
    }
  });
  LoadList(storage, "RefusedLanguages", RefusedLanguageList, [](TByteReader& data) {
    for (TPathReader paths; !data.AtEnd();) {
      const std::u16string path = paths.Read(data);
      RefusedLanguageList[path] = data.Read<int32_t>();
    }
  });
}

// A merge of three states: what is in memory, what was stored before, and what is stored now. The
// result stays in the global lists.
void TakeDocInfoFromOthers(TSettingsStorage& before, TSettingsStorage& now) {
  const auto ownMeta = EbookMetaList;
  const auto ownWriting = WritingDataList;
  const auto ownCopies = ReadableCopyList;
  const auto ownRefused = RefusedLanguageList;
  LoadDocInfo(before);
  const auto oldMeta = EbookMetaList;
  const auto oldWriting = WritingDataList;
  const auto oldCopies = ReadableCopyList;
  const auto oldRefused = RefusedLanguageList;
  // Loaded last, so that the lists hold the present state, onto which the own changes are then
  // put.
  LoadDocInfo(now);
  const auto addChanges = [](const auto& own, const auto& old, auto& list) {
    for (const auto& [path, info] : own) {
      const auto known = old.find(path);
      // Whole entries win, nothing is added up: with 100 seconds before, 160 here and 130 now, the
      // result is 160.
      if (known == old.end() || !(known->second == info)) list[path] = info;
    }
  };
  addChanges(ownMeta, oldMeta, EbookMetaList);
  addChanges(ownWriting, oldWriting, WritingDataList);
  addChanges(ownCopies, oldCopies, ReadableCopyList);
  addChanges(ownRefused, oldRefused, RefusedLanguageList);
}

// The lists in memory lose the dropped entries as well, not just the stored ones.
void SaveDocInfo(TSettingsStorage& file) {
  file.OpenSection("General");
  const auto gone = [](const auto& entry) { return entry.first != ClipNotes && !GetFileInfo(entry.first).Exists; };
  std::erase_if(EbookMetaList, gone);
  std::erase_if(WritingDataList, gone);
  std::erase_if(RefusedLanguageList, gone);
  // A pair needs both its files: without the encrypted document the entry goes, even if the copy
  // is still there.
  std::erase_if(ReadableCopyList, [&](const auto& entry) { return gone(entry) || !GetFileInfo(entry.second).Exists; });
  const int today = DateToDayNumber(GetLocalTime());
  std::erase_if(WritingDataList, [&](const auto& entry) { return today - entry.second.LastDay >= MaxAge; });

  if (!EbookMetaList.empty()) {
    TMemory data;
    // Each list starts a new writer, as its reader also begins without a previous path. The sorted
    // map brings paths of one folder together, which makes the shared beginnings long.
    TPathWriter paths(data);
    for (const auto& [path, meta] : EbookMetaList) {
      paths.Write(path);
      data.AppendDWord(static_cast<uint32_t>(meta.size()));
      data.AppendString(meta);
    }
    SaveList(file, "EbookMeta", data);
  }
  if (!WritingDataList.empty()) {
    TMemory data;
    TPathWriter paths(data);
    data.AppendWord(sizeof(TWritingData));
    for (const auto& [path, writing] : WritingDataList) {
      paths.Write(path);
      // Written as it lies in memory, so the order of the struct's fields is part of the format;
      // new ones belong at its end.
      data.Append(writing);
    }
    SaveList(file, "WritingData", data);
  }
  if (!ReadableCopyList.empty()) {
    TMemory data;
    TPathWriter paths(data);
    for (const auto& [copy, secret] : ReadableCopyList) {
      paths.Write(copy);
      paths.Write(secret);
    }
    SaveList(file, "ReadableCopies", data);
  }
  if (!RefusedLanguageList.empty()) {
    TMemory data;
    TPathWriter paths(data);
    for (const auto& [path, language] : RefusedLanguageList) {
      paths.Write(path);
      data.Append(language);
    }
    SaveList(file, "RefusedLanguages", data);
  }
}
