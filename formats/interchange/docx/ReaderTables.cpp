// Tables with their styles. One within a cell or a text box gives only its paragraphs.
#include <numeric>

#include "document/layout/FormerRules.h"
#include "formats/interchange/docx/Reader.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"

namespace docx {

namespace {

// Widths and borders here are in twips except WholeWidth, which is a full line in fiftieths of a
// percent.
constexpr int32_t UnknownWidth = 180, NarrowestCell = 20, WholeWidth = 5000, UsualBorder = 10, UsualMargin = 108;
// Ends the climb through w:basedOn when styles are based on each other in a circle.
constexpr int DeepestBase = 32;
// Limits how far a single cell can stretch the grid, whatever number the file states.
constexpr size_t WidestSpan = 1000;

// The order is that of the digits in the value of w:cnfStyle.
enum TCondition {
  // The values also serve as bit positions in the table's Conditions, so inserting or moving one
  // changes both the reading of w:cnfStyle and the range that IsColumns() tests.
  FirstRow,
  LastRow,
  FirstColumn,
  LastColumn,
  OddColumns,
  EvenColumns,
  OddRows,
  EvenRows,
  NorthEast,
  NorthWest,
  SouthEast,
  SouthWest
};
// Not a bit position: it marks a format that comes from the style as a whole and must not be used
// in a shift.
constexpr int WholeTable = -1;
bool IsRows(int place) { return place == FirstRow || place == LastRow || place == OddRows || place == EvenRows; }
bool IsColumns(int place) { return place >= FirstColumn && place <= EvenColumns; }

// The later hold over the earlier.
constexpr TKeyword Conditions[] = {{u"band1Vert", OddColumns}, {u"band2Vert", EvenColumns}, {u"band1Horz", OddRows},
                                   {u"band2Horz", EvenRows},   {u"firstCol", FirstColumn},  {u"lastCol", LastColumn},
                                   {u"firstRow", FirstRow},    {u"lastRow", LastRow},       {u"neCell", NorthEast},
                                   {u"nwCell", NorthWest},     {u"seCell", SouthEast},      {u"swCell", SouthWest}};

// Newer files have an attribute for each part of a table's look, older ones a bit of the value.
struct TLookPart {
  std::string_view Name;
  int32_t Bit;
};
constexpr TLookPart LookOfFirstRow = {"w:firstRow", 0x20}, LookOfLastRow = {"w:lastRow", 0x40},
                    LookOfFirstColumn = {"w:firstColumn", 0x80}, LookOfLastColumn = {"w:lastColumn", 0x100},
                    LookWithoutRowBands = {"w:noHBand", 0x200}, LookWithoutColumnBands = {"w:noVBand", 0x400};

bool Has(const TXML* look, const TLookPart& part) {
  // An attribute that is present decides even when it is false. Otherwise the bits do: 04A0 holds
  // 0x400, 0x80 and 0x20, thus a first row, a first column and no column bands.
  if (look->HasAttr(part.Name)) return IsTrue(look->Attr(part.Name));
  const int32_t bits = HexToInt(WideToUtf8(Val(look)));
  return bits != NotHex && bits & part.Bit;
}

// The rows of a table or the cells of a row, whatever they are wrapped in.
void AddParts(std::vector<const TXML*>& parts, const TXML* node, std::string_view name) {
  // A part that was found isn't searched itself, so the rows and cells of a table inside a cell
  // aren't mixed with those of the outer one.
  for (const TXML* child : *node) {
    if (child->Name == name) {
      parts.push_back(child);
    } else {
      AddParts(parts, child, name);
    }
  }
}

std::vector<const TXML*> FindParts(const TXML* node, std::string_view name) {
  std::vector<const TXML*> parts;
  AddParts(parts, node, name);
  return parts;
}

bool IsDeletedCell(const TXML* cell) { return Exists(cell->FindChild("w:tcPr")->FindChild("w:cellDel")); }

bool IsDeletedRow(const TXML* row) {
  // A row is also gone when each of its cells is deleted. One without cells isn't, since all_of
  // would be true for an empty list.
  if (Exists(row->FindChild("w:trPr")->FindChild("w:del"))) return true;
  const std::vector<const TXML*> cells = FindParts(row, "w:tc");
  return !cells.empty() && std::ranges::all_of(cells, IsDeletedCell);
}

// How many rows or columns a stripe has.
size_t BandSize(const std::vector<const TXML*>& styles, std::string_view name) {
  // Styles are listed from the base to the derived, so the last one that states a size wins. The
  // result is at least 1, as it is used as a divisor.
  int32_t size = 1;
  for (const TXML* style : styles) size = NumberVal(style->FindChild("w:tblPr")->FindChild(name), size);
  return static_cast<size_t>(std::max(1, size));
}

void ReadWidth(const TXML* node, int32_t& width, int32_t least = 0) {
  // Types other than nil and dxa leave the width alone, as does a dxa without a number, so an
  // inherited value survives.
  const std::u16string_view type = node->Attr("w:type");
  if (type == u"nil") width = 0;
  if (type == u"dxa" && Number(node, "w:w", Unset) != Unset)
    width = std::clamp(Number(node, "w:w", 0), least, LongestLength);
}

// In parts of WholeWidth; 0 when it isn't one.
int32_t ReadShare(const TXML* width) {
  // Both spellings lead to the same unit: "50%" is 50 times 50 and gives 2500, as does a plain
  // 2500. Clamping before the multiplication keeps "120%" at 5000.
  const int32_t unit = width->Attr("w:w").ends_with(u'%') ? WholeWidth / 100 : 1;
  const int32_t share = width->Attr("w:type") == u"pct" ? Number(width, "w:w", 0) : 0;
  return std::clamp(share, 0, WholeWidth / unit) * unit;
}

// least is 0 for skipped columns and 1 for cells, which also keeps negative numbers from turning
// into huge unsigned ones.
size_t ReadSpan(const TXML* node, int32_t least) {
  return std::min(static_cast<size_t>(std::max(least, NumberVal(node, least))), WidestSpan);
}

// Called for one style after another, then for the table and the exceptions of a row. What a layer
// doesn't state must therefore stay as it is.
void ReadTableProps(TRowFormat& row, const TXML* props) {
  const TXML* borders = props->FindChild("w:tblBorders");
  for (const TSide& side : Sides) {
    ReadBorder(FindSide(borders, side), row.TableBorders[side.Index]);
    ReadWidth(FindSide(props->FindChild("w:tblCellMar"), side), row.CellPadding[side.Index]);
  }
  ReadBorder(borders->FindChild("w:insideH"), row.TableBorders[BetweenRows]);
  ReadBorder(borders->FindChild("w:insideV"), row.TableBorders[BetweenColumns]);
  // The position of a floating table is read second and so wins over w:jc. The remainder keeps the
  // result below paJustify.
  for (const std::u16string_view place :
       {Val(props->FindChild("w:jc")), props->FindChild("w:tblpPr")->Attr("w:tblpXSpec")}) {
    row.Alignment = CodeOf(Alignments, place, row.Alignment) % paJustify;
  }
  if (row.Alignment == paLeft) ReadWidth(props->FindChild("w:tblInd"), row.LeftEdge, -LongestLength);
  // The type is enough for an override: "auto" yields a share of 0 and so takes away one that a
  // style had set.
  if (const TXML* width = props->FindChild("w:tblW"); width->HasAttr("w:type")) row.PreferredWidth = ReadShare(width);
  row.TableShading = ReadShading(props->FindChild("w:shd"), row.TableShading);
}

void ReadRowProps(TRowFormat& row, const TXML* props) {
  if (const TXML* height = props->FindChild("w:trHeight"); Exists(height)) {
    // An exact height is kept as a negative number, any other as a positive one: 400 with the rule
    // "exact" becomes -400.
    row.Height = std::clamp(NumberVal(height, 0), 0, LongestLength) * (height->Attr("w:hRule") == u"exact" ? -1 : 1);
  }
  // Presence is checked first, so that a switch stated as off can undo what a style turned on,
  // while a missing one changes nothing.
  if (const TXML* keep = props->FindChild("w:cantSplit"); Exists(keep)) row.KeepTogether = IsOn(keep);
  if (const TXML* header = props->FindChild("w:tblHeader"); Exists(header)) row.HeaderRow = IsOn(header);
}

constexpr int32_t MeansNothing = 100;  // as the width of a table's widest column

int32_t ReadTwips(const TXML* width) {  // 0 when it says none
  int32_t twips = 0;
  ReadWidth(width, twips);
  return twips > MeansNothing ? twips : 0;
}

// The columns of a table that says nothing of them are as wide as its cells say. Those of which these say nothing
// either share what is left, and the table fills the line unless somebody gives a measure.
std::vector<int32_t> GridOfCells(const std::vector<const TXML*>& rows, const TXML* tableWidth, int32_t& share) {
  constexpr int32_t FullLine = 9000;  // which is scaled to that of the text
  struct TCell {
    size_t Column, Span;
    int32_t Width;
  };
  const int32_t given = ReadTwips(tableWidth), whole = given > 0 ? given : FullLine;
  bool hasMeasure = given > 0;
  std::vector<TCell> cells;
  size_t count = 1;
  for (const TXML* row : rows) {
    size_t column = ReadSpan(row->FindChild("w:trPr")->FindChild("w:gridBefore"), 0);
    for (const TXML* cell : FindParts(row, "w:tc")) {
      const TXML *props = cell->FindChild("w:tcPr"), *width = props->FindChild("w:tcW");
      const size_t span = ReadSpan(props->FindChild("w:gridSpan"), 1);
      const int32_t twips = ReadTwips(width);
      hasMeasure |= twips > 0;
      if (column < WidestSpan)
        cells.push_back({column, std::min(span, WidestSpan - column), twips + whole * ReadShare(width) / WholeWidth});
      column += span;
      count = std::max(count, std::min(column, WidestSpan));
    }
  }
  std::vector<int32_t> grid(count);
  // Gives what is left of the width to the columns still at 0, in equal parts: 3000 over {1000, 0,
  // 0} makes 1000 for both open ones. Widths already set aren't changed, and nothing happens if
  // less than a twip would fall to each.
  const auto fill = [](std::span<int32_t> columns, int32_t width) {
    const auto open = static_cast<int32_t>(std::ranges::count(columns, 0));
    const int32_t rest = width - std::accumulate(columns.begin(), columns.end(), 0);
    if (open > 0 && rest >= open) std::ranges::replace(columns, 0, rest / open);
  };
  // Cells of one column must be used before wider ones, which then share out just the remainder.
  // Among equal spans the earlier row keeps its precedence.
  std::ranges::stable_sort(cells, {}, &TCell::Span);
  for (const TCell& cell : cells) fill(std::span(grid).subspan(cell.Column, cell.Span), cell.Width);
  fill(grid, whole);
  std::ranges::replace(grid, 0, UnknownWidth);
  if (!hasMeasure && share == 0) share = WholeWidth;
  return grid;
}

// Columns of which only deleted cells and parts of merged ones are left lose their width, so that the merged cells
// still end where the others do. Cells that would have no width left keep their columns.
void CloseDeletedColumns(std::vector<int32_t>& grid, const std::vector<const TXML*>& rows) {
  std::vector<bool> closed(grid.size());
  // The first pass closes the columns of deleted cells. The second looks at the cells that stay
  // and opens their columns again if every one of them is closed. With a deleted cell in column 0
  // and, in another row, a cell over columns 0 and 1, column 0 stays closed and {1000, 1000}
  // becomes {0, 1000}.
  for (const bool deleted : {true, false}) {
    for (const TXML* row : rows) {
      size_t column = ReadSpan(row->FindChild("w:trPr")->FindChild("w:gridBefore"), 0);
      for (const TXML* cell : FindParts(row, "w:tc")) {
        const size_t first = std::min(column, grid.size());
        column += ReadSpan(cell->FindChild("w:tcPr")->FindChild("w:gridSpan"), 1);
        const auto begin = closed.begin() + static_cast<ptrdiff_t>(first);
        const auto end = closed.begin() + static_cast<ptrdiff_t>(std::min(column, grid.size()));
        if (IsDeletedCell(cell) != deleted) continue;
        if (deleted || std::find(begin, end, false) == end) std::fill(begin, end, deleted);
      }
    }
  }
  for (size_t i = 0; i < grid.size(); i++) {
    if (closed[i]) grid[i] = 0;
  }
}

using TSideFlags = std::array<bool, std::size(Sides)>;  // by TBorderSide

// inner: which sides lie within the part of the table that the properties are for.
void ReadCellProps(TTableCell& cell, const TXML* props, const TSideFlags& inner = {}) {
  const TXML* borders = props->FindChild("w:tcBorders");
  for (const TSide& side : Sides) {
    // A side within the part gets the inner border, upright for left and right, level for top and
    // bottom. Padding has no such difference.
    const bool upright = side.Index == sideLeft || side.Index == sideRight;
    ReadBorder(!inner[side.Index] ? FindSide(borders, side) : borders->FindChild(upright ? "w:insideV" : "w:insideH"),
               cell.Borders[side.Index]);
    ReadWidth(FindSide(props->FindChild("w:tcMar"), side), cell.Padding[side.Index]);
  }
  cell.RelativeWidth = Exists(props->FindChild("vlt:tcRelativeWidth"));
  // A w:vMerge without a value continues the cell above; "restart" begins a merged one.
  if (const TXML* merge = props->FindChild("w:vMerge"); Exists(merge)) {
    cell.VMerged = true;
    cell.VMergeFirst = Val(merge) == u"restart";
  }
  cell.VertAlign = static_cast<uint8_t>(CodeOf(CellAlignments, Val(props->FindChild("w:vAlign")), cell.VertAlign));
  cell.Shading = ReadShading(props->FindChild("w:shd"), cell.Shading);
}

}  // namespace

// --- Styles

void TReader::ReadTableStyle(TRowFormat& row, const TXML* style, int depth) {
  if (!Exists(style) || depth > DeepestBase) return;
  // The base is read first, so that the derived style overrides it and comes later in Styles.
  // at_.Table must be set before this is called.
  ReadTableStyle(row, sheets_.FindTableStyle(Val(style->FindChild("w:basedOn"))), depth + 1);
  ReadTableProps(row, style->FindChild("w:tblPr"));
  at_.Table->Styles.push_back(style);
}

void TReader::AddConditions(const TXML* props) {
  // The bits stored in the file are used only for a table without a w:tblLook; with one, the
  // conditions are worked out from the position.
  if (at_.Table->Look) return;
  const std::u16string_view bits = Val(props->FindChild("w:cnfStyle"));
  for (size_t i = 0; i < std::min(bits.size(), std::size(Conditions)); i++) {
    if (bits[i] == u'1') at_.Table->Conditions |= static_cast<TConditions>(1 << i);
  }
}

// All header rows look like the first one.
void TReader::AddRowConditions(bool header) {
  TTableState& table = *at_.Table;
  // Counted before the return, because Cell() needs RowCount to know whether a row lies above.
  const size_t index = table.RowCount++;
  if (!table.Look) return;
  // TopRows grows only while header rows follow one another from the top; a header row further
  // down counts as an ordinary one.
  if (Has(table.Look, LookOfFirstRow) && (index == 0 || (header && index == table.TopRows))) table.TopRows = index + 1;
  if (index < table.TopRows) {
    table.Conditions |= 1 << FirstRow;
  } else if (table.InLastRow && Has(table.Look, LookOfLastRow)) {
    table.Conditions |= 1 << LastRow;
  } else if (!Has(table.Look, LookWithoutRowBands)) {
    // Stripes start after the top rows. With one of these and a size of 2, rows 1 and 2 are odd
    // and rows 3 and 4 even.
    const size_t band = (index - table.TopRows) / BandSize(table.Styles, "w:tblStyleRowBandSize");
    table.Conditions |= 1 << (band % 2 == 0 ? OddRows : EvenRows);
  }
}

void TReader::AddCellConditions(size_t span) {
  TTableState& table = *at_.Table;
  if (!table.Look) return;
  const bool hasFirst = Has(table.Look, LookOfFirstColumn);
  // Corners need both their row and their column, so the row's conditions must have been set by
  // AddRowConditions() already.
  const bool top = table.Conditions >> FirstRow & 1, bottom = table.Conditions >> LastRow & 1;
  if (hasFirst && table.Column == 0) {
    table.Conditions |= 1 << FirstColumn | top << NorthWest | bottom << SouthWest;
  } else if (table.Column + span >= table.Grid.size() && Has(table.Look, LookOfLastColumn)) {
    table.Conditions |= 1 << LastColumn | top << NorthEast | bottom << SouthEast;
  } else if (!Has(table.Look, LookWithoutColumnBands)) {
    // A first column with its own look isn't part of the stripes. Column 0 was dealt with above in
    // that case, so the subtraction can't go below zero.
    const size_t band = (table.Column - hasFirst) / BandSize(table.Styles, "w:tblStyleColBandSize");
    table.Conditions |= 1 << (band % 2 == 0 ? OddColumns : EvenColumns);
  }
}

std::vector<TReader::TTableFormat> TReader::TableFormats(std::string_view kind) const {
  // Sorted from weak to strong: the styles as a whole, then the conditions in the order of their
  // list, with base styles before derived ones each time. Callers apply them in turn, so the last
  // word wins.
  std::vector<TTableFormat> formats;
  const auto add = [&](const TXML* holder, int place = WholeTable) {
    if (const TXML* props = holder->FindChild(kind); Exists(props)) formats.push_back({props, place});
  };
  for (const TXML* style : at_.Table->Styles) add(style);
  for (const auto& [name, place] : Conditions) {
    if (!(at_.Table->Conditions >> place & 1)) continue;
    for (const TXML* style : at_.Table->Styles) add(style->FindChildWithAttr("w:tblStylePr", "w:type", name), place);
  }
  return formats;
}

// --- Tables, rows, cells

void TReader::Table(const TXML* node) {
  // Rows and cells of such a table find no place for themselves either and pass on to their
  // children in the same way, until the paragraphs are reached.
  if (at_.Table || at_.InParagraph || builder_.HasFlatTables()) {
    builder_.Lose(at_.Table ? lkInnerTables : lkOther);
    return Children(node);
  }
  EndLooseText();
  TTableState table{.Template = RowWithoutBorders()};
  for (TBorder& border : table.Template.TableBorders) border.Width = UsualBorder;
  for (const TBorderSide side : {sideLeft, sideRight}) table.Template.CellPadding[side] = UsualMargin;
  for (const TXML* column : *node->FindChild("w:tblGrid")) {
    if (column->Name == "w:gridCol") table.Grid.push_back(std::clamp(Number(column, "w:w", 0), 0, LongestLength));
  }
  // Programs that leave the widths to the reader write none, or the same few twips for all columns.
  if (std::ranges::all_of(table.Grid, [](int32_t width) { return width <= MeansNothing; })) table.Grid.clear();
  // Points to a local variable, so it has to be set back before this method ends. The reading of
  // styles and the calls for rows and cells below depend on it.
  at_.Table = &table;
  const TXML* props = node->FindChild("w:tblPr");
  NoteWhatIsLost(props);
  // From weak to strong: default style, the table's own style with its bases, then direct
  // properties.
  ReadTableStyle(table.Template, sheets_.DefaultTableStyle, 0);
  ReadTableStyle(table.Template, sheets_.FindTableStyle(Val(props->FindChild("w:tblStyle"))), 0);
  ReadTableProps(table.Template, props);
  // Under the former rules it is the text that begins where the indent says, not the border.
  TRowFormat& row = table.Template;
  // With an indent of 0 and a left padding of 108 the edge goes to -108. This must wait until all
  // layers have been read, as each may change padding or alignment.
  if (doc_.StateFlags[sfFormerRules] && row.Alignment == paLeft) row.LeftEdge -= std::max(0, row.CellPadding[sideLeft]);
  if (const TXML* look = props->FindChild("w:tblLook"); Exists(look)) table.Look = look;
  std::vector<const TXML*> rows = FindParts(node, "w:tr");
  // Deleted rows go first, so that the look of the last row falls to the last one that stays, and
  // their cells don't shape the grid.
  std::erase_if(rows, IsDeletedRow);
  if (!rows.empty()) table.LastRow = rows.back();
  if (table.Grid.empty()) table.Grid = GridOfCells(rows, props->FindChild("w:tblW"), row.PreferredWidth);
  CloseDeletedColumns(table.Grid, rows);
  Children(node);
  at_.Table = nullptr;
}

void TReader::Row(const TXML* node) {
  const TXML* props = node->FindChild("w:trPr");
  NoteWhatIsLost(props);
  if (IsDeletedRow(node)) return builder_.Lose(lkReview);
  if (!at_.Table || at_.Table->InRow || at_.InParagraph) return Children(node);
  parts_.Spend(sizeof(TTableRow) + sizeof(TPar));
  TTableState& table = *at_.Table;
  // Starts afresh from the template, so that the exceptions and heights of one row don't reach the
  // next.
  builder_.Row = {table.Template, {}};
  TRowFormat& row = builder_.Row.Format;
  ReadTableProps(row, node->FindChild("w:tblPrEx"));
  AddConditions(props);
  // Has to be known before AddRowConditions(), which in turn must come before TableFormats() picks
  // the formats for the row.
  table.InLastRow = node == table.LastRow;
  AddRowConditions(IsOn(props->FindChild("w:tblHeader")));
  for (const TTableFormat& each : TableFormats("w:trPr")) ReadRowProps(row, each.Props);
  ReadRowProps(row, props);
  table.Column = std::min(ReadSpan(props->FindChild("w:gridBefore"), 0), table.Grid.size());
  const auto before = std::span(table.Grid).first(table.Column);
  // The skipped columns move the row to the right: an edge of -108 and a first column of 1000 give
  // 892.
  row.LeftEdge = std::min(std::accumulate(before.begin(), before.end(), row.LeftEdge), LongestLength);

  table.InRow = true;
  Children(node);
  builder_.EndRow();
  table.InRow = false;
  // The conditions of this row would otherwise add up with those of the next.
  table.Conditions = 0;
}

void TReader::Cell(const TXML* node) {
  const TXML* props = node->FindChild("w:tcPr");
  NoteWhatIsLost(props);
  const bool deleted = IsDeletedCell(node);
  if (!at_.Table || !at_.Table->InRow || InCell() || at_.InParagraph) {
    if (!deleted) Children(node);
    return;
  }
  const size_t span = ReadSpan(props->FindChild("w:gridSpan"), 1);
  TTableState& table = *at_.Table;
  if (deleted) {
    // The cell vanishes but its columns are still passed, so the cells after it keep their places
    // in the grid.
    table.Column += span;
    return;
  }
  parts_.Spend(sizeof(TTableCell) + sizeof(TPar));
  // The conditions of a cell are added to those of its row and must be taken back at the end, or
  // the next cell would inherit them.
  const TConditions outer = table.Conditions;
  AddConditions(props);
  AddCellConditions(span);
  TTableCell cell = CellWithoutBorders();
  for (const auto& [style, place] : TableFormats("w:tcPr")) {
    // A format for rows runs across the table, so the borders between its cells are inner ones;
    // one for columns does so from top to bottom. For the whole table both hold, for a single
    // corner neither.
    const bool wide = IsRows(place) || place == WholeTable, high = IsColumns(place) || place == WholeTable;
    TSideFlags inner;
    inner[sideLeft] = wide && table.Column > 0;
    inner[sideRight] = wide && table.Column + span < table.Grid.size();
    inner[sideTop] = high && table.RowCount > 1;
    inner[sideBottom] = high && !table.InLastRow;
    ReadCellProps(cell, style, inner);
  }
  ReadCellProps(cell, props);

  TRowFormat& row = builder_.Row.Format;
  int32_t width = 0;
  for (size_t i = 0; i < span; i++, table.Column++) {
    // Columns beyond the grid still get a width, so a row longer than the grid doesn't collapse.
    width += table.Column < table.Grid.size() ? table.Grid[table.Column] : UnknownWidth;
  }
  const int32_t left = row.CellLeft(row.CellCount());
  // The right edge stays at least NarrowestCell beyond the left, even where the columns were
  // closed to 0 or the longest length is reached.
  cell.RightEdge = std::max(std::min(left + width, LongestLength), left + NarrowestCell);
  if (row.CellCount() < TRowFormat::MaxCells) {
    const TXML* join = props->FindChild("w:hMerge");
    row.Cells.push_back(cell);
    // Joined runs parallel to Cells, so an entry must be added with each cell. A w:hMerge other
    // than "restart" continues the cell before it.
    builder_.Row.Joined.push_back(Exists(join) && Val(join) != u"restart");
  } else {
    builder_.Lose();  // its text goes into the last one
  }

  table.InCell = true;
  Children(node);
  builder_.CloseCell();
  table.InCell = false;
  table.Conditions = outer;
}

}  // namespace docx
