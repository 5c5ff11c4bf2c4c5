// Finds the way through tables, which have no object of their own: the rows and cells of each table are gathered from
// the marks in its paragraphs when it is first asked for.
#include <algorithm>

#include "document/model/DocModel.h"

namespace {

// One pass over the paragraphs closes a cell at each cell mark and a row at each row mark. The
// paragraph with the row mark becomes a cell too, the last of its row. If paragraphs 0 and 2 end
// cells and 3 ends the row, the cells are 0-0, 1-2 and 3-3, and the row is 0-3.
TTable BuildTable(const TParList& pars, int first, int last) {
  TTable table;
  table.First = first;
  table.Last = last;
  table.Cells.reserve(static_cast<size_t>(last - first + 1));
  int cellStart = first, rowStart = first;
  size_t firstCell = 0;
  const auto closeCell = [&](int par, int index) {
    const int self = static_cast<int>(table.Cells.size());
    // The row number is that of the row still open, so a cell must be closed before its row. Each
    // cell starts as its own origin; FindMerges changes that.
    table.Cells.push_back({cellStart, par, static_cast<int>(table.Rows.size()), index, self, false});
    cellStart = par + 1;
  };
  const auto closeRow = [&](int par, TTableRow* row) {
    table.Rows.push_back({rowStart, par, static_cast<int>(firstCell), row});
    rowStart = par + 1;
    firstCell = table.Cells.size();
  };
  for (int par = first; par <= last; par++) {
    const char16_t mark = pars[par]->GetLastChar();
    const int index = static_cast<int>(table.Cells.size() - firstCell);
    if (mark == scRowEnd) {
      const TContent& content = pars[par]->Content;
      const auto tag =
          std::find_if(content.begin(), content.end(), [](const auto& item) { return item.IsTag(tkRowEnd); });
      TTableRow* row = TTableRow::FromHandle(tag->Value);
      // The index of the row end is the defined number of cells, even if the marks disagree, so
      // that a comparison with CellCount() tells it from real cells.
      closeCell(par, row ? row->CellCount() : index);
      closeRow(par, row);
    } else if (mark == scCellEnd) {
      closeCell(par, index);
    }
  }
  // Whatever lacks its end belongs together all the same.
  if (cellStart <= last) closeCell(last, static_cast<int>(table.Cells.size() - firstCell));
  // A null row means that no definition was found; code that reads Row has to expect it.
  if (rowStart <= last) closeRow(last, nullptr);
  return table;
}

// A cell that continues a vertical merge belongs to the cell above it in its column, and so on up to the origin.
void FindMerges(TTable& table) {
  // From top to bottom, because a continuation copies the origin already found for the cell above
  // instead of climbing. With four cells to a row, cell 5 takes origin 1 from cell 1, and cell 9
  // takes it from cell 5.
  for (size_t r = 0; r < table.Rows.size(); r++) {
    const TTableRow* row = table.Rows[r].Row;
    if (!row) continue;
    const TTableRow* above = r > 0 ? table.Rows[r - 1].Row : nullptr;
    for (size_t c = static_cast<size_t>(table.Rows[r].FirstCell); c < table.Cells.size(); c++) {
      TTable::TCell& cell = table.Cells[c];
      // Cells of all rows lie in one list: this stops at the next row, or at the row end, which
      // has no entry in row->Cells.
      if (cell.Row != static_cast<int>(r) || cell.Index >= row->CellCount()) break;
      cell.Continuation = row->Cells[static_cast<size_t>(cell.Index)].IsMergeContinuation();
      if (!cell.Continuation) continue;
      // Stays 0 if no merged cell is found above, as in a map that holds a single row.
      cell.Origin = 0;
      // Matched by the right edge, not by the index: rows may be divided differently, so the same
      // column can have another number above.
      const int column = above ? above->FindColumn(row->CellRight(cell.Index)) : -1;
      if (column < 0 || !above->Cells[static_cast<size_t>(column)].VMerged) continue;
      const int cellAbove = table.Rows[r - 1].FirstCell + column;
      // The row above may have fewer cells in the text than in its definition; the column would
      // then point into this row or beyond.
      if (cellAbove < table.Rows[r].FirstCell) cell.Origin = table.Cells[static_cast<size_t>(cellAbove)].Origin;
    }
  }
}

// What is known of a paragraph's table: all of it, or only the rows that somebody asked for.
using TKnownTables = std::map<int, TTable>;
// Maps are keyed by their first paragraph, so the candidate is the last one starting at or before
// par. With maps 3-8 and 12-15, paragraph 10 finds 3-8, which ends too early: null.
const TTable* FindKnown(const TKnownTables& tables, int par) {
  const auto next = tables.upper_bound(par);
  return next != tables.begin() && par <= std::prev(next)->second.Last ? &std::prev(next)->second : nullptr;
}

// In a table that isn't known, only the paragraph's row is read: a command that changes one row after the other must
// not go through the whole table each time.
const TTable& GetRowMap(TDocModel& doc, TKnownTables& tables, int par) {
  if (!doc.IsInTable(par)) return doc.GetTable(par);
  if (const TTable* known = FindKnown(tables, par)) return *known;
  const TStory story = doc.GetStory(par);
  const int start = doc.GetStoryStart(story), end = doc.GetStoryEnd(story);
  // True if this paragraph continues the row of the one before it, which must not have ended with
  // a row mark.
  const auto follows = [&](int next) { return doc.IsInTable(next) && !doc.Pars[next - 1]->EndsWithMark(scRowEnd); };
  int first = par, last = par;
  while (first > start && doc.IsInTable(first - 1) && follows(first)) first--;
  while (last < end && follows(last + 1)) last++;
  // Kept in the same cache as whole tables. GetTable recognizes such a partial map by its ends and
  // replaces it.
  TTable& row = tables[first] = BuildTable(doc.Pars, first, last);
  FindMerges(row);
  return row;
}

}  // namespace

const TTable& TDocModel::GetTable(int par) {
  static const TTable none;
  if (!IsInTable(par)) return none;
  const TStory story = GetStory(par);
  const int start = GetStoryStart(story), end = GetStoryEnd(story);
  const auto begins = [&](int first) { return first == start || !IsInTable(first - 1); };
  const auto ends = [&](int last) { return last == end || !IsInTable(last + 1); };
  const TTable* known = FindKnown(tables_, par);
  // A cached map may cover just one row. It serves as the table only if no table paragraph of the
  // story adjoins it on either side.
  if (known && begins(known->First) && ends(known->Last)) return *known;

  int first = par, last = par;
  while (!begins(first)) first--;
  while (!ends(last)) last++;
  // Row maps inside the table go first, or they would lie within the range of the new one and be
  // found instead. References and cell pointers into them are invalid from here on.
  tables_.erase(tables_.lower_bound(first), tables_.upper_bound(last));
  TTable& table = tables_[first] = BuildTable(Pars, first, last);
  FindMerges(table);
  return table;
}

void TDocModel::FitTable(int par, int32_t width) {
  const TTable& table = GetTable(par);
  if (table.Rows.empty()) return;
  FitTableRowsToWidth(GetTableRows(par), width);
  // The new widths move the edges by which merged cells are matched, so the origins are looked for
  // again. Paragraphs and marks are unchanged, and the map itself can stay.
  FindMerges(tables_[table.First]);
}

// Null outside tables. The pointer leads into the cache: don't keep it across a change of
// structure or a call of GetTable, which may replace the row's map.
const TTable::TCell* TDocModel::FindCell(int par) {
  const TTable& map = GetRowMap(*this, tables_, par);
  return map.Cells.empty() ? nullptr : &map.CellAt(par);
}

TFragment TDocModel::GetCellRange(int par) {
  const TTable::TCell* cell = FindCell(par);
  return cell ? TFragment{{cell->First, 0}, GetParEndPos(cell->Last)} : GetParRange(par);
}

TFragment TDocModel::GetRowRange(int par) {
  const TTable::TCell* cell = FindCell(par);
  if (!cell) return GetParRange(par);
  // The row number counts within the map that gave the cell, 0 in a map of one row, so it must be
  // used with that same map. This second lookup finds it again.
  const TTable::TRow& row = GetRowMap(*this, tables_, par).Rows[static_cast<size_t>(cell->Row)];
  return {{row.First, 0}, GetParEndPos(row.Last)};
}

TFragment TDocModel::GetTableRange(int par) {
  const TTable& table = GetTable(par);
  return table.Rows.empty() ? GetParRange(par) : TFragment{{table.First, 0}, GetParEndPos(table.Last)};
}

TTableRow* TDocModel::GetTableRow(int par) {
  const TTable::TCell* cell = FindCell(par);
  return cell ? GetRowMap(*this, tables_, par).Rows[static_cast<size_t>(cell->Row)].Row : nullptr;
}

// Rows without a definition are left out, so a position in this list need not be the row's number
// in the map.
TList<TTableRow*> TDocModel::GetTableRows(int par) {
  TList<TTableRow*> rows;
  for (const TTable::TRow& row : GetTable(par).Rows) {
    if (row.Row) rows.Add(row.Row);
  }
  return rows;
}

// Also 0 outside tables: the result alone doesn't tell whether there is a cell.
int TDocModel::GetCellIndex(int par) {
  const TTable::TCell* cell = FindCell(par);
  return cell ? cell->Index : 0;
}

// The length of 1 means that the paragraph holds nothing but its mark.
bool TDocModel::IsRowEnd(int par) const {
  return IsInTable(par) && GetParLength(par) == 1 && Pars[par]->EndsWithMark(scRowEnd);
}

bool TDocModel::GetCellExtent(int par, int32_t& left, int32_t& right) {
  const TTableRow* row = GetTableRow(par);
  const int index = GetCellIndex(par);
  // The paragraph of the row end has the index CellCount() and so no extent. On failure left and
  // right are not touched.
  if (!row || index >= row->CellCount()) return false;
  left = row->CellLeft(index);
  right = row->CellRight(index);
  return true;
}

TFragment TDocModel::GetCellRangeByIndex(int rowStart, int index) {
  const TTable& table = GetRowMap(*this, tables_, rowStart);
  if (table.Cells.empty()) return GetParRange(rowStart);
  const size_t row = static_cast<size_t>(table.CellAt(rowStart).Row);
  const int end = row + 1 < table.Rows.size() ? table.Rows[row + 1].FirstCell : static_cast<int>(table.Cells.size());
  // Indexes out of range give the nearest cell. The row end counts as one: in a row with cells 4
  // to 7 of the map, index 9 gives cell 7, the row end.
  const int cell = std::clamp(table.Rows[row].FirstCell + index, table.Rows[row].FirstCell, end - 1);
  return GetCellRange(table.Cells[static_cast<size_t>(cell)].First);
}

// Outside tables a paragraph is its own range, so two different ones are never in the same cell.
bool TDocModel::InSameCell(int par1, int par2) { return GetCellRange(par1).Start == GetCellRange(par2).Start; }

TTableTemplate TDocModel::GetTableTemplate() {
  TTableTemplate result;
  int par = 0;
  while (par < Pars.Count() && !IsInTable(par)) par++;
  // Only the first table of the document is taken; without one the template is empty.
  if (par == Pars.Count()) return result;
  const TTable& table = GetTable(par);
  for (const TTable::TRow& row : table.Rows) {
    if (row.Row) result.Rows.push_back({*row.Row, {}});
  }
  for (const TTable::TCell& cell : table.Cells) {
    if (!table.Rows[static_cast<size_t>(cell.Row)].Row || IsRowEnd(cell.First)) continue;
    // The first paragraph of a cell gives the formats for the whole cell.
    result.Rows[static_cast<size_t>(cell.Row)].Cells.emplace_back(Pars[cell.First]->Format,
                                                                  Pars[cell.First]->GetPlainFormat(0));
  }
  return result;
}

TList<int32_t> TDocModel::GetColumnEdges(const TList<TTableRow*>& rows, bool merge) const {
  std::map<int32_t, int> counts;
  const auto sameEdge = [](const TTableCell& a, const TTableCell& b) { return a.RightEdge == b.RightEdge; };
  for (int first = 0, next; first < rows.Count(); first = next) {  // most rows are like the one above
    const TTableRow& row = *rows[first];
    // Rows with the same edges are counted in one go: three rows with edges 0, 2000 and 4000 add 3
    // to each.
    for (next = first + 1; next < rows.Count() && rows[next]->LeftEdge == row.LeftEdge; next++) {
      if (!std::ranges::equal(rows[next]->Cells, row.Cells, sameEdge)) break;
    }
    counts[row.LeftEdge] += next - first;
    for (const TTableCell& cell : row.Cells) counts[cell.RightEdge] += next - first;
  }
  std::vector<std::pair<int32_t, int>> edges(counts.begin(), counts.end());
  // When two edges nearly coincide, the one that more cells have stays.
  for (size_t i = edges.size(); merge && i-- > 1;) {
    // The map has sorted the edges, so comparing neighbours is enough. Going from the right keeps
    // the indexes still to come valid after an erasure.
    if (!SameWidth(edges[i].first, edges[i - 1].first)) continue;
    // If both are equally frequent, the left one stays.
    const size_t rarer = edges[i - 1].second < edges[i].second ? i - 1 : i;
    edges.erase(edges.begin() + static_cast<ptrdiff_t>(rarer));
    i--;
    if (i == 0) break;
  }
  TList<int32_t> result;
  for (const auto& [edge, count] : edges) result.Add(edge);
  return result;
}

bool TDocModel::IsVMergeContinuation(int par) {
  const TTable::TCell* cell = FindCell(par);
  // The row's own map is enough here, as the flag comes from the cell's definition and not from
  // the rows above.
  return cell && cell->Continuation;
}

int TDocModel::GetVMergeOriginPar(int par) {
  if (!IsVMergeContinuation(par)) return par;
  // Here the whole table is needed: a map of one row has no rows above in which an origin could be
  // found.
  const TTable& table = GetTable(par);
  return table.Cells[static_cast<size_t>(table.CellAt(par).Origin)].First;
}

TList<int32_t> TDocModel::GetVMergeContinuationCells(int par) {
  TList<int32_t> indexes;
  const TTable& table = GetTable(par);
  if (table.Cells.empty()) return indexes;
  // Origins are positions in Cells, so the cell's own position is what its continuations are
  // compared with.
  const auto origin = static_cast<int>(&table.CellAt(par) - table.Cells.data());
  int row = table.Cells[static_cast<size_t>(origin)].Row;
  for (size_t c = static_cast<size_t>(origin) + 1; c < table.Cells.size(); c++) {
    const TTable::TCell& cell = table.Cells[c];
    // The merge must go on from row to row. With the origin in row 1 and continuations in 2 and 3,
    // row 4 may still match; if it doesn't, the first cell of row 5 ends the search.
    if (cell.Row > row + 1) break;
    if (cell.Row <= row || !cell.Continuation || cell.Origin != origin) continue;
    // One index for each row below, in order. They can differ, as each counts within its own row.
    indexes.Add(cell.Index);
    row = cell.Row;
  }
  return indexes;
}

bool TDocModel::IsGroupedWithNext(int par, TParProp prop) {
  if (par + 1 >= Pars.Count()) return false;
  const TParFormat &a = Pars[par]->Format, &b = Pars[par + 1]->Format;
  if (a[ppBorders] != b[ppBorders] || a[ppInTable] != b[ppInTable]) return false;
  // A negative value means no shading, and two paragraphs without any have nothing to share.
  if (prop == ppShading && (a[ppShading] < 0 || b[ppShading] < 0)) return false;
  if (!SameWidth(a[ppLeftIndent], b[ppLeftIndent]) || !SameWidth(a[ppRightIndent], b[ppRightIndent])) return false;
  const bool hangs = a[ppFirstIndent] < 0 || b[ppFirstIndent] < 0;
  // A first line that hangs out to the left widens the paragraph's box, so it must match. One that
  // is indented to the right stays inside and may differ.
  if (hangs && !SameWidth(a[ppFirstIndent], b[ppFirstIndent])) return false;

  const char16_t mark = Pars[par]->GetLastChar();
  if (mark == scCellEnd || mark == scRowEnd || mark == scSectionBreak) return false;
  const TStory story = GetStory(par);
  if (GetStory(par + 1) != story) return false;
  // Headers and footers share one story, so neighbours there may belong to different ones: both
  // must lie under the same header or footer mark.
  return story != stHeadersFooters ||
         FindMarkOfKind({par, 0}, fkHeaderFooter) == FindMarkOfKind({par + 1, 0}, fkHeaderFooter);
}

void TDocModel::GetParGroupRange(int par, TParProp prop, int& first, int& last) {
  // Starts from the paragraph alone and grows both ways while neighbours pair up, so both ends are
  // inclusive. Each pair is judged by itself; IsGroupedWithNext also stops at the end of the
  // document.
  first = last = par;
  while (first > 0 && IsGroupedWithNext(first - 1, prop)) first--;
  while (IsGroupedWithNext(last, prop)) last++;
}
