// A file comes into the text at the caret, however it was named: by a dialog, a drop or the clipboard. It joins the
// recent ones; what can't be read is told by its name.
#pragma once

#include <string>

#include "formats/Document.h"

bool InsertPictureFile(TDoc& doc, const std::u16string& fileName);
// behindOther: the one before was inserted in the same way; each begins a paragraph.
bool InsertDocumentFile(TDoc& doc, const std::u16string& fileName, bool behindOther = false);
void TellWhatFilesLost();  // behind the last one of a command
