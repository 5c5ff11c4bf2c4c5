// Files that a document, or a part of it, is written to without becoming theirs.
#pragma once

#include <optional>
#include <string>

#include "shell/documents/SaveTarget.h"

bool SaveSelection(TDoc& doc);  // as a new document
bool SaveAsInsert(TDoc& doc);   // the selection, or the selected picture, into the clip library
void SaveCopy(TDoc& doc);
// Asks what the format needs. The document keeps its own encoding and password.
void WriteCopy(TDoc& doc, const TSaveTarget& target, const std::optional<TCompoundFragment>& range = {});

// As long as an encrypted document exists, its readable copies get no backups.
void NoteWhatCopyShows(const std::u16string& copy, const std::u16string& original, TDocFormat originalFormat);
void NoteAsRecent(const std::u16string& name);
