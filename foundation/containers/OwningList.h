// A list that owns its objects and hands them out as plain pointers. They go from the last to the first, each after it
// has left the list.
#pragma once

#include <memory>

#include "foundation/containers/Pointers.h"

template <class T>
class TOwningList {
 public:
  TOwningList() = default;
  TOwningList(TOwningList&&) = default;
  TOwningList& operator=(TOwningList&& other) {
    Truncate(0);
    items_ = std::move(other.items_);
    return *this;
  }
  ~TOwningList() { Truncate(0); }

  int Count() const { return items_.Count(); }
  bool IsEmpty() const { return items_.IsEmpty(); }
  T* operator[](int index) const { return items_[index]; }
  T* Last() const { return items_.Last(); }
  T* const* begin() const { return items_.begin(); }
  T* const* end() const { return items_.end(); }
  int IndexOf(const T* item) const {  // from the end; -1 when absent
    int index = Count() - 1;
    while (index >= 0 && (*this)[index] != item) index--;
    return index;
  }

  T* Add(std::unique_ptr<T> item) {
    items_.Add(item.get());
    return item.release();
  }
  void Insert(int index, std::unique_ptr<T> item) { items_.Insert(index, item.release()); }
  std::unique_ptr<T> Take(int index) {
    std::unique_ptr<T> item(items_[index]);
    items_.Delete(index);
    return item;
  }
  // The other's items from one on go behind these. Long lists change hands as a whole.
  void TakeOver(TOwningList& other, int first) {
    if (other.Count() - first > first + Count()) {
      TPointers<T> staying;
      for (int i = 0; i < first; i++) staying.Add(other[i]);
      other.items_.ReplaceFirst(first, items_);
      items_ = std::move(other.items_);
      other.items_ = std::move(staying);
    } else {
      for (int i = first; i < other.Count(); i++) items_.Add(other[i]);
      while (other.Count() > first) other.items_.DeleteLast();
    }
  }
  void Delete(int index) { Take(index); }
  void Reserve(int room) { items_.Reserve(room); }
  void Truncate(int count) {
    while (Count() > count) Delete(Count() - 1);
  }

 private:
  TPointers<T> items_;
};
