// How the headings of a document are numbered where text comes in.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "formats/DocFiles.h"

const TAutoList& ListOf(const TParFormat& item);
int LevelOf(const TParFormat& item);                    // 0 in a list of one level
bool ShowsLevel(const TListLevel& numbers, int level);  // as "1.1" does that of the chapter

// How headings of each style count at a place: by index of the style.
struct TNumbersOfHeadings {
  std::map<int, std::vector<TParFormat>> Numbered;  // one of each list: the next ones above the place, then below
  std::set<int> Foreseen;                           // of these, those that no heading has yet
  std::set<int> Plain, AllPlain;                    // some have no number; none has one, not even by hand
  std::set<int> Unused;                             // none would have one
};
// Those that are replaced don't count. Styles that nobody has used yet do as the headings above them, unless they say
// so themselves.
TNumbersOfHeadings FindNumbersOfHeadings(const TDocFiles& doc, int place);
