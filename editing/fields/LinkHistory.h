// Following the links of a document, and the way back.
#pragma once

#include <cstdint>
#include <vector>

class TDocEditing;
class TField;

class TLinkHistory {
 public:
  explicit TLinkHistory(TDocEditing& doc) : doc_(doc) {}

  // Also a reference to a page or note that is a link. False when it leads nowhere.
  bool Follow(const TField& link);
  void Add(const TField& link);  // it was followed
  bool CanGoBack() const { return Find(index_, -1) >= 0; }
  bool CanGoForward() const { return Find(index_ + 1, 1) >= 0; }
  void GoBack();
  void GoForward();
  void Clear();

 private:
  int Find(int from, int step) const;  // the nearest link that still exists; -1 for none
  TDocEditing& doc_;
  std::vector<uint32_t> followed_;  // handles of the fields
  int index_ = -1;
};
