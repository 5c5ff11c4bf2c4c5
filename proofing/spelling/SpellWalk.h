// From one mistake of a document to the next, for the spelling dialog.
#pragma once

#include <map>
#include <set>

#include "document/model/Fragments.h"
#include "proofing/spelling/Misspellings.h"

class TSpellWalk {
 public:
  TSpellWalk(TDocEditing& doc, const TCompoundFragment& ranges) : doc_(doc), ranges_(ranges) {}
  // Walks from the word at a place to the end of the notes, then from the start of the text round to it.
  TSpellWalk(TDocEditing& doc, TDocPos start);

  std::optional<TMisspelling> Next();  // nothing at the end
  void Replace(const TMisspelling& mistake, std::u16string_view text);
  void ReplaceAlways(const TMisspelling& mistake, std::u16string_view text);  // from now on Next does it unasked
  void End();  // before the last mistake: only what is always replaced still is

  std::set<int32_t> UncheckedLanguages;  // those without a checker that it has passed

 private:
  TDocEditing& doc_;
  TCompoundFragment ranges_;  // what is left of them
  int range_ = 0;
  std::map<std::u16string, std::u16string> always_;
};
