// Who edits the text of a hyperlink that shows its own address edits the address: also who writes on beside it, or puts
// a space into it. An address of the web or of a person may show without its "http://" or "mailto:".
#pragma once

#include <string_view>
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
  struct TLink {
    TField* Field;
    std::u16string_view Start;  // of the address, which the text doesn't show
  };
  TDocEditing& doc_;
  std::vector<TLink> links_;
  bool inserts_;
};

// The link that shows a part of the address found there, as if it were all; null for none.
TField* FindLinkToPart(TDocEditing& doc, const TFragment& address);
void SpreadLink(TDocEditing& doc, TField& link, const TFragment& address);
