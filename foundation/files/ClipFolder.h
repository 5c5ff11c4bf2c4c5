// The folder of the user's inserts, as those see it who save files there.
#pragma once

#include <string>
#include <string_view>

bool IsInClipLibrary(std::u16string_view path);  // once links and ".." are followed
// The sub-folder in which a file of the library lies; empty for the library itself.
std::u16string ClipSubFolder(std::u16string_view path);

void NoteFileSaved(std::u16string_view path);
extern bool ClipLibraryChanged;  // whoever shows the library takes it back
