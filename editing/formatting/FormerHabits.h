// Items that move away may take along what showed how the text counts: past which headings numbers go on, and behind
// which they begin anew. So each step that moves text remembers what was seen before. Of what the text doesn't show
// now, that holds.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>

class TDocEditing;

// By the looks of numbers; TItemHabits says what the values are.
struct TCountingHabits {
  std::map<std::u16string, int> RunPast;
  std::map<std::u16string, std::set<int>> BeginAnew;
  std::map<std::pair<uint32_t, int>, int> ListsRunPast;  // single ones, by handle and level

  void Complete(const TCountingHabits& former);
};

void RememberHabits(TDocEditing& doc);                            // before text moves, in the same step
const TCountingHabits* FindFormerHabits(const TDocEditing& doc);  // null for none
