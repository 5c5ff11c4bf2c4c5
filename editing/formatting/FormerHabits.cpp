#include "editing/formatting/FormerHabits.h"

#include "editing/formatting/ItemHabits.h"
#include "editing/undo/Memory.h"

// Numbers that begin anew behind a heading do so behind outer ones, too, and those that go on past it do so past inner
// ones. What lies between wasn't seen.
void TCountingHabits::Complete(const TCountingHabits& former) {
  const TCountingHabits now = *this;
  const auto isUnseen = [&](const std::u16string& look, int parting) {
    const auto anew = now.BeginAnew.find(look);
    const auto past = now.RunPast.find(look);
    return (anew == now.BeginAnew.end() || *anew->second.rbegin() < parting) &&
           (past == now.RunPast.end() || parting < past->second);
  };
  for (const auto& [look, parting] : former.RunPast) {
    if (isUnseen(look, parting)) RunPast[look] = parting;
  }
  for (const auto& [look, partings] : former.BeginAnew) {
    for (const int parting : partings) {
      if (isUnseen(look, parting)) BeginAnew[look].insert(parting);
    }
  }
}

const TCountingHabits* FindFormerHabits(const TDocEditing& doc) {
  return FindMemory<TCountingHabits>(doc, [](const auto&) { return true; });
}

void RememberHabits(TDocEditing& doc) {
  TCountingHabits habits = TItemHabits(doc, {}, GetArea(doc)).GetCounting();
  if (!habits.RunPast.empty() || !habits.BeginAnew.empty()) Remember(doc, std::move(habits));
}
