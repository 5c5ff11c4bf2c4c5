/*
 * Keeps a sorted vector and a list box in step, index for index, while the user types, adds and
 * removes words. The field drives the rest: when it changes, Update searches the vector for the
 * typed word, selects it in the list if it is there and switches the buttons to match. Add and
 * Remove change both containers at the same index, then call Update. The result is a copy that may
 * also take in a word still in the field.
 */
#include "ui/dialogs/proofing/WordListEditor.h"

#include "foundation/text/Text.h"

namespace {

// Different words that CompareTextW finds equal are ordered by their characters, so only identical
// words tie and the binary searches can tell the others apart.
bool ComesBefore(const std::u16string& a, const std::u16string& b) {
  const int order = CompareTextW(a, b);
  return order != 0 ? order < 0 : a < b;
}

}  // namespace

TWordListEditor::TWordListEditor(TQuestionForm& form, std::vector<std::u16string> words)
    : Field(new TEdit(&form)),
      List(new TListBox(&form)),
      form_(form),
      words_(std::move(words)),
      add_(form.AddButton("Aj&outer", [this] { Add(); })),
      remove_(form.AddButton("&Supprimer", [this] { Remove(); })) {
  // Sorted before the list is filled, as both must have the same order.
  std::ranges::sort(words_, ComesBefore);
  for (const std::u16string& word : words_) List->Items.AddW(word);
  List->SetSize(ScaleDialogUnit(240), ScaleDialogUnit(200));
  List->SetMultiSelect(true);
  List->SelectAllKey = true;
  List->OnClick = [this](TComponent*) { remove_->SetEnabled(List->GetSelCount() > 0); };
  List->OnKeyDown = [this](TComponent*, WORD& key, TShiftState) {
    if (key == VK_DELETE) Remove();
  };
  Field->OnChange = [this](TComponent*) { Update(); };
  add_->SetWidth(remove_->GetWidth());
  add_->SetEnabled(false);
  remove_->SetEnabled(false);
}

TLayout TWordListEditor::Layout(std::string_view label) {
  return InColumn(
      {form_.Label(label), InGrid(2, {TLayout(Field).Widening(), add_, TLayout(List).Growing(), InColumn({remove_})})});
}

int TWordListEditor::Find(const std::u16string& word) const {
  return static_cast<int>(std::ranges::lower_bound(words_, word, ComesBefore) - words_.begin());
}

std::u16string TWordListEditor::Typed() const {
  std::u16string word = Field->GetTextW();
  TrimSpacesW(word);
  return word;
}

void TWordListEditor::Offer(std::u16string_view word) {
  Field->SetTextW(word);
  // Words leaves this one out if it still stands in the field unchanged: a mere offer is not an
  // addition.
  offered_ = Typed();
  Update();
}

std::vector<std::u16string> TWordListEditor::Words() const {
  std::vector<std::u16string> words = words_;
  const std::u16string word = Typed();
  // With a and c in the list and b typed, Find gives 1 and the result is a, b, c.
  if (!word.empty() && word != offered_ && !std::ranges::binary_search(words, word, ComesBefore))
    words.insert(words.begin() + Find(word), word);
  return words;
}

// The list follows what is typed.
void TWordListEditor::Update() {
  const std::u16string word = Typed();
  const int place = Find(word);
  // Find gives the size for a word that comes after all others, so the bound is tested first.
  const bool listed = place < std::ssize(words_) && words_[static_cast<size_t>(place)] == word;
  // Index -1 addresses all items of a list with multiple selection.
  List->SetSelected(-1, false);
  if (listed) List->SetSelected(place, true);
  if (!word.empty()) List->SetTopIndex(std::max(0, place - 1));
  MakeDefaultWhileEnabled(form_, *add_, !word.empty() && !listed);
  remove_->SetEnabled(listed);
}

void TWordListEditor::Add() {
  const std::u16string word = Typed();
  if (word.empty() || std::ranges::binary_search(words_, word, ComesBefore)) return;
  const int place = Find(word);
  words_.insert(words_.begin() + place, word);
  List->Items.InsertW(place, word);
  Field->SetFocus();
  Field->SelectAll();
  Update();
}

void TWordListEditor::Remove() {
  // Backwards, so that a deletion doesn't shift the items still to be visited.
  for (int i = List->Items.Count(); i-- > 0;) {
    if (!List->GetSelected(i)) continue;
    words_.erase(words_.begin() + i);
    List->Items.Delete(i);
  }
  Field->SetFocus();
  Field->Clear();
  Update();
}

bool ExecuteStringListEditor(std::string_view title, std::string_view label, int helpContext,
                             std::vector<std::u16string>& words, std::u16string_view word) {
  TQuestionForm form(title);
  form.HelpContext = helpContext;
  // The editor works on a copy, so cancelling leaves the caller's words as they were.
  TWordListEditor editor(form, words);
  form.Arrange(editor.Layout(label));
  editor.Offer(word);
  if (form.ShowModal() != mrOk) return false;
  words = editor.Words();
  return true;
}
