// The spaces where an edit brings two pieces of text together: words that would touch get one, spaces in front of
// closing punctuation and several in a row go.
#include "document/model/Par.h"
#include "editing/DocEditing.h"
#include "foundation/containers/CharSet.h"
#include "foundation/text/Tables.h"

// Looks at the characters on both sides of one position and inserts a space there, removes surplus
// ones or leaves the text alone. AdjustSpacesAtSeam sorts each neighbour into a TSeamClass, and
// the pair of classes decides. What opens and closes comes from the shared SeamPunctuation; while
// its sets are empty, only straight quotes and the ends of the paragraph count as such. The result
// says how many spaces came or went on each side of the position.
TSeamPunctuation SeamPunctuation;

namespace {

enum TSeamClass { smSpace, smOpening, smClosing, smSeparator, smWord };

bool IsSpaceUnit(char16_t c) {
  static constexpr std::u16string_view spaces =
      u"\u000B \u00A0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007"
      u"\u2008\u2009\u200A\u200B\u202F\u205F\u3000\uFEFF";
  return spaces.find(c) != std::u16string_view::npos;
}

// Separators between words that count as text here.
bool IsPunctuation(char16_t c) {
  static constexpr std::u16string_view punctuation =
      u"!\"#$%()*+,-./:;<=>?@[\\]^_{|}~\u00A1\u00A3\u00A9\u00AB\u00AE\u00B0\u00BB\u00BF\u2011\u2013\u2014\u201C\u201D"
      u"\u201E\u2026\u20AC\u2122";
  return (c >= 2 && c <= 10) || c == 12 || c == 16 || punctuation.find(c) != std::u16string_view::npos;
}

bool Holds(std::u16string_view set, char16_t c) { return set.find(c) != std::u16string_view::npos; }

}  // namespace

TDocEditing::TSpacesAdjusted TDocEditing::AdjustSpacesAtSeam(const TDocPos& pos) {
  const TFlagScope adjusting(*this, {sfAdjustingSpaces});
  TSpacesAdjusted result;
  GetPostActions().Caret = pos;
  const std::u16string text = Pars[pos.Par]->GetText();
  const int end = static_cast<int>(text.size()) - 1;  // the paragraph's mark
  // A straight quote opens behind a space, and closes elsewhere.
  const auto opens = [&](int at) { return at == 0 || IsSpaceUnit(text[static_cast<size_t>(at) - 1]); };
  // The order matters: straight quotes are judged by what stands before them, before the sets are
  // asked. Punctuation in neither set counts as a word.
  const auto classify = [&](int at) {
    const char16_t c = text[static_cast<size_t>(at)];
    if (IsSpaceUnit(c)) return smSpace;
    if (c == u'"' || c == u'\'') return opens(at) ? smOpening : smClosing;
    if (Holds(SeamPunctuation.Opening, c)) return smOpening;
    if (Holds(SeamPunctuation.Closing, c)) return smClosing;
    return IsWordSeparator(c) && !IsPunctuation(c) ? smSeparator : smWord;
  };
  // The paragraph's start acts as an opening and its end as a closing character, so no space is
  // wanted at either.
  const auto leftOf = [&](int at) { return at <= 0 ? smOpening : classify(at - 1); };
  const auto rightOf = [&](int at) { return at >= end ? smClosing : classify(at); };
  const auto wantSpace = [](TSeamClass left, TSeamClass right) {
    return (left == smClosing || left == smWord) && (right == smOpening || right == smWord);
  };
  // True when a field begins or ends right at this offset; spaces there are left alone.
  const auto marksAt = [&](int at) {
    const TPar& par = *Pars[pos.Par];
    const int32_t unit = at == 0 ? 0 : par.CharEndUnit(at - 1);
    return unit < par.Content.UnitCount() && par.Content.ItemAt(unit).IsField();
  };

  if (wantSpace(leftOf(pos.Offset), rightOf(pos.Offset))) {
    if (marksAt(pos.Offset)) return result;
    UpdateInsertFormat(pos, true);
    InsertText(u" ", pos);
    result.Inserted = 1;
    return result;
  }
  // The run of spaces around the position, as far as it reaches both ways. The classes at the
  // paragraph's ends stop the two loops.
  int first = pos.Offset, last = pos.Offset;
  while (leftOf(first) == smSpace) first--;
  while (rightOf(last) == smSpace) last++;
  if (first == last) return result;
  if (wantSpace(leftOf(first), rightOf(last))) {
    // Counts the spaces in front of the position or, if there are none, those behind it. Exactly
    // two after a sentence may both stay.
    const int counted = pos.Offset > first ? pos.Offset - first : last - pos.Offset;
    const bool sentence = first > 0 && Holds(u".!?", text[static_cast<size_t>(first) - 1]);
    first += counted == 2 && sentence && SeamPunctuation.TwoSpacesAfterSentence ? 2 : 1;
  }
  if (first >= last || marksAt(first) || marksAt(last)) return result;
  // With four spaces from 3 to 7 and the position at 5, one is kept and first becomes 4: one goes
  // before the position, two behind it.
  result.RemovedBefore = std::max(0, pos.Offset - first);
  result.RemovedAfter = last - std::max(pos.Offset, first);
  DeleteText(MakeParFragment(pos.Par, first, last));
  return result;
}
