// The history of steps: recording, undoing, redoing.
#include <algorithm>

#include "document/layout/ResultPlaces.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "editing/DocEditing.h"
#include "editing/places/CollapsedText.h"
#include "editing/places/RecentPlaces.h"
#include "editing/undo/StepsTakenBack.h"
#include "editing/undo/TextSteps.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/Mistakes.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"

// --- One step

// When numbers are selected, only the caret is kept: their text must not come back as selected.
static TCompoundFragment SelectionToKeep(const TDocEditing& doc) {
  return doc.StateFlags[sfListNumberSelection] ? TCompoundFragment() : doc.Selection;
}

// Ids count up over all documents and begin with 1, so 0 stands for no step. Selection, caret and
// shapes are taken here, so the step has to be made before the change that it records.
TOperation::TOperation(TDocEditing& doc, TUndoKind kind) : Doc(doc), Kind(kind) {
  static int32_t lastId = 0;
  Id = ++lastId;
  SelectionBefore = SelectionToKeep(doc);
  CaretBefore = doc.Caret;
  ShapesBefore.assign(doc.SelectedShapes.begin(), doc.SelectedShapes.end());
}

TOperation::~TOperation() {
  // The partner lives in the history of another document and may stay longer; its pointer back
  // must not outlive this step.
  if (Partner) Partner->Partner = nullptr;
}

namespace {

// Stopped in the middle, it puts back what it has exchanged.
void Exchange(TOperation& operation, bool undo) {
  std::vector<std::unique_ptr<TSubOperation>>& steps = operation.Steps;
  const auto exchange = [&](size_t done, bool back) {
    // Undoing goes from the last to the first: of three, 2, 1, 0. With back set the same index is
    // taken, but the exchange goes the other way.
    TSubOperation& step = *steps[undo ? steps.size() - 1 - done : done];
    operation.Doc.GetPostActions().ScrollX = TPostActions::None;
    operation.Doc.StateFlags.set(sfUndoing, undo != back);
    if (undo != back)
      step.Undo();
    else
      step.Redo();
  };
  std::optional<TProgressScope> progress;
  if (operation.IsLong()) {
    const std::u16string verb = undo ? u"Annulation : " : u"Rétablissement : ";
    progress.emplace(std::ssize(steps), verb + Utf8ToWide(UndoName(operation.Kind)) + u" ...");
  }
  // Declared outside of the try block, because the handler needs the count: stopped when two are
  // done, it puts back the second, then the first. One that threw itself isn't counted.
  size_t done = 0;
  try {
    for (; done < steps.size(); done++) {
      if (progress) ReportProgress(static_cast<int64_t>(done));
      exchange(done, false);
    }
  } catch (const EStopped&) {
    while (done-- > 0) exchange(done, true);
    throw;
  }
}

// The step of another document that belongs to this one goes with it.
void ReplayPartner(TOperation& step, bool undo) {
  // sfPartnerStep is set while the other document replays, so its step doesn't call this one again
  // without end.
  if (!step.Partner || step.Doc.StateFlags[sfPartnerStep]) return;
  // Redoing takes the partner along only if both were undone together; the mark is used up by
  // asking.
  const bool wereTogether = std::exchange(step.UndoneTogether, false);
  if (!undo && !wereTogether) return;
  TDocEditing& other = step.Partner->Doc;
  const TProgressWatch unseen;  // nobody stops it: both go, or none
  const int place = undo ? other.UndoIndex : other.UndoIndex + 1;
  if (place < 0 || place >= static_cast<int>(other.UndoSteps.size())) return;
  // The partner goes along only when it is next in line there. If the other document has been
  // edited since, this step goes alone.
  if (other.UndoSteps[static_cast<size_t>(place)].get() != step.Partner) return;
  {
    const TFlagScope partner(other, {sfPartnerStep});
    if (undo)
      other.Undo();
    else
      other.Redo();
  }
  step.UndoneTogether = step.Partner->UndoneTogether = undo;
  if (const TDocEditing* shown = undo ? step.ActivateOnUndo : step.ActivateOnRedo)
    Host().ActivateDocument(shown->FileName);
}

void ShowAgain(TDocEditing& doc, const TCompoundFragment& selection, const TDocPos& caret,
               const std::vector<TShape*>& shapes) {
  doc.Selection = doc.GetPostActions().Selection = selection;
  doc.Caret = doc.GetPostActions().Caret = caret;
  doc.SelectedShapes.Clear();
  for (TShape* shape : shapes) doc.SelectedShapes.Add(shape);
  doc.StateFlags.set(sfKeepShapeSelection, !shapes.empty());
}

void AskToShow(TDocEditing& doc, int par, POINT point) {
  TPostActions& asked = doc.GetPostActions();
  asked.ScrollPar = par;
  asked.ScrollOffset = 0;
  asked.ScrollX = point.x;
  asked.ScrollY = point.y;
}

// The first and the last part of a step in a header. Its text comes back with the results of the page that showed it
// last, and they may be longer than those among which the caret stood.
class TPlacesStep : public TSubOperation {
 public:
  TPlacesStep(TOperation& step, bool after)
      : TSubOperation(step.Doc),
        after_(after),
        caret_(after ? step.CaretAfter : step.CaretBefore),
        selection_(after ? step.SelectionAfter : step.SelectionBefore),
        results_(step.Doc) {
    // Made when the action is over: the places after it can be noted at once, those before it only
    // when an undo has brought that text back.
    if (after) Note();
  }
  // Being the first of the steps, the one for the places before is undone last, when the old text
  // is there again; the other one is last and so redone last. Both write through references into
  // the operation, whose caret and selection ShowAgain then uses.
  void Undo() override {
    if (!after_) Follow();
  }
  void Redo() override {
    if (after_) Follow();
  }

 private:
  void Follow() {
    caret_ = results_.Now(caret_);
    for (TFragment& range : selection_) range = {results_.Now(range.Start), results_.Now(range.End)};
    Note();
  }
  void Note() {
    results_ = TResultPlaces(Doc);
    const TFragment range = selection_.IsCaretOnly() ? TFragment{caret_, caret_} : selection_.GetBounds();
    results_.Note({{range.Start.Par, 0}, range.End});
  }

  const bool after_;
  TDocPos& caret_;
  TCompoundFragment& selection_;
  TResultPlaces results_;
};

}  // namespace

bool TOperation::IsMarkOnly() const { return Kind == ukProtect || Kind == ukFastNavigation; }

void TOperation::Undo() {
  // This may throw when it is stopped; then nothing below has happened yet, and the caret, the
  // edit places and the partner are as they were.
  Exchange(*this, true);
  if (Flags & ofEditPlace) ForgetEditPlaces(Doc, CaretAfter);
  if (Flags & ofEditPlace) RecordEditPlace(Doc, CaretBefore);
  ShowAgain(Doc, SelectionBefore, CaretBefore, ShapesBefore);
  if (Kind != ukAutocorrect) DropNextFormat();
  if (Dragged) AskToShow(Doc, Dragged->Par, Dragged->From);
  ReplayPartner(*this, true);
}

void TOperation::Redo() {
  Exchange(*this, false);
  if (Flags & ofEditPlace) ForgetEditPlaces(Doc, CaretBefore);
  if (Flags & ofEditPlace) RecordEditPlace(Doc, CaretAfter);
  ShowAgain(Doc, SelectionAfter, CaretAfter, ShapesAfter);
  if (Dragged) AskToShow(Doc, Dragged->Par, Dragged->To);
  ReplayPartner(*this, false);
}

void TOperation::RollBack(size_t kept) {
  const TFlagScope undoing(Doc, {sfUndoing, sfUndoRedo});
  // Undone from the last one on, until kept of them are left; what was recorded before stays in
  // the step.
  for (; Steps.size() > kept; Steps.pop_back()) Steps.back()->Undo();
}

// Half an action is worse than none. What it left open is closed; marks is how many deletions were under way before it.
void TDocEditing::TakeBack(TOperation& step, size_t marks) {
  // Steps opened inside this one are dropped from the list with it, since they stand behind it.
  openSteps_.erase(std::find(openSteps_.begin(), openSteps_.end(), &step), openSteps_.end());
  pendingMarks_.resize(marks);
  if (openSteps_.empty()) orphanedNotes_.clear();
  step.RollBack();
  if (openSteps_.empty()) DetachLooseObjects(*this);
  ShowAgain(*this, step.SelectionBefore, step.CaretBefore, step.ShapesBefore);
  PostActions.RepaintRange = {};
  AfterEdit();
}

// --- Recording

std::unique_ptr<TOperation> TDocEditing::BeginOperation(TUndoKind kind) {
  auto step = std::make_unique<TOperation>(*this, kind);
  // The caller owns the step; the list holds a bare pointer, the innermost at the end, where
  // Commit adds its changes.
  openSteps_.push_back(step.get());
  return step;
}

// A change that belongs to no action becomes one. Several that follow each other are undone together.
static void CommitAlone(TDocEditing& doc, std::unique_ptr<TSubOperation> change) {
  static int32_t last = 0;
  if (OnMistake) OnMistake("A document was changed outside of any action.");
  auto step = std::make_unique<TOperation>(doc, ukCommand);
  // Three in a row: the second and the third are chained, so one undo takes back all three.
  // Another step in between has another Id and ends the chain.
  if (doc.CanUndo() && doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Id == last) step->Flags |= ofChained;
  last = step->Id;
  change->Redo();
  step->Steps.push_back(std::move(change));
  doc.CommitOperation(std::move(step));
}

void TDocEditing::Commit(std::unique_ptr<TSubOperation> step) {
  if (openSteps_.empty() && HasWindow() && !StateFlags[sfUndoRedo]) return CommitAlone(*this, std::move(step));
  // The change is made here, by Redo, so it must not have been made before. Where nothing is
  // recorded, it is dropped afterwards and can't be undone.
  step->Redo();
  if (IsRecording()) openSteps_.back()->Steps.push_back(std::move(step));
}

void TDocEditing::DropRedo() {
  for (int* marker : {&SavedStep, &RecoveryStep, &BackupStep}) {
    // These are indices into UndoSteps. With UndoIndex 4 a SavedStep of 6 becomes NoStep, as that
    // state can't be reached any more.
    if (*marker > UndoIndex) *marker = NoStep;
  }
  UndoSteps.resize(static_cast<size_t>(UndoIndex + 1));
  FreeDetached(true);
}

void TDocEditing::CommitOperation(std::unique_ptr<TOperation> step) {
  // An action that changed nothing leaves the steps to redo and the modified flag alone.
  if (step->Steps.empty()) return;
  SetModified(true);
  step->SelectionAfter = SelectionToKeep(*this);
  step->CaretAfter = Caret;
  step->ShapesAfter.assign(SelectedShapes.begin(), SelectedShapes.end());
  if (EditedField) {
    // Placed at both ends, after caret and selection have been set above, which the second one
    // reads at once.
    step->Steps.insert(step->Steps.begin(), std::make_unique<TPlacesStep>(*step, false));
    step->Steps.push_back(std::make_unique<TPlacesStep>(*step, true));
  }
  if (!StateFlags[sfNoCaretScroll]) step->Flags |= ofScrolled;
  // Has to come before UndoIndex moves on: it cuts behind UndoIndex, and would otherwise spare one
  // undone step.
  DropRedo();
  UndoIndex++;
  UndoSteps.push_back(std::move(step));
  StateFlags.set(sfChangedSinceRecovery);
  StateFlags.reset(sfFreshDocument);
  Host().RequestUIUpdate();
}

int TDocEditing::CountOperationsAfter(int32_t id) const {
  // Undone steps count, too. Of five, the one at index 1 has three behind it; an unknown id gives
  // all five.
  const auto found = std::find_if(UndoSteps.begin(), UndoSteps.end(), [&](const auto& step) { return step->Id == id; });
  return static_cast<int>(found == UndoSteps.end() ? UndoSteps.size() : UndoSteps.end() - found - 1);
}

void TDocEditing::ClearUndo() {
  const auto takesBack = [](const auto& step) { return dynamic_cast<const TStepsTakenBack*>(step.get()) != nullptr; };
  // Steps to redo outlive this, except when one of them holds steps taken back: then they go
  // first, and the second call finds none.
  for (size_t i = static_cast<size_t>(UndoIndex + 1); i < UndoSteps.size(); i++) {
    if (std::ranges::any_of(UndoSteps[i]->Steps, takesBack)) return DropRedo(), ClearUndo();  // of steps that go now
  }
  // Steps to redo move to the front: with UndoIndex 2 three are erased, and a marker at 4 becomes
  // 1.
  for (int* marker : {&SavedStep, &RecoveryStep, &BackupStep}) {
    *marker = *marker > UndoIndex ? *marker - UndoIndex - 1 : NoStep;
  }
  UndoSteps.erase(UndoSteps.begin(), UndoSteps.begin() + (UndoIndex + 1));
  UndoIndex = -1;
  FreeDetached(false);
  Host().RequestUIUpdate();
}

void TDocEditing::ClearRedo() {
  DropRedo();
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
  // Typed "deux mots ": an undo starts with the space, takes "mots" and stops at the space before
  // it. Without the last space it takes "mots" and the space before, then stops, as a break that
  // isn't the first step leads no further.
  const bool firstBreak = replayed == 1 && breaks == 1;
  if (from.Flags & ofWordChar && to.Flags & ofWordChar) return true;
  if (from.Flags & ofWordBreak && to.Flags & ofWordChar) return firstBreak;
  if (from.Flags & ofWordChar && to.Flags & ofWordBreak) return breaks == 0;
  return false;
}

}  // namespace

// Replays one step with those that belong to it, or all of them.
void TDocEditing::Replay(bool undo, bool all, bool refresh) {
  const auto nextStep = [&]() -> TOperation* {
    if (undo ? !CanUndo() : !CanRedo()) return nullptr;
    return UndoSteps[static_cast<size_t>(undo ? UndoIndex : UndoIndex + 1)].get();
  };
  TOperation* step = nextStep();
  if (!step) return;
  CancelPreview();
  const bool severalPlaces = !OvertypePlaces.empty();
  const TCompoundFragment selection = Selection;
  const TDocPos caret = Caret;
  const std::vector<TShape*> shapes(SelectedShapes.begin(), SelectedShapes.end());
  TCollapsedText collapsed(*this);
  const auto replay = [&](TOperation& operation, bool back) {
    if (back)
      operation.Undo();
    else
      operation.Redo();
    collapsed.Replayed(operation.OpenedHeadings, back);
  };
  BeginUnsafeChange();
  {
    const TFlagScope replaying(*this, {sfUndoRedo}, {sfUndoing, sfTypingScroll});
    std::optional<TProgressScope> progress;
    if (all) progress.emplace(std::ssize(UndoSteps), undo ? u"Annulation ..." : u"Rétablissement ...");
    int replayed = 0, breaks = 0;
    bool laidOut = false;
    try {
      for (;;) {
        if (all) ReportProgress(replayed);
        replay(*step, undo);
        UndoIndex += undo ? -1 : 1;
        replayed++;
        if (step->Flags & ofWordBreak) breaks++;
        TOperation* next = nextStep();
        if (!next) break;
        // Flags and selection that join two steps are those of the later one: when undoing, the
        // one just replayed, when redoing, the one to come.
        const TOperation& later = undo ? *step : *next;
        // What is typed over a selection begins anew, also where a word was being typed.
        const bool joins = later.SelectionBefore.IsCaretOnly() && BelongToOneWord(*step, *next, replayed, breaks);
        if (!all && !(later.Flags & ofChained) && !joins) break;
        step = next;
      }
      if (refresh) {
        const TProgressScope pages(Pars.Count(), undo ? u"Annulation ..." : u"Rétablissement ...");
        ShowWhatCame(*this);
        laidOut = LayOutEdit();
      }
    } catch (const EStopped&) {
      const TProgressWatch unseen;
      // UndoIndex stands in front of the undone steps, so it moves on before each redo, but back
      // after each undo: stopped at 3 after two undos, it redoes 4, then 5.
      for (; replayed > 0; replayed--) {
        if (undo) UndoIndex++;
        replay(*UndoSteps[static_cast<size_t>(UndoIndex)], !undo);
        if (!undo) UndoIndex--;
      }
      ShowAgain(*this, selection, caret, shapes);
      AfterEdit();
      EndUnsafeChange();
      throw;
    }
    StateFlags.set(sfTypingScroll, replayed == 1 && step->Flags & (ofWordChar | ofWordBreak));
    if (refresh) {
      const TFlagScope view(*this, {}, {sfNoCaretScroll});
      // Here step is the last one replayed, so its flag decides whether the view follows the
      // caret.
      StateFlags.set(sfNoCaretScroll, !(step->Flags & ofScrolled));
      if (Selection != selection) PostActions.RepaintRange = {};
      AfterEdit(laidOut);
      // Back at the step that was saved, the document counts as unmodified, whichever way it came
      // there.
      SetModified(UndoIndex != SavedStep);
      if (severalPlaces) OvertypePlaces = undo ? step->PlacesBefore : step->PlacesAfter;
      if (severalPlaces) Repaint();
    }
  }
  StateFlags.set(sfChangedSinceRecovery, UndoIndex != RecoveryStep);
  StateFlags.reset(sfFreshDocument);
  EndUnsafeChange();
}

void TDocEditing::Undo(bool refresh) { Replay(true, false, refresh); }
void TDocEditing::Redo() { Replay(false, false, true); }
void TDocEditing::UndoAll() { Replay(true, true, true); }
void TDocEditing::RedoAll() { Replay(false, true, true); }
