// Page numbers are those of the whole text, also of what collapsed headings hide at the moment. While this lives, they
// are expanded, and the caret stays where it is; no paragraph may come or go.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

class TDocModel;

class TExpandedHeadings {
 public:
  explicit TExpandedHeadings(TDocModel& doc);
  ~TExpandedHeadings();
  TExpandedHeadings(const TExpandedHeadings&) = delete;
  TExpandedHeadings& operator=(const TExpandedHeadings&) = delete;

  static inline bool HiddenTextCounts = true;  // but not on paper, where it is missing

 private:
  void Changed();

  TDocModel& doc_;
  std::vector<std::pair<int, uint32_t>> headings_;  // with their folds
};
