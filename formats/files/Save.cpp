// Saving. A document is written whole into memory, then beside its file, and takes the file's place in one stroke: what
// was there before is never damaged. Only then does the document count as saved.
#include <algorithm>

#include "document/layout/FirstPageHeaders.h"
#include "document/layout/Statistics.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "editing/EditingTime.h"
#include "formats/FileFormats.h"
#include "formats/Writing.h"
#include "formats/files/Backups.h"
#include "formats/files/FileReplacement.h"
#include "formats/paste/Copy.h"
#include "formats/paste/SelectedCells.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/core/System.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"

namespace {

// One save, from its first byte to its last, with its progress. None begins while another one waits for an answer.
class TSaving {
 public:
  // Members are initialised in the order of their declaration: Idle looks at sfSaving before
  // flags_ sets it. The other way round each save would abort itself.
  TSaving(TDocFiles& doc, std::u16string_view fileName)
      : doc_(Idle(doc)), flags_(doc, {sfSaving}), progress_(doc.StoryCounts[stMainText], Describe(doc, fileName)) {}

  std::unique_ptr<TFileStream> Write(std::u16string_view fileName, TDocSavingOptions options, bool ownsFile,
                                     std::optional<TFileInfo> agreed = {}) {
    options.FileName = fileName;
    // The whole document is in memory before the target is touched, so a writer that throws leaves
    // the file as it was.
    Bytes = doc_.WriteDocument(options);
    std::unique_ptr<TFileStream> file = TFileReplacement(fileName, false, agreed).Write(Bytes, ownsFile);
    NoteFileSaved(fileName);
    return file;
  }

  std::string Bytes;  // that were written

 private:
  static TDocFiles& Idle(TDocFiles& doc) {
    if (doc.StateFlags[sfSaving]) throw EAbort();
    return doc;
  }
  static std::u16string Describe(const TDocFiles& doc, std::u16string_view fileName) {
    // For a backup the message names the document, not the file that is being written.
    const bool backup = doc.StateFlags[sfWritingBackup];
    return (backup ? u"Création d'une sauvegarde pour \"" : u"Enregistrement du document \"") +
           ExtractFileName(backup ? doc.FileName : fileName) + u"\" ...";
  }

  TDocFiles& doc_;
  const TFlagScope flags_;
  const TProgressScope progress_;
};

// How long the text is now. Its pages are only known once all of them have been laid out.
TAutoDocProps CountedProps(TDocFiles& doc) {
  const TDocStats stats = CountMainText(doc);
  TAutoDocProps props = doc.Props.Auto;
  props.Words = stats.Words;
  props.Chars = stats.CharsNoSpaces;
  props.CharsWithSpaces = stats.CharsWithSpaces;
  props.Pages = doc.StateFlags[sfPaginated] && !doc.IsDraft() ? doc.PageCount() : 0;
  return props;
}

// Compares the files themselves, not their paths, so two names for one file match. A missing file
// matches nothing, not even another missing one.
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
  const bool whole = !options.Range && !(options.Flags & soSelectedShapes);
  const bool counts = whole && !StateFlags[sfWritingRecoveryCopy];  // those are written while the user pauses
  // The counts describe the whole main text. A part is written with the numbers that the
  // properties already have, and so is a recovery copy.
  const TValueScope counted(Props.Auto, counts ? CountedProps(*this) : Props.Auto);
  // Declared outside the condition because it has to live until the writer is done.
  std::optional<TFirstPageHeaders> headers;
  if (whole && StoryCounts[stHeadersFooters] > 0) headers.emplace(*this);
  return write(*this, options);
}

std::string TDocFiles::WriteRanges(const TCompoundFragment& ranges, TSaveFlags flags, const TList<TShape*>* beside) {
  const TFlagScope writing(*this, {sfWritingSelection});
  // With a mere caret and selected shapes, the shapes are what is written. As a range is given in
  // either case, WriteDocument never treats this as a whole document and skips counts and first
  // page headers.
  const bool shapesOnly = ranges.IsCaretOnly() && !SelectedShapes.IsEmpty();
  return WriteDocument({.Flags = flags | soCopy | soNoParAfterTable | (shapesOnly ? soSelectedShapes : soNone),
                        .Range = ranges,
                        .Beside = beside});
}

// --- The document's own file

bool TDocFiles::HoldsLostContent(std::u16string_view fileName) const {
  const TFileInfo file = GetFileInfo(fileName);
  return (LostContent && !StateFlags[sfUntitled] && IsSameFile(file, GetFileInfo(FileName))) ||
         IsSameFile(file, GetFileInfo(FormerOriginal));
}

void TDocFiles::SaveFile(std::u16string_view fileName, TDocFormat format) {
  // The view may point into FileName, which BindToFile assigns, so the name is copied first.
  const std::u16string target(fileName);
  const TFileInfo old = GetFileInfo(target);
  const bool original = HoldsLostContent(target);
  if (!BackupDocumentFile(*this, target, buSaveAsFile | (original ? buOriginal : 0))) throw EAbort();
  if (!GetFileInfo(target).SameAs(old)) throw ETargetChanged();  // a failed backup asks too
  // Worked out while FileName is still the old one. If A lost content on loading and is saved as
  // B, A is remembered here; a later save over A then counts as one over the original, asks for
  // that kind of backup and forgets A.
  const std::u16string former = original ? u"" : HoldsLostContent(FileName) ? FileName : FormerOriginal;

  TAutoDocProps& props = Props.Auto;
  // The properties are part of what is written, so they change before the writing and are put back
  // if it fails.
  const TAutoDocProps before = props;
  props.LastSaved = Now();
  props.LastAuthor = GeneralOptions.UsrName;
  // Stays between 1 and INT32_MAX without overflowing: -5 and 0 give 1, 7 gives 8, and INT32_MAX
  // starts again at 1.
  props.Revision = std::max(props.Revision, 0) % INT32_MAX + 1;
  try {
    // True if the file this document holds open is the very one to be replaced, under whatever
    // name.
    const bool held = File && IsSameFile(old, GetFileInfo(File->Handle()));
    // The temporary TSaving lives to the end of the statement, so sfSaving stays set until the
    // document is bound to its new file.
    BindToFile(target, TSaving(*this, target).Write(target, FileOptions(format), held, old));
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
  // Taken after the undo list may have been cleared, so that it matches the index as it is from
  // now on.
  SavedStep = UndoIndex;
  SetModified(false);
  StoreEditingTime(*this);
  // Comes last: if anything above throws, the recovery copy is still there.
  DeleteRecoveryCopy();
}

// Moves the file as it is on disk and writes nothing, so unsaved changes stay unsaved.
void TDocFiles::MoveFile(std::u16string_view fileName) {
  const std::u16string target(fileName);
  if (!BackupDocumentFile(*this, target, buSaveAsFile | (HoldsLostContent(target) ? buOriginal : 0))) throw EAbort();
  if (!MoveFileExW(FileName, target)) {
    // If the source is still there the target is to blame, otherwise the source itself.
    const std::string reason = ReasonOfWriteError(GetFileInfo(FileName).Exists ? target : FileName);
    Host().ShowMessageBox("Échec du déplacement de " + Quoted(FileName) + "." + reason, bkError, bbOk);
    throw EAbort();
  }
  // The old handle is given up before the target is opened; BindToFile would replace it only
  // afterwards.
  File.reset();
  BindToFile(target, HoldFile(target));
}

// While a document is open nobody else changes its file. A removable drive must stay free to be removed.
void TDocFiles::BindToFile(const std::u16string& fileName, std::unique_ptr<TFileStream> file) {
  FileName = fileName;
  MemorySize = 0;
  // On a removable drive the stream isn't kept and closes when this method returns.
  File = IsOnRemovableDrive(fileName) ? nullptr : std::move(file);
  FileStamp = GetFileInfo(fileName);
  Props.Auto.FileSize = FileStamp.Size;
  StateFlags.set(sfPageFieldsStale);
  Host().RequestUIUpdate();
}

// --- Copies

std::string TDocFiles::SaveCopyToFile(std::u16string_view fileName, TDocSavingOptions options) {
  // The document keeps its name, its format and its modified state; only the copy is written.
  options.Flags |= soCopy;
  const bool original = HoldsLostContent(fileName);
  if (original && !BackupDocumentFile(*this, fileName, buSaveAsFile | buOriginal)) throw EAbort();
  TSaving saving(*this, fileName);
  saving.Write(fileName, options, false);
  if (original) FormerOriginal.clear();
  // Bytes is a member, which a plain return would copy.
  return std::move(saving.Bytes);
}

// The bytes are ready, so there is no TSaving here: no progress, and a save under way doesn't stop
// it.
void SaveExportedFile(std::u16string_view fileName, std::string_view bytes) {
  TFileReplacement(fileName, false).Write(bytes, false);
}

void TDocFiles::WriteSelectionToFile(std::u16string_view fileName, TDocSavingOptions options) {
  // Holds until SaveCopyToFile is done, so the writer sees the flag too.
  const TFlagScope selection(*this, {sfWritingSelection});
  options.Range = GetCopiedRanges(*this);
  TableSelection = GetCopiedCells(*this);
  // With no text selected, the selected shapes are what is written.
  if (!HasSelection()) options.Flags |= soSelectedShapes;
  if (IsInClipLibrary(fileName)) options.Flags |= soInsert;
  SaveCopyToFile(fileName, options);
}
