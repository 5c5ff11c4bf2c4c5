// Where a chapter begins: empty lines between the beginning of a page, or of a section, and a heading belong to its
// chapter, and go wherever that goes. One above a heading in running text belongs to nobody.
#pragma once

#include <vector>

#include "document/model/Fragments.h"
#include "document/model/Par.h"

class TDocEditing;

// The first of these lines, or the heading.
int FindChapterStart(const TDocEditing& doc, int heading);
// The heading whose chapter begins with that paragraph. Else that itself.
int FindTitle(const TDocEditing& doc, int par);

// Somebody has made such a line for a chapter that comes there: no other one has as many above its title, or it looks
// like the title, as Enter in front of that leaves it. It goes.
void DeleteLineMadeForChapter(TDocEditing& doc, int par);

// While chapters come, move or go, the lines are put aside: each heading begins its page itself, and nothing else needs
// to know of them.
class TLinesAboveChapters {
 public:
  explicit TLinesAboveChapters(TDocEditing& doc);  // within an action
  int Find(int par) const;                         // where the paragraph is now
  // order: the headings that the document has now, by their old indexes. Those of others are gone, or new (-1).
  void PutBack(const std::vector<int>& order);

 private:
  struct TLines {
    int Heading, First;  // its index, and the paragraph with which its chapter began
    TParList Pars;
  };
  TDocEditing& doc_;
  std::vector<TLines> aside_;
};

// Chapters that come from elsewhere bring such lines: on the way they stand below their titles. Says how many do, for
// each heading; none if the text begins otherwise.
std::vector<int> LowerLinesAbove(TDocEditing& text);
// first: the index that the first of these headings has in the document.
void RaiseLinesAbove(TDocEditing& doc, size_t first, const std::vector<int>& lines);
