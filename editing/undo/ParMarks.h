// What an action notes on a paragraph for later ones, in flags that join those of TParFlag. It goes back with the
// action.
#pragma once

#include <cstdint>

class TDocEditing;

// The paragraph gets these flags, in the place of the others.
void MarkPar(TDocEditing& doc, int par, uint32_t flags, uint32_t others = 0);
