// Text that has left its window with the mouse. A window of this program that takes it tells its source so here.
#pragma once

#include <string_view>

#include "editing/places/FollowedSelection.h"
#include "formats/Document.h"

struct TOutgoingDrag {
  explicit TOutgoingDrag(TDoc& doc) : Source(doc) {}
  TFollowedSelection Source;
  std::string_view Refusal;  // to be told when the drag is over

  // --- Where it was dropped
  std::optional<TFollowedSelection> Target;
  int32_t TargetStep = 0;           // the Id of the step that inserted it
  std::optional<TDocPos> BackHome;  // in its own document; that needs no data
  bool Copies = false;
};
inline TOutgoingDrag* OutgoingDrag = nullptr;

// Whole words are dropped between words.
bool GoesBetweenWords(const TDocView& source, const TCompoundFragment& ranges);

// Why these ranges can't go to a paragraph of a document; empty when they can.
std::string_view GetDropRefusal(TDocEditing& source, TCompoundFragment ranges, TDoc& target, int par, bool moves);
