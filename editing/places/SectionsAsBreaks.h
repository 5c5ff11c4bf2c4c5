// A section that looks like the one in front of it only begins a page. While chapters move, a page break stands there
// instead: it stays or goes along as others do, never both, and becomes a section again where it is then.
#pragma once

#include <set>
#include <vector>

#include "editing/places/Outline.h"

// Whether some chapters begin no page. On the map, each goes with its section where all do.
bool SomeRunOn(TDocEditing& doc, const std::vector<THeading>& headings);

struct TSectionsAsBreaks {
  std::set<int> Headings;   // that begin such sections, by their indexes
  bool StandAlone = false;  // the breaks, in paragraphs of their own
};
TSectionsAsBreaks ListSectionsAsBreaks(TDocEditing& doc, const std::vector<THeading>& headings);

void TurnSectionsToBreaks(TDocEditing& doc, const std::vector<THeading>& headings);  // no paragraph comes or goes
// order: the headings that the document has now, by their old indexes.
void TurnBreaksToSections(TDocEditing& doc, TSectionsAsBreaks sections, const std::vector<int>& order);
