// Where a language sets spaces beside its punctuation: asked by whoever puts text together, corrects it or writes some.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// What stands in front of signs like ":" and "%". Those not named here follow the text without a space.
struct TSignSpacing {
  int32_t Language;             // a full one, or a primary one for all others that it has
  std::u16string_view Spaced;   // behind a space, which doesn't break
  std::u16string_view Written;  // as the writer has it: both are usual
};
const TSignSpacing& GetSignSpacing(int32_t language);

enum TQuoteStyle : int { qsCurly, qsFrench, qsGerman, qsGermanReversed, qsPolish, QuoteStyleCount };

// The user changes them with the options of the automatic correction.
struct TSeamPunctuation {
  std::u16string Opening, Closing;  // they stick to the text behind them, and to the text before them
  TQuoteStyle Quotes = qsCurly;     // the German ones use quotes of the two sets the other way round
  bool TwoSpacesAfterSentence = false;
  bool operator==(const TSeamPunctuation&) const = default;
};
TSeamPunctuation DefaultSeamPunctuation(int32_t language);
TSeamPunctuation& GetSeamPunctuation(int32_t language);

// Behind such text an apostrophe joins two words: "l’eau", but not "‘Match’ a".
bool EndsElision(std::u16string_view text, int32_t language);

// smSeparator: a sign whose spaces stay as they are written; smWord: also one that takes a space on both sides.
enum TSeamClass { smSpace, smOpening, smClosing, smSeparator, smWord };

// What stands on the two sides of the places in a paragraph's text.
class TSeams {
 public:
  // The text, with its mark, must outlive it. lineEnd: where two lines have just met, whose end stood for a space.
  TSeams(std::u16string_view text, int32_t language, int lineEnd = -1);
  TSeamClass LeftOf(int at) const { return at <= 0 ? smOpening : Classify(static_cast<size_t>(at) - 1, smOpening); }
  TSeamClass RightOf(int at) const {
    return at >= std::ssize(text_) ? smClosing : Classify(static_cast<size_t>(at), smClosing);
  }
  bool WantsTwoSpaces(int at) const;
  // When there are several spaces, one that holds its neighbours together stays rather than another.
  int SpaceToKeep(int first, int last) const;
  TSeamClass ClassOfSign(char16_t sign, TSeamClass tight) const;  // tight: for one that takes a space on neither side

 private:
  TSeamClass Classify(size_t at, TSeamClass tight) const;

  std::u16string_view text_;
  int32_t language_;
  int lineEnd_;
  const TSeamPunctuation& signs_;
};
