// The lists inside menus that change while the program runs: favourites, recent documents, open windows. A menu names
// the place of one by an invisible entry, its mark; a second mark, with the next number, ends what was put there.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "ui/FileCommandIds.h"
#include "ui/WindowCommandIds.h"

class TMenuItem;

constexpr bool IsListMark(intptr_t id) {
  const intptr_t start = id - id % 2;
  return start == cmFavoritesMark || start == cmRecentMark || start == cmWindowsMark;
}
constexpr int MaxNumberedWindows = 9;

// Names that a higher room keeps. They fill their menu down to the line that has this number, which hides without them.
struct TMenuNames {
  std::function<std::vector<std::u16string>()> List;
  std::function<void(size_t index)> Click;
};
void SetMenuNames(int line, TMenuNames names);

void RebuildMenuLists(TMenuItem& holder);  // just before it shows: every list among its entries, at any depth
