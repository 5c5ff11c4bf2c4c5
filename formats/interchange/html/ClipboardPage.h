// "HTML Format", as the clipboard carries it: a header of offsets, and a page in UTF-8.
#pragma once

#include <string>
#include <string_view>

struct TLoadContext;

namespace html {

bool ReadClipboardHtml(TLoadContext& context);

// That is what a browser offers beside a picture that was copied.
bool HoldsOnlyPictures(std::string_view data);

// The HTML of what was copied here, pictures included, with the numbers that it showed (ShownNumbers.h). Empty when it
// fails.
std::string MakeClipboardHtml(std::string_view rtf, std::u16string_view numbers = {});

}  // namespace html
