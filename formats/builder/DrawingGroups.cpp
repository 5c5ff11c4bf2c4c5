/*
 * Converts places between the units of a drawing group and those of the page, and fixes members of
 * an aligned group at the place the alignment gives to the whole group. PlaceInGroup() scales a
 * rectangle linearly, side by side. AlignWithGroup() gets the available room from TRoom, has
 * Unalign() turn the alignment into a start for the group, and shifts the member by as much as the
 * group moves. The two directions are handled separately, each only if it is aligned.
 */
#include "formats/builder/DrawingGroups.h"

#include <algorithm>
#include <cmath>

#include "document/model/Sections.h"
#include "document/model/Shapes.h"

namespace {

// What a side of the page offers to a reference (TShapeBase).
struct TRoom {
  int32_t Page, NearMargin, FarMargin, Text;

  int32_t For(int32_t base) const {
    if (base == byPage) return Page;
    if (base == byMargins) return Page - NearMargin - FarMargin;
    if (FollowsText(base)) return Text;
    return base == byNearMargin || base == byInside ? NearMargin : FarMargin;
  }
};

// False when it is not aligned.
bool Unalign(TShapeProps& member, TShapeProp align, int32_t room, int32_t size, int32_t& start) {
  const int32_t kind = member.GetProp(align);
  if (kind < saNear || kind > saFar) return false;
  member.SetProp(align, saAbsolute);
  // In a room of 9000 a group of 3000 starts at 0, 3000 or 6000.
  start = kind == saNear ? 0 : kind == saFar ? room - size : (room - size) / 2;
  return true;
}

}  // namespace

RECT PlaceInGroup(const RECT& member, const RECT& units, const RECT& place) {
  // Units without extent would lead to a division by zero below.
  if (units.left >= units.right || units.top >= units.bottom) return place;
  const auto along = [](double at, double from, double to, double start, double end) {
    constexpr double farthest = 1 << 20;
    // Limited to 1048576 either way before rounding, so that the result fits into 32 bits.
    const double found = start + (at - from) * (end - start) / (to - from);
    return static_cast<int32_t>(std::lround(std::clamp(found, -farthest, farthest)));
  };
  const auto across = [&](int32_t x) { return along(x, units.left, units.right, place.left, place.right); };
  const auto down = [&](int32_t y) { return along(y, units.top, units.bottom, place.top, place.bottom); };
  return {across(member.left), down(member.top), across(member.right), down(member.bottom)};
}

void AlignWithGroup(TShapeProps& member, const RECT& group, const TPageSetup& page, int32_t textWidth) {
  const TRoom across = {page.Width, page.Left, page.Right, textWidth}, down = {page.Height, page.Top, page.Bottom, 0};
  const int32_t baseAcross = member.GetProp(spPosRelH), baseDown = member.GetProp(spPosRelV);
  int32_t left = 0, top = 0;
  // The member keeps its distance from the group: if the group moves from 500 to 3000, a member at
  // 700 moves to 3200.
  if (Unalign(member, spPosH, across.For(baseAcross), group.right - group.left, left))
    OffsetRect(&member.RelRect, left - group.left, 0);
  if (!Unalign(member, spPosV, down.For(baseDown), group.bottom - group.top, top)) return;
  OffsetRect(&member.RelRect, 0, top - group.top);
  if (baseDown != byMargins) return;
  OffsetRect(&member.RelRect, 0, page.Top);  // in headers there are no margins to count from
  member.SetProp(spPosRelV, byPage);
}
