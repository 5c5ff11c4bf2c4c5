// Rows are written as they come; their cells get their edges when the table ends, and all widths are known.
#include <algorithm>
#include <cmath>

#include "editing/tables/TableEditing.h"
#include "formats/interchange/html/Reader.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

constexpr size_t MaxCells = TRowFormat::MaxCells;
constexpr int32_t NarrowestColumn = 180, WidestTable = 31680;

}  // namespace

int32_t TReader::StatedWidth(const TDeclarations& declarations, const TElementLook& look) {
  int32_t width = Unset;
  for (const auto& [name, value] : declarations) {
    const TCssLength length = name == "width" ? look.Length(value) : TCssLength();
    if (length.Twips > 0) width = std::min(length.Twips, WidestTable);
    if (length.Unit == "%" && length.Number >= 1)
      width = -static_cast<int32_t>(std::lround(std::min(length.Number, 100.0)));
  }
  return width;
}

// Two tables never touch.
void TReader::BeginTable() {
  const int before = Place().first - 1;
  if (before >= 0 && builder_.Filler.Story()[before]->EndsWithMark(scRowEnd)) builder_.EndPar(DefaultParFormat());
  rows_.clear();
}

void TReader::BeginRow() {
  builder_.Row = {RowWithoutBorders(), {}};
  rows_.emplace_back();
  inRow_ = true;
}

void TReader::BeginCell(const TNode& node, const TDeclarations& declarations, TScope& scope) {
  if (rows_.back().Spans.size() == MaxCells) {
    FinishHtmlRow();
    BeginRow();
  }
  while (AddRowSpanContinuation(MaxCells - 1)) {
  }
  const auto span = [&](std::string_view name, int most) {
    return std::clamp(StrToIntDef(node.Attribute(name), 1), 1, most);
  };
  const TCellSpan spans{StatedWidth(declarations, scope.Look), span("colspan", MaxCells), span("rowspan", INT16_MAX)};
  TTableCell cell = scope.Look.TakeCell(declarations);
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
}

// A cell of the row above that reaches down to here goes on in an empty one. room: for how many cells.
bool TReader::AddRowSpanContinuation(size_t room) {
  std::vector<TCellSpan>& spans = rows_.back().Spans;
  if (rows_.size() < 2 || spans.size() >= room) return false;
  const TReadRow& above = rows_[rows_.size() - 2];
  int column = 0;
  for (const TCellSpan& span : spans) column += span.Columns;
  size_t index = 0;
  for (; index < above.Spans.size() && column > 0; index++) column -= above.Spans[index].Columns;
  if (column != 0 || index == above.Spans.size() || above.Spans[index].Rows <= 1) return false;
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
  if (rows_.back().Spans.empty()) return rows_.pop_back();
  rows_.back().Row = TTableRow::FromHandle(builder_.Filler.Story().Last()->Content.ItemAt(0).Value);
}

// The first row says how wide the columns are; those that it leaves open share the rest.
void TReader::EndTable(int32_t stated) {
  if (rows_.empty()) return;
  const auto twips = [](int32_t width, int32_t whole) { return width < 0 ? MulDiv(whole, -width, 100) : width; };
  const int32_t width = stated == Unset ? room_.cx : std::min<int32_t>(twips(stated, room_.cx), room_.cx);
  std::vector<int32_t> columns;
  for (const TCellSpan& span : rows_[0].Spans) {
    const int32_t each =
        span.Width == Unset ? Unset : std::max(NarrowestColumn, twips(span.Width, width) / span.Columns);
    columns.insert(columns.end(), static_cast<size_t>(span.Columns), each);
  }
  for (const TReadRow& row : rows_) {
    size_t count = 0;
    for (const TCellSpan& span : row.Spans) count += static_cast<size_t>(span.Columns);
    columns.resize(std::max(count, columns.size()), Unset);
  }
  int32_t rest = width, open = 0;
  for (const int32_t column : columns) {
    if (column == Unset)
      open++;
    else
      rest -= column;
  }
  std::vector<int32_t> edges = {0};
  for (const int32_t column : columns) {
    edges.push_back(edges.back() + (column != Unset ? column : std::max(NarrowestColumn, rest / open)));
  }
  const int32_t room = std::min<int32_t>(room_.cx, WidestTable);  // pages of the web are wider than paper
  const int32_t whole = std::max(edges.back(), room);
  // Only lengths fix its width. Else it follows that of the text.
  const auto isLength = [](const TCellSpan& span) { return span.Width > 0; };
  const bool follows = stated == Unset ? !std::ranges::all_of(rows_[0].Spans, isLength) : stated < 0;
  const int32_t share = follows ? std::min(MulDiv(edges.back(), FullTableWidth, room_.cx), FullTableWidth) : 0;
  for (const TReadRow& row : rows_) {
    row.Row->PreferredWidth = share;
    size_t column = 0;
    for (size_t i = 0; i < row.Spans.size(); i++) {
      column += static_cast<size_t>(row.Spans[i].Columns);
      row.Row->Cells[i].RightEdge = MulDiv(edges[column], room, whole);
    }
    for (const auto& [cell, picture] : row.Pictures) {
      const int index = static_cast<int>(cell);
      const int32_t padding = row.Row->CellPaddingAt(index, sideLeft) + row.Row->CellPaddingAt(index, sideRight);
      ShrinkInto(*picture, {row.Row->CellRight(index) - row.Row->CellLeft(index) - padding, room_.cy});
    }
  }
  rows_.clear();
}

}  // namespace html
