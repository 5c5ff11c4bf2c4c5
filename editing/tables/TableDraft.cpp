/*
 * Holds a table as rows of cells that can be added, removed, merged and exchanged, and then writes
 * the result back into the document. Rows are unpacked by Row when they are first needed, while
 * Format reads the others from their records; cells hold references to paragraphs, not their text.
 * The rows lie in two parts, rows_ and the reversed below_, so code that walks or cuts rows_
 * itself must call PartAt(RowCount()) before. Write mends merges and header rows, replaces as few
 * paragraphs as it can, and formats the remaining rows last, when their places in the document are
 * settled.
 */
#include "editing/tables/TableDraft.h"

#include <algorithm>
#include <map>
#include <optional>
#include <ranges>

#include "document/model/CellPadding.h"
#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/view/SymbolsInText.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/NewParagraphs.h"
#include "foundation/managers/Fonts.h"

namespace {

constexpr int32_t MergedRowHeight = 360;  // twips: no text of its own gives such a row a height

bool IsContinuation(const TTableCell& cell) { return cell.IsMergeContinuation(); }

// Changes to other rows may concern such a one: merges go through several, and the header rows are the first ones.
bool DependsOnOthers(const TRowFormat& row) {
  const auto merged = [](const TTableCell& cell) { return cell.VMerged || cell.VMergeFirst; };
  return row.HeaderRow || std::any_of(row.Cells.begin(), row.Cells.end(), merged);
}

// True when snapping would move none of the row's edges. WriteAsItIs leaves such a row alone if
// nothing else has changed it.
bool IsOnEdges(const TRowFormat& row, const TList<int32_t>& edges) {
  const auto isOn = [&](int32_t edge) { return SnapToColumnEdge(edge, edges) == edge; };
  return isOn(row.LeftEdge) &&
         std::all_of(row.Cells.begin(), row.Cells.end(), [&](const TTableCell& cell) { return isOn(cell.RightEdge); });
}

// Whether a row has the cells that its record tells of, and nothing else in front of its end.
bool IsRegular(const TTable& table, size_t row) {
  const bool last = row + 1 == table.Rows.size();
  const size_t end = last ? table.Cells.size() : static_cast<size_t>(table.Rows[row + 1].FirstCell);
  // The mark at the row's end is listed among the cells, hence the one less. With FirstCell 4 here
  // and 8 in the next row there are 8 - 1 - 4 = 3 cells, and entry 7 has to begin at the row's
  // last paragraph.
  const size_t cells = end - 1 - static_cast<size_t>(table.Rows[row].FirstCell);
  return cells == table.Rows[row].Row->Cells.size() && table.Cells[end - 1].First == table.Rows[row].Last;
}

// The mark with which a note or a header begins stays in front of all that it holds.
void KeepOpeningMarkFirst(TParList& pars) {
  for (int i = 1; i < pars.Count(); i++) {
    for (const TContentItem& item : pars[i]->Content) {
      const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      if (!field || (field->Kind != fkNote && field->Kind != fkHeaderFooter)) continue;
      // The mark goes into another paragraph than the one being walked, so item.Unit is still
      // right for the deletion. After that the walk can't go on, as its content has changed.
      pars[0]->Content.InsertTag(0, tkFieldBegin, item.Value);
      pars[i]->Content.Delete(item.Unit, TContent::TagUnits);
      return;
    }
  }
}

// That of the first or last character which doesn't stand out, as a raised figure or a box to tick does. The mark
// behind the text may look otherwise, and the slash of a fraction is slanted.
TCharFormat LookOfText(TPar& par, bool atEnd) {
  par.Normalize();
  TCharFormat format = DefaultCharFormat(), before = format;
  std::optional<TCharFormat> look;
  int32_t offset = 0;
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    if (item.Length() == 0) continue;
    // At the start the first fitting character settles it. At the end later ones replace it until
    // the paragraph's mark is reached, which counts only if nothing before it did.
    if (look && (!atEnd || offset == par.Length() - 1)) break;
    const bool isSign = IsSymbolFormat(format) || (item.IsText() && std::ranges::all_of(item.Text, IsRareSign));
    if (format[cpVertPos] == vpBaseline && !isSign) {
      look = format;
      // In a fraction the raised figure is passed over and the slash is taken, but with the slant
      // of the figure before it.
      if (before[cpVertPos] == vpSuperscript && item.IsText() && item.Text == u"/")
        (*look)[cpItalic] = before[cpItalic];
    }
    before = format;
    offset += item.Length();
  }
  return look ? *look : par.GetPlainFormat(0);
}

}  // namespace

// --- Rows

int TTableDraft::TRow::FindBoundary(int32_t x) const {
  // Boundaries are counted from the left edge: 0 is that edge, and c + 1 the right edge of cell c.
  // So the end of a row of three cells is 3, and -1 means that no edge is there.
  if (SameWidth(LeftEdge, x)) return 0;
  const int cell = FindColumn(x);
  return cell < 0 ? -1 : cell + 1;
}

// Edges are absolute places, so the cell at from gets wider or narrower, and those behind it only
// move.
void TTableDraft::TRow::MoveEdges(int from, int32_t by) {
  for (int c = from; c < CellCount(); c++) Cell(c).RightEdge += by;
}

// A row that begins at x or behind it moves as a whole. Otherwise the cell that reaches beyond x
// gets wider: with edges 0, 1000 and 2000, x = 1000 and a width of 500, only the last edge moves,
// to 2500.
void TTableDraft::TRow::MakeRoom(int32_t x, int32_t width) {
  if (WidthDiff(LeftEdge, x) >= 0) LeftEdge += width;
  for (TTableCell& cell : Cells) cell.RightEdge += WidthDiff(cell.RightEdge, x) > 0 ? width : 0;
}

void TTableDraft::TRow::InsertCell(int index, TTableCell cell, TText text, int32_t width) {
  // It comes in without any width, and MoveEdges then widens it and pushes the rest. Between right
  // edges 1000 and 2000, a cell of 500 gets 1500 and the next one 2500.
  cell.RightEdge = CellLeft(index);
  Cells.reserve(Cells.size() + 1);  // not twice as many: thousands of rows may each get one
  Texts.reserve(Texts.size() + 1);
  Cells.insert(Cells.begin() + index, cell);
  Texts.insert(Texts.begin() + index, std::move(text));
  MoveEdges(index, width);
}

void TTableDraft::TRow::RemoveCell(int index) {
  // While the cell still exists, it is narrowed to nothing, which draws those behind it to the
  // left.
  MoveEdges(index, -CellWidth(index));
  Cells.erase(Cells.begin() + index);
  Texts.erase(Texts.begin() + index);
}

TTableDraft::TRow TTableDraft::TRow::Blank() const {
  // Having no record marks the row as a new one: ListItems then asks for a new end of row that
  // looks like the one at EndPar.
  TRow row{TRowFormat(*this), {}, nullptr, EndPar};
  for (const TText& text : Texts) row.Texts.push_back(text.Blank());
  return row;
}

void TTableDraft::TRow::ClearMerges() {
  for (TTableCell& cell : Cells) cell.VMerged = cell.VMergeFirst = false;
}

// --- The whole

TTableDraft::TTableDraft(TDocEditing& doc, int par) : doc_(doc) {
  const TTable& table = GetFittedTable(doc, par);
  first_ = table.First;
  last_ = table.Last;
  const auto isWhole = [](const TTable::TRow& row) {
    return row.Row && !row.Row->Cells.empty() && row.First < row.Last;
  };
  // With a row that has no record, no cells or no text the draft stays without rows, though first_
  // and last_ are set.
  if (table.Rows.empty() || !std::all_of(table.Rows.begin(), table.Rows.end(), isWhole)) return;
  availableWidth_ = table.Rows[0].Row->AvailableWidth;
  targetWidth_ = table.Rows[0].Row->TargetWidth;
  rows_.reserve(table.Rows.size());
  for (const TTable::TRow& row : table.Rows) rows_.push_back({row, nullptr});
  for (int r = 0; r < RowCount(); r++) {
    // Format would otherwise tell of cells that don't agree with the paragraphs. Unpacking makes
    // both match.
    if (!IsRegular(table, static_cast<size_t>(r))) Row(r);
  }
}

TTableDraft::TRow& TTableDraft::Row(int index) {
  const auto at = static_cast<size_t>(index);
  TPlace& place = at < rows_.size() ? rows_[at] : below_[PlaceBelow(index)];
  if (place.Now) return *place.Now;
  const TTable::TRow& was = place.Was;
  // The row lives on the heap, so a reference to it stays valid while others are inserted or
  // PartAt shifts the places.
  place.Now = std::make_unique<TRow>(TRow{*was.Row, {}, was.Row, was.Last});
  TRow& row = *place.Now;
  for (int p = was.First; p < was.Last; p++) {
    // A file may have more cells than a row can hold: the last one takes their text.
    const bool begins = p == was.First || doc_.Pars[p - 1]->EndsWithMark(scCellEnd);
    if (begins && row.Texts.size() < row.Cells.size()) row.Texts.emplace_back();
    row.Texts.back().Pars.push_back({p});
  }
  // A record may also tell of more cells than there are paragraphs for; those without text are
  // dropped.
  row.Cells.resize(row.Texts.size());
  return row;
}

// Reads a row without unpacking it. A reference taken before Row unpacks the same row goes on
// showing the old record, not the changes in the draft.
const TRowFormat& TTableDraft::Format(int index) const {
  const auto at = static_cast<size_t>(index);
  const TPlace& place = at < rows_.size() ? rows_[at] : below_[PlaceBelow(index)];
  return place.Now ? static_cast<const TRowFormat&>(*place.Now) : *place.Was.Row;
}

std::vector<TTableDraft::TRow*> TTableDraft::AllRows() {
  std::vector<TRow*> rows;
  for (int r = 0; r < RowCount(); r++) rows.push_back(&Row(r));
  return rows;
}

// Afterwards rows_ holds the rows before this one, and below_ the others with the nearest at its
// end. With five rows, PartAt(3) leaves 0, 1, 2 in rows_ and 4, 3 in below_. Insertions at
// neighbouring places thus move few rows.
void TTableDraft::PartAt(int row) {
  for (; std::ssize(rows_) < row; below_.pop_back()) rows_.push_back(std::move(below_.back()));
  for (; std::ssize(rows_) > row; rows_.pop_back()) below_.push_back(std::move(rows_.back()));
}

// An empty row with the cells and looks of an existing one. It isn't inserted yet, so all indices
// here are those before the insertion. The row it is made from may change as well: it can lose its
// outer line to the new one.
TTableDraft::TRow TTableDraft::MakeRowBeside(int like, int before) {
  TRow made = Row(like).Blank();
  for (int c = 0; c < made.CellCount(); c++) {
    // The text of a continued cell is hidden, so the look comes from the cell where the merge
    // begins.
    if (const TCellRef origin = FindOrigin({like, c}); origin.Index >= 0) made.Text(c) = Text(origin).Blank();
  }
  const int last = RowCount() - 1;
  if (before > last) made.HeaderRow = false;  // what comes below the headings is their content
  // Merged cells may have the frame in all their rows.
  const auto lineOf = [&](TCellRef at, TBorderSide side) {
    const std::vector<TTableCell>& cells = Row(at.Row).Cells;
    const auto single = std::ranges::find(cells, false, &TTableCell::VMerged);
    return (Cell(at).VMerged && single != cells.end() ? *single : Cell(at)).Borders[side];
  };
  const auto moveFrame = [&](int edge, TBorderSide side, int beside, int opposite, TBorderSide oppositeSide) {
    if (like != edge || last == 0) return;
    const bool outermost = before == (side == sideTop ? 0 : last + 1);
    const TBorder frame = Cell({opposite, 0}).Borders[oppositeSide];
    for (int c = 0; c < made.CellCount(); c++) {
      const int next = FindInColumn({like, c}, beside);
      // A new row at the very edge keeps the frame, and the old one gets the inner line. A new row
      // further inside gets the inner line itself. With a thick frame and thin lines, a row above
      // the first is thick at its top, and the former first row becomes thin there.
      TBorder& border = (outermost ? Row(like) : made).Cell(c).Borders[side];
      // A frame has two ends; a line under the last row alone closes the table, too.
      if (next < 0 || (border != frame && frame.IsVisible())) continue;
      const TBorder between = lineOf({beside, next}, side);
      if (CompareBorderWeight(between, border) < 0) border = between;
    }
  };
  moveFrame(0, sideTop, 1, last, sideBottom);
  moveFrame(last, sideBottom, last - 1, 0, sideTop);
  return made;
}

void TTableDraft::AddRows(int like, int before, size_t count) {
  std::vector<std::pair<int, TRow>> rows;
  while (rows.size() < count) rows.emplace_back(before, MakeRowBeside(like, before)).second.ClearMerges();
  // The row made first has the frame, and the later ones copy a row that has lost it. InsertRows
  // puts each further row of the same place above the one before, so below the model the first
  // ends up lowest, as it should; above it the order must be turned round.
  if (before <= like) std::ranges::reverse(rows);
  InsertRows(std::move(rows));
}

// Each place counts in the table as it is after the insertions before it. Rows given for the same
// place end up in reverse order.
void TTableDraft::InsertRows(std::vector<std::pair<int, TRow>> rows) {
  for (auto& [before, row] : rows) {
    PartAt(before);
    below_.push_back({{}, std::make_unique<TRow>(std::move(row))});
  }
}

void TTableDraft::RemoveRowsWithoutCells() {
  PartAt(RowCount());
  std::erase_if(rows_, [](const TPlace& place) { return place.Now && place.Now->Cells.empty(); });
}

bool TTableDraft::IsEmpty(const TText& text) const {
  if (text.Pars.size() > 1) return false;
  // A paragraph that is yet to be made has no text.
  if (text.Pars[0].Kind != TParRef::Itself) return true;
  TPar& par = *doc_.Pars[text.Pars[0].Par];
  par.Normalize();
  return par.Length() == 1 && !par.Has(pfAnchoredShapes);
}

bool TTableDraft::ShowsMore(const TText& text) const {
  const TParRef& first = text.Pars[0];
  // An empty paragraph in a list still shows its number or sign.
  return !IsEmpty(text) || (first.Kind == TParRef::Itself && doc_.Pars[first.Par]->GetList());
}

bool TTableDraft::HasPictures(int row) {
  for (const TText& text : Row(row).Texts) {
    for (const TParRef& ref : text.Pars) {
      if (ref.Kind != TParRef::Itself) continue;
      doc_.Pars[ref.Par]->Normalize();
      if (doc_.Pars[ref.Par]->Has(pfInlineShapes | pfAnchoredShapes)) return true;
    }
  }
  return false;
}

// Both edges must agree, so a wider or narrower cell there is no match. Rows outside the table
// give -1, which lets callers ask for the one above the first or below the last.
int TTableDraft::FindInColumn(TCellRef at, int row) {
  if (row < 0 || row >= RowCount()) return -1;
  const int index = Row(row).FindColumn(Row(at.Row).CellRight(at.Index));
  return index >= 0 && SameWidth(Row(row).CellLeft(index), Row(at.Row).CellLeft(at.Index)) ? index : -1;
}

// The index of the answer is -1 when the column breaks off before a beginning is found, so it must
// be checked before use.
TCellRef TTableDraft::FindOrigin(TCellRef at) {
  while (at.Index >= 0 && Cell(at).IsMergeContinuation()) at = {at.Row - 1, FindInColumn(at, at.Row - 1)};
  return at;
}

std::vector<TCellRef> TTableDraft::GetSpan(TCellRef top) {
  std::vector<TCellRef> span{top};
  for (int row = top.Row + 1; Cell(top).VMerged; row++) {
    const TCellRef below{row, FindInColumn(top, row)};
    if (below.Index < 0 || !Cell(below).IsMergeContinuation()) break;
    span.push_back(below);
  }
  return span;
}

void TTableDraft::ExchangeCells(TCellRef a, TCellRef b) {
  std::swap(Cell(a), Cell(b));
  // The edges are exchanged back: they belong to the places, not to what stands there.
  std::swap(Cell(a).RightEdge, Cell(b).RightEdge);
  std::swap(Text(a), Text(b));
}

// For rows that are about to leave the place above last + 1. A merged cell that begins in them and
// goes on below hands its text and its beginning to the cell in row last + 1; what stays behind is
// a continuation.
void TTableDraft::PassMergesOn(int first, int last) {
  for (int r = first; r <= last; r++) {
    for (int c = 0; c < Row(r).CellCount(); c++) {
      const TCellRef origin{r, c};
      if (!Cell(origin).VMergeFirst) continue;
      const std::vector<TCellRef> span = GetSpan(origin);
      const auto heir = std::ranges::find(span, last + 1, &TCellRef::Row);
      if (heir == span.end()) continue;
      ExchangeCells(origin, *heir);
    }
  }
}

std::u16string TTableDraft::GetText(const TText& text) const {
  std::u16string all;
  for (const TParRef& par : text.Pars) {
    const std::u16string own = par.Kind == TParRef::Itself ? doc_.Pars[par.Par]->GetText() : u"\r";
    // The last character is left out and replaced, so that ends of cells and of paragraphs compare
    // as equal.
    all.append(own, 0, own.size() - 1).append(u"\r");
  }
  return all;
}

// False when a merged cell that goes on below these rows, and the next ones that will go, would be cut by them.
bool TTableDraft::JoinMerges(int first, int count, int replaced, bool tryOnly) {
  const int below = first + count;
  for (int c = 0; first > 0 && below < RowCount() && c < Row(below).CellCount(); c++) {
    if (!Cell({below, c}).IsMergeContinuation()) continue;
    const TCellRef origin = FindOrigin({first - 1, FindInColumn({below, c}, first - 1)});
    if (origin.Index < 0 || !Cell(origin).VMerged) continue;
    // A merge can run through the new rows if each has a cell of the same edges that shows
    // nothing, or just the text of the merged cell.
    const bool fits = std::ranges::all_of(std::views::iota(first, below), [&](int r) {
      const TCellRef at{r, FindInColumn({below, c}, r)};
      return at.Index >= 0 && (!ShowsMore(Text(at)) || GetText(Text(at)) == GetText(Text(origin)));
    });
    const TCellRef next{below + replaced, FindInColumn({below, c}, below + replaced)};
    // Where it can't, the merge may still end here, if the rows being replaced are the last it
    // had. With tryOnly this is found out before anything is changed.
    if (!fits && (replaced == 0 || (next.Index >= 0 && Cell(next).IsMergeContinuation()))) return false;
    for (int r = first; fits && !tryOnly && r < below; r++) {
      const TCellRef at{r, FindInColumn({below, c}, r)};
      Cell(at).VMerged = true;
      Cell(at).VMergeFirst = false;
      Text(at) = Text(at).Blank();
    }
  }
  return true;
}

void TTableDraft::JoinMergesOf(int row, int first, int count) {
  if (std::ranges::all_of(Format(row).Cells, &TTableCell::VMerged)) return;  // they would show nothing
  for (int c = 0; c < Row(row).CellCount(); c++) {
    const auto isFree = [&](int r) {
      const TCellRef at{r, FindInColumn({row, c}, r)};
      return at.Index >= 0 && IsEmpty(Text(at));
    };
    if (Cell({row, c}).VMerged && std::ranges::all_of(std::views::iota(first, first + count), isFree))
      JoinMerge({row, c}, first, count);
  }
}

// Each of the rows must have a cell of the same edges, as the answers of FindInColumn are used
// unchecked; JoinMergesOf makes sure of that.
void TTableDraft::JoinMerge(TCellRef beside, int first, int count) {
  TTableCell& cell = Cell(beside);
  if (!cell.VMerged) cell.VMerged = cell.VMergeFirst = true;
  for (int r = first; r < first + count; r++) {
    const TCellRef at{r, FindInColumn(beside, r)};
    Cell(at).VMerged = true;
    Cell(at).VMergeFirst = false;
    Text(at) = Text(at).Blank();
  }
  // The text of a merge stands in its top cell. If the new rows came above it, their first one
  // takes over that part.
  if (beside.Row > first && cell.VMergeFirst) ExchangeCells(beside, {first, FindInColumn(beside, first)});
}

// To be called when rows have been inserted at first and the replaced ones are still below them.
// The answer is where the rows stand now, which may be further down than asked for.
int TTableDraft::SettleRows(int first, int count, int replaced) {
  // What continued a merged cell elsewhere begins one here.
  for (int r = first; r < first + count; r++) {
    for (int c = 0; c < Row(r).CellCount(); c++) {
      const TCellRef above{r - 1, r > first ? FindInColumn({r, c}, r - 1) : -1};
      if (Cell({r, c}).IsMergeContinuation() && (above.Index < 0 || !Cell(above).VMerged))
        Cell({r, c}).VMergeFirst = true;
    }
  }
  int replacedBelow = replaced;
  // As long as the rows would cut a merge, the row below them goes above them. With first = 2 and
  // count = 2, row 4 becomes row 2 and the new ones are 3 and 4. At the end of the table nothing
  // can be cut, so this stops.
  for (; !JoinMerges(first, count, replacedBelow, true); first++, replacedBelow = std::max(0, replacedBelow - 1)) {
    PartAt(RowCount());
    const auto begin = rows_.begin() + first;
    std::rotate(begin, begin + count, begin + count + 1);
  }
  JoinMerges(first, count, replacedBelow, false);
  // Among header rows, and in the place of one, they are such. A table with its own above another one has them already.
  const auto isHeader = [&](int row) { return row < RowCount() && Format(row).HeaderRow; };
  const bool amongHeaders = !isHeader(first) && isHeader(first + count + replaced);
  for (int r = first; r < first + count; r++) {
    if (amongHeaders || (r < first + replaced && isHeader(r + count))) Row(r).HeaderRow = true;
  }
  // The row that was the first has the line of the others again, where a new one brings the same frame.
  for (int c = 0; first == 0 && count + 1 < RowCount() && c < Row(count).CellCount(); c++) {
    const TCellRef top{0, FindInColumn({count, c}, 0)}, next{count + 1, FindInColumn({count, c}, count + 1)};
    if (top.Index < 0 || next.Index < 0) continue;
    TBorder& line = Cell({count, c}).Borders[sideTop];
    const TBorder& between = Cell(next).Borders[sideTop];
    if (line == Cell(top).Borders[sideTop] && CompareBorderWeight(between, line) < 0) line = between;
  }
  return first;
}

// The rows first to lower - 1 and those from lower to last change places. Header rows and the
// outer lines of the table belong to places, so they don't move along.
void TTableDraft::ExchangeRows(int first, int lower, int last) {
  // Before the rotation, while each merge is still in one piece: the lower rows will be on top,
  // and must bring its text.
  PassMergesOn(first, lower - 1);
  PartAt(RowCount());
  std::vector<bool> headers;
  for (int r = first; r <= last; r++) headers.push_back(Format(r).HeaderRow);
  std::rotate(rows_.begin() + first, rows_.begin() + lower, rows_.begin() + last + 1);
  for (int r = first; r <= last; r++) {
    if (const bool header = headers[static_cast<size_t>(r - first)]; header != Format(r).HeaderRow)
      Row(r).HeaderRow = header;
  }
  const auto exchangeLines = [&](int edge, int former, TBorderSide side) {
    for (int c = 0; c < Row(edge).CellCount(); c++) {
      const int other = FindInColumn({edge, c}, former);
      if (other >= 0) std::swap(Cell({edge, c}).Borders[side], Cell({former, other}).Borders[side]);
    }
  };
  // Where the former first row is now. With first = 0, lower = 2 and last = 4 three rows have gone
  // up, so it is 3, and the former last row is right above it at 2.
  const int seam = first + last - lower + 1;
  if (first == 0) exchangeLines(0, seam, sideTop);
  if (last == RowCount() - 1) exchangeLines(last, seam - 1, sideBottom);
}

// A cell continues a merge only when it is empty and has one above it; any other begins its own.
void TTableDraft::MendContinuations(int r) {
  TRow& row = Row(r);
  for (int c = 0; c < row.CellCount(); c++) {
    TTableCell& cell = row.Cell(c);
    // The line under the whole merge is that of its lowest cell. The continuations copy their
    // lines from above, so the first one must have it before they are mended.
    if (cell.VMergeFirst && cell.VMerged) cell.Borders[sideBottom] = Cell(GetSpan({r, c}).back()).Borders[sideBottom];
    if (!cell.IsMergeContinuation()) continue;
    const TCellRef above{r - 1, FindInColumn({r, c}, r - 1)};
    if (IsEmpty(row.Text(c)) && above.Index >= 0 && Cell(above).VMerged) {
      cell.Borders = Cell(above).Borders;
      // Edges that differ by a hair could be snapped apart.
      cell.RightEdge = Cell(above).RightEdge;
      (c == 0 ? row.LeftEdge : row.Cell(c - 1).RightEdge) = Row(above.Row).CellLeft(above.Index);
      // Other programs would count it.
      if (const int par = row.Text(c).Pars.front().Par; doc_.Pars[par]->GetList())
        row.Text(c).Pars = {{par, TParRef::Unlisted}};
    } else {
      cell.VMergeFirst = true;
    }
  }
}

// Needs all rows in rows_. The answer tells whether rows have vanished because they held nothing
// but empty continuations.
bool TTableDraft::Normalize() {
  for (int r = 0; r < RowCount(); r++) {
    // They must be unpacked first, as the following steps look for merges only in unpacked rows.
    if (IsAsItWas(r) && DependsOnOthers(Format(r))) Row(r);
  }
  const size_t gone = std::erase_if(rows_, [&](const TPlace& place) {
    const TRow* row = place.Now.get();
    return row && std::all_of(row->Cells.begin(), row->Cells.end(), IsContinuation) &&
           std::all_of(row->Texts.begin(), row->Texts.end(), [&](const TText& text) { return IsEmpty(text); });
  });
  for (int r = 0; r < RowCount(); r++) {
    if (IsAsItWas(r) && Format(r).CellPadding == Format(0).CellPadding) continue;
    TRow& row = Row(r);
    TakeCellPadding(row, Format(0));
    const auto merged = [](const TTableCell& cell) { return cell.VMerged; };
    if (row.Height == 0 && std::all_of(row.Cells.begin(), row.Cells.end(), merged)) row.Height = MergedRowHeight;
    MendContinuations(r);
    // Header rows must follow each other from the first one on. Going downwards, one row that
    // isn't such ends them for all below.
    if (r > 0) row.HeaderRow = row.HeaderRow && Format(r - 1).HeaderRow;
  }
  for (int r = 0; r < RowCount(); r++) {
    for (int c = 0; !IsAsItWas(r) && c < Row(r).CellCount(); c++) {
      TTableCell& cell = Row(r).Cell(c);
      // A merge of one cell is none. This waits for a pass of its own, since mending the rows
      // below can still end a merge.
      if (cell.VMergeFirst && GetSpan({r, c}).size() == 1) cell.VMerged = cell.VMergeFirst = false;
    }
  }
  return gone > 0;
}

// --- Back into the document

// One paragraph of the table as it is to be.
struct TTableDraft::TItem : TParRef {
  bool EndsCell = false;
  const TRow* EndsRow = nullptr;

  bool IsPar(const TDocEditing& doc, int par) const {
    // The end counts as well: a paragraph that becomes the last of its cell, or no longer is, has
    // to be written anew.
    return Kind == Itself && Par == par && EndsCell == doc.Pars[par]->EndsWithMark(scCellEnd);
  }
};

std::vector<TTableDraft::TItem> TTableDraft::ListItems(const TPlace& place) {
  std::vector<TItem> items;
  if (!place.Now) {
    for (int par = place.Was.First; par <= place.Was.Last; par++)
      items.push_back({{par}, doc_.Pars[par]->EndsWithMark(scCellEnd)});
    return items;
  }
  const TRow& row = *place.Now;
  for (const TText& text : row.Texts) {
    // The addresses are compared, as only the last paragraph of a text ends the cell.
    for (const TParRef& par : text.Pars) items.push_back({par, &par == &text.Pars.back()});
  }
  items.push_back({{row.EndPar, row.Record ? TParRef::Itself : TParRef::LikeStart}, false, &row});
  return items;
}

// What takes the place of the paragraphs first to last: all others stay as they are.
std::vector<TTableDraft::TItem> TTableDraft::ListChanges(int& first, int& last) {
  const auto stays = [&](const TPlace& row) {
    if (!row.Now || !row.Was.Row) return !row.Now;
    int par = row.Was.First;
    const std::vector<TItem> items = ListItems(row);
    return std::ssize(items) == row.Was.Last + 1 - par &&
           std::all_of(items.begin(), items.end(), [&](const TItem& item) { return item.IsPar(doc_, par++); });
  };
  auto row = rows_.begin(), endRow = rows_.end();
  for (first = first_; row != endRow && row->Was.First == first && stays(*row); ++row) first = row->Was.Last + 1;
  for (last = last_; row != endRow && endRow[-1].Was.Last == last && stays(endRow[-1]); --endRow)
    last = endRow[-1].Was.First - 1;
  std::vector<TItem> items;
  items.reserve(static_cast<size_t>(last - first + 1 + (endRow - row)));
  for (; row != endRow; ++row) std::ranges::copy(ListItems(*row), std::back_inserter(items));
  auto from = items.begin(), to = items.end();
  while (from != to && from->IsPar(doc_, first)) ++from, first++;
  while (from != to && first <= last && to[-1].IsPar(doc_, last)) --to, last--;
  items.erase(to, items.end());
  items.erase(items.begin(), from);
  return items;
}

// What takes the place of the document's paragraphs first to last.
TParList TTableDraft::MakePars(std::span<const TItem> items, int first, int last) {
  TParList pars;
  std::map<int, TPar*> copies;
  for (const TItem& item : items) {
    TPar& source = *doc_.Pars[item.Par];
    if (item.Kind == TParRef::Itself) {
      pars.InsertList(pars.Count(), CopyPars(doc_, item.Par, item.Par));
      // Remembers which old paragraphs live on as copies. Those missing here are the ones whose
      // field marks may be lost.
      copies[item.Par] = pars.Last();
    } else {
      TTableRow* record = nullptr;
      if (item.EndsRow) {
        record = doc_.TableRows.Add(std::make_unique<TTableRow>(*item.EndsRow));
        record->AvailableWidth = availableWidth_;
        record->TargetWidth = targetWidth_;
      }
      TParFormat format = source.Format;
      if (item.Kind == TParRef::Unlisted) OverrideParProps(format, {{ppList, 0}, {ppListLevel, 0}});
      AddCellPar(doc_, pars, format, LookOfText(source, item.Kind == TParRef::LikeEnd), record);
    }
    // A paragraph can change its place in the cell: the last one needs the mark of a cell's end,
    // any other that of a paragraph. Ends of rows keep their own.
    if (!item.EndsRow && item.EndsCell != pars.Last()->EndsWithMark(scCellEnd)) {
      if (item.EndsCell)
        SetEndMark(*pars.Last(), tkCellEnd, 0);
      else
        SetEndMark(*pars.Last(), tkChar, scParEnd);
    }
  }

  // A field that loses only one of its marks gets it back where the text goes on.
  std::vector<std::pair<int, TContentItem>> lost;
  std::map<uint32_t, int> lostOfField;
  for (int par = last; par >= first; par--) {
    if (copies.contains(par)) continue;
    const auto at = static_cast<ptrdiff_t>(lost.size());
    for (const TContentItem& item : doc_.Pars[par]->Content) {
      if (!item.IsField()) continue;
      // This gathers the marks backwards, because each is inserted at the very front below. A and
      // B of one paragraph and C of the next are listed as C, B, A, and come out as A, B, C again.
      lost.insert(lost.begin() + at, {par, item});
      lostOfField[item.Value]++;
    }
  }
  for (const auto& [par, mark] : lost) {
    // The next paragraph that stays, in the old order, takes the mark. Ends of rows are passed
    // over, as they hold no text.
    auto next = copies.upper_bound(par);
    while (next != copies.end() && next->second->EndsWithMark(scRowEnd)) ++next;
    if (lostOfField[mark.Value] == 1 && next != copies.end()) next->second->Content.InsertTag(0, mark.Kind, mark.Value);
  }
  KeepOpeningMarkFirst(pars);
  return pars;
}

// Where none moves, the paragraphs that stay are let alone, and others come and go between them. False when there is
// more to do: those that go leave marks of fields behind, and a note or a header begins with a mark of its own.
bool TTableDraft::ExchangeBetween(std::span<const TItem> items, int first, int last) {
  struct TGap {
    int Par, Count;
    std::span<const TItem> Items;
  };
  if (doc_.GetStory(first_) != stMainText) return false;
  std::vector<TGap> gaps;
  for (size_t from = 0, to = 0; from <= items.size(); from = ++to) {
    while (to < items.size() && items[to].Kind != TParRef::Itself) to++;
    // Up to the next paragraph that stays there is a gap. With paragraphs 14 to 16 and the items
    // new, 15, new, there are two: one in place of 14 and one in place of 16. A paragraph that
    // comes before its turn has moved, and this way is not open.
    const int next = to < items.size() ? items[to].Par : last + 1;
    if (next < first || (to < items.size() && !items[to].IsPar(doc_, next))) return false;
    for (int par = first; par < next; par++) {
      if (!doc_.Pars[par]->Content.FieldTags().empty()) return false;
    }
    if (to > from || next > first) gaps.push_back({first, next - first, items.subspan(from, to - from)});
    first = next + 1;
  }

  std::vector<TParList> pars;
  // All are made before anything is replaced, since the items name their models by the old
  // numbers. The empty range 0 to -1 says that no field marks need rescuing.
  for (const TGap& gap : gaps) pars.push_back(MakePars(gap.Items, 0, -1));
  if (gaps.empty()) return true;
  doc_.InvalidateFromPar(std::max(gaps.front().Par - 1, doc_.GetStoryStart(stMainText)));
  const TFlagScope invalidated(doc_, {sfNoInvalidate});
  // From the last gap to the first, so that the numbers of those still to come stay right.
  for (; !gaps.empty(); gaps.pop_back(), pars.pop_back())
    doc_.ReplacePars(gaps.back().Par, gaps.back().Count, std::move(pars.back()), stMainText);
  return true;
}

void TTableDraft::WriteText() {
  int first, last;
  std::vector<TItem> items = ListChanges(first, last);
  if (items.empty() && first > last) return;
  if (!ExchangeBetween(items, first, last)) {
    // The text that follows is written too: it takes the marks that lose their place.
    const int storyEnd = doc_.GetStoryEnd(doc_.GetStory(first_));
    // Goes on past ends of rows, which can't take the marks, to the first paragraph that can, or
    // to the end of the story. It is added to the items too, so the counts used below still agree.
    for (bool rowEnd = true; rowEnd && last < storyEnd;) {
      last++;
      items.push_back({{last}, doc_.Pars[last]->EndsWithMark(scCellEnd)});
      rowEnd = doc_.IsRowEnd(last);
    }
    doc_.ReplaceWithCopies(first, last, MakePars(items, first, last));
  }

  // Behind the change a position moves by the difference in number: with first 14, last 13 and
  // four items, paragraph 15 becomes 19. Within it, the position follows its paragraph; if that is
  // gone, it goes to the start of the change.
  const auto follow = [&](TDocPos& pos) {
    const auto found = std::find_if(items.begin(), items.end(),
                                    [&](const TItem& item) { return item.Par == pos.Par && item.Kind == item.Itself; });
    if (pos.Par > last) {
      pos.Par += static_cast<int>(items.size()) - (last - first + 1);
    } else if (pos.Par >= first) {
      pos = found == items.end() ? TDocPos{first, 0}
                                 : TDocPos{first + static_cast<int>(found - items.begin()), pos.Offset};
    }
  };
  follow(doc_.Caret);
  follow(doc_.GetPostActions().Caret);
  doc_.GetPostActions().Selection.Reset();
}

bool TTableDraft::Write() {
  PartAt(RowCount());
  const bool deleted = Normalize();
  WriteAsItIs();
  return deleted;
}

// Leaves out the mending of merges and header rows. If no rows are left, the text is removed and
// there is nothing to format.
void TTableDraft::WriteAsItIs() {
  PartAt(RowCount());
  WriteText();
  if (rows_.empty()) return;
  // Edges that differ by a hair become one, wherever they are.
  const TList<int32_t> edges = doc_.GetColumnEdges(doc_.GetTableRows(first_), true);
  TRowFormats formats;
  formats.reserve(rows_.size());
  for (int r = 0; r < RowCount(); r++) {
    TTableRow* record = rows_[static_cast<size_t>(r)].Was.Row;
    // New rows have no old record and got their format with their paragraphs. Of the others, only
    // changed ones and those with an edge off the common ones are formatted.
    if (record && (!IsAsItWas(r) || !IsOnEdges(*record, edges))) formats.emplace_back(record, Format(r));
  }
  doc_.FormatTableRows(first_, std::move(formats));
}

void TTableDraft::WriteAndGo(bool select) {
  if (doc_.StateFlags[sfTableRestructuring])
    WriteAsItIs();
  else
    Write();
  TCompoundFragment marked;
  // Counts paragraphs as they stand after writing, since the old numbers no longer hold. An
  // untouched row from 10 to 13 adds 3, and the step at the end of the loop passes its mark, so
  // the next row begins at 14.
  int par = first_;
  for (const auto& [was, row] : rows_) {
    if (!row) par += was.Last - was.First;
    for (int c = 0; row && c < row->CellCount(); c++) {
      const int next = par + static_cast<int>(row->Text(c).Pars.size());
      if (row->Text(c).Marked && !row->Cell(c).IsMergeContinuation())
        marked.Gather({{par, 0}, doc_.GetParEndPos(next - 1)});
      par = next;
    }
    par++;
  }
  // With nothing marked, the caret stays where WriteText has taken it.
  if (!marked.IsCaretOnly()) doc_.Caret = marked[0].Start;
  doc_.GetPostActions().Caret = doc_.Caret;
  doc_.GetPostActions().Selection = select ? marked : TCompoundFragment();
}
