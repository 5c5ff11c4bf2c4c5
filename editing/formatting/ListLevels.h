// Items go a level deeper or higher, and lists of one level get further ones.
#pragma once

#include <memory>
#include <vector>

#include "editing/formatting/ListItems.h"
#include "editing/formatting/TypedMarks.h"

// The further levels are those of a pattern, or else like the first one; each stands a step further in, and its text
// behind all the numbers that it repeats: "1.1.1."
std::unique_ptr<TAutoList> WithFurtherLevels(const TAutoList& list, TIndents indents);
void MakeMultilevel(TDocEditing& doc, TAutoList& list, TIndents indents);

// A list whose sub-items begin with the look of the given one, with their marks at a position of the line.
std::unique_ptr<TAutoList> ForSubItems(const TAutoList& list, int firstLevel, int32_t position);

// Whether items of the same style and list stand on a level, as sub-steps do whose style has only that of the steps.
bool HasItemsLike(const TDocModel& doc, const TPar& item, int level);

// The level that each of these items takes in a list that they join. Where all come from one list with several levels,
// they keep theirs. Else headings stand as deep as among each other, items below their heading, and text as deep as the
// numbers say that were typed in front of it ("1.1"), or each of its indents is a level.
std::vector<int> FindLevelsToTake(const TDocModel& doc, const TAutoList& list, const std::vector<int>& items,
                                  const std::vector<TTypedMark>& typed = {});

// For the paragraphs of the ranges that are in a list. The way back is the way there, whatever list an item joined.
void StepListLevels(TDocEditing& doc, const TCompoundFragment& ranges, int delta);
