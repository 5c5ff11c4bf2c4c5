// Where the buttons of the document bar lie. Only arithmetic; pixels of the bar.
#pragma once

#include <vector>

#include "platform/Types.h"

enum TDocBarPlace : uint8_t { dpToolbars, dpTop, dpBottom, dpLeft, dpRight };  // ViewOptions.DocBarPlace

struct TDocBarLayout {
  int First = 0;              // the document of the first button
  std::vector<RECT> Buttons;  // those that show
  RECT Back{}, Forward{};     // empty when all do
  RECT More{};                // stands for those that have no room

  int End() const { return First + static_cast<int>(Buttons.size()); }
  void Transpose();  // rows become columns
};

struct TDocBarContent {
  int Count = 0;
  int First = 0;  // as far as that is possible
  int Kept = -1;  // a document that is to show
};

int GetDocBarThickness(int rows);
int GetDocBarRows(int thickness);  // the nearest number that there can be

TDocBarLayout ArrangeDocRows(int width, int rows, bool centred, const TDocBarContent& content);
TDocBarLayout ArrangeDocColumn(SIZE size, const TDocBarContent& content);
// Among the toolbars, and below them: from content.First on. With more, the last row is for that button if need be.
TDocBarLayout ArrangeDocGrid(int width, int rows, int buttonHeight, int gap, bool more, const TDocBarContent& content);
