#include "editing/text/LetterCase.h"

#include <algorithm>

#include "document/model/Words.h"
#include "editing/DocEditing.h"
#include "editing/text/SmartSpacing.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// The words of a paragraph. In French and Italian an apostrophe parts two.
class TWords {
 public:
  explicit TWords(TPar& par) : text_(par) {}

  // From and to; a separator is a word of its own.
  std::pair<int, int> Around(int at) const {
    int from = at, to = at + 1;
    if (Parts(at)) return {from, to};
    while (from > 0 && !Parts(from - 1)) from--;
    while (to < text_.MarkOffset() && !Parts(to)) to++;
    return {from, to};
  }
  std::pair<int, int> SentenceAt(int at) const {
    int from, to;
    FindSentence(text_, at, from, to);
    return {from, to};
  }
  bool HasLower(int from, int to) const {
    return std::any_of(text_.Text().begin() + from, text_.Text().begin() + to, IsLowerCaseCharW);
  }

 private:
  bool Parts(int at) const {
    if (text_[at] != u'\'' && text_[at] != u'’') return text_.Separates(at);
    return GetSeamPunctuation(text_.LanguageAt(std::max(0, at - 1))).Elides;
  }

  const TWordText text_;
};

// Sentences or words begin with a capital. In a sentence with small letters, words in capitals are meant to be so.
void Capitalize(TDocEditing& doc, int par, int32_t from, int32_t to, bool everyWord, std::u16string& text) {
  const TWords words(*doc.Pars[par]);
  for (int32_t at = from; at < to;) {
    const auto [sentenceStart, sentenceEnd] = words.SentenceAt(at);
    const int32_t end = std::max(sentenceEnd, at + 1);
    const bool shouts = !words.HasLower(std::min(sentenceStart, at), end);
    for (bool sentenceBegins = true; at < std::min(end, to);) {
      const auto [wordStart, wordEnd] = words.Around(at);
      const bool acronym = !shouts && !words.HasLower(wordStart, wordEnd);
      for (bool wordBegins = true; at < std::min(wordEnd, to); at++) {
        char16_t& c = text[static_cast<size_t>(at)];
        if (!IsCharAlphaNumericW(c)) continue;
        if (sentenceBegins || (wordBegins && everyWord)) {
          c = UpCaseCharW(c);
        } else if (shouts || (!wordBegins && !acronym)) {
          c = LowerCaseCharW(c);
        }
        sentenceBegins = wordBegins = false;
      }
    }
  }
}

std::u16string ConvertCase(TDocEditing& doc, int par, int32_t from, int32_t to, TLetterCase letterCase) {
  std::u16string text = doc.Pars[par]->GetText();
  if (letterCase == lcSentences || letterCase == lcWords) {
    Capitalize(doc, par, from, to, letterCase == lcWords, text);
    return text;
  }
  for (int32_t i = from; i < to; i++) {
    char16_t& c = text[static_cast<size_t>(i)];
    const bool upper = letterCase == lcUpper || (letterCase == lcInverted && IsLowerCaseCharW(c));
    c = upper ? UpCaseCharW(c) : LowerCaseCharW(c);
  }
  return text;
}

}  // namespace

void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase) {
  ChangeLetters(doc, ranges,
                [&](int par, int32_t from, int32_t to) { return ConvertCase(doc, par, from, to, letterCase); });
}

void ChangeLetters(TDocEditing& doc, const TCompoundFragment& ranges, const TLetterChange& change) {
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      TPar& p = *doc.Pars[par];
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = std::min(par == range.End.Par ? range.End.Offset : p.Length(), p.Length());
      const std::u16string text = change(par, from, to);
      TContent content;
      size_t at = 0;
      for (const TContentItem& item : p.Content) {
        const auto length = static_cast<size_t>(item.Length());
        item.IsText() ? content.AddText(std::u16string_view(text).substr(at, length))
                      : content.AddTag(item.Kind, item.Value);
        at += length;
      }
      if (!(content == p.Content)) doc.SetParContent(par, std::move(content));
    }
  }
  doc.GetPostActions().Selection = doc.Selection;
  doc.GetPostActions().Caret = doc.Caret;
}
