// Typing in a long paragraph: only the lines round the edit are wrapped again, the others move along.
#pragma once

#include <cstdint>

class TDocLayout;
class TPar;

// What has become of a part of a paragraph's content: its units, and the positions that they count.
struct TContentEdit {
  int32_t Unit;
  int32_t OldUnits, NewUnits;
  int32_t OldLength, NewLength;
};

// To be called behind the edit, with the content in order. False when it isn't worth while or can't be told: then
// TDocLayout::ParChanged does it.
bool PatchLongPar(TDocLayout& doc, TPar& par, const TContentEdit& edit);
