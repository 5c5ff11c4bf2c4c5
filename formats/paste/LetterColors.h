// Colours of letters that were chosen for what lay under them: white ones for a dark cell, say. Where only the text is
// pasted, they may be invisible.
#pragma once

#include <optional>

#include "foundation/managers/Formats.h"

class TDocModel;
class TTextBlock;
struct TTableCell;

constexpr TDocColor PaperGround = 0xFFFFFF;

// What lies under the text there: a colour of the paragraph, of its cell, or the white paper.
TDocColor GetGround(TDocModel& doc, int par);
TDocColor GetGround(const TParFormat& par, const TTableCell* cell);

// Letters that could be read where they were copied, but can't in their new place, become automatic. from: what lay
// under them; none when nobody knows.
void KeepReadable(TTextBlock& block, std::optional<TDocColor> from, TDocModel& doc, int place);
