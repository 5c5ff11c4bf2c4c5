// Borders of paragraphs, cells and tables. Paragraphs share their sets by index (ppBorders), so that equal borders cost
// nothing and compare at once; 0 is the set without borders.
#pragma once

#include <array>

#include "foundation/managers/Formats.h"

enum TBorderStyle : int32_t {
  bsSingle = 1,
  bsThick = 2,
  bsDouble = 3,
  bsDotted = 6,
  bsDashed = 7,
  bsDotDash = 8,
  bsDotDotDash = 9,
  bsTriple = 10,
  bsThinThickSmall = 11,  // up to 19: combinations of thin and thick lines, with small, medium and large gaps
  bsWave = 20,
  bsDoubleWave = 21,
  bsDashSmallGap = 22,
  bsDashDotStroked = 23,
  bsEmboss = 24,
  bsEngrave = 25,
  bsOutset = 26,
  bsInset = 27,
  bsNone = 255,
};

struct TBorder {
  int32_t Width = 0;  // twips
  int32_t Style = bsNone;
  TDocColor Color = AutoColor;
  int32_t Space = 0;  // to the text, twips

  bool IsVisible() const { return Style != bsNone && Style != Unset; }
  bool operator==(const TBorder&) const = default;
};

enum TBorderSide { sideLeft, sideTop, sideRight, sideBottom, sideBetween };

struct TBorderSet {
  TBorderSet() {
    for (TBorder& border : Borders) border.Space = 80;
  }
  std::array<TBorder, 5> Borders;  // by TBorderSide

  TBorder& operator[](TBorderSide side) { return Borders[side]; }
  const TBorder& operator[](TBorderSide side) const { return Borders[side]; }
  bool operator==(const TBorderSet&) const = default;
  size_t Hash() const;
};

// Spaces are limited to 620 twips, and the border between paragraphs has the space of the top one.
int32_t InternBorderSet(const TBorderSet& set);
const TBorderSet& GetBorderSet(int32_t index);  // an unknown index has no borders

constexpr int32_t MaxBorderSpace = 620;

// Which of two borders that fall on the same edge is drawn: 1 the first, -1 the second, 0 either. The thicker comes
// first, with all its lines; then single lines, then the darker. Before colours count, a relative width gives way.
struct TTableCell;
int CompareBorderWeight(const TBorder& a, const TBorder& b, const TTableCell* cellA = nullptr,
                        const TTableCell* cellB = nullptr);
