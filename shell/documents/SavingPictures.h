// The user saves pictures of a document as files.
#pragma once

#include <string>
#include <string_view>

#include "formats/pictures/PictureExport.h"
#include "foundation/settings/OptionsHolder.h"

class TDoc;

// The selected ones: the first under a name that the user gives, the others numbered on from it.
void SaveImages(TDoc& doc);

// The save dialog for pictures. name and type: the proposal, its name without an extension, then the choice. slot: of
// remembered folders.
bool AskPictureFile(std::string_view title, std::u16string& name, TPictureFileType& type, TFolderSlot slot);
