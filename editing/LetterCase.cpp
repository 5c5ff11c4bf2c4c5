/*
 * Changes the case of letters in ranges of a document, one paragraph at a time. The paragraph's
 * text is converted as a plain string that keeps its length, and the result is laid back over the
 * content items by offset, so tags stay where they were between the pieces of text. Sentence and
 * word modes ask the document for the unit around an offset and decide per unit how much is
 * lowered.
 */
#include "editing/LetterCase.h"

#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/text/Text.h"

namespace {

bool HasLower(std::u16string_view text) { return std::any_of(text.begin(), text.end(), IsLowerCaseCharW); }

// The first letter in capitals, and the rest too where the text shouted.
void Capitalize(std::u16string& text, size_t from, size_t to, bool lowersRest) {
  bool first = true;
  for (size_t i = from; i < to; i++) {
    const bool letter = UpCaseCharW(text[i]) != LowerCaseCharW(text[i]);
    // A leading digit uses up the capital: "2nd" stays "2nd" and does not become "2Nd".
    const bool digit = text[i] >= u'0' && text[i] <= u'9';
    if (first && (letter || digit)) {
      text[i] = UpCaseCharW(text[i]);
      first = false;
    } else if (lowersRest) {
      text[i] = LowerCaseCharW(text[i]);
    }
  }
}

std::u16string ConvertCase(TDocEditing& doc, int par, int32_t from, int32_t to, TLetterCase letterCase) {
  std::u16string text = doc.Pars[par]->GetText();
  const std::u16string old = text;
  for (int32_t i = from; i < to; i++) {
    char16_t& c = text[static_cast<size_t>(i)];
    const bool upper = letterCase == lcUpper || (letterCase == lcInverted && IsLowerCaseCharW(c));
    if (letterCase <= lcInverted) c = upper ? UpCaseCharW(c) : LowerCaseCharW(c);
  }
  // The three modes that work letter by letter come first in the enum, so this comparison parts
  // them from sentences and words.
  if (letterCase <= lcInverted) return text;

  for (int32_t i = from; i < to;) {
    TFragment unit =
        letterCase == lcSentences ? doc.GetSentenceAt({par, i}) : MakeFragmentFromSpan(doc.GetWordAt({par, i}));
    // At least one character is consumed per round, so an empty unit cannot stall the loop.
    const int32_t end = std::min(to, std::max(unit.End.Offset, i + 1));
    const int32_t start = std::max(from, std::min(unit.Start.Offset, i));
    const std::u16string_view whole = std::u16string_view(old).substr(
        static_cast<size_t>(unit.Start.Offset), static_cast<size_t>(std::max(0, unit.End.Offset - unit.Start.Offset)));
    // Capitals inside ordinary text are meant.
    const bool ordinary = HasLower(whole);
    // By words, "THE NATO SUMMIT" becomes "The Nato Summit", but in "The NATO summit" the small
    // letters elsewhere in the paragraph leave NATO alone.
    const bool inOrdinaryText = ordinary || HasLower(old);
    if (letterCase == lcSentences) {
      Capitalize(text, static_cast<size_t>(start), static_cast<size_t>(end), !ordinary);
    } else if (ordinary || !inOrdinaryText) {
      Capitalize(text, static_cast<size_t>(start), static_cast<size_t>(end), true);
    }
    i = end;
  }
  return text;
}

}  // namespace

void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase) {
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      TPar& p = *doc.Pars[par];
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = std::min(par == range.End.Par ? range.End.Offset : p.Length(), p.Length());
      const std::u16string text = ConvertCase(doc, par, from, to, letterCase);
      TContent content;
      size_t at = 0;
      for (const TContentItem& item : p.Content) {
        const auto length = static_cast<size_t>(item.Length());
        item.IsText() ? content.AddText(std::u16string_view(text).substr(at, length))
                      : content.AddTag(item.Kind, item.Value);
        // Tags advance the offset too, because text has positions for them as well.
        at += length;
      }
      if (!(content == p.Content)) doc.SetParContent(par, std::move(content));
    }
  }
  doc.GetPostActions().Selection = doc.Selection;
  doc.GetPostActions().Caret = doc.Caret;
}
