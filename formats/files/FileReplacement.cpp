/*
 * Writes the new bytes to a temporary file, has it put in the place of the target, and leaves each
 * failure to the user, who may retry or give up. Write goes through AskRetry wherever a step
 * fails; giving up throws EAbort from there, and the destructor then closes and deletes the
 * temporary file. ReasonOfWriteError words the last system error, so it has to run before another
 * call replaces that error.
 */
#include "formats/files/FileReplacement.h"

#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"

static constexpr const char* WriteError = "Erreur lors de l'écriture du fichier ";

std::unique_ptr<TFileStream> HoldFile(std::u16string_view fileName) {
  auto file = std::make_unique<TFileStream>(fileName, OpenForRead | ShareDenyWrite);
  return file->IsOpen() ? std::move(file) : nullptr;
}

std::string ReasonOfWriteError(std::u16string_view target) {
  // Read first, since GetFileInfo below may set another error.
  const DWORD error = GetLastError();
  return error == ERROR_DISK_FULL                       ? "\r\rIl n'y a plus assez d'espace libre sur le disque."
         : error == ERROR_ACCESS_DENIED                 ? "\r\rLe fichier ou son dossier est protégé en écriture."
         : error == ERROR_SHARING_VIOLATION             ? "\r\rIl est en cours d'utilisation par une autre application."
         : !GetFileInfo(ExtractFilePath(target)).Exists ? "\r\rSon dossier n'existe plus, ou son disque n'est pas là."
                                                        : "";
}

TFileReplacement::~TFileReplacement() {
  CloseFile(file_);
  if (!temporary_.empty()) DeleteFileW(temporary_);
}

std::unique_ptr<TFileStream> TFileReplacement::Write(std::string_view bytes, bool ownsTarget) {
  // While somebody else holds the target no temporary file is made: the test on the left stops the
  // condition.
  while (!((ownsTarget || !IsFileHeld(target_)) && (file_ = CreateFileBeside(target_, temporary_)) != InvalidFile)) {
    AskRetry("Impossible de créer le fichier ");
  }
  std::unique_ptr<TFileStream> held = HoldFile(temporary_);
  for (;;) {
    for (std::string_view rest = bytes; !rest.empty();) {
      // A partial write moves on by what was written, so a retry goes on with the rest.
      rest.remove_prefix(static_cast<size_t>(WriteFile(file_, rest.data(), static_cast<int64_t>(rest.size()))));
      if (!rest.empty()) AskRetry(WriteError);
    }
    if (PutInPlace(file_, temporary_, target_)) break;
    AskRetry(WriteError);
    SetFilePointer(file_, 0, FILE_BEGIN);  // after a failed flush nobody knows what has reached the disk
  }
  // Cleared after success, so that the destructor has nothing to delete.
  temporary_.clear();
  return held;
}

bool IsFileHeld(std::u16string_view fileName) {
  const HFILE probe = CreateFileW(fileName, GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  CloseFile(probe);
  return probe == InvalidFile && GetLastError() == ERROR_SHARING_VIOLATION;
}

void TFileReplacement::AskRetry(const std::string& failure) const {
  const std::string reason = ReasonOfWriteError(target_);
  if (quiet_ ||
      Host().ShowMessageBox(failure + Quoted(target_) + "." + reason, bkError, bbRetry | bbCancel) != mrRetry) {
    throw EAbort();
  }
  if (agreed_ && !GetFileInfo(target_).SameAs(*agreed_)) throw ETargetChanged();
}
