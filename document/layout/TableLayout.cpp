/*
 * Lays out as much of a table as the page takes. Run finds the part made last, makes a box for the
 * next one and lets PlaceRow fill the cells of each row, which is then kept or taken back by a
 * page checkpoint. No state of this object outlives the run: a later part learns where to go on
 * from the lines that have boxes and from the linked table boxes. Borders are measured before the
 * first cell is made, since margins and row tops depend on them. EvenOut must follow each finished
 * row before the next begins, and Finish comes last.
 */
#include "document/layout/TableLayout.h"

#include "document/model/BorderThickness.h"
#include "document/model/StateFlags.h"
#include "foundation/graphics/ScreenMeasures.h"

namespace {

int32_t EffectiveWidth(const TBorder& border) { return border.IsVisible() ? BorderThickness(border) : 0; }

// Equal edges of all rows are one line through the table, as wide as its widest border.
class TVerticalEdges {
 public:
  int32_t& WidthAt(int32_t x) {
    if (last_ && x == lastX_) return *last_;  // a cell begins where the one before it ends
    // Edges a few units apart may be one line. A key more than 3 below x is out of the question,
    // so the first one from x - 3 on is compared. With a key of 1000, a search for 1002 finds it
    // and, if SameWidth agrees, shares its width.
    const auto edge = edges_.lower_bound(x - 3);
    last_ = edge != edges_.end() && SameWidth(edge->first, x) ? &edge->second : &edges_[x];
    lastX_ = x;
    return *last_;
  }

 private:
  std::map<int32_t, int32_t> edges_;
  int32_t lastX_ = 0;
  // It points into the map, whose nodes stay in place when others are inserted. The references
  // that WidthAt returns last for the same reason.
  int32_t* last_ = nullptr;
};

// It takes two passes: the first gathers the widest border of every line through the table, the
// second gives each cell the result. A single pass would miss the wider borders of later rows.
std::shared_ptr<TTableEdges> MeasureEdges(const TTable& table) {
  auto edges = std::make_shared<TTableEdges>();
  edges->Cells.resize(table.Cells.size());
  TVerticalEdges vertical;
  const auto record = [&](const TTable::TCell& cell) -> const TTableCell* {
    const TTableRow* row = table.Rows[static_cast<size_t>(cell.Row)].Row;
    // The last entry of each row in the map is the row end, which has no cell record. Both passes
    // skip it.
    return cell.Index < row->CellCount() ? &row->Cells[static_cast<size_t>(cell.Index)] : nullptr;
  };
  const auto leftEdge = [&](const TTable::TCell& cell) {
    return table.Rows[static_cast<size_t>(cell.Row)].Row->CellLeft(cell.Index);
  };

  // The widest above and below each row.
  std::vector<int32_t> separators(table.Rows.size() + 1, 0);
  for (size_t i = 0; i < table.Cells.size(); i++) {
    const TTable::TCell& cell = table.Cells[i];
    const TTableCell* own = record(cell);
    if (!own) continue;
    std::array<int32_t, 4>& widths = edges->Cells[i].Own;
    if (cell.Continuation) {
      // Only the lowest cell of a merge has a border of it, the bottom one.
      const TTable::TCell& origin = table.Cells[static_cast<size_t>(cell.Origin)];
      const size_t next = static_cast<size_t>(cell.Row) + 1;
      bool lowest = true;
      // The merge goes on if the next row has a continuation of the same origin. Below the last
      // row the search starts at the end of the cells and finds none.
      for (size_t below = next < table.Rows.size() ? static_cast<size_t>(table.Rows[next].FirstCell)
                                                   : table.Cells.size();
           below < table.Cells.size() && table.Cells[below].Row == static_cast<int>(next); below++) {
        if (table.Cells[below].Continuation && table.Cells[below].Origin == cell.Origin) lowest = false;
      }
      if (lowest && record(origin)) widths[sideBottom] = EffectiveWidth(record(origin)->Borders[sideBottom]);
    } else {
      for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
        widths[side] = EffectiveWidth(own->Borders[side]);
      }
      int32_t& left = vertical.WidthAt(leftEdge(cell));
      left = std::max(left, widths[sideLeft]);
      int32_t& right = vertical.WidthAt(own->RightEdge);
      right = std::max(right, widths[sideRight]);
    }
    // Separator r lies above row r and r + 1 below it: the bottom of row 2 and the top of row 3
    // meet in separator 3, and the wider one wins.
    int32_t& above = separators[static_cast<size_t>(cell.Row)];
    int32_t& below = separators[static_cast<size_t>(cell.Row) + 1];
    above = std::max(above, widths[sideTop]);
    below = std::max(below, widths[sideBottom]);
  }
  for (size_t i = 0; i < table.Cells.size(); i++) {
    const TTable::TCell& cell = table.Cells[i];
    const TTableCell* own = record(cell);
    if (!own) continue;
    // The order is that of the TBorderSide values by which Shared is read.
    edges->Cells[i].Shared = {vertical.WidthAt(leftEdge(cell)), separators[static_cast<size_t>(cell.Row)],
                              vertical.WidthAt(own->RightEdge), separators[static_cast<size_t>(cell.Row) + 1]};
  }
  // Rows may begin and end at different places. Finish aligns the table by the outermost edges,
  // not by those of one row.
  for (const TTable::TRow& row : table.Rows) {
    edges->Left = std::min(edges->Left, row.Row->LeftEdge);
    edges->Right = std::max(edges->Right, row.Row->CellRight(row.Row->CellCount() - 1));
  }
  return edges;
}

// It heads the table, or all its paragraphs keep with the next ones. Where only a heading in a cell does, the text
// below it may break.
bool MayNotBreak(const TDocLayout& doc, const TTable::TRow& row) {
  if (row.Row->HeaderRow) return true;
  // The last paragraph is the row end, whose own format does not matter here.
  for (int par = row.First; par < row.Last; par++) {
    if (doc.Pars[par]->Format[ppKeepWithNext] != 1) return false;
  }
  return true;
}

}  // namespace

bool TTableLayout::IsSound(const TTable& table) {
  if (table.Edges) return true;  // laid out before
  for (size_t r = 0; r < table.Rows.size(); r++) {
    const TTable::TRow& row = table.Rows[r];
    const size_t end =
        r + 1 < table.Rows.size() ? static_cast<size_t>(table.Rows[r + 1].FirstCell) : table.Cells.size();
    // One entry is the row end: from 4 to 8 there are three cells. A row without entries wraps
    // round to a huge number, which the last test below turns down.
    const size_t cells = end - static_cast<size_t>(row.FirstCell) - 1;
    if (!row.Row || cells == 0 || cells > row.Row->Cells.size()) return false;
  }
  return !table.Rows.empty();
}

TTableLayout::TTableLayout(TRangeLayout& outer)
    : outer_(outer),
      doc_(outer.doc_),
      page_(outer.page_),
      box_(outer.box_),
      map_(doc_.GetTable(outer.range_.Start.Par)),
      mustStay_(MustStay(box_)) {}

int TTableLayout::CellCount(int row) const {
  const size_t next = static_cast<size_t>(row) + 1;
  const int end = next < map_.Rows.size() ? MapRow(row + 1).FirstCell : static_cast<int>(map_.Cells.size());
  return end - MapRow(row).FirstCell - 1;
}

// Each call makes a new object for one part of the table.
bool TRangeLayout::PlaceTable() { return TTableLayout(*this).Run(); }

// --- The table

bool TTableLayout::Run() {
  TFragment& range = outer_.range_;
  const int rowCount = static_cast<int>(map_.Rows.size());
  TTableBox* lastPart = FindLastPart();
  if (lastPart) {
    above_ = lastPart->Rows.back().Cells;
    aboveRow_ = lastPart->Rows.back().Number;
  }
  bool begins = above_.empty() || IsDone(above_, aboveRow_);
  // If the last part ended with row 4 and all that had to end there was shown, row 5 begins now.
  // Otherwise row 4 is laid out again with what is left of its cells.
  int row = begins ? aboveRow_ + 1 : aboveRow_;
  if (begins && row < rowCount) outer_.StartChain(MapRow(row).First, !lastPart && doc_.IsDraft());
  beginsPage_ = mustStay_ || (outer_.chain_ && outer_.chain_->Stays);
  // It is taken before the table box is made, so that a part without lines can vanish as a whole.
  const int start = page_.SaveCheckpoint();
  MakeTable(lastPart);

  TOutcome outcome = TOutcome::Done;
  while (row < rowCount && MapRow(row).First <= range.End.Par) {
    outcome = PlaceRow(row);
    if (outcome != TOutcome::Done) break;
    while (outer_.chain_ && outer_.chain_->Next <= MapRow(row).First) outer_.ContinueChain();
    // RowTop reads the bottoms set here, so this has to come before the next row. A row that was
    // moved or divided ends the loop above and is left to Finish.
    EvenOut(*table_, false);
    if (++row == rowCount || outer_.chain_) continue;
    outer_.StartChain(MapRow(row).First, !lastPart && doc_.IsDraft());
    if (outer_.chain_) {
      outer_.chain_->Table = table_;
      // The number of rows before the chain, which marks where it began in this table.
      outer_.chain_->Rows = table_->Rows.size();
    }
  }

  if (outer_.shapePlaced_) return false;
  // A row that was moved breaks the chain. So does a divided one that may not break, unless no
  // page could hold it. The loop stopped at this row, so its number is still valid.
  const bool breaksChain = outcome == TOutcome::Moved || (outcome == TOutcome::Divided && outer_.chain_ &&
                                                          MayNotBreak(doc_, MapRow(row)) && !IsTooHigh(above_));
  if (breaksChain && outer_.TakeBackChain()) return false;
  if (table_->HasNoLines()) {
    page_.RestoreCheckpoint(start);
    page_.DropCheckpoint(start);
    return false;
  }
  page_.DropCheckpoint(start);
  Finish(*table_);
  if (outcome != TOutcome::Done || row < rowCount) {
    // The start of the range stays as it is. The next run finds its row through FindLastPart.
    outer_.flags_ |= lrMore;
    return false;
  }
  table_->Touch();
  table_->Flags |= bfTableEnd;
  if (map_.Last >= range.End.Par) {
    range.Start = range.End;
  } else {
    // A table of paragraphs 10 to 29 in a range that ends at 50 leaves the range to begin at 30.
    range.Start = {map_.Last + 1, 0};
    outer_.flags_ |= lrMore;
  }
  return true;
}

// Null when the table begins here. A header's table is laid out anew on each page. A long table has many parts: the
// last one holds the last row that was placed.
TTableBox* TTableLayout::FindLastPart() const {
  if (box_.Story == stHeadersFooters || !doc_.Pars[map_.First]->IsPlaced()) return nullptr;
  // Rows are placed in order, so a binary search will do. The first row is known to be placed and
  // is left out. With rows 0 to 6 placed it stops at row 7, and the one before gives the box. That
  // row may itself go on over several pages, hence the walk along the parts.
  const auto next = std::partition_point(map_.Rows.begin() + 1, map_.Rows.end(),
                                         [&](const TTable::TRow& row) { return doc_.Pars[row.First]->IsPlaced(); });
  TTableBox* part = doc_.Pars[std::prev(next)->First]->Lines[0]->Box->GetTableBox();
  while (part && part->NextPart) part = part->NextPart;
  return part && !part->Rows.empty() ? part : nullptr;
}

int32_t TTableLayout::TextWidth() const {
  if (doc_.ViewMode == vmDraftNoLayout) return doc_.GetDraftMetrics().WrapWidth;
  // Finish chooses the room for the alignment by the same modes; the two must agree.
  if (doc_.ViewMode == vmDraftPartial) return doc_.GetPageSetupSection(map_.First)->PageSetup.TextWidth();
  return box_.Width() - box_.Margins.left - box_.Margins.right;
}

void TTableLayout::MakeTable(TTableBox* lastPart) {
  const int32_t top = box_.NextTop();
  table_ = box_.AddChild(std::make_unique<TTableBox>(&box_));
  table_->Flags = bfTable;
  table_->Story = box_.Story;
  table_->FirstPar = map_.First;
  table_->Bounds = {0, top, box_.Width(), top};
  table_->Margins.left = box_.Margins.left;
  table_->Margins.right = box_.Margins.right;

  if (lastPart) {
    table_->Reserve(lastPart->Count());
    table_->Rows.reserve(lastPart->Rows.size());
    // Both links are needed: RowTop looks back for a repeated header, and FindLastPart goes
    // forward to the newest part. The header's size is copied because only the first part measures
    // it.
    table_->PreviousPart = lastPart;
    lastPart->NextPart = table_;
    table_->HeaderRows = lastPart->HeaderRows;
    table_->HeaderHeight = lastPart->HeaderHeight;
    table_->HeaderLastPar = lastPart->HeaderLastPar;
    page_.Touch();
    if (table_->HeaderHeight > 0) page_.Flags |= bfRepeatsHeader;
  } else {
    table_->Flags |= bfTableStart;
    const size_t count = map_.Rows.size();
    size_t headers = 0;
    while (headers < count && !doc_.IsDraft() && map_.Rows[headers].Row->HeaderRow) headers++;
    // A table of nothing but header rows repeats none. With 2 headers in 5 rows, HeaderRows is 2
    // and the last paragraph is that of row 1.
    if (headers > 0 && headers < count) {
      table_->HeaderRows = static_cast<int32_t>(headers);
      table_->HeaderLastPar = map_.Rows[headers - 1].Last;
    }
  }
  // A later part keeps the width the table was measured with, so that its columns stay in line
  // even where the box is wider or narrower.
  const int32_t width = lastPart && map_.Edges ? map_.Edges->Width : TextWidth();
  if (!map_.Edges || map_.Edges->Width != width) {
    // The cells are fitted first, as the edges are measured from them. The width is noted last, on
    // the new object.
    doc_.FitTable(map_.First, width);
    map_.Edges = MeasureEdges(map_);
    map_.Edges->Width = width;
  }
}

// --- A row

TTableLayout::TOutcome TTableLayout::PlaceRow(int row) {
  const int start = page_.SaveCheckpoint();
  TTableRow& record = *MapRow(row).Row;
  // EvenOut and MakeRowEnd tell by this number the row's own cells from those merged down from
  // above.
  record.RowNumber = row;
  record.RowRange = {{MapRow(row).First, 0}, doc_.GetParEndPos(MapRow(row).Last)};
  TCells cells;
  MakeCells(row, cells);
  // A divided row that goes on may have its end on an earlier page; then there is none to make
  // here.
  TCellBox* end = doc_.IsParPlacedToEnd(MapRow(row).Last) ? nullptr : MakeRowEnd(row, cells);

  bool stopped = false;
  for (size_t i = 0; i < cells.size() && !stopped; i++) {
    // A merged cell that began higher up in this part is the same box as above and got its text
    // there. Only new boxes are filled.
    if (std::find(above_.begin(), above_.end(), cells[i]) == above_.end()) stopped = !PlaceCell(*cells[i]);
  }
  const bool done = !stopped && IsDone(cells, row);
  // The row was cut. If it has to stay whole it goes to the next page, except as the first row of
  // a part that must stay, which would never find a place.
  if (!stopped && !done && (record.KeepTogether || doc_.IsDraft()) && (!table_->Rows.empty() || !mustStay_)) {
    // Merged cells go on over the page, beside rows that stay whole. Their last row goes along.
    bool ownTextIsCut = false, goesAlong = false;
    for (size_t i = 0; i < cells.size(); i++) {
      if (IsFragmentEmpty(GetRest(cells[i]->CellRange))) continue;
      // A cut in a cell without a vertical merge concerns this row alone. A cut in a merge that
      // ends here concerns the merge, and the row follows it only if other rows stay behind.
      ownTextIsCut |= !record.Cells[i].VMerged;
      goesAlong |= record.Cells[i].IsMergeContinuation() && cells[i]->MergeLastRow == row;
    }
    goesAlong &= !table_->Rows.empty() && !doc_.IsDraft();
    // Outside a draft, a row with its own text cut is divided only if it begins the page and no
    // page could hold it.
    stopped =
        (goesAlong && !IsTooHigh(cells)) || (ownTextIsCut && (doc_.IsDraft() || !beginsPage_ || !IsTooHigh(cells)));
  }
  if (stopped) {
    if (!outer_.shapePlaced_) page_.RestoreCheckpoint(start);
    page_.DropCheckpoint(start);
    return TOutcome::Moved;
  }
  // The end takes its height from the last cell, so the cells must have been filled.
  if (end) PlaceRowEnd(*end, row, cells);
  page_.DropCheckpoint(start);
  // This is a copy, made before the cells are moved into the table. A row that was moved on never
  // gets here and leaves above_ at the row before it.
  above_ = cells;
  table_->Rows.push_back({row, std::move(cells)});
  aboveRow_ = row;
  return done ? TOutcome::Done : TOutcome::Divided;
}

// Where the next row begins: below the cells that end above it.
int32_t TTableLayout::RowTop(int row) const {
  if (table_->Rows.empty()) {
    if (table_->PreviousPart && table_->HeaderHeight > 0) return table_->HeaderHeight;
    // Half of the top border lies above the row's text area: a border of 30 puts the first row at
    // 15. Later parts of a draft begin at 0.
    return doc_.IsDraft() && table_->PreviousPart ? 0 : EdgesOf(row, 0).Shared[sideTop] / 2;
  }
  for (size_t i = above_.size(); i-- > 0;) {
    // EvenOut gave all the cells that end there one bottom, so any of them will do. Those that go
    // on below have no final bottom yet.
    if (above_[i]->MergeLastRow <= aboveRow_) return above_[i]->Bounds.bottom;
  }
  return above_[0]->Bounds.bottom;
}

void TTableLayout::MakeCells(int row, TCells& cells) {
  cells.reserve(static_cast<size_t>(CellCount(row)));
  for (int i = 0; i < CellCount(row); i++) {
    const TTable::TCell& cell = MapCell(row, i);
    TCellBox* above = nullptr;
    if (cell.Continuation) {
      const int origin = map_.Cells[static_cast<size_t>(cell.Origin)].First;
      for (TCellBox* box : above_) {
        if (box->CellRange.Start.Par == origin) above = box;
      }
    }
    // Only when the row is new: a divided row that goes on had its covered text placed the first
    // time.
    if (above && row != aboveRow_) PlaceHidden(row, i);
    // Within one part a merge is a single box. On a new page it needs another one for the rest of
    // its text.
    cells.push_back(above && above->Parent == table_ ? above : MakeCell(row, i, above));
    if (above && above->Parent == table_) continue;
    TCellBox* box = cells.back();
    // Each cell begins where the one before it ends, so that they meet without gaps. The right
    // edge is never left of that, and the height grows from nothing as text is placed.
    const int32_t left =
        i > 0 ? cells[static_cast<size_t>(i) - 1]->Bounds.right : table_->Margins.left + MapRow(row).Row->LeftEdge;
    const int32_t right = table_->Margins.left + MapRow(row).Row->CellRight(i);
    const int32_t top = RowTop(row);
    box->Bounds = {left, top, std::max(left, right), top};
  }
}

// A cell's box; or, with a cell above that its vertical merge began in on an earlier page, the rest of that one.
TCellBox* TTableLayout::MakeCell(int row, int index, const TCellBox* above) {
  TCellBox* box = table_->AddChild(std::make_unique<TCellBox>(table_));
  box->Flags = bfCell | bfStoryBox;
  if (table_->Rows.empty()) box->Flags |= bfFirstRow;
  box->Story = box_.Story;
  const TTable::TCell& cell = MapCell(row, index);
  if (above) {
    box->CellIndex = above->CellIndex;
    box->CellRange = above->CellRange;
    box->MergeLastRow = above->MergeLastRow;
    box->Row = above->Row;
  } else {
    box->CellIndex = index;
    box->CellRange = {{cell.First, 0}, doc_.GetParEndPos(cell.Last)};
    box->Row = MapRow(row).Row;
    box->MergeLastRow = row;
    // The search ends at the first row that does not continue the cell: from row 2, continued in
    // rows 3 and 4, row 5 adds nothing and MergeLastRow stays 4.
    for (int below = row + 1; below < static_cast<int>(map_.Rows.size()) && box->MergeLastRow == below - 1; below++) {
      for (int i = 0; i < CellCount(below); i++) {
        const TTable::TCell& other = MapCell(below, i);
        if (other.Continuation && &map_.Cells[static_cast<size_t>(other.Origin)] == &cell) box->MergeLastRow = below;
      }
    }
  }
  box->Edges = EdgesOf(row, index);
  // The own widths of a continuation are 0 but for a bottom one, so those of the cell where the
  // merge began are used.
  if (above) box->Edges.Own = above->Edges.Own;
  for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
    const int32_t padding = std::max(0, box->Row->CellPaddingAt(box->CellIndex, side));
    int32_t& margin = side == sideLeft    ? box->Margins.left
                      : side == sideTop   ? box->Margins.top
                      : side == sideRight ? box->Margins.right
                                          : box->Margins.bottom;
    const bool beside = side == sideLeft || side == sideRight;
    // Beside the text the border may use up the padding; above and below it is added. A padding of
    // 100 with a border of 30 gives 100 at the sides and 115 at the top. A border of 240 gives 120
    // at the sides.
    margin = beside ? std::max(padding, box->Edges.Own[side] / 2) : padding + box->Edges.Shared[side] / 2;
  }
  // Nothing of the cell was shown before. EvenOut asks for the row's set height only of such
  // boxes, or each page would add it again.
  if (GetRest(box->CellRange).Start == box->CellRange.Start) box->Flags |= bfCellFirstPart;
  return box;
}

// The paragraphs of a cell that a merge covers are never seen, but every line has its place.
void TTableLayout::PlaceHidden(int row, int index) {
  // FindLastPart knows a placed row by its first paragraph, which may belong to such a cell. Left
  // without boxes, the row would seem not to have been placed.
  const TTable::TCell& cell = MapCell(row, index);
  TFragment range{{cell.First, 0}, doc_.GetParEndPos(cell.Last)};
  TCellBox* box = table_->AddChild(std::make_unique<TCellBox>(table_));
  box->Flags = bfCell | bfStoryBox | bfMergedRest;
  box->Story = box_.Story;
  box->CellIndex = index;
  box->CellRange = range;
  box->Row = MapRow(row).Row;
  box->MergeLastRow = row;
  box->MaxHeight = 0;
  const int32_t top = RowTop(row);
  box->Bounds = {table_->Margins.left, top, table_->Margins.left + std::max(0, box->Row->CellRight(index)), top};
  const TFlagScope force(doc_, {sfForcePlacement});
  uint32_t result;
  do {
    result = box->LayoutRange(range);
  } while (!(result & (lrDone | lrUnchanged)));  // breaks end nothing here
  if (result & lrShapePlaced) outer_.shapePlaced_ = true;
}

TCellBox* TTableLayout::MakeRowEnd(int row, const TCells& cells) {
  auto box = std::make_unique<TCellBox>(table_);
  box->Flags = bfCell | bfStoryBox | bfRowEnd;
  box->Story = box_.Story;
  box->CellIndex = -1;
  box->CellRange = {{MapRow(row).Last, 0}, doc_.GetParEndPos(MapRow(row).Last)};
  box->Row = MapRow(row).Row;
  box->MergeLastRow = row;
  const TCellBox* last = cells.back();
  box->Margins.left = last->Edges.Shared[sideRight] / 2 + 20;
  int32_t left = last->Bounds.right, top = RowTop(row);
  // The top comes from a cell of this row. If all are merged from above there is none, and
  // RowTop's value stands.
  for (const TCellBox* cell : cells) {
    if (cell->Row->RowNumber == row) top = cell->Bounds.top;
  }
  for (int i = table_->Count() - 1; i >= 0; i--) {  // rows without height of their own have their ends side by side
    const TBox* other = (*table_)[i];
    if (!other->Has(bfRowEnd)) continue;
    if (other->Bounds.top != top) break;
    // The new end goes to the right of all the ends at the same top. The search runs backwards and
    // stops at the first end with another top.
    left = std::max(left, int32_t{other->Bounds.right});
  }
  box->Bounds = {left, top, left, top};
  return table_->AddChild(std::move(box));
}

void TTableLayout::PlaceRowEnd(TCellBox& end, int row, const TCells& cells) {
  end.MaxHeight = cells.back()->Height();
  TFragment range = end.CellRange;
  {
    // The mark is placed even if there is no room for it, since a row without its end would never
    // count as complete.
    const TFlagScope force(doc_, {sfForcePlacement});
    end.LayoutRange(range);
  }
  const TLine* mark = end.FirstLine();
  if (!mark) return;
  // The width of the mark and a tenth more: 200 gives 220, plus the left margin. The box was made
  // without width, so it and the lines in it both get this one.
  const int32_t width = MulDiv(mark->GetTwipsX(mark->CharCount), 110, 100) + end.Margins.left;
  end.SetBounds({end.Bounds.left, end.Bounds.top, end.Bounds.left + width, end.Bounds.bottom});
  TBox* lines = end.Last();
  lines->SetBounds({0, lines->Bounds.top, width, lines->Bounds.bottom});
}

// --- A cell

bool TTableLayout::PlaceCell(TCellBox& cell) {
  TFragment rest = GetRest(cell.CellRange);
  if (IsFragmentEmpty(rest)) return true;
  // False stops the row. It comes from a shape that takes all the rest along, or below from a
  // layout that made no progress or placed a shape.
  if (!CutAtPlacedShapes(rest)) return false;
  if (IsFragmentEmpty(rest)) return true;
  const uint32_t result = cell.LayoutRange(rest);
  if (result & lrShapePlaced) outer_.shapePlaced_ = true;
  return !(result & (lrUnchanged | lrShapePlaced));
}

// Whether no page could hold the row: moved on, it would only leave this one empty.
bool TTableLayout::IsTooHigh(const TCells& cells) const {
  // The height of a page that is left for rows once its header, footer and repeated header rows
  // are taken off: 16000 - 1000 - 1000 - 600 = 13400.
  const int32_t room = page_.Height() - page_.GetHeaderHeight() - page_.GetFooterHeight() - table_->HeaderHeight;
  return std::ranges::any_of(cells, [&](TCellBox* cell) {
    int32_t height = cell->Margins.top + cell->Margins.bottom;
    for (int i = cell->CellRange.Start.Par; i <= cell->CellRange.End.Par && height <= room; i++) {
      TPar& par = *doc_.Pars[i];
      // Text that was not reached yet has no lines. They are built here at the width of the cell,
      // which changes the paragraph, and the loop stops as soon as the room is used up.
      if (!par.Has(pfLaidOut) || par.Lines.IsEmpty()) {
        par.SpaceBefore = par.SpaceAfter = 0;  // those of a former layout
        par.BuildLines(0, cell->GetTextWidth(i) - par.Format[ppRightIndent]);
        height += std::max(0, par.Format[ppSpaceBefore]) + std::max(0, par.Format[ppSpaceAfter]);
      }
      for (const TLine* line : par.Lines) height += line->Height;
    }
    return height > room;
  });
}

// What no earlier part shows.
TFragment TTableLayout::GetRest(const TFragment& range) const {
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    if (doc_.IsParPlacedToEnd(par)) continue;
    for (const TLine* line : doc_.Pars[par]->Lines) {
      // A line is shown once it has a box, on this page too. Called after PlaceCell, it therefore
      // gives what did not fit.
      if (!line->Box) return {{par, line->FirstChar}, range.End};
    }
    return {{par, 0}, range.End};
  }
  return {range.End, range.End};
}

// Text behind a floating shape that goes to the next page goes with it.
bool TTableLayout::CutAtPlacedShapes(TFragment& rest) const {
  if (!page_.PlacedShapes) return true;
  for (const TShape* shape : *page_.PlacedShapes) {
    const TDocPos anchor{shape->AnchorPar->GetIndex(), shape->AnchorLineStart};
    // The shape is anchored at or before the start of what is left in this paragraph, so nothing
    // can stay.
    if (anchor.Par == rest.Start.Par && anchor.Offset <= rest.Start.Offset) return false;
    if (anchor <= rest.Start || anchor >= rest.End) continue;
    // Each cut makes the rest shorter, so the earliest anchor wins. An anchor at offset 40 of
    // paragraph 7 ends the rest there; at offset 0 it ends with paragraph 6, so that no empty
    // piece of 7 is included.
    rest.End = anchor.Offset > 0 ? anchor : doc_.GetParEndPos(anchor.Par - 1);
  }
  return true;
}

// Cells whose merge goes on below may still have text left.
bool TTableLayout::IsDone(const TCells& cells, int row) const {
  bool done = true;
  for (TCellBox* cell : cells) {
    if (!IsFragmentEmpty(GetRest(cell->CellRange))) {
      // The loop goes on after this, because the finished cells still have to get the flag that
      // EvenOut reads.
      if (cell->MergeLastRow <= row) done = false;
    } else if (cell->Page == &page_ && !cell->Has(bfCellDone)) {
      cell->Touch();
      cell->Flags |= bfCellDone;
    }
  }
  return done;
}

// --- Its place

// The cells that end with the last row so far get one bottom. At the end of a page all cells do.
void TTableLayout::EvenOut(TTableBox& table, bool all) {
  const TTableBox::TRow& row = table.Rows.back();
  const auto ends = [&](const TCellBox* cell) { return all || cell->MergeLastRow <= row.Number; };
  int32_t bottom = 0;
  bool done = true;
  for (const TCellBox* cell : row.Cells) {
    if (ends(cell)) bottom = std::max(bottom, int32_t{cell->Bounds.bottom});
    if (cell->Row->RowNumber == row.Number && cell->Has(bfCellFirstPart)) {
      // The sign of the set height is left out, and it counts from the top of the cell: with a top
      // of 200 and a height of 500 the bottom is at least 700, even if the text ends at 450.
      bottom = std::max(bottom, cell->Bounds.top + std::abs(cell->Row->Height));
    }
    done = done && (cell->Has(bfCellDone) || !ends(cell));
  }
  for (TCellBox* cell : row.Cells) {
    if (!ends(cell)) continue;
    cell->SetBottom(bottom);
    cell->AlignChildren();
  }
  // Header rows that leave too little of the next pages are not repeated there.
  if (table.Has(bfTableStart) && done && !all && static_cast<int>(table.Rows.size()) == table.HeaderRows) {
    // This happens when the last header row is finished, and its bottom is then the height of all
    // of them. With a text height of 12000, headers down to 6000 are repeated; 0 means they are
    // not.
    table.HeaderHeight = bottom <= table.Page->Section->PageSetup.TextHeight() / 2 ? bottom : 0;
  }
}

void TTableLayout::Finish(TTableBox& table) {
  EvenOut(table, true);
  const TDocLayout& doc = *table.Doc;
  const TTableRow& first = *table.Rows[0].Cells[0]->Row;
  const TTableEdges& edges = *table.Doc->GetTable(table.FirstPar).Edges;
  const int32_t left = edges.Left, right = edges.Right;
  int32_t room = table.Width() - table.Margins.left - table.Margins.right;
  if (doc.ViewMode == vmDraftPartial) room = table.Doc->GetPageSetupSection(table.FirstPar)->PageSetup.TextWidth();
  if (doc.ViewMode == vmDraftNoLayout) room = table.Doc->GetDraftMetrics().WrapWidth;
  int32_t shift = doc.IsDraft() ? std::max(0, -left) : 0;
  // With a room of 9000 and edges at -100 and 5900 the shift is 1500 + 100, and the table stands
  // from 1500 to 7500. Aligned right, it would be moved by 3100 to end at 9000.
  if (first.Alignment == 1) shift = (room + left - right) / 2 - left;
  if (first.Alignment == 2) shift = room - right;
  if (doc.IsDraft()) shift = std::max(shift, -left);  // nothing left of the text can be reached

  table.Touch();
  // An inside-out rectangle, which the first drawn cell replaces on all sides. Each child is moved
  // before its bounds are added, and boxes that are not drawn do not widen it.
  table.CellsRect = {INT_MAX, INT_MAX, INT_MIN, INT_MIN};
  for (TBox* child : table) {
    child->MoveBy(child->Has(bfMergedRest) ? 0 : shift, table.Margins.top);
    if (!static_cast<TCellBox*>(child)->IsDrawn()) continue;
    RECT& all = table.CellsRect;
    const RECT& bounds = child->Bounds;
    all = {std::min(all.left, bounds.left), std::min(all.top, bounds.top), std::max(all.right, bounds.right),
           std::max(all.bottom, bounds.bottom)};
  }
}
