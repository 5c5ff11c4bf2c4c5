/*
 * Computes where the buttons of the document bar lie, from the size of the bar and the number of
 * documents. There is one arrangement for rows along an edge, one for a single column and one for
 * the grid at the toolbars. In each result, Buttons[i] belongs to document First + i. Rows and
 * columns that overflow get two scroll buttons, while the grid can end in a button for the rest.
 */
#include "shell/docbar/DocBarLayout.h"

#include <algorithm>

#include "platform/Look.h"

namespace {

// Sizes at 96 pixels per inch.
constexpr int RowHeight = 26, ScrollButton = 32, Margin = 2;
constexpr int NarrowButton = 60, UsualButton = 80, GridButton = 120, WidestButton = 160;
constexpr int MostRows = 5;

int GetFirstRowTop() { return LookPixels(Margin) + Look().Line; }

// First keeps the last page full, then the kept document is brought into view with the least
// scrolling. With 10 documents, 4 shown and First at 8, the result is 6; if document 2 is to show,
// it is 2. Needs shown to be at least 1.
int FindFirstShown(const TDocBarContent& content, int shown) {
  const int first = std::clamp(content.First, 0, std::max(0, content.Count - shown));
  return content.Kept < 0 ? first : std::clamp(first, content.Kept - shown + 1, content.Kept);
}

void AddButtons(TDocBarLayout& layout, int count, int perRow, POINT corner, SIZE size, int gap = 0) {
  for (int i = 0; i < count; i++) {
    const int x = corner.x + i % perRow * size.cx, y = corner.y + i / perRow * (size.cy + gap);
    layout.Buttons.push_back({x, y, x + size.cx, y + size.cy});
  }
}

}  // namespace

// More is left alone, as only the grid sets it and the grid is not turned.
void TDocBarLayout::Transpose() {
  const auto turn = [](RECT& rect) { rect = {rect.top, rect.left, rect.bottom, rect.right}; };
  std::ranges::for_each(Buttons, turn);
  turn(Back);
  turn(Forward);
}

int GetDocBarThickness(int rows) { return GetFirstRowTop() + rows * LookPixels(RowHeight) + LookPixels(Margin); }

// MulDiv rounds to the nearest, so a dragged edge snaps to whole rows. At 96 pixels per inch 60
// gives 2 rows and 70 gives 3.
int GetDocBarRows(int thickness) {
  return std::clamp(MulDiv(thickness - 2 * LookPixels(Margin), 1, LookPixels(RowHeight)), 1, MostRows);
}

TDocBarLayout ArrangeDocRows(int width, int rows, bool centred, const TDocBarContent& content) {
  const int margin = LookPixels(Margin), top = GetFirstRowTop(), height = LookPixels(RowHeight), count = content.Count;
  // Rounded up, so 7 documents in 2 rows need 4 columns. There must be at least one row.
  const int room = width - 2 * margin, columns = std::max(1, (count + rows - 1) / rows);
  const int needed = columns * LookPixels(UsualButton);
  TDocBarLayout layout;
  int left = margin, perRow, button;
  // All fit. With a room of 800 and 4 documents in one row, buttons get the widest size of 160,
  // and centring moves them 80 to the right.
  if (needed < room) {
    button = std::min(LookPixels(WidestButton), room / columns);
    perRow = std::max(1, std::min(count, room / button));
    if (perRow < count) button = room / perRow;
    if (centred && rows == 1) left += std::max(0, (room - count * button) / 2);
  } else {
    const int arrow = LookPixels(ScrollButton), space = std::max(1, room - 2 * arrow);
    // Buttons keep their usual width until they would need about three times the width of the bar,
    // then they may shrink.
    const int least = LookPixels(needed + 2 * margin < 3 * width ? UsualButton : NarrowButton);
    // Rounded down to full rows. A space of 736 with 12 documents in one row holds 9 buttons of at
    // least 80, which then widen to 81.
    perRow = std::max(1, std::min(count, space / least * rows) / rows);
    button = space / perRow;
    left += arrow;
    layout.First = FindFirstShown(content, perRow * rows);
    layout.Back = {margin, top, margin + arrow, top + rows * height};
    layout.Forward = {width - margin - arrow, top, width - margin, top + rows * height};
  }
  // Rows that stay empty are left at the top: 4 documents with 3 rows of 5 go into the lowest row.
  const int emptyRows = std::max(0, rows * perRow - count) / perRow;
  AddButtons(layout, std::min(count - layout.First, rows * perRow), perRow, {left, top + emptyRows * height},
             {button, height});
  return layout;
}

TDocBarLayout ArrangeDocColumn(SIZE size, const TDocBarContent& content) {
  const int margin = LookPixels(Margin), height = LookPixels(RowHeight), right = size.cx - margin - Look().Line;
  const int room = size.cy - GetFirstRowTop() - margin;
  TDocBarLayout layout;
  int top = GetFirstRowTop(), shown = content.Count;
  if (content.Count * height >= room) {
    // What the buttons leave over is shared by the two arrows. A room of 500 holds 16 buttons of
    // 26 between arrows of 42 each.
    shown = std::clamp((room - 2 * LookPixels(ScrollButton)) / height, 1, std::max(1, content.Count));
    const int arrow = (room - shown * height) / 2;
    layout.First = FindFirstShown(content, shown);
    layout.Back = {margin, top, right, top + arrow};
    top += arrow;
    layout.Forward = {margin, top + shown * height, right, top + shown * height + arrow};
  }
  AddButtons(layout, std::min(shown, content.Count), 1, {margin, top}, {right - margin, height});
  return layout;
}

TDocBarLayout ArrangeDocGrid(int width, int rows, int buttonHeight, int gap, bool more, const TDocBarContent& content) {
  const int perRow = std::max(1, width / LookPixels(GridButton)), left = content.Count - content.First;
  TDocBarLayout layout{.First = content.First};
  AddButtons(layout, std::min(left, rows * perRow), perRow, {gap, gap}, {(width - 2 * gap) / perRow, buttonHeight},
             gap);
  const int below = gap + rows * (buttonHeight + gap);
  // The row for this button comes on top of the given rows, so the bar's height has to allow for
  // it.
  if (more && layout.End() < content.Count) layout.More = {gap, below, width - gap, below + buttonHeight};
  return layout;
}
