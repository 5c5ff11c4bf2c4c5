#include "editing/text/PictureRoom.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"
#include "foundation/settings/EditOptions.h"

namespace {

// The scale of a picture that was shrunk into its column: known as long as the document is open, and never saved.
constexpr int32_t FullScaleX = 0x10000, FullScaleY = 0x10001;

int32_t PercentOf(int32_t natural, int32_t length) {
  return static_cast<int32_t>(std::min<int64_t>(int64_t{length} * 100 / std::max(1, natural), INT32_MAX));
}

// That of a picture that fills its column, and may have been larger: else it is that at which it was made.
std::pair<int32_t, int32_t> GetFullScale(const TShapeProps& props) {
  const int32_t x = props.ScaleX, y = props.ScaleY;
  if (props.GetProp(FullScaleX) > x) return {props.GetProp(FullScaleX), props.GetProp(FullScaleY)};
  return x < 100 ? std::pair(100, MulDiv(y, 100, x)) : std::pair(x, y);
}

}  // namespace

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

std::vector<int32_t> GetColumnWidths(const TSection& section) {
  std::vector<int32_t> widths;
  for (int i = 0; i < section.Format.ColumnCount; i++) widths.push_back(section.GetColumnExtent(i).Width);
  return widths;
}

void FitPictures(TDocEditing& doc, const TSection& section, const std::vector<int32_t>& before) {
  const std::vector<int32_t> now = GetColumnWidths(section);
  if (now == before || !(EditOptions.Flags & eoShrinkPictures)) return;
  doc.UpdateSectionRanges();
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape& shape = *doc.Shapes[i];
    if (shape.Deleted || !shape.IsInline() || shape.IsHorizontalRule() || shape.Props.UniformScale) continue;
    const int par = shape.AnchorPar ? shape.AnchorPar->GetIndex() : -1;
    if (par < section.FirstPar || par > section.LastPar) continue;
    const SIZE room = GetPictureRoom(doc, par);
    int32_t left = 0, right = now[0];
    // A table that follows the text has its old cells until the next layout.
    const bool isInCell = doc.IsInTable(par) && doc.GetCellExtent(par, left, right) && right != Unset && left != Unset;
    if (isInCell && doc.GetTableRow(par)->PreferredWidth <= 0) continue;
    const int32_t whole = right - left, taken = whole - room.cx;
    const auto roomIn = [&](int32_t column) {
      return std::max(1, (isInCell ? MulDiv(whole, column, before[0]) : column) - taken);
    };

    // It stood in the narrowest column that has room for it.
    const int32_t width = shape.GetSize().cx, percent = shape.Props.NaturalWidth / 100 + 1;
    auto column = before.end();
    for (auto other = before.begin(); other != before.end(); ++other) {
      if (width <= roomIn(*other) + percent && (column == before.end() || *other < *column)) column = other;
    }
    if (column == before.end()) continue;
    const int32_t roomNow =
        roomIn(now.size() == before.size() ? now[static_cast<size_t>(column - before.begin())] : std::ranges::min(now));
    const bool fills = width + percent >= roomIn(*column);
    TShapeProps props = shape.Props;
    const auto [fullX, fullY] = fills ? GetFullScale(props) : std::pair(props.ScaleX, props.ScaleY);
    int32_t scale = std::min(fullX, PercentOf(props.NaturalWidth, roomNow));
    if (width <= roomNow) {
      const int32_t highest = MulDiv(PercentOf(props.NaturalHeight, room.cy), fullX, fullY);
      scale = std::max(props.ScaleX, std::min(scale, highest));
    }
    if (scale == props.ScaleX) continue;
    props.ScaleX = std::max(1, scale);
    props.ScaleY = std::max(1, MulDiv(fullY, scale, fullX));
    props.SetProp(FullScaleX, scale < fullX ? fullX : Unset);
    props.SetProp(FullScaleY, scale < fullX ? fullY : Unset);
    doc.FormatShape(shape, props);
  }
}
