// Ten numbered places in the open documents, to which the user jumps with one key. Hidden bookmarks mark them, so they
// move with their text and are never saved.
#pragma once

#include <optional>

#include "document/model/Positions.h"

class TDocEditing;

constexpr int FastPlaceCount = 10;

struct TFastPlace {
  TDocEditing* Doc;
  TDocPos Start;
};
// None when the number is free: also when its document was closed, its marks are gone, or the feature is off.
std::optional<TFastPlace> FindFastPlace(int number);
void SetFastPlace(TDocEditing& doc, int number);  // the selection or the caret; a step of the history
void FreeFastPlace(int number);
void FreeFastPlaces(const TDocEditing& doc);
bool GoToFastPlace(TDocEditing* from, int number);  // false when it is free

// Where the last such jump began, until something is edited.
bool GoToReturnPoint();
void ForgetReturnPoint();
