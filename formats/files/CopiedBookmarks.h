// A reference may be copied without the text to which it leads. In a document that was made from the same template, a
// bookmark of that name stands at other text. So a copy says how the bookmarks of its document read.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class TDocModel;
class TCompoundFragment;

// A number for the name of each, and one for its text. None when nothing that is copied needs them.
std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied);

// The names that mean something else in this document, by numbers made of what they mean in the copy: its parts that
// come one by one get the same. None when the two are versions of one text: these have most of their bookmarks in
// common.
std::map<std::u16string, int> FindNamesakes(const std::vector<int32_t>& described, TDocModel& doc);
