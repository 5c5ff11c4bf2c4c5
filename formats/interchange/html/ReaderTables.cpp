// Rows are written as they come; their cells get their edges when the table ends, and all widths are known.
#include <algorithm>
#include <cmath>

#include "document/model/CellPadding.h"
#include "editing/tables/TableEditing.h"
#include "formats/interchange/html/Reader.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

// Turns the tables of a page into rows of the document. BeginTable empties rows_ and columns_;
// each row then goes through BeginRow, BeginCell and EndCell for its cells, and FinishHtmlRow.
// These write text and formats at once and note spans, stated widths and measured content in
// rows_. EndTable needs all of these notes: it fits the columns and sets the edges in rows that
// are already written. A width is in twips when positive, a percentage when negative, and Unset
// when nothing is stated.
constexpr size_t MaxCells = TRowFormat::MaxCells;
// In twips, which is 22 inches.
constexpr int32_t WidestTable = 31680;

int SpanOf(const TNode& node, std::string_view name, int most) {
  return std::clamp(StrToIntDef(node.Attribute(name), 1), 1, most);
}

}  // namespace

// The last usable width wins, as each one overwrites the one before; zero and unreadable lengths
// change nothing.
int32_t TReader::StatedWidth(const TDeclarations& declarations, const TElementLook& look) {
  int32_t width = Unset;
  for (const auto& [name, value] : declarations) {
    const TCssLength length = name == "width" ? look.Length(value) : TCssLength();
    if (length.Twips > 0) width = std::min(length.Twips, WidestTable);
    // The minus sign marks a percentage: 33.4% becomes -33 and 250% becomes -100. Less than 1% is
    // passed over.
    if (length.Unit == "%" && length.Number >= 1)
      width = -static_cast<int32_t>(std::lround(std::min(length.Number, 100.0)));
  }
  return width;
}

// Margins that take what room there is push the table to the middle, or to the right.
int32_t TReader::StatedAlignment(const TDeclarations& declarations, const TElementLook& around) {
  // Both start from what the surroundings say, so a table in a centring element is centred unless
  // its own margins differ.
  bool left = around.CentresBlocks(), right = left;
  for (const auto& [name, value] : declarations) {
    const std::vector<std::string_view> parts = SplitCssValue(value);
    if (parts.empty()) continue;
    const bool both = name == "margin" || name == "margin-inline";
    // For "margin: 0 auto" this is the second part and serves both sides. With four parts the left
    // side takes the fourth: "0 0 0 auto" pushes the table to the right.
    const std::string_view second = parts[name == "margin" && parts.size() > 1 ? 1 : 0];
    if (both || name == "margin-right") right = second == "auto";
    if (both || name == "margin-left") left = (both && parts.size() == 4 ? parts[3] : second) == "auto";
  }
  return !left ? paLeft : right ? paCenter : paRight;
}

// Two tables never touch.
void TReader::BeginTable(const TNode& node, const TElementLook& look) {
  TPar* above = ParAbove();
  if (above && above->EndsWithMark(scRowEnd))
    builder_.EndPar(DefaultParFormat());
  else if (above)
    above->Format.Set(ppSpaceAfter, std::max(above->Format[ppSpaceAfter], space_));
  space_ = 0;
  rows_.clear();
  columns_.clear();
  ReadColumns(node, look, Unset);
}

// usual: what the group round them says.
void TReader::ReadColumns(const TNode& node, const TElementLook& look, int32_t usual) {
  for (const TNode* child : node.Children) {
    if (!child->Is("col colgroup")) continue;
    const int32_t own = StatedWidth(DeclarationsOf(*child, rules_, false), look);
    const int32_t width = own == Unset ? usual : own;
    // A group that holds col elements takes its columns from them and ignores its own span.
    // Otherwise a span of 3 at 10% adds -10 three times.
    if (child->Child("col"))
      ReadColumns(*child, look, width);
    else
      columns_.insert(columns_.end(), static_cast<size_t>(SpanOf(*child, "span", MaxCells)), width);
  }
}

void TReader::BeginRow(bool isHeader) {
  firstCellPar_ = Place().first;
  builder_.Row = {RowWithoutBorders(), {}};
  builder_.Row.Format.HeaderRow = isHeader;
  rows_.emplace_back();
  inRow_ = true;
}

void TReader::BeginCell(const TNode& node, const TDeclarations& declarations, TScope& scope) {
  // A full row goes on in a new one. FinishHtmlRow has to come first, as it sets the Row that the
  // next line reads.
  if (rows_.back().Spans.size() == MaxCells) {
    FinishHtmlRow();
    BeginRow(rows_.back().Row->HeaderRow);
  }
  // Cells that reach down from above take their columns first, or this cell would land too far
  // left. One place is kept free for it.
  while (AddRowSpanContinuation(MaxCells - 1)) {
  }
  const TCellSpan spans{StatedWidth(declarations, scope.Look), SpanOf(node, "colspan", MaxCells),
                        SpanOf(node, "rowspan", INT16_MAX)};
  TTableCell cell = scope.Look.TakeCell(declarations);
  // The first cell of a vertical merge; AddRowSpanContinuation copies this format and takes
  // VMergeFirst off again.
  cell.VMergeFirst = cell.VMerged = spans.Rows > 1;
  scope.CellShading = cell.Shading;
  builder_.Row.Format.Cells.push_back(cell);
  rows_.back().Spans.push_back(spans);
}

void TReader::EndCell() {
  breakOpen_ = false;
  par_.Set(ppInTable, 1);
  TakeMarkFormat();
  builder_.EndCell(par_);
  par_ = CellParFormat();
  TTextWidth& content = rows_.back().Spans.back().Content;
  content = {};
  // firstCellPar_ is itself the counter, so it ends where the next cell begins.
  for (const int end = Place().first; firstCellPar_ < end; firstCellPar_++) {
    const TTextWidth width = MeasureText(*builder_.Filler.Story()[firstCellPar_]);
    content = {std::max(content.Word, width.Word), std::max(content.Line, width.Line)};
  }
}

// A cell of the row above that reaches down to here goes on in an empty one. room: for how many cells.
bool TReader::AddRowSpanContinuation(size_t room) {
  std::vector<TCellSpan>& spans = rows_.back().Spans;
  if (rows_.size() < 2 || spans.size() >= room) return false;
  const TReadRow& above = rows_[rows_.size() - 2];
  int column = 0;
  for (const TCellSpan& span : spans) column += span.Columns;
  size_t index = 0;
  // Takes the spans above off the columns filled here. With 2 filled and spans of 1, 1 and 3
  // above, column goes 2, 1, 0 and index stops at 2. Below zero, the cell above begins further
  // left and isn't continued.
  for (; index < above.Spans.size() && column > 0; index++) column -= above.Spans[index].Columns;
  if (column != 0 || index == above.Spans.size() || above.Spans[index].Rows <= 1) return false;
  // The copy has one row less to go: a rowspan of 3 gives 2, then 1, where the check above ends
  // it.
  spans.push_back(above.Spans[index]);
  spans.back().Rows--;
  builder_.Row.Format.Cells.push_back(above.Row->Cells[index]);
  builder_.Row.Format.Cells.back().VMergeFirst = false;
  par_ = CellParFormat();
  EndCell();
  return true;
}

void TReader::FinishHtmlRow() {
  while (AddRowSpanContinuation(MaxCells)) {
  }
  builder_.EndRow();
  inRow_ = false;
  par_ = DefaultParFormat();
  // A row without cells leaves no entry, so CellWidths finds at least one cell in each row.
  if (rows_.back().Spans.empty()) return rows_.pop_back();
  // The row as it stands in the document; EndTable changes its cells through this pointer.
  rows_.back().Row = TTableRow::FromHandle(builder_.Filler.Story().Last()->Content.ItemAt(0).Value);
}

// What the cells say of the columns: their pictures and their padding count as content.
std::vector<TCellWidth> TReader::CellWidths(int32_t width) {
  constexpr int32_t Rounding = 30, SmallPicture = 720;  // larger ones shrink
  std::vector<TCellWidth> cells;
  for (const TReadRow& row : rows_) {
    // Pictures are noted by cell within their row, so they need the place where the row's cells
    // begin in the flat list.
    const size_t first = cells.size();
    size_t column = 0;
    for (const TCellSpan& span : row.Spans) {
      const size_t end = column + static_cast<size_t>(span.Columns);
      // Spans of 1 and 3 give the columns 0 to 1 and 1 to 4, the end not included.
      cells.push_back({std::exchange(column, end), end, span.Width, span.Content});
    }
    for (const auto& [cell, picture] : row.Pictures) {
      const int32_t wide = std::min<int32_t>(picture->GetSize().cx, width);
      TTextWidth& content = cells[first + cell].Content;
      // A picture 3000 twips wide asks for 720 as a word and for 3000 as a line.
      content = {std::max(content.Word, std::min(wide, SmallPicture)), std::max(content.Line, wide)};
    }
    for (size_t i = 0; i < row.Spans.size(); i++) {
      const int32_t around = PaddingBeside(row, i) + Rounding;
      cells[first + i].Content.Word += around;
      cells[first + i].Content.Line += around;
    }
  }
  // Columns count only up to the last one in which a cell begins: a span of 99 from column 2 ends
  // at 3 if no cell begins later.
  const size_t count = std::ranges::max_element(cells, {}, &TCellWidth::First)->First + 1;
  for (TCellWidth& cell : cells) cell.End = std::min(cell.End, count);  // pages say that a cell spans 99 columns
  return cells;
}

int32_t TReader::PaddingBeside(const TReadRow& row, size_t cell) {
  const int index = static_cast<int>(cell);
  return row.Row->CellPaddingAt(index, sideLeft) + row.Row->CellPaddingAt(index, sideRight);
}

void TReader::EndTable(int32_t stated, int32_t alignment) {
  if (rows_.empty()) return;
  const int32_t width = stated == Unset ? room_.cx : std::min<int32_t>(StatedTwips(stated, room_.cx), room_.cx);
  const std::vector<TCellWidth> cells = CellWidths(width);
  // Columns that no cell reaches are dropped, and those that no col element described come in
  // without a width.
  columns_.resize(std::ranges::max_element(cells, {}, &TCellWidth::End)->End, Unset);
  const auto [columns, fixed] = FitColumns(columns_, cells, width, std::min<int32_t>(room_.cx, WidestTable));
  std::vector<int32_t> edges = {0};
  for (const int32_t column : columns) edges.push_back(edges.back() + column);
  // Only lengths fix its width, where they leave much room beside it. Else it follows that of the text.
  const bool wide = edges.back() > room_.cx / 3 * 2, follows = wide || (stated == Unset ? !fixed : stated < 0);
  // Edges of 4500 in a room of 9000 give half of FullTableWidth.
  const int32_t share = follows ? std::min(MulDiv(edges.back(), FullTableWidth, room_.cx), FullTableWidth) : 0;
  std::vector<TTableRow*> rows;
  for (const TReadRow& row : rows_) {
    rows.push_back(row.Row);
    row.Row->PreferredWidth = share;
    row.Row->Alignment = alignment;
    size_t column = 0;
    for (size_t i = 0; i < row.Spans.size(); i++) {
      column += static_cast<size_t>(row.Spans[i].Columns);
      // The limit matters for spans that CellWidths has cut: they end at the table's last edge.
      row.Row->Cells[i].RightEdge = edges[std::min(column, columns.size())];
    }
    // This has to wait for the loop above, as CellLeft and CellRight depend on the edges set
    // there.
    for (const auto& [cell, picture] : row.Pictures) {
      const int index = static_cast<int>(cell);
      const int32_t wide = row.Row->CellRight(index) - row.Row->CellLeft(index);
      ShrinkInto(*picture, {wide - PaddingBeside(row, cell), room_.cy});
    }
  }
  GatherCellPadding(rows);
  rows_.clear();
}

}  // namespace html
