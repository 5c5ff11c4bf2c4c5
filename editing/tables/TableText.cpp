// New tables, empty or made of text, and tables that become text again.
#include <algorithm>
#include <set>

#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/Lists.h"
#include "editing/places/CollapsedText.h"
#include "editing/tables/QuotedLists.h"
#include "editing/tables/TableChanges.h"
#include "editing/tables/TableSelection.h"
#include "editing/tables/TextForTable.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/NewParagraphs.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Tables.h"

namespace {

// At 20 twips to the point, cells get 5.4 points of room at each side and lines half a point wide.
// NewRow sets both first, and a template's row then replaces them.
constexpr int32_t SidePadding = 108, LineWidth = 10;  // twips

constexpr TParProp PageProps[] = {ppKeepWithNext, ppKeepTogether, ppPageBreakBefore};  // for rows to decide

// Works on a copy, so the paragraph that gives the format keeps its own. The page properties
// become 0 rather than Unset; LeaveTable brings them back from the style when the text leaves its
// table.
TParFormat CellFormat(TParFormat format) {
  for (const TParProp prop : PageProps) format.Set(prop, 0);
  for (const TParProp prop : {ppCollapsed, ppBorders}) format.Set(prop, 0);
  format.Set(ppInTable, 1);
  return format;
}

// What the style says of pages holds again.
void LeaveTable(TPar& par) {
  par.Format.Set(ppInTable, 0);
  TParFormat format;
  if (const TStyle* style = par.GetStyle()) style->ResolveFormat(nullptr, &format);
  // Only a 1 from the style is written. Where the style has none of these, or there is no style,
  // the paragraph keeps what it has.
  for (const TParProp prop : PageProps) {
    if (format[prop] == 1) par.Format.Set(prop, 1);
  }
}

// The first of a template stands for the first, its last for the last, and the last but one for all that are left.
size_t Pick(size_t available, int index, int count) {
  // With 4 available and a count of 6, the indexes 0 to 5 pick 0, 1, 2, 2, 2, 3. With 2 available,
  // the middle ones fall back to 0. At least one must be available, which PickRow sees to before
  // rows or cells are picked.
  const int last = static_cast<int>(available) - 1;
  return static_cast<size_t>(index == 0 ? 0 : index == count - 1 ? last : std::max(0, std::min(index, last - 1)));
}

// Null when the template has none.
const TTableTemplate::TRow* PickRow(const TTableTemplate& pattern, int index, int rows) {
  if (pattern.Rows.empty()) return nullptr;
  const TTableTemplate::TRow& row = pattern.Rows[Pick(pattern.Rows.size(), index, rows)];
  // A row needs both lists: Cells for the formats of the text, Format.Cells for the look of the
  // cells. Callers pick from either with Pick, which can't work on an empty one.
  return row.Cells.empty() || row.Format.Cells.empty() ? nullptr : &row;
}

// The layout spreads its cells over the width of the text.
TRowFormat NewRow(const TTableTemplate& pattern, int index, int rows, int columns) {
  TRowFormat row;
  row.PreferredWidth = FullTableWidth;
  row.CellPadding = {SidePadding, 0, SidePadding, 0};
  row.Cells.resize(static_cast<size_t>(columns));
  for (TTableCell& cell : row.Cells) cell.Borders.fill({LineWidth, bsSingle, AutoColor, 0});
  const TTableTemplate::TRow* picked = PickRow(pattern, index, rows);
  if (!picked) return row;

  // Alignment, left edge and width come from the first row of the template for each new row, so
  // that the rows of one table agree. Height, padding and the rest come from the row that was
  // picked.
  const TRowFormat &first = pattern.Rows[0].Format, &own = picked->Format;
  row.Alignment = first.Alignment;
  row.LeftEdge = first.LeftEdge;
  if (first.PreferredWidth > 0) row.PreferredWidth = first.PreferredWidth;
  row.Height = own.Height;
  row.CellPadding = own.CellPadding;
  row.KeepTogether = own.KeepTogether;
  row.HeaderRow = own.HeaderRow;
  for (int c = 0; c < columns; c++) {
    TTableCell& cell = row.Cells[static_cast<size_t>(c)];
    const TTableCell& like = own.Cells[Pick(own.Cells.size(), c, columns)];
    cell.Padding = like.Padding;
    cell.VertAlign = like.VertAlign;
    cell.Borders = like.Borders;
    cell.Shading = like.Shading;
  }
  return row;
}

// Needs one edge more than the row has cells: the left edge of the row, then the right edge of
// each cell. For two cells, 0, 2000, 5000 puts LeftEdge at 0 and the right edges at 2000 and 5000.
void SetEdges(TRowFormat& row, const std::vector<int32_t>& edges) {
  row.PreferredWidth = 0;
  row.LeftEdge = edges[0];
  for (size_t c = 0; c < row.Cells.size(); c++) row.Cells[c].RightEdge = edges[c + 1];
}

// What belongs to the document, or to the place in it, is not taken from a template.
void TakeTextFormats(const std::pair<TParFormat, TCharFormat>& pattern, TParFormat& parFormat,
                     TCharFormat& charFormat) {
  // These are copies, so clearing properties here leaves the template as it is for the next cell.
  auto [par, chars] = pattern;
  for (const TParProp prop : {ppPageBreakBefore, ppStyle, ppOutlineLevel, ppList, ppListLevel, ppCollapsed})
    par.Set(prop, Unset);
  for (const TCharProp prop : {cpFont, cpSize, cpCharStyle, cpLanguage}) chars[prop] = Unset;
  OverrideParProps(parFormat, par);
  OverrideCharProps(charFormat, chars);
}

// What comes below a heading has neither its ground nor its place on each page.
TRowFormat RowLikeNeighbour(TRowFormat row, int columns, bool belowHeading) {
  // The row is a copy of the neighbour's. Its merges are dropped, as the new row neither goes on
  // with a cell above nor begins such a cell itself.
  row.HeaderRow = row.HeaderRow && !belowHeading;
  for (TTableCell& cell : row.Cells) {
    cell.VMerged = cell.VMergeFirst = false;
    if (belowHeading) cell.Shading = AutoColor;
  }
  if (row.CellCount() == columns) return row;
  // With another number of columns the old width is shared out evenly. Each edge is reckoned from
  // the whole width, so rounding doesn't add up: 1000 twips in 3 columns end at 333, 667 and 1000,
  // just where the old row ended.
  const int32_t width = row.Cells.back().RightEdge - row.LeftEdge;
  row.Cells.resize(static_cast<size_t>(columns), TTableCell(row.Cells.back()));
  for (int c = 0; c < columns; c++)
    row.Cells[static_cast<size_t>(c)].RightEdge = row.LeftEdge + MulDiv(width, c + 1, columns);
  return row;
}

// A cell can't go on in another column or on another page.
void MakeLineBreaks(TContent& content) {
  // One break takes the place of another in the same unit, so nothing moves while the loop runs.
  for (const TContentItem& item : content) {
    if (item.IsTag(tkChar) && (item.Value == scPageBreak || item.Value == scColumnBreak))
      content.SetValue(item.Unit, scLineBreak);
  }
}

// Offsets in this text are also offsets in the paragraph, as only its last character is cut off.
// The functions below rely on that when they remove or cut by offset.
std::u16string WithoutMark(TPar& par) {
  return par.GetText().substr(0, static_cast<size_t>(std::max(0, par.Length() - 1)));
}

// Offsets count characters, while the content is counted in units, and one character may take
// several of these. So the character's first and end unit are looked up before anything is
// deleted.
void RemoveChar(TPar& cell, int32_t offset) {
  const int32_t unit = cell.CharToUnit(offset);
  cell.Content.Delete(unit, cell.CharEndUnit(offset) - unit);
  cell.ContentChanged();
}

void RemoveQuotes(TPar& cell) {  // which has its mark
  const std::vector<int32_t> quotes = FindQuotes(WithoutMark(cell));
  // From the last to the first, so that the offsets still to come stay right. In "a,b" with its
  // quotes at 0 and 4, removing the one at 0 first would put the other at 3.
  for (size_t i = quotes.size(); i-- > 0;) RemoveChar(cell, quotes[i]);
}

// The blanks round a comma or a dash belong to it; but not what they stand in, such as a link.
void RemoveBlanks(TPar& cell, bool inFront, bool behind) {
  // The local text shrinks with the cell at its end, so a cell of nothing but blanks is emptied
  // once and the second loop finds nothing left. In front, offset 0 is removed each time, because
  // the next blank moves up to it.
  std::u16string text = WithoutMark(cell);
  for (; behind && !text.empty() && BlankChars.Contains(text.back()); text.pop_back())
    RemoveChar(cell, static_cast<int32_t>(text.size()) - 1);
  for (size_t i = 0; inFront && i < text.size() && BlankChars.Contains(text[i]); i++) RemoveChar(cell, 0);
}

// The cells that a paragraph gives, at most so many. The last one ends with the paragraph's mark, the others with none.
std::vector<TContent> CutAtSeparators(TPar& par, char16_t separator, bool quoted, int most) {
  // Gives at least one cell, even for an empty paragraph: that cell holds just the mark. The
  // pieces are copies, and the paragraph itself isn't changed.
  const std::u16string text = WithoutMark(par);
  std::vector<TContent> cells;
  int32_t from = 0;
  for (const int32_t at : FindSeparators(text, separator, quoted)) {
    // The last cell allowed takes the whole rest, with its separators: "a,b,c" with at most 2
    // gives "a" and "b,c".
    if (static_cast<int>(cells.size()) + 1 >= most) break;
    cells.push_back(par.GetPiece(from, at));
    from = at + 1;
  }
  TContent& last = cells.emplace_back(par.GetPiece(from, par.Length()));
  // Several tabs in a row put a last text under others. Where more columns follow, each of them stands for one.
  const size_t textStart = text.find_first_not_of(u'\t', static_cast<size_t>(from));
  // With at most 2 cells, "a", three tabs and "b" leave two tabs in front of "b", which go. If
  // another tab followed behind "b", all would stay, since the rest then holds columns of its own.
  // A rest of nothing but tabs is emptied too.
  const bool alignsText = separator == u'\t' && text.find(u'\t', textStart) == std::u16string::npos;
  // After a deletion the next item stands at the same unit, so the unit stays. Items without
  // length, such as formats, are passed over, and the first other character ends the loop.
  for (int32_t unit = 0; alignsText && unit < last.UnitCount();) {
    const TContentItem item = last.ItemAt(unit);
    if (item.IsTag(tkChar) && item.Value == scTab) {
      last.Delete(unit, TContent::TagUnits);
    } else {
      unit = item.Length() == 0 ? item.EndUnit() : last.UnitCount();
    }
  }
  return cells;
}

// The next paragraph goes on in this one, behind a separator in the place of its mark.
void Join(TPar& par, char16_t separator, const TContent& next) {
  // The paragraph must end with its mark, which goes first; the mark of the next text then ends
  // the whole.
  par.Content.Delete(par.CharToUnit(par.Length() - 1), TContent::TagUnits);
  par.Content.AddText({&separator, 1});
  // Formats in the content hold until they are changed, so those in force at the end are gathered
  // here and led back to the default. Otherwise a bold end would make the text that is joined bold
  // too.
  TCharFormat current = DefaultCharFormat();
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
  }
  par.Content.AddFormat(DefaultCharFormat(), current);
  par.Content.Add(next);
  par.ContentChanged();
}

// Being in a list isn't enough: the level at which the paragraph stands must be numbered as well.
bool HasNumber(const TPar& par) {
  const TAutoList* list = par.GetList();
  return list && list->IsNumberedLevel(par.Format[ppListLevel]);
}

// What a paragraph holds, behind the number that it has from a list.
TContent WithNumber(TPar& par) {
  // Without a number the content comes back as it is. Before an otherwise empty paragraph, the
  // blanks that end the number are dropped, so "1. " becomes "1.".
  std::u16string number = HasNumber(par) ? par.GetListNumberText() : u"";
  while (par.Length() == 1 && number.ends_with(u' ')) number.pop_back();
  if (number.empty()) return par.Content;
  const TContentItem begin = par.Content.ItemAt(0);
  const TField* first = begin.IsTag(tkFieldBegin) ? TField::FromHandle(begin.Value) : nullptr;
  // The tag that begins a header, footer or note has to stay first in its story, so the number
  // goes in behind it.
  const bool beginsStory = first && (first->Kind == fkHeaderFooter || first->Kind == fkNote);
  TContent text, content = par.Content;
  const TCharFormat look = par.GetPlainFormat(0);
  // The number looks like the first character of the text. Behind it the format returns to the
  // default, from which the formats of the content itself set out.
  text.AddFirstFormat(look);
  text.AddText(number);
  text.AddFormat(DefaultCharFormat(), look);
  content.Insert(beginsStory ? TContent::TagUnits : 0, text);
  return content;
}

void LeaveIndents(TParFormat& format) {  // the cell gives the text its place
  for (const TParProp prop : {ppFirstIndent, ppLeftIndent, ppRightIndent}) format.Set(prop, 0);
}

void LeaveList(TParFormat& format) {
  // Without a list nothing changes, not even the indents. Callers that want those gone in any case
  // call LeaveIndents themselves.
  if (format[ppList] <= 0) return;
  for (const TParProp prop : {ppList, ppListLevel}) format.Set(prop, 0);
  LeaveIndents(format);
}

// The cell takes the place of the stop that led to its text, which stands there as it did at the stop.
void LeaveStops(TParFormat& format, int column) {
  // Column 0 was reached without a tab, column 1 by the first stop, and so on. With a centred and
  // a right stop, the second cell is centred and the third set right. Columns beyond the stops, or
  // at left ones, keep their alignment.
  const TTabTable& stops = TabManager->GetTable(format[ppTabs]);
  const TTabKind kind = column > 0 && column <= stops.Count() ? stops[column - 1].Kind : tkLeft;
  if (kind == tkRight || kind == tkDecimal) format.Set(ppAlignment, paRight);
  if (kind == tkCenter) format.Set(ppAlignment, paCenter);
  format.Set(ppTabs, 0);
}

}  // namespace

// Dashes of all the kinds listed count as one, on either side: a hyphen as separator also finds an
// en dash, and the other way round. ParagraphSeparator matches no character.
bool IsCellSeparator(char16_t character, char16_t separator) {
  const auto plain = [](char16_t c) {
    constexpr char16_t dashes[] = {scNoBreakHyphen, scOptionalHyphen, 0x2010, 0x2011, 0x2013, 0x2014, 0x2015};
    return std::find(std::begin(dashes), std::end(dashes), c) != std::end(dashes) ? u'-' : c;
  };
  return separator != ParagraphSeparator && plain(character) == plain(separator);
}

TFragment FindTextForTable(const TDocModel& doc, TFragment range) {
  auto& [start, end] = range;
  const bool lastIsEmpty = end.Par == doc.GetStoryEnd(doc.GetStory(end.Par)) && doc.GetParLength(end.Par) == 1;
  // A selection that ends at the beginning of a paragraph, or takes in the empty last one of the
  // story, doesn't mean that paragraph. It then ends with the one before.
  if ((end.Offset == 0 || lastIsEmpty) && end.Par > start.Par) end = doc.GetParEndPos(end.Par - 1);
  // Part of a single paragraph stays as selected. Once more than one is touched, they are taken
  // whole.
  return start.Par == end.Par ? range : TFragment{{start.Par, 0}, doc.GetParEndPos(end.Par)};
}

// What stood behind the place goes on in the paragraph with the next index, and callers add 1 to
// their positions accordingly.
void InsertParMark(TDocEditing& doc, const TDocPos& pos) { doc.InsertText(u"\r", pos); }

// --- Making tables

namespace {

// The empty paragraph behind a table that was made at the end of a heading or step, or in an empty one, is neither.
void BecomeText(TDocEditing& doc, int par) {
  // A list that belongs to the style goes only with the style, so Normal is applied. One that the
  // paragraph has by itself can be taken off while its style stays.
  const TStyle* style = doc.Pars[par]->GetStyle();
  const int normal = doc.Styles.IndexOfId(siNormal);
  if (doc.Pars[par]->Format[ppOutlineLevel] < BodyText || (style && style->HasList()))
    doc.ApplyStyle(doc.GetParRange(par), normal);
  else if (doc.Pars[par]->GetList())
    RemoveListFormat(doc, doc.GetParRange(par));
}

}  // namespace

void TDocEditing::InsertTable(int rows, int columns, const TTableTemplate& pattern, const std::vector<int32_t>& edges) {
  // A selection isn't replaced: the table goes behind it. From a caret, the place first moves out
  // of hidden text and in front of a drop cap.
  TDocPos pos = HasSelection() ? Selection.Last().End : BeforeDropCap(*this, SkipHiddenText(*this, Caret));
  if (pos.Offset >= GetParLength(pos.Par) || IsRowEnd(pos.Par)) {
    // Behind the mark or at the end of a row there is no place for text. The table then goes to
    // the beginning of the next paragraph, or before the mark when the area has no further one.
    pos = GetAreaEnd(pos.Par) == pos.Par ? TDocPos{pos.Par, GetParLength(pos.Par) - 1} : TDocPos{pos.Par + 1, 0};
  }
  if (IsInTable(pos.Par) || rows < 1) return;  // tables don't hold tables
  columns = std::clamp(columns, 1, TRowFormat::MaxCells);
  TCharFormat placeFormat = pos == Caret && !HasSelection() ? GetTypedFormat(*this) : GetFormatThere(*this, pos);
  placeFormat[cpVertPos] = vpBaseline;  // an exponent ends with its word
  // Must be known before the paragraph is split, as the place then moves to the beginning of a new
  // one.
  const bool atEnd = pos.Offset == GetParLength(pos.Par) - 1;
  // A table begins a paragraph of its own, apart from a table above.
  if (pos.Offset > 0 || (edges.empty() && pos.Par > 0 && IsInTable(pos.Par - 1))) {
    InsertParMark(*this, pos);
    pos = {pos.Par + 1, 0};
  }

  // All that the cells take from the paragraph is read before BecomeText changes it further down.
  // The table would otherwise not see that it was made in a heading or step.
  TParFormat placeParFormat = CellFormat(Pars[pos.Par]->Format);
  LeaveList(placeParFormat);  // the step counts, not its cells
  const int normal = Styles.IndexOfId(siNormal);
  const TStyle* style = Pars[pos.Par]->GetStyle();
  const bool likeHeading = placeParFormat[ppOutlineLevel] < BodyText || (style && style->IsHeading());
  if (likeHeading && normal >= 0) {  // nor are they headings
    placeFormat = DefaultCharFormat();
    placeParFormat = DefaultParFormat();
    Styles[normal]->ResolveFormat(&placeFormat, &placeParFormat);
    placeParFormat.Set(ppStyle, normal);
    placeParFormat = CellFormat(placeParFormat);
  }
  // Once more for all cases, since LeaveList does it only for lists and Normal may bring indents
  // of its own.
  LeaveIndents(placeParFormat);
  if (atEnd) BecomeText(*this, pos.Par);

  TTextBlock block;
  for (int r = 0; r < rows; r++) {
    const TTableTemplate::TRow* like = PickRow(pattern, r, rows);
    for (int c = 0; c < columns; c++) {
      TParFormat parFormat = placeParFormat;
      TCharFormat charFormat = placeFormat;
      if (like) TakeTextFormats(like->Cells[Pick(like->Cells.size(), c, columns)], parFormat, charFormat);
      block.Tail.AddFirstFormat(charFormat);
      block.EndPar(tkCellEnd, 0, parFormat);
    }
    // TableRows owns the row, and the mark at the row's end refers to it by its handle. Each row
    // gets an object of its own, so that it can be changed without the others.
    TTableRow* row = TableRows.Add(std::make_unique<TTableRow>(NewRow(pattern, r, rows, columns)));
    if (!edges.empty()) SetEdges(*row, edges);
    block.EndPar(tkRowEnd, row->Handle(), CellParFormat());
  }
  InsertBlock(std::move(block), pos);
  GetFittedTable(*this, pos.Par);
  LeaveCaretAt(*this, {pos.Par, 0});
}

namespace {

// The selected text gets paragraphs of its own, in one section, with an ordinary one behind them.
TFragment IsolateTextForTable(TDocEditing& doc, TFragment range) {
  // The end is split before the start, so that its position still holds. Afterwards only the
  // paragraph numbers of the range are of use: its offset at the end isn't adapted when the start
  // is split off.
  TDocPos &start = range.Start, &end = range.End;
  const int32_t mark = doc.GetParLength(end.Par) - 1;
  if (end.Offset < mark || doc.GetAreaEnd(end.Par) == end.Par) {
    // The end may lie behind the mark, but the new one goes in before it. An empty paragraph then
    // follows, which becomes ordinary text; a rest of the selected paragraph keeps its format.
    InsertParMark(doc, {end.Par, std::min(end.Offset, mark)});
    if (end.Offset >= mark) BecomeText(doc, end.Par + 1);
  }
  if (start.Offset > 0) {
    InsertParMark(doc, start);
    start = {start.Par + 1, 0};
    end.Par++;
  }
  if (doc.Pars[end.Par]->GetSectionBreak()) PartEndMark(doc, end.Par);  // what follows keeps its pages
  // Each section that ends inside the text is joined with the one behind it, so the table won't be
  // cut by a section break.
  for (int par = end.Par; par >= start.Par; par--) {
    TSection* ended = doc.Pars[par]->GetSectionBreak();
    if (!ended) continue;
    doc.JoinSections(*ended, *doc.GetSection(par + 1));
    SetLevelBesideBreak(doc, par);
  }
  return range;
}

}  // namespace

void TDocEditing::TextToTable(int columns, char16_t separator, const TTableTemplate& pattern) {
  const TFragment selected = FindTextForTable(*this, NewSelectionFragment(*this)[0]);
  // Nothing has been changed up to the loop below, so text that leaves its area or touches a table
  // is left just as it was.
  if (selected.End.Par > GetAreaEnd(selected.Start.Par)) return;
  for (int par = selected.Start.Par; par <= selected.End.Par; par++) {
    if (IsInTable(par)) return;
  }
  columns = std::clamp(columns, 1, TRowFormat::MaxCells);
  const TFlagScope ownLanguage(*this, {sfKeepLanguage});
  const TFragment range = IsolateTextForTable(*this, selected);
  const int first = range.Start.Par, last = range.End.Par;
  // A table above is preferred as the model. If there is none, the paragraph behind is looked at,
  // which IsolateTextForTable has made sure of.
  const int neighbour = first > 0 && IsInTable(first - 1) ? first - 1 : last + 1;
  GetFittedTable(*this, neighbour);
  const TTableRow* like = GetTableRow(neighbour);
  const bool belowHeading = like && neighbour < first && (like->HeaderRow || GetTable(neighbour).Rows.size() == 1);

  // Rounded up: 7 paragraphs in 3 columns give 6 / 3 + 1 = 3 rows, the last with one text and two
  // empty cells.
  const int parsInRow = separator == ParagraphSeparator ? columns : 1, rows = (last - first) / parsInRow + 1;
  std::vector<std::u16string> texts;
  for (int par = first; par <= last; par++) texts.push_back(WithoutMark(*Pars[par]));
  // Decided for all the lines together, so that a quote is read in the same way in every row.
  const bool quoted = IsQuotedList(texts, separator);
  TParList pars;
  for (int r = 0; r < rows; r++) {
    const int rowStart = pars.Count();
    for (int par = first + r * parsInRow; par <= last && par < first + (r + 1) * parsInRow; par++) {
      std::vector<TContent> contents = CutAtSeparators(*Pars[par], separator, quoted, columns);
      for (TContent& content : contents) {
        TPar& cell = *pars.Add(std::make_unique<TPar>(*this));
        cell.Format = CellFormat(Pars[par]->Format);
        if (cell.Format[ppList] <= 0) LeaveIndents(cell.Format);
        if (separator != ParagraphSeparator && pars.Count() - rowStart > 1) LeaveList(cell.Format);  // the first counts
        cell.Content = std::move(content);
        MakeLineBreaks(cell.Content);
        // Only the last piece of a paragraph brings a mark, which is exchanged. The others get one
        // here, before the quotes and blanks are removed, as WithoutMark takes off the last
        // character.
        if (cell.EndsWithMark(scParEnd))
          SetEndMark(cell, tkCellEnd, 0);
        else
          cell.Content.AddTag(tkCellEnd);
        if (quoted)
          RemoveQuotes(cell);
        else if (separator != u'\t' && !BlankChars.Contains(separator))
          RemoveBlanks(cell, &content != &contents.front(), &content != &contents.back());
        // Tabs that are left in a cell still need their stops. Only a cell without any takes its
        // alignment from the stop instead.
        const bool hasTabs = WithoutMark(cell).find(char16_t{scTab}) != std::u16string::npos;
        if (separator == u'\t' && !hasTabs) LeaveStops(cell.Format, pars.Count() - rowStart - 1);
      }
    }
    TPar& lastCell = *pars.Last();
    TParFormat empty = lastCell.Format;
    // The cells that fill up a short row look like its last one, but without its list, or empty
    // cells would be numbered.
    LeaveList(empty);
    while (pars.Count() - rowStart < columns)
      AddCellPar(*this, pars, empty, lastCell.GetPlainFormat(lastCell.Length()));
    const TRowFormat format = like ? RowLikeNeighbour(*like, columns, belowHeading) : NewRow(pattern, r, rows, columns);
    AddCellPar(*this, pars, CellParFormat(), DefaultCharFormat(), TableRows.Add(std::make_unique<TTableRow>(format)));
  }
  const int end = first + pars.Count() - 1;
  ReplaceWithCopies(first, last, std::move(pars));
  for (int par = end; par >= first; par--) RemoveInvalidDropCaps(*this, par, par);
  NormalizeTable(first);
  // The new rows may have become part of a table that begins above them, so its first paragraph is
  // asked for instead of taking the first one converted.
  Caret = GetPostActions().Caret = {GetTable(first).First, 0};
  GetPostActions().Selection = GetTableRange(first);
}

// --- Back to text

namespace {

// What is light on the colour of its cell would be lost on the page.
void LeaveCellColors(TDocEditing& doc, const TTable::TRow& row) {
  constexpr double readable = 1.5;
  // Without a shaded cell in the row, light text already stood on the ground of the page, and it
  // stays as it is.
  if (!row.Row || std::ranges::all_of(row.Row->Cells, [](const TTableCell& c) { return c.Shading == AutoColor; }))
    return;
  const auto isLost = [](int32_t color) {
    return color != AutoColor && ContrastRatio(static_cast<COLORREF>(color), 0xFFFFFF) < readable;
  };
  for (int par = row.First; par < row.Last; par++) {
    // The runs are gathered first and formatted afterwards, since formatting changes the content
    // that the loop walks through.
    std::vector<std::pair<int32_t, int32_t>> runs;
    int32_t place = 0, color = AutoColor;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsProp() && TCharProp(item.Kind) == cpColor) color = static_cast<int32_t>(item.Value);
      if (item.Length() > 0 && isLost(color)) runs.emplace_back(place, place + item.Length());
      place += item.Length();
    }
    for (const auto& [from, to] : runs) doc.FormatParText(par, from, to, {{cpColor, AutoColor}});
  }
}

// True for the first paragraph of each cell but the row's first. Further paragraphs in a cell
// remain paragraphs, and with ParagraphSeparator nothing is joined.
bool JoinsCellBefore(const TDocEditing& doc, const TTable::TRow& row, int par, char16_t separator) {
  return separator != ParagraphSeparator && par > row.First && doc.Pars[par - 1]->EndsWithMark(scCellEnd);
}

// Lists whose numbers become text, as some of them stand within a line then.
using TTypedLists = std::set<const TAutoList*>;

// One joined number is enough to bring in its whole list. If a row holds 1 and 2 and the next row
// 3, typing only the 2 would leave a list in which the 3 counts as 2.
void FindTypedLists(const TDocEditing& doc, const TTable::TRow& row, char16_t separator, TTypedLists& lists) {
  for (int par = row.First; par < row.Last; par++) {
    if (HasNumber(*doc.Pars[par]) && JoinsCellBefore(doc, row, par, separator)) lists.insert(doc.Pars[par]->GetList());
  }
}

TParList RowToText(TDocEditing& doc, const TTable& table, const TTable::TRow& row, char16_t separator,
                   const TTypedLists& typed) {
  TParList pars;
  for (int p = row.First; p < row.Last; p++) {
    TPar& par = *doc.Pars[p];
    if (JoinsCellBefore(doc, row, p, separator)) {
      // There is a paragraph to join, because the first of the row never joins and is copied
      // below.
      Join(*pars.Last(), separator, WithNumber(par));
      if (separator == u'\t') pars.Last()->Format.Set(ppAlignment, paLeft);  // the stops place its columns
      continue;
    }
    pars.InsertList(pars.Count(), CopyPars(doc, p, p));
    if (!HasNumber(par) || !typed.contains(par.GetList())) continue;
    pars.Last()->Content = WithNumber(par);
    pars.Last()->ContentChanged();
    LeaveList(pars.Last()->Format);
  }
  // Copied and joined paragraphs alike may still end with the mark of a cell, which becomes that
  // of a paragraph here. Those that ended within a cell have the right one already.
  for (int i = 0; i < pars.Count(); i++) {
    if (pars[i]->EndsWithMark(scCellEnd)) SetEndMark(*pars[i], tkChar, scParEnd);
    LeaveTable(*pars[i]);
    if (separator == u'\t' && row.Row) pars[i]->Format.Set(ppTabs, TabManager->AddTable(StopsOfCells(doc, table, row)));
  }
  // The paragraph that ends the row vanishes, so the fields in it are handed on to the last
  // paragraph of its text.
  for (const TContentItem& item : doc.Pars[row.Last]->Content) {
    if (item.IsField() && pars.Count() > 0) pars.Last()->Content.AddTag(item.Kind, item.Value);
  }
  return pars;
}

}  // namespace

// Needs a row with its format and cells with edges. The first column gets no stop, as its text
// begins the line, and a cell's first paragraph decides the kind.
TTabTable StopsOfCells(const TDocModel& doc, const TTable& table, const TTable::TRow& row) {
  constexpr int32_t FirstPossibleStop = 15, Gap = 100;  // behind an amount that ends where the next column begins
  TTabTable stops;
  for (int c = 1; c < row.Row->CellCount(); c++) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(row.FirstCell + c)];
    const int32_t alignment = doc.Pars[cell.First]->Format[ppAlignment];
    // A cell from 2000 to 5000 gives a left stop at 2000, a right one at 4900 or a centred one at
    // 3450.
    const int32_t left = row.Row->CellLeft(c), right = row.Row->CellRight(c) - Gap;
    const TTabKind kind = alignment == paRight ? tkRight : alignment == paCenter ? tkCenter : tkLeft;
    const int32_t place = kind == tkRight ? right : kind == tkCenter ? (left + right) / 2 : left;
    if (place >= FirstPossibleStop) stops.AddStop(place, kind);
  }
  return stops;
}

void TableToText(TDocEditing& doc, char16_t separator) {
  // A copy, because the colours are changed and the paragraphs replaced while its rows are still
  // being read.
  const TTable table = GetFittedTable(doc, GetFirstSelectedPar(doc));
  if (table.Rows.empty()) return;
  // Numbers may be written out as text below, so they have to be up to date first.
  if (doc.StateFlags[sfListsStale]) doc.RenumberLists();
  const std::vector<int> selected = GetSelectedRows(doc);
  // Only a selection of rows limits what is converted. With a caret, or with cells or columns
  // selected, the whole table becomes text.
  const bool all = !doc.HasSelection() || GetTableSelType(doc) != tsRows;
  const int firstRow = all ? 0 : selected.front(),
            lastRow = all ? static_cast<int>(table.Rows.size()) - 1 : selected.back();
  const int first = table.Rows[static_cast<size_t>(firstRow)].First;
  // Rows that aren't selected may lie between selected ones. They are copied unchanged into the
  // same replacement and remain a table.
  const auto isConverted = [&](int row) { return all || std::ranges::binary_search(selected, row); };
  TTypedLists typed;
  for (int r = firstRow; r <= lastRow; r++) {
    if (isConverted(r)) FindTypedLists(doc, table.Rows[static_cast<size_t>(r)], separator, typed);
  }
  TParList pars;
  for (int r = firstRow; r <= lastRow; r++) {
    const TTable::TRow& row = table.Rows[static_cast<size_t>(r)];
    if (isConverted(r)) LeaveCellColors(doc, row);
    pars.InsertList(pars.Count(),
                    isConverted(r) ? RowToText(doc, table, row, separator, typed) : CopyPars(doc, row.First, row.Last));
  }
  const int count = pars.Count();
  doc.ReplaceWithCopies(first, table.Rows[static_cast<size_t>(lastRow)].Last, std::move(pars));

  // What is left of the table may have lost the beginnings or the ends of merges.
  int shift = 0, gone = 0;  // paragraphs that went with hidden rows: before the text, and inside it
  // Goes backwards from the paragraph behind the replaced ones to the one before them, so that
  // removals don't move what is still to be visited. Setting par to the first of its table makes
  // each table come up once.
  for (int par = std::min(first + count, doc.Pars.Count() - 1); par >= std::max(first - 1, 0); par--) {
    if (!doc.IsInTable(par)) continue;
    par = doc.GetTable(par).First;
    const int before = doc.Pars.Count();
    doc.NormalizeTable(par);
    if (par < first + count) (par < first ? shift : gone) += before - doc.Pars.Count();
  }
  doc.Caret = doc.GetPostActions().Caret = {first - shift, 0};
  // With first 10, count 6, one paragraph gone before and two inside, the caret goes to 9 and the
  // selection ends with paragraph 9 + 6 - 2 - 1 = 12.
  doc.GetPostActions().Selection = TFragment{doc.Caret, doc.GetParEndPos(doc.Caret.Par + count - gone - 1)};
}
