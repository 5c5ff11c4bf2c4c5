/*
 * Holds text, a selection and an undo history as plain UTF-16 offsets. Edits pass through Replace,
 * which swaps the selected part and records both the old and the new text as a step. Undo and Redo
 * apply steps backwards or forwards and move undone_, while the steps stay in the list until the
 * next Replace drops those taken back. Select keeps both ends off the middle of a character; the
 * movement methods only compute places and change nothing.
 */
#include "platform/controls/EditText.h"

#include <QChar>
#include <algorithm>

namespace {

enum class Class { Space, Word, Sign };

Class ClassOf(char16_t c) {
  if (QChar(c).isSpace()) return Class::Space;
  // Only one unit is seen at a time, so halves of surrogate pairs and combining marks count as
  // word parts; otherwise they would split a word.
  return QChar(c).isLetterOrNumber() || c == '_' || QChar(c).isSurrogate() || QChar(c).isMark() ? Class::Word
                                                                                                : Class::Sign;
}

}  // namespace

void EditText::SetText(std::u16string_view text) {
  text_ = text;
  steps_.clear();
  undone_ = 0;
  Anchor = Caret = 0;
}

bool EditText::InsideCharacter(int position) const {
  if (position <= 0 || position >= Length()) return false;
  char16_t before = text_[position - 1], after = text_[position];
  return (QChar(before).isHighSurrogate() && QChar(after).isLowSurrogate()) || (before == '\r' && after == '\n');
}

void EditText::Select(int anchor, int caret) {
  Anchor = std::clamp(anchor, 0, Length());
  Caret = std::clamp(caret, 0, Length());
  if (InsideCharacter(Anchor)) --Anchor;
  if (InsideCharacter(Caret)) --Caret;
}

void EditText::Replace(std::u16string_view with, bool typed) {
  Step step{Start(), std::u16string(Selected()), std::u16string(with), Anchor, Caret, typed};
  if (step.removed == step.inserted && step.removed.empty()) return;
  // New text ends the chance to redo: with 5 steps and undone_ at 2, the first 3 stay.
  steps_.resize(steps_.size() - undone_);
  undone_ = 0;
  text_.replace(step.position, step.removed.size(), with);
  Anchor = Caret = step.position + static_cast<int>(with.size());
  if (!steps_.empty()) {
    Step& last = steps_.back();
    // Typing goes on in the last step only right behind its text. A space may join, but a letter
    // after a space starts a new step: "ab " and "c" are undone separately.
    bool goesOn = typed && last.typed && step.removed.empty() &&
                  last.position + static_cast<int>(last.inserted.size()) == step.position &&
                  (ClassOf(with[0]) == Class::Space || ClassOf(last.inserted.back()) != Class::Space);
    if (goesOn) {
      last.inserted += with;
      return;
    }
  }
  steps_.push_back(std::move(step));
}

bool EditText::Undo() {
  if (!CanUndo()) return false;
  // With 3 steps and undone_ at 0, this gives index 2, the newest.
  const Step& step = steps_[steps_.size() - ++undone_];
  text_.replace(step.position, step.inserted.size(), step.removed);
  Anchor = step.anchor;
  Caret = step.caret;
  return true;
}

bool EditText::Redo() {
  if (!undone_) return false;
  const Step& step = steps_[steps_.size() - undone_--];
  text_.replace(step.position, step.removed.size(), step.inserted);
  Anchor = Caret = step.position + static_cast<int>(step.inserted.size());
  return true;
}

int EditText::Next(int position) const {
  if (position >= Length()) return Length();
  return InsideCharacter(position + 1) ? position + 2 : position + 1;
}

int EditText::Previous(int position) const {
  if (position <= 0) return 0;
  return InsideCharacter(position - 1) ? position - 2 : position - 1;
}

int EditText::NextWord(int position) const {
  if (position >= Length()) return Length();
  // In "ab  cd", 0 leads to 4: past the word, then past its spaces, though not past a CR that
  // follows.
  for (Class start = ClassOf(text_[position]); position < Length() && ClassOf(text_[position]) == start;) ++position;
  while (position < Length() && ClassOf(text_[position]) == Class::Space && text_[position] != '\r') ++position;
  return position;
}

int EditText::PreviousWord(int position) const {
  while (position > 0 && ClassOf(text_[position - 1]) == Class::Space) --position;
  if (position == 0) return 0;
  for (Class end = ClassOf(text_[position - 1]); position > 0 && ClassOf(text_[position - 1]) == end;) --position;
  return position;
}

void EditText::SelectWordAt(int position) {
  if (text_.empty()) return;
  // A place at or behind the end takes the last unit's word.
  position = std::min(position, Length() - 1);
  Class kind = ClassOf(text_[position]);
  int start = position, end = position;
  while (start > 0 && ClassOf(text_[start - 1]) == kind) --start;
  while (end < Length() && ClassOf(text_[end]) == kind) ++end;
  Select(start, end);
}
