// The desktop's own list of recent documents, which file managers and other programs show.
#pragma once

#include <string_view>

void AddToDesktopRecents(std::u16string_view path, std::string_view mimeType);
