// What the window shows at its top, kept while the text is laid out in another way: whoever reads does not lose his
// place.
#pragma once

#include <optional>

#include "document/view/DocView.h"

// The zoom shows pages as a whole: their row begins at the top of the window.
bool ShowsWholePages(const TDocView& doc);

class TReadingPlace {
 public:
  explicit TReadingPlace(TDocView& doc);
  // Scrolls there, and on to the caret if that could be seen. Painting is left to the caller.
  void Restore();

 private:
  TDocView& doc_;
  std::optional<TDocPos> line_;  // where it begins; none at the top of the document
  int32_t y_ = 0;                // of that line in the window
  bool caretSeen_ = false;
};

// The line at the caret, kept at its height in the window while text comes or goes above it.
class TCaretHeight {
 public:
  explicit TCaretHeight(TDocView& doc);
  void Restore();  // nothing, when the caret could not be seen or whole pages are shown

 private:
  TDocView& doc_;
  std::optional<int32_t> y_;
};
