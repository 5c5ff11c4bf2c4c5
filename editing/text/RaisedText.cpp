/*
 * Sets the height of text that is typed beside superscripts and subscripts. LeaveRaisedWord looks
 * at the character before the caret and puts the new text back on the baseline unless it continues
 * the raised signs. RememberRaisedFigure has to run while the range still stands in the document:
 * it keeps the format of the figure there, which LeaveRaisedWord takes up when a figure is typed
 * next.
 */
#include "editing/text/RaisedText.h"

#include <optional>

#include "document/view/CaretFormat.h"
#include "editing/undo/Memory.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

namespace {

bool IsFigure(char16_t c) { return (c >= u'0' && c <= u'9') || c == u'+' || c == u'-' || c == u'\u2212'; }

// "10²" with another digit, "2e" with an "r".
bool GoesOn(char16_t before, char16_t next) {
  // Where one side is a figure, the other has to be one too: an "e" behind "m²" does not go on.
  if (IsFigure(before) || IsFigure(next)) return IsFigure(before) && IsFigure(next);
  return !IsWordSeparator(before) && !IsWordSeparator(next);
}

struct TDeletedFigure {
  TCharFormat Format;
};

// "Tarte¹" with ",3": the comma that has been typed belongs to the signs, too. But "45 m², 3 pièces".
bool GoesOnWithSigns(TPar& par, int32_t offset, char16_t next) {
  constexpr int32_t shortestWord = 3;
  const auto isSign = [&](int32_t at) {
    return at >= 0 && par.GetPlainFormat(at + 1)[cpVertPos] == vpSuperscript &&
           (IsFigure(par.GetChar(at)) || par.GetChar(at) == u',');
  };
  // In "Tarte¹," with the caret at 7, the comma is at 6 and the sign at 5; the walk back stops at
  // 4 and counts five letters. "m²," has one letter, fewer than three, so its comma stays on the
  // baseline.
  if (!IsFigure(next) || par.GetChar(offset - 1) != u',' || !isSign(offset - 2)) return false;
  int32_t word = offset - 2;
  while (isSign(word)) word--;
  int32_t letters = 0;
  while (word - letters >= 0 && IsCharAlphaW(par.GetChar(word - letters))) letters++;
  return letters >= shortestWord;
}

}  // namespace

void RememberRaisedFigure(TDocEditing& doc, const TFragment& range) {
  TPar& par = *doc.Pars[range.Start.Par];
  const int32_t last = range.End.Offset - 1;
  if (range.Start.Par != range.End.Par || last < range.Start.Offset || !IsFigure(par.GetChar(last))) return;
  // A character's format is asked for by the place behind it, hence last + 1.
  const TCharFormat format = par.GetPlainFormat(last + 1);
  const bool allRaised = par.GetPlainFormat(range.Start.Offset + 1)[cpVertPos] == format[cpVertPos];
  if (format[cpVertPos] != vpBaseline && allRaised) Remember(doc, TDeletedFigure{format});
}

void LeaveRaisedWord(TDocEditing& doc, std::u16string_view text, TCharFormat& format) {
  if (text.empty() || HasNextFormat(doc) || TypingTool.Kind != ttNone) return;
  TPar& par = *doc.Pars[doc.Caret.Par];
  const int32_t offset = doc.Caret.Offset, mark = par.Length() - 1;
  const auto formatOf = [&](int32_t at) { return par.GetPlainFormat(at + 1); };
  // At the start of a paragraph nothing stands before the caret, so the first character gives the
  // level.
  const int32_t level = formatOf(std::max(0, offset - 1))[cpVertPos];
  // When "m²" has lost its "²", a plain "m" stands before the caret, so a letter on the baseline
  // qualifies as well as a raised sign.
  if (IsFigure(text[0]) && offset > 0 && (level != vpBaseline || !IsWordSeparator(par.GetChar(offset - 1)))) {
    if (const std::optional<TDeletedFigure> deleted = Recall<TDeletedFigure>(doc)) {
      format = deleted->Format;
      return;
    }
  }
  if (level == vpBaseline) {
    if (offset > 1 && GoesOnWithSigns(par, offset, text[0])) {
      doc.FormatFont(MakeParFragment(doc.Caret.Par, offset - 1, offset), {{cpVertPos, vpSuperscript}});
      format[cpVertPos] = vpSuperscript;
      return;
    }
    // Of a fraction that lost its lower figure, only the slash is slanted.
    if (offset > 1 && par.GetChar(offset - 1) == u'/' && formatOf(offset - 2)[cpVertPos] == vpSuperscript)
      format[cpItalic] = formatOf(offset - 2)[cpItalic];
    return;
  }
  // Unset stands for a mixture of levels; the paragraph's mark is left out of the question.
  if (doc.GetCommonCharFormat(MakeParFragment(doc.Caret.Par, 0, mark))[cpVertPos] != Unset) return;  // all is raised
  if (offset > 0) {
    const bool inside = offset < mark && formatOf(offset)[cpVertPos] == level;
    if (inside || GoesOn(par.GetChar(offset - 1), text[0])) return;
    // The blank before the word tells whether the raising began in an earlier word.
    int32_t blank = offset - 1;
    while (blank >= 0 && !BlankOrTabChars.Contains(par.GetChar(blank))) blank--;
    if (blank >= 0 && formatOf(blank)[cpVertPos] == level) return;  // several words are raised
  }
  format[cpVertPos] = vpBaseline;
}
