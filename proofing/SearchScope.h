// The selection that a search keeps to, while its matches are selected and replaced one after the other.
#pragma once

#include "editing/places/FollowedSelection.h"

class TSearch;

class TSearchScope {
 public:
  explicit TSearchScope(TDocEditing& doc);  // what is selected now

  bool HoldsIn(const TDocEditing& doc) const;  // the user has neither moved the caret nor selected something else
  void SearchMoved();                          // the caret and the selection are the search's own doing
  void Narrow(TSearch& search) const;
  void Select() const;

 private:
  TFollowedSelection ranges_;
  TCompoundFragment leftSelected_;
  TDocPos leftCaret_;
};
