// Tables that have one row for each value of an enumeration. A row begins with the value that it is for, so that the
// compiler can tell when one is missing or out of place.
#pragma once

#include <cstddef>

template <typename Row, size_t Size>
constexpr bool HasRowForEach(const Row (&rows)[Size], size_t count) {
  for (size_t i = 0; i < Size; i++) {
    if (static_cast<size_t>(rows[i].Id) != i) return false;
  }
  return Size == count;
}
