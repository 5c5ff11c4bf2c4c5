// Text is selected up to the end of its last line, but without the mark there. What becomes of that line:
//   - Whoever deletes or cuts the text finds it empty, on the pages of its section, and writes on there.
//   - Several paragraphs that come elsewhere in the text take it along: dragged at once, cut when they are pasted. So
//     does the section go of which they were all.
#pragma once

#include <optional>
#include <vector>

#include "editing/DocEditing.h"
#include "editing/places/ChapterPages.h"

// For what is dragged, with that mark.
TCompoundFragment GetSelectionWithLastMark(TDocEditing& doc);
void SelectLastMark(TDocEditing& doc);

// For text that is cut: made before it goes, and remembered in the same step.
class TLeftLine {
 public:
  TLeftLine(TDocEditing& doc, const TCompoundFragment& going);
  void Remember() const;

 private:
  TDocEditing& doc_;
  std::vector<int> lines_;  // where they will be
  std::optional<TChapterBehind> next_;
};
bool HasLeftLine(const TOperation& step);  // where that was cut
// What these steps have cut comes to the caret, or in the place of what is selected. Lines stay where that is, and
// where somebody has written on.
void DeleteLeftLines(TDocEditing& doc, const std::vector<int32_t>& steps);
