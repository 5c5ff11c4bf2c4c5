// What comes from a wide page finds room in the cell, column or page that it comes to.
#pragma once

#include <map>
#include <optional>

#include "formats/DocFiles.h"

// Of the given paragraphs; those with the format `there` had been in the document before.
void FitIndents(TDocFiles& doc, int first, int last, const TParFormat& there);

// Those of the table: a merged cell of a row goes across several.
int CountColumns(TDocFiles& doc, int par);

// The width of the text where each table stands, by the handle of its first row. A piece of text doesn't say on which
// pages it stood: copied is the width there.
using TTableRooms = std::map<uint32_t, int32_t>;
TTableRooms GetTableRooms(TDocFiles& doc, std::optional<int32_t> copied);

// Tables that end among the given paragraphs, and would leave the paper or lie over the next column, or the margin if
// they didn't where they come from.
void FitTables(TDocFiles& doc, int first, int last, const TTableRooms& before);
