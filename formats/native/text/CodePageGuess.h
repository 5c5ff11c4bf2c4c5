// Guesses the code page of a text that says nothing of it, from its letters and where they stand.
#pragma once

#include <string_view>

#include "formats/DocFiles.h"

TTextCodec GuessCodePage(std::string_view bytes);

// "¶" and "§", in places where other code pages have control characters that no text uses. DOS 437 has them only there.
bool HasParagraphSignsOfDos(std::string_view bytes);
