// Several ranges of text at once: a selection, the hits of a search, what an operation applies to.
// There is always at least one range; a single empty one is a caret.
#pragma once

#include <vector>

#include "document/model/Positions.h"

class TCompoundFragment {
 public:
  TCompoundFragment() : items_(1) {}
  TCompoundFragment(const TFragment& fragment) : items_{fragment} {}

  bool ColumnBlock = false;  // the ranges are a rectangular block, a line each

  int Count() const { return static_cast<int>(items_.size()); }
  TFragment& operator[](int index) { return items_[static_cast<size_t>(index)]; }
  const TFragment& operator[](int index) const { return items_[static_cast<size_t>(index)]; }
  TFragment& Last() { return items_.back(); }
  const TFragment& Last() const { return items_.back(); }
  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  // The same ranges.
  bool operator==(const TCompoundFragment& other) const { return items_ == other.items_; }

  void Reset() { *this = {}; }
  void Add(const TFragment& fragment) { items_.push_back(fragment); }
  void Insert(int index, const TFragment& fragment) { items_.insert(begin() + index, fragment); }
  void Delete(int index) { items_.erase(begin() + index); }
  // The first range takes the place of a lone caret; further ones are added. For gathering results.
  void Gather(const TFragment& fragment);

  bool IsCaretOnly() const { return Count() == 1 && IsFragmentEmpty(items_[0]); }
  TFragment GetBounds() const { return {items_.front().Start, items_.back().End}; }
  bool ContainsPos(const TDocPos& pos) const;              // the end of a range lies outside
  bool ContainsPosClosed(const TDocPos& pos) const;        // and here inside
  int IndexOfContaining(const TFragment& fragment) const;  // -1 when no range holds it whole
  bool ContainsAll(const TCompoundFragment& other) const;

  // Sorts, merges what overlaps or touches, and drops empty ranges, except when nothing else is left.
  void Normalize();
  void Subtract(const TCompoundFragment& other);
  // Keep the ranges on their text after an edit: characters of one paragraph replaced by others, or a range by another
  // one that begins at the same place.
  void ShiftInPar(const TDocPos& pos, int32_t oldLength, int32_t newLength);
  void AdjustForReplace(const TFragment& deleted, const TFragment& inserted);

 private:
  std::vector<TFragment> items_;
};

// What an edit leaves to be done once it is complete: pages to lay out, the caret and the selection to show.
struct TPostActions {
  static constexpr int32_t None = INT32_MIN;

  int32_t FirstPage = None;  // the first page to lay out again
  TFragment RepaintRange;    // when nothing else changed, only this is painted
  TDocPos Caret;
  TCompoundFragment Selection;
  int32_t ScrollX = None, ScrollY = 0;  // twips from the line at ScrollPar, ScrollOffset: a point to bring into view
  int32_t ScrollPar = 0, ScrollOffset = 0;

  void Reset() { *this = {}; }
};
