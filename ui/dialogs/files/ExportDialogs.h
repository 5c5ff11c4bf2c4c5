// Saving a document as a web page (WebPageDialog.cpp) and as an e-book (EbookDialog.cpp).
#pragma once

#include <string>

#include "formats/Exports.h"
#include "foundation/settings/OptionsHolder.h"

class TDoc;

void SaveAsWebPage(TDoc& doc);
void SaveAsEbook(TDoc& doc);

// --- ExportCommands.cpp
void AddExportCommands();
// Proposes the document's name with another extension. Empty when the user gave up.
std::u16string AskExportFile(TDoc& doc, TExportFormat format, TFolderSlot folderSlot);
bool CheckPictureExists(const std::u16string& fileName);  // or tells the user
