// What comes from a wide page finds room in the cell, column or page that it comes to.
#pragma once

#include "formats/DocFiles.h"

// Of the given paragraphs; those with the format `there` had been in the document before.
void FitIndents(TDocFiles& doc, int first, int last, const TParFormat& there);

// Tables that end among the given paragraphs, and would leave the paper or lie over the next column.
void FitTables(TDocFiles& doc, int first, int last);
