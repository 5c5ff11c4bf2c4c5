// The installed program and the desktop. An installation is for one user, and needs no rights.
//
// An installer (such as "cmake --install") writes beside the program: "Install.log"; "Hidden/install_stamp", its time
// as a TDateTime; and for an update, files for the user's folder below "Public", which it lists in "Update.log".
#pragma once

#include <string>
#include <string_view>

class TInstallLog;

// At each start: when the installation is newer than the one that this user has seen, the desktop learns of it and
// its files reach the user's folders. A program that was only built has no stamp, and does nothing. The desktop's tools
// take seconds: they run beside the program, which waits for them when it ends.
void PostUpdateStep();
void FinishPostUpdateStep();

// The program's entry in the desktop's menu, its icon and its two types of files. It is offered for documents, and
// takes no other program's place. Answers the entry's file.
std::u16string RegisterFileAssociations(std::u16string_view program, TInstallLog& log);
void RefreshDesktopDatabases();
std::string_view GetMimeType(std::u16string_view fileName);

void UninstallProgram();  // after asking; what the user has made stays

inline constexpr std::u16string_view UpdateFolderName = u"Mise à jour";  // in the data folder: for installers
