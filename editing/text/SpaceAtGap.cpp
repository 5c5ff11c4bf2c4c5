/*
 * Gives back the space that a deletion between two words took along, once a single character is
 * typed in the gap. The deletion leaves a note in the history through Remember; it is found again
 * as long as the caret stands where that step left it. TSpaceAtGap reads the notes and the
 * neighbouring characters before the text goes in, and decides there; TextIsTyped then carries it
 * out, with the caret behind the new character, and leaves notes of its own for the next key.
 */
#include "editing/text/SpaceAtGap.h"

#include <algorithm>
#include <string>

#include "editing/undo/Memory.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

namespace {

struct TWordGone {
  char16_t Space;  // that was behind it
};
struct TSpaceBack {};
struct TLastWordGone {
  TCharFormat Look;  // of the space in front of it
};
struct TLetterTyped {};  // in its place

// Since then nothing but letters was typed, one behind the other.
bool IsSpaceOfTypedWord(const TDocEditing& doc) {
  constexpr int longestWord = 40;
  TDocPos caret = doc.Caret;
  // Each step must have left the caret where the next one found it; a caret moved in between
  // breaks the chain, and the answer is false. After 40 steps it gives up.
  for (int i = doc.UndoIndex; i >= 0 && i > doc.UndoIndex - longestWord; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    if (step.CaretAfter != caret) return false;
    if (RecallFrom<TSpaceBack>(step)) return true;
    caret = step.CaretBefore;
  }
  return false;
}

}  // namespace

void RememberSpaceBehind(TDocEditing& doc, const TFragment& range) {
  const auto& [start, end] = range;
  if (start.Par != end.Par || start.Offset == end.Offset) return;
  const TPar& par = *doc.Pars[start.Par];
  // The character behind the range is asked first, then the last one inside it: the word may have
  // been selected with its space.
  for (const char16_t c : {par.GetChar(end.Offset), par.GetChar(end.Offset - 1)}) {
    if (BlankChars.Contains(c)) return Remember(doc, TWordGone{c});
  }
}

void RememberSpaceBefore(TDocEditing& doc, const TCharFormat& look) { Remember(doc, TLastWordGone{look}); }

// Without a note the empty TWordGone() gives 0, which callers take as no space.
char16_t GetOwedSpace(const TDocEditing& doc) { return Recall<TWordGone>(doc).value_or(TWordGone()).Space; }

void OweSpace(TDocEditing& doc, char16_t space) {
  if (space) Remember(doc, TWordGone{space});
}

bool IsWordGone(const TDocEditing& doc) { return GetOwedSpace(doc) || Recall<TLastWordGone>(doc); }

void TakeLookOfSpaceBefore(TDocEditing& doc, TCharFormat& format) {
  if (const std::optional<TLastWordGone> gone = Recall<TLastWordGone>(doc)) {
    format = gone->Look;
    doc.AdaptTypedLanguage(format);
  }
}

TSpaceAtGap::TSpaceAtGap(TDocEditing& doc, std::u16string_view text) : doc_(doc) {
  if (text.size() != 1 || doc.Caret.Offset >= doc.GetParLength(doc.Caret.Par)) return;
  const TPar& par = *doc.Pars[doc.Caret.Par];
  const char16_t before = par.GetChar(std::max(0, doc.Caret.Offset - 1)), next = par.GetChar(doc.Caret.Offset);
  const bool lastGone = Recall<TLastWordGone>(doc).has_value();
  constexpr std::u16string_view signs = u"-–—(<+&°";
  const bool begins = IsCharAlphaNumericW(text[0]) || signs.find(text[0]) != signs.npos;
  if (begins) {
    if (next > u' ' || BlankChars.Contains(next)) owed_ = GetOwedSpace(doc);
    if (lastGone && text[0] != u'-' && !BlankChars.Contains(next)) {
      constexpr std::u16string_view endings = u"ensx";
      isFirstLetter_ = endings.find(text[0]) != endings.npos && IsCharAlphaW(before);
      isBefore_ = !isFirstLetter_;
    }
  }
  // "s'il" and "e-mail" are no endings either.
  if (IsCharAlphaNumericW(text[0]) || text[0] == u'\'' || text[0] == u'-')
    isSecondLetter_ = Recall<TLetterTyped>(doc).has_value();
  if (owed_ && BlankChars.Contains(next)) {  // this one stayed, the one in front of the word went
    isBefore_ = doc.Caret.Offset > 0 && (lastGone || (next != u' ' && IsCharAlphaNumericW(before)));
    if (!isBefore_) owed_ = 0;
  }
  comesTwice_ = (text[0] == u' ' || text[0] == u'\r') && next == u' ' && IsSpaceOfTypedWord(doc);
  if (!begins && !comesTwice_ && text[0] >= u' ') handedOn_ = GetOwedSpace(doc);
}

void TSpaceAtGap::TextIsTyped(const TCharFormat& format) {
  TDocPos caret = doc_.Caret;
  if (handedOn_) return OweSpace(doc_, handedOn_);
  if (isFirstLetter_) return Remember(doc_, TLetterTyped());
  if (isSecondLetter_) {
    // With "ami", "s" and "o" the caret is at 5: the space goes in at 3, in front of both letters,
    // and the caret moves on to 6.
    doc_.InsertText(u" ", {caret.Par, caret.Offset - 2}, format);
    caret.Offset++;
  } else if (isBefore_) {
    doc_.InsertText(u" ", {caret.Par, caret.Offset - 1}, format);
    caret.Offset++;
  } else if (owed_) {
    // The space goes in behind the caret, which stays where it is, so that the next letter still
    // joins the word.
    doc_.InsertText(std::u16string(1, owed_), caret, format);
    Remember(doc_, TSpaceBack());
  } else if (comesTwice_) {
    doc_.DeleteText(MakeCharFragment(caret.Par, caret.Offset));
    Remember(doc_, TWordGone{u' '});  // another word may follow
  } else {
    return;
  }
  doc_.Caret = doc_.GetPostActions().Caret = caret;
}
