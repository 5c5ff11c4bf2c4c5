// Which text belongs to which collapsed heading: both have the same number, as long as the heading stays collapsed
// (editing/places/CollapsedText.h). Copies of paragraphs take it along.
#pragma once

#include "document/model/Par.h"

enum TFoldFlag : uint32_t { pfFold = 0xFFE00000 };

inline uint32_t GetFold(const TPar& par) { return par.Flags & pfFold; }

inline void SetFold(TPar& par, uint32_t fold) { par.Flags = (par.Flags & ~pfFold) | fold; }

inline void SetCollapsed(TPar& heading, bool value) {
  heading.Format.Set(ppCollapsed, value);
  SetFold(heading, 0);
}
