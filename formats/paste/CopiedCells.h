// Copied cells by row, and what they hold: for all ways in which they go into another table.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "editing/tables/TableDraft.h"
#include "formats/paste/CellTexts.h"

struct TCopiedRow {
  TRowFormat Format;
  std::vector<TCellText> Cells;
  std::vector<std::u16string> Texts;  // the same as plain text
  int Across = -1;                    // the cell that went on beyond the copied columns
};

struct TGrid {
  int Rows, Columns;  // of the widest row
};

std::vector<TCopiedRow> CopiedRows(TDocFiles& doc, const TPastedContent& content);
TGrid CopiedGrid(const TPastedContent& content);
size_t CountCopiedCells(const TPastedContent& content);
TValues CopiedTexts(const TPastedContent& content);

// By row: whether a spreadsheet gave it no text at all. Such rows leave titles as they are.
std::vector<bool> FindBlankRows(const TPastedContent& content);

// Here or there. Empty only where there is nothing at all.
std::u16string GetTextOfCell(TDocFiles& doc, int par);
bool HasText(TDocFiles& doc, const TTableDraft::TRow& row, int cell, const std::u16string& text);
// Numbers below its heading say where those of a column stand. Words, and an empty form, don't.
std::set<int> FindColumnsOfNumbers(TDocFiles& doc, const TTable& table);

// Each copied row goes to the cells from its index on.
void FillRows(TDocFiles& doc, TPastedContent& content, TPaster& paster, int table, size_t first,
              const std::vector<int>& indexes, const std::vector<TCopiedRow>& copied);

// Empty ones below this one.
void AddRowsLike(TDocFiles& doc, const TPastedContent& content, int table, size_t row, size_t count);
// At the end of the table, until it has so many.
void AppendRows(TDocFiles& doc, const TPastedContent& content, int table, size_t count);
// Rows of values share the room of one that was a place to write in.
void ShareHeight(TTableDraft& draft, int first, int count);

void SayTooManyCells();
