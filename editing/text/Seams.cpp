#include "editing/text/Seams.h"

bool AreWords(const TComingText& text, const TPlaceForText& place) {
  if (!text.IsSingle || !text.HasMark) return text.IsSingle;
  // A sentence goes on with a whole one of plain text.
  return text.Kind == mkText && place.HasTextBefore && (place.HasTextBehind || place.IsBehindBlank);
}

bool LooksAsBehind(TParKind before, bool hasTextBefore, TParKind behind) {
  return !hasTextBefore && (before != mkItem || behind == mkHeading || behind == mkBreak);
}
