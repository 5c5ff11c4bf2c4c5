// The dialog of an index entry, for whoever lists the entries of a document.
#pragma once

#include <string>

class TDoc;

enum TIndexEntryAnswer { ieCancel, ieMark, ieMarkAll };

// Changes an XE code, but not the document. modify: the entry exists; then the answer is never ieMarkAll.
TIndexEntryAnswer ExecuteIndexEntryDialog(TDoc& doc, std::u16string& code, bool modify);
