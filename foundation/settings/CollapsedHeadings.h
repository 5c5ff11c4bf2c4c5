// What becomes of headings that hide the text below them, by the three choices of Edit.ColH: they stay collapsed in
// files, they are only so until the document is closed, or headings can't be collapsed at all.
#pragma once

#include "foundation/settings/EditOptions.h"

inline bool FilesKeepCollapsedHeadings() { return EditOptions.ColH == 0; }
inline bool CollapsingIsOff() { return EditOptions.ColH == 2; }
