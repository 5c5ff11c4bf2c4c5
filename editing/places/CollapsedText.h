// No edit hides text from the user: a collapsed heading opens under which it has put something new, or that showed.
#pragma once

#include <map>

#include "document/model/Positions.h"

class TDocEditing;
class TPar;

class TCollapsedText {
 public:
  explicit TCollapsedText(TDocEditing& doc);  // before the edit
  void ShowWhatCame() const;                  // after it, before its pages are laid out

 private:
  TDocEditing& doc_;
  std::map<const TPar*, int> hidden_;  // how many paragraphs, by their heading
};

// From the end of a collapsed heading to that of the text hidden under it: new paragraphs come behind both.
TDocPos SkipHiddenText(TDocEditing& doc, const TDocPos& pos);
