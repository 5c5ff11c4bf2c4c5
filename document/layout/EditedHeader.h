// The text of a header or footer exists once. While it is edited on one page and laid out for others, its lines and the
// places of its shapes are put aside.
#pragma once

#include "document/layout/ParLayout.h"

class TEditedHeaderLayout {
 public:
  explicit TEditedHeaderLayout(TDocLayout& doc);  // of its EditedField
  ~TEditedHeaderLayout();
  TEditedHeaderLayout(const TEditedHeaderLayout&) = delete;
  TEditedHeaderLayout& operator=(const TEditedHeaderLayout&) = delete;

 private:
  TDocLayout& doc_;
  const TFragment range_;
  std::vector<std::unique_ptr<TPar::TSavedLayout>> layouts_;
  std::vector<std::pair<TShape*, RECT>> shapes_;
};
