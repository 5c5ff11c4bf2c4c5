/*
 * Adapts pictures to the room in their column or cell when its width changes, when they are too
 * large, or when they are new. A caller takes GetPictureColumns or GetPictureRooms before a change
 * and hands the result to FitPictures after it, which compares the old widths with the present
 * ones. A shrunk picture carries its full size in its own properties, so that a wider room can
 * give it back later. Floating shapes are moved, not resized, when columns change.
 */
#include "editing/text/PictureRoom.h"

#include <algorithm>

#include "document/model/ShapeSize.h"
#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableSelection.h"
#include "foundation/settings/EditOptions.h"

namespace {

// The four go together: RememberFullSize sets or clears them all, and GetFull looks only for the
// first.
constexpr std::pair<int32_t, int32_t TShapeProps::*> FullSize[] = {{spFullWidth, &TShapeProps::NaturalWidth},
                                                                   {spFullHeight, &TShapeProps::NaturalHeight},
                                                                   {spFullScaleX, &TShapeProps::ScaleX},
                                                                   {spFullScaleY, &TShapeProps::ScaleY}};

SIZE GetShownSize(const TShapeProps& props) {
  return {MulDiv(props.NaturalWidth, props.ScaleX, 100), MulDiv(props.NaturalHeight, props.ScaleY, 100)};
}

// A picture that fills its column or cell, as large as it was before it was shrunk into it.
TShapeProps GetFull(const TShapeProps& props) {
  if (!props.HasProp(FullSize[0].first)) return props;
  TShapeProps full = props;
  for (const auto& [prop, side] : FullSize) full.*side = props.GetProp(prop);
  // A remembered size that isn't wider than the shown one no longer counts.
  return GetShownSize(full).cx > GetShownSize(props).cx ? full : props;
}

void RememberFullSize(TShapeProps& props, const TShapeProps& full) {
  const bool isShrunk = GetShownSize(props).cx < GetShownSize(full).cx;
  for (const auto& [prop, side] : FullSize) props.SetProp(prop, isShrunk ? full.*side : Unset);
}

// With the proportions that it has at its full size.
void SetWidth(TShapeProps& props, const TShapeProps& full, int32_t width) {
  const SIZE size = GetShownSize(full);
  props = full;
  // Full size 4000 x 3000 and width 2000 give a height of 1500. A width at or above the full one
  // leaves the full size, so nothing grows past it.
  if (width < size.cx) SetShownSize(props, width, MulDiv(size.cy, width, size.cx));
  RememberFullSize(props, full);
}

// What files and whole percents may add to a width.
int32_t GetTolerance(const TShape& shape) {
  // Natural width 6000 shown at 3000 gives 60 + 1; shown at 800, the twentieth is smaller and
  // gives 40 + 1.
  return std::min(shape.Props.NaturalWidth / 100, shape.GetSize().cx / 20) + 1;
}

// On purpose: whole percents alone change the proportions by less.
bool IsStretched(const TShape& shape) {
  const SIZE size = shape.GetSize();
  // Cross products compare the proportions without dividing, and can exceed 32 bits. Natural 400 x
  // 300 shown at 200 x 140 gives 60000 and 56000: 4000 * 20 is more than 60000, so it is
  // stretched. At 200 x 143 the difference is 2800, which isn't enough.
  const int64_t asWide = int64_t{size.cx} * shape.Props.NaturalHeight;
  const int64_t asHigh = int64_t{size.cy} * shape.Props.NaturalWidth;
  return std::abs(asWide - asHigh) * 20 > std::max(asWide, asHigh);
}

// As large as it was, or as the room allows.
void FitInto(TDocEditing& doc, TShape& shape, SIZE room) {
  const TShapeProps full = GetFull(shape.Props);
  const SIZE size = GetShownSize(full);
  TShapeProps props;
  // The last limit is the width at which the height fits: full size 4000 x 3000 in a room of 3500
  // x 1500 gives 2000.
  SetWidth(props, full,
           std::min({int32_t{size.cx}, int32_t{room.cx}, MulDiv(room.cy, size.cx, std::max<int>(1, size.cy))}));
  if (props != shape.Props) doc.FormatShape(shape, props);
}

// Headers go across all columns.
std::vector<int32_t> GetColumnWidths(TDocEditing& doc, int par) {
  const TSection& section = *doc.GetSection(par);
  if (doc.GetStory(par) == stHeadersFooters) return {doc.GetPageSetupSection(section)->PageSetup.TextWidth()};
  std::vector<int32_t> widths;
  for (int i = 0; i < section.Format.ColumnCount; i++) widths.push_back(section.GetColumnExtent(i).Width);
  return widths;
}

// One that floats keeps its share of the free room at its left and right: what stood at the right margin does so again.
void KeepPlace(TDocEditing& doc, TShape& shape, const std::vector<int32_t>& before, const std::vector<int32_t>& now) {
  TShapeProps props = shape.Props;
  RECT& rect = props.RelRect;
  const int32_t base = props.GetProp(spPosRelH), width = shape.GetSize().cx;
  const bool oneColumn = before.size() == 1 && now.size() == 1;
  const int32_t free = before[0] - width, freeNow = std::max(0, now[0] - width);
  if (props.GetProp(spPosH) != saAbsolute || (base != byText && !(base == byMargins && oneColumn))) return;
  if (doc.IsInTable(shape.AnchorPar->GetIndex()) || rect.left == Unset || rect.left <= 0 || free <= 0) return;
  // When a column shrinks from 10000 to 7000, a shape 2000 wide has 5000 free instead of 8000. A
  // left of 4000 becomes 2500, and 8000 becomes 5000. At 8300, the 300 beyond the free room are
  // kept as they are, which gives 5300.
  const int32_t beyond = std::max(0, rect.left - free);
  const int32_t left = MulDiv(rect.left - beyond, freeNow, free) + beyond;
  rect = {left, rect.top, left + rect.right - rect.left, rect.bottom};
  doc.FormatShape(shape, props);
}

}  // namespace

int32_t GetLineRoom(TDocEditing& doc, int par) {
  int32_t left = 0, right = 0;
  if (!doc.IsInTable(par) || !doc.GetCellExtent(par, left, right) || right == Unset || left == Unset)
    return GetColumnWidths(doc, par)[0];
  const TTableRow& row = *doc.GetTableRow(par);
  const int cell = doc.GetCellIndex(par);
  return std::max(1, right - left - row.CellPaddingAt(cell, sideLeft) - row.CellPaddingAt(cell, sideRight));
}

SIZE GetPictureRoom(TDocEditing& doc, int par) {
  SIZE room{GetLineRoom(doc, par), doc.GetPageSetupSection(par)->PageSetup.TextHeight()};
  const TParFormat& format = doc.Pars[par]->Format;
  // A hanging first line takes nothing off: left 500 with first line -300 counts as 500, with 200
  // as 700.
  const int32_t indents =
      std::max(0, format[ppLeftIndent] + std::max(0, format[ppFirstIndent])) + std::max(0, format[ppRightIndent]);
  if (indents <= room.cx / 4 * 3) room.cx -= indents;  // less would make it a stamp
  return room;
}

// The pointers are held across the caller's change, so FitPictures tests Deleted and finds the
// paragraph anew by the anchor.
TPictureColumns GetPictureColumns(TDocEditing& doc, int first, int last) {
  TPictureColumns columns;
  doc.UpdateSectionRanges();
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape& shape = *doc.Shapes[i];
    if (shape.Deleted || shape.IsHorizontalRule() || (shape.IsInline() && shape.Props.UniformScale)) continue;
    const int par = shape.AnchorPar ? shape.AnchorPar->GetIndex() : -1;
    if (par >= first && par <= last) columns.emplace_back(&shape, GetColumnWidths(doc, par));
  }
  return columns;
}

TPictureColumns GetPictureColumns(TDocEditing& doc, const TSection& section) {
  // Needed although the other overload does it too: FirstPar and LastPar are read before that one
  // runs.
  doc.UpdateSectionRanges();
  return GetPictureColumns(doc, section.FirstPar, section.LastPar);
}

void FitPictures(TDocEditing& doc, const TPictureColumns& columns) {
  doc.UpdateSectionRanges();
  for (const auto& [picture, before] : columns) {
    TShape& shape = *picture;
    const int par = shape.Deleted || !shape.AnchorPar ? -1 : shape.AnchorPar->GetIndex();
    if (par < 0) continue;
    const std::vector<int32_t> now = GetColumnWidths(doc, par);
    if (now == before) continue;
    if (!shape.IsInline()) KeepPlace(doc, shape, before, now);
    if (!shape.IsInline() || !(EditOptions.Flags & eoShrinkPictures)) continue;
    const SIZE room = GetPictureRoom(doc, par);
    int32_t left = 0, right = now[0];
    // A table that follows the text has its old cells until the next layout.
    const bool isInCell = doc.IsInTable(par) && doc.GetCellExtent(par, left, right) && right != Unset && left != Unset;
    if (isInCell && doc.GetTableRow(par)->PreferredWidth <= 0) continue;
    // What padding and indents take is the same for each column. A cell 5000 wide in a column of
    // 10000, with 200 taken, has room for 4800; if the column becomes 8000, the cell counts as
    // 4000 and the room as 3800.
    const int32_t whole = right - left, taken = whole - room.cx;
    const auto roomIn = [&](int32_t column) {
      return std::max(1, (isInCell ? MulDiv(whole, column, before[0]) : column) - taken);
    };

    // It stood in the narrowest column that has room for it.
    const int32_t width = shape.GetSize().cx;
    const int32_t percent = GetTolerance(shape);
    auto column = before.end();
    for (auto other = before.begin(); other != before.end(); ++other) {
      if (width <= roomIn(*other) + percent && (column == before.end() || *other < *column)) column = other;
    }
    // It was too wide for all the old columns already, and stays as it is.
    if (column == before.end()) continue;
    // With another number of columns, the old one has no counterpart, so the narrowest decides.
    const int32_t roomNow =
        roomIn(now.size() == before.size() ? now[static_cast<size_t>(column - before.begin())] : std::ranges::min(now));
    // Only a picture that filled its column may return to its full size; for others the present
    // size is the upper limit.
    const bool fills = width + percent >= roomIn(*column);
    const TShapeProps full = fills ? GetFull(shape.Props) : shape.Props;
    const SIZE size = GetShownSize(full);
    int32_t shown = std::min<int32_t>(size.cx, roomNow);
    // Growth is limited by the height as well, but never ends below the present width. Full size
    // 6000 x 4000, shown 3000 wide, grows to 4500 in a room 5000 wide and 3000 high.
    if (width <= roomNow) shown = std::max(width, std::min(shown, MulDiv(room.cy, size.cx, std::max<int>(1, size.cy))));
    if (shown == width) continue;
    TShapeProps props;
    SetWidth(props, full, shown);
    doc.FormatShape(shape, props);
  }
}

namespace {

template <class TIsMeant>
TPictureRooms CollectRooms(TDocEditing& doc, const TIsMeant& isMeant) {
  TPictureRooms rooms;
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape& shape = *doc.Shapes[i];
    if (shape.Deleted || !shape.IsInline() || shape.IsHorizontalRule() || shape.Props.UniformScale) continue;
    const int par = shape.AnchorPar ? shape.AnchorPar->GetIndex() : -1;
    if (par >= 0 && isMeant(par)) rooms.emplace_back(&shape, GetPictureRoom(doc, par).cx);
  }
  return rooms;
}

}  // namespace

TPictureRooms GetPictureRooms(TDocEditing& doc, int par) {
  if (!(EditOptions.Flags & eoShrinkPictures) || !doc.IsInTable(par)) return {};
  const TFragment table = doc.GetTableRange(par);
  // Runs before the cells are measured, as in FitPictures, so that the old and the new width can
  // be compared.
  GetFittedTable(doc, par);
  return CollectRooms(doc, [&](int at) { return at >= table.Start.Par && at <= table.End.Par; });
}

TPictureRooms GetPictureRooms(TDocEditing& doc, const std::set<int>& pars) {
  if (!(EditOptions.Flags & eoShrinkPictures) || pars.empty()) return {};
  return CollectRooms(doc, [&](int par) { return pars.contains(par); });
}

void FitPictures(TDocEditing& doc, const TPictureRooms& rooms) {
  for (const auto& [picture, before] : rooms) {
    const int par = picture->Deleted || !picture->AnchorPar ? -1 : picture->AnchorPar->GetIndex();
    if (par < 0) continue;
    if (doc.IsInTable(par)) GetFittedTable(doc, par);
    const SIZE room = GetPictureRoom(doc, par);
    const int32_t width = picture->GetSize().cx;
    if (SameWidth(room.cx, before)) continue;
    // A narrower room touches only pictures that exceed it, a wider one only those that filled the
    // old. From 4000 to 5000, one of 3980 with a tolerance of 41 may grow, while one of 2500
    // stays.
    if (room.cx < before ? width > room.cx : width + GetTolerance(*picture) >= before && width < room.cx)
      FitInto(doc, *picture, room);
  }
}

void ShrinkPictures(TDocEditing& doc, const std::vector<TShape*>& pictures) {
  if (!(EditOptions.Flags & eoShrinkPictures)) return;
  for (TShape* picture : pictures) {
    if (picture->Deleted || !picture->AnchorPar) continue;
    const int par = picture->AnchorPar->GetIndex();
    if (doc.IsInTable(par)) GetFittedTable(doc, par);
    const SIZE room = GetPictureRoom(doc, par), size = picture->GetSize();
    if (size.cx <= room.cx && size.cy <= room.cy) continue;
    if (IsStretched(*picture)) {
      FitInto(doc, *picture, room);
      continue;
    }
    // The scale is tried on a copy, so that the picture itself changes only through FormatShape,
    // and only if something differs.
    const std::unique_ptr<TShape> fitted = CopyShape(*picture, doc);
    fitted->FitScale(room);
    RememberSize(fitted->Props, picture->Props);
    if (fitted->Props != picture->Props) doc.FormatShape(*picture, fitted->Props);
  }
}

void FitNewPicture(TShape& shape, SIZE room) {
  shape.FitScale(room);
  TShapeProps full = shape.Props;
  // The full size of a new picture is its natural one at 100 percent; it is kept only if FitScale
  // left the picture narrower.
  full.ScaleX = full.ScaleY = 100;
  RememberFullSize(shape.Props, full);
}

// Goes through GetFull, so that a picture shrunk twice keeps its first full size and not the one
// in between.
void RememberSize(TShapeProps& props, const TShapeProps& before) { RememberFullSize(props, GetFull(before)); }
