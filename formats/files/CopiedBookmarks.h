// Texts of several authors may give the same name to bookmarks at different text. When one comes into another, each
// reference goes on leading to the text that it meant.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "editing/fields/WaitingReferences.h"

class TCompoundFragment;
class TDocModel;

// A number for the name of each, and one for its text. A copy says how all those of its document read, for references
// may be copied without the text to which they lead. None when nothing that is copied needs them.
std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied);
std::vector<int32_t> DescribeBookmarks(TDocModel& doc);

// Text with these bookmarks comes into the document. Versions and parts of one text have most of their bookmarks in
// common, and mean the same by all names; a single title may be a new one.
class TMeetingNames {
 public:
  TMeetingNames(const std::vector<int32_t>& coming, TDocModel& doc);

  bool IsOtherText() const { return isOtherText_; }
  bool IsMissing(const std::u16string& name) const;  // references of the document name it, and lead nowhere

  // What a reference whose text doesn't come along is to name.
  std::u16string FindTarget(const std::u16string& name);

 private:
  std::optional<uint32_t> FindText(const std::u16string& name) const;

  TDocModel& doc_;
  TBookmarksByText bookmarks_;
  std::unordered_map<int32_t, uint32_t> texts_;  // that come, by the numbers of their names
  std::set<std::u16string> missing_;             // in small letters: what references of the document name
  bool isOtherText_ = false;
};
