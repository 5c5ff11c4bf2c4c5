// What the dialog of new tables is given, and answers.
#pragma once

#include <functional>

struct TNewTable {
  int Rows = 1, Columns = 1;

  // When text is converted: what separates its cells, the columns that a separator suggests, and the rows that follow.
  bool Converts = false;
  char16_t Separator = u'\t';
  std::function<int(char16_t separator)> CountColumns;
  std::function<int(char16_t separator, int columns)> CountRows;

  bool CanEditDefaults = true;
  bool EditDefaults = false;  // answer: no table is wanted, but the document that says how new ones look
};
