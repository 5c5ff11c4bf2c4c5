// Puts text in the place of what a search has found. What the new text takes over of it keeps its look, and each word,
// number and sign that is typed looks like the one whose place it takes: "x₁" becomes "y₂".
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "document/model/Fragments.h"

class TDocEditing;
struct TReplacementPart;

struct TNewText {
  std::u16string Text;
  std::vector<size_t> Sources;  // for each character the one of what was found, npos where it was typed
};

// All of them leave the caret behind the new text. found: the plain text of the range.
void ReplaceWithLooks(TDocEditing& doc, const TFragment& range, std::u16string_view found, TNewText text);

// The same, but the mark at the end of a paragraph stays and serves the new text, if that ends with one, too. So does
// the last mark of a text in any case.
void ReplaceUpToMark(TDocEditing& doc, TFragment range, std::u16string_view found, TNewText text);

// What is taken over, in its old order, is left alone, with its notes: only what stands between is exchanged.
// from: where the range begins, as the parts count. typeOn: types at the caret what begins with a ClipboardPlace.
void ReplaceBetween(TDocEditing& doc, const TFragment& range, std::u16string_view found, size_t from,
                    const std::vector<TReplacementPart>& parts, const std::function<void(std::u16string_view)>& typeOn);
