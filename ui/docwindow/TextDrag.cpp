// Selected text is carried to another place with the mouse; with Ctrl a copy of it. When the mouse leaves the window,
// the text is offered to other windows and programs.
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/Refusals.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Copy.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/text/ShellTexts.h"
#include "platform/DragDrop.h"
#include "platform/Look.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/OutgoingDrag.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"

namespace {

// Pixels
constexpr int WindowReach = 2;  // round the window
constexpr int PaneInset = 40;   // so far in the other pane, the drag goes on there

struct TButtonWatcher : DropSource {
  // Escape is tested first, so it cancels even when the button is up already.
  DragAction QueryContinueDrag(bool escape, DWORD keys) override {
    return escape ? DragAction::Cancel : keys & MK_LBUTTON ? DragAction::Continue : DragAction::Drop;
  }
};

bool HoldsAnyOf(TDocEditing& doc, const TCompoundFragment& ranges, std::u16string_view characters) {
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const std::u16string text = doc.Pars[par]->GetText();
      // Only the first paragraph is searched from an offset. The first find is enough: if it lies
      // at or behind the range's end, so do all later ones.
      const size_t found = text.find_first_of(characters, par == range.Start.Par ? size_t(range.Start.Offset) : 0);
      if (found != text.npos && TDocPos{par, static_cast<int32_t>(found)} < range.End) return true;
    }
  }
  return false;
}

bool HoldsNoteReference(TDocEditing& doc, const TCompoundFragment& ranges) {
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    const TField& field = *doc.FieldObjects[i];
    if (field.Kind == fkNoteRef && ranges.ContainsPos(doc.GetFieldRange(field).Start)) return true;
  }
  return false;
}

// Whether the mouse is over the window or just beside it, and no other window lies between.
bool IsInFront(TDocForm& form, POINT point) {
  RECT window = form.GetClientRect();
  // Inside the window another one may cover the point, so the topmost there must be this form or a
  // child of it. In the narrow strip around it nothing more is asked.
  if (PtInRect(&window, point)) {
    const HWND own = form.ExistingHandle(), front = WindowFromPoint(form.ClientToScreen(point));
    return front == own || IsChild(own, front);
  }
  InflateRect(&window, LookPixels(WindowReach), LookPixels(WindowReach));
  return PtInRect(&window, point);
}

void Refuse(std::string_view reason) { Host().ShowMessageBox(reason, bkInformation, bbOk); }

// The two steps of a move between documents are undone and redone as one.
void DeleteMovedText(TDoc& doc, const TOutgoingDrag& drag) {
  drag.Source.Restore();
  // Without a selection to delete, the text stays and the two steps are not tied together.
  if (!doc.HasSelection()) return;
  doc.Do.Run(
      daDeleteText, [&] { DeleteMovedSelection(doc); }, ukMove);
  TDocEditing* target = drag.Target ? drag.Target->GetDoc() : nullptr;
  if (!doc.StateFlags[sfActionChanged] || !doc.CanUndo() || !target) return;
  // The target's last step must still be the insertion; otherwise the deletion would be paired
  // with some unrelated edit.
  if (target->GetLastOperationId() != drag.TargetStep || !target->CanUndo()) return;
  TOperation &deletion = *doc.UndoSteps.back(), &insertion = *target->UndoSteps.back();
  insertion.Kind = deletion.Kind;
  insertion.Partner = &deletion;
  deletion.Partner = &insertion;
  // Both steps name the same document for each direction: undoing leads to the source, redoing to
  // the target.
  insertion.ActivateOnUndo = deletion.ActivateOnUndo = &doc;
  insertion.ActivateOnRedo = deletion.ActivateOnRedo = target;
}

}  // namespace

bool GoesBetweenWords(const TDocView& source, const TCompoundFragment& ranges) {
  return EditOptions.Flags & eoWholeWords && AreWholeWords(source, ranges) && !IsSingleObjectSelected(source);
}

// A copy loses nothing where its notes and breaks are left out, except that notes take none at all.
std::string_view GetDropRefusal(TDocEditing& source, TCompoundFragment ranges, TDoc& target, int par, bool moves) {
  // The ranges are a copy, so extending them leaves the caller's selection alone while the tests
  // cover the collapsed text as well.
  source.ExtendOverFollowingCollapsed(ranges);
  const auto holdsNoteEnd = [&](const TFragment& range) { return RangeHasNoteEndMark(source, range); };
  // Only a copy into another document may include the end mark of a note.
  if ((moves || &source == &target) && std::ranges::any_of(ranges, holdsNoteEnd)) {
    return NoteEndSelected;
  }
  // The closing 0 is needed because the array is passed on as a string view, which looks for its
  // end.
  constexpr char16_t Breaks[] = {scSectionBreak, scColumnBreak, scPageBreak, 0};
  const bool breaks = HoldsAnyOf(source, ranges, Breaks), special = breaks || HoldsNoteReference(source, ranges);
  if (special && target.IsNotePar(par)) {
    return NotInNotes;
  }
  if (moves && special && target.GetStory(par) == stHeadersFooters) {
    return NotInHeaders;
  }
  if (moves && breaks && target.IsInTable(par)) return "Cette opération n'est pas possible dans des tableaux.";
  return {};
}

void TDocForm::DragText(POINT point, const THitInfo& hit) {
  if (!(EditOptions.Flags & eoDragDrop) || IsRowEndOnlySelection(Doc)) return;
  // DragText runs again and again during a drag; the exchange lets the sound play only the first
  // time.
  if (!std::exchange(dragAnnounced_, true)) InterfaceHost().PlayEventSound(esDragStarted);
  if (!IsInFront(*this, point)) return DragTextOutside();
  // Well inside the resting pane, that pane becomes live and the selection is kept. The hit
  // belongs to the view before the switch, so no drop place is taken from it.
  if (!Doc.EditedField && Split.IsInInactivePane(point, LookPixels(PaneInset))) {
    Split.SwitchPane(true);
    return StartAutoScroll();
  }
  DocFormHost().ShowStatusText(DragHints[IsKeyDown(VK_CONTROL) ? 1 : 0]);
  ShowDropPlace(hit, GoesBetweenWords(Doc, Doc.Selection));
  ShowPointer(hit);
}

void TDocForm::ShowDropPlace(const THitInfo& hit, bool betweenWords) {
  if (hit.HasPos && !IsParDimmed(Doc, hit.Pos.Par)) {
    // Where the mouse hits no text, or a dimmed paragraph, the last good place stays.
    dropPos_ = hit.Pos;
    const TFragment word = MakeFragmentFromSpan(GetWordAt(Doc, hit.Pos));
    if (betweenWords && PosInFragmentClosed(hit.Pos, word)) {
      // The nearer end of the word wins, and the far one in a tie: in a word from 10 to 16, offset
      // 12 goes to 10 and 13 to 16.
      const bool toStart = hit.Pos.Offset - word.Start.Offset < word.End.Offset - hit.Pos.Offset;
      dropPos_->Offset = (toStart ? word.Start : word.End).Offset;
    }
  }
  if (!dropPos_ && work_ == mwDropOver) dropPos_ = Doc.Caret;
  if (!dropPos_) return;
  // Must come first, as the line read from dropPos_ below has to fit the offset just chosen.
  Doc.LocatePos(*dropPos_);
  const TLine& line = *Doc.Pars[dropPos_->Par]->Lines[dropPos_->Line];
  // A line without a box can't show a mark, but the place remains chosen.
  if (!line.Box) return HideCaretMarks();
  const POINT origin = Doc.GetLineOrigin(line);
  const int x = origin.x + line.GetPixelX(std::clamp(dropPos_->Offset - line.FirstChar, 0, line.CharCount));
  const int baseline = origin.y + Doc.GetBaseline(line), ascent = Doc.MeasureToPixels(line.TextAscent);
  ShowDragMarks({.Caret = {x - Look().Line, baseline - ascent, x + Look().Line, baseline + ascent / 4}});
}

void TDocForm::DropText(std::optional<TDocPos> target, bool copies) {
  clearsOnRelease_ = false;
  CancelMouse();
  if (!target || !Doc.HasSelection()) return;
  const auto holdsTarget = [&](const TFragment& range) {
    // A copy may go right beside its source, while a move there would change nothing. With a range
    // from 5 to 9, copying to 9 inserts text, but moving to 9 only sets the caret.
    return copies ? range.Start < *target && *target < range.End : PosInFragmentClosed(*target, range);
  };
  if (std::ranges::any_of(Doc.Selection, holdsTarget)) return MoveCaretTo(*target);
  const std::string_view refusal = GetDropRefusal(Doc, Doc.Selection, Doc, target->Par, !copies);
  if (!refusal.empty()) return Refuse(refusal);
  CopySelectionTo(Doc, *target, !copies);
  if (Doc.HasSelection()) Doc.Anchor = Doc.Selection[0].Start;
  InterfaceHost().PlayEventSound(esDropped);
}

void TDocForm::DragTextOutside() {
  const std::unique_ptr<DataObject> data = DocFormHost().OfferSelection(Doc);
  // With nothing to offer, the earlier drop place is cleared too, so that none is left over from
  // inside the window.
  if (!data) return HideCaretMarks(), dropPos_.reset();
  clearsOnRelease_ = false;
  CancelMouse();
  TOutgoingDrag drag(Doc);
  // DoDragDrop handles messages until the drag ends, and the form may be destroyed meanwhile.
  const TControlWatch watch(this);
  DWORD effect;
  {
    // Ends with the block, so OutgoingDrag points to the local drag only while that is running.
    const TValueScope running(OutgoingDrag, &drag);
    TButtonWatcher watcher;
    ::SetCapture(App->MainForm ? App->MainForm->GetHandle() : GetHandle());  // others may come to the front meanwhile
    // A selection with a note's end mark is offered as a copy only, in keeping with
    // GetDropRefusal, which turns down moving it.
    effect = DoDragDrop(*data, watcher, DROPEFFECT_COPY | (SelectionHasNoteEndMark(Doc) ? 0 : DROPEFFECT_MOVE));
  }
  // Comes before any use of members, and Gone before IsReady, which already needs the form.
  if (watch.Gone() || !IsReady()) return;
  if (!drag.Refusal.empty()) return Refuse(drag.Refusal);
  // A drop back in this document goes through DropText, which moves or copies by itself. It has to
  // be tested before the effect, or a move would go on to DeleteMovedText.
  if (drag.BackHome) {
    drag.Source.Restore();
    DropText(drag.BackHome, drag.Copies);
  } else if (effect == DROPEFFECT_MOVE) {
    DeleteMovedText(Doc, drag);
  }
}
