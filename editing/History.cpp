// The history of steps: recording, undoing, redoing.
#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/core/Host.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"

// --- One step

TOperation::TOperation(TDocEditing& doc, int kind) : Doc(doc), Kind(static_cast<uint8_t>(kind)) {
  // One counter serves all documents, so an id names a step without its document.
  static int32_t lastId = 0;
  Id = ++lastId;
  SelectionBefore = doc.Selection;
  CaretBefore = doc.Caret;
}

TOperation::~TOperation() {
  // Partners point at each other; clearing the other side keeps ReplayPartner from following a
  // pointer to a destroyed step.
  if (Partner) Partner->Partner = nullptr;
}

namespace {

// Shows progress for long steps only. The destructor closes the display, however the replay is
// left.
class TReplayProgress {
 public:
  TReplayProgress(const TOperation& step, std::u16string_view verb) : shown_(step.IsLong()) {
    if (!shown_) return;
    const std::u16string name = Utf8ToWide(UndoNames[step.Kind]);
    Host().BeginProgress(static_cast<int64_t>(step.Steps.size()), std::u16string(verb) + u" de " + name + u" ...");
  }
  ~TReplayProgress() {
    if (shown_) Host().EndProgress(false);
  }
  void Set(size_t done) {
    if (shown_) Host().SetProgress(static_cast<int64_t>(done));
  }

 private:
  bool shown_;
};

// The step of another document that belongs to this one goes with it.
void ReplayPartner(TOperation& step, bool undo) {
  // The flag is set on the other document while it replays its half, so that its own call here
  // returns at once and the two don't call each other for ever.
  if (!step.Partner || step.Doc.StateFlags[sfPartnerStep]) return;
  TDocEditing& other = step.Partner->Doc;
  // The partner is replayed only if it is the very next step the other document would undo or
  // redo. If that document has been edited since, its step stays as it is.
  const int place = undo ? other.UndoIndex : other.UndoIndex + 1;
  if (place < 0 || place >= static_cast<int>(other.UndoSteps.size())) return;
  if (other.UndoSteps[static_cast<size_t>(place)].get() != step.Partner) return;
  const TFlagScope partner(other, {sfPartnerStep});
  undo ? other.Undo() : other.Redo();
}

}  // namespace

void TOperation::Undo() {
  TReplayProgress progress(*this, u"Annulation");
  // Backwards, as each sub-step expects the text that it left behind itself.
  for (size_t i = Steps.size(); i-- > 0;) {
    Doc.GetPostActions().ScrollX = TPostActions::None;
    Steps[i]->Undo();
    progress.Set(Steps.size() - i);
  }
  // Set after the loop, so that these win over any caret or selection the sub-steps asked for.
  Doc.GetPostActions().Selection = SelectionBefore;
  Doc.GetPostActions().Caret = CaretBefore;
  ReplayPartner(*this, true);
}

void TOperation::Redo() {
  TReplayProgress progress(*this, u"Rétablissement");
  for (size_t i = 0; i < Steps.size(); i++) {
    Doc.GetPostActions().ScrollX = TPostActions::None;
    Steps[i]->Redo();
    progress.Set(i);
  }
  Doc.GetPostActions().Selection = SelectionAfter;
  Doc.GetPostActions().Caret = CaretAfter;
  ReplayPartner(*this, false);
}

// Takes back a step that is not to enter the history. Its sub-steps are thrown away as they are
// undone, and the selection and caret are set directly, not through the post actions.
void TOperation::RollBack() {
  while (!Steps.empty()) {
    Steps.back()->Undo();
    Steps.pop_back();
  }
  Doc.Selection = SelectionBefore;
  Doc.Caret = CaretBefore;
}

// --- Recording

std::unique_ptr<TOperation> TDocEditing::BeginOperation(int kind) {
  // The caller owns the step; openSteps_ holds a plain pointer to it, and Commit adds to the one
  // opened last.
  auto step = std::make_unique<TOperation>(*this, kind);
  openSteps_.push_back(step.get());
  return step;
}

void TDocEditing::Commit(std::unique_ptr<TSubOperation> step) {
  // Redo also makes the change the first time. When nothing is recorded the sub-step is dropped
  // afterwards: the change stays but cannot be undone.
  step->Redo();
  if (IsRecording()) openSteps_.back()->Steps.push_back(std::move(step));
}

// Keeps the first `from` steps. Markers beyond UndoIndex point at states that can no longer be
// reached, so they are cleared; this relies on UndoIndex not having moved on yet.
void TDocEditing::DropRedo(int from) {
  for (int* marker : {&SavedStep, &RecoveryStep, &BackupStep}) {
    if (*marker > UndoIndex) *marker = NoStep;
  }
  UndoSteps.resize(std::min(UndoSteps.size(), static_cast<size_t>(from)));
}

void TDocEditing::CommitOperation(std::unique_ptr<TOperation> step) {
  // A step that changed nothing leaves the redo steps alone.
  if (step->Steps.empty()) return;
  SetModified(true);
  step->SelectionAfter = Selection;
  step->CaretAfter = Caret;
  if (!StateFlags[sfNoCaretScroll]) step->Flags |= ofScrolled;
  // With five steps and UndoIndex 2, steps 3 and 4 are dropped and the new one becomes step 3.
  DropRedo(UndoIndex + 1);
  UndoIndex++;
  UndoSteps.push_back(std::move(step));
  StateFlags.set(sfChangedSinceRecovery);
  StateFlags.reset(sfFreshDocument);
  Host().RequestUIUpdate();
}

int TDocEditing::CountOperationsAfter(int32_t id) const {
  const auto found = std::find_if(UndoSteps.begin(), UndoSteps.end(), [&](const auto& step) { return step->Id == id; });
  // For steps with the ids 7, 8 and 9, id 7 gives 2 and id 9 gives 0; an id that is not in the
  // list gives 3, the count of all.
  return static_cast<int>(found == UndoSteps.end() ? UndoSteps.size() : UndoSteps.end() - found - 1);
}

void TDocEditing::ClearUndo() {
  // A marker among the redo steps moves down with its step: with UndoIndex 2, marker 4 becomes 1.
  for (int* marker : {&SavedStep, &RecoveryStep, &BackupStep}) {
    *marker = *marker > UndoIndex ? *marker - UndoIndex - 1 : NoStep;
  }
  UndoSteps.erase(UndoSteps.begin(), UndoSteps.begin() + (UndoIndex + 1));
  UndoIndex = -1;
  Host().RequestUIUpdate();
}

void TDocEditing::ClearRedo() {
  DropRedo(UndoIndex + 1);
  Host().RequestUIUpdate();
}

// --- Undoing and redoing

namespace {

// Letters typed one after the other are undone as a word, with the space behind it or before it. The one replayed first
// is `from`, the next candidate `to`; a trailing space may come along only at the very beginning of an undo.
bool BelongToOneWord(const TOperation& from, const TOperation& to, int replayed, int breaks) {
  if (!(EditOptions.Flags & eoUndoWords) || from.KeyboardDeletion != to.KeyboardDeletion) return false;
  const TDocPos &a = from.CaretAfter, &b = to.CaretAfter;
  if (a.Par != b.Par || std::abs(a.Offset - b.Offset) > 1) return false;
  // Undoing "x abc" takes c, b, a and then the space, as no break has been met yet, and stops
  // before x. Undoing "x abc " takes the last space first, then the word, and stops at the space
  // before it.
  const bool firstBreak = replayed == 1 && breaks == 1;
  if (from.Flags & ofWordChar && to.Flags & ofWordChar) return true;
  if (from.Flags & ofWordBreak && to.Flags & ofWordChar) return firstBreak;
  if (from.Flags & ofWordChar && to.Flags & ofWordBreak) return breaks == 0;
  return false;
}

}  // namespace

void TDocEditing::FinishReplay(const TOperation* last, bool refresh, bool typing) {
  StateFlags.set(sfTypingScroll, typing);
  if (refresh) {
    // An edit made without scrolling to the caret is replayed without it too.
    if (last && !(last->Flags & ofScrolled)) {
      const TFlagScope still(*this, {sfNoCaretScroll});
      AfterEdit();
    } else {
      AfterEdit();
    }
  }
  StateFlags.reset(sfUndoing);
  StateFlags.reset(sfUndoRedo);
  StateFlags.reset(sfTypingScroll);
  // Back at the saved step the document counts as unmodified; on either side of it, it counts as
  // modified.
  if (refresh) SetModified(UndoIndex != SavedStep);
  if (refresh) Host().RequestUIUpdate();
  StateFlags.set(sfChangedSinceRecovery, UndoIndex != RecoveryStep);
  StateFlags.reset(sfFreshDocument);
  EditedText();
}

// With `refresh` false, AfterEdit, the modified state and the update of the interface are left to
// the caller.
void TDocEditing::Undo(bool refresh) {
  StateFlags.set(sfUndoing);
  StateFlags.set(sfUndoRedo);
  const TOperation* last = nullptr;
  int replayed = 0, breaks = 0;
  while (UndoIndex >= 0) {
    TOperation& step = *UndoSteps[static_cast<size_t>(UndoIndex)];
    StateFlags.reset(sfKeepShapeSelection);
    step.Undo();
    UndoIndex--;
    last = &step;
    replayed++;
    if (step.Flags & ofWordBreak) breaks++;
    if (UndoIndex < 0) break;
    const TOperation& next = *UndoSteps[static_cast<size_t>(UndoIndex)];
    // ofChained ties a step to the one before it, so undo asks the step just undone, while Redo
    // asks the one that comes next.
    if (!BelongToOneWord(step, next, replayed, breaks) && !(step.Flags & ofChained)) break;
  }
  // Typing means that a single letter or break was replayed, not a whole word.
  FinishReplay(last, refresh, replayed == 1 && last->Flags & (ofWordChar | ofWordBreak));
}

void TDocEditing::Redo() {
  StateFlags.set(sfUndoRedo);
  const TOperation* last = nullptr;
  int replayed = 0, breaks = 0;
  while (CanRedo()) {
    TOperation& step = *UndoSteps[static_cast<size_t>(UndoIndex) + 1];
    StateFlags.reset(sfKeepShapeSelection);
    step.Redo();
    UndoIndex++;
    last = &step;
    replayed++;
    if (step.Flags & ofWordBreak) breaks++;
    if (!CanRedo()) break;
    const TOperation& next = *UndoSteps[static_cast<size_t>(UndoIndex) + 1];
    if (!BelongToOneWord(step, next, replayed, breaks) && !(next.Flags & ofChained)) break;
  }
  FinishReplay(last, true, replayed == 1 && last->Flags & (ofWordChar | ofWordBreak));
}

// Word grouping and chains don't matter here, as everything is undone down to the first step.
void TDocEditing::UndoAll() {
  StateFlags.set(sfUndoing);
  StateFlags.set(sfUndoRedo);
  const TOperation* last = nullptr;
  for (; UndoIndex >= 0; UndoIndex--) {
    last = UndoSteps[static_cast<size_t>(UndoIndex)].get();
    UndoSteps[static_cast<size_t>(UndoIndex)]->Undo();
  }
  FinishReplay(last, true, false);
}

void TDocEditing::RedoAll() {
  StateFlags.set(sfUndoRedo);
  const TOperation* last = nullptr;
  while (CanRedo()) {
    last = UndoSteps[static_cast<size_t>(++UndoIndex)].get();
    UndoSteps[static_cast<size_t>(UndoIndex)]->Redo();
  }
  FinishReplay(last, true, false);
}
