// Rows that change their colours by turns, as in the designs of the gallery. Who adds or removes some looks at the
// table before, and paints the bands anew afterwards.
#pragma once

#include <optional>

#include "foundation/managers/Formats.h"

class TTableDraft;
struct TRowFormat;

class TTableBands {
 public:
  explicit TTableBands(TTableDraft& table);
  void Paint(TTableDraft& table) const;

 private:
  bool IsBand(const std::optional<TDocColor>& color) const { return color && (*color == first_ || *color == second_); }

  TDocColor first_ = AutoColor, second_ = AutoColor;  // the same for a table without bands
};
