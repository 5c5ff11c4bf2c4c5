// What a line holds, item by item:
//
//   for (int32_t unit = line.FirstUnit; unit < line.EndUnit();) {
//     const TContentItem item = LineItemAt(line, unit);
//     unit = item.EndUnit();
//
// Its text is searched no farther than the line reaches: that of the paragraph may be endless.
#pragma once

#include "document/layout/Line.h"
#include "document/model/Par.h"
#include "document/model/TextRuns.h"

inline TContentItem LineItemAt(const TLine& line, int32_t unit) {
  const std::u16string_view units = line.Par->Content.Units();
  if (units[static_cast<size_t>(unit)] == 0) return line.Par->Content.ItemAt(unit);
  const std::u16string_view rest = units.substr(static_cast<size_t>(unit), static_cast<size_t>(line.EndUnit() - unit));
  return {unit, rest.substr(0, TextRunLength(rest))};
}
