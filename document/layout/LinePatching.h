// Typing in a long paragraph, splitting and joining: only the lines round the edit are wrapped again, the others move
// along.
#pragma once

#include <cstdint>

class TDocLayout;
class TPar;
class TParList;

// What has become of a part of a paragraph's content: its units, and the positions that they count.
struct TContentEdit {
  int32_t Unit;
  int32_t OldUnits, NewUnits;
  int32_t OldLength, NewLength;
};

// To be called behind the edit, with the content in order. False when it isn't worth while or can't be told: then
// TDocLayout::ParChanged does it.
bool PatchLongPar(TDocLayout& doc, TPar& par, const TContentEdit& edit);

// The units that the first of several paragraphs has in common with that which takes its place, from their beginning,
// and the last one with its successor, up to their end.
struct TSharedText {
  int32_t Start, End;
};

// Where a long paragraph is split or joined with another one, its lines go over to those that come. Before they do,
// PrepareHandover tells which pages to make anew; false when it isn't worth while or can't be told.
bool PrepareHandover(TDocLayout& doc, int first, int count, const TParList& coming, const TSharedText& shared);
void HandOverLines(TDocLayout& doc, const TParList& gone, int first, int count, const TSharedText& shared);
