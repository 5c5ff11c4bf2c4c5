// The desktop's icon for a kind of file.
#pragma once

#include <string_view>

#include "platform/Resources.h"

// The extension of the name decides: no such file need exist. Kept for the next time; empty without an icon theme.
const TPicture32& LoadFileTypeIcon(std::u16string_view fileName, int size);
