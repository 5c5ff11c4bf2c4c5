// Guesses the code page of a text that says nothing of it, from its letters and where they stand.
#pragma once

#include <string_view>

#include "formats/DocFiles.h"

TTextCodec GuessCodePage(std::string_view bytes);
