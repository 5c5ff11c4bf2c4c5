/*
 * Measures borders line by line, keeps one copy of each set of borders, and decides between two
 * that meet. GetBorderParts is the base of every thickness here: BorderThickness adds up its
 * parts, and setting and comparing rest on that sum. InternBorderSet brings a set into a normal
 * form before it goes to the pool, so that sets which differ only in what is not drawn get the
 * same index.
 */
#include "document/model/BorderThickness.h"

#include <algorithm>
#include <numeric>

#include "document/model/Tables.h"
#include "foundation/containers/Interned.h"
#include "foundation/managers/Colors.h"

namespace {

TInterned<TBorderSet>& Pool() {
  static TInterned<TBorderSet> pool = [] {
    TInterned<TBorderSet> fresh;
    // This must be the first set added: InternBorderSet returns 0 without asking the pool, and
    // GetBorderSet falls back on it.
    fresh.Add(TBorderSet());  // 0: no borders
    return fresh;
  }();
  return pool;
}

}  // namespace

TBorderParts GetBorderParts(const TBorder& border) {
  const int32_t width = border.Width, style = border.Style;
  if (style == bsDouble) return {{width, width, width}, 3};
  if (style == bsTriple) return {{width, width, width, width, width}, 5};
  if (style == bsWave || style == bsDoubleWave) return {{3 * width}, 1};
  // A border that is not drawn also comes out here with its width, so whoever compares thickness
  // must ask IsVisible first.
  if (style < bsThinThickSmall || style >= bsWave) return {{width}, 1};

  constexpr int32_t Thin = 15, Thick = 30;  // where the width is not theirs
  struct TLook {
    int32_t Thick, Gap, Thin;
  };
  const TLook looks[] = {{width, Thin, Thin}, {width, width / 2, width / 2}, {Thick, width, Thin}};  // by gap
  // The nine styles run by gap in threes, and within each three by the order of the lines. Style
  // 15 is 4 from the first: row 1, order 1, so a width of 40 gives 20, 20 and 40, together 80.
  const auto& [thick, gap, thin] = looks[(style - bsThinThickSmall) / 3];
  switch ((style - bsThinThickSmall) % 3) {
    case 0:
      return {{thick, gap, thin}, 3};
    case 1:
      return {{thin, gap, thick}, 3};
    default:
      return {{thin, gap, thick, gap, thin}, 5};
  }
}

int32_t BorderThickness(const TBorder& border) {
  const TBorderParts parts = GetBorderParts(border);
  return std::accumulate(parts.Widths.begin(), parts.Widths.end(), 0);
}

void SetBorderThickness(TBorder& border, int32_t thickness) {
  // At width 1 the thickness is the number of line widths in the style. A triple border of 78
  // twips gets 78 / 5 = 15, rounded down.
  border.Width = 1;
  border.Width = thickness / BorderThickness(border);
}

size_t TBorderSet::Hash() const {
  uint64_t hash = 14695981039346656037u;
  for (const TBorder& border : Borders) {
    // These are all the fields that equality compares; one added to TBorder belongs here as well,
    // or sets that differ in it alone will collide.
    for (const int32_t value : {border.Width, border.Style, border.Color, border.Space}) {
      hash = (hash ^ static_cast<uint32_t>(value)) * 1099511628211u;
    }
  }
  return hash ^ hash >> 32;
}

int32_t InternBorderSet(const TBorderSet& set) {
  TBorderSet stored = set;
  bool visible = false;
  for (TBorder& border : stored.Borders) {
    border.Space = std::clamp(border.Space, 0, MaxBorderSpace);
    if (border.IsVisible()) {
      visible = true;
    } else {
      // Colour, width and space left over in an undrawn border would otherwise make equal-looking
      // sets different.
      border = TBorderSet()[sideLeft];
    }
  }
  if (!visible) return 0;
  if (stored[sideTop].IsVisible()) stored[sideBetween].Space = stored[sideTop].Space;
  return Pool().Add(stored);
}

const TBorderSet& GetBorderSet(int32_t index) { return Pool()[index > 0 && index < Pool().Count() ? index : 0]; }

int CompareBorderWeight(const TBorder& a, const TBorder& b, const TTableCell* cellA, const TTableCell* cellB) {
  const auto decide = [](int64_t first, int64_t second) { return first > second ? 1 : first < second ? -1 : 0; };
  // Two undrawn borders are equal; one that is drawn wins over one that is not, whatever their
  // widths.
  if (!a.IsVisible() || !b.IsVisible()) return decide(a.IsVisible(), b.IsVisible());
  if (BorderThickness(a) != BorderThickness(b)) return decide(BorderThickness(a), BorderThickness(b));
  if ((a.Style == bsSingle) != (b.Style == bsSingle)) return a.Style == bsSingle ? 1 : -1;
  if (cellA && cellB && cellA->RelativeWidth != cellB->RelativeWidth) {
    // The arguments are swapped: the cell with the smaller relative width wins.
    return decide(cellB->RelativeWidth, cellA->RelativeWidth);
  }
  if (a.Color != b.Color) {
    const auto lightness = [](TDocColor color) {
      // The automatic colour counts as black, the darkest. Colours of equal lightness leave the
      // choice to the style.
      return color == AutoColor ? 0.0 : RelativeLuminance(static_cast<COLORREF>(color));
    };
    if (lightness(a.Color) != lightness(b.Color)) return lightness(a.Color) < lightness(b.Color) ? 1 : -1;
  }
  // Swapped again, so the lower style number wins: dotted, 6, before dashed, 7.
  return decide(b.Style, a.Style);
}
