// Records kept once and named by their index: equal ones get the same index, found by hash. A record stays where it is
// and its index stays valid as long as the table lives. T needs == and Hash().
#pragma once

#include <cstdint>
#include <deque>
#include <vector>

template <class T>
class TInterned {
 public:
  TInterned() : slots_(64, -1) {}

  int32_t Count() const { return static_cast<int32_t>(items_.size()); }
  const T& operator[](int32_t index) const { return items_[static_cast<size_t>(index)]; }

  int32_t Add(const T& item) {
    size_t slot = FindSlot(item);
    if (slots_[slot] < 0) {
      if (items_.size() * 2 >= slots_.size()) {
        Grow();
        slot = FindSlot(item);
      }
      slots_[slot] = Count();
      items_.push_back(item);
    }
    return slots_[slot];
  }

 private:
  // The slot of an equal item, or the free one where it belongs.
  size_t FindSlot(const T& item) const {
    const size_t mask = slots_.size() - 1;
    size_t slot = item.Hash() & mask;
    while (slots_[slot] >= 0 && !((*this)[slots_[slot]] == item)) slot = (slot + 1) & mask;
    return slot;
  }
  void Grow() {
    slots_.assign(slots_.size() * 2, -1);
    for (int32_t i = 0; i < Count(); i++) slots_[FindSlot((*this)[i])] = i;
  }

  std::deque<T> items_;
  std::vector<int32_t> slots_;  // a power of two, never more than half full; -1 is free
};
