/*
 * Reacts to typing in a document window: it corrects finished words, plays the sounds for
 * corrections and mistakes, and shows or hides the completion list. CharacterTyped is the main
 * path, with a branch for a key that went to several places at once; CharacterInserted runs only
 * the correction and the sounds. The flag sfInWord links the methods: CharacterTyped sets it, and
 * HideTypingPopups reads it to leave the list open between letters.
 */
#include "ui/dialogs/proofing/ProofingHost.h"

#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MultipleTyping.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Tables.h"
#include "proofing/Completion.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "ui/dialogs/proofing/CompletionList.h"
#include "ui/docwindow/DocForm.h"

namespace {

// The word's mark tells it: the line was painted when the separator came.
bool EndsMisspelledWord(const TDoc& doc, const TDocPos& end) {
  const TSpellState* state = doc.Pars[end.Par]->Spelling.get();
  const auto endsHere = [&](const TSpellMark& mark) { return mark.To == end.Offset && mark.Color != NoProofingMark; };
  return state && std::ranges::any_of(state->Marks, endsHere);
}

// pos: as for AutoCorrectTyped.
bool SeparatorTyped(TDoc& doc, char16_t character, const TDocPos& pos) {
  // Taken before the correction, which may change the paragraph's length. The difference then
  // shifts the position: offset 3 in a paragraph that grows from 10 to 12 becomes 5.
  const int32_t length = doc.GetParLength(pos.Par);
  const bool corrected = AutoCorrectTyped(doc, character, pos);
  if (corrected) PlayEventSound(esAutocorrect);
  // A hyphen may trigger a correction, but it doesn't finish a word here, so the word is neither
  // collected nor checked for the sound.
  if (!IsWordSeparator(character) || character == u'-') return corrected;
  const std::u16string text = doc.Pars[pos.Par]->GetText();
  TDocPos end{pos.Par, std::clamp(pos.Offset + doc.GetParLength(pos.Par) - length, 0, doc.GetParLength(pos.Par) - 1)};
  // Steps back over a character that isn't a letter, so that end lies right behind the word, where
  // a mark must end to be found.
  if (end.Offset > 0 && !IsWordLetter(text[static_cast<size_t>(end.Offset) - 1])) end.Offset--;
  CollectTypedWord(doc, end);
  if (EndsMisspelledWord(doc, end)) PlayEventSound(esMisspelled);
  return corrected;
}

// The key went to several places. Their corrections are undone with it.
void CorrectAtAllPlaces(TDoc& doc, char16_t character) {
  std::vector<TFragment> places, corrected;
  // Takes the places out of the document while they are edited; TypeNextAt receives the corrected
  // ones at the end.
  for (const TDocPos& pos : std::exchange(doc.OvertypePlaces, {})) places.push_back({pos, pos});
  doc.Do.RunChained({}, [&] {
    const TFlagScope quiet(doc, {sfNoRefreshPaint});
    doc.Do.Run(daAutoCorrectTyped, [&] {
      const auto correct = [&](size_t, TFragment& place) {
        // The caret is put at each place in turn, and where it stands after the correction becomes
        // the place's new position.
        doc.Caret = place.Start;
        AutoCorrectTyped(doc, character, place.Start);
        place = {doc.Caret, doc.Caret};
      };
      EditPlaces(doc, ukAutocorrect, places, correct, &corrected);
    });
  });
  // Needs at least one place, which CharacterTyped has made sure of.
  doc.SetCaretAt(corrected[0].Start.Par, corrected[0].Start.Offset);
  TypeNextAt(doc, corrected);
}

}  // namespace

RECT GetCaretBand(TDoc& doc) {
  auto* form = dynamic_cast<TDocForm*>(doc.Window);
  // A document that isn't shown in such a window has no band, and the rectangle is empty.
  if (!form) return {};
  const POINT top = form->ClientToScreen(form->DocToViewPixels({doc.CaretX, doc.CaretY}));
  return {top.x, top.y, form->ClientToScreen({form->ViewRect.right, 0}).x, top.y + doc.CaretSize.cy};
}

bool TProofingDocFormHost::HandlePopupKey(TDocForm& form, int key) { return HandleCompletionKey(key); }

// A typed letter resets the selection, which is no reason for the list to go and come again.
void TProofingDocFormHost::HideTypingPopups() {
  const TDoc* doc = GetCommandTargetDoc();
  if (!doc || !doc->StateFlags[sfInWord]) HideWordCompletion();
}

void TProofingDocFormHost::CharacterTyped(TDocForm& form, char16_t character) {
  TDoc& doc = form.Doc;
  const TFlagScope typing(doc, {sfTypingScroll, sfInWord});
  // Replaces the value set by the scope above: only a character inside a word keeps the list from
  // being hidden.
  doc.StateFlags.set(sfInWord, !IsWordSeparator(character));
  // An apostrophe also finishes a word for the correction, even where it isn't a separator.
  const bool endsWord = IsWordSeparator(character) || character == u'\'';
  if (!doc.OvertypePlaces.empty()) {
    if (endsWord) CorrectAtAllPlaces(doc, character);
    return;
  }
  const bool corrected = endsWord && SeparatorTyped(doc, character, doc.Caret);
  if (corrected)
    HideWordCompletion();
  else
    ShowWordCompletion(doc, GetCompletions(doc));
}

void TProofingDocFormHost::CharacterInserted(TDoc& doc, char16_t character, const TDocPos& pos) {
  // Soft hyphens are passed over, and so is a position whose paragraph is no longer there.
  if (character != u'\u00AD' && pos.Par < doc.Pars.Count()) SeparatorTyped(doc, character, pos);
}
