// Where files come from and go to beside the user's own folders: the drives that are mounted, and what browsers fetch.
// And making sure that what was written has reached a drive.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Where disks and sticks are mounted, as TDriveInfo::Root has it; writable: only those that can be written to.
std::vector<std::u16string> ListDriveRoots(bool writable);

std::u16string GetDownloadsFolder();  // as GetUserFolder

bool FlushPath(std::u16string_view path);  // a file, or the list of a folder; returns when it is on the drive
bool MakeExecutable(std::u16string_view path);
