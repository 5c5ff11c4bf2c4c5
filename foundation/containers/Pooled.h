// Derive from it what comes and goes by the ten thousands, like the boxes of pages: the next object of a size takes the
// place of the last one that went, without asking the heap.
#pragma once

#include <cstddef>

class TPooled {
 public:
  static void* operator new(size_t size);
  static void operator delete(void* place, size_t size);
};

// The same for the short vectors that such objects hold.
template <class T>
struct TPooledAllocator {
  using value_type = T;
  TPooledAllocator() = default;
  template <class U>
  TPooledAllocator(const TPooledAllocator<U>&) {}
  T* allocate(size_t count) { return static_cast<T*>(TPooled::operator new(count * sizeof(T))); }
  void deallocate(T* place, size_t count) { TPooled::operator delete(place, count * sizeof(T)); }
  bool operator==(const TPooledAllocator&) const { return true; }
};
