// ODT: OpenDocument text packages. They are read, not written; Reader.h says how.
#pragma once

#include "formats/FileFormats.h"

namespace odt {

bool Recognises(std::string_view bytes);
bool Read(TLoadContext& context);

}  // namespace odt
