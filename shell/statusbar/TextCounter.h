// Counts the words and characters of the active document for the status bar, a few paragraphs at a time, with those of
// the documents that are selected on their bar; and watches its writing target.
#pragma once

#include <map>

#include "document/layout/Statistics.h"
#include "formats/Document.h"

class TTextCounter {
 public:
  void Restart() { state_ = Stale; }  // the text, the selection or the document may be another one
  bool IsUpToDate() const { return state_ == Done; }
  bool Step(TDoc& doc);  // true while more is to be counted

  // The last count that was completed
  TDocStats Counts;
  bool OfSelection = false;
  int32_t Written = 0;  // since the target was set; negative when more was taken away

  bool HasReachedTarget(const TDoc& doc) const;  // until text is taken away again

 private:
  void Begin(TDoc& doc);
  void Finish(TDoc& doc);

  enum { Stale, Counting, Done } state_ = Stale;
  struct TPiece {
    TDoc* Doc;
    TFragment Range;
    TDocStats* Sum;
  };
  std::vector<TPiece> left_;
  TDocStats shown_, whole_, others_;
  std::map<int32_t, TWritingTarget> reached_;  // by the document's serial number
};
