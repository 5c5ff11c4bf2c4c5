/*
 * Fills the selected cells of a table with pasted content, either copied cells or loose
 * paragraphs. Both ways split the content into lines and let GetCellsFor choose the cells that
 * take them, which may also drop lines from the caller's list. Pieces are then paired with cells,
 * through MatchPieces for copied cells and in plain sequence for paragraphs. The pairs go to
 * FillCells in one call as fills that point into the caller's lists, so those lists must stay
 * unchanged until it returns. The looks of copied cells travel apart from their text, as row
 * formats applied afterwards.
 */
#include "formats/paste/FilledSelection.h"

#include <algorithm>
#include <numeric>

#include "document/model/CellPadding.h"
#include "document/view/SelectionQueries.h"
#include "editing/tables/TableSelection.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/CopiedCells.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/Paster.h"

namespace {

// The length counts the mark that ends the paragraph, so a blank one may still have length 1. An
// empty list item counts as content.
bool IsBlank(const TPar& par) { return par.Length() < 2 && par.GetLastChar() < u' ' && !par.GetList(); }

// What is pasted is repeated where it fills the selected cells evenly. Seven values in eight cells leave the last one.
size_t CountFilled(size_t cells, size_t pieces) { return cells % pieces == 0 ? cells : std::min(cells, pieces); }

// The selected cells that take these lines. Titles, which go on beyond the selected columns, stay as they are: blank
// lines that come upon them are left out. Only what has text for the titles too replaces them.
template <class TLine>
std::vector<TTable::TCell> GetCellsFor(TDocFiles& doc, std::vector<TLine>& lines, const std::vector<bool>& blank) {
  const std::vector<TTable::TCell> cells = GetOpenCells(doc);
  const auto columns = GetSelectedColumns(doc);
  std::vector<TTable::TCell> own;
  std::vector<bool> titles;  // by selected row
  for (size_t i = 0; i < cells.size(); i++) {
    const TRowFormat& row = *doc.GetTableRow(cells[i].First);
    const int32_t left = row.CellLeft(cells[i].Index), right = row.CellRight(cells[i].Index);
    // A cell is a title here if it overlaps a selected column and also sticks out of it on either
    // side. A row stays marked as a title row until one of its cells proves not to be.
    const bool across = std::ranges::any_of(columns, [&](const auto& column) {
      return WidthDiff(left, column.second) < 0 && WidthDiff(right, column.first) > 0 &&
             (WidthDiff(left, column.first) < 0 || WidthDiff(right, column.second) > 0);
    });
    if (i == 0 || cells[i].Row != cells[i - 1].Row) titles.push_back(true);
    if (across) continue;
    titles.back() = false;
    own.push_back(cells[i]);
  }
  if (own.empty() || own.size() == cells.size()) return cells;

  const auto rows = static_cast<size_t>(std::ranges::count(titles, false));
  const auto firstOwn = static_cast<size_t>(std::ranges::find(titles, false) - titles.begin());
  // Slides the lines down over the selected rows until each title row they cover meets a blank
  // line. They must reach the first row that is no title. With rows title, own, own, the lines
  // blank, A, B fit at 0 and lose the blank one, while A, B fit at 1.
  for (size_t first = 0; first <= firstOwn && first + lines.size() <= titles.size(); first++) {
    std::vector<TLine> kept;
    bool fits = first + lines.size() > firstOwn;
    for (size_t i = 0; i < lines.size(); i++) fits &= !titles[first + i] || (i < blank.size() && blank[i]);
    if (!fits) continue;
    for (size_t i = 0; i < lines.size(); i++) {
      if (!titles[first + i]) kept.push_back(std::move(lines[i]));
    }
    lines = std::move(kept);
    return own;
  }
  // No position fits, for example A, B upon the rows own, title, own. Two lines are enough for the
  // two own rows and go round the title; a third would need its place, so all cells are given.
  return lines.size() <= rows ? own : cells;
}

size_t IndexOf(const TTable& table, const TTable::TCell& cell) {
  return static_cast<size_t>(table.Rows[static_cast<size_t>(cell.Row)].FirstCell + cell.Index);
}

constexpr int BesideTitle = -2;  // in a row that has fewer pieces than others: nothing is left there

// Which piece each selected cell takes, -1 for none. Several rows of several cells stay rows.
std::vector<int> MatchPieces(const std::vector<TTable::TCell>& cells, const std::vector<int>& columns) {
  std::vector<std::pair<int, int>> places;  // row and column within the selection
  int height = 0, width = 0;
  for (size_t i = 0; i < cells.size(); i++) {
    const bool begins = i == 0 || cells[i].Row != cells[i - 1].Row;
    if (begins) height++;
    places.emplace_back(height - 1, begins ? 0 : places.back().second + 1);
    width = std::max(width, places.back().second + 1);
  }
  const int rows = static_cast<int>(columns.size()), widest = std::ranges::max(columns);
  const int pieces = std::accumulate(columns.begin(), columns.end(), 0);
  const bool evenly = height % rows == 0 && width % widest == 0;
  // A single copied column keeps its rows only if the selection is at least as high. Three cells
  // copied from a column thus run along one selected row of three, one after the other.
  const bool inRows = rows > 1 && width > 1 && (widest > 1 || height >= rows);
  const size_t filled = CountFilled(cells.size(), static_cast<size_t>(pieces));
  std::vector<int> matches;
  // With one piece in the first copied row and three in the second, columns is {1, 3}. A selection
  // of two rows by three gets 0, -2, -2 and 1, 2, 3. One of four rows by six repeats that pattern;
  // one of three by three takes it once and leaves its last row at -1.
  for (size_t i = 0; i < cells.size(); i++) {
    auto [row, column] = places[i];
    if (inRows && evenly) {
      row %= rows;
      column %= widest;
    }
    if (!inRows)
      matches.push_back(i < filled ? static_cast<int>(i) % pieces : -1);
    else if (row < rows && column < columns[static_cast<size_t>(row)])
      matches.push_back(std::accumulate(columns.begin(), columns.begin() + row, column));
    else
      matches.push_back(row < rows && column < widest ? BesideTitle : -1);
  }
  return matches;
}

}  // namespace

std::vector<TTable::TCell> GetOpenCells(TDocFiles& doc) {
  std::vector<TTable::TCell> cells;
  for (const int index : GetSelectedCells(doc)) {
    const TTable::TCell& cell = doc.GetTable(GetFirstSelectedPar(doc)).Cells[static_cast<size_t>(index)];
    if (!cell.Continuation) cells.push_back(cell);
  }
  return cells;
}

void FillSelectedWithCells(TDocFiles& doc, TPastedContent& content, TPaster& paster) {
  const TGrid copied = CopiedGrid(content);
  const bool isBlock = copied.Rows > 1 && copied.Columns > 1;
  std::vector<std::pair<TTableCell, TCellText>> pieces;
  const std::vector<bool> blank = FindBlankRows(content);
  std::vector<TCopiedRow> rows = CopiedRows(doc, content);
  std::vector<TTable::TCell> cells = GetCellsFor(doc, rows, blank);
  std::vector<int> columns;
  for (TCopiedRow& row : rows) {
    const size_t before = pieces.size();
    // Comes before the cells of row.Format are copied into pieces, as later changes to it would
    // not reach them.
    if (!cells.empty()) JoinCellPadding(row.Format, *doc.GetTableRow(cells[0].First), cells[0].Index);
    for (size_t c = 0; c < row.Cells.size(); c++) {
      const TTableCell& look = row.Format.Cells[c];  // a line of cells comes without those that a merge hides
      if (isBlock || !look.IsMergeContinuation()) pieces.emplace_back(look, std::move(row.Cells[c]));
    }
    columns.push_back(static_cast<int>(pieces.size() - before));
  }
  // MatchPieces takes the maximum of columns and divides by it, so it needs at least one piece.
  if (pieces.empty()) return;
  // GetCellsFor compares lines with rows and doesn't see how wide they are. Two rows of three
  // pieces may have got only four own cells; then the titles are taken too.
  if (pieces.size() > cells.size()) cells = GetOpenCells(doc);
  const std::vector<int> matches = MatchPieces(cells, columns);
  const int table = doc.GetTable(GetFirstSelectedPar(doc)).First;
  const std::set<int> numbers = FindColumnsOfNumbers(doc, doc.GetTable(table));
  TRowFormats formats;
  std::vector<TFill> fills;
  const TCellText nothing;
  for (size_t i = 0; i < cells.size(); i++) {
    const size_t place = IndexOf(doc.GetTable(table), cells[i]);
    if (matches[i] == BesideTitle) fills.push_back({place, &nothing});
    if (matches[i] < 0) continue;
    auto& [from, text] = pieces[static_cast<size_t>(matches[i])];
    // A copy, because the same piece can fill several cells whose merges differ.
    TTableCell look = from;
    TTableRow* row = doc.GetTableRow(cells[i].First);
    // One entry per row collects the changes to all its cells. This relies on the cells of a row
    // standing together in the list.
    if (formats.empty() || formats.back().first != row) formats.emplace_back(row, *row);
    TTableCell& cell = formats.back().second.Cells[static_cast<size_t>(cells[i].Index)];
    look.VMerged = cell.VMerged;  // merges belong to the grid, not to what fills it
    look.VMergeFirst = cell.VMergeFirst;
    if (!content.Filling) TakeLook(cell, look);
    text.Replaces = true;
    fills.push_back({place, &text, !content.Filling, !numbers.contains(cells[i].Index)});
  }
  FillCells(doc, content, paster, table, std::move(fills));
  doc.FormatTableRows(table, std::move(formats));
}

// Values that are separated by tabs, as a spreadsheet gives them, count one by one.
void FillSelectedWithParagraphs(TDocFiles& doc, TPastedContent& content, TPaster& paster) {
  // Asked before tabs are turned into paragraph ends below, which changes the document it looks
  // at.
  const bool areWords = content.Text.Doc && AreWords(content.Describe(*content.Text.Doc), {});
  if (content.Text.Doc) {
    const TFragment all = content.Text.Doc->GetMainTextRange();
    bool tabs = true;
    for (int par = 0; par <= all.End.Par; par++)
      tabs &= content.Text.Doc->Pars[par]->GetText().find(scTab) != std::u16string::npos;
    for (int par = all.End.Par; tabs && par >= 0; par--) {
      const std::u16string text = content.Text.Doc->Pars[par]->GetText();
      // Goes backwards through paragraphs and characters, because each replacement splits a
      // paragraph and shifts what is behind it. In "a\tb\tc" the tab at 3 goes first, so the one
      // at 1 is still where the copied text says.
      for (int32_t at = static_cast<int32_t>(text.size()); at-- > 0;) {
        if (text[static_cast<size_t>(at)] == scTab) content.Text.Doc->ReplaceText(MakeCharFragment(par, at), u"\r");
      }
    }
    // The serialized data was made before the split and would still hold the tabs.
    if (tabs) content.Data.Data = content.Piece(content.Text.Doc->GetMainTextRange()).Data;
  } else if (const std::vector<TPasteData> lines = content.Paragraphs();
             std::all_of(lines.begin(), lines.end(),
                         [](auto& line) { return line.Text.find(u'\t') != std::u16string::npos; })) {
    std::replace(content.Data.Text.begin(), content.Data.Text.end(), u'\t', u'\r');
  }
  // Pieces that hold tables are read one by one, as their text alone can go into cells.
  const bool areRead = !content.Text.Doc || content.Text.Doc->TableRows.Count() > 0;
  const auto listTexts = [&](size_t most) {
    std::vector<TCellText> texts;
    if (areRead) {
      for (const TPasteData& piece : content.Paragraphs(most)) texts.push_back({.Data = piece, .AreWords = areWords});
      return texts;
    }
    for (const TParBlock& place : content.PlacesOfParagraphs(most)) {
      // A paragraph without a ground of its own falls back to that of the whole content.
      const TDocColor ground = GetGround(*content.Text.Doc, place.First);
      texts.push_back({.From = place,
                       .Ground = ground == PaperGround ? content.Ground : ground,
                       .Replaces = true,
                       .AreWords = areWords});
    }
    return texts;
  };
  std::vector<TCellText> texts = listTexts(SIZE_MAX);
  std::vector<bool> blank;
  for (const TCellText& text : texts)
    blank.push_back(text.From ? IsBlank(*content.Text.Doc->Pars[text.From->First])
                              : text.Data.Text.empty() && text.Data.Data.empty());
  // Each paragraph counts as a line of its own here, so it is weighed against one selected row.
  // The list must be complete at this point, as its length decides whether titles are replaced.
  const std::vector<TTable::TCell> cells = GetCellsFor(doc, texts, blank);
  // Blank lines that were dropped don't come back through this second listing: after dropping, at
  // most one text is left for each row that has own cells, so there are never more texts than
  // cells.
  if (texts.size() > cells.size()) texts = listTexts(cells.size());
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  std::vector<TFill> fills;
  // Two texts in six cells alternate to the end; four in six fill the first four and leave two as
  // they were.
  for (size_t i = 0; i < CountFilled(cells.size(), texts.size()); i++)
    fills.push_back({IndexOf(table, cells[i]), &texts[i % texts.size()]});
  FillCells(doc, content, paster, table.First, std::move(fills));
}
