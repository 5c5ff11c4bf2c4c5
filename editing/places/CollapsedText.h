// What collapsed headings hide. Whatever an edit does, what was hidden under a heading may go on being so, and nothing
// else comes there unseen: the heading opens that would hide something new, or something that showed. Undoing the edit
// closes it again.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "document/model/Folds.h"

class TDocEditing;

class TCollapsedText {
 public:
  explicit TCollapsedText(TDocEditing& doc);  // before the edit
  std::vector<const TPar*> FindOpened() const;
  void Replayed(const std::vector<const TPar*>& opened, bool undone);

 private:
  TDocEditing& doc_;
  std::vector<std::pair<const TPar*, uint32_t>> headings_;
};

void ShowWhatCame(TDocEditing& doc);  // after the edit, or within it when it goes by what is shown

// New paragraphs, which have their own collapsed headings.
void HideAsBefore(TParList& pars);

// From the end of a collapsed heading to that of the text hidden under it: new paragraphs come behind both.
TDocPos SkipHiddenText(TDocEditing& doc, const TDocPos& pos);
