// What styles and descriptions of formats ask of the document's shared tables, to which formats refer by number.
// The document room implements it and installs itself.
#pragma once

#include <array>

#include "foundation/managers/Formats.h"

enum TListKind { lkBullets, lkNumbers, lkMultilevel };

struct TBorderLook {
  int32_t Width = 0;    // twips
  int32_t Style = 255;  // 255 = no border
  TDocColor Color = AutoColor;
};

class TFormatTables {
 public:
  virtual ~TFormatTables() = default;
  virtual TListKind GetListKind(int32_t list) const = 0;                         // ppList
  virtual TParFormat GetLevelFormat(int32_t list, int32_t level) const = 0;      // what a list's level imposes
  virtual std::array<TBorderLook, 5> GetBorderLooks(int32_t borders) const = 0;  // left, top, right, bottom, between
};

extern const TFormatTables* FormatTables;  // null until the document room has installed it: no lists, no borders
