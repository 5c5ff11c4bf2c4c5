// What comes along with text that is pasted, and has to find its place among what is there: pictures, links, bookmarks.
#pragma once

#include <optional>
#include <vector>

#include "editing/text/CarriedPictures.h"
#include "editing/text/PictureRoom.h"
#include "formats/Document.h"

// Made before the text leaves its source; settled when it stands in the document, from there to the caret.
class TCompanions {
 public:
  TCompanions(TDocFiles& doc, TDoc& content, bool isPicture);
  void Settle(const TDocPos& start);

 private:
  void CollectPictures(TDoc& content, bool isPicture);
  void PartNamesakes();
  void JoinLinks(const TFragment& range);

  TDocFiles& doc_;
  bool hasLinks_;
  struct TNamesakes {  // bookmarks
    TField *Own, *Pasted;
    bool HeldText;  // the document's own, until now
  };
  std::vector<TNamesakes> namesakes_;
  TPictureColumns fromColumns_;   // pictures that follow the change of their column
  std::vector<TShape*> fitting_;  // those that may not be larger than their new place
  std::optional<TCarriedPictures> onOthers_;
};
