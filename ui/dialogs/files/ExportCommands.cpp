/*
 * Registers the commands that save a document as a web page or as an e-book, and holds two helpers
 * for file handling: one asks for the target of an export, the other checks that a picture exists
 * and reports when it doesn't.
 */
#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/files/ExportDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

std::u16string AskExportFile(TDoc& doc, TExportFormat format, TFolderSlot folderSlot) {
  const TExport& facts = Exports[format];
  TExSaveDialog dialog;
  dialog.PreviewEnabled = false;
  dialog.Title = "Enregistrer comme " + std::string(facts.Name) + "...";
  dialog.Filter = facts.Filter;
  dialog.FolderSlot = folderSlot;
  dialog.FileName =
      ChangeDocumentEnding(doc.StateFlags[sfClipNotesDoc] ? doc.MakeDefaultName() : doc.FileName, facts.Extension);
  // The question about clear text comes only after a file was chosen. Declining it gives the same
  // empty result as cancelling, so callers have one case to handle.
  return dialog.Execute() && MayStoreInClear(doc, dialog.FileName) ? dialog.FileName : u"";
}

bool CheckPictureExists(const std::u16string& fileName) {
  if (GetFileInfo(fileName).Exists) return true;
  ShowError("Impossible d'ouvrir le fichier " + Quoted(fileName) + ".");
  return false;
}

void AddExportCommands() {
  static const TCommand commands[] = {
      {{cmSaveAsWebPage}, NeedsDocument, [](const TCommandCall& call) { SaveAsWebPage(call.Doc()); }},
      {{cmSaveAsEbook}, NeedsDocument, [](const TCommandCall& call) { SaveAsEbook(call.Doc()); }},
  };
  AddCommands(commands);
}
