// Who corrects what a field shows wants that text on paper, here and in other programs: from then on a reference keeps
// it, and a date, a property, a count or a reference without a target is ordinary text.
#pragma once

#include <string>
#include <vector>

#include "document/model/Positions.h"

class TDocEditing;
class TField;

class TCorrectedResults {
 public:
  // Before the edit: notes what the fields show that the range touches. everywhere: those that quote the text follow
  // it.
  TCorrectedResults(TDocEditing& doc, const TFragment& range, bool wanted, bool everywhere);
  void Keep() const;  // after it

 private:
  struct TResult {
    TField* Field;
    std::u16string Text;
  };
  TDocEditing& doc_;
  std::vector<TResult> results_;
};

void KeepResult(TDocEditing& doc, TField& field);
// From now on it follows its code again.
void ReleaseResult(TDocEditing& doc, TField& field);
