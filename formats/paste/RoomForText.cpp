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
    const int32_t indents = std::max(0, left) + std::max(0, format[ppRightIndent]);
    if (indents == 0 || format[ppList] > 0 || format == there || doc.IsRowEnd(par)) continue;
    const int32_t room = GetLineRoom(doc, par);
    if (indents <= room / 4 * 3 || indents <= room - Least) continue;
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent, ppRightIndent}) format.Set(prop, 0);
    doc.SetParFormat(par, format);
  }
}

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
    const TTable table = doc.GetTable(par);
    par = table.Last;
    if (table.First < first || table.Last > last) continue;
    int32_t left = INT32_MAX, right = 0;
    for (const TTable::TRow& row : table.Rows) {
      if (row.Row->Cells.empty()) continue;
      left = std::min(left, row.Row->LeftEdge);
      right = std::max(right, row.Row->Cells.back().RightEdge);
    }
    const TSection& section = *doc.GetSection(par);
    const TPageSetup& paper = doc.GetPageSetupSection(section)->PageSetup;
    const int32_t room = section.GetColumnExtent(0).Width, padding = table.Rows[0].Row->CellPaddingAt(0, sideLeft);
    const auto old = before.find(table.Rows[0].Row->Handle());
    // The text of its cells may have been as wide as other text.
    const bool hadRoom = old != before.end() && WidthDiff(right - old->second, padding) <= 0;
    const int32_t target = room + (hadRoom ? std::max(0, right - old->second) : padding);
    const int32_t most = hadRoom                          ? target
                         : section.Format.ColumnCount > 1 ? room + 2 * padding
                                                          : paper.Width - paper.Left;
    if (table.Rows[0].Row->PreferredWidth > 0 || right <= most) continue;
    const TPictureRooms pictures = GetPictureRooms(doc, par);
    TRowFormats formats;
    for (const TTable::TRow& row : table.Rows) {
      formats.emplace_back(row.Row, *row.Row);
      ScaleRow(formats.back().second, left, right - left, target - left);
    }
    doc.FormatTableRows(par, std::move(formats));
    FitPictures(doc, pictures);
  }
}
