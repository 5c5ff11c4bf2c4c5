// Counts the paragraphs of one list, level by level.
#pragma once

#include "document/model/AutoLists.h"

class TListCounters {
 public:
  // The number of the next paragraph on a level.
  int32_t Next(const TAutoList& list, int level) const {
    const TCounter& counter = counters_[static_cast<size_t>(level)];
    return counter.Counted ? counter.Number + 1 : list.Level(level).Start + (counter.Deeper ? 1 : 0);
  }

  // What a number on another level shows of this one.
  int32_t Shown(const TAutoList& list, int level) const {
    const TCounter& counter = counters_[static_cast<size_t>(level)];
    return counter.Counted ? counter.Number : list.Level(level).Start;
  }

  void Count(const TAutoList& list, int level, int32_t number) {
    for (int other = 0; other < TAutoList::LevelCount; other++) {
      const TListLevel& rules = list.Levels[static_cast<size_t>(other)];
      TCounter& counter = counters_[static_cast<size_t>(other)];
      if (other < level) {
        counter.Deeper = true;
      } else if (other == level) {
        counter = {number, true, false};
      } else if (!rules.NoRestart || level < rules.RestartAfter) {
        counter = {};
      }
    }
  }

 private:
  struct TCounter {
    int32_t Number = 0;
    bool Counted = false;  // since a paragraph of a higher level, which starts the count anew
    bool Deeper = false;   // only paragraphs of deeper levels were met since then: they stand under a number not shown
  };
  std::array<TCounter, TAutoList::LevelCount> counters_;
};
