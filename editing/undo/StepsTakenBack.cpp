/*
 * Takes back a run of history steps inside one new step, and finds where the caret goes
 * afterwards. TakeStepsBack must be called while the steps still end at UndoIndex, as both the run
 * and its first operation are counted from there.
 */
#include "editing/undo/StepsTakenBack.h"

#include <ranges>

#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "foundation/core/Progress.h"

TStepsTakenBack::TStepsTakenBack(TDocEditing& doc, int count) : TSubOperation(doc) {
  // With UndoIndex 7 and count 3 this gathers steps 5, 6 and 7, oldest first.
  for (int i = doc.UndoIndex - count + 1; i <= doc.UndoIndex; i++) {
    steps_.push_back(doc.UndoSteps[static_cast<size_t>(i)].get());
  }
}

void TStepsTakenBack::Undo() {
  const TProgressWatch unseen;  // nobody stops it halfway
  for (const TOperation* operation : steps_) {
    for (const auto& step : operation->Steps) step->Redo();
  }
}

// Newest first, since each step expects the state that it left behind; Undo goes the opposite way.
void TStepsTakenBack::Redo() {
  const TProgressWatch unseen;
  for (const TOperation* operation : std::views::reverse(steps_)) {
    for (const auto& step : std::views::reverse(operation->Steps)) step->Undo();
  }
}

// As after any paste: behind the text, but for single cells, behind that of the first.
static TDocPos FindCaretForPasted(TDocEditing& doc, const TOperation& cut) {
  const TCompoundFragment& text = cut.SelectionBefore;
  if (text.IsCaretOnly()) return cut.CaretBefore;
  const TDocPos start = text[0].Start, end = text.Last().End;
  if (IsCellBlockSelection(doc, text) && end.Par < doc.GetTable(start.Par).Last)
    return {start.Par, doc.GetParLength(start.Par) - 1};
  if (end.Offset < doc.GetParLength(end.Par)) return end;
  // The cut reached past the text of its last paragraph: the caret goes to the next one, or stays
  // before the end if the story has none.
  return end.Par < GetCaretStoryRange(doc).End.Par ? TDocPos{end.Par + 1, 0} : TDocPos{end.Par, end.Offset - 1};
}

void TDocActions::TakeStepsBack(int count) {
  const TOperation& first = *doc_.UndoSteps[static_cast<size_t>(doc_.UndoIndex - count + 1)];
  Run(daPaste, [&] {
    doc_.Commit(std::make_unique<TStepsTakenBack>(doc_, count));
    doc_.Selection.Reset();
    doc_.GetPostActions().Selection = doc_.Selection;
    doc_.GetPostActions().Caret = doc_.Caret = FindCaretForPasted(doc_, first);
  });
}
