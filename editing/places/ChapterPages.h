// Chapters that begin a page go on doing so, and no others, whatever is moved or deleted on the map.
#pragma once

#include <vector>

#include "editing/places/Outline.h"

// Because somebody wanted so.
bool BeginsPage(const TDocEditing& doc, int par);

// Whether the first of the headings begins a page, and not all others of its level do: what ends there is a cover or a
// table of contents, whatever chapter follows it.
bool FollowCover(const TDocEditing& doc, const std::vector<THeading>& headings);

// Text of whole chapters, without the page break that the next one begins with. Who begins a page takes one along.
TFragment WithoutBreakBehind(const TDocEditing& doc, TFragment chapters);

class TChapterPages {
 public:
  // behind: the paragraph behind the last chapter, with which an annex may begin.
  TChapterPages(TDocEditing& doc, const std::vector<THeading>& headings, int behind);
  // order: the headings that the document has now, by their old indexes.
  void Keep(const std::vector<int>& order) const;

 private:
  TDocEditing& doc_;
  std::vector<int> breaks_;  // in front of each heading
  int breaksOfCover_ = 0;    // in front of the first one, which are not its own
  int first_ = -1;           // with which the text begins
  const int emptyLines_;
  int parsBehind_ = -1, breaksBehind_ = 0;
};
