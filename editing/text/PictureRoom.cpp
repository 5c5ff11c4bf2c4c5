#include "editing/text/PictureRoom.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"
#include "foundation/settings/EditOptions.h"

SIZE GetPictureRoom(TDocEditing& doc, int par) {
  const TSection& section = *doc.GetSection(par);
  SIZE room{section.GetColumnExtent(0).Width, doc.GetPageSetupSection(section)->PageSetup.TextHeight()};
  int32_t left = 0, right = 0;
  if (doc.IsInTable(par) && doc.GetCellExtent(par, left, right) && right != Unset && left != Unset) {
    const TTableRow& row = *doc.GetTableRow(par);
    const int cell = doc.GetCellIndex(par);
    room.cx = std::max(1, right - left - row.CellPaddingAt(cell, sideLeft) - row.CellPaddingAt(cell, sideRight));
  }
  const TParFormat& format = doc.Pars[par]->Format;
  const int32_t indents =
      std::max(0, format[ppLeftIndent] + std::max(0, format[ppFirstIndent])) + std::max(0, format[ppRightIndent]);
  if (indents < room.cx / 2) room.cx -= indents;
  return room;
}

void FitPictures(TDocEditing& doc, const TSection& section, int32_t widthBefore) {
  int32_t room = widthBefore;
  for (int i = 0; i < section.Format.ColumnCount; i++) room = std::min(room, section.GetColumnExtent(i).Width);
  if (room >= widthBefore || !(EditOptions.Flags & eoShrinkPictures)) return;
  doc.UpdateSectionRanges();
  const int32_t firstColumn = section.GetColumnExtent(0).Width;
  // A table that follows the text has its old cells until the next layout.
  const auto roomNow = [&](int par, int32_t before) {
    if (!doc.IsInTable(par)) return before + room - widthBefore;
    return doc.GetTableRow(par)->PreferredWidth > 0 ? MulDiv(before, room, widthBefore) : before;
  };
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape& shape = *doc.Shapes[i];
    const int32_t width = shape.GetSize().cx;
    if (shape.Deleted || !shape.IsInline() || shape.IsHorizontalRule() || shape.Props.UniformScale) continue;
    const int par = shape.AnchorPar ? shape.AnchorPar->GetIndex() : -1;
    if (par < section.FirstPar || par > section.LastPar) continue;
    const int32_t before = GetPictureRoom(doc, par).cx + (doc.IsInTable(par) ? 0 : widthBefore - firstColumn);
    const int32_t now = std::max(1, roomNow(par, before));
    if (width <= now || width > before) continue;
    TShapeProps props = shape.Props;
    for (int32_t* scale : {&props.ScaleX, &props.ScaleY}) *scale = std::max(1, MulDiv(*scale, now, width));
    doc.FormatShape(shape, props);
  }
}
