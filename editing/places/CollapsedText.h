// No edit hides text from the user: a collapsed heading opens under which it has put something new, or that showed.
// Undoing the edit closes it again.
#pragma once

#include <map>
#include <vector>

#include "document/model/Positions.h"

class TDocEditing;
class TPar;

class TCollapsedText {
 public:
  explicit TCollapsedText(TDocEditing& doc);  // before the edit
  void ShowWhatCame() const;                  // after it, before its pages are laid out
  std::vector<const TPar*> FindOpened() const;
  void Replayed(const std::vector<const TPar*>& opened, bool undone);

 private:
  struct THidden {
    int Count;
    const TPar* First;
  };
  TDocEditing& doc_;
  std::map<const TPar*, THidden> hidden_;  // by their heading
};

// From the end of a collapsed heading to that of the text hidden under it: new paragraphs come behind both.
TDocPos SkipHiddenText(TDocEditing& doc, const TDocPos& pos);
