// Selecting, undoing, and the switch between inserting and overtyping.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/text/ToolCommands.h"
#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "editing/places/RecentPlaces.h"
#include "ui/EditCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"

namespace {

// The word, line ... where the selection begins or the caret stands. Empty when there is none.
TFragment FindUnit(TDoc& doc, int command) {
  // With a selection, its start decides, not the caret, so repeating a command goes by the same
  // place.
  TDocPos pos = doc.GetSelStartPos();
  const int par = pos.Par;
  switch (command) {
    case cmSelectWord:
      return MakeFragmentFromSpan(GetWordAt(doc, pos));
    case cmSelectLine: {
      // pos.Line, and pos.Page further down, are read only after LocatePos has found where the
      // position is laid out.
      doc.LocatePos(pos);
      const TLine& line = *doc.Pars[par]->Lines[pos.Line];
      // A line can reach over the mark that ends its cell or section, and a paragraph too;
      // selecting this mark would take in more than the text.
      return WithoutCellOrSectionEnd(doc, MakeParFragment(par, line.FirstChar, line.EndChar()));
    }
    case cmSelectSentence:
      return GetSentenceAt(doc, pos);
    case cmSelectParagraph:
      return WithoutCellOrSectionEnd(doc, doc.GetParRange(par));
    case cmSelectPage: {
      doc.LocatePos(pos);
      const TPage& page = *doc.Pages[static_cast<size_t>(pos.Page)];
      const TLine *first = page.FirstLine(StorySet(stMainText)), *last = page.LastLine(StorySet(stMainText));
      // A page without main text gives an empty range, which makes SelectUnit leave everything as
      // it is.
      if (!first || !last) return {};
      return MakeFragment(first->Par->GetIndex(), first->FirstChar, last->Par->GetIndex(), last->EndChar());
    }
    // Meant for cmSelectSection, but any id without a case of its own would end up here.
    default: {
      // FirstPar and LastPar are only as good as this update, so it comes before the section is
      // looked up.
      doc.UpdateSectionRanges();
      const TSection& section = *doc.GetSection(par);
      return MakeFragment(section.FirstPar, 0, section.LastPar, doc.GetParLength(section.LastPar));
    }
  }
}

// Shared by all units: FindUnit only computes the range, and the selection changes here. What
// follows a selection by the user, such as counting occurrences and applying the current tool,
// comes last, when the selection is final.
void SelectUnit(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TFragment range = FindUnit(doc, call.Id);
  if (IsFragmentEmpty(range)) return;
  doc.Select(range);
  // Select may leave less than it was given, so the result is tested again before anything builds
  // on it.
  if (!doc.HasSelection()) return;
  doc.GoToSelectionStart();
  if (call.Id == cmSelectParagraph || call.Id == cmSelectLine) NoteWholePars(doc);
  doc.StartOccurrenceCount();
  ApplyToolToSelection(doc);
}

// The reason from CanInsertBreak goes first, so the document is asked about draft view only when
// nothing else stands in the way.
TDisabledReason CanSelectPage(const TCommandCall& call) {
  const TDisabledReason reason = CanInsertBreak(call);
  return reason == Enabled && call.Doc().IsDraft() ? drNotPageLayout : reason;
}

// The target is tested before call.Doc() is used; CanRedo keeps the same order.
TDisabledReason CanUndo(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().CanUndo() ? Enabled : drNothingToUndo;
}

TDisabledReason CanRedo(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().CanRedo() ? Enabled : drNothingToRedo;
}

// One function serves all four ids. There is no default, so another id would change nothing and
// still play the sound for redoing.
void Replay(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  switch (call.Id) {
    case cmUndo:
      doc.Undo();
      break;
    case cmRedo:
      doc.Redo();
      break;
    case cmUndoAll:
      doc.UndoAll();
      break;
    case cmRedoAll:
      doc.RedoAll();
      break;
  }
  PlayEventSound(call.Id == cmUndo || call.Id == cmUndoAll ? esUndone : esRedone);
}

TDisabledReason CanShowSelection(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  TDoc& doc = call.Doc();
  // Selected shapes count as a selection here, even when no text is selected.
  if (!doc.HasSelection() && doc.SelectedShapes.IsEmpty()) return drNoSelection;
  // Refused only if both tests agree that the selection is in view; one that is partly out of
  // sight can still be scrolled to. The sentence itself serves as the reason, as there is no
  // shared constant for it.
  return doc.IsSelectionVisible() && !doc.IsSelectionOffScreen()
             ? "tous les éléments de la sélection actuelle sont visibles dans la fenêtre de document"
             : Enabled;
}

// Overtyping is a static member of TDocForm, so the switch holds for every window. The caret is
// made anew only in the window of this document, if it has one.
void ToggleOvertyping(const TCommandCall& call) {
  TDocForm::Overtyping = !TDocForm::Overtyping;
  if (call.Doc().Window) call.Doc().Window->RecreateCaret();
  PlayEventSound(esOvertype);
}

}  // namespace

void AddSelectionCommands() {
  // The check mark of cmOvertype stands for inserting: it is off while Overtyping is true. Undo
  // and redo share Replay but are enabled separately, and cmSelectPage has a stricter test than
  // the other units.
  static const TCommand commands[] = {
      {{cmSelectAll},
       NeedsDocument,
       [](const TCommandCall& call) {
         call.Doc().SelectStory();
         ApplyToolToSelection(call.Doc());
       }},
      {{cmInvertSelection}, NeedsText, [](const TCommandCall& call) { call.Doc().InvertSelection(); }},
      {{cmSelectWord, cmSelectLine, cmSelectSentence, cmSelectParagraph}, NeedsText, SelectUnit},
      {{cmSelectPage}, CanSelectPage, SelectUnit},
      {{cmSelectSection}, CanInsertBreak, SelectUnit},
      {{cmShowOtherSelection},
       CanShowSelection,
       [](const TCommandCall& call) { call.Doc().ScrollSelectionIntoView(); }},
      {{cmOvertype},
       NeedsText,
       ToggleOvertyping,
       [](const TCommandCall&) { return TDocForm::Overtyping ? csOff : csOn; }},
      {{cmRecentPlaces}, NeedsText, [](const TCommandCall& call) { GoToRecentPlace(call.Doc()); }},
      {{cmUndo, cmUndoAll}, CanUndo, Replay},
      {{cmRedo, cmRedoAll}, CanRedo, Replay},
  };
  AddCommands(commands);
}
