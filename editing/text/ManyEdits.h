// Edits at many places of the text, in one go.
#pragma once

#include <functional>
#include <vector>

#include "document/model/Fragments.h"

class TDocEditing;
enum TUndoKind : uint8_t;

// Calls edit for each place, with its index and where it is by now. They are given in order; the last one is edited
// first, so that those before stay true. An edit costs the length of its paragraph, which would make joining or
// splitting a whole text grow with its square: long paragraphs are in pieces meanwhile.
// Shows its progress under the name of the step.
enum TPieceLook { plFirst, plLast };  // which piece of a paragraph the edits may have given another format
void EditPlaces(TDocEditing& doc, TUndoKind kind, const std::vector<TFragment>& places,
                const std::function<void(size_t index, const TFragment& place)>& edit, TPieceLook look = plFirst);
