// What the changes of lists ask of items: their levels and indents, and what those of one level have in common.
#pragma once

#include <array>
#include <utility>
#include <vector>

#include "editing/DocEditing.h"

using TIndents = std::pair<int32_t, int32_t>;  // of the first line, from the others; and of these
TIndents IndentsOf(const TParFormat& format);
void SetIndents(TParFormat& format, TIndents indents);

// The list of a handle, which copies name as their Id; null when it is gone, or in another document.
TAutoList* FindList(const TDocModel& doc, uint32_t handle);

int LevelOf(const TPar& par);  // 0 in a list of one level
bool HaveSubItems(const TDocModel& doc, const std::vector<int>& pars);
bool StyleHasList(const TPar& par);
bool IsCaption(const TPar& par);  // by its style
// Or bullets: some files have lists without any behind all headings, or with numbers that are written as nothing.
bool ShowsNumbers(const TAutoList& list, int level);
bool ShowsNumbers(const TParFormat& item);
// Or has parts that do: these begin anew with each of its items, also when those show nothing.
bool CountsParts(const TAutoList& list, int level);
bool StyleShowsNumbers(const TPar& par);   // unless somebody took them away from this paragraph
bool HasNumberOfStyle(const TPar& par);    // or one that looks like it
bool HasWords(const TListLevel& numbers);  // such as "Article 3"
// "Délibération 2026-01" names one thing in the whole text.
bool HasWordsAndYear(const TListLevel& numbers);
// Whether somebody has typed a number in front of a title, as in "2.1 Prix", "IV – Prix" or "Lot 3 : Prix".
bool SaysItsNumber(std::u16string_view title);
// Whether the numbers of two levels say the same, such as the (a) of a list and that of a contract's clauses.
bool SayTheSame(const TAutoList& list, int level, const TAutoList& other, int otherLevel);
// How many numbers a number says: 2 for "1.1".
int CountNumbers(const TAutoList& list, int level);
// Whether a reader takes them for numbers of one kind: also "1.1" and "1-1", or equal bullets.
bool LookAlike(const TAutoList& list, int level, const TAutoList& other, int otherLevel);
TCompoundFragment RangesOf(const TDocModel& doc, const std::vector<int>& pars);

// For each level the indents that the list's paragraphs in a story have agreed on, or those of its definition.
using TLevelIndents = std::array<TIndents, TAutoList::LevelCount>;
TLevelIndents AgreedIndents(const TDocEditing& doc, const TAutoList& list, const TFragment& story);

void PutIntoList(TDocEditing& doc, int par, const TAutoList& list, int level, const TLevelIndents& indents);

// Changes what a list says, and none of its paragraphs.
void SetDefinition(TDocEditing& doc, TAutoList& list, const TAutoList& definition);

// Gives a level the numbers of one of another list, unless it has items or a style. Whether it says the same now.
bool TakeLevel(TDocEditing& doc, TAutoList& list, int level, const TAutoList& other, int otherLevel);
