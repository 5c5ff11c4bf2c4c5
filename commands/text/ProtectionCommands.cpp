// Protected ranges: a selection that is kept, and stays with its text.
#include "commands/text/ProtectionCommands.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/navigation/NavigationCommands.h"
#include "editing/Actions.h"
#include "foundation/core/ValueScope.h"
#include "ui/EditCommandIds.h"
#include "ui/docwindow/DocForm.h"

// Protects the selection by marks in the document, and lifts, selects, copies or deletes what is
// protected. The commands work on two sets: all marks of the document, which Toggle lifts
// together, and the chosen ones, which this function supplies; while it is unset, none count as
// chosen. Copying and selecting stay possible while a header is edited, the other commands do not.
std::function<TList<TField*>(TDoc& doc)> ChosenProtectedMarks;

namespace {

// The index is updated before the list is read. The result refers to the document's own list, so
// copy it before marks are changed.
const TList<TField*>& AllMarks(TDoc& doc) { return doc.UpdateFieldIndex(), doc.ProtectedMarks; }
TList<TField*> ChosenMarks(TDoc& doc) { return ChosenProtectedMarks ? ChosenProtectedMarks(doc) : TList<TField*>(); }

void BackToText(TDoc& doc) {
  // The cast gives null when there is no window or it is of another kind; the focus then stays
  // where it is.
  if (auto* form = dynamic_cast<TDocForm*>(doc.Window)) form->SetFocus();
}

// Puts two tests in front of another one. The target comes first, since call.Doc() needs it.
template <TDisabledReason (*Test)(const TCommandCall&)>
TDisabledReason OutsideHeaders(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().EditedField ? drEditingHeader : Test(call);
}

TDisabledReason CanToggle(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsText(call); reason != Enabled) return reason;
  // Marks are enough without a selection, because Toggle then lifts them all.
  return call.Doc().HasSelection() || !AllMarks(call.Doc()).IsEmpty() ? Enabled : drNoSelection;
}

TDisabledReason CanAdd(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (AllMarks(doc).IsEmpty()) return drNothingProtected;
  if (const TDisabledReason reason = NeedsText(call); reason != Enabled) return reason;
  if (!doc.HasSelection()) return drNoSelection;
  // Only a selection that is protected throughout is refused; one that is protected in part can
  // still be added.
  return doc.ProtectedRanges.ContainsAll(doc.Selection) ? "ce fragment est déjà protégé dans le document actif"
                                                        : Enabled;
}

TDisabledReason HasChosen(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (AllMarks(call.Doc()).IsEmpty()) return drNothingProtected;
  return ChosenMarks(call.Doc()).IsEmpty() ? "aucun fragment n'est sélectionné dans le pupitre de commande ci-dessus"
                                           : Enabled;
}

void Add(const TCommandCall& call) {
  call.Doc().Do.ProtectSelection();
  BackToText(call.Doc());
}

void Toggle(const TCommandCall& call) {
  // A copy, as Unprotect may change the document's list while it works through the marks.
  const TList<TField*> marks = AllMarks(call.Doc());
  if (marks.IsEmpty()) return Add(call);
  call.Doc().Do.Unprotect(marks);
  BackToText(call.Doc());
}

TCheckState IsOn(const TCommandCall& call) { return call.Target && !AllMarks(call.Doc()).IsEmpty() ? csOn : csOff; }

void Select(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TList<TField*> marks = ChosenMarks(doc);
  // This command is allowed while a header is edited, so the header is left before the ranges are
  // selected.
  doc.LeaveHeaderFooter();
  doc.SelectRanges(RangesOfFields(doc, marks));
  BackToText(doc);
}

void Delete(const TCommandCall& call) {
  Select(call);
  // Runs the same command as the key, with its check for the end of notes. Without a selection
  // that command would delete the character before the caret, hence the test.
  if (call.Doc().HasSelection()) ExecuteCommand(cmDeleteBackward);
}

void Copy(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The chosen ranges stand in for the selection while cmCopy runs. Unlike Select, this neither
  // leaves the header nor moves the focus.
  const TValueScope chosen(doc.Selection, RangesOfFields(doc, ChosenMarks(doc)));
  ExecuteCommand(cmCopy);
}

}  // namespace

void AddProtectionCommands() {
  static const TCommand commands[] = {
      {{cmProtectSelection}, OutsideHeaders<CanToggle>, Toggle, IsOn},
      {{cmAddProtected}, OutsideHeaders<CanAdd>, Add},
      {{cmRemoveProtected},
       OutsideHeaders<HasChosen>,
       [](const TCommandCall& call) { call.Doc().Do.Unprotect(ChosenMarks(call.Doc())); }},
      {{cmDeleteProtected}, OutsideHeaders<HasChosen>, Delete},
      {{cmCopyProtected}, HasChosen, Copy},
      {{cmSelectProtected}, HasChosen, Select},
  };
  AddCommands(commands);
}
