// Lets a failed comparison say "paragraph:offset" where it would list the bytes of a position or a range.
#pragma once

#include <ostream>

#include "document/model/Fragments.h"

inline void PrintTo(const TDocPos& pos, std::ostream* out) { *out << pos.Par << ":" << pos.Offset; }

inline void PrintTo(const TFragment& range, std::ostream* out) {
  PrintTo(range.Start, out);
  *out << "-";
  PrintTo(range.End, out);
}

inline void PrintTo(const TCompoundFragment& ranges, std::ostream* out) {
  for (const TFragment& range : ranges) {
    if (&range != &ranges[0]) *out << ", ";
    PrintTo(range, out);
  }
}
