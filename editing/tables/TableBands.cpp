#include "editing/tables/TableBands.h"

#include <algorithm>

#include "editing/tables/TableDraft.h"

namespace {

std::optional<TDocColor> ColorOf(const TRowFormat& row) {
  const auto differs = [&](const TTableCell& cell) { return cell.Shading != row.Cells[0].Shading; };
  if (row.Cells.empty() || std::ranges::any_of(row.Cells, differs)) return {};
  return row.Cells[0].Shading;
}

// A line of another kind parts the sums from what they add up.
bool HasLineOfSums(const TTableDraft& table, int row) {
  const auto lineAbove = [&](int of) {
    const TRowFormat& format = table.Format(of);
    return format.Cells.empty() ? TBorder() : format.Cells[0].Borders[sideTop];
  };
  return row > 1 && row == table.RowCount() - 1 && lineAbove(row) != lineAbove(row - 1);
}

}  // namespace

// Each colour comes twice, or three rows take turns below titles in another one: a single row that stands out is no
// pattern. The last row, or the first, may be one of sums or titles. Where rows of pictures and of their names take
// turns, each colour belongs to its kind of row.
TTableBands::TTableBands(TTableDraft& table) {
  const int last = table.RowCount() - 1;
  for (int first = 0; first <= 1 && first + 2 <= last; first++) {
    const std::optional<TDocColor> a = ColorOf(table.Format(first)), b = ColorOf(table.Format(first + 1));
    if (!a || !b || *a == *b) continue;
    int row = first + 2;
    while (row <= last && ColorOf(table.Format(row)) == (row % 2 == first % 2 ? a : b)) row++;
    const std::optional<TDocColor> titles = ColorOf(table.Format(0));
    const int least = titles != a && titles != b ? 3 : 4;
    if (row < last || row < first + least || table.HasPictures(first) != table.HasPictures(first + 1)) continue;
    first_ = *a;
    second_ = *b;
    return;
  }
}

void TTableBands::Paint(TTableDraft& table) const {
  if (first_ == second_) return;
  TDocColor next = first_;
  for (int row = 0; row < table.RowCount(); row++) {
    const std::optional<TDocColor> color = ColorOf(table.Format(row));
    if (!IsBand(color) || HasLineOfSums(table, row)) continue;
    if (*color != next) {
      for (TTableCell& cell : table.Row(row).Cells) cell.Shading = next;
    }
    next = next == first_ ? second_ : first_;
  }
}
