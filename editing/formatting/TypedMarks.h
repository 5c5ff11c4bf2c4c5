// Bullets and numbers that were typed in front of text.
#pragma once

#include <cstdint>
#include <vector>

class TAutoList;
class TDocEditing;

struct TTypedMark {
  int32_t Length = 0;  // with the blanks round it; 0 for none
  int Level = 0;       // 2 for "1.2.1", and for "i." below "a)" below "1."
  int32_t Start = 1;   // where a list begins whose first item keeps what was typed: 3 for "3." and "3.1"
};

// Of each item what the list puts its own mark in the place of.
std::vector<TTypedMark> GetTypedMarks(const TDocEditing& doc, const std::vector<int>& items, const TAutoList& list);
