// What the sources of this folder share.
#pragma once

#include <string>
#include <string_view>

#include "platform/Files.h"

void SetLastError(DWORD error);
bool Fail();  // remembers errno as the reason; always false
inline bool Check(bool success) { return success || Fail(); }

// Where the drive is mounted that holds what exists under this name; "" for the root itself.
std::string FindDriveRoot(std::string path);
// Does path lie on a drive that FindDriveRoot has found before, and that isn't there now?
bool IsDriveMissing(std::string_view path);

std::u16string RandomName();  // eight letters and digits
// Like CreateUniqueFile, with the permissions that any file gets when mode is 0666.
HFILE CreateUniqueFile(std::u16string_view folder, std::u16string_view prefix, std::u16string_view suffix,
                       std::u16string& path, unsigned mode);
// A file that will take another name when it is whole. While it is open, CreateFileBeside takes it for no left-over.
HFILE CreateUnfinishedFile(std::u16string_view folder, std::u16string& path, unsigned mode);
