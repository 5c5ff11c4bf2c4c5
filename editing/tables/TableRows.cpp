// The geometry and look of table rows.
#include <algorithm>
#include <map>
#include <span>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableChanges.h"
#include "editing/tables/TableDraft.h"
#include "editing/tables/TableSelection.h"
#include "foundation/settings/ToolOptions.h"

namespace {

// Exchanges the formats of rows, and the width that they were fitted to.
class TFormatRowsOperation : public TSubOperation {
 public:
  // A row with a share is to be that part of its AvailableWidth as it is now, a row without one
  // gets 0; so the table has to be fitted before.
  TFormatRowsOperation(TDocEditing& doc, int par, TRowFormats rows)
      : TSubOperation(doc), par_(par), rows_(std::move(rows)) {
    targetWidths_.reserve(rows_.size());
    for (const auto& [row, format] : rows_) {
      const int32_t share = format.PreferredWidth;
      targetWidths_.push_back(share > 0 ? MulDiv(row->AvailableWidth, share, FullTableWidth) : 0);
    }
  }
  // Each swap leaves the former state in rows_ and targetWidths_, so a second run takes the first
  // one back.
  void Undo() override {
    for (size_t i = 0; i < rows_.size(); i++) {
      auto& [row, format] = rows_[i];
      std::swap(static_cast<TRowFormat&>(*row), format);
      std::swap(row->TargetWidth, targetWidths_[i]);
    }
    Doc.ClearTableCaches();
    Doc.StateFlags.set(sfListsStale);
    // The whole table; its map isn't made for that, as more is likely to change. What gets another width is wrapped
    // again when it finds its place.
    int first = std::min(par_, Doc.Pars.Count() - 1);
    const int start = Doc.GetStoryStart(Doc.GetStory(first));
    while (first > start && Doc.IsInTable(first - 1)) first--;
    Doc.InvalidateFromPar(first);
  }

 private:
  int par_;
  TRowFormats rows_;
  std::vector<int32_t> targetWidths_;
};

using TWantedFormats = std::map<TTableRow*, TRowFormat>;

struct TExtent {
  // Inverted, so that the first row added replaces both. Width() needs at least one row with
  // cells, as the difference would overflow before.
  int32_t Left = INT32_MAX, Right = INT32_MIN;

  void Add(const TRowFormat& row) {
    if (row.Cells.empty()) return;
    Left = std::min(Left, row.LeftEdge);
    Right = std::max(Right, row.Cells.back().RightEdge);
  }
  int32_t Width() const { return Right - Left; }
};

// The text of a table's cells may be as wide as other text: by this much it may be wider itself.
int32_t OuterPadding(const TRowFormat& row) {
  return row.CellPaddingAt(0, sideLeft) + row.CellPaddingAt(row.CellCount() - 1, sideRight);
}

// A table with a relative width goes on having one: the share that it takes now, or the one asked for. It shrinks
// rather than grow beyond the text; so does any other that gets more columns, lest the last ones leave the paper.
void KeepWidth(const TList<TTableRow*>& rows, TWantedFormats& wanted) {
  // Compares the rows as they stand with the rows as wanted, and adds to wanted what the width
  // calls for. The list must not be empty: its first row speaks for the table's share and room.
  TExtent before, now;
  bool moreColumns = false;
  for (TTableRow* row : rows) {
    const auto found = wanted.find(row);
    const TRowFormat& format = found == wanted.end() ? *row : found->second;
    if (format.Cells.empty()) return;
    before.Add(*row);
    now.Add(format);
    moreColumns = moreColumns || format.Cells.size() > row->Cells.size();
  }
  const auto first = wanted.find(rows[0]);
  const int32_t room = rows[0]->AvailableWidth, width = now.Width();
  int32_t share = first == wanted.end() ? rows[0]->PreferredWidth : first->second.PreferredWidth, target;
  if (width <= 0 || room <= 0) return;
  const bool joined =
      std::ranges::any_of(rows, [&](auto* row) { return row->PreferredWidth != rows[0]->PreferredWidth; });
  if (joined && share == rows[0]->PreferredWidth && SameWidth(before.Width(), width)) {
    // Tables that have come together keep their widths, and take one share for all rows, as files know no other.
    const int32_t common = SameWidth(width, MulDiv(room, share, FullTableWidth)) ? share : 0;
    for (TTableRow* row : rows) wanted.try_emplace(row, *row).first->second.PreferredWidth = common;
    return;
  }
  if (share > 0) {
    if (SameWidth(width, MulDiv(room, share, FullTableWidth))) return;
    // The same share with another width means that edges were moved, so the share follows: in a
    // room of 9000, a width of 4500 gives half of FullTableWidth. A width of 10000 is held at the
    // full share, and the rows shrink to 9000. The lower bound avoids 0, which would mean no
    // share.
    if (share == rows[0]->PreferredWidth) share = std::clamp(MulDiv(width, FullTableWidth, room), 1, FullTableWidth);
    target = MulDiv(room, share, FullTableWidth);
  } else {
    target = std::max(room, before.Width());
    // With 9000 of room, an old width of 9000 and an outer padding of 216, new columns that reach
    // 9200 stay as they are, but at 9300 the table is scaled back to 9000. Without new columns an
    // absolute width isn't touched.
    if (!moreColumns || width <= std::max(target, room + OuterPadding(*rows[0]))) return;
  }
  // All rows, changed or not, scale by one ratio about one left edge, so edges that were in line
  // stay in line.
  for (TTableRow* row : rows) {
    TRowFormat& format = wanted.try_emplace(row, *row).first->second;
    format.PreferredWidth = share;
    if (!SameWidth(width, target)) ScaleRow(format, now.Left, width, target);
  }
}

// The cells of a row that are to become equally wide.
struct TCellRun {
  TRowFormat* Row;
  int First, Last;
  int32_t Left() const { return Row->CellLeft(First); }
  int32_t Right() const { return Row->CellRight(Last); }
  std::span<TTableCell> Inner() const {  // their right edges move
    return std::span(Row->Cells).subspan(static_cast<size_t>(First), static_cast<size_t>(Last - First));
  }
};

// Merged cells go on ending where the columns do that they span.
void DistributeCellEdges(std::vector<TCellRun> runs) {
  // The run with most cells goes first, because moved is filled from it alone and the others look
  // their edges up there. Among equals the order of rows decides.
  std::ranges::stable_sort(runs, std::greater(), [](const TCellRun& run) { return run.Last - run.First; });
  std::map<int32_t, int32_t> moved;  // the edges of the row with most cells
  for (const TCellRun& run : runs) {
    const int32_t left = run.Left(), width = run.Right() - left;
    const std::span<TTableCell> cells = run.Inner();
    // A run follows the first if it has the same borders and its inner edges are all among those
    // that the first had, exactly; otherwise it is divided by itself. Edges at 2000 and 5000
    // between 0 and 9000 become 3000 and 6000, and a merged row with one edge at 5000 follows to
    // 6000.
    const bool spans =
        left == runs[0].Left() && run.Right() == runs[0].Right() &&
        std::ranges::all_of(cells, [&](const TTableCell& cell) { return moved.contains(cell.RightEdge); });
    for (size_t c = 0; c < cells.size(); c++) {
      int32_t& edge = cells[c].RightEdge;
      const int32_t even = left + MulDiv(width, static_cast<int>(c) + 1, run.Last - run.First + 1);
      const int32_t old = std::exchange(edge, spans ? moved[edge] : even);
      if (&run == &runs[0]) moved[old] = edge;
    }
  }
}

}  // namespace

// Edges are scaled by their distance from left, not cell by cell, so rounding doesn't add up along
// the row. From 10000 to 9000 about 0, an edge at 5000 comes to 4500. The old width must not be 0.
void ScaleRow(TRowFormat& row, int32_t left, int32_t from, int32_t to) {
  row.LeftEdge = left + MulDiv(row.LeftEdge - left, to, from);
  for (TTableCell& cell : row.Cells) cell.RightEdge = left + MulDiv(cell.RightEdge - left, to, from);
}

// Snaps the requested edges to existing columns, lets KeepWidth settle the width, and commits the
// rows that still differ. False means that nothing was committed.
bool TDocEditing::FormatTableRows(int par, TRowFormats changes) {
  // KeepWidth and the operation count on AvailableWidth, which is 0 in a row that isn't placed
  // yet.
  GetFittedTable(*this, par);
  const TList<TTableRow*> records = GetTableRows(par);
  const TList<int32_t> edges = GetColumnEdges(records, true);
  TWantedFormats wanted;
  for (auto& [row, format] : changes) {
    format.LeftEdge = SnapToColumnEdge(format.LeftEdge, edges);
    for (TTableCell& cell : format.Cells) cell.RightEdge = SnapToColumnEdge(cell.RightEdge, edges);
    if (format != *row) wanted[row] = std::move(format);
  }
  if (records.IsEmpty()) return false;

  KeepWidth(records, wanted);
  TRowFormats rows = std::move(changes);
  rows.clear();
  for (TTableRow* row : records) {
    const auto change = wanted.find(row);
    if (change != wanted.end() && change->second != *row) rows.emplace_back(row, std::move(change->second));
  }
  if (rows.empty()) return false;
  Commit(std::make_unique<TFormatRowsOperation>(*this, GetTable(par).First, std::move(rows)));
  return true;
}

// Tables of absolute width that fit the room they have now, but not the narrowest of the given
// columns, get a share of the room instead.
void LetWideTablesFollow(TDocEditing& doc, int first, int last, const TSectionFormat& columns,
                         const TPageSetup& pages) {
  int32_t width = INT32_MAX;
  for (int i = 0; i < columns.ColumnCount; i++) width = std::min(width, GetColumnExtent(columns, pages, i).Width);
  for (int par = first; par <= last; par++) {
    if (!doc.IsInTable(par)) continue;
    const TList<TTableRow*> rows = doc.GetTableRows(par);
    par = doc.GetTable(par).Last;
    TExtent extent;
    bool follows = rows.IsEmpty();
    for (const TTableRow* row : rows) {
      extent.Add(*row);
      follows |= row->PreferredWidth > 0 || row->Cells.empty();
    }
    if (follows) continue;
    GetFittedTable(doc, par);
    const int32_t room = rows[0]->AvailableWidth, padding = OuterPadding(*rows[0]);
    // With a room of 9000, columns of 6000 and a padding of 216, a table of 6200 still fits and
    // one of 9300 was too wide already, so both are left alone. One of 9000 gets the full share.
    if (extent.Width() <= width + padding || extent.Width() > room + padding) continue;
    TRowFormats formats;
    for (TTableRow* row : rows) {
      formats.emplace_back(row, *row).second.PreferredWidth =
          std::min(MulDiv(extent.Width(), FullTableWidth, room), FullTableWidth);
    }
    doc.FormatTableRows(par, std::move(formats));
  }
}

bool TDocEditing::NormalizeTable(int par) {
  if (StateFlags[sfTableRestructuring] || par < 0 || par >= Pars.Count()) return false;
  TTableDraft table(*this, par);
  return table.RowCount() > 0 && table.Write();
}

// Adds up the heights of a row over the parts that the table is split into, and counts them in
// Pieces. A table that isn't placed yields zeros.
std::vector<TRowHeights> TDocEditing::MeasureRowHeights(int par) {
  // Comes before the table is fetched, as laying out may make the table anew.
  LocateParEnd(GetTable(par).Last);
  const TTable& table = GetTable(par);
  std::vector<TRowHeights> heights(table.Rows.size());
  if (heights.empty() || !Pars[table.First]->IsPlaced()) return heights;
  for (const TTableBox* part = Pars[table.First]->Lines[0]->Box->GetTableBox(); part; part = part->NextPart) {
    for (const TTableBox::TRow& row : part->Rows) {
      int32_t total = 0, content = 0;
      for (const TCellBox* cell : row.Cells) {
        // A vertically merged cell doesn't tell the height of this one row. A piece without other
        // cells measures 0 and isn't counted.
        if (!cell->Cell() || cell->Cell()->VMerged) continue;
        TList<TLine*> lines;
        cell->CollectLines(0, lines);
        int32_t text = 0;
        for (const TLine* line : lines) text += line->Height;
        total = std::max(total, cell->Height());
        content = std::max(content, text);
      }
      if (total == 0) continue;
      TRowHeights& sums = heights[static_cast<size_t>(row.Number)];
      sums.Total += total;
      sums.Content += content;
      sums.Pieces++;
    }
  }
  return heights;
}

// The rows become as high as the mean of what they are, and high enough for the fullest.
void EqualizeRows(TDocEditing& doc) {
  const int par = GetFirstSelectedPar(doc);
  const std::vector<TRowHeights> heights = doc.MeasureRowHeights(par);
  const std::vector<int> selected = GetSelectedRows(doc);
  const TList<TTableRow*> records = doc.GetTableRows(par);
  TRowFormats rows;
  int64_t sum = 0;
  int32_t fullest = 0;
  for (int r = 0; r < records.Count(); r++) {
    if (doc.HasSelection() && !std::binary_search(selected.begin(), selected.end(), r)) continue;
    const TRowHeights& row = heights[static_cast<size_t>(r)];
    sum += row.Mean();
    if (row.Pieces > 0) fullest = std::max(fullest, MulDiv(row.Content, 1, row.Pieces));
    rows.emplace_back(records[r], *records[r]);
  }
  // Covers the case of no rows too, so that count can't be 0 below.
  if (sum == 0) return;
  const auto count = static_cast<int64_t>(rows.size());
  // Adding half the count rounds the mean: 300 and 401 give (701 + 1) / 2 = 351. If the fullest
  // row holds 360 of text, both get 360.
  const int32_t height = std::max(static_cast<int32_t>((sum + count / 2) / count), fullest);
  for (auto& [row, format] : rows) format.Height = format.Height < 0 ? -height : height;
  doc.FormatTableRows(par, std::move(rows));
}

void EqualizeColumns(TDocEditing& doc) {
  const int par = GetFirstSelectedPar(doc);
  TTableDraft table(doc, par);
  if (table.RowCount() == 0) return;
  std::vector<TCellRun> runs;
  if (doc.HasSelection()) {
    for (const int c : GetEqualizableBlock(doc)) {
      const TTable::TCell& cell = doc.GetTable(par).Cells[static_cast<size_t>(c)];
      TRowFormat& row = table.Row(cell.Row);
      // The block is sorted by row and its cells adjoin, so a run opens with each new row. An
      // empty block leaves no runs, and no edge moves.
      if (runs.empty() || runs.back().Row != &row) runs.push_back({&row, cell.Index, 0});
      runs.back().Last = cell.Index;
    }
  } else {
    for (TTableDraft::TRow* row : table.AllRows()) runs.push_back({row, 0, row->CellCount() - 1});
  }
  DistributeCellEdges(std::move(runs));
  table.Write();
}

// This holds in the first paragraph of any row that has another above it; it doesn't tell by
// itself whether two tables have just met there.
bool AlignsJoinedTables(const TDocEditing& doc) {
  const int par = doc.Caret.Par;
  return AutocorrectOptions.Flags & acTables && par > 0 && doc.IsInTable(par) && doc.IsRowEnd(par - 1);
}

// The row at par begins the lower part, and the row above it is the pattern. Nothing changes
// unless all lower rows have the same edges.
void AlignJoinedTable(TDocEditing& doc, int par) {
  TTableDraft table(doc, par);
  const int first = table.RowCount() == 0 ? 0 : doc.GetTable(par).CellAt(par).Row;
  if (first == 0) return;
  const auto edgesOf = [](const TRowFormat& row) {
    std::vector<int32_t> edges{row.LeftEdge};
    for (const TTableCell& cell : row.Cells) edges.push_back(cell.RightEdge);
    return edges;
  };
  const std::vector<int32_t> upper = edgesOf(table.Row(first - 1)), lower = edgesOf(table.Row(first));
  const std::vector<TTableDraft::TRow*> rows = table.AllRows();
  const auto lowerRows = std::span(rows).subspan(static_cast<size_t>(first));
  if (std::any_of(lowerRows.begin(), lowerRows.end(), [&](const TRowFormat* row) { return edgesOf(*row) != lower; }))
    return;

  std::vector<int32_t> edges = upper;
  if (upper.size() !=
      lower.size()) {  // other columns keep their proportions, when the widths differ by less than a tenth
    const int32_t upperWidth = upper.back() - upper[0], lowerWidth = lower.back() - lower[0];
    if (std::abs(upperWidth - lowerWidth) >= MulDiv(upperWidth, 10, 100)) return;
    edges = lower;
    // Measured from the right, so that the right edges meet exactly. With an upper row from 0 to
    // 9000, lower edges at 0, 4200 and 8400 become 0, 4500 and 9000: the middle one is 9000 - 4200
    // * 9000 / 8400.
    for (int32_t& edge : edges) edge = upper.back() - MulDiv(lower.back() - edge, upperWidth, lowerWidth);
  }
  for (TRowFormat* row : lowerRows) {
    row->LeftEdge = edges[0];
    row->PreferredWidth = table.Row(first - 1).PreferredWidth;
    for (size_t c = 0; c < row->Cells.size(); c++) row->Cells[c].RightEdge = edges[c + 1];
  }
  table.Write();
}
