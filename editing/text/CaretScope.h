// Where an edit leaves the caret and the selection.
#pragma once

#include <utility>

#include "editing/DocEditing.h"

// For the end of an edit: the caret is there afterwards, and nothing is selected.
inline void LeaveCaretAt(TDocEditing& doc, const TDocPos& pos) {
  doc.Caret = doc.GetPostActions().Caret = pos;
  doc.GetPostActions().Selection.Reset();
}

// And here both stay as they are by now, wherever the parts of the edit have left them.
inline void LeaveCaretAndSelection(TDocEditing& doc) {
  doc.GetPostActions().Caret = doc.Caret;
  doc.GetPostActions().Selection = doc.Selection;
}

// They are the same again at the end of the scope, as the edit has placed them so far: for what it does elsewhere.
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
