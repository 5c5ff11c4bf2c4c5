// Fills one new page: its header and footer, then an area for each section that starts or continues on it, with columns
// of text and notes. What finds no room stays for the next page.
#pragma once

#include <set>

#include "document/layout/DocLayout.h"

// The last line of main text that has a place.
struct TLastMainLine {
  TLine* Line = nullptr;
  int Par = 0;  // its paragraph; the last hidden one when a collapsed heading follows
  bool EndsPar = false;
  TSection* Ended = nullptr;  // the section that ends with it
};
TLastMainLine FindLastMainLine(TDocLayout& doc);

// Whether the line with this character stands on a page. The paragraph may go on over pages to come.
bool IsPlaced(const TDocLayout& doc, const TDocPos& pos);

bool HasBodyShapes(const TPage& page);  // anchored in its text, not in its header or footer
bool IsBlank(const TPage& page);        // but for its header and footer

// What the fields of a header or footer show on a page: worked out now, or what they show already.
enum THeaderResults { hrNew, hrKept };

class TPageBuilder {
 public:
  explicit TPageBuilder(TPage& page) : doc_(*page.Doc), page_(page), end_(doc_.GetMainTextRange().End) {}

  void LayoutHeadersAndFooters(THeaderResults results);
  void LayoutBody();
  // Those that show text of a style get that of the finished page. Returns how much higher one of them is now, or how
  // much lower.
  int32_t RefreshHeadersAndFooters();

  // Places the notes that wait in a column. Returns lrUnchanged, lrDone or lrMore.
  static uint32_t LayoutNotes(TBox& column, TStory story);

 private:
  enum class TAnswer { Continues, Complete, Again };  // another section follows here; the page ends; a shape was placed

  void LayoutHeaderFooterArea(THeaderSlot slot, THeaderResults results);
  void MoveFooterShapes(int32_t distance);
  void PlaceBody();
  const TShape* FindShapeLeftInColumn(int firstPar = 0) const;
  bool BeginColumnWith(const TShape& shape, const TDocPos& first, int lastPar = INT_MAX);
  TDocPos FindLeftTitle(const TDocPos& first) const;
  TAnswer BuildPageBody();
  bool SectionEnded(TAnswer answer) const;
  TAnswer BalanceColumns(int checkpoint, int32_t height);
  void FinishArea(TBox& area, TAnswer answer);
  void ArrangeNotes(TBox& column);
  TAnswer BuildSectionArea(int32_t heightLimit);
  void ChooseSection(const TLastMainLine& last);
  TBox* MakeColumn(TBox& area, int index);
  TDocPos NextPos(const TLastMainLine& last);
  uint32_t LayoutText(TBox& column, const TLastMainLine& last);
  void LayoutFinalNotes(TBox& column);
  void CollectSectionEndnotes();
  std::unique_ptr<TCompoundFragment> RemainingNotes(TStory story);
  bool HasNotesPending() const { return page_.Footnotes || page_.Endnotes; }
  bool HasNotesAtFoot() const;  // of this section
  bool MustWaitForSide(int32_t breakKind) const;
  TAnswer EndOfArea(const TBox& area, bool sectionEnds);

  TDocLayout& doc_;
  TPage& page_;
  TDocPos end_;                         // the text to place reaches so far: to a floating shape's anchor, or to the end
  std::set<TDocPos> columnEnds_;        // in front of such anchors
  TSection* section_ = nullptr;         // of the area being built
  std::set<const TSection*> balanced_;  // whose shapes moved when its columns were balanced: the page began again
};
