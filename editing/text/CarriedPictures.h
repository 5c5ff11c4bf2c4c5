// Pictures in front of the text that lie on others, as an arrow does on a screenshot.
#pragma once

#include <functional>
#include <vector>

#include "platform/Types.h"

class TCompoundFragment;
class TDocEditing;
class TShape;

// Made before columns, cells or wrapping change, which may give pictures another size and place. Those that lie on them
// go along, in proportion.
class TCarriedPictures {
 public:
  explicit TCarriedPictures(TDocEditing& doc);
  bool HasAnyOn(const TShape& picture) const;
  void GoAlong() const { GoAlongIn(doc_); }
  void GoAlongIn(TDocEditing& doc) const;  // where all of them have been pasted

 private:
  struct TCarried {
    TShape *Picture, *Below;
    RECT Place, Whole;  // of both, on their page
  };
  TDocEditing& doc_;
  std::vector<TCarried> carried_;  // the lowest first
};

// The same for a change that moves the text of some paragraphs to the side, with the pictures that stand in it.
void CarryPictures(TDocEditing& doc, const TCompoundFragment& pars, const std::function<void()>& change);
