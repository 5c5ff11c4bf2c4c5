#include "shell/documents/SaveCommands.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/files/Backups.h"
#include "formats/files/FileReplacement.h"
#include "formats/native/text/TextWriter.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/FileChanges.h"
#include "shell/documents/SaveCopies.h"
#include "shell/documents/SaveQuestions.h"
#include "shell/documents/SaveTarget.h"
#include "shell/documents/Templates.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// Where mail programs and browsers put what they hand over; it will not be there for long.
bool IsInTemporaryFolder(const TDoc& doc) {
  const auto liesIn = [&](TUserFolder folder) { return doc.FileName.starts_with(GetUserFolder(folder) + u"/"); };
  return !doc.FileChosen &&
         (liesIn(TUserFolder::Cache) || (liesIn(TUserFolder::Temporary) && !liesIn(TUserFolder::Home)));
}

// Where the document that a backup was made of is, or would be.
std::u16string NameBeforeBackup(std::u16string_view backup) {
  std::u16string stamp, name;
  SplitBackupName(backup, stamp, name);
  for (int i = 0; i < RecentDocsList.Count(); i++) {
    if (ExtractFileName(RecentDocsList[i]) == name && !IsBackup(RecentDocsList[i])) return RecentDocsList[i];
  }
  return InDocumentFolder(name);
}

// --- The document's own file

void WriteOwnFile(TDoc& doc, const std::u16string& name, TDocSavingOptions options, bool moves = false) {
  ConfirmLoss(doc, name, moves);
  AskAboutMissingChars(doc, options);
  {
    const TValueScope codec(doc.TextCodec, options.Codec);
    const TValueScope lineBreaks(doc.LineBreaks, options.LineBreaks);
    SaveCutText();
    doc.SaveFile(name, options.Format);
  }
  doc.TextCodec = options.Codec;
  doc.LineBreaks = options.LineBreaks;
}

// What has become secret can't stay readable among the backups. They don't say from which folder they come: those of
// another document by the same name are not deleted unasked.
void DeleteReadableBackups(const std::u16string& fileName, TDocFormat format) {
  const std::vector<TBackup> backups = ListBackupsOf(fileName, format);
  for (int i = 0; i < RecentDocsList.Count(); i++) {
    const std::u16string& other = RecentDocsList[i];
    const bool namesake = std::ranges::count(backups, ExtractFileName(other), &TBackup::Name) > 0;
    if (!namesake || other == fileName || !GetFileInfo(other).Exists) continue;
    const std::string question =
        "Le document est maintenant crypté, mais le dossier des sauvegardes contient encore des versions lisibles de " +
        Quoted(ExtractFileName(fileName)) + ". Certaines peuvent venir de " + Quoted(other) +
        ".\r\rLes supprimer toutes ?";
    if (Host().ShowMessageBox(question, bkWarning, bbYes | bbNo) != mrYes) return;
    break;
  }
  for (const TBackup& backup : backups) DeleteBackup(backup);
}

// A document without a file has its backups under a name that others had before it.
void DeleteReadableBackupsSince(TDateTime begun, const std::u16string& fileName, TDocFormat format) {
  for (const TBackup& backup : ListBackupsOf(fileName, format)) {
    if (GetFileModifiedTime(backup.Path) >= begun) DeleteBackup(backup);
  }
}

// Of a document that has moved. What stays is named: the user would take it for deleted.
void DeleteOldFile(const TDoc& doc, const std::u16string& fileName, const TFileInfo& left) {
  const TFileInfo file = GetFileInfo(fileName);
  if (file.SameAs(doc.FileStamp)) return;  // the new name leads to it
  const bool changed = file.Exists && !IsAsLeft(file, left);
  if (!changed && DeleteFileW(fileName)) return;
  if (!file.Exists && GetFileInfo(ExtractFilePath(fileName)).Device == left.Device) return;  // somebody was faster
  const std::string reason =
      changed ? "\r\rUne autre application l'a modifié entre-temps." : ReasonOfWriteError(fileName);
  Tell("Le document est maintenant dans " + Quoted(doc.FileName) + ", mais son ancien fichier " + Quoted(fileName) +
           " n'a pas pu être supprimé." + reason,
       bkWarning);
}

void WriteUnderNewName(TDoc& doc, const TSaveTarget& target) {
  const std::u16string oldName = doc.FileName;
  const TDocFormat oldFormat = doc.Format;
  const bool becomesSecret = target.Format == dfCOD && oldFormat != dfCOD, untitled = doc.StateFlags[sfUntitled];
  const TDateTime begun = doc.Props.Auto.Created;
  const TFileInfo found = GetFileInfo(oldName);
  const TFileInfo old = found.Exists ? found : doc.FileStamp;  // its stick may be out just now
  TDocSavingOptions options = doc.FileOptions(target.Format);
  if (IsPlainText(target.Format)) AskTextEncoding(doc, options);
  const bool hasPassword = doc.Format == dfCOD && !doc.Password.empty();
  const std::string password = target.Format == dfCOD && !hasPassword ? AskNewPassword(target.Name) : doc.Password;
  TAutoDocProps props = doc.Props.Auto;
  props.Revision = 0;
  props.Created = Now();
  {
    const TValueScope oldPassword(doc.Password, password);
    const TValueScope oldProps(doc.Props.Auto, props);
    WriteOwnFile(doc, target.Name, options, target.Move);
    props = doc.Props.Auto;
  }
  doc.Password = password;
  doc.Props.Auto = props;
  doc.StateFlags.set(sfFormatWarningGiven, IsPlainText(target.Format) && HoldsMoreThanText(doc));
  if (becomesSecret && untitled) DeleteReadableBackupsSince(begun, oldName, oldFormat);
  if (target.Format != dfCOD && !target.Move) NoteWhatCopyShows(target.Name, oldName, oldFormat);
  if (!target.Move) return;
  if (target.Format != dfCOD)  // the secret is none any more
    std::erase_if(ReadableCopyList, [&](const auto& copy) { return copy.second == oldName; });
  if (becomesSecret) DeleteReadableBackups(oldName, oldFormat);
  DeleteOldFile(doc, oldName, old);
}

bool IsDiskOut(TDoc& doc) {
  const TFileInfo& known = doc.FileStamp;
  return known.Exists && known.Device != 0 && IsDiskGone(doc.FileName, known.Device);
}

// What is written into the empty folder of a stick that was pulled out is hidden once it's back.
void WaitForDisk(TDoc& doc) {
  while (IsDiskOut(doc)) {
    const std::string text = "Impossible d'enregistrer le document " + Quoted(doc.FileName) + "." + DiskGoneText;
    Require(Host().ShowMessageBox(text, bkError, bbRetry | bbCancel) == mrRetry);
  }
}

void SaveAs(TDoc& doc, TSaveTarget target) {
  TDocDispatcher& documents = DocDispatcher();
  if (documents.Active != &doc && documents.Docs.Contains(&doc)) documents.Activate(doc);  // to see what is to be named
  AskDocProps(doc, true);
  if (doc.StateFlags[sfUntitled] && LoadSaveOptions.Flags & lfSuggestFileName) {
    target.Name = doc.MakeTitleFromText(target.Name, false);
  }
  const bool staysBeside = GeneralOptions.Flags & gfSaveAsSameFolder && !doc.StateFlags[sfUntitled];
  const bool temporary = !doc.StateFlags[sfUntitled] && IsInTemporaryFolder(doc);
  const bool backup = !doc.StateFlags[sfUntitled] && IsBackup(doc.FileName);
  if (backup)
    target.Name = NameBeforeBackup(target.Name);
  else if (!(staysBeside || doc.IsTemplate()) || temporary)
    target.Name = InDocumentFolder(target.Name);
  target = AskTarget(doc, skSaveAs,
                     backup      ? "Enregistrer sous (le document est une copie de sauvegarde)"
                     : temporary ? "Enregistrer sous (le document est dans un dossier temporaire)"
                                 : "Enregistrer sous",
                     target);
  if (ExtractFilePath(target.Name) == ExtractFilePath(doc.FileName)) WaitForDisk(doc);
  const std::u16string oldName = doc.FileName;
  const bool isRenamed = target.Move || doc.StateFlags[sfUntitled];
  const bool wasText = IsPlainText(doc.Format);
  const bool changed = target.Move && IsChangedByOther(doc);
  if (changed) target.Move = MayDropChangesOfOther(doc);  // else the other's file stays where it is
  // A file with content that we don't understand keeps it best by being moved, not written.
  if (target.Move && !changed && !doc.Modified && target.Format == doc.Format) {
    doc.MoveFile(target.Name);
  } else {
    if (target.Move) Require(BackupDocumentFile(doc, {}, doc.LostContent ? buOriginal : buSaveAsFile));
    WriteUnderNewName(doc, target);
  }
  if (isRenamed && !GetFileInfo(oldName).Exists) {
    RecentDocsList.Rename(oldName, doc.FileName);
    RenameDocInfo(oldName, doc.FileName);
  }
  // A text that has become a document is shown as one: its view is that in which the next ones open.
  if (wasText && !IsPlainText(doc.Format) && doc.ViewMode == GlobalOptions.ViewModeTXT)
    doc.SetViewMode(TViewMode(GlobalOptions.ViewMode));
  doc.FileChosen = true;
}

// Who has opened a template to write a letter would have changed the letterhead.
bool MayChangeTemplate(TDoc& doc) {
  const std::string question = Quoted(ExtractFileName(doc.FileName)) +
                               " est un modèle de document. Tout nouveau document créé à partir de ce modèle aura le "
                               "contenu que vous enregistrez maintenant.\r\rAppuyez sur \"Oui\" pour modifier le "
                               "modèle.\r\rAppuyez sur \"Non\" pour enregistrer un document à part.";
  return doc.FileChosen = IsYes(Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel));
}

TSaveTarget SameFile(const TDoc& doc) { return {doc.FileName, doc.Format}; }

// What may stand between a document and its own file, in the order in which the user hears of it.
constexpr struct {
  bool (*Stands)(TDoc& doc);
  bool (*MayGoOn)(TDoc& doc);                // tells or asks; false when the document needs another file
  TSaveTarget (*Proposed)(const TDoc& doc);  // which is this one
} Obstacles[] = {
    {[](TDoc& doc) { return doc.StateFlags[sfOpenedAsCopy] && IsFileHeld(doc.FileName); },
     [](TDoc& doc) { return TellInUse(doc), false; }, SameFile},
    {[](TDoc& doc) -> bool { return doc.StateFlags[sfReadOnly]; }, [](TDoc& doc) { return TellReadOnly(doc), false; },
     SameFile},
    {[](TDoc& doc) {
       return doc.StateFlags[sfUntitled] || doc.StateFlags[sfRecovered] || IsInTemporaryFolder(doc) ||
              IsBackup(doc.FileName);
     },
     [](TDoc&) { return false; }, SameFile},
    {IsDiskOut, [](TDoc& doc) { return WaitForDisk(doc), true; }, SameFile},
    {[](TDoc& doc) { return IsChangedByOther(doc); }, [](TDoc& doc) { return MayDropChangesOfOther(doc); }, SameFile},
    {[](TDoc& doc) { return doc.IsTemplate() && !doc.FileChosen; }, MayChangeTemplate,
     [](const TDoc& doc) {
       return TSaveTarget{InDocumentFolder(doc.FileName), doc.Format};
     }},
    {[](TDoc& doc) { return !IsSavableFormat(doc.Format) || IsPlainText(doc.Format); },
     [](TDoc& doc) { return ConfirmSaveFormat(doc, {}, doc.Format); },
     [](const TDoc& doc) { return InFormat(doc.FileName, RicherFormat()); }},
};

void Save(TDoc& doc) {
  for (const auto& obstacle : Obstacles) {
    if (obstacle.Stands(doc) && !obstacle.MayGoOn(doc)) return SaveAs(doc, obstacle.Proposed(doc));
  }
  AskDocProps(doc, false);
  WriteOwnFile(doc, doc.FileName, doc.FileOptions(doc.Format));
}

void SaveOwnFile(TDoc& doc, TSaveKind kind) {
  for (;;) {
    try {
      return kind == skSave ? Save(doc) : SaveAs(doc, {doc.FileName, doc.Format});
    } catch (const ETargetChanged&) {  // what was agreed to counts no more
    }
  }
}

void SaveAsTemplate(TDoc& doc) {
  Require(CreateTemplatesFolder());
  const TSaveTarget proposed = InFormat(GetTemplatesFolder() + ExtractFileName(doc.FileName), DefaultFormat());
  const TSaveTarget target = AskTarget(doc, skTemplate, "Enregistrer comme modèle", proposed);
  if (DocDispatcher().Find(target.Name) != &doc) return WriteCopy(doc, target);
  doc.FileChosen = true;
  SaveOwnFile(doc, skSave);
}

}  // namespace

bool SaveDocument(TDoc& doc, TSaveKind kind) {
  return Attempt([&] {
    // The clip notes never change their file.
    const bool notes = doc.StateFlags[sfClipNotesDoc];
    if (notes && kind == skSave) return GetClipNotesBank().Save();
    if (kind == skSaveCopy || (notes && kind == skSaveAs)) return SaveCopy(doc);
    if (kind == skTemplate) return SaveAsTemplate(doc);
    SaveOwnFile(doc, kind);
    if (!doc.IsTemplate()) NoteAsRecent(doc.FileName);
    DocDispatcher().UpdateCaptions(&doc);
  });
}
