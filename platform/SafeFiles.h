// Files and folders in places where other users of the machine write or read too.
#pragma once

#include <string_view>

// A folder with all that it holds, as far as it can be deleted. No link is followed, not even one that somebody puts in
// the place of a folder meanwhile.
void DeleteTree(std::u16string_view folder);
bool MakePrivate(std::u16string_view file);  // for this user only
