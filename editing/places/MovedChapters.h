// Chapters are cut or dragged away, and come back elsewhere in the text. What is left of it in between doesn't say what
// chapters look like: as on the map, each begins a page, or none, as it did before they went. Two things differ:
//   - one that ran on behind another, and is parted from it, begins a page where most chapters do;
//   - chapters that meet again have the breaks between them that they had.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "document/model/Fragments.h"
#include "editing/places/ChapterPages.h"
#include "editing/places/SectionsAsBreaks.h"

// Of each heading: its level, and the breaks in front of it.
using TBeginnings = std::vector<std::pair<int, int>>;

// What the step remembers that takes them away. Indexes are those of all headings as they were.
struct TMovedChapters {
  TChapterPages Before;
  std::vector<std::u16string> Titles;
  int First, Count;  // of those that went
  TSectionsAsBreaks Sections;
  TBeginnings Left{};
};

class TLeavingChapters {
 public:
  TLeavingChapters(TDocEditing& doc, const TCompoundFragment& going);
  void Remember();  // when they have gone, in the same step

 private:
  TDocEditing& doc_;
  std::optional<TMovedChapters> moved_;
};

// The line that chapters have left goes, too, before they come elsewhere.
class TPlaceLeftByChapters {
 public:
  explicit TPlaceLeftByChapters(TDocEditing& doc);
  void Remember() const;

 private:
  TDocEditing& doc_;
  const TMovedChapters* moved_;
};

class TReturningChapters {
 public:
  TReturningChapters(TDocEditing& doc, const TFragment& place);
  // When they have come. False: somebody has changed other chapters since, and the text as it is now must do.
  bool BeginPages() const;

 private:
  std::vector<int> FindOrder() const;
  TChapterPages FindPages(const std::vector<int>& order) const;

  TDocEditing& doc_;
  const TMovedChapters* moved_;
  int place_ = 0;  // among the headings that were left
};
