// Chapters come among others: while they do, the empty lines above titles are out of the way, theirs and those that are
// there (LinesAboveChapters.h). Who stands on such a line stands in front of its chapter.
#pragma once

#include <vector>

#include "editing/places/LinesAboveChapters.h"
#include "formats/Document.h"

struct TPastedContent;

// To the caret, or in the place of what is selected, which doesn't part such lines.
bool BringsChapters(TDocFiles& doc, const TPastedContent& content);

class TLinesAroundPlace {
 public:
  TLinesAroundPlace(TDocFiles& doc, TDoc& text);
  void PutBack();  // when the text has come

 private:
  TDocFiles& doc_;
  const std::vector<int> came_;
  int before_ = 0, behind_ = 0, count_ = 0;  // headings
  bool staysAbove_ = false;                  // the lines of the first one that is replaced
  std::optional<TLinesAboveChapters> here_;
};
