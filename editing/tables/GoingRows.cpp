/*
 * Keeps merged cells whole when rows of a table move or go away, and counts and sets its header
 * rows. Merges are reduced to spans of rows, and a block to be moved is widened until it cuts none
 * of them. Changes to the order or the merges are made in a draft and then written to the
 * document, after which paragraph numbers have to be read from the table anew.
 */
#include "editing/tables/GoingRows.h"

#include <algorithm>
#include <map>

#include "editing/DocEditing.h"
#include "editing/tables/TableBands.h"
#include "editing/tables/TableDraft.h"
#include "editing/text/ParagraphMoves.h"

namespace {

// Rows of a table, from the first to the last.
struct TRowSpan {
  int First, Last;
  bool Holds(const TRowSpan& other) const { return First <= other.First && other.Last <= Last; }
  bool Meets(const TRowSpan& other) const { return First <= other.Last && other.First <= Last; }
  void Add(const TRowSpan& other) { *this = {std::min(First, other.First), std::max(Last, other.Last)}; }
};

// An origin in row 2 with continuations in rows 3 and 4 gives {2, 4}. The last continuation listed
// sets the end, so the cells have to come row by row.
std::vector<TRowSpan> GetMergedSpans(const TTable& table) {
  std::map<int, TRowSpan> spans;  // by origin
  for (const TTable::TCell& cell : table.Cells) {
    const int top = table.Cells[static_cast<size_t>(cell.Origin)].Row;
    if (cell.Continuation) spans.try_emplace(cell.Origin, top, cell.Row).first->second.Last = cell.Row;
  }
  std::vector<TRowSpan> all;
  for (const auto& [origin, span] : spans) all.push_back(span);
  return all;
}

// Widens the rows to be moved, and those that they are to pass, until no merged cell is torn: rows that share one go
// together, or change places inside it. False when nothing is left to pass.
bool KeepMergesWhole(const TTable& table, bool up, TRowSpan& moved, TRowSpan& passed) {
  const std::vector<TRowSpan> merged = GetMergedSpans(table);
  const auto isTorn = [&](const TRowSpan& span) {
    // A span that holds both blocks isn't torn: rows 2 and 3 can change places inside a merge of
    // rows 1 to 4.
    return (span.Meets(moved) || span.Meets(passed)) && !moved.Holds(span) && !passed.Holds(span) &&
           !(span.Holds(moved) && span.Holds(passed));
  };
  for (;;) {
    const auto torn = std::ranges::find_if(merged, isTorn);
    if (torn == merged.end()) return true;
    if (!torn->Meets(moved)) {
      passed.Add(*torn);
      continue;
    }
    moved.Add(*torn);
    // The rows to pass must adjoin the widened block, so they start again as a single row. If row
    // 3 goes down and is merged with row 2, moved becomes {2, 3} and passed is row 4.
    passed.First = passed.Last = up ? moved.First - 1 : moved.Last + 1;
    if (passed.First < 0 || passed.Last >= std::ssize(table.Rows)) return false;
  }
}

}  // namespace

// For rows that go while the one behind them stays: merges that begin in them are passed on to it.
// With rows 1 to 3 merged and only row 1 going, next is 2 and the origin's row 1 lies in front of
// it. A range that doesn't end at the very start of a paragraph in a table is left alone.
void LeaveMergedCells(TDocEditing& doc, TFragment& range) {
  const int behind = range.End.Par;
  if (range.End.Offset > 0 || behind >= doc.Pars.Count() || !doc.IsInTable(behind)) return;
  const TTable& table = doc.GetTable(behind);
  const int start = table.First, next = table.CellAt(behind).Row;
  const int first = table.CellAt(std::max(range.Start.Par, start)).Row;
  const auto losesOrigin = [&](const TTable::TCell& cell) {
    const int origin = table.Cells[static_cast<size_t>(cell.Origin)].Row;
    return cell.Row == next && cell.Continuation && first <= origin && origin < next;
  };
  if (first >= next || std::ranges::none_of(table.Cells, losesOrigin)) return;
  TTableDraft draft(doc, start);
  if (draft.RowCount() == 0) return;
  draft.PassMergesOn(first, next - 1);
  draft.WriteAsItIs();
  // Writing the draft can renumber paragraphs, but the row index still holds.
  range.End.Par = doc.GetTable(start).Rows[static_cast<size_t>(next)].First;
}

TParBlock WithMergedRows(TDocEditing& doc, TParBlock pars) {
  if (doc.IsInTable(pars.First)) {
    const TTable& table = doc.GetTable(pars.First);
    int row = table.CellAt(pars.First).Row;
    const std::vector<TRowSpan> merged = GetMergedSpans(table);
    const auto isTorn = [&](const TRowSpan& span) { return span.First < row && span.Last >= row; };
    // Each step can land inside another span: with {1, 2} and {2, 4}, row 4 leads to 2 and then to
    // 1. The row only gets smaller, so this ends.
    for (auto torn = merged.begin(); (torn = std::ranges::find_if(merged, isTorn)) != merged.end();) row = torn->First;
    pars.First = table.Rows[static_cast<size_t>(row)].First;
  }
  if (doc.IsInTable(pars.Last)) {
    const TTable& table = doc.GetTable(pars.Last);
    int row = table.CellAt(pars.Last).Row;
    const std::vector<TRowSpan> merged = GetMergedSpans(table);
    const auto isTorn = [&](const TRowSpan& span) { return span.First <= row && span.Last > row; };
    for (auto torn = merged.begin(); (torn = std::ranges::find_if(merged, isTorn)) != merged.end();) row = torn->Last;
    pars.Last = table.Rows[static_cast<size_t>(row)].Last;
  }
  return pars;
}

TFragment MoveRows(TDocEditing& doc, TParBlock pars, bool up) {
  TFragment place{{pars.First, 0}, doc.GetParEndPos(pars.Last)};
  // A copy, because its Row pointers serve to find the moved rows again after the draft is
  // written.
  const TTable table = doc.GetTable(pars.First);
  TRowSpan moved{table.CellAt(pars.First).Row, table.CellAt(pars.Last).Row}, passed;
  passed.First = passed.Last = up ? moved.First - 1 : moved.Last + 1;
  TTableDraft draft(doc, table.First);
  if (draft.RowCount() == 0 || !KeepMergesWhole(table, up, moved, passed)) return place;
  const auto& [upper, lower] = up ? std::pair(passed, moved) : std::pair(moved, passed);
  const TTableBands bands(draft);
  // The blocks adjoin: with passed {1, 2} and moved {3, 3} going up, the call gets 1, 3, 3.
  draft.ExchangeRows(upper.First, lower.First, lower.Last);
  bands.Paint(draft);
  draft.Write();
  for (const TTable::TRow& row : doc.GetTable(table.First).Rows) {
    if (row.Row == table.Rows[static_cast<size_t>(moved.First)].Row) place.Start = {row.First, 0};
    if (row.Row == table.Rows[static_cast<size_t>(moved.Last)].Row) place.End = doc.GetParEndPos(row.Last);
  }
  return place;
}

int CountHeaderRows(TDocEditing& doc, int par) {
  if (par < 0 || par >= doc.Pars.Count() || !doc.IsInTable(par)) return 0;
  const auto& rows = doc.GetTable(par).Rows;
  const auto isOther = [](const TTable::TRow& row) { return !row.Row || !row.Row->HeaderRow; };
  // Only the unbroken run at the top counts: header, header, plain, header gives 2.
  return static_cast<int>(std::ranges::find_if(rows, isOther) - rows.begin());
}

void SetHeaderRows(TDocEditing& doc, int par, int count) {
  TRowFormats rows;
  for (TTableRow* row : doc.GetTableRows(par)) {
    rows.emplace_back(row, *row);
    // A count of 2 marks the first two rows and clears the rest; 0 clears them all.
    rows.back().second.HeaderRow = count-- > 0;
  }
  doc.FormatTableRows(par, std::move(rows));
}
