#pragma once

#include <utility>
#include <vector>

#include "editing/DocEditing.h"

using TNewSetups = std::vector<std::pair<TSection*, TPageSetup>>;

// Before sections get new pages: what stands in the middle or at the right of their headers and footers will do so
// there too. A header that also stands on other pages, which stay as they are, keeps its tab stops.
void FitHeaderTabs(TDocEditing& doc, const TNewSetups& setups);
