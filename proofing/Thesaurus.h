// Synonyms, and the word of a text that they are looked up for.
#pragma once

#include <map>

#include "document/model/Positions.h"
#include "platform/Dictionaries.h"

class TDocEditing;

class TThesaurus {
 public:
  bool Has(int32_t language) { return FileOf(language) != nullptr; }
  bool HasEntry(std::u16string_view word, int32_t language);  // "d'accord" has one of its own
  // The meanings of the word in small letters, else as it is written, else of the words that it is a form of.
  std::vector<TMeaning> LookUp(std::u16string_view word, int32_t language);

 private:
  TSynonymFile* FileOf(int32_t language);
  std::map<int32_t, std::unique_ptr<TSynonymFile>> files_;
};
TThesaurus& GetThesaurus();

// The selected words, or the one at the caret; empty when there is nothing to look up.
TDocSpan FindWordToLookUp(TDocEditing& doc);
// The synonym takes the capitals and the apostrophes of the word. An empty span is the caret.
void ReplaceBySynonym(TDocEditing& doc, const TDocSpan& word, std::u16string synonym);
