// Chapters that begin a page go on doing so, and no others, whatever is moved or deleted on the map.
#pragma once

#include <vector>

#include "editing/places/Outline.h"

class TChapterPages {
 public:
  TChapterPages(TDocEditing& doc, const std::vector<THeading>& headings);
  // order: the headings that the document has now, by their old indexes.
  void Keep(const std::vector<int>& order) const;

 private:
  TDocEditing& doc_;
  std::vector<int> breaks_;  // in front of each heading
  int first_ = -1;           // with which the text begins
};
