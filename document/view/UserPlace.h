// Where the user is in a text: the caret, and what is selected. Work that goes elsewhere and is given up brings him
// back.
#pragma once

#include "document/view/DocView.h"

class TUserPlace {
 public:
  explicit TUserPlace(const TDocView& doc) : caret_(doc.Caret), anchor_(doc.Anchor), selection_(doc.Selection) {}
  void GoBack(TDocView& doc) const;  // to the same text

 private:
  TDocPos caret_, anchor_;
  TCompoundFragment selection_;
};
