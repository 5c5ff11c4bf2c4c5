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

void FitTables(TDocFiles& doc, int first, int last) {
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
    const int32_t most = section.Format.ColumnCount > 1 ? room + 2 * padding : paper.Width - paper.Left;
    if (table.Rows[0].Row->PreferredWidth > 0 || right <= most) continue;
    const TPictureRooms pictures = GetPictureRooms(doc, par);
    TRowFormats formats;
    for (const TTable::TRow& row : table.Rows) {
      formats.emplace_back(row.Row, *row.Row);
      ScaleRow(formats.back().second, left, right - left, room + padding - left);
    }
    doc.FormatTableRows(par, std::move(formats));
    FitPictures(doc, pictures);
  }
}
