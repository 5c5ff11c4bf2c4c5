/*
 * Serves small objects from free lists, one per size step and thread, and cuts new places from
 * large blocks when a list is empty. Freed places go back on a list, not to the heap.
 */
#include "foundation/containers/Pooled.h"

#include <array>
#include <new>
#include <utility>

namespace {

#ifdef __SANITIZE_ADDRESS__
constexpr bool Pools = false;  // or the sanitizer would not see who uses an object that has gone
#else
constexpr bool Pools = true;
#endif
constexpr size_t Step = 16, Largest = 1024, BlockSize = 1 << 16;

// Written into the freed object's own memory, so the lists need no storage of their own.
struct TFreePlace {
  TFreePlace* Next;
};

struct TPool {
  std::array<TFreePlace*, Largest / Step> Free{};  // by size
  std::byte* Fresh = nullptr;
  size_t Left = 0;
};
thread_local TPool pool;

}  // namespace

void* TPooled::operator new(size_t size) {
  if (!Pools || size > Largest) return ::operator new(size);
  // Rounds up to a whole step: 40 bytes become 48 and use list 2.
  size = (size + Step - 1) / Step * Step;
  TFreePlace*& free = pool.Free[size / Step - 1];
  if (TFreePlace* place = free) {
    free = place->Next;
    __builtin_prefetch(free, 1);  // for the next object
    return place;
  }
  if (pool.Left < size) {
    pool.Fresh = static_cast<std::byte*>(::operator new(BlockSize));
    pool.Left = BlockSize;
  }
  pool.Left -= size;
  return std::exchange(pool.Fresh, pool.Fresh + size);
}

void TPooled::operator delete(void* place, size_t size) {
  if (!Pools || size > Largest) return ::operator delete(place, size);
  // The size must fall in the same step as at allocation, or the place would land in the wrong
  // list.
  TFreePlace*& free = pool.Free[(size + Step - 1) / Step - 1];
  free = new (place) TFreePlace{free};
}
