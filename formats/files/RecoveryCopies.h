// The names of recovery copies. TDocFiles::WriteRecoveryCopy writes them, TBackgroundWork says when, and the next start
// offers those that no running program holds (shell/Startup.cpp).
#pragma once

#include <string>
#include <string_view>

// Creates an empty file that the next run will find. Its name tells whose copy it is: an encrypted one tells it in no
// other way.
std::u16string MakeRecoveryCopy(std::u16string_view document);
std::u16string DocumentOfRecoveryCopy(std::u16string_view path);  // the name without its folder
