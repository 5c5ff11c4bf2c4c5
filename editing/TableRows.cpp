// The geometry and look of table rows, and what keeps a table whole after its grid has changed.
#include <algorithm>

#include "editing/DocEditing.h"

namespace {

// Exchanges the formats of rows.
class TFormatRowsOperation : public TSubOperation {
 public:
  // The formats passed in are the ones to be put in; nothing changes until Undo is called for the
  // first time.
  TFormatRowsOperation(TDocEditing& doc, int par, TRowFormats rows)
      : TSubOperation(doc), par_(par), rows_(std::move(rows)) {}
  // Each call swaps the stored formats with those of the rows, so the same code undoes and redoes.
  // Afterwards rows_ holds what the rows had before.
  void Undo() override {
    for (auto& [row, format] : rows_) {
      TRowFormat old = *row;
      // Only the TRowFormat part is assigned; the row object itself stays, so pointers to it
      // remain good.
      static_cast<TRowFormat&>(*row) = std::move(format);
      row->AvailableWidth = row->TargetWidth = 0;  // to be fitted again
      format = std::move(old);
    }
    Doc.ClearTableCaches();
    Doc.StateFlags.set(sfListsStale);
    // par_ is held to the last paragraph, since the document may be shorter than when the
    // operation was made.
    const TFragment range = Doc.GetTableRange(std::min(par_, Doc.Pars.Count() - 1));
    Doc.InvalidateFromPar(range.Start.Par);
    for (int par = range.Start.Par; par <= range.End.Par; par++) Doc.Pars[par]->Relayout(false);
  }

 private:
  int par_;
  TRowFormats rows_;
};

// A row without cells counts too, since all_of holds for an empty range.
bool IsMergedOnly(const TRowFormat& row) {
  return std::all_of(row.Cells.begin(), row.Cells.end(),
                     [](const TTableCell& cell) { return cell.IsMergeContinuation(); });
}

}  // namespace

// Takes whole formats, not differences. The edges are first pulled to the column edges the table
// has now, then the rows that come out unchanged are dropped, and the rest goes into one step.
void TDocEditing::FormatTableRows(int par, TRowFormats rows) {
  const TList<int32_t> edges = GetColumnEdges(GetTableRows(par), true);
  for (auto& [row, format] : rows) {
    format.LeftEdge = SnapToColumnEdge(format.LeftEdge, edges);
    for (TTableCell& cell : format.Cells) {
      if (cell.RightEdge != Unset) cell.RightEdge = SnapToColumnEdge(cell.RightEdge, edges);
    }
  }
  // Compared after the snapping, so an edge that only strayed and was pulled back makes no step.
  std::erase_if(rows,
                [](const auto& change) { return static_cast<const TRowFormat&>(*change.first) == change.second; });
  if (!rows.empty()) Commit(std::make_unique<TFormatRowsOperation>(*this, par, std::move(rows)));
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

// The cell of the row above or below that continues a column; null when the edges differ.
static TTableCell* CellInColumn(TRowFormat& row, const TRowFormat& other, int index) {
  // Looks for the same right edge first, then checks the left one. For a cell from 1000 to 2000, a
  // cell from 0 to 2000 is found but refused. The pointer leads into row.Cells and holds only
  // while that vector keeps its size.
  const int found = row.FindColumn(other.CellRight(index));
  return found >= 0 && SameWidth(row.CellLeft(found), other.CellLeft(index)) ? &row.Cells[static_cast<size_t>(found)]
                                                                             : nullptr;
}

// Deletes the rows that hold nothing but merge continuations, then corrects copies of the
// remaining formats from top to bottom and hands them to FormatTableRows. True means that rows
// were deleted, so paragraph numbers behind them have shifted.
bool TDocEditing::NormalizeTable(int par) {
  // The flag set below makes a nested call return here at once while the table is being changed.
  if (StateFlags[sfTableRestructuring] || par >= Pars.Count() || !IsInTable(par)) return false;
  const TFlagScope running(*this, {sfTableRestructuring, sfRawTableEdit});
  bool deleted = false;
  const int first = GetTableRange(par).Start.Par;
  // From the bottom up, so that the indices of rows still to be visited survive a deletion. The
  // table is fetched anew in each round and the row is copied, as DeletePars changes what they
  // describe.
  for (int i = static_cast<int>(GetTable(first).Rows.size()) - 1; i >= 0; i--) {
    const TTable::TRow row = GetTable(first).Rows[static_cast<size_t>(i)];
    if (!row.Row || !IsMergedOnly(*row.Row)) continue;
    DeletePars(row.First, row.Last);
    deleted = true;
    if (!IsInTable(std::min(first, Pars.Count() - 1))) return true;
  }

  const TTable& table = GetTable(first);
  TRowFormats rows;
  for (const TTable::TRow& row : table.Rows) {
    if (!row.Row) return deleted;  // unfinished
    rows.emplace_back(row.Row, *row.Row);
  }
  // The order matters: each row relies on the one above being settled already.
  for (size_t r = 0; r < rows.size(); r++) {
    TRowFormat& row = rows[r].second;
    row.CellPadding = rows[0].second.CellPadding;
    const bool allMerged =
        std::all_of(row.Cells.begin(), row.Cells.end(), [](const TTableCell& c) { return c.VMerged; });
    // allMerged was taken before the loop below, which may still dissolve merges of this row.
    if (row.Height == 0 && allMerged && !row.Cells.empty()) row.Height = 360;
    for (int c = row.CellCount() - 1; c >= 0; c--) {
      TTableCell& cell = row.Cells[static_cast<size_t>(c)];
      if (!cell.VMerged) continue;
      if (!cell.VMergeFirst) {
        // table.Cells is one flat list for the whole table, so the row's first index is added to
        // the column.
        const TTable::TCell& place = table.Cells[static_cast<size_t>(table.Rows[r].FirstCell + c)];
        TTableCell* above = r > 0 ? CellInColumn(rows[r - 1].second, row, c) : nullptr;
        // A length of 1 is a paragraph with nothing but its end. A continuation with more in it,
        // or without a merged cell above, becomes the start of a merge itself.
        const bool empty = place.First == place.Last && GetParLength(place.First) == 1;
        if (empty && above && above->VMerged) {
          cell.Borders = above->Borders;
        } else {
          cell.VMergeFirst = true;
        }
      }
      if (cell.VMergeFirst) {
        size_t last = r;
        // The start takes the bottom border of the lowest cell of its merge. With a merge over
        // rows 0 to 2, row 0 ends up with the bottom of row 2; rows 1 and 2 then copy their
        // borders from the row above when their turn comes.
        while (last + 1 < rows.size()) {
          const TTableCell* below = CellInColumn(rows[last + 1].second, row, c);
          if (!below || !below->IsMergeContinuation()) break;
          cell.Borders[sideBottom] = below->Borders[sideBottom];
          last++;
        }
        // A start with no continuation below it is a plain cell.
        if (last == r) cell.VMerged = cell.VMergeFirst = false;
      }
    }
    // Header rows run from the top without a gap: yes, no, yes becomes yes, no, no. A row that
    // continues a merge from a header row must be one too, or the merge would cross the border
    // between them.
    if (r > 0) {
      const bool continues =
          std::any_of(row.Cells.begin(), row.Cells.end(), [](const TTableCell& c) { return c.IsMergeContinuation(); });
      if (!rows[r - 1].second.HeaderRow) {
        row.HeaderRow = false;
      } else if (continues) {
        row.HeaderRow = true;
      }
    }
  }
  FormatTableRows(first, std::move(rows));
  return deleted;
}

// Gives indices into table.Rows in rising order. The table is that of the first selected range;
// without a selection it is the row with the caret.
std::vector<int> TDocEditing::GetSelectedRows() {
  const TTable& table = GetTable(HasSelection() ? Selection[0].Start.Par : Caret.Par);
  std::vector<int> rows;
  for (size_t r = 0; r < table.Rows.size(); r++) {
    const TFragment range{{table.Rows[r].First, 0}, GetParEndPos(table.Rows[r].Last)};
    const bool touched =
        HasSelection() ? std::any_of(Selection.begin(), Selection.end(),
                                     [&](const TFragment& part) { return IntersectFragments(part, range).has_value(); })
                       : PosInFragmentClosed(Caret, range);
    if (touched) rows.push_back(static_cast<int>(r));
  }
  return rows;
}

// Gives indices into the flat table.Cells, not column numbers; a cell's Row and Index tell where
// it stands. Row ends are in that list too and are left out.
std::vector<int> TDocEditing::GetSelectedCells() {
  const TTable& table = GetTable(HasSelection() ? Selection[0].Start.Par : Caret.Par);
  std::vector<int> cells;
  for (size_t c = 0; c < table.Cells.size(); c++) {
    const TTable::TCell& cell = table.Cells[c];
    if (IsRowEnd(cell.First)) continue;
    const TFragment range{{cell.First, 0}, GetParEndPos(cell.Last)};
    const bool touched =
        HasSelection() ? std::any_of(Selection.begin(), Selection.end(),
                                     [&](const TFragment& part) { return IntersectFragments(part, range).has_value(); })
                       : PosInFragmentClosed(Caret, range);
    if (touched) cells.push_back(static_cast<int>(c));
  }
  return cells;
}

// As high as the mean of what they are, and high enough for the fullest.
void TDocEditing::EqualizeRows() {
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  // The heights below come from placed lines. A paragraph not yet placed would be passed over and
  // pull the mean down.
  LocateParEnd(GetTable(par).Last);
  std::vector<int> rows = GetSelectedRows();
  const TTable& table = GetTable(par);
  if (!HasSelection()) {
    rows.resize(table.Rows.size());
    for (size_t r = 0; r < rows.size(); r++) rows[r] = static_cast<int>(r);
  }
  int64_t sum = 0;
  int32_t content = 0;
  for (const int r : rows) {
    int32_t height = 0;
    const TTable::TRow& row = table.Rows[static_cast<size_t>(r)];
    for (int p = row.First; p <= row.Last; p++) {
      const TPar& cellPar = *Pars[p];
      if (!cellPar.IsPlaced() || IsRowEnd(p)) continue;
      const TCellBox* box = cellPar.Lines[0]->Box->GetCellBox();
      // Each cell is measured once, at its first paragraph; the loop below adds up the lines of
      // its other paragraphs.
      if (!box || GetCellRange(p).Start.Par != p || IsVMergeContinuation(p)) continue;
      height = std::max(height, box->Height());
      int32_t lines = 0;
      for (int q = p; q <= GetCellRange(p).End.Par; q++) {
        for (const TLine* line : Pars[q]->Lines) lines += line->Height;
      }
      content = std::max(content, lines);
    }
    sum += height;
  }
  if (rows.empty()) return;
  // Heights of 300, 500 and 700 give 500; if the fullest cell needs 620, all these rows get 620.
  const int32_t height = std::max(static_cast<int32_t>(sum / static_cast<int64_t>(rows.size())), content);
  TRowFormats formats;
  for (const int r : rows) {
    TTableRow* row = table.Rows[static_cast<size_t>(r)].Row;
    formats.emplace_back(row, *row);
    // The sign is kept: with 500 as the result, a row of -300 becomes -500.
    formats.back().second.Height = row->Height < 0 ? -height : height;
  }
  FormatTableRows(par, std::move(formats));
}

void TDocEditing::EqualizeColumns() {
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  LocateParEnd(GetTable(par).Last);
  const std::vector<int> selected = GetSelectedCells();
  const TTable& table = GetTable(par);
  TRowFormats formats;
  for (size_t r = 0; r < table.Rows.size(); r++) {
    TTableRow* row = table.Rows[r].Row;
    int first = 0, last = row->CellCount() - 1;
    if (HasSelection()) {
      // An empty span to begin with, so a row without selected cells fails the test below. Cells
      // between the first and the last selected one are included.
      first = INT_MAX;
      last = -1;
      for (const int c : selected) {
        const TTable::TCell& cell = table.Cells[static_cast<size_t>(c)];
        if (cell.Row != static_cast<int>(r)) continue;
        first = std::min(first, cell.Index);
        last = std::max(last, cell.Index);
      }
    }
    if (first >= last) continue;
    formats.emplace_back(row, *row);
    const int32_t left = row->CellLeft(first), width = row->CellRight(last) - left;
    // The last edge stays where it is, so the row keeps its width. Each edge is reckoned from the
    // left, so rounding doesn't add up: three cells over 1000 from 100 get edges at 433 and 767,
    // and keep 1100.
    for (int c = first; c < last; c++) {
      formats.back().second.Cells[static_cast<size_t>(c)].RightEdge =
          left + MulDiv(width, c - first + 1, last - first + 1);
    }
  }
  FormatTableRows(par, std::move(formats));
  // Vertical merges need equal edges from row to row, and these have just moved.
  NormalizeTable(par);
}
