// Caret and selection, as an edit has placed them so far, are the same again at the end of the scope: for what it does
// elsewhere, or to the look of its text.
#pragma once

#include <utility>

#include "editing/DocEditing.h"

class TCaretScope {
 public:
  explicit TCaretScope(TDocEditing& doc)
      : doc_(doc), caret_(doc.Caret), asked_(doc.GetPostActions().Caret), selection_(doc.GetPostActions().Selection) {}
  ~TCaretScope() {
    doc_.Caret = caret_;
    doc_.GetPostActions().Caret = asked_;
    doc_.GetPostActions().Selection = std::move(selection_);
  }
  TCaretScope(const TCaretScope&) = delete;
  TCaretScope& operator=(const TCaretScope&) = delete;

 private:
  TDocEditing& doc_;
  const TDocPos caret_, asked_;
  TCompoundFragment selection_;
};
