// Paragraphs leave their lists, and lists change.
#pragma once

#include <string_view>
#include <vector>

class TAutoList;
class TCompoundFragment;
class TDocEditing;
class TDocModel;
class TParFormat;

// The selected paragraphs that become items when a list is applied: empty ones only when all are.
std::vector<int> GetItemsToBe(const TDocEditing& doc);

// Whether a paragraph is text that ends with a colon: numbers below it belong to no list above.
bool IntroducesList(const TDocModel& doc, int par);

// Where a cell has a list for itself, such as the tasks of a day, so have others: these paragraphs don't count with it.
bool IsListOfOtherCell(TDocEditing& doc, const TAutoList& list, int firstPar, int lastPar);

// "* * *" between two scenes: a whole paragraph of signs that would each be a bullet.
bool IsOrnament(std::u16string_view text);

void RemoveListFormat(TDocEditing& doc, const TCompoundFragment& ranges);
void FormatAutoList(TDocEditing& doc, TAutoList& list, const TAutoList& definition);

// Items that have been moved count with those among which they stand now.
void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar);

// Items of another program go on with the list of an item, if they are numbered in the same way or both have bullets.
// All stay as they are where there is other text among them, or some lie deeper.
void ContinueWithItems(TDocEditing& doc, const TParFormat& item, int firstPar, int lastPar);

// Whether its paragraphs in a range are clauses, such as "1.1", without the article that their numbers name.
bool LacksItsArticle(const TDocEditing& doc, const TAutoList& list, int first, int last);

// Those that came with text in this action join equal ones beside them. Every action ends with it.
void MergePastedLists(TDocEditing& doc);
