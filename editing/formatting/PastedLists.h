// To which list do items belong that come from elsewhere, or to another place? To the one among whose paragraphs a
// reader would count them; or else to the one that they left, however they were moved.
#pragma once

#include <vector>

class TAutoList;
class TDocEditing;
class TParFormat;

// The lists that came with text in this action join those of their place. Every action ends with it.
void MergePastedLists(TDocEditing& doc);

// So do lists of items that were moved within the document. Each names the one that they left by its handle.
void MergeMovedLists(TDocEditing& doc, std::vector<TAutoList*> lists);

// An item that begins these paragraphs, and the others of its list there, count with one that they have come to touch.
void JoinNeighbours(TDocEditing& doc, int firstPar, int lastPar);

// Paragraphs have moved here: their items leave their lists, and find their place as pasted ones do.
void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar);

// Items of another program go on with the list of an item, if they are numbered in the same way or both have bullets.
// All stay as they are where there is other text among them, or some lie deeper.
void ContinueWithItems(TDocEditing& doc, const TParFormat& item, int firstPar, int lastPar);

// Whether its paragraphs in a range are clauses, such as "1.1", without the article that their numbers name.
bool LacksItsArticle(const TDocEditing& doc, const TAutoList& list, int first, int last);
