// A list of pointers that takes no memory of its own for the first one: few boxes hold more, and few paragraphs have
// more lines. Most of a long document consists of such lists.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

// Keeps its pointers either in the field one_ or in a heap array, and room_ tells which: 1 means
// one_, more means many_. The other methods reach the items through Data(), which makes that
// choice. Grow leads from the field to the array, and removals only lower count_, so the room
// stays for later items. The objects pointed to are not owned and are never deleted here.
template <class T>
class TPointers {
 public:
  TPointers() = default;
  TPointers(TPointers&& other) noexcept { Swap(other); }
  TPointers& operator=(TPointers&& other) noexcept {
    // The old items end up in the other list, which frees their array when it goes.
    Swap(other);
    return *this;
  }
  ~TPointers() {
    if (room_ > 1) delete[] many_;
  }

  int Count() const { return count_; }
  bool IsEmpty() const { return count_ == 0; }
  T*& operator[](int index) { return Data()[index]; }
  T* operator[](int index) const { return Data()[index]; }
  T* Last() const { return Data()[count_ - 1]; }
  T* const* begin() const { return Data(); }
  T* const* end() const { return Data() + count_; }

  void Add(T* item) { Insert(count_, item); }
  void Insert(int index, T* item) {
    // Room goes from 1 to 4, then 8, 16 and so on. Data() must be asked afterwards, because
    // growing moves the items.
    if (count_ == room_) Grow(std::max(4, 2 * room_));
    T** const items = Data();
    std::copy_backward(items + index, items + count_, items + count_ + 1);
    items[index] = item;
    count_++;
  }
  void Delete(int index) {
    T** const items = Data();
    std::copy(items + index + 1, items + count_, items + index);
    count_--;
  }
  // Puts all of items in place of the first count entries. With 5 entries, count 2 and 3 new
  // items, moved is 1: entries 2 to 4 shift to 3 to 5, then the new ones fill 0 to 2.
  void ReplaceFirst(int count, const TPointers& items) {
    const int moved = items.count_ - count;
    Reserve(count_ + moved);
    T** const own = Data();
    if (moved > 0) std::copy_backward(own + count, own + count_, own + count_ + moved);
    if (moved < 0) std::copy(own + count, own + count_, own + items.count_);
    std::copy(items.begin(), items.end(), own);
    count_ += moved;
  }
  void DeleteLast() { count_--; }
  void Reserve(int32_t room) {
    if (room > room_) Grow(room);
  }
  void Clear() { count_ = 0; }

 private:
  T** Data() { return room_ > 1 ? many_ : &one_; }
  T* const* Data() const { return room_ > 1 ? many_ : &one_; }
  void Swap(TPointers& other) {
    std::swap(many_, other.many_);
    std::swap(count_, other.count_);
    std::swap(room_, other.room_);
  }
  void Grow(int32_t room) {
    T** const more = new T*[static_cast<size_t>(room)];
    std::copy(begin(), end(), more);
    if (room_ > 1) delete[] many_;
    many_ = more;
    room_ = room;
  }

  union {
    T* one_ = nullptr;  // with room for one
    T** many_;
  };
  int32_t count_ = 0, room_ = 1;
};
