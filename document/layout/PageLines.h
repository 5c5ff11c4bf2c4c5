// The lines of a page as a reader counts them from its top: those of a row's cells stand side by side.
#pragma once

#include <vector>

#include "document/layout/Box.h"

class TPageLines {
 public:
  TPageLines(const TPage& page, TStorySet stories);
  int Count() const { return count_; }
  int NumberOf(const TLine* line) const;  // from 1; 0 for one that isn't here
  const TLine* Find(int number) const;    // the first one that has it; null when there are not so many

 private:
  TList<TLine*> lines_;
  std::vector<int> numbers_;
  int count_ = 0;
};
