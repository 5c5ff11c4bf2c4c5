// To which list do items belong that come from elsewhere, or to another place? To the one among whose paragraphs a
// reader would count them.
#pragma once

class TAutoList;
class TDocEditing;
class TParFormat;

// The lists that came with text in this action join those of their place. Every action ends with it.
void MergePastedLists(TDocEditing& doc);

// An item that begins these paragraphs, and the others of its list there, count with one that they have come to touch.
void JoinNeighbours(TDocEditing& doc, int firstPar, int lastPar);

// Moved paragraphs do so. But a chapter brings its steps along: they stay as they are, or count for themselves where
// others part them from the rest of their list.
void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar);

// Items of another program go on with the list of an item, if they are numbered in the same way or both have bullets.
// All stay as they are where there is other text among them, or some lie deeper.
void ContinueWithItems(TDocEditing& doc, const TParFormat& item, int firstPar, int lastPar);

// Whether its paragraphs in a range are clauses, such as "1.1", without the article that their numbers name.
bool LacksItsArticle(const TDocEditing& doc, const TAutoList& list, int first, int last);
