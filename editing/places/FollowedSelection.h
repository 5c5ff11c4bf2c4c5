// A caret and a selection that are put aside, and stay with their text while the document is edited: those of the pane
// that rests, the text that is being dragged, the place to come back to.
#pragma once

#include "document/model/Fragments.h"

class TDocEditing;

class TFollowedSelection {
 public:
  enum TEdges { LeavesOut, TakesIn };  // what is inserted at the edge of a range, or in the place of its edge
  explicit TFollowedSelection(TDocEditing& doc, TEdges edges = LeavesOut);  // as the document has them now
  ~TFollowedSelection();
  TFollowedSelection(const TFollowedSelection&) = delete;
  TFollowedSelection& operator=(const TFollowedSelection&) = delete;

  TDocEditing* GetDoc() const { return doc_; }  // null when it has ended
  // Never outside the text. Ranges whose text has gone are left out.
  TCompoundFragment GetRanges() const;
  TDocPos GetCaret() const;
  void Restore() const;  // the document has them again; nothing scrolls, nothing is painted

  // --- For the document
  static void TextReplaced(const TDocEditing& doc, const TFragment& deleted, const TDocPos& insertedEnd);
  static void DocEnded(const TDocEditing& doc);

 private:
  TDocEditing* doc_;
  TCompoundFragment ranges_;
  TDocPos caret_;
  const TEdges edges_;
};
