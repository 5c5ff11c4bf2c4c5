/*
 * Adds up the time worked on a document in milliseconds, tick by tick, and keeps the total in
 * WritingDataList as whole seconds under the file name, from where RecallEditingTime brings it
 * back.
 */
#include "editing/EditingTime.h"

#include <cmath>

#include "editing/DocEditing.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/IsoDates.h"
#include "platform/Nls.h"
#include "platform/System.h"

void TickEditingTime(TDocEditing& doc) { TickEditingTime(doc, static_cast<int64_t>(GetTickCount64())); }

// A long pause counts as a short one: the user was elsewhere.
void TickEditingTime(TDocEditing& doc, int64_t now) {
  constexpr int64_t LongestPause = 30000, ShortPause = 1000;
  const int64_t pause = now - doc.LastEditTick;
  // Ticks 5000 apart add 5000 ms; ticks 40000 apart, or a first tick with LastEditTick still 0,
  // add 1000.
  doc.EditingTime += static_cast<double>(doc.LastEditTick != 0 && pause <= LongestPause ? pause : ShortPause);
  doc.LastEditTick = now;
}

void StoreEditingTime(const TDocEditing& doc) {
  const auto seconds = static_cast<int32_t>(std::lround(doc.EditingTime / 1000));
  WritingDataList[doc.FileName] = {seconds, doc.TypedChars, DateToDayNumber(GetLocalTime())};
}

void RecallEditingTime(TDocEditing& doc) {
  const auto found = WritingDataList.find(doc.FileName);
  if (found == WritingDataList.end()) return;
  doc.EditingTime = 1000.0 * found->second.Seconds;
  doc.TypedChars = found->second.Characters;
}
