// What becomes of sections when text goes that ends them: the last of them remains, and takes in what is left of the
// others.
#pragma once

#include <optional>
#include <vector>

#include "document/model/Sections.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/PictureRoom.h"

class TJoinedSections {
 public:
  TJoinedSections(TDocEditing& doc, const TFragment& range);  // before the text goes
  void Join();                                                // when it has gone

 private:
  void BeginLikeFirst();
  void BeginBehind(int par);
  void GiveHeaders();

  TDocEditing& doc_;
  std::vector<TSection*> going_;
  TSection* remaining_ = nullptr;
  bool isEmptied_ = false;  // nothing is left of its own text: it becomes like the first
  TSectionSettings settings_;
  TPictureColumns pictures_;
  std::optional<TAnnexWithoutHost> annex_;
};
