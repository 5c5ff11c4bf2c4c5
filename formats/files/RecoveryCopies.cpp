#include "formats/files/RecoveryCopies.h"

#include <future>

#include "formats/DocFiles.h"
#include "formats/files/FileReplacement.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "platform/Files.h"

std::u16string MakeRecoveryCopy(std::u16string_view document) {
  constexpr int recoveryCopy = 1;
  const std::u16string made = MakeTempFileNameOfKind(recoveryCopy);
  const std::u16string named = ChangeFileExt(made, u" ") + ExtractFileName(document) + ExtractFileExt(made);
  return RenameFile(made, named) ? named : made;  // a name may be too long
}

std::u16string DocumentOfRecoveryCopy(std::u16string_view path) {
  const std::u16string name = ChangeFileExt(ExtractFileName(path), u"");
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

void Begin(TDocFiles& doc, std::launch how) {
  if (!doc.StateFlags[sfChangedSinceRecovery] || !(doc.Modified || doc.StateFlags[sfRecoveryFileOpen])) return;
  std::string bytes = Compose(doc);
  if (doc.RecoveryFileName.empty()) {
    doc.RecoveryFileName = MakeRecoveryCopy(doc.FileName);
    doc.RecoveryFile = HoldFile(doc.RecoveryFileName);  // all the time, so that another run sees that it is in use
  }
  doc.RecoveryStep = doc.UndoIndex;
  doc.StateFlags.reset(sfChangedSinceRecovery);
  underWay.Doc = &doc;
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
  TDocFiles* doc = std::exchange(underWay.Doc, nullptr);
  if (!doc) return {};
  try {
    doc->RecoveryFile = underWay.File.get();
    doc->StateFlags.set(sfRecoveryFileOpen);
    return {doc, true};
  } catch (const std::exception&) {
    doc->RecoveryStep = TDocFiles::NoStep;
    doc->StateFlags.set(sfChangedSinceRecovery);
    return {doc, false};
  }
}

void TDocFiles::WriteRecoveryCopy() {
  EndRecoveryCopy();  // another one
  Begin(*this, std::launch::deferred);
  if (const TRecoveryCopyEnd end = EndRecoveryCopy(); end.Doc && !end.Written) throw EAbort();
}

void TDocFiles::DeleteRecoveryCopy() {
  if (underWay.Doc == this) EndRecoveryCopy();
  if (!RecoveryFileName.empty()) DeleteFileW(RecoveryFileName);
  RecoveryFile.reset();
  RecoveryFileName.clear();
  RecoveryStep = NoStep;
  StateFlags.reset(sfRecoveryFileOpen);
}
