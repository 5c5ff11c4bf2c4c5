// What the RTF of a copy says of itself, and of the place where it stood: control words that the writer adds to every
// copy, or that tell from which program it comes. Text may hold the same letters: it is never taken for a word.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

struct TCopyLabel {
  std::optional<int32_t> Ground, Width;         // the colour under it, its column of text
  std::optional<int32_t> Columns, FirstColumn;  // of its table: those copied, and those before them if they aren't all
  std::optional<int32_t> ColumnsBehind;         // those that stood behind them, if any
  std::optional<int32_t> FirstRow;              // of columns: its handle
  std::optional<int32_t> TitleAbove, SumBelow;  // of columns: the cells beside them that are also beside others
  std::optional<int32_t> RowsBelowHeading;  // of columns: from the first one of their table, if they begin elsewhere
  std::optional<int32_t> OpeningRows;       // of columns: those at their top that have fewer cells than others
  std::optional<int32_t> ClosingRows;       // and those at their end
  std::optional<int32_t> RowBelow;          // its handle, if merged cells went on in it
  std::optional<int32_t> IsPlainText;       // where it stood, nothing has a format
  std::optional<int32_t> IsOrdinary;        // that is how ordinary text looks there, formatted by hand
  std::optional<int32_t> IsNormal;          // no text there has the style Body Text
  std::optional<int32_t> NumberLetter;      // of the last item, without its mark: see files/CopiedLists.h
  std::optional<int32_t> Fonts, FontSize, CellColor;
  std::vector<int32_t> Sections;  // of each one: see paste/CopiedSections.h
};
TCopyLabel ReadCopyLabel(std::string_view rtf);  // where a word comes more than once, the first one
