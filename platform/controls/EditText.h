// The text of an edit field with its selection and its history, without anything that is seen.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class EditText {
 public:
  const std::u16string& Text() const { return text_; }
  void SetText(std::u16string_view text);  // forgets the history

  // The selection runs from the anchor, where it began, to the caret.
  int Anchor = 0, Caret = 0;
  int Start() const { return Anchor < Caret ? Anchor : Caret; }
  int End() const { return Anchor < Caret ? Caret : Anchor; }
  bool HasSelection() const { return Anchor != Caret; }
  void Select(int anchor, int caret);
  std::u16string_view Selected() const { return std::u16string_view(text_).substr(Start(), End() - Start()); }

  // Replaces the selection. Typed characters join into one step of the history.
  void Replace(std::u16string_view with, bool typed = false);
  bool Undo();
  bool Redo();
  bool CanUndo() const { return undone_ < steps_.size(); }

  int Length() const { return static_cast<int>(text_.size()); }
  // Places between characters: pairs of units and CR LF count as one.
  int Next(int position) const;
  int Previous(int position) const;
  int NextWord(int position) const;
  int PreviousWord(int position) const;
  void SelectWordAt(int position);

 private:
  struct Step {
    int position;
    std::u16string removed, inserted;
    int anchor, caret;
    bool typed;
  };
  bool InsideCharacter(int position) const;

  std::u16string text_;
  std::vector<Step> steps_;
  size_t undone_ = 0;  // steps at the end that were taken back
};
