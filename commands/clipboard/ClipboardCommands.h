// For other commands that copy and cut.
#pragma once

#include <string_view>

class TDoc;

// Tells the user when it fails. plainText: see TClipboardManager::Copy.
void CopyWithSound(TDoc& doc, std::u16string_view plainText = {});

// Whole rows and columns go themselves; of anything else the content goes.
void DeleteCopiedSelection(TDoc& doc);
