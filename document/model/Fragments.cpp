/*
 * Does set arithmetic on text ranges and moves them along when the text is edited. Subtract and
 * ShiftInPar finish with Normalize, which restores sorted, separate ranges and relies on the list
 * never being empty. AdjustForReplace only moves the boundaries, so its result may hold empty or
 * touching ranges.
 */
#include "document/model/Fragments.h"

#include <algorithm>

void TCompoundFragment::Gather(const TFragment& fragment) {
  if (IsCaretOnly()) {
    items_[0] = fragment;
  } else {
    Add(fragment);
  }
}

bool TCompoundFragment::ContainsPos(const TDocPos& pos) const {
  return std::any_of(begin(), end(), [&](const TFragment& f) { return PosInFragment(pos, f); });
}

bool TCompoundFragment::ContainsPosClosed(const TDocPos& pos) const {
  return std::any_of(begin(), end(), [&](const TFragment& f) { return PosInFragmentClosed(pos, f); });
}

// A range that spans two touching ranges is found in neither; after Normalize they are one and it
// is found.
int TCompoundFragment::IndexOfContaining(const TFragment& fragment) const {
  int index = Count() - 1;
  while (index >= 0 && !((*this)[index].Start <= fragment.Start && fragment.End <= (*this)[index].End)) index--;
  return index;
}

bool TCompoundFragment::ContainsAll(const TCompoundFragment& other) const {
  return std::all_of(other.begin(), other.end(), [&](const TFragment& f) { return IndexOfContaining(f) >= 0; });
}

void TCompoundFragment::Normalize() {
  std::sort(begin(), end(), [](const TFragment& a, const TFragment& b) {
    return a.Start != b.Start ? a.Start < b.Start : a.End < b.End;
  });
  std::vector<TFragment> merged;
  for (const TFragment& f : items_) {
    // Because touching counts, 2-5 and 5-8 in one paragraph become 2-8, and a caret at 5 is
    // absorbed too.
    if (!merged.empty() && f.Start <= merged.back().End) {
      merged.back().End = std::max(merged.back().End, f.End);
    } else {
      merged.push_back(f);
    }
  }
  // Kept so that a list of nothing but carets still ends with one range, the earliest.
  const TFragment first = merged.front();
  std::erase_if(merged, IsFragmentEmpty);
  if (merged.empty()) merged.push_back(first);
  items_ = std::move(merged);
}

void TCompoundFragment::Subtract(const TCompoundFragment& other) {
  TCompoundFragment taken = other;
  taken.Normalize();
  Normalize();
  std::vector<TFragment> rest;
  auto next = taken.begin();
  // Taking 3-5 from 0-10 pushes 0-3, moves the start to 5 and leaves 5-10 for the push after the
  // loop. Parts cut away whole become empty ranges, which the final Normalize drops.
  for (TFragment fragment : items_) {
    while (next != taken.end() && next->End <= fragment.Start) ++next;
    for (auto cut = next; cut != taken.end() && cut->Start < fragment.End; ++cut) {
      if (IsFragmentEmpty(*cut)) continue;
      rest.push_back({fragment.Start, std::max(fragment.Start, cut->Start)});
      fragment.Start = std::min(fragment.End, cut->End);
    }
    rest.push_back(fragment);
  }
  items_ = std::move(rest);
  Normalize();
}

// With 4 characters at offset 10 replaced by 2, a boundary at 14 moves to 12, one at 13 is held
// back to 11, and one at 10 stays.
void TCompoundFragment::ShiftInPar(const TDocPos& pos, int32_t oldLength, int32_t newLength) {
  if (oldLength == newLength) return;
  const auto shift = [&](TDocPos& p) {
    if (p.Par != pos.Par || p.Offset <= pos.Offset) return;
    if (p.Offset < pos.Offset + oldLength) {
      p.Offset = std::min(p.Offset, pos.Offset + std::max(0, newLength - 1));
    } else {
      p.Offset += newLength - oldLength;
    }
  };
  // The binary searches need the ranges sorted and not overlapping.
  const auto first = std::ranges::partition_point(items_, [&](const TFragment& f) { return f.End.Par < pos.Par; });
  const auto last = std::partition_point(first, end(), [&](const TFragment& f) { return f.Start.Par <= pos.Par; });
  if (first == last) return;
  TCompoundFragment moved;
  moved.items_.assign(first, last);
  for (TFragment& f : moved) {
    shift(f.Start);
    shift(f.End);
  }
  moved.Normalize();
  // A range that shrank to nothing goes, unless it is the only one.
  if (moved.IsCaretOnly() && last - first < Count()) moved.items_.clear();
  items_.erase(std::ranges::copy(moved.items_, first).out, last);
}

void TCompoundFragment::AdjustForReplace(const TFragment& deleted, const TFragment& inserted) {
  if (deleted == inserted) return;
  // The offset is changed before the paragraph, as the test needs the old paragraph. Deleting from
  // 2:5 to 4:3 (paragraph:offset) takes 4:7 to 2:9.
  const auto remove = [&](TDocPos& p) {
    if (p < deleted.Start) return;
    if (p < deleted.End) {
      p = deleted.Start;
      return;
    }
    if (p.Par == deleted.End.Par) p.Offset += deleted.Start.Offset - deleted.End.Offset;
    p.Par += deleted.Start.Par - deleted.End.Par;
  };
  const auto insert = [&](TDocPos& p) {
    if (p.Par == inserted.Start.Par) p.Offset += inserted.End.Offset - inserted.Start.Offset;
    p.Par += inserted.End.Par - inserted.Start.Par;
  };
  for (TFragment& f : items_) {
    remove(f.Start);
    remove(f.End);
    // A start at the insertion point stays while an end there moves, so the inserted text falls
    // inside the range and a caret there grows to cover it.
    if (f.Start > inserted.Start) insert(f.Start);
    if (f.End >= inserted.Start) insert(f.End);
  }
}
