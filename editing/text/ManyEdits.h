// Edits at many places of the text, in one go.
#pragma once

#include <functional>
#include <vector>

#include "document/model/Fragments.h"

class TDocEditing;
class TField;
enum TUndoKind : uint8_t;

enum TPieceLook { plFirst, plLast };  // which piece of a paragraph the edits may have given another format
enum TEditSight : int32_t { esLetters = 2, esSentence = 32 };  // how many characters beside its place an edit looks at

// Calls edit for each place, with its index and where it is by now. They are given in order; the last one is edited
// first, so that those before stay true. An edit costs the length of its paragraph, which would make joining or
// splitting a whole text grow with its square: long paragraphs are in pieces meanwhile.
// Shows its progress under the name of the step. Who wants to know where the text stands that has come to the places
// lets each edit leave in `place` where it is then; results says where it is in the end. Raises std::bad_alloc, and
// soon, when the text will grow by more than the machine has memory for.
void EditPlaces(TDocEditing& doc, TUndoKind kind, const std::vector<TFragment>& places,
                const std::function<void(size_t index, TFragment& place)>& edit,
                std::vector<TFragment>* results = nullptr, TPieceLook look = plFirst, TEditSight sight = esSentence);

// Puts the marks of a field round each place. The text, the caret and the selection stay as they are.
void MarkPlaces(TDocEditing& doc, TUndoKind kind, const std::vector<TFragment>& places,
                const std::vector<TField*>& fields);
