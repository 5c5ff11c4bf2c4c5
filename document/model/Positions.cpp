/*
 * Computes what two ranges share and what only one of them covers, by comparing their ends in
 * document order.
 */
#include "document/model/Positions.h"

#include <algorithm>

std::optional<TFragment> IntersectFragments(const TFragment& a, const TFragment& b) {
  const TDocPos& start = std::max(a.Start, b.Start);
  const TDocPos& end = std::min(a.End, b.End);
  if (!(start < end)) return std::nullopt;
  // Built from paragraph and offset alone, so the hints start at 0 again.
  return MakeFragment(start.Par, start.Offset, end.Par, end.Offset);
}

int XorFragments(TFragment& first, TFragment& second, const TFragment& a, const TFragment& b) {
  if (a == b || (IsFragmentEmpty(a) && IsFragmentEmpty(b))) return 0;
  if (IsFragmentEmpty(a) || IsFragmentEmpty(b)) {
    first = IsFragmentEmpty(a) ? b : a;
    return 1;
  }
  // Ranges that only touch count as separate, and stay two pieces.
  if (a.End <= b.Start || b.End <= a.Start) {
    first = std::min(a, b, [](auto& x, auto& y) { return x.Start < y.Start; });
    second = first == a ? b : a;
    return 2;
  }
  // They overlap: what lies before the common part, and what lies behind it.
  const TFragment before{std::min(a.Start, b.Start), std::max(a.Start, b.Start)};
  const TFragment behind{std::min(a.End, b.End), std::max(a.End, b.End)};
  // With a common start or end one side is empty: offsets 2 to 8 and 2 to 5 leave 5 to 8. Offsets
  // 2 to 6 and 4 to 9 leave 2 to 4 and 6 to 9.
  if (IsFragmentEmpty(before) || IsFragmentEmpty(behind)) {
    first = IsFragmentEmpty(before) ? behind : before;
    return 1;
  }
  first = before;
  second = behind;
  return 2;
}
