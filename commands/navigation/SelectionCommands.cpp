// Selecting, undoing, and the switch between inserting and overtyping.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/text/ToolCommands.h"
#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "ui/docwindow/DocForm.h"

namespace {

// The word, line ... where the selection begins or the caret stands. Empty when there is none.
TFragment FindUnit(TDoc& doc, int command) {
  TDocPos pos = doc.GetSelStartPos();
  const int par = pos.Par;
  switch (command) {
    case 3760:
      return MakeFragmentFromSpan(doc.GetWordAt(pos));
    case 3780: {
      doc.LocatePos(pos);
      const TLine& line = *doc.Pars[par]->Lines[pos.Line];
      return MakeParFragment(par, line.FirstChar, line.EndChar());
    }
    case 3785:
      return doc.GetSentenceAt(pos);
    case 3800:
      return doc.GetParRange(par);
    case 3805: {
      doc.LocatePos(pos);
      const TPage& page = *doc.Pages[static_cast<size_t>(pos.Page)];
      const TLine *first = page.FirstLine(StorySet(stMainText)), *last = page.LastLine(StorySet(stMainText));
      if (!first || !last) return {};
      return MakeFragment(first->Par->GetIndex(), first->FirstChar, last->Par->GetIndex(), last->EndChar());
    }
    default: {
      doc.UpdateSectionRanges();
      const TSection& section = *doc.GetSection(par);
      return MakeFragment(section.FirstPar, 0, section.LastPar, doc.GetParLength(section.LastPar));
    }
  }
}

void SelectUnit(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TFragment range = FindUnit(doc, call.Id);
  if (IsFragmentEmpty(range)) return;
  doc.Select(range);
  if (!doc.HasSelection()) return;
  doc.GoToSelectionStart();
  doc.StartOccurrenceCount();
  ApplyToolToSelection(doc);
}

TDisabledReason CanSelectPage(const TCommandCall& call) {
  const TDisabledReason reason = CanInsertBreak(call);
  return reason == Enabled && call.Doc().IsDraft() ? drNotPageLayout : reason;
}

TDisabledReason CanUndo(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().CanUndo() ? Enabled : drNothingToUndo;
}

TDisabledReason CanRedo(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().CanRedo() ? Enabled : drNothingToRedo;
}

void Replay(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  switch (call.Id) {
    case 3840:
      doc.Undo();
      break;
    case 3860:
      doc.Redo();
      break;
    case 3880:
      doc.UndoAll();
      break;
    case 3900:
      doc.RedoAll();
      break;
  }
  PlayEventSound(call.Id == 3840 || call.Id == 3880 ? esUndone : esRedone);
}

TDisabledReason CanShowSelection(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  TDoc& doc = call.Doc();
  if (!doc.HasSelection() && doc.SelectedShapes.IsEmpty()) return drNoSelection;
  return doc.IsSelectionVisible() && !doc.IsSelectionOffScreen() ? drSelectionVisible : Enabled;
}

void ToggleOvertyping(const TCommandCall& call) {
  TDocForm::Overtyping = !TDocForm::Overtyping;
  if (call.Doc().Window) call.Doc().Window->RecreateCaret();
  PlayEventSound(esOvertype);
}

}  // namespace

void AddSelectionCommands() {
  static const TCommand commands[] = {
      {{3740},
       NeedsDocument,
       [](const TCommandCall& call) {
         call.Doc().SelectStory();
         ApplyToolToSelection(call.Doc());
       }},
      {{3745}, NeedsText, [](const TCommandCall& call) { call.Doc().InvertSelection(); }},
      {{3760, 3780, 3785, 3800}, NeedsText, SelectUnit},
      {{3805}, CanSelectPage, SelectUnit},
      {{3810}, CanInsertBreak, SelectUnit},
      {{8050}, CanShowSelection, [](const TCommandCall& call) { call.Doc().ScrollSelectionIntoView(); }},
      {{3720}, NeedsText, ToggleOvertyping, [](const TCommandCall&) { return TDocForm::Overtyping ? csOff : csOn; }},
      {{3820}, NeedsText, [](const TCommandCall& call) { call.Doc().GoToRecentPlace(); }},
      {{3840, 3880}, CanUndo, Replay},
      {{3860, 3900}, CanRedo, Replay},
  };
  AddCommands(commands);
}
