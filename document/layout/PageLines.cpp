/*
 * Numbers the lines of a page once, when constructed, into two parallel lists that the lookups
 * then search by index.
 */
#include "document/layout/PageLines.h"

#include <algorithm>

#include "document/layout/Line.h"

TPageLines::TPageLines(const TPage& page, TStorySet stories) {
  page.CollectLines(stories, lines_);
  const TCellBox* before = nullptr;
  int above = 0, number = 0;  // the row; the line
  for (const TLine* line : lines_) {
    const TCellBox* cell = line->Box->GetCellBox();
    // A new row, or a line outside tables, goes on from the highest number so far; each further
    // cell starts again at its row's first number. Cells of three and one lines get 1 to 3 and 1,
    // and the text below them 4.
    if (!cell || !before || cell->Row != before->Row) above = number = count_;
    if (cell != before) number = above;
    numbers_.push_back(++number);
    count_ = std::max(count_, number);
    before = cell;
  }
}

int TPageLines::NumberOf(const TLine* line) const {
  const int index = lines_.IndexOf(const_cast<TLine*>(line));
  return index < 0 ? 0 : numbers_[static_cast<size_t>(index)];
}

const TLine* TPageLines::Find(int number) const {
  const auto found = std::ranges::find(numbers_, number);
  return found == numbers_.end() ? nullptr : lines_[static_cast<int>(found - numbers_.begin())];
}
