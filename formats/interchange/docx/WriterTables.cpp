// Tables: rows with edges of their own become cells that span the columns of one grid.
#include "formats/interchange/docx/Writer.h"

namespace docx {

namespace {

void AddTwips(TXML* parent, std::string_view name, int32_t twips) {
  TXML* node = parent->AddChild(name);
  node->AddAttrInt("w:w", twips);
  node->AddAttr("w:type", "dxa");
}

// The distinct edges of all rows, from left to right.
class TGrid {
 public:
  // Every row gives its left edge and the right edges of its cells. Rows with the edges 0, 1000,
  // 3000 and 0, 2000, 3000 give 0, 1000, 2000, 3000, so three columns, and the wide cell of either
  // row spans two.
  explicit TGrid(const std::vector<TRowFormat>& rows) {
    for (const TRowFormat& row : rows) {
      Edges.push_back(row.LeftEdge);
      for (const TTableCell& cell : row.Cells) Edges.push_back(cell.RightEdge);
    }
    std::ranges::sort(Edges);
    Edges.erase(std::unique(Edges.begin(), Edges.end()), Edges.end());
  }
  // Exact for an edge that the constructor has collected; for another it gives the place of the
  // next higher one. The search needs the edges sorted.
  int64_t IndexOf(int32_t edge) const { return std::ranges::lower_bound(Edges, edge) - Edges.begin(); }

  std::vector<int32_t> Edges;
};

// Writes the properties of the table from its first row, or those of a row where it differs from the first.
void WriteTableProps(TXML* parent, const TRowFormat& row, const TRowFormat* first, const TGrid& grid, int32_t indent) {
  // Without a first row everything counts as different, so the table gets its full properties; the
  // first row, compared with itself, differs in nothing.
  const auto differs = [&](auto TRowFormat::*member) { return !first || row.*member != first->*member; };
  TXML* props = nullptr;
  // Made on first use, so a row that agrees with the first gets no empty w:tblPrEx. The schema
  // fixes the order of the children, so the blocks below can't change places.
  const auto node = [&] { return props ? props : props = parent->AddChild(first ? "w:tblPrEx" : "w:tblPr"); };
  if (differs(&TRowFormat::PreferredWidth)) {
    TXML* width = node()->AddChild("w:tblW");
    width->AddAttrInt("w:w", row.PreferredWidth > 0 ? row.PreferredWidth : grid.Edges.back() - grid.Edges.front());
    width->AddAttr("w:type", row.PreferredWidth > 0 ? "pct" : "dxa");
  }
  if (differs(&TRowFormat::Alignment)) AddVal(node(), "w:jc", NameOf(Alignments, row.Alignment));
  if (!first) AddTwips(node(), "w:tblInd", indent);
  // The table names its borders if one of them can be seen. A row that differs must write its own
  // even if none is visible, or those of the table would show.
  if (first ? differs(&TRowFormat::TableBorders) : std::ranges::any_of(row.TableBorders, &TBorder::IsVisible)) {
    TXML* borders = node()->AddChild("w:tblBorders");
    for (const TSide& side : Sides) WriteBorder(borders, side.Name, row.TableBorders[side.Index]);
    WriteBorder(borders, "w:insideH", row.TableBorders[BetweenRows]);
    WriteBorder(borders, "w:insideV", row.TableBorders[BetweenColumns]);
  }
  if (row.TableShading != (first ? first->TableShading : AutoColor)) WriteShading(node(), row.TableShading);
  if (!first) node()->AddChild("w:tblLayout")->AddAttr("w:type", "fixed");
  if (differs(&TRowFormat::CellPadding)) {
    TXML* margins = node()->AddChild("w:tblCellMar");
    for (const TSide& side : Sides) AddTwips(margins, side.Name, row.CellPadding[side.Index]);
  }
}

void WriteRowProps(TXML* props, const TRowFormat& row, const TGrid& grid) {
  // With the grid 0, 1000, 2000, 3000, a row from 1000 to 2000 skips one column before it and one
  // after it (4 - 1 - 2), each 1000 wide.
  const int32_t right = row.CellLeft(row.CellCount());
  const int64_t before = grid.IndexOf(row.LeftEdge), after = std::ssize(grid.Edges) - 1 - grid.IndexOf(right);
  if (before > 0) AddVal(props, "w:gridBefore", before);
  if (after > 0) AddVal(props, "w:gridAfter", after);
  if (before > 0) AddTwips(props, "w:wBefore", row.LeftEdge - grid.Edges.front());
  if (after > 0) AddTwips(props, "w:wAfter", grid.Edges.back() - right);
  if (row.KeepTogether) AddFlag(props, "w:cantSplit");
  // The sign of the height carries the rule: -400 becomes exactly 400, 400 becomes at least 400,
  // and 0 leaves the height to the contents.
  AddVal(props, "w:trHeight", std::abs(row.Height))
      ->AddAttr("w:hRule", row.Height == 0  ? "auto"
                           : row.Height < 0 ? "exact"
                                            : "atLeast");
  if (row.HeaderRow) AddFlag(props, "w:tblHeader");
}

void WriteCellProps(TXML* props, const TRowFormat& row, int index, const TGrid& grid) {
  const TTableCell& cell = row.Cells[static_cast<size_t>(index)];
  AddTwips(props, "w:tcW", cell.RightEdge - row.CellLeft(index));
  const int64_t span = grid.IndexOf(cell.RightEdge) - grid.IndexOf(row.CellLeft(index));
  if (span > 1) AddVal(props, "w:gridSpan", span);
  if (cell.VMerged) AddVal(props, "w:vMerge", cell.VMergeFirst ? u"restart" : u"continue");
  TXML* borders = props->AddChild("w:tcBorders");
  for (const TSide& side : Sides) WriteBorder(borders, side.Name, cell.Borders[side.Index]);
  if (cell.Shading != AutoColor) WriteShading(props, cell.Shading);
  if (std::ranges::count(cell.Padding, Unset) < std::ssize(cell.Padding)) {
    TXML* margins = props->AddChild("w:tcMar");
    for (const TSide& side : Sides) {
      if (cell.Padding[side.Index] != Unset) AddTwips(margins, side.Name, cell.Padding[side.Index]);
    }
  }
  AddVal(props, "w:vAlign", NameOf(CellAlignments, cell.VertAlign));
  if (cell.RelativeWidth) AddOwnItem(props, "vlt:tcRelativeWidth", {});
}

}  // namespace

int TWriter::WriteTable(TXML* parent, int first) {
  const TTable table = doc_.GetTable(first);
  TFittedRows fitted(doc_);
  std::vector<TRowFormat> rows;
  for (const TTable::TRow& row : table.Rows) {
    // rows[r] and table.Rows[r] are paired by index below, so rows without a format have to come
    // last.
    if (const TRowFormat* format = fitted.Get(row.First)) rows.push_back(*format);
  }
  int par = first;
  // With no formatted row there is no grid either; par then stays at first, and the loop at the
  // end writes everything as plain paragraphs.
  if (!rows.empty()) {
    const TGrid grid(rows);
    // Under the former rules it is the text that begins there, not the border.
    const bool textIndented = formerRules_ && rows.front().Alignment == paLeft;
    // A left edge of -108 with a padding of 108 gives an indent of 0; a negative padding counts as
    // none.
    const int32_t indent = grid.Edges.front() + (textIndented ? std::max(0, rows.front().CellPadding[sideLeft]) : 0);
    TXML* node = parent->AddChild("w:tbl");
    WriteTableProps(node, rows.front(), nullptr, grid, indent);
    TXML* columns = node->AddChild("w:tblGrid");
    for (size_t i = 1; i < grid.Edges.size(); i++)
      columns->AddChild("w:gridCol")->AddAttrInt("w:w", grid.Edges[i] - grid.Edges[i - 1]);
    // par runs on through the rows without being reset: the inner loop stops at the paragraph that
    // ends the row, and par++ steps over it.
    for (size_t r = 0; r < rows.size(); r++, par++) {
      TXML* row = node->AddChild("w:tr");
      WriteTableProps(row, rows[r], &rows.front(), grid, indent);
      WriteRowProps(row->AddChild("w:trPr"), rows[r], grid);
      TXML* cell = nullptr;
      for (int index = 0; par < table.Rows[r].Last; par++) {
        // A cell opens at the start of the row and behind a cell mark. Once the row has no formats
        // left, further paragraphs go into the last cell.
        if (!cell || (doc_.Pars[par - 1]->EndsWithMark(scCellEnd) && index < rows[r].CellCount())) {
          cell = row->AddChild("w:tc");
          if (index < rows[r].CellCount()) WriteCellProps(cell->AddChild("w:tcPr"), rows[r], index++, grid);
        }
        WriteParagraph(cell, par);
      }
      for (const TContentItem& item : doc_.Pars[par]->Content) {  // a selected table or row ends behind its last mark
        const TField* field = item.Kind == tkFieldEnd ? TField::FromHandle(item.Value) : nullptr;
        if (field && field->Kind == fkBookmark)
          WriteFieldEnd(*field, node);
        else if (field)
          story_->LateEnds.push_back(field);
      }
    }
  }
  for (; par <= table.Last; par++) WriteParagraph(parent, par);  // of a row without an end
  return table.Last;
}

}  // namespace docx
