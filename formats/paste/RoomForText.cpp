/*
 * Makes indents, tables and pictures narrower where text has come to a smaller place.
 * GetTableRooms notes how wide the text was around each table, and FitTables later looks that up
 * by the handle of the first new row, to tell tables that fitted from those that stuck out
 * already. Both update the section ranges before they ask for the section of a paragraph.
 */
#include "formats/paste/RoomForText.h"

#include <algorithm>

#include "editing/tables/TableEditing.h"
#include "editing/text/PictureRoom.h"

// An address on the right half of a page, say: where its indents would leave no room in a cell or column, it stands at
// the edge.
void FitIndents(TDocFiles& doc, int first, int last, const TParFormat& there) {
  constexpr int32_t Least = 1134;
  for (int par = first; par <= last; par++) {
    TParFormat format = doc.Pars[par]->Format;
    const int32_t left = format[ppLeftIndent] + format[ppFirstIndent];  // where the text begins
    // A negative indent counts as 0, so it doesn't make up for a wide one on the other side.
    const int32_t indents = std::max(0, left) + std::max(0, format[ppRightIndent]);
    if (indents == 0 || format[ppList] > 0 || format == there || doc.IsRowEnd(par)) continue;
    const int32_t room = GetLineRoom(doc, par);
    // Indents go only if they leave less than a quarter of the room and less than Least. Of 8000,
    // 6500 may stay, since 1500 is left; of 4000, 3100 may not, with 900 left.
    if (indents <= room / 4 * 3 || indents <= room - Least) continue;
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent, ppRightIndent}) format.Set(prop, 0);
    doc.SetParFormat(par, format);
  }
}

int CountColumns(TDocFiles& doc, int par) { return doc.GetColumnEdges(doc.GetTableRows(par), true).Count() - 1; }

TTableRooms GetTableRooms(TDocFiles& doc, std::optional<int32_t> copied) {
  TTableRooms rooms;
  if (doc.TableRows.Count() == 0) return rooms;
  doc.UpdateSectionRanges();
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (!doc.IsInTable(par)) continue;
    const TTable& table = doc.GetTable(par);
    par = table.Last;
    const bool isPiece = copied && doc.Sections.size() == 1;
    rooms[table.Rows[0].Row->Handle()] = isPiece ? *copied : doc.GetSection(par)->GetColumnExtent(0).Width;
  }
  return rooms;
}

void FitTables(TDocFiles& doc, int first, int last, const TTableRooms& before) {
  doc.UpdateSectionRanges();
  for (int par = first; par <= last; par++) {
    if (!doc.IsInTable(par)) continue;
    const TTable& table = doc.GetTable(par);
    par = table.Last;
    TList<TTableRow*> rows;
    int32_t left = INT32_MAX, right = 0, joined = 0;  // the right edge of a table that they have joined
    for (const TTable::TRow& row : table.Rows) {
      if (row.Row->Cells.empty()) continue;
      // A table can have rows from before around the new ones. Only rows that lie wholly in the
      // range are changed; the others just give the edge in joined.
      const bool isNew = row.First >= first && row.Last <= last;
      int32_t& edge = isNew ? right : joined;
      edge = std::max(edge, row.Row->Cells.back().RightEdge);
      if (!isNew) continue;
      rows.Add(row.Row);
      left = std::min(left, row.Row->LeftEdge);
    }
    if (rows.IsEmpty()) continue;
    const TSection& section = *doc.GetSection(par);
    const TPageSetup& paper = doc.GetPageSetupSection(section)->PageSetup;
    const int32_t room = section.GetColumnExtent(0).Width, padding = rows[0]->CellPaddingAt(0, sideLeft);
    // Taken before the cells change their widths, for FitPictures at the end.
    const TPictureRooms pictures = GetPictureRooms(doc, par);
    if (rows[0]->PreferredWidth > 0) {
      FitTableRowsToWidth(rows, room);
    } else {
      const auto old = before.find(rows[0]->Handle());
      // The text of its cells may have been as wide as other text.
      const bool hadRoom = old != before.end() && WidthDiff(right - old->second, padding) <= 0;
      // A table that fitted keeps what it stuck out by: with a right edge of 9100 in a room of
      // 9000, it ends at 6100 in a room of 6000.
      const int32_t target = room + (hadRoom ? std::max(0, right - old->second) : padding);
      const int32_t most = hadRoom                          ? target
                           : section.Format.ColumnCount > 1 ? room + 2 * padding
                                                            : paper.Width - paper.Left;
      if (right <= std::max(most, joined)) continue;
      for (TTableRow* row : rows) {
        ScaleRow(*row, left, right - left, target - left);
        // Rows that joined a table keep a plain width, and so do those that had no room before.
        if (!hadRoom || joined > 0) continue;
        row->PreferredWidth = FullTableWidth;  // moved on to a wide page again, it fills that
        row->AvailableWidth = row->TargetWidth = room;
      }
    }
    doc.ClearTableCaches();
    FitPictures(doc, pictures);
  }
}
