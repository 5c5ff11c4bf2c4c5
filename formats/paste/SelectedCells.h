// What the selected cells of a table are to those who copy them: some cells, columns, rows, or all.
#pragma once

#include <vector>

#include "document/model/Fragments.h"
#include "formats/CopiedCells.h"

class TDocFiles;

TCopiedCells GetCopiedCells(TDocFiles& doc);
bool GoesWithItsCells(TDocFiles& doc);  // when it is cut; else only the text goes
// But rows beside merged cells that name them go, too, up to the first one of each name.
std::vector<int> FindRowsBelowNames(TDocFiles& doc);

// A range for each run of selected cells in a row: written, those of a row are one, and together they are a table.
// Columns take a title along that stands among them, so that what is below it keeps its row.
TCompoundFragment GetCellRuns(TDocFiles& doc, TCopiedCells kind, bool withTitles = true);
