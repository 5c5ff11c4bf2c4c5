// Paragraphs change places. The breaks between them stay where they are, or go along, as somebody would expect who sees
// only the pages.
#pragma once

#include <vector>

class TDocEditing;

struct TParBlock {
  int First, Last;  // paragraphs
  auto operator<=>(const TParBlock&) const = default;
};

// Blocks that adjoin take a new order. What brackets more than one of them stays round them, but a bookmark goes with
// the text that begins it. Those that are sorted leave the end of their cell or section to the last one.
void Rearrange(TDocEditing& doc, const std::vector<TParBlock>& blocks, bool sorting = false);

// Blocks of the main text, in order, come together before a paragraph, or behind the last.
void MoveParBlocks(TDocEditing& doc, const std::vector<TParBlock>& blocks, int before);

// The last of the selected chapters goes on with a table, which can't be sorted with it.
bool IsTableLeftBehind(TDocEditing& doc);

// These paragraphs end a section that others begin.
bool EndSectionOfOthers(TDocEditing& doc, int first, int last);
