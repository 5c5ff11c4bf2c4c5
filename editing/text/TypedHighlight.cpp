#include "editing/text/TypedHighlight.h"

#include "document/view/DocView.h"
#include "editing/undo/Memory.h"

namespace {

struct THighlightTyped {
  int32_t Color;
};

}  // namespace

void RememberHighlight(TDocEditing& doc) {
  const int32_t color = doc.Pars[doc.Caret.Par]->GetPlainFormat(doc.Caret.Offset)[cpHighlight];
  if (doc.Caret.Offset > 0 && color != AutoColor) Remember(doc, THighlightTyped{color});
}

bool GoOnWithHighlight(TDocEditing& doc) {
  constexpr int mostCorrections = 3;  // of what has just been typed
  if (TypingTool.Kind != ttNone) return false;
  TDocPos caret = doc.Caret;
  for (int i = doc.UndoIndex; i >= 0 && i >= doc.UndoIndex - mostCorrections; i--) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    if (step.CaretAfter != caret || caret.Par != doc.Caret.Par) return false;
    if (const std::optional<THighlightTyped> typed = RecallFrom<THighlightTyped>(step)) {
      doc.InsertFormat[cpHighlight] = typed->Color;
      return true;
    }
    caret = step.CaretBefore;
  }
  return false;
}
