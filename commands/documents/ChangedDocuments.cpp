/*
 * Compares files by device and node instead of by name, and looks only at open documents that are
 * modified and have a file of their own.
 */
#include "commands/documents/ChangedDocuments.h"

#include "commands/CommandHost.h"
#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "platform/Files.h"

TDoc* FindChangedDocument(std::u16string_view fileName) {
  if (!CommandHost.Documents) return nullptr;
  const TFileInfo file = GetFileInfo(fileName);
  for (TDoc* doc : CommandHost.Documents()) {
    if (!doc->Modified || doc->StateFlags[sfUntitled]) continue;
    const TFileInfo open = GetFileInfo(doc->FileName);  // another name may lead to the same file
    // A document whose file has vanished from the disk never matches.
    if (open.Exists && open.Device == file.Device && open.Node == file.Node) return doc;
  }
  return nullptr;
}
