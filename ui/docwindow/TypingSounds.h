// What is heard of the keyboard: the keys, a warning after Caps Lock or Num Lock, and the bell near the right margin.
#pragma once

class TDocView;

void NoteKeyForSounds(int key, bool repeated);  // as it goes down
void NoteKeyReleaseForSounds();

// Called before a character goes into the text.
void PlayTypingSounds(TDocView& doc, char16_t character, bool overtyping);
