// Paragraphs that are not in the document yet.
#pragma once

#include <cstdint>

#include "foundation/managers/Formats.h"

class TDocEditing;
class TPar;
class TParList;
class TTableRow;

// An empty cell, or the end of a row.
TPar* AddCellPar(TDocEditing& doc, TParList& pars, const TParFormat& format, const TCharFormat& charFormat,
                 TTableRow* rowEnd = nullptr);
TParList CopyPars(TDocEditing& doc, int first, int last);
void SetEndMark(TPar& par, int kind, uint32_t value);  // in the place of the one that it has
