// Saving. A document is written whole into memory, then beside its file, and takes the file's place in one stroke: what
// was there before is never damaged. Only then does the document count as saved.
#include <algorithm>

#include "document/model/Pictures.h"
#include "formats/FileFormats.h"
#include "formats/Writing.h"
#include "formats/files/Backups.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/System.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"

namespace {

std::unique_ptr<TFileStream> Hold(std::u16string_view fileName) {
  auto file = std::make_unique<TFileStream>(fileName, OpenForRead | ShareDenyWrite);
  return file->IsOpen() ? std::move(file) : nullptr;
}

// Puts new bytes in the place of a file. After each failure the user may try again, unless it is quiet.
class TFileReplacement {
 public:
  TFileReplacement(std::u16string_view target, bool quiet) : target_(target), quiet_(quiet) {}
  ~TFileReplacement() {
    CloseFile(file_);
    if (!temporary_.empty()) DeleteFileW(temporary_);
  }

  // The answer holds the new file, from before anybody could see it. ownsTarget: we hold the old one.
  std::unique_ptr<TFileStream> Write(std::string_view bytes, bool ownsTarget) {
    while (!((ownsTarget || IsTargetFree()) && (file_ = CreateFileBeside(target_, temporary_)) != InvalidFile)) {
      AskRetry("Impossible de créer le fichier ");
    }
    std::unique_ptr<TFileStream> held = Hold(temporary_);
    for (;;) {
      for (std::string_view rest = bytes; !rest.empty();) {
        rest.remove_prefix(static_cast<size_t>(WriteFile(file_, rest.data(), static_cast<int64_t>(rest.size()))));
        if (!rest.empty()) AskRetry(WriteError);
      }
      if (PutInPlace(file_, temporary_, target_)) break;
      AskRetry(WriteError);
      SetFilePointer(file_, 0, FILE_BEGIN);  // after a failed flush nobody knows what has reached the disk
    }
    temporary_.clear();
    return held;
  }

 private:
  static constexpr const char* WriteError = "Erreur lors de l'écriture du fichier ";

  bool IsTargetFree() const {
    const HFILE probe = CreateFileW(target_, GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    CloseFile(probe);
    return probe != InvalidFile || GetLastError() != ERROR_SHARING_VIOLATION;
  }

  void AskRetry(const std::string& failure) const {
    const DWORD error = GetLastError();
    const char* reason = error == ERROR_DISK_FULL       ? "\r\rIl n'y a plus assez d'espace libre sur le disque."
                         : error == ERROR_ACCESS_DENIED ? "\r\rLe fichier ou son dossier est protégé en écriture."
                         : error == ERROR_SHARING_VIOLATION
                             ? "\r\rIl est en cours d'utilisation par une autre application."
                             : "";
    if (quiet_ ||
        Host().ShowMessageBox(failure + Quoted(target_) + "." + reason, bkError, bbRetry | bbCancel) != mrRetry) {
      throw EAbort();
    }
  }

  const std::u16string target_;
  const bool quiet_;
  std::u16string temporary_;
  HFILE file_ = InvalidFile;
};

// One save, from its first byte to its last, with its progress. None begins while another one waits for an answer.
class TSaving {
 public:
  TSaving(TDocFiles& doc, std::u16string_view fileName) : doc_(Idle(doc)), flags_(doc, {sfSaving}) {
    const TStateFlags& flags = doc.StateFlags;
    const bool aside = flags[sfWritingBackup] || flags[sfWritingRecoveryCopy];
    const std::u16string what = flags[sfWritingBackup]         ? u"Création d'une sauvegarde pour"
                                : flags[sfWritingRecoveryCopy] ? u"Création d'une copie de secours du document"
                                                               : u"Enregistrement du document";
    Host().BeginProgress(doc.StoryCounts[stMainText],
                         what + u" \"" + ExtractFileName(aside ? doc.FileName : fileName) + u"\" ...");
  }
  ~TSaving() { Host().EndProgress(done_); }

  std::unique_ptr<TFileStream> Write(std::u16string_view fileName, const TDocSavingOptions& options, bool ownsFile) {
    TFileReplacement replacement(fileName, doc_.StateFlags[sfWritingRecoveryCopy]);
    std::unique_ptr<TFileStream> file = replacement.Write(doc_.WriteDocument(options), ownsFile);
    done_ = true;
    NoteFileSaved(fileName);
    return file;
  }

 private:
  static TDocFiles& Idle(TDocFiles& doc) {
    if (doc.StateFlags[sfSaving]) throw EAbort();
    return doc;
  }

  TDocFiles& doc_;
  TFlagScope flags_;
  bool done_ = false;
};

bool IsSameFile(const TFileInfo& a, const TFileInfo& b) {
  return a.Exists && b.Exists && a.Device == b.Device && a.Node == b.Node;
}

}  // namespace

// --- Writing

TDocSavingOptions TDocFiles::FileOptions(TDocFormat format) const {
  return {.Format = format, .ToMemory = false, .Codec = TextCodec, .LineBreaks = LineBreaks};
}

std::string TDocFiles::WriteDocument(const TDocSavingOptions& options) {
  const TWriter write = WriterOf(options.Format);
  if (!write) throw Exception("Ce format ne peut pas être enregistré.");
  return write(*this, options);
}

std::string TDocFiles::WriteRanges(const TCompoundFragment& ranges) {
  const TFlagScope writing(*this, {sfWritingSelection});
  const bool shapesOnly = ranges.IsCaretOnly() && !SelectedShapes.IsEmpty();
  return WriteDocument(
      {.Flags = soCopy | soNoParAfterTable | (shapesOnly ? soSelectedShapes : soNone), .Range = ranges});
}

// --- The document's own file

bool TDocFiles::HoldsLostContent(std::u16string_view fileName) const {
  const TFileInfo file = GetFileInfo(fileName);
  return (LostContent && !StateFlags[sfUntitled] && IsSameFile(file, GetFileInfo(FileName))) ||
         IsSameFile(file, GetFileInfo(FormerOriginal));
}

void TDocFiles::SaveFile(std::u16string_view fileName, TDocFormat format) {
  const std::u16string target(fileName);
  const TFileInfo old = GetFileInfo(target);
  const bool original = HoldsLostContent(target);
  if (!BackupDocumentFile(*this, target, buSaveAsFile | (original ? buOriginal : 0))) throw EAbort();
  const std::u16string former = original ? u"" : HoldsLostContent(FileName) ? FileName : FormerOriginal;

  TAutoDocProps& props = Props.Auto;
  const TAutoDocProps before = props;
  props.LastSaved = Now();
  props.LastAuthor = GeneralOptions.UsrName;
  props.Revision = std::max(props.Revision, 0) % INT32_MAX + 1;
  try {
    const bool held = File && IsSameFile(old, GetFileInfo(File->Handle()));
    BindToFile(target, TSaving(*this, target).Write(target, FileOptions(format), held));
    NoteOwnSaving(target);
  } catch (...) {
    props = before;
    throw;
  }
  if (std::exchange(Format, format) != format && format == dfCOD) {  // its pictures are secret from now on
    for (int i = 0; i < Shapes.Count(); i++) Shapes[i]->Graphic->StoreData(Shapes[i]->Graphic->ReadData());
  }
  LostContent = false;
  FormerOriginal = former;
  for (const TDocStateFlag flag : {sfUntitled, sfReadOnly, sfOpenedAsCopy, sfRecovered}) StateFlags.reset(flag);
  if (!(EditOptions.Flags & eoUndoAfterSaving)) ClearUndo();
  SavedStep = UndoIndex;
  SetModified(false);
  StoreEditingTime();
  DeleteRecoveryCopy();
}

void TDocFiles::MoveFile(std::u16string_view fileName) {
  const std::u16string target(fileName);
  if (!BackupDocumentFile(*this, target, buSaveAsFile | (HoldsLostContent(target) ? buOriginal : 0))) throw EAbort();
  if (!MoveFileExW(FileName, target)) {
    Host().ShowMessageBox("Échec du déplacement de " + Quoted(FileName) + ".", bkError, bbOk);
    throw EAbort();
  }
  File.reset();
  BindToFile(target, Hold(target));
}

// While a document is open nobody else changes its file. A removable drive must stay free to be removed.
void TDocFiles::BindToFile(const std::u16string& fileName, std::unique_ptr<TFileStream> file) {
  FileName = fileName;
  MemorySize = 0;
  File = IsOnRemovableDrive(fileName) ? nullptr : std::move(file);
  FileStamp = GetFileInfo(fileName);
  Props.Auto.FileSize = FileStamp.Size;
  StateFlags.set(sfPageFieldsStale);
  Host().RequestUIUpdate();
}

// --- Copies

void TDocFiles::SaveCopyToFile(std::u16string_view fileName, TDocSavingOptions options) {
  options.Flags |= soCopy;
  const bool original = HoldsLostContent(fileName);
  if (original && !BackupDocumentFile(*this, fileName, buSaveAsFile | buOriginal)) throw EAbort();
  TSaving(*this, fileName).Write(fileName, options, false);
  if (original) FormerOriginal.clear();
}

void SaveExportedFile(std::u16string_view fileName, std::string_view bytes) {
  TFileReplacement(fileName, false).Write(bytes, false);
}

void TDocFiles::WriteSelectionToFile(std::u16string_view fileName, TDocSavingOptions options) {
  const TFlagScope selection(*this, {sfWritingSelection});
  options.Range = GetCopiedRanges();
  TableSelection = GetCopiedCells();
  if (!HasSelection()) options.Flags |= soSelectedShapes;
  if (IsInClipLibrary(fileName)) options.Flags |= soInsert;
  SaveCopyToFile(fileName, options);
}

void TDocFiles::WriteRecoveryCopy() {
  if (!StateFlags[sfChangedSinceRecovery] || !(Modified || StateFlags[sfRecoveryFileOpen])) return;
  if (RecoveryFileName.empty()) {
    RecoveryFileName = MakeRecoveryCopy(FileName);
    RecoveryFile = Hold(RecoveryFileName);  // all the time, so that another run sees that it is in use
  }
  // Another save may be waiting for the user, with a question about its file.
  const TFlagScope writing(*this, {sfWritingRecoveryCopy},
                           {sfSaving, sfSavingClipNotes, sfWritingSelection, sfWritingBackup});
  TDocSavingOptions options = FileOptions(Format == dfCOD && !Password.empty() ? dfCOD : dfRTF);  // a secret stays one
  options.Flags = soCopy;
  RecoveryFile = TSaving(*this, RecoveryFileName).Write(RecoveryFileName, options, true);
  RecoveryStep = UndoIndex;
  StateFlags.set(sfRecoveryFileOpen);
  StateFlags.reset(sfChangedSinceRecovery);
}

void TDocFiles::DeleteRecoveryCopy() {
  if (!RecoveryFileName.empty()) DeleteFileW(RecoveryFileName);
  RecoveryFile.reset();
  RecoveryFileName.clear();
  RecoveryStep = NoStep;
  StateFlags.reset(sfRecoveryFileOpen);
}
