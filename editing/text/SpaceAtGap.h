// A word that is deleted between two others takes a space along. Who then types another one in its place gets the space
// back, and may as well type the one behind it himself.
#pragma once

#include <string_view>

#include "editing/DocEditing.h"

// For a range that is about to be deleted.
void RememberSpaceBehind(TDocEditing& doc, const TFragment& range);
// For the last word of a sentence, when the space in front of it has gone, too. A single letter that is typed there may
// be an ending, "ami" with "s": with the second one it is another word. Capitals and figures are no endings.
void RememberSpaceBefore(TDocEditing& doc, const TCharFormat& look);
// The space that the next word will bring back, or 0. A correction between them hands it on.
char16_t GetOwedSpace(const TDocEditing& doc);
void OweSpace(TDocEditing& doc, char16_t space);
// Whether one of these was deleted at the caret by the last step.
bool IsWordGone(const TDocEditing& doc);
// What is typed there looks like that space, not like the word in front of it.
void TakeLookOfSpaceBefore(TDocEditing& doc, TCharFormat& format);

// While text is typed at the caret: made before, told when it is there.
class TSpaceAtGap {
 public:
  TSpaceAtGap(TDocEditing& doc, std::u16string_view text);
  void TextIsTyped(const TCharFormat& format);

 private:
  TDocEditing& doc_;
  char16_t owed_ = 0;      // the space, or none
  char16_t handedOn_ = 0;  // the same, for the word behind the quote or comma that is typed
  bool isBefore_ = false, comesTwice_ = false, isFirstLetter_ = false, isSecondLetter_ = false;
};
