/*
 * Separates the title rows at the top and the bottom of a table from the rows between them, first
 * by their number of cells, then, at the top, by how many of their cells hold something.
 */
#include "editing/tables/TableTitles.h"

#include <algorithm>
#include <ranges>

TRowsBetweenTitles FindRowsBetweenTitles(TDocModel& doc, const TTable& table, int atMost) {
  const auto countCells = [](const TTable::TRow& row) { return row.Row ? row.Row->CellCount() : 0; };  // null: no end
  const int columns = std::ranges::max(table.Rows | std::views::transform(countCells));
  const auto isTitle = [&](const TTable::TRow& row) { return countCells(row) < columns && countCells(row) <= atMost; };
  const auto countTexts = [&](size_t row) {
    const TTable::TRow& of = table.Rows[row];
    const auto cells = table.Cells | std::views::drop(of.FirstCell) | std::views::take(countCells(of));
    return std::ranges::count_if(cells, [&](const TTable::TCell& cell) { return !IsEmptyCell(doc, cell); });
  };
  // The row with the most cells is no title, so both loops stop there at the latest; the table
  // needs at least one row.
  TRowsBetweenTitles rows{0, table.Rows.size()};
  while (isTitle(table.Rows[rows.First])) rows.First++;
  while (isTitle(table.Rows[rows.Behind - 1])) rows.Behind--;
  if (columns < 3) return rows;
  size_t titles = rows.First;
  while (titles < rows.Behind && countTexts(titles) == 1) titles++;
  // Single texts are titles only when a row with several follows; a blank row leaves First as it
  // was.
  if (titles < rows.Behind && countTexts(titles) > 1) rows.First = titles;
  return rows;
}

bool IsEmptyCell(TDocModel& doc, const TTable::TCell& cell) {
  return cell.First == cell.Last && doc.GetParLength(cell.First) == 1 && !doc.Pars[cell.First]->GetList();
}
