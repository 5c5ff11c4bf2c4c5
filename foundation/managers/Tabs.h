// Tab stops, stored once and shared: a paragraph format holds only the index of its table. For the layout, the manager
// gives the stops that are really in force: a paragraph's own, followed by the document's default ones.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/containers/Interned.h"

enum TTabKind : uint8_t { tkLeft, tkCenter, tkRight, tkDecimal, tkBar, tkList = 6 };

struct TTabStop {
  int32_t Position = 0;  // twips from the left edge of the text, 15 to 16777215
  TTabKind Kind = tkLeft;
  uint8_t Leader = 0;  // 0 none, 1 dots, 2 hyphens, 3 underline, 4 to 6 further ones
  bool operator==(const TTabStop&) const = default;
};

// A tab stop as one number: position in bits 0 to 23, kind in 24 to 27, leader in 28 to 31.
uint32_t PackTabStop(const TTabStop& stop);
TTabStop UnpackTabStop(uint32_t packed);

constexpr int32_t FarTabStop = 0xFFFFFF;

class TTabTable {
 public:
  static constexpr int MaxStops = 50;

  int Count() const { return static_cast<int>(stops_.size()); }
  const TTabStop& operator[](int index) const { return stops_[static_cast<size_t>(index)]; }
  auto begin() const { return stops_.begin(); }
  auto end() const { return stops_.end(); }
  bool operator==(const TTabTable&) const = default;
  size_t Hash() const;

  int IndexOfPos(int32_t position) const;  // -1 when none
  bool HasStopAt(int32_t position) const { return IndexOfPos(position) >= 0; }
  void AddStop(int32_t position, TTabKind kind = tkLeft, uint8_t leader = 0);  // up to MaxStops, no duplicates
  void AddStop(const TTabStop& stop) { AddStop(stop.Position, stop.Kind, stop.Leader); }
  void DeleteStopAt(int32_t position);
  void Clear() { stops_.clear(); }
  void SortStops();
  // The first stop beyond a position, bars left out; a left stop at FarTabStop when there is none.
  TTabStop NextStop(int32_t position) const;

 private:
  friend class TTabManager;
  std::vector<TTabStop> stops_;
};

class TTabManager {
 public:
  TTabManager() { tables_.Add(TTabTable()); }

  // The index to store in a paragraph format; 0 for a table without stops. Indices stay valid for the whole run.
  int AddTable(const TTabTable& table);
  const TTabTable& GetTable(int index) const { return tables_[index < tables_.Count() && index > 0 ? index : 0]; }

  // Valid until the next call. The interval is the document's, in twips.
  const TTabTable& BuildEffectiveStops(int tabs, int32_t rightIndent, int32_t interval);

 private:
  TInterned<TTabTable> tables_;  // entry 0 has no stops
  TTabTable effective_;          // for the three values below
  int tabs_ = -1;
  int32_t rightIndent_ = 0, interval_ = 0;
};

extern std::unique_ptr<TTabManager> TabManager;
