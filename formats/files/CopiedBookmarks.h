// A reference may be copied without the text to which it leads. In a document that was made from the same template, a
// bookmark of that name stands at other text. So a copy says how the bookmarks of its document read.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class TDocEditing;
class TDocModel;
class TCompoundFragment;
class TField;

std::u16string BaseBookmarkName(std::u16string name);  // "Ref_vlt12" gives "Ref", "Ref12" too

// A number for the name of each, and one for its text. None when nothing that is copied needs them.
std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied);

// The names that mean something else in this document, by numbers made of what they mean in the copy: its parts that
// come one by one get the same. None when the two are versions of one text: these have most of their bookmarks in
// common.
std::map<std::u16string, int> FindNamesakes(const std::vector<int32_t>& described, TDocModel& doc);

// What a reference of that name led to has come here earlier, and was given another name; null if it hasn't.
const TField* FindUnderOtherName(const std::vector<int32_t>& described, const std::u16string& name, TDocModel& doc);

std::u16string GetTargetName(const TField& field);  // the bookmark to which a reference or a link leads; or nothing

// References come without the text to which they lead. The history knows what that says: another text, with a bookmark
// of the same name, doesn't take its place.
void RememberMissingTexts(TDocEditing& doc, TDocModel& copy, const std::vector<int32_t>& described);
std::vector<int32_t> RecallMissingTexts(const TDocEditing& doc);  // described as above
bool IsOtherText(const std::vector<int32_t>& missing, const std::u16string& name, TDocModel& copy,
                 const TField& bookmark);
