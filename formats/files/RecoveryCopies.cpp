/*
 * Gathers a document's text on the calling thread, lets a future write it to a recovery file, and
 * records the outcome in the document. Begin starts a copy and EndRecoveryCopy collects it;
 * between them the one shared record, underWay, holds the document and its future, so both ways to
 * start a copy end the earlier one first. Where the usual folder fails, a copy goes to a private
 * temporary folder, and the prefix in its path is what later tells it from the others.
 */
#include "formats/files/RecoveryCopies.h"

#include <future>

#include "document/model/StateFlags.h"
#include "formats/DocFiles.h"
#include "formats/files/FileReplacement.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "platform/Files.h"

namespace {

constexpr std::u16string_view SparePrefix = u"veltrano-copies-";

// The file name keeps its unique part up to the first space and the document's name follows:
// "~Vel1.vad" for "Letter.rtf" becomes "~Vel1 Letter.rtf.vad". DocumentOfRecoveryCopy takes it
// apart again.
std::u16string NameAfter(const std::u16string& made, std::u16string_view document) {
  const std::u16string named = ChangeFileExt(made, u" ") + ExtractFileName(document) + ExtractFileExt(made);
  return RenameFile(made, named) ? named : made;  // a name may be too long
}

std::u16string MakeSpareCopy(std::u16string_view document) {
  const std::u16string folder = CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), SparePrefix);
  std::u16string path;
  const HFILE file = folder.empty() ? InvalidFile : CreateUniqueFile(folder, u"~Vel", u".vad", path);
  if (file == InvalidFile) throw EAbort();
  CloseFile(file);
  return NameAfter(path, document);
}

// A missing file doesn't count as empty.
bool IsEmpty(const std::u16string& copy) {
  const TFileInfo file = GetFileInfo(copy);
  return file.Exists && !file.Folder && file.Size == 0;
}

bool IsSpare(std::u16string_view copy) { return copy.find(SparePrefix) != copy.npos; }

}  // namespace

std::vector<std::u16string> ListRecoveryFolders() {
  std::vector<std::u16string> folders{GetAppFolder(RecoveryFolder)};
  const std::u16string place = GetUserFolder(TUserFolder::Temporary) + u"/";
  for (const TFolderEntry& entry : ListFolder(place)) {
    if (entry.Folder && entry.Name.starts_with(SparePrefix)) folders.push_back(place + entry.Name + u"/");
  }
  return folders;
}

std::u16string MakeRecoveryCopy(std::u16string_view document) {
  constexpr int recoveryCopy = 1;
  try {
    return NameAfter(MakeTempFileNameOfKind(recoveryCopy), document);
  } catch (const EAbort&) {
    return MakeSpareCopy(document);
  }
}

void DeleteRecoveryFile(std::u16string_view path) {
  DeleteFileW(path);
  // Only an empty folder can be removed, so the file has to go first.
  if (IsSpare(path)) RemoveDirectoryW(ExtractFilePath(path));
}

std::u16string DocumentOfRecoveryCopy(std::u16string_view path) {
  const std::u16string name = ChangeFileExt(ExtractFileName(path), u"");
  // Without a space find gives npos, and npos + 1 is 0: the whole name is returned.
  return name.substr(name.find(u' ') + 1);
}

namespace {

// The copy that a thread is writing.
struct {
  TDocFiles* Doc = nullptr;
  std::future<std::unique_ptr<TFileStream>> File;
} underWay;

std::string Compose(TDocFiles& doc) {
  // Another save may be waiting for the user, with a question about its file.
  const TFlagScope writing(doc, {sfSaving, sfWritingRecoveryCopy},
                           {sfSavingClipNotes, sfWritingSelection, sfWritingBackup});
  const bool secret = doc.Format == dfCOD && !doc.Password.empty();  // it stays one
  TDocSavingOptions options = doc.FileOptions(secret ? dfCOD : dfRTF);
  options.Flags = soCopy;
  return doc.WriteDocument(options);
}

// It is held all the time, so that another run sees that it is in use.
void UseCopy(TDocFiles& doc, const std::u16string& path) {
  doc.RecoveryFileName = path;
  doc.RecoveryFile = HoldFile(path);
}

void Begin(TDocFiles& doc, std::launch how) {
  // A document that is no longer modified is still written while an earlier copy is open, since
  // that one would otherwise keep outdated text.
  if (!doc.StateFlags[sfChangedSinceRecovery] || !(doc.Modified || doc.StateFlags[sfRecoveryFileOpen])) return;
  // Composed before a file is made: if this throws, neither the document's recovery state nor the
  // disk has changed.
  std::string bytes = Compose(doc);
  if (doc.RecoveryFileName.empty()) UseCopy(doc, MakeRecoveryCopy(doc.FileName));
  doc.RecoveryStep = doc.UndoIndex;
  // Reset at the start and not at the end, so that a change marked while the thread writes isn't
  // forgotten.
  doc.StateFlags.reset(sfChangedSinceRecovery);
  underWay.Doc = &doc;
  // The task owns its bytes and the name, and so never reads the document, which may be edited
  // meanwhile.
  underWay.File = std::async(how, [bytes = std::move(bytes), name = doc.RecoveryFileName] {
    return TFileReplacement(name, true).Write(bytes, true);
  });
}

}  // namespace

void BeginRecoveryCopy(TDocFiles& doc) {
  EndRecoveryCopy();  // another one
  Begin(doc, std::launch::async);
}

bool IsWritingRecoveryCopy() {
  return underWay.Doc && underWay.File.wait_for(std::chrono::seconds(0)) == std::future_status::timeout;
}

TRecoveryCopyEnd EndRecoveryCopy() {
  // Emptied before anything can fail: a second call finds nothing to end.
  TDocFiles* doc = std::exchange(underWay.Doc, nullptr);
  if (!doc) return {};
  try {
    // An exception from the writing comes out of get() here.
    doc->RecoveryFile = underWay.File.get();
    doc->StateFlags.set(sfRecoveryFileOpen);
    return {doc, true};
  } catch (const std::exception&) {
    doc->RecoveryStep = TDocFiles::NoStep;
    doc->StateFlags.set(sfChangedSinceRecovery);
    // An empty file means that no copy was ever completed there, so another place is tried. A file
    // with content stays in use.
    if (IsEmpty(doc->RecoveryFileName)) MoveRecoveryCopy(*doc);
    return {doc, false};
  }
}

void LeaveRecoveryCopy() {
  TDocFiles* doc = std::exchange(underWay.Doc, nullptr);
  if (!doc) return;
  new std::future(std::move(underWay.File));  // its end would wait
  doc->RecoveryFileName.clear();
}

void MoveRecoveryCopy(TDocFiles& doc) {
  if (IsSpare(doc.RecoveryFileName)) return;
  if (IsEmpty(doc.RecoveryFileName)) DeleteFileW(doc.RecoveryFileName);
  doc.RecoveryFile.reset();
  doc.RecoveryFileName.clear();
  try {
    UseCopy(doc, MakeSpareCopy(doc.FileName));
  } catch (const EAbort&) {  // the usual place is tried again
  }
}

void TDocFiles::WriteRecoveryCopy() {
  EndRecoveryCopy();  // another one
  // Deferred work runs inside get(), so EndRecoveryCopy does the writing on this thread.
  Begin(*this, std::launch::deferred);
  if (const TRecoveryCopyEnd end = EndRecoveryCopy(); end.Doc && !end.Written) throw EAbort();
}

void TDocFiles::DeleteRecoveryCopy() {
  // A copy still being written would otherwise put its file and flag back after the deletion. One
  // for another document goes on.
  if (underWay.Doc == this) EndRecoveryCopy();
  if (!RecoveryFileName.empty()) DeleteRecoveryFile(RecoveryFileName);
  RecoveryFile.reset();
  RecoveryFileName.clear();
  RecoveryStep = NoStep;
  StateFlags.reset(sfRecoveryFileOpen);
}
