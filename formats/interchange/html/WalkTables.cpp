// Each row of a document has edges of its own; a page has one grid, made of the edges of all rows.
#include <algorithm>

#include "formats/interchange/html/Names.h"
#include "formats/interchange/html/Walk.h"

namespace html {
namespace {

// Turns rows that each have edges of their own into one HTML table. The grid pools the edges of
// all rows, and a cell spans the grid columns between its own two. WriteTable fills the gaps where
// a row begins after the grid or ends before it, and WriteCell writes the element and hands its
// paragraphs to WriteBoxed. Column widths are said in one row only: the first with as many cells
// as the grid has columns, else an added one.
class TGrid {
 public:
  explicit TGrid(const std::vector<TRowFormat>& rows) {
    for (const TRowFormat& row : rows) {
      edges_.push_back(row.LeftEdge);
      for (const TTableCell& cell : row.Cells) edges_.push_back(cell.RightEdge);
    }
    std::ranges::sort(edges_);
    // Of neighbours that SameWidth takes for one, the smallest stays, so the search in
    // ColumnIndexOfEdge still finds the kept edge for a dropped one.
    edges_.erase(std::unique(edges_.begin(), edges_.end(), SameWidth), edges_.end());
  }
  int Columns() const { return static_cast<int>(edges_.size()) - 1; }
  int32_t Edge(int index) const { return edges_[static_cast<size_t>(index)]; }
  // The last grid edge that isn't beyond this one: with edges 0, 1000 and 3000, 1000 gives 1 and
  // 3000 gives 2.
  int ColumnIndexOfEdge(int32_t edge) const {
    return static_cast<int>(std::ranges::upper_bound(edges_, edge) - edges_.begin()) - 1;
  }

 private:
  std::vector<int32_t> edges_;
};

std::string Span(std::string_view name, int count) {
  return " " + std::string(name) + "=\"" + std::to_string(count) + "\"";
}

}  // namespace

void TWalk::WriteTable(const TTable& table) {
  std::vector<TRowFormat> rows;
  for (const TTable::TRow& row : table.Rows) {
    const TRowFormat* fitted = rows_.Get(row.First);
    // Decided before any markup is written, so that one row without a usable format turns the
    // whole table into plain paragraphs.
    if (!fitted || fitted->Cells.empty()) return WriteBoxed(table.First, table.Last);
    rows.push_back(*fitted);
  }
  const TGrid grid(rows);
  const auto full = std::ranges::find(rows, grid.Columns(), &TRowFormat::CellCount);
  // Rows that merged cells reach through keep their height in a column without a width.
  const bool heights = std::ranges::any_of(rows, [](const TRowFormat& row) {
    return (row.Height != 0 && std::ranges::any_of(row.Cells, &TTableCell::VMergeFirst)) ||
           std::ranges::all_of(row.Cells, &TTableCell::IsMergeContinuation);
  });
  // The css must be empty or end with a semicolon, as more is appended to it.
  const auto writeEmpty = [&](const std::string& span, const std::string& css) {
    Write("<td" + span + CellLook(css + "border:none") + "></td>\r\n");
  };
  const auto writeFiller = [&](int from, int to) {
    if (from < to) writeEmpty(Span("colspan", to - from), CellWidthToCss(grid.Edge(to) - grid.Edge(from)));
  };

  // WriteCell measures from here, so this comes before the rows.
  origin_ = grid.Edge(0);
  Write("<table style=\"border-spacing:0;border-collapse:collapse" +
        TableCss(rows[0], grid.Edge(0), grid.Edge(grid.Columns()) - grid.Edge(0)) + "\">\r\n");
  for (auto row = rows.begin(); row != rows.end(); ++row) {
    const TTable::TRow& place = table.Rows[static_cast<size_t>(row - rows.begin())];
    const std::string height = "height:" + Length(std::abs(row->Height));
    Write(row->Height != 0 ? "<tr style=\"" + height + "\">\r\n" : "<tr>\r\n");
    int column = grid.ColumnIndexOfEdge(row->LeftEdge);
    writeFiller(0, column);
    // The cell that reaches the row's last paragraph ends the loop and isn't written; that
    // paragraph is passed over below.
    for (auto index = static_cast<size_t>(place.FirstCell); table.Cells[index].Last < place.Last; index++) {
      // With grid edges 0, 1000, 2000 and 3000, a first cell from 0 to 2000 gets next = 2 and
      // spans 2 - 0 columns; the following one starts at column 2.
      const int next = grid.ColumnIndexOfEdge(row->CellRight(std::min(table.Cells[index].Index, row->CellCount() - 1)));
      WriteCell(table, index, *row, next - std::exchange(column, next), row == full);
    }
    writeFiller(column, grid.Columns());
    if (heights) writeEmpty("", "width:0;" + height + ";");
    PassOver(place.Last);
    Write("</tr>\r\n");
  }
  if (full == rows.end() && grid.Columns() > 0) {
    Write("<tr style=\"height:0;border:none\">\r\n");
    for (int column = 0; column < grid.Columns(); column++) {
      writeEmpty("", CellWidthToCss(grid.Edge(column + 1) - grid.Edge(column)));
    }
    if (heights) writeEmpty("", "width:0;");
    Write("</tr>\r\n");
  }
  Write("</table>\r\n");
}

void TWalk::WriteCell(const TTable& table, size_t index, const TRowFormat& row, int columns, bool withWidth) {
  const TTable::TCell& place = table.Cells[index];
  // The rowspan of the merge's first cell covers this place, so a td here would push the others
  // aside.
  if (place.Continuation) {
    for (int par = place.First; par <= place.Last; par++) PassOver(par);
    return;
  }
  const int number = std::min(place.Index, row.CellCount() - 1);
  const TTableCell& cell = row.Cells[static_cast<size_t>(number)];
  std::string css = withWidth ? CellWidthToCss(row.CellRight(number) - row.CellLeft(number)) : "";
  css += PaddingToCss({row.CellPaddingAt(number, sideLeft), row.CellPaddingAt(number, sideTop),
                       row.CellPaddingAt(number, sideRight), row.CellPaddingAt(number, sideBottom)});
  if (cell.Shading >= 0) css += "background:" + HtmlColorName(cell.Shading) + ";";
  // Two continuations below give a rowspan of 3.
  const int merged = cell.VMergeFirst ? doc_.GetVMergeContinuationCells(place.First).Count() : 0;
  Write(std::string("<td valign=\"") +
        (cell.VertAlign == 0   ? "top"
         : cell.VertAlign == 1 ? "middle"
                               : "bottom") +
        "\"" + (merged > 0 ? Span("rowspan", 1 + merged) : "") + (columns > 1 ? Span("colspan", columns) : "") +
        CellLook(css + BordersToCss(cell.Borders)) + ">\r\n");
  // Holds only while this cell's paragraphs are written: a cell at 2000 with padding 100 in a
  // table from -100 gives 2200.
  left_ = row.CellLeft(number) - origin_ + row.CellPaddingAt(number, sideLeft);
  WriteBoxed(place.First, place.Last);
  left_ = 0;
  Write("</td>\r\n");
}

}  // namespace html
