// The numbers of headings that got them by hand, not from their styles.
#pragma once

#include <functional>

class TCompoundFragment;
class TDocEditing;

// For a change that gives paragraphs a style of this outline level: headings that had such a number get that of their
// new level, and the items that count below them follow. What becomes ordinary text has none.
void KeepHeadingNumbers(TDocEditing& doc, const TCompoundFragment& ranges, int level,
                        const std::function<void()>& change);
