#include "editing/text/LetterCase.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "document/model/SymbolText.h"
#include "document/model/Words.h"
#include "editing/DocEditing.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/PrimaryLanguages.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

constexpr LANGID Greek = 8, Dutch = 19;

// The words of a paragraph.
class TWords {
 public:
  explicit TWords(TPar& par) : text_(par) {}

  std::pair<int, int> Around(int at) const { return text_.PartAt(at); }
  // "Aujourd'hui", "Quelqu'un": a capital stands only behind a short word, as in "L'Hôpital".
  bool GoesOnAfterApostrophe(int at) const {
    if (at < 4 || (text_[at - 1] != u'\'' && text_[at - 1] != u'’')) return false;
    return PRIMARYLANGID(LanguageAt(at - 1)) == plFrench && IsCharAlphaW(text_[at - 2]) &&
           IsCharAlphaW(text_[at - 3]) && IsCharAlphaW(text_[at - 4]);
  }
  std::pair<int, int> SentenceAt(int at) const {
    int from, to;
    FindSentence(text_, at, from, to);
    return {from, to};
  }
  LCID LanguageAt(int at) const { return static_cast<LCID>(text_.LanguageAt(at)); }
  bool HasLower(int from, int to) const {
    return std::any_of(text_.Text().begin() + from, text_.Text().begin() + to, IsLowerCaseCharW);
  }

 private:
  const TWordText text_;
};

// Sentences or words begin with a capital. In a sentence with small letters, words in capitals are meant to be so; and
// where only sentences begin anew, those within words too: "5 mL", "HbA1c".
void Capitalize(const TWords& words, int32_t from, int32_t to, bool everyWord, std::u16string& text) {
  const auto endsDutchLetter = [&](int32_t at) {  // "IJsland"
    return std::u16string_view(text).substr(static_cast<size_t>(at) - 1, 2) == u"Ij" &&
           PRIMARYLANGID(words.LanguageAt(at)) == Dutch;
  };
  for (int32_t at = from; at < to;) {
    const auto [sentenceStart, sentenceEnd] = words.SentenceAt(at);
    const int32_t end = std::max(sentenceEnd, at + 1);
    const bool shouts = !words.HasLower(std::min(sentenceStart, at), end);
    for (bool sentenceBegins = true; at < std::min(end, to);) {
      const auto [wordStart, wordEnd] = words.Around(at);
      const bool acronym = !shouts && !words.HasLower(wordStart, wordEnd);
      for (bool wordBegins = !words.GoesOnAfterApostrophe(wordStart); at < std::min(wordEnd, to); at++) {
        char16_t& c = text[static_cast<size_t>(at)];
        if (!IsCharAlphaNumericW(c)) continue;
        if (sentenceBegins || (wordBegins && everyWord) || (at == wordStart + 1 && endsDutchLetter(at))) {
          c = UpCaseCharW(c);
        } else if (shouts || (everyWord && !wordBegins && !acronym)) {
          c = LowerCaseCharW(c);
        }
        sentenceBegins = wordBegins = false;
      }
    }
  }
}

// In capitals Greek has no accents, but for the word "ή": "Η" is another one. A diaeresis stays, and takes the place of
// an accent that parted two vowels: "Μάιος" gives "ΜΑΪΟΣ".
char16_t GreekCapitalAt(std::u16string_view text, size_t at) {
  const auto isLetter = [&](size_t i) { return i < text.size() && IsCharAlphaW(text[i]); };
  const auto isAccented = [&](size_t i) {
    constexpr std::u16string_view accented = u"άέήίόύώΆΈΉΊΌΎΏ";
    return i < text.size() && accented.find(text[i]) != accented.npos;
  };
  const char16_t capital = UpCaseCharW(text[at]);
  if (isAccented(at)) {
    const bool alone = !isLetter(at - 1) && !isLetter(at + 1);
    return alone && capital == u'Ή' ? capital : StripDiacriticW(capital);
  }
  if (!isAccented(at - 1)) return capital;
  return capital == u'Ι' ? u'Ϊ' : capital == u'Υ' ? u'Ϋ' : capital;
}

// The small sigma has a form of its own at the end of a word.
void FormSigmas(std::u16string& text, int32_t from, int32_t to) {
  const auto isLetter = [&](size_t at) { return at < text.size() && IsCharAlphaNumericW(text[at]); };
  for (auto at = static_cast<size_t>(from); at < static_cast<size_t>(to); at++) {
    if (text[at] == u'σ' && at > 0 && isLetter(at - 1) && !isLetter(at + 1)) text[at] = u'ς';
  }
}

// Signs keep the letters that they are made of.
TContent WithText(const TContent& old, std::u16string_view text) {
  TContent content;
  size_t at = 0;
  bool signs = false;
  for (const TContentItem& item : old) {
    const auto length = static_cast<size_t>(item.Length());
    if (item.IsProp() && TCharProp(item.Kind) == cpFont)
      signs = IsSymbolFormat({{cpFont, static_cast<int32_t>(item.Value)}});
    if (item.IsText())
      content.AddText(signs ? item.Text : text.substr(at, length));
    else
      content.AddTag(item.Kind, item.Value);
    at += length;
  }
  return content;
}

}  // namespace

void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase) {
  std::optional<TWords> words;
  int known = -1;  // the paragraph of the words
  ChangeLetters(doc, ranges, [&](int par, std::u16string& text, int32_t from, int32_t to) {
    if (par != std::exchange(known, par)) words.emplace(*doc.Pars[par]);
    if (letterCase == lcSentences || letterCase == lcWords) {
      const TSortLocaleScope language(words->LanguageAt(from));
      Capitalize(*words, from, to, letterCase == lcWords, text);
      return FormSigmas(text, from, to);
    }
    for (int32_t i = to; i-- > from;) {  // a Greek capital depends on the letter before it
      // The letter's own language counts: a Turkish "i" has another capital.
      const LCID language = words->LanguageAt(i);
      const TSortLocaleScope scope(language);
      const auto at = static_cast<size_t>(i);
      const bool upper = letterCase == lcUpper || (letterCase == lcInverted && IsLowerCaseCharW(text[at]));
      text[at] = !upper                             ? LowerCaseCharW(text[at])
                 : PRIMARYLANGID(language) == Greek ? GreekCapitalAt(text, at)
                                                    : UpCaseCharW(text[at]);
    }
    FormSigmas(text, from, to);
  });
}

// A paragraph changes once for all of its ranges.
void ChangeLetters(TDocEditing& doc, const TCompoundFragment& ranges, const TLetterChange& change) {
  int changed = -1;
  std::u16string text;
  const auto finish = [&] {
    if (changed < 0) return;
    TContent content = WithText(doc.Pars[changed]->Content, text);
    if (!(content == doc.Pars[changed]->Content)) doc.SetParContent(changed, std::move(content));
  };
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (par != changed) {
        finish();
        text = doc.Pars[changed = par]->GetText();
      }
      const int32_t length = doc.GetParLength(par);
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      change(par, text, from, std::min(par == range.End.Par ? range.End.Offset : length, length));
    }
  }
  finish();
}
