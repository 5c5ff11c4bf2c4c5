// Who edits the text of a hyperlink that shows its own address edits the address.
#pragma once

#include <vector>

#include "document/model/Positions.h"

class TDocEditing;
class TField;

class TLinksShowingAddress {
 public:
  // Before the edit: finds those that the range touches.
  TLinksShowingAddress(TDocEditing& doc, const TFragment& range, bool wanted = true);
  void FollowText() const;  // after it

 private:
  TDocEditing& doc_;
  std::vector<TField*> links_;
};
