/*
 * Carries a highlight on to newly typed text by looking for a note in the history.
 * RememberHighlight leaves it there; GoOnWithHighlight follows the caret back from step to step
 * until it finds one.
 */
#include "editing/text/TypedHighlight.h"

#include <algorithm>

#include "document/view/DocView.h"
#include "editing/undo/Memory.h"

namespace {

struct THighlightTyped {};

int32_t HighlightBefore(TDocEditing& doc) {
  return doc.Caret.Offset == 0 ? AutoColor : doc.Pars[doc.Caret.Par]->GetPlainFormat(doc.Caret.Offset)[cpHighlight];
}

}  // namespace

void RememberHighlight(TDocEditing& doc) {
  if (HighlightBefore(doc) != AutoColor) Remember(doc, THighlightTyped());
}

bool GoOnWithHighlight(TDocEditing& doc, TCharFormat& format) {
  constexpr int mostCorrections = 40;  // of what has just been typed, by hand or automatic
  const int32_t color = HighlightBefore(doc);
  const bool ended = doc.GetCaretCharFormat()[cpHighlight] == AutoColor;  // by the user
  if (color == AutoColor || ended || TypingTool.Kind != ttNone) return false;
  TDocPos caret = doc.Caret;
  for (int i = doc.UndoIndex; i >= 0 && i >= doc.UndoIndex - mostCorrections; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    // A step that left the caret elsewhere breaks the chain, unless the caret is among its
    // PlacesAfter.
    if (step.CaretAfter != caret && std::ranges::count(step.PlacesAfter, caret) == 0) return false;
    if (RecallFrom<THighlightTyped>(step)) {
      format[cpHighlight] = color;
      return true;
    }
    caret = step.CaretBefore;
  }
  return false;
}
