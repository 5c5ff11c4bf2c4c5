// How long the user has worked on a document, and how much was typed meanwhile.
#include <cmath>

#include "editing/DocEditing.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/IsoDates.h"
#include "platform/Nls.h"
#include "platform/System.h"

void TDocEditing::TickEditingTime() { TickEditingTime(static_cast<int64_t>(GetTickCount64())); }

// A long pause counts as a short one: the user was elsewhere.
void TDocEditing::TickEditingTime(int64_t now) {
  constexpr int64_t LongestPause = 30000, ShortPause = 1000;
  const int64_t pause = now - lastEditTick_;
  EditingTime += static_cast<double>(lastEditTick_ != 0 && pause <= LongestPause ? pause : ShortPause);
  lastEditTick_ = now;
}

void TDocEditing::StoreEditingTime() const {
  const auto seconds = static_cast<int32_t>(std::lround(EditingTime / 1000));
  WritingDataList[FileName] = {seconds, TypedChars, DateToDayNumber(GetLocalTime())};
}

void TDocEditing::RecallEditingTime() {
  const auto found = WritingDataList.find(FileName);
  if (found == WritingDataList.end()) return;
  EditingTime = 1000.0 * found->second.Seconds;
  TypedChars = found->second.Characters;
}
