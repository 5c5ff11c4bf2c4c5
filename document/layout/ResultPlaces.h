// Places in a text whose fields get other results. A header exists once, and shows now one page's results and now
// another's, which may be longer or shorter: whoever remembers a place in it notes here where the results stood.
#pragma once

#include <vector>

#include "document/model/Positions.h"

class TDocModel;

// A place stays with its text; inside of the old result it stays inside of the new one, which begins there too.
void KeepPlace(TDocPos& pos, const TFragment& old, const TDocPos& end);

class TResultPlaces {
 public:
  explicit TResultPlaces(TDocModel& doc) : doc_(&doc) {}
  void Note(const TFragment& range);  // behind those noted before

  // The results that have another length now, the last one first: each where it stood, and where the new one ends.
  struct TChange {
    TFragment Old;
    TDocPos End;
  };
  std::vector<TChange> Changes() const;
  TDocPos Now(TDocPos then) const;  // in the paragraph that it was noted in

 private:
  TDocModel* doc_;
  struct TResult {
    uint32_t Field;  // its handle
    TFragment Range;
  };
  std::vector<TResult> results_;
};
