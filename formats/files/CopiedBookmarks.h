// Texts of several authors may give the same name to bookmarks at different text. When one comes into another, each
// reference goes on leading to the text that it meant.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "editing/fields/WaitingReferences.h"

class TCompoundFragment;
class TDocModel;

// One number for the document, and for each of its bookmarks one for the name and two for the text. A copy says how all
// of them read, for references may be copied without the text to which they lead, even after that went elsewhere. None
// when nothing that is copied needs them.
std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied);
std::vector<int32_t> DescribeBookmarks(TDocModel& doc);

// Text with these bookmarks comes into the document. What was copied there means those that it has, however they read
// by now. Versions and parts of one text have most of their bookmarks in common, and mean the same by all names; a
// single title may be a new one.
class TMeetingNames {
 public:
  TMeetingNames(const std::vector<int32_t>& coming, TDocModel& doc);

  bool IsMissing(const std::u16string& name) const;  // references of the document name it, and lead nowhere
  // And they mean what comes under this name, with these letters around it.
  bool IsMissed(const std::u16string& name, const std::u16string& letters) const;

  // What a reference whose text doesn't come along is to name.
  std::u16string FindTarget(const std::u16string& name);

 private:
  std::optional<TBookmarkText> FindText(const std::u16string& name) const;
  bool AreOneText(const TBookmarkText& coming, const TBookmarkText& there) const;  // under the same name

  TDocModel& doc_;
  TBookmarksByText bookmarks_;
  std::unordered_map<int32_t, TBookmarkText> texts_;  // that come, by the numbers of their names
  std::map<std::u16string, std::optional<TDeletedBookmark>>
      missing_;                                   // by names in small letters; what the history knows
  const bool isOwn_;                              // copied in this document
  bool isOtherText_ = false, isVersion_ = false;  // what most of their common names say, if anything
};
