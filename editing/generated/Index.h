// The alphabetical index, and its entries: empty XE fields at the places that it is to name. Each function is one step
// to undo.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "document/layout/FieldResults.h"
#include "document/model/Positions.h"

class TDocEditing;
class TField;

// Inserts an entry at the start of each selected range, or at the caret.
void InsertIndexEntry(TDocEditing& doc, std::u16string_view code);
// Each place has its own code here; one without a code gets no entry.
void InsertIndexEntries(TDocEditing& doc, const std::vector<TDocPos>& places, const std::vector<std::u16string>& codes);

// The text for which an entry stands at a place: what it says, or else the word there. It begins at the mark, or ends
// there as other programs want it.
TFragment FindIndexedWords(TDocEditing& doc, std::u16string_view code, const TDocPos& place);

// Before words in a paragraph give way to others: the entries that stand for them, and say them, take the new name.
void RenameIndexedWords(TDocEditing& doc, const TFragment& range, const std::u16string& name);

struct TIndexWord {
  std::u16string Word, Code;           // what is looked for, and the entry that it gets
  std::optional<TDocPos> Chosen = {};  // where the user has selected it
};
// Marks a word where it first stands in each paragraph, whole and in that case, but for the capital that it owes to the
// beginning of a sentence or of its cell in a list, and not as a part of a longer one. The place that was chosen is
// marked in any case, and others are like it: "Clair" in "Saint-Clair" is looked for in such names too. Answers how
// many entries are new.
int MarkIndexEntries(TDocEditing& doc, const std::vector<TIndexWord>& words);

// The rows of the first table of two columns: a word, and its entry. False when there is no such table.
bool ReadConcordance(TDocEditing& doc, std::vector<TIndexWord>& words);

// The index comes in the place of the old one, or without one at the caret.
void InsertIndex(TDocEditing& doc, std::u16string code, TField* old = nullptr);

// Whether entries or their pages have changed since it was written. Only the user can say that one without any entry
// is: other programs may have made it from those of other files.
bool IsIndexStale(TDocEditing& doc, const TField& index, TFieldUpdate update);

// Deletes an index with its text, and with its section when it stands in columns.
void DeleteIndex(TDocEditing& doc, TField& index);
