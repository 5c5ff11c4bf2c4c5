// A list of words that the user adds to and takes from: a field, the list below it, and two buttons. It stands in a
// dialog among other things, or alone in ExecuteStringListEditor.
#pragma once

#include "ui/dialogs/QuestionForm.h"

class TWordListEditor {
 public:
  TWordListEditor(TQuestionForm& form, std::vector<std::u16string> words);
  TWordListEditor(const TWordListEditor&) = delete;

  TLayout Layout(std::string_view label);
  void Offer(std::u16string_view word);  // in the field, for the user to add
  // The words, also the one that was typed last, though "Ajouter" wasn't pressed.
  std::vector<std::u16string> Words() const;

  TEdit* const Field;
  TListBox* const List;

 private:
  int Find(const std::u16string& word) const;  // where it stands, or would
  std::u16string Typed() const;
  void Add();
  void Remove();
  void Update();

  TQuestionForm& form_;
  std::vector<std::u16string> words_;  // sorted
  std::u16string offered_;
  TButton *add_, *remove_;
};

// word: stands in the field at first.
bool ExecuteStringListEditor(std::string_view title, std::string_view label, int helpContext,
                             std::vector<std::u16string>& words, std::u16string_view word = {});
