// Derive from it what comes and goes by the ten thousands, like the boxes of pages: the next object of a size takes the
// place of the last one that went, without asking the heap.
#pragma once

#include <cstddef>

class TPooled {
 public:
  static void* operator new(size_t size);
  static void operator delete(void* place, size_t size);
};
