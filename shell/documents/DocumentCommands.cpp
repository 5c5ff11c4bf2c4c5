// The commands for whole documents that need the list of documents or a dialog: opening, templates, deleting, backups,
// archives, e-mail, favourites, properties.
#include <algorithm>
#include <map>

#include "commands/CommandTable.h"
#include "commands/inserting/PictureCommands.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "formats/files/Backups.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Texts.h"
#include "platform/System.h"
#include "shell/ShellCommands.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/documents/SaveCommands.h"
#include "shell/documents/SaveCopies.h"
#include "shell/documents/SavingPictures.h"
#include "shell/documents/Templates.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// Commands behind this check may use call.Doc() without testing the target themselves.
TDisabledReason HasDocument(const TCommandCall& call) { return call.Target ? Enabled : drNoDocument; }

// --- Opening

void OpenDocumentsCommand(const TCommandCall&) {
  TDocDispatcher& documents = DocDispatcher();
  // Asked before the dialog, so that nobody chooses files in vain. The dispatcher tells the user
  // itself.
  if (!documents.CanOpenMore()) return;
  TExOpenDialog dialog;
  dialog.Title = "Ouvrir un document";
  dialog.DefaultExt = ".rtf";
  // Filters count from 1 and formats from 0: the first filter stands for format 0. Whatever
  // follows the single formats is capped at AnyFormat.
  dialog.FormatOfFilter = [](int index) { return std::min(index - 1, AnyFormat); };
  // The position in the filter list is turned back into a format number above and below, so the
  // table has to be in the order of those numbers.
  for (const TDocFormatFacts& format : DocFormats) dialog.Filter += FilterOf(format.Id) + "|";
  dialog.Filter += DocumentFilter();
  dialog.FilterIndex = LastChoices.OpenDocFilter;
  dialog.FolderSlot = DocumentFolderSlot;
  dialog.MultiSelect = true;
  dialog.OptionCaption = FileDialogOptions[0];
  if (!dialog.Execute()) return;
  LastChoices.OpenDocFilter = static_cast<uint8_t>(dialog.FilterIndex);
  // Not capped here, so it may lie beyond AnyFormat; the comparison in the loop allows for that.
  const int format = dialog.FilterIndex - 1, flags = dialog.Option ? odReadOnly : 0;
  for (const std::u16string& file : dialog.Files) {
    // Each file that opens takes up room. Leaving the loop at the first refusal also means that
    // the user is told once and not for each remaining file.
    if (!documents.CanOpenMore()) break;
    // A format chosen by the user is imposed on the file. Otherwise OpenFile finds out what it is,
    // and takes pictures and projects as well.
    const bool opened =
        format < AnyFormat ? documents.OpenDocumentFile(file, format, flags) : documents.OpenFile(file, flags);
    if (opened) PlayEventSound(esOpened);
  }
}

void OpenTemplateCommand(const TCommandCall&) {
  // A reference: the dialog starts from the last choice and what it puts there is remembered for
  // the next time.
  std::u16string& name = LastChoices.DocTemplate;
  // The template itself is opened for editing, not a copy as for a new document, and it is kept
  // out of the recent files.
  if (ChooseTemplateFile(name, "Modifier un modèle de document") &&
      DocDispatcher().OpenDocumentFile(GetTemplatesFolder() + name, AnyFormat, odNotRecent)) {
    PlayEventSound(esOpened);
  }
}

// --- Deleting

TList<TDoc*> DocumentsOf(const TCommandCall& call) {
  // Relies on the order of the command numbers: those for selected documents must lie together
  // between these two. One that is added outside this range would act on the active document
  // instead.
  if (call.Id >= cmZipSelected && call.Id <= cmDeleteSelected) return DocDispatcher().Selected;
  if (call.Id == cmZipAll || call.Id == cmEmailAll || call.Id == cmZipAndEmailAll) return DocDispatcher().Docs;
  TList<TDoc*> one;
  if (call.Target) one.Add(call.Target);
  return one;
}

// The files that can go, sorted by name. The names are copies, which the caller needs after the
// documents themselves are closed. Documents without a file and the clip notes are left out.
std::map<std::u16string, TDoc*> FindDeletable(const TCommandCall& call) {
  std::map<std::u16string, TDoc*> files;
  for (TDoc* doc : DocumentsOf(call)) {
    if (doc->File && !doc->StateFlags[sfClipNotesDoc]) files[doc->FileName] = doc;
  }
  return files;
}

TDisabledReason IsDeletable(const TCommandCall& call) {
  // One deletable document is enough. The others in the selection are passed over, and the
  // question to the user names just those that will go.
  return FindDeletable(call).empty() ? "aucun des documents sélectionnés ne peut être supprimé" : Enabled;
}

void CloseAndDeleteDocuments(const TCommandCall& call) {
  const std::map<std::u16string, TDoc*> files = FindDeletable(call);
  // The second string collects the names of files that are still there afterwards.
  std::string question = "Êtes-vous sûr(e) de vouloir fermer et supprimer les documents suivants ?\r", left;
  for (const auto& [name, doc] : files) question += "\r" + WideToUtf8(name);
  // The dispatcher doesn't ask about unsaved changes when it closes a document, so this answer
  // covers them too.
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
  for (const auto& [name, doc] : files) {
    // The document ends here with its window, so only the name may be used from now on.
    DocDispatcher().Unregister(*doc);
    DeleteToRecycleBin(name);
    // The disk decides whether it worked. A file that is still there keeps its place among the
    // recent files and in the project, though its document is closed.
    if (GetFileInfo(name).Exists) {
      left += "\r" + WideToUtf8(name);
      continue;
    }
    if (const int recent = RecentDocsList.IndexOfW(name); recent >= 0) RecentDocsList.Delete(recent);
    // Takes the line out of the current project at once; otherwise the file would be looked for in
    // vain when the project is next opened.
    DocumentDeleted(name);
  }
  if (!left.empty())
    Host().ShowMessageBox("Impossible de supprimer les documents suivants :\r" + left, bkWarning, bbOk);
}

// --- Backups

void CreateBackupCommand(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // When the file holds just what is on the screen, the file is what gets backed up. With unsaved
  // changes, or when the file has disappeared, the backup is made from the document. Either way it
  // is made even when backups are switched off, since the user has asked for it.
  const bool inFile = !doc.NeedsSave() && GetFileInfo(doc.FileName).Exists;
  if (inFile)
    BackupDocumentFile(doc, {}, buAtOnce | buEvenWhenOff);
  else
    BackupUnsavedDocument(doc, buEvenWhenOff);
}

void ShowBackups(const TCommandCall&) {
  const std::string failure = "Impossible d'ouvrir le dossier \"" + WideToUtf8(BackupFolder) + "\".";
  // There may have been no backup yet, and the file manager needs a folder to show.
  if (!CreateDirectoryW(BackupFolder)) {
    Host().ShowMessageBox(failure, bkError, bbOk);
    return;
  }
  // The other program may fail long after this function has returned, so it is given the same
  // message to show then.
  RunOrTell({u"xdg-open", BackupFolder}, failure);
}

// --- Archives and e-mail: of the active document, of all, or of the selected ones

std::u16string ArchiveName(const TList<TDoc*>& docs, std::u16string_view several) {
  if (docs.Count() == 1) return ChangeDocumentEnding(docs[0]->FileName, u".zip");
  return Utf8ToWide(std::to_string(docs.Count())).append(several);
}

void SaveAsZipCommand(const TCommandCall& call) {
  // Determined once, so that the name proposed and the archive written concern the same documents.
  const TList<TDoc*> docs = DocumentsOf(call);
  TExSaveDialog dialog;
  dialog.PreviewEnabled = false;
  dialog.Title = "Enregistrer le(s) document(s) dans un fichier Zip";
  dialog.Filter = "Fichiers Zip (*.zip)|*.zip";
  dialog.FileName = ArchiveName(docs, u"_documents.zip");
  dialog.FolderSlot = DocumentFolderSlot;
  // The result isn't needed, as failures are told to the user by ZipDocuments itself.
  if (dialog.Execute()) DocDispatcher().ZipDocuments(docs, dialog.FileName);
}

void EmailCommand(const TCommandCall& call) {
  PlayEventSound(esEmail);
  DocDispatcher().SendDocuments(DocumentsOf(call));
}

void ZipAndEmailCommand(const TCommandCall& call) {
  PlayEventSound(esEmail);
  const TList<TDoc*> docs = DocumentsOf(call);
  // The archive exists only for the e-mail, so it is made under a temporary name, and the
  // recipient sees the one from ArchiveName.
  const std::u16string archive = MakeTempFileNameOfKind(0);
  if (DocDispatcher().ZipDocuments(docs, archive)) SendFilesByMail({{archive, ArchiveName(docs, u"_docs.zip")}});
  // Also after a failure, which may leave a part of the archive. The mail has its own copies of
  // the attachments, so it doesn't need this file any longer.
  DeleteFileW(archive);
}

// --- Favourites

TDisabledReason CanAddToFavorites(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  // The project can be added even if the active document cannot, so the command stays available
  // and the choice is made when it runs.
  if (!GetProjectFile().empty()) return Enabled;
  return call.Doc().StateFlags[sfClipNotesDoc] ? drClipNotes
         : call.Doc().StateFlags[sfUntitled]   ? "le document actif vient d'être créé et il n'existe pas encore de "
                                                 "fichier correspondant sur un support permanent"
                                               : Enabled;
}

void AddToFavoritesCommand(const TCommandCall& call) {
  const TDoc& doc = call.Doc();
  // Without a project there is no question, and this answer leads straight to the active document.
  int answer = mrNo;
  if (!GetProjectFile().empty()) {
    answer = Host().ShowMessageBox("Voulez-vous ajouter le projet de documents actif \"" + GetProjectName() +
                                       "\" à vos favoris ?\r\rSi vous cliquez sur \"Non\", seul le document actif (\"" +
                                       WideToUtf8(doc.FileName) + "\") sera ajouté à vos favoris.",
                                   bkConfirmation, bbYes | bbNo | bbCancel);
  }
  // Matters only when a project is open: without one, CanAddToFavorites has already disabled the
  // command for such documents. Here the user may still refuse the project and ask for a document
  // that cannot be added.
  const char* refusal = doc.StateFlags[sfClipNotesDoc]
                            ? "Désolé, mais le pique-notes ne peut pas être ajouté aux favoris."
                        : doc.StateFlags[sfUntitled]
                            ? "Le document actif n'a pas encore été enregistré sur un support matériel. Il ne peut pas "
                              "être ajouté à vos favoris."
                            : nullptr;
  if (answer == mrYes) {
    AddToFavorites(GetProjectFile());
  } else if (answer == mrNo && refusal) {
    // Reached with "Non" only; cancelling falls through all the branches and adds nothing.
    Host().ShowMessageBox(refusal, bkInformation, bbOk);
  } else if (answer == mrNo) {
    AddToFavorites(doc.FileName);
  }
}

// --- The document about itself

void EditDocProperties(const TCommandCall& call) {
  // The dialog works on a copy, so cancelling leaves the document as it was, and a change goes
  // through the document's actions.
  TDocProps props = call.Doc().Props;
  if (ExecuteDocPropertiesDialog(props)) call.Doc().Do.SetDocProps(props);
}

// --- The time spent on writing: the active document, or all, open or not

TList<TDoc*> TimedDocumentsOf(const TCommandCall& call) {
  TList<TDoc*> docs;
  for (TDoc* doc : DocDispatcher().Docs) {
    // Without a target no document matches, and the list for the single command stays empty.
    // Documents with no measured time are left out, which is what HasWritingTime counts on.
    if (doc->EditingTime != 0 && (call.Id == cmResetAllWritingTimes || doc == call.Target)) docs.Add(doc);
  }
  return docs;
}

TDisabledReason HasWritingTime(const TCommandCall& call) {
  // Times are also stored for documents that aren't open, so resetting all can make sense with
  // nothing open. The command for one document looks only at that document.
  const bool stored = call.Id == cmResetAllWritingTimes && !WritingDataList.empty();
  return stored || !TimedDocumentsOf(call).IsEmpty() ? Enabled : "aucune durée d'écriture n'a été mesurée";
}

void ResetWritingTime(const TCommandCall& call) {
  for (TDoc* doc : TimedDocumentsOf(call)) {
    doc->EditingTime = doc->TypedChars = 0;
    // The stored time has to go as well as the one in the open document.
    WritingDataList.erase(doc->FileName);
  }
  if (call.Id != cmResetAllWritingTimes) return;
  // What remains belongs to documents that aren't open.
  WritingDataList.clear();
  // The clip notes are reset separately, through their bank, if there is one.
  if (TClippyBank* notes = FindClipNotesBank()) notes->Doc->EditingTime = notes->Doc->TypedChars = 0;
}

}  // namespace

void AddDocumentCommands() {
  // Each row joins commands to the check that enables them and the function that runs them. The
  // functions rely on their check: those that use call.Doc() need one that requires a document.
  // Where a row has several commands, the function tells them apart by call.Id, mostly through
  // DocumentsOf.
  static const TCommand commands[] = {
      {{cmOpen}, Always, OpenDocumentsCommand},
      {{cmShowBackups}, Always, ShowBackups},
      {{cmBackupOptions}, Always, [](const TCommandCall&) { ExecuteBackupDialog(LoadSaveOptions); }},
      {{cmOpenTemplate}, Always, OpenTemplateCommand},
      {{cmCloseAndDelete, cmDeleteSelected}, IsDeletable, CloseAndDeleteDocuments},
      {{cmZipSelected}, NeedsSelectedDocuments, SaveAsZipCommand},
      {{cmEmailSelected}, NeedsSelectedDocuments, EmailCommand},
      {{cmZipAndEmailSelected}, NeedsSelectedDocuments, ZipAndEmailCommand},
      {{cmZip, cmZipAll}, HasDocument, SaveAsZipCommand},
      {{cmCreateBackup}, HasDocument, CreateBackupCommand},
      {{cmProperties}, HasDocument, EditDocProperties},
      {{cmEmail, cmEmailAll}, HasDocument, EmailCommand},
      {{cmZipAndEmail, cmZipAndEmailAll}, HasDocument, ZipAndEmailCommand},
      {{cmDocFormats},
       Always,
       [](const TCommandCall&) { ExecuteDocFormatsDialog(GlobalOptions.DefDocTemplates, ListTemplateFiles()); }},
      {{cmAddFavorite}, CanAddToFavorites, AddToFavoritesCommand},
      {{cmOrganizeFavorites}, Always, [](const TCommandCall&) { OrganizeFavorites(); }},
      {{cmResetWritingTime, cmResetAllWritingTimes}, HasWritingTime, ResetWritingTime},
      {{cmSaveSelection},
       HasCopyableSelection,
       [](const TCommandCall& call) {
         // The sound confirms a file that was really written, so it stays silent when saving
         // reports no success.
         if (SaveSelection(call.Doc())) PlayEventSound(esSaved);
       }},
      {{cmSaveAsInsert},
       HasCopyableSelection,
       [](const TCommandCall& call) {
         if (SaveAsInsert(call.Doc())) PlayEventSound(esSaved);
       }},
      {{cmSavePictures}, NeedsPictures, [](const TCommandCall& call) { SaveImages(call.Doc()); }},
  };
  AddCommands(commands);
}
