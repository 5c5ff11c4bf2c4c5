// Objects that 32-bit values name: tags in a text, the font and the list of a format. Derive T from THandled<T>.
// A handle is positive, 0 names nothing, and that of a destroyed object gives nullptr, also when its place is used
// again.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <vector>

template <class T>
class THandled {
 public:
  THandled() {
    auto& table = Table();
    if (table.Free.empty()) {
      if (table.Slots.size() > IndexMask) throw std::length_error("too many objects");
      table.Free.push_back(static_cast<uint32_t>(table.Slots.size()));
      table.Slots.push_back({});
    }
    const uint32_t index = table.Free.back();
    table.Free.pop_back();
    TSlot& slot = table.Slots[index];
    slot.Use = slot.Use % MaxUse + 1;
    slot.Object = static_cast<T*>(this);
    handle_ = slot.Use << IndexBits | index;
  }
  THandled(const THandled&) : THandled() {}
  THandled& operator=(const THandled&) { return *this; }
  ~THandled() {
    auto& table = Table();
    table.Slots[handle_ & IndexMask].Object = nullptr;
    table.Free.push_back(handle_ & IndexMask);
  }

  uint32_t Handle() const { return handle_; }

  static T* FromHandle(uint32_t handle) {
    const auto& slots = Table().Slots;
    const uint32_t index = handle & IndexMask;
    return index < slots.size() && slots[index].Use == handle >> IndexBits ? slots[index].Object : nullptr;
  }

 private:
  static constexpr uint32_t IndexBits = 24, IndexMask = (1u << IndexBits) - 1, MaxUse = 127;
  struct TSlot {
    T* Object = nullptr;
    uint32_t Use = 0;  // 1 to MaxUse, another one for each object that takes the place
  };
  struct TTable {
    std::vector<TSlot> Slots;
    std::vector<uint32_t> Free;
  };
  static TTable& Table() {
    static TTable& table = *new TTable;  // outlives every object
    return table;
  }

  uint32_t handle_;
};
