/*
 * Packs tab stops into single numbers and back, edits tables of them and works out the stops in
 * force for a layout. Adding and hashing both go through the packed form, so positions and fields
 * are brought into its range there. The manager keeps one effective table and refills it when one
 * of its three inputs differs from the last call.
 */
#include "foundation/managers/Tabs.h"

#include <algorithm>

std::unique_ptr<TTabManager> TabManager;

uint32_t PackTabStop(const TTabStop& stop) {
  const int32_t position = std::clamp(stop.Position, 15, FarTabStop);
  return static_cast<uint32_t>(position) | (stop.Kind & 15u) << 24 | (stop.Leader & 15u) << 28;
}

TTabStop UnpackTabStop(uint32_t packed) {
  return {static_cast<int32_t>(packed & 0xFFFFFF), static_cast<TTabKind>(packed >> 24 & 15),
          static_cast<uint8_t>(packed >> 28)};
}

size_t TTabTable::Hash() const {
  size_t hash = 0;
  for (const TTabStop& stop : stops_) hash = (hash ^ PackTabStop(stop)) * 0x9E3779B97F4A7C15u;
  return hash ^ hash >> 32;
}

int TTabTable::IndexOfPos(int32_t position) const {
  int index = Count() - 1;
  while (index >= 0 && (*this)[index].Position != position) index--;
  return index;
}

void TTabTable::AddStop(int32_t position, TTabKind kind, uint8_t leader) {
  // The round trip through the packed form limits the values before the comparison: a position of
  // 5 becomes 15, so it is a duplicate of a like stop at 15.
  const TTabStop stop = UnpackTabStop(PackTabStop({position, kind, leader}));
  if (Count() < MaxStops && std::find(begin(), end(), stop) == end()) stops_.push_back(stop);
}

void TTabTable::DeleteStopAt(int32_t position) {
  if (const int index = IndexOfPos(position); index >= 0) stops_.erase(stops_.begin() + index);
}

void TTabTable::SortStops() {
  std::stable_sort(stops_.begin(), stops_.end(),
                   [](const TTabStop& a, const TTabStop& b) { return a.Position < b.Position; });
}

TTabStop TTabTable::NextStop(int32_t position) const {
  for (const TTabStop& stop : stops_) {
    if (stop.Position > position && stop.Kind != tkBar) return stop;
  }
  return {FarTabStop, tkLeft, 0};
}

int TTabManager::AddTable(const TTabTable& table) {
  const int index = tables_.Add(table);
  // Indices have to fit in 16 signed bits; a table beyond 32767 gets 0 and so shows no stops of
  // its own.
  return index <= INT16_MAX ? index : 0;
}

const TTabTable& TTabManager::BuildEffectiveStops(int tabs, int32_t rightIndent, int32_t interval) {
  interval = interval < 1 ? 720 : std::min(interval, FarTabStop);
  if (tabs == tabs_ && rightIndent == rightIndent_ && interval == interval_) return effective_;
  tabs_ = tabs;
  rightIndent_ = rightIndent;
  interval_ = interval;
  std::vector<TTabStop>& stops = effective_.stops_;
  stops.clear();
  const int32_t limit = 31680 - rightIndent;  // the widest page
  // Default stops begin after this position, which bars move on too: with 1000 and an interval of
  // 720 the first one is at 1440, with 1440 it is at 2160.
  int32_t last = 0;
  for (const TTabStop& stop : GetTable(tabs)) {
    // Breaking off here relies on stops sorted by position. The first stop is kept even beyond the
    // limit, so the result is never empty.
    if (stop.Position >= limit && !stops.empty()) break;
    last = stop.Position;
    if (stop.Kind != tkBar) stops.push_back(stop);
  }
  // Default stops go on at whole multiples of the interval.
  for (int32_t next = (last / interval + 1) * interval; stops.empty() || next <= limit; next += interval) {
    stops.push_back({next, tkLeft, 0});
  }
  return effective_;
}
