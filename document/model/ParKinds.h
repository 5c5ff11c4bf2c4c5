// What a paragraph is by itself, for whoever asks what may join it. Whether it stands in a cell is a matter of its
// place: TDocModel::IsInTable.
#pragma once

#include <cstdint>

class TPar;

enum TParKind : uint8_t {
  mkText,
  mkHeading,  // by its level, given by a style or by hand, or by the style "Title"; also when it is numbered
  mkItem,     // of a list
  mkBreak,    // nothing but page or column breaks
};
TParKind KindOf(const TPar& par);
inline bool IsHeading(const TPar& par) { return KindOf(par) == mkHeading; }
