// What other commands need of the tools that the mouse takes in hand.
#pragma once

class TDoc;

void ApplyToolToSelection(TDoc& doc);  // for commands that select
// Whether the selection reaches the end of some paragraph: then its format is meant too.
bool SpansParagraphs(const TDoc& doc);

// The style that the format painter carries, by its place among the document's; -1 for none. It carries either a style
// or formats: the first format that it is given drops the style.
int GetPainterStyle(const TDoc& doc);
