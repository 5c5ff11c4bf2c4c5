#include "shell/documents/FileChanges.h"

#include "formats/Document.h"
#include "foundation/files/Files.h"

// A stick that was pulled out and put back gives the same file another number, and may round its time to two seconds.
bool IsAsLeft(const TFileInfo& file, const TFileInfo& left) {
  constexpr int64_t Rounded = 2'000'000'000;
  return file.Size == left.Size &&
         (file.Modified == left.Modified || file.Modified == left.Modified / Rounded * Rounded);
}

bool IsChangedByOther(const TDoc& doc) {
  const TFileInfo file = GetFileInfo(doc.FileName);
  return file.Exists && !IsAsLeft(file, doc.FileStamp);
}

bool IsDiskGone(std::u16string_view fileName, uint64_t device) {
  if (GetFileInfo(fileName).Exists) return false;
  const TFileInfo folder = GetFileInfo(ExtractFilePath(RealPath(fileName)));
  return folder.Exists && folder.Device != device;
}
