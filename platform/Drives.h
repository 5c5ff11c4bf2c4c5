// The drives that are mounted, and making sure that what was written has reached one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Where disks and sticks are mounted, as TDriveInfo::Root has it; not those that can only be read.
std::vector<std::u16string> ListDriveRoots();

bool FlushPath(std::u16string_view path);  // a file, or the list of a folder; returns when it is on the drive
bool MakeExecutable(std::u16string_view path);
