// Which language new text is in: that of its place, or one that the user has chosen, unless the keyboard says another.
#pragma once

#include <cstdint>

class TDocEditing;

void SetDefaultLanguage(TDocEditing& doc, int32_t language);  // of all that is typed; 0 for none
int32_t GetCaretLanguage(TDocEditing& doc);
int32_t GetDominantLanguage(TDocEditing& doc);  // the one in which most paragraphs begin

// Whether the language is written in the letter's script.
bool IsWrittenWith(char16_t letter, int32_t language);

// From now on the language stays in the document's text, whatever the keyboard and the document's default say.
void NoteChosenLanguage(const TDocEditing& doc, int32_t language);
