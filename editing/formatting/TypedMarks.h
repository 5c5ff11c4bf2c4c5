// Bullets and numbers that were typed in front of text.
#pragma once

#include <cstdint>
#include <vector>

class TAutoList;
class TCompoundFragment;
class TDocEditing;

struct TTypedMark {
  int32_t Length = 0;             // with the blanks round it; 0 for none
  int Level = 0;                  // 2 for "1.2.1", and for "i." below "a)" below "1."
  std::vector<int> Numbers = {};  // of the first one: where a new list begins on its levels, 3 and 2 for "3.2"
};

// Of each item what the list puts its own mark in the place of.
std::vector<TTypedMark> GetTypedMarks(const TDocEditing& doc, const std::vector<int>& items, const TAutoList& list);

// The caret and the selection stay in their words.
void DeleteTypedMark(TDocEditing& doc, int par, int32_t length);

// Of paragraphs whose list or style says the same: "2.1." behind "2.1", "2." or "ARTICLE 2 -" behind "Article 2".
void DeleteRepeatedNumbers(TDocEditing& doc, const TCompoundFragment& pars);
