// The user's web browser, which need not be the program that opens the files of pages.
#pragma once

#include <string_view>

bool OpenInBrowser(std::string_view address);  // false when the desktop names none
