#pragma once

#include <utility>
#include <vector>

#include "editing/DocEditing.h"

using TNewSetups = std::vector<std::pair<TSection*, TPageSetup>>;

// For the stops of its style, which may have come from a file with other pages: the last one is at the text's right
// edge.
int32_t FitTabsOfNewHeader(int32_t table, int32_t width);

// Before sections get new pages: what stands in the middle or at the right of their headers and footers will do so
// there too. A header that also stands on other pages, which stay as they are, keeps its tab stops.
void FitHeaderTabs(TDocEditing& doc, const TNewSetups& setups);
