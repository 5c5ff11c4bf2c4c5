// The growable array that the whole system uses: an ordered sequence of values, objects or numbers.
// A list does not own what its items point to, unless its user says so with one of the freeing operations.
// Positions are 0-based and the caller keeps them in range.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <utility>
#include <vector>

template <typename T = intptr_t>
class TList {
 public:
  TList() = default;
  TList(std::initializer_list<T> items) : items_(items) {}

  int Count() const { return static_cast<int>(items_.size()); }
  bool IsEmpty() const { return items_.empty(); }
  T& operator[](int index) { return items_[static_cast<size_t>(index)]; }
  const T& operator[](int index) const { return items_[static_cast<size_t>(index)]; }
  T& Last() { return items_.back(); }
  const T& Last() const { return items_.back(); }
  T* Data() { return items_.data(); }
  const T* Data() const { return items_.data(); }
  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  bool operator==(const TList&) const = default;

  // New items are zero (null).
  void SetCount(int count) { items_.resize(static_cast<size_t>(count)); }
  void SetCapacity(int capacity) { items_.reserve(static_cast<size_t>(capacity)); }
  void Clear() { items_.clear(); }

  void Add(T item) { items_.push_back(std::move(item)); }
  void AddList(const TList& source) { InsertList(Count(), source); }
  void Insert(int index, T item) { items_.insert(begin() + index, std::move(item)); }
  void InsertSpace(int index, int count) { items_.insert(begin() + index, static_cast<size_t>(count), T()); }
  void InsertList(int index, const TList& source) {
    const std::vector<T> copy = source.items_;  // the source may be this very list
    items_.insert(begin() + index, copy.begin(), copy.end());
  }
  void Delete(int index) { items_.erase(begin() + index); }
  void DeleteRange(int index, int count) { items_.erase(begin() + index, begin() + index + count); }
  void DeleteLast() { items_.pop_back(); }
  void Exchange(int i, int j) { std::swap(items_[static_cast<size_t>(i)], items_[static_cast<size_t>(j)]); }

  // The search runs from the end: what was added last is found first. -1 when absent.
  int IndexOf(const T& item) const {
    int index = Count() - 1;
    while (index >= 0 && !(items_[static_cast<size_t>(index)] == item)) --index;
    return index;
  }
  bool Contains(const T& item) const { return IndexOf(item) >= 0; }
  // In a list sorted ascending; -1 when absent.
  int IndexOfSorted(const T& item) const {
    const auto place = std::lower_bound(begin(), end(), item);
    return place != end() && *place == item ? static_cast<int>(place - begin()) : -1;
  }
  // Deletes the last occurrence, if any.
  void Remove(const T& item) {
    if (const int index = IndexOf(item); index >= 0) Delete(index);
  }
  // Deletes every item that is null.
  void Pack() { std::erase(items_, T()); }

  // compare(a, b) is negative, 0 or positive as item a comes before, beside or after b. Equal items keep their order.
  template <typename Compare>
  void Sort(Compare compare) {
    std::stable_sort(begin(), end(), [&](const T& a, const T& b) { return compare(a, b) < 0; });
  }
  void SortAscending() { std::sort(begin(), end()); }

  // For lists of pointers that own their objects: the objects are destroyed last to first, then their entries go.
  void FreeObjects() { FreeObjectRange(0, Count()); }
  void FreeObjectRange(int index, int count) {
    for (int i = index + count - 1; i >= index; --i) delete items_[static_cast<size_t>(i)];
    DeleteRange(index, count);
  }
  void DeleteAndFree(int index) { FreeObjectRange(index, 1); }

 private:
  std::vector<T> items_;
};

// Sorts the positions low..high of anything through two callbacks: compare(i, j), as above, and exchange(i, j), which
// swaps two elements. For data that live in several arrays at once; equal elements may change places.
template <typename Compare, typename Exchange>
void IndexQuickSort(int low, int high, Compare compare, Exchange exchange) {
  while (low < high) {
    int i = low, j = high, pivot = low + (high - low) / 2;
    do {
      while (compare(i, pivot) < 0) ++i;
      while (compare(j, pivot) > 0) --j;
      if (i > j) break;
      if (i != j) {
        if (pivot == i) {
          pivot = j;
        } else if (pivot == j) {
          pivot = i;
        }
        exchange(i, j);
      }
      ++i;
      --j;
    } while (i <= j);
    // The shorter part by a call, the longer by the loop: the depth stays logarithmic.
    if (j - low < high - i) {
      IndexQuickSort(low, j, compare, exchange);
      low = i;
    } else {
      IndexQuickSort(i, high, compare, exchange);
      high = j;
    }
  }
}
