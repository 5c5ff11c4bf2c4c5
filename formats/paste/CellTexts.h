// Cells get their texts. Those that were copied together stay one text: its lists count on from cell to cell.
#pragma once

#include <optional>
#include <vector>

#include "editing/text/ParagraphMoves.h"
#include "formats/paste/PastedContent.h"

class TPaster;

struct TCellText {
  TPasteData Data;                  // unless it is a part of the copied text
  std::optional<TParBlock> From;    // its paragraphs there
  std::optional<TDocColor> Ground;  // under them, if anybody knows
  bool Replaces = false;            // what was in its cell
  bool IsThere = false;             // and stays as it is
  bool AreWords = false;            // which look like the text there
};

struct TFill {
  size_t Cell;  // of the table
  const TCellText* Text;
  bool WithParFormat = false;  // that of the cell goes
  bool AlignsNumbers = false;
};

// The first cell comes first. What they have is replaced.
void FillCells(TDocFiles& doc, TPastedContent& content, TPaster& paster, int table, std::vector<TFill> fills);

TFragment GetCellText(TDocFiles& doc, int par);  // without its mark
