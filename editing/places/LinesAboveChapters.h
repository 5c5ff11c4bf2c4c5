// Where a chapter begins: empty lines between the beginning of a page, or of a section, and a heading belong to its
// chapter, and go wherever that goes. One above a heading in running text belongs to nobody.
#pragma once

#include <vector>

#include "document/model/Fragments.h"
#include "document/model/Par.h"

class TDocEditing;

// The first of these lines, or the heading.
int FindChapterStart(const TDocEditing& doc, int heading);

// While chapters come, move or go, the lines are put aside: each heading begins its page itself, and nothing else needs
// to know of them.
class TLinesAboveChapters {
 public:
  explicit TLinesAboveChapters(TDocEditing& doc);  // within an action
  int Find(int par) const;                         // where the paragraph is now
  // order: the headings that the document has now, by their old indexes. Those of others are gone.
  void PutBack(const std::vector<int>& order) const;

 private:
  struct TLine {
    TParFormat Format;
    TContent Content;
  };
  struct TLines {
    int Heading, First;  // its index, and the paragraph with which its chapter began
    std::vector<TLine> Lines;
  };
  TDocEditing& doc_;
  std::vector<TLines> aside_;
};
