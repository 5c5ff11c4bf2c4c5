// Words, sentences and addresses in the text.
#pragma once

#include <string>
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
  int PrevWordStart(int offset) const;  // from an offset above 0
  int NextWordStart(int offset) const;  // from one before the mark

 private:
  bool IsPunctuation(int offset) const;
  std::u16string text_;
  TList<int32_t> symbols_;
  std::vector<std::pair<int, int32_t>> languages_;  // from which offsets on
};

// The sentence that holds an offset, or follows it.
void FindSentence(const TWordText& text, int offset, int& from, int& to);
int CountSentences(const TWordText& text, int from, int to);  // those with letters that begin there

// --- In a document
TDocSpan GetWordAt(TDocModel& doc, const TDocPos& pos);
TDocSpan GetUrlAt(TDocModel& doc, const TDocPos& pos);  // empty when there is none, like the next ones
TDocSpan GetFilePathAt(TDocModel& doc, const TDocPos& pos);
TDocSpan GetUrlOrPathAt(TDocModel& doc, const TDocPos& pos);
TDocSpan GetLinkOrWordAt(TDocModel& doc, const TDocPos& pos);
bool IsListMarkerWord(TDocModel& doc, const TDocSpan& span);
bool IsSentenceStart(TDocModel& doc, const TDocPos& pos);
TFragment GetSentenceAt(TDocModel& doc, const TDocPos& pos);
// Of a section, whose pages stay as they are; nor with the end of a cell.
TFragment WithoutBreakBehind(const TDocModel& doc, TFragment range);
