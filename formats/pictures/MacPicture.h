// Pictures of the old Macintosh (PICT) are drawings. Of those that consist of nothing but one bitmap or one photo, this
// gives it.
#pragma once

#include <string>
#include <string_view>

std::string ReadMacPicture(std::string_view bytes);  // as PNG or JPEG; empty for any other drawing
