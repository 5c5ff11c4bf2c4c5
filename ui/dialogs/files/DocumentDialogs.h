// The dialogs about documents as files. Each changes what it is given when the user says OK, and answers true then.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "formats/DocFiles.h"

struct TDefDocTemplates;
struct TLoadSaveOptions;

// --- The encoding of plain text, with a preview (TextConversionDialog.cpp)
bool ExecuteTextImportDialog(std::u16string_view fileName, std::string_view bytes, TTextCodec& codec);
bool ExecuteTextExportDialog(std::u16string_view text, TTextCodec& codec, TLineBreakStyle& lineBreaks);
std::string DescribeChars(std::u16string_view chars);  // the first ones, with blanks between them

// --- DocumentDialogs.cpp
bool ExecuteDocPropertiesDialog(TDocProps& props);
// The format of new documents, and for each format one of the templates.
bool ExecuteDocFormatsDialog(TDefDocTemplates& defaults, const std::vector<std::u16string>& templates);

// --- PasswordDialogs.cpp
// Asks before text of an encrypted document goes into a file that isn't; true at once for other documents.
bool MayStoreInClear(const TDocFiles& source, std::u16string_view fileName);

// --- BackupDialog.cpp
bool ExecuteBackupDialog(TLoadSaveOptions& options);

// --- FavoritesDialogs.cpp
void AddToFavorites(std::u16string_view path);  // asks for the folder when there are several
void OrganizeFavorites();
