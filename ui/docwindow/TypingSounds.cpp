/*
 * Plays one sound for a typed character, the first that applies: a lock warning, the margin bell
 * or both a key sound after them. Key presses of Caps Lock and Num Lock are remembered in two
 * flags shared by the whole file, which the next character reads and clears. The document is
 * examined before the character goes in, so the caret and selection are still the old ones.
 */
#include "ui/docwindow/TypingSounds.h"

#include "document/view/DocView.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/Text.h"
#include "platform/Keys.h"

namespace {

bool capsLockPressed = false, numLockPressed = false;  // since the last character

bool IsNearMargin(TDocView& doc) {
  const TPar& par = *doc.Pars[doc.Caret.Par];
  const int32_t alignment = par.Format[ppAlignment];
  if (doc.HasSelection() || par.Lines.IsEmpty() || (alignment != paLeft && alignment != paJustify)) return false;
  const TLine* line = par.Lines[par.LineAtOffset(doc.Caret.Offset, doc.Caret.Line)];
  const int32_t reached = line->GetTwipsX(std::clamp(doc.Caret.Offset - line->FirstChar, 0, line->CharCount));
  return line->Width - (reached - line->GetTwipsX(0)) <= EditOptions.MargBellArea;
}

int GetKeyEvent(char16_t c) {
  if (c == u' ') return esSpace;
  if (IsDigit(c)) return esDigitKey + (c - u'0');
  // Setting bit 0x20 folds capitals into small letters: 'A' (0x41) becomes 0x61 and gives 0.
  // Anything outside 0 to 25, such as 'é', gets the general key sound.
  const int letter = (c | 0x20) - u'a';
  return letter >= 0 && letter < 26 ? esLetterKey + letter : esKey;
}

}  // namespace

void NoteKeyForSounds(int key, bool repeated) {
  SoundManager().KeyRepeats = repeated;
  if (repeated || (key != VK_CAPITAL && key != VK_NUMLOCK)) return;
  (key == VK_CAPITAL ? capsLockPressed : numLockPressed) = true;
  SoundManager().PlayEvent(key == VK_CAPITAL ? esCapsLock : esNumLock);
}

void NoteKeyReleaseForSounds() { SoundManager().KeyRepeats = false; }

void PlayTypingSounds(TDocView& doc, char16_t character, bool overtyping) {
  TSoundManager& sounds = SoundManager();
  const bool warns = capsLockPressed || (numLockPressed && IsDigit(character));
  // Cleared whether or not a warning sounds, so only the first character after the key can warn.
  capsLockPressed = numLockPressed = false;
  if (warns && sounds.HasEventSound(esLockWarning)) {
    sounds.PlayEvent(esLockWarning);
  } else if (sounds.HasEventSound(esMarginBell) && IsNearMargin(doc)) {
    sounds.PlayEvent(esMarginBell);
  }
  // The last offset of a paragraph doesn't count as overtyping: with length 6, caret 4 replaces
  // and caret 5 doesn't.
  const bool replaces = overtyping && !doc.HasSelection() && doc.Caret.Offset < doc.GetParLength(doc.Caret.Par) - 1;
  // From the most particular event to the most general; the first that has a sound ends the
  // search.
  for (const int event : {replaces ? esOvertypingKey : 0, GetKeyEvent(character), int{esKey}}) {
    if (sounds.HasEventSound(event)) {
      sounds.PlayEvent(event);
      return;
    }
  }
}
