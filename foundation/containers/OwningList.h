// A list that owns its objects and hands them out as plain pointers. They go from the last to the first, each after it
// has left the list.
#pragma once

#include <compare>
#include <cstddef>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

template <class T>
class TOwningList {
 public:
  TOwningList() = default;
  TOwningList(TOwningList&&) = default;
  TOwningList& operator=(TOwningList&& other) {
    Truncate(0);
    items_.swap(other.items_);
    return *this;
  }
  ~TOwningList() { Truncate(0); }

  int Count() const { return static_cast<int>(items_.size()); }
  bool IsEmpty() const { return items_.empty(); }
  T* operator[](int index) const { return items_[static_cast<size_t>(index)].get(); }
  T* Last() const { return items_.back().get(); }
  int IndexOf(const T* item) const {  // from the end; -1 when absent
    int index = Count() - 1;
    while (index >= 0 && (*this)[index] != item) index--;
    return index;
  }

  T* Add(std::unique_ptr<T> item) { return items_.emplace_back(std::move(item)).get(); }
  void Insert(int index, std::unique_ptr<T> item) { items_.insert(items_.begin() + index, std::move(item)); }
  std::unique_ptr<T> Take(int index) {
    std::unique_ptr<T> item = std::move(items_[static_cast<size_t>(index)]);
    items_.erase(items_.begin() + index);
    return item;
  }
  void Delete(int index) { Take(index); }
  void Truncate(int count) {
    while (Count() > count) Delete(Count() - 1);
  }

  class TIterator {
   public:
    using iterator_category = std::random_access_iterator_tag;
    using value_type = T*;
    using difference_type = ptrdiff_t;
    using pointer = void;
    using reference = T*;

    explicit TIterator(const std::unique_ptr<T>* at = nullptr) : at_(at) {}
    T* operator*() const { return at_->get(); }
    TIterator& operator+=(ptrdiff_t steps) {
      at_ += steps;
      return *this;
    }
    TIterator& operator++() { return *this += 1; }
    TIterator& operator--() { return *this += -1; }
    TIterator operator++(int) { return TIterator(at_++); }
    TIterator operator+(ptrdiff_t steps) const { return TIterator(at_ + steps); }
    ptrdiff_t operator-(const TIterator& other) const { return at_ - other.at_; }
    auto operator<=>(const TIterator&) const = default;

   private:
    const std::unique_ptr<T>* at_;
  };
  TIterator begin() const { return TIterator(items_.data()); }
  TIterator end() const { return TIterator(items_.data() + items_.size()); }

 private:
  std::vector<std::unique_ptr<T>> items_;
};
