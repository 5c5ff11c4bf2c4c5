/*
 * Puts back the letters of Latin 9 in a text that was read as Latin 1, where the same codes are
 * signs such as "¤" and "½". A first pass over the whole text notes how it uses accents and
 * quotes, and then each sign is judged by its neighbours. Signs that make sense as such stay.
 */
#include "formats/native/text/Latin9.h"

#include <algorithm>

#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// Paired by position: the sign at an index becomes the letter at the same index, so both need the
// same length and order.
constexpr std::u16string_view Signs = u"¤¦¨´¸¼½¾", Letters = u"€ŠšŽžŒœŸ";

bool IsBlank(char16_t c) { return c == u' ' || c == u'\u00A0'; }
bool IsOneOf(char16_t c, std::u16string_view set) { return set.find(c) != set.npos; }
bool IsLetter(char16_t c) { return IsCharAlphaW(c) && !IsOneOf(c, u"ªºµ"); }

// Keeps only a view, so the text has to outlive it unchanged.
class TSigns {
 public:
  explicit TSigns(std::u16string_view text) : text_(text) {
    bool begin = false, end = false;
    for (size_t i = 0; i < text.size(); i++) {
      const bool follows = IsLetter(At(i, -1)), precedes = IsLetter(At(i, 1));
      accents_ |= text[i] == u'´' && follows;
      begin |= text[i] == u'¨' && !follows && precedes;
      end |= text[i] == u'¨' && follows && !precedes;
    }
    quotes_ = begin && end;
  }

  // Expects one of Signs at i; the default case is "¾".
  bool IsLetterOfLatin9(size_t i) const {
    const char16_t before = At(i, -1);
    const bool follows = IsLetter(before), precedes = IsLetter(At(i, 1));
    const bool inside = follows && precedes, begins = precedes && !follows && !IsDigit(before);
    const bool afterCapital = follows && !IsLowerCaseCharW(before);
    switch (text_[i]) {
      case u'¤':
        return IsBesideNumber(i);
      case u'¦':
        return begins || (inside && afterCapital);
      case u'¨':
        // "¨" at the edge of a word becomes "š" only if the text does not quote with it.
        return !accents_ && (inside || (!quotes_ && (begins || follows)));
      case u'´':
        return !accents_ && begins;
      case u'¸':
        return !accents_ && (begins || (inside && !IsOneOf(before, u"cCsStT")));
      case u'¼':
        // "C¼UR" is "CŒUR", and "¼uvre" is "Œuvre".
        return (inside && afterCapital) || (begins && BeginsWithOe(i));
      case u'½':
        return inside || (begins && BeginsWithOe(i));
      default:
        return afterCapital && IsOneOf(before, u"AEOU");  // "L'HAŸ", "LOUŸS"
    }
  }

 private:
  char16_t At(size_t i, int step) const {
    // A step back from 0 wraps to a huge index and gives a blank, as does one past the end.
    const size_t at = i + static_cast<size_t>(step);
    return at < text_.size() ? text_[at] : u' ';
  }

  // "12 €", "€12", "5 k€"
  bool IsBesideNumber(size_t i) const {
    // In "5 k¤" the "k" and the blank are skipped, and the "5" decides.
    const int back = IsOneOf(At(i, -1), u"kM") ? -2 : -1;
    return IsDigit(At(i, IsBlank(At(i, back)) ? back - 1 : back)) || IsDigit(At(i, IsBlank(At(i, 1)) ? 2 : 1));
  }

  // Else it is a measure: "½litre", "¼h".
  bool BeginsWithOe(size_t i) const {
    constexpr std::u16string_view words[] = {u"uf",  u"uv",  u"il",  u"dèm", u"dém",
                                             u"dip", u"sop", u"str", u"nol", u"cum"};
    const std::u16string rest = LowerCaseW(text_.substr(i + 1, 3));
    return std::ranges::any_of(words, [&](std::u16string_view word) { return rest.starts_with(word); });
  }

  const std::u16string_view text_;
  bool accents_ = false;  // they stand beside their letters, or for apostrophes: "l´été"
  bool quotes_ = false;   // ¨mots¨
};

}  // namespace

void RestoreLatin9Letters(std::u16string& text) {
  if (text.find_first_of(Signs) == text.npos) return;
  // Judged by the original, as letters already put in would change what stands beside the next
  // sign.
  const std::u16string original = text;
  const TSigns signs(original);
  for (size_t i = 0; i < text.size(); i++) {
    const size_t sign = Signs.find(text[i]);
    if (sign != Signs.npos && signs.IsLetterOfLatin9(i)) text[i] = Letters[sign];
  }
}
