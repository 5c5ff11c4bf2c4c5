#include "editing/text/SpaceAtGap.h"

#include <algorithm>
#include <memory>
#include <string>

#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

enum TGapEvent { geWordGone, geSpaceBack, geLastWordGone, geLetterTyped };

class TGapStep : public TSubOperation {
 public:
  TGapStep(TDocEditing& doc, TGapEvent event, char16_t space) : TSubOperation(doc), Event(event), Space(space) {}
  void Undo() override {}  // it changes nothing itself

  const TGapEvent Event;
  const char16_t Space;
};

// The space that the event was about, if any.
char16_t Find(const TOperation& operation, TGapEvent event) {
  for (const auto& step : operation.Steps) {
    if (const auto* gap = dynamic_cast<const TGapStep*>(step.get()); gap && gap->Event == event) return gap->Space;
  }
  return 0;
}

// Since then nothing but letters was typed, one behind the other.
bool IsSpaceOfTypedWord(const TDocEditing& doc) {
  constexpr int longestWord = 40;
  TDocPos caret = doc.Caret;
  for (int i = doc.UndoIndex; i >= 0 && i > doc.UndoIndex - longestWord; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    if (step.CaretAfter != caret) return false;
    if (Find(step, geSpaceBack)) return true;
    caret = step.CaretBefore;
  }
  return false;
}

}  // namespace

void RememberSpaceBehind(TDocEditing& doc, const TFragment& range) {
  const auto& [start, end] = range;
  if (start.Par != end.Par || start.Offset == end.Offset) return;
  const TPar& par = *doc.Pars[start.Par];
  for (const char16_t c : {par.GetChar(end.Offset), par.GetChar(end.Offset - 1)}) {
    if (BlankChars.Contains(c)) return doc.Commit(std::make_unique<TGapStep>(doc, geWordGone, c));
  }
}

void RememberSpaceBefore(TDocEditing& doc) { doc.Commit(std::make_unique<TGapStep>(doc, geLastWordGone, u' ')); }

TSpaceAtGap::TSpaceAtGap(TDocEditing& doc, std::u16string_view text) : doc_(doc) {
  if (text.size() != 1 || !doc.CanUndo() || doc.Caret.Offset >= doc.GetParLength(doc.Caret.Par)) return;
  const TOperation& last = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)];
  const char16_t next = doc.Pars[doc.Caret.Par]->GetChar(doc.Caret.Offset);
  if (IsCharAlphaNumericW(text[0]) && last.CaretAfter == doc.Caret) {
    if (next > u' ' || BlankChars.Contains(next)) owed_ = Find(last, geWordGone);
    if (Find(last, geLastWordGone)) {
      isFirstLetter_ = IsLowerCaseCharW(text[0]) &&
                       IsCharAlphaW(doc.Pars[doc.Caret.Par]->GetChar(std::max(0, doc.Caret.Offset - 1)));
      isBefore_ = !isFirstLetter_;
    }
    isSecondLetter_ = Find(last, geLetterTyped);
  }
  if (owed_ && BlankChars.Contains(next)) {  // a no-break space stayed, the one in front of the word went
    const int32_t before = doc.Caret.Offset - 1;
    isBefore_ = next != u' ' && before >= 0 && IsCharAlphaNumericW(doc.Pars[doc.Caret.Par]->GetChar(before));
    if (!isBefore_) owed_ = 0;
  }
  comesTwice_ = (text[0] == u' ' || text[0] == u'\r') && next == u' ' && IsSpaceOfTypedWord(doc);
}

void TSpaceAtGap::TextIsTyped() {
  TDocPos caret = doc_.Caret;
  if (isFirstLetter_) return doc_.Commit(std::make_unique<TGapStep>(doc_, geLetterTyped, u' '));
  if (isSecondLetter_) {
    doc_.InsertText(u" ", {caret.Par, caret.Offset - 2});
    caret.Offset++;
  } else if (isBefore_) {
    doc_.InsertText(u" ", {caret.Par, caret.Offset - 1});
    caret.Offset++;
  } else if (owed_) {
    doc_.InsertText(std::u16string(1, owed_), caret);
    doc_.Commit(std::make_unique<TGapStep>(doc_, geSpaceBack, owed_));
  } else if (comesTwice_) {
    doc_.DeleteText(MakeCharFragment(caret.Par, caret.Offset));
    doc_.Commit(std::make_unique<TGapStep>(doc_, geWordGone, u' '));  // another word may follow
  } else {
    return;
  }
  doc_.Caret = doc_.GetPostActions().Caret = caret;
}
