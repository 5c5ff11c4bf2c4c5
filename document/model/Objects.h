// Who owns what the tags of a document name. A field, shape or row belongs to the document while it stands in its text;
// a step of the undo history that takes it out keeps it until it is put back or forgotten.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

struct TDocObject {
  int32_t OwnerSlot = -1;  // in the TObjects that owns it
};

// Owns objects derived from TDocObject. Adding and releasing take the same time however many there are; the order has
// no meaning.
template <class T>
class TObjects {
 public:
  int Count() const { return static_cast<int>(items_.size()); }
  T* operator[](int index) const { return items_[static_cast<size_t>(index)].get(); }

  T* Add(std::unique_ptr<T> object) {
    object->OwnerSlot = Count();
    items_.push_back(std::move(object));
    return items_.back().get();
  }
  bool Contains(const T* object) const {
    return object->OwnerSlot >= 0 && object->OwnerSlot < Count() && (*this)[object->OwnerSlot] == object;
  }
  // Null when it is not here.
  std::unique_ptr<T> Release(T* object) {
    if (!Contains(object)) return nullptr;
    auto& place = items_[static_cast<size_t>(std::exchange(object->OwnerSlot, -1))];
    std::unique_ptr<T> released = std::move(place);
    if (&place != &items_.back()) {
      place = std::move(items_.back());
      place->OwnerSlot = static_cast<int32_t>(&place - items_.data());
    }
    items_.pop_back();
    return released;
  }

 private:
  std::vector<std::unique_ptr<T>> items_;
};
