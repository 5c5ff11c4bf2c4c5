// Words, sentences and addresses in the text. What a word is depends on who asks:
// - the caret and the mouse (TWordText::WordAt, PrevWordStart, NextWordStart): up to separators that the user chooses
// - capitals (TWordText::PartAt): the same, but an apostrophe may part two, "L'Hôpital"
// - spelling and the like (FindWordAround): letters, with the apostrophes between them, as dictionaries have it
// - who steps over a number (IsWithinNumber): "12,8" is one
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/model/Fragments.h"
#include "foundation/containers/List.h"

class TDocModel;
class TPar;

// The words of one paragraph's plain text; every offset stays within it.
class TWordText {
 public:
  explicit TWordText(TPar& par);

  const std::u16string& Text() const { return text_; }
  char16_t operator[](int offset) const { return text_[static_cast<size_t>(offset)]; }
  int32_t LanguageAt(int offset) const;                                  // of the character there
  int MarkOffset() const { return static_cast<int>(text_.size()) - 1; }  // of the paragraph's end

  bool IsSymbol(int offset) const { return !symbols_.IsEmpty() && symbols_.IndexOfSorted(offset) >= 0; }
  bool Separates(int offset) const;  // a separator, or text in a symbol font
  void WordAt(int offset, int& from, int& to) const;
  std::pair<int, int> PartAt(int offset) const;  // a separator is one of its own
  int PrevWordStart(int offset) const;           // from an offset above 0
  int NextWordStart(int offset) const;           // from one before the mark

 private:
  bool IsPunctuation(int offset) const;
  bool PartsWords(int offset) const;
  std::u16string text_;
  TList<int32_t> symbols_;
  std::vector<std::pair<int, int32_t>> languages_;  // from which offsets on
};

// The sentence that holds an offset, or follows it.
void FindSentence(const TWordText& text, int offset, int& from, int& to);
int CountSentences(const TWordText& text, int from, int to);  // those with letters that begin there

// --- In plain text
bool IsApostropheChar(char16_t code);
bool IsHyphenChar(char16_t code);
bool IsElisionLang(int32_t language);  // "l'eau" is two words in it
bool IsWordLetter(char16_t code);      // a letter, a digit, an accent on its own, or an optional hyphen

struct TWordBounds {
  int32_t From = 0, To = 0;
  bool IsEmpty() const { return From == To; }
  std::u16string_view In(std::u16string_view text) const {
    return text.substr(static_cast<size_t>(From), static_cast<size_t>(To - From));
  }
};
// The letters round an offset, with the apostrophes between them; as a compound, also with the hyphens.
TWordBounds FindWordAround(std::u16string_view text, int32_t offset, bool compound = false);
// Whether a sign stands within a number: "12,8", "1'500", "1 250", "12.03.2026".
bool IsWithinNumber(std::u16string_view text, int32_t at);

// --- In a document
TDocSpan GetWordAt(TDocModel& doc, const TDocPos& pos);
TDocSpan GetUrlAt(TDocModel& doc, const TDocPos& pos);  // empty when there is none, like the next ones
TDocSpan GetFilePathAt(TDocModel& doc, const TDocPos& pos);
TDocSpan GetUrlOrPathAt(TDocModel& doc, const TDocPos& pos);
TDocSpan GetLinkOrWordAt(TDocModel& doc, const TDocPos& pos);
bool IsListMarkerWord(TDocModel& doc, const TDocSpan& span);
bool IsSentenceStart(TDocModel& doc, const TDocPos& pos);
TFragment GetSentenceAt(TDocModel& doc, const TDocPos& pos);
// A text is selected without the end of its section, whose pages stay as they are, or of its cell.
TFragment WithoutCellOrSectionEnd(const TDocModel& doc, TFragment range);
