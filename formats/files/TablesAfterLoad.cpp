// Tables as files give them become tables that can be laid out and edited: each row has its end and a cell for each of
// its texts, columns are in line, borders say what is drawn.
#include <algorithm>

#include "document/model/CellPadding.h"
#include "document/model/StateFlags.h"
#include "formats/files/AfterLoad.h"
#include "foundation/core/DocFormats.h"

namespace {

constexpr int32_t ThinnestBorder = 10, ThickestBorder = 120, NewCellWidth = 720;

TRowFormat EmptyRow(int cells) {
  TRowFormat row;
  row.Cells.resize(static_cast<size_t>(cells));
  return row;
}

void FitCellCount(TRowFormat& row, int count) {
  if (row.CellCount() > count) row.Cells.resize(static_cast<size_t>(count));
  while (row.CellCount() < count) {
    const int32_t left = row.Cells.empty() ? Unset : row.Cells.back().RightEdge;
    row.Cells.emplace_back();
    if (left != Unset) row.Cells.back().RightEdge = left + NewCellWidth;
  }
}

// Makes one run of table paragraphs whole. The answer is the paragraph behind it.
int RepairRun(TDocFiles& doc, TStory story, int first) {
  int rowStart = first, cells = 0, lastCell = -1, par = first;
  const auto insert = [&](int index, int kind, uint32_t value) {
    TPar* added = doc.InsertPar(index, story);
    added->Content.AddTag(kind, value);
    added->Format = CellParFormat();
  };
  // What stands behind the last cell and has no end: the row gets one behind that cell, the rest is ordinary text.
  const auto closeRow = [&](int end) {
    if (cells > 0) {
      TTableRow* row = doc.TableRows.Add(std::make_unique<TTableRow>(EmptyRow(cells)));
      insert(lastCell + 1, tkRowEnd, row->Handle());
      lastCell++;
      end++;
    }
    for (int i = cells > 0 ? lastCell + 1 : rowStart; i < end; i++) doc.Pars[i]->Format.Set(ppInTable, 0);
    return end;
  };
  for (; par <= doc.GetStoryEnd(story) && doc.IsInTable(par); par++) {
    const char16_t mark = doc.Pars[par]->GetLastChar();
    if (mark == scCellEnd) {
      cells++;
      lastCell = par;
    } else if (mark == scRowEnd) {
      if (cells == 0) {  // a row needs a cell
        insert(par, tkCellEnd, 0);
        lastCell = par++;
        cells = 1;
      }
      TTableRow* row = nullptr;
      for (const TContentItem& item : doc.Pars[par]->Content) {
        if (item.IsTag(tkRowEnd)) row = TTableRow::FromHandle(item.Value);
      }
      if (!row) row = doc.TableRows.Add(std::make_unique<TTableRow>(EmptyRow(cells)));
      FitCellCount(*row, std::min(cells, TRowFormat::MaxCells));
      // The end of a row holds its mark and nothing else; marks of fields that end here go to the last cell.
      TPar& end = *doc.Pars[par];
      if (end.Content.UnitCount() != TContent::TagUnits) {
        for (const TContentItem& item : end.Content) {
          if (item.IsField()) doc.Pars[lastCell]->Content.AddTag(item.Kind, item.Value);
        }
        end.Content.Clear();
        end.Content.AddTag(tkRowEnd, row->Handle());
        end.ContentChanged();
        doc.Pars[lastCell]->ContentChanged();
      }
      end.Format = CellParFormat();
      rowStart = par + 1;
      cells = 0;
    }
  }
  if (rowStart < par) par = closeRow(par);
  return par;
}

void FixBorder(TBorder& border, const TBorder* standard) {
  if (border.Style == 0 && standard) border = *standard;
  if (border.Style == bsNone) return;
  if (border.Style == 0 || border.Style == Unset) {
    border.Style = bsNone;
    border.Width = 0;
    return;
  }
  // Hairlines, and kinds that don't exist.
  if ((border.Style > bsDouble && border.Style < bsDotted) || border.Style > bsInset) border.Style = bsSingle;
  if (border.Width < 5) border.Width = ThinnestBorder;
  border.Width = std::min(border.Width, ThickestBorder);
}

// Once mixed, the colour is a plain one.
template <class T>
void FixShading(TDocColor& color, TDocColor& pattern, T& share, T none) {
  color = MixShading(std::exchange(pattern, AutoColor), color, std::exchange(share, none));
}

}  // namespace

TDocColor MixShading(TDocColor pattern, TDocColor background, int32_t share) {
  constexpr int32_t all = 10000, white = 0xFFFFFF;
  if (share <= 0) return background;
  if (pattern == AutoColor || pattern == Unset) pattern = 0;
  if (background == AutoColor || background == Unset) background = white;
  TDocColor mixed = 0;
  for (const int shift : {0, 8, 16}) {
    const int32_t from = background >> shift & 0xFF, to = pattern >> shift & 0xFF;
    mixed |= (from + MulDiv(to - from, std::min(share, all), all)) << shift;
  }
  return mixed;
}

namespace {

void FixTable(TDocFiles& doc, int par) {
  const TList<TTableRow*> rows = doc.GetTableRows(par);
  if (rows.IsEmpty()) return;
  const TList<int32_t> edges = doc.GetColumnEdges(rows, true);
  const int last = rows.Count() - 1;
  for (int r = 0; r <= last; r++) {
    TTableRow& row = *rows[r];
    TakeCellPadding(row, *rows[0]);
    row.LeftEdge = SnapToColumnEdge(row.LeftEdge, edges);
    bool allMerged = true;
    for (TTableCell& cell : row.Cells) {
      if (cell.RightEdge != Unset) cell.RightEdge = SnapToColumnEdge(cell.RightEdge, edges);
      FixShading<int16_t>(cell.Shading, cell.PatternColor, cell.ShadingPercent, -1);
      allMerged &= cell.IsMergeContinuation();
    }
    if (row.Height == 0 && allMerged) row.Height = 180;
    if (r > 0) row.HeaderRow = row.HeaderRow && rows[r - 1]->HeaderRow;
    FixShading(row.TableShading, row.TablePatternColor, row.TableShadingPercent, 0);
    for (TBorder& border : row.TableBorders) FixBorder(border, nullptr);
    // The borders of the table: left, top, right, bottom, between rows, between columns.
    const auto& outer = row.TableBorders;
    const size_t count = row.Cells.size();
    for (size_t c = 0; c < count; c++) {
      auto& borders = row.Cells[c].Borders;
      FixBorder(borders[sideLeft], &outer[c == 0 ? 0 : 5]);
      FixBorder(borders[sideTop], &outer[r == 0 ? 1 : 4]);
      FixBorder(borders[sideRight], &outer[c + 1 == count ? 2 : 5]);
      FixBorder(borders[sideBottom], &outer[r == last ? 3 : 4]);
    }
    if (r > 0 && !row.Cells.empty() && !rows[0]->Cells.empty() && row.LeftEdge == rows[0]->LeftEdge &&
        SameWidth(row.Cells.back().RightEdge, rows[0]->Cells.back().RightEdge)) {
      row.PreferredWidth = rows[0]->PreferredWidth;
    }
  }
  const auto findInRow = [&](int r, const TTableCell& cell) {
    const int column = r < 0 || r > last ? -1 : rows[r]->FindColumn(cell.RightEdge);
    return column < 0 ? nullptr : &rows[r]->Cells[static_cast<size_t>(column)];
  };
  // Merged cells have one frame: the origin's, closed by the bottom of the last.
  for (int r = 0; r <= last; r++) {
    for (TTableCell& origin : rows[r]->Cells) {
      if (origin.IsMergeContinuation() &&
          origin.RightEdge != Unset) {  // rows that were copied from within a merged cell continue none
        const TTableCell *above = findInRow(r - 1, origin), *next = findInRow(r + 1, origin);
        if (above && above->VMerged) continue;
        origin.VMerged = origin.VMergeFirst = next && next->IsMergeContinuation();
      }
      if (!origin.VMergeFirst) continue;
      std::vector<TTableCell*> below;
      for (int next = r + 1; next <= last; next++) {
        TTableCell* cell = findInRow(next, origin);
        if (!cell || !cell->IsMergeContinuation()) break;
        below.push_back(cell);
      }
      if (!below.empty()) origin.Borders[sideBottom] = below.back()->Borders[sideBottom];
      for (TTableCell* cell : below) cell->Borders = origin.Borders;
    }
  }
}

// Files for others say that a heading in a cell keeps with nothing (KeepsWithNext). Anywhere else it is to do so again.
void LetHeadingsKeep(TDocFiles& doc, const TTable& table) {
  for (const TTable::TRow& row : table.Rows) {
    std::vector<TPar*> headings;
    bool isWhole = true;
    for (int i = row.First; i < row.Last; i++) {
      TPar* par = doc.Pars[i];
      if (par->Format[ppKeepWithNext] == 1) continue;
      TParFormat own;
      if (par->GetStyle()) par->GetStyle()->ResolveFormat(nullptr, &own);
      isWhole &= own[ppKeepWithNext] == 1;
      if (own[ppKeepWithNext] == 1) headings.push_back(par);
    }
    for (TPar* par : headings) par->Format.Set(ppKeepWithNext, !isWhole);
  }
}

}  // namespace

void FixLoadedTables(TDocFiles& doc) {
  for (int s = 0; s < StoryCount; s++) {
    const TStory story = TStory(s);
    for (int par = doc.GetStoryStart(story); par <= doc.GetStoryEnd(story);) {
      par = doc.IsInTable(par) ? RepairRun(doc, story, par) : par + 1;
    }
    // Behind a table there is always a place to write.
    const int end = doc.GetStoryEnd(story);
    if (doc.StoryCounts[story] > 0 && doc.IsInTable(end) && !doc.StateFlags[sfAllowFinalCellEnd]) {
      TPar* added = doc.InsertPar(end + 1, story);
      for (const TContentItem& item : doc.Pars[end]->Content) {
        if (item.IsField()) added->Content.AddTag(item.Kind, item.Value);
      }
      if (doc.Format != dfRTF && doc.Format != dfCOD && doc.Styles.Count() > 0) {
        TCharFormat look = DefaultCharFormat();
        TParFormat format = added->Format;
        doc.Styles[0]->ResolveFormat(&look, &format);
        OverrideParProps(added->Format, format);
        added->Content.AddFirstFormat(look);
      }
      added->Content.AddTag(tkChar, scParEnd);
    }
  }
  doc.ClearTableCaches();
  for (int par = 0; par < doc.Pars.Count(); par++) {
    if (!doc.IsInTable(par)) continue;
    FixTable(doc, par);
    const TTable& table = doc.GetTable(par);
    if (doc.Format == dfDOCX || doc.Format == dfDOC) LetHeadingsKeep(doc, table);
    par = table.Last;
  }
  doc.ClearTableCaches();
}
