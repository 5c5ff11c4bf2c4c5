// A text with many mistakes, or one that no checker can look at, may only be marked with the wrong language. Every
// checker counts what it would find, in small steps, and the one that finds far less is proposed.
#pragma once

#include <climits>
#include <map>
#include <vector>

#include "proofing/spelling/BackgroundSpelling.h"

class TDocEditing;

class TLanguageCheck {
 public:
  bool IsDue(TDocEditing& doc) const;  // once the pass has ended
  TBackgroundSpelling::TProgress Step(TDocEditing& doc);
  // What the last step has found. Propose asks the user, and changes the language if he agrees.
  bool HasProposal() const { return proposal_ != 0; }
  void Propose(TDocEditing& doc);

 private:
  void Conclude(TDocEditing& doc);

  int32_t proposal_ = 0;  // a language

  struct TCount {
    int32_t Doc = 0, Operation = 0;               // it holds for that state of that document
    std::vector<std::pair<int32_t, int>> Errors;  // by language
    int OwnErrors = 0;                            // in the languages that the text has; a word without a checker is one
    int Fewest = INT_MAX;                         // errors that any checker finds in the paragraph
    int64_t Chars = 0;
    int Par = 0;
    size_t Checker = 0;
  } count_;
  std::map<int32_t, int> nextAt_;  // by document: with so many doubts it is worth counting again
};
