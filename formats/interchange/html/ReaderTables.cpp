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

int SpanOf(const TNode& node, std::string_view name, int most) {
  return std::clamp(StrToIntDef(node.Attribute(name), 1), 1, most);
}

int32_t ToLength(int32_t width, int32_t whole) { return width < 0 ? MulDiv(whole, -width, 100) : width; }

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
void TReader::BeginTable(const TNode& node, const TElementLook& look) {
  const int before = Place().first - 1;
  if (before >= 0 && builder_.Filler.Story()[before]->EndsWithMark(scRowEnd)) builder_.EndPar(DefaultParFormat());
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
    if (child->Child("col"))
      ReadColumns(*child, look, width);
    else
      columns_.insert(columns_.end(), static_cast<size_t>(SpanOf(*child, "span", MaxCells)), width);
  }
}

void TReader::BeginRow() {
  firstCellPar_ = Place().first;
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
  const TCellSpan spans{StatedWidth(declarations, scope.Look), SpanOf(node, "colspan", MaxCells),
                        SpanOf(node, "rowspan", INT16_MAX)};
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
  TTextWidth& content = rows_.back().Spans.back().Content;
  content = {};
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

// The page says it of columns, or else of their cells. What it leaves open follows the content. fixed: only lengths
// were said.
std::vector<int32_t> TReader::ColumnWidths(int32_t width, bool& fixed) {
  constexpr int32_t Rounding = 30, SmallPicture = 720;  // larger ones shrink
  size_t count = 0;
  for (TReadRow& row : rows_) {
    for (const auto& [cell, picture] : row.Pictures) {
      const int32_t wide = std::min<int32_t>(picture->GetSize().cx, width);
      TTextWidth& content = row.Spans[cell].Content;
      content = {std::max(content.Word, std::min(wide, SmallPicture)), std::max(content.Line, wide)};
    }
    size_t own = 0;
    for (const TCellSpan& span : row.Spans) own += static_cast<size_t>(span.Columns);
    count = std::max(count, own);
  }
  columns_.resize(count, Unset);
  std::vector<TTextWidth> contents(count, {NarrowestColumn, NarrowestColumn});
  fixed = std::ranges::none_of(columns_, [](int32_t column) { return column < 0 && column != Unset; });
  for (int32_t& column : columns_) {
    if (column != Unset) column = std::max(NarrowestColumn, ToLength(column, width));
  }

  // The open ones of some columns come to a width together with the others.
  const auto fill = [&](size_t first, size_t end, int32_t whole) {
    std::vector<TTextWidth> open;
    for (size_t i = first; i < end; i++) {
      if (columns_[i] == Unset)
        open.push_back(contents[i]);
      else
        whole -= columns_[i];
    }
    const std::vector<int32_t> widths = ShareWidth(open, std::max(0, whole));
    for (size_t i = first, next = 0; i < end; i++) {
      if (columns_[i] == Unset) columns_[i] = widths[next++];
    }
    return !open.empty();
  };
  const auto forCells = [&](bool across, auto use) {
    for (const TReadRow& row : rows_) {
      size_t column = 0;
      for (size_t i = 0; i < row.Spans.size(); i++) {
        const TCellSpan& span = row.Spans[i];
        const size_t end = column + static_cast<size_t>(span.Columns);
        const int index = static_cast<int>(i);
        const int32_t around = row.Row->CellPaddingAt(index, sideLeft) + row.Row->CellPaddingAt(index, sideRight);
        if ((span.Columns > 1) == across) use(span, column, end, around + Rounding);
        column = end;
      }
    }
  };
  const auto measure = [&](const TCellSpan& span, size_t first, size_t end, int32_t around) {
    for (int32_t TTextWidth::*part : {&TTextWidth::Word, &TTextWidth::Line}) {
      int32_t missing = span.Content.*part + around;
      for (size_t i = first; i < end; i++) missing -= contents[i].*part;
      for (size_t i = first; i < end && missing > 0; i++) contents[i].*part += missing / span.Columns;
    }
  };
  const auto state = [&](const TCellSpan& span, size_t first, size_t end, int32_t) {
    if (span.Width == Unset) return;
    if (fill(first, end, std::max(NarrowestColumn, ToLength(span.Width, width))) && span.Width < 0) fixed = false;
  };
  forCells(false, measure);
  forCells(true, measure);
  forCells(false, state);
  forCells(true, state);
  int32_t said = 0, words = 0;  // who takes it all leaves the others room for their words
  for (size_t i = 0; i < count; i++) {
    if (columns_[i] == Unset)
      words += contents[i].Word;
    else
      said += columns_[i];
  }
  for (int32_t& column : columns_) {
    if (column != Unset && words > 0 && said + words > width && words < width / 2) {
      column = MulDiv(column, width - words, said);
    }
  }
  if (fill(0, count, width)) fixed = false;
  return columns_;
}

void TReader::EndTable(int32_t stated) {
  if (rows_.empty()) return;
  const int32_t width = stated == Unset ? room_.cx : std::min<int32_t>(ToLength(stated, room_.cx), room_.cx);
  bool fixed = false;
  std::vector<int32_t> edges = {0};
  for (const int32_t column : ColumnWidths(width, fixed)) edges.push_back(edges.back() + column);
  const int32_t room = std::min<int32_t>(room_.cx, WidestTable);  // pages of the web are wider than paper
  const int32_t whole = std::max(edges.back(), room);
  // Only lengths fix its width. Else it follows that of the text.
  const bool follows = stated == Unset ? !fixed : stated < 0;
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
