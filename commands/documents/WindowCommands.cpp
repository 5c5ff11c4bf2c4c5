// The windows of documents: arranging and choosing them, and two side by side.
#include "commands/documents/WindowCommands.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/menus/MenuLists.h"
#include "foundation/settings/GeneralOptions.h"
#include "ui/WindowCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/SideBySide.h"

// Stays null until the dialogs set it. CanChoose and ToggleSideBySide test it before use, so the
// commands still work in a program without that dialog, apart from the choosing itself.
TDoc* (*ChooseOpenDocument)(std::string_view title, const TDoc* leftOut) = nullptr;

namespace {

// What "Tout réduire" made small, and how it was; by the documents' serial numbers.
std::map<int32_t, TWindowState> minimized;

// The cast gives null when a document has no window or one of another class, and OpenForms leaves
// such documents out.
TDocForm* FormOf(const TDoc& doc) { return dynamic_cast<TDocForm*>(doc.Window); }

// Builds a fresh list of documents with their forms on each call, empty when the host offers no
// Documents. The pairs are a snapshot, so a loop over them doesn't depend on the order of the
// host's list while windows change state.
std::vector<std::pair<const TDoc*, TDocForm*>> OpenForms() {
  std::vector<std::pair<const TDoc*, TDocForm*>> forms;
  if (!CommandHost.Documents) return forms;
  for (const TDoc* doc : CommandHost.Documents()) {
    if (TDocForm* form = FormOf(*doc)) forms.emplace_back(doc, form);
  }
  return forms;
}

void Arrange(const TCommandCall& call) {
  const TDocForm* form = FormOf(call.Doc());
  if (!form || !form->HandleAllocated()) return;
  // The MDI client is the parent of the document windows, so one document's form is enough to
  // reach it. The message then arranges all of its children, not just this form.
  const HWND client = GetParent(form->ExistingHandle());
  if (call.Id == cmCascade) {
    SendMessage(client, WM_MDICASCADE, 0, 0);
  } else {
    SendMessage(client, WM_MDITILE, call.Id == cmTileHorizontally ? MDITILE_HORIZONTAL : MDITILE_VERTICAL, 0);
  }
}

TDisabledReason CanMinimize(const TCommandCall& call) {
  for (const auto& [doc, form] : OpenForms()) {
    if (form->GetWindowState() != wsMinimized) return Enabled;
  }
  return "il n'y a pas de fenêtre de document que l'on puisse réduire";
}

// Each window that goes hands its state on to the next, so all states are read first.
void MinimizeAll(const TCommandCall& call) {
  const auto forms = OpenForms();
  for (const auto& [doc, form] : forms) {
    // A window that is already minimized is skipped, so an entry from an earlier run survives. If
    // A was maximized and B normal, both are recorded; when the user opens B again and repeats the
    // command, A is still noted as wsMaximized rather than overwritten with wsMinimized.
    if (form->GetWindowState() != wsMinimized) minimized[doc->Serial] = form->GetWindowState();
  }
  for (const auto& [doc, form] : forms) form->SetWindowState(wsMinimized);
}

TDisabledReason CanRestore(const TCommandCall& call) {
  for (const auto& [doc, form] : OpenForms()) {
    // Both halves are needed: a window that the user minimized by hand has no entry, and one that
    // was opened again has an entry but is no longer minimized.
    if (minimized.contains(doc->Serial) && form->GetWindowState() == wsMinimized) return Enabled;
  }
  return "il n'y a pas de fenêtre de document qui ait été réduite auparavant avec la commande \"Tout réduire\"";
}

// A maximized window comes last: it lies in front of the others. Those that the user has opened again stay as they are.
void RestoreAll(const TCommandCall& call) {
  // The map is emptied at once, so a restore uses up the record. Entries of documents that have
  // been closed or opened again go with it, and the command is disabled until something is
  // recorded anew.
  const auto states = std::exchange(minimized, {});
  // Two passes over the forms, first for the windows that were normal, then for the maximized
  // ones. A window brought back in the first pass is no longer minimized, so the second passes
  // over it.
  for (const TWindowState state : {wsNormal, wsMaximized}) {
    for (const auto& [doc, form] : OpenForms()) {
      if (form->GetWindowState() != wsMinimized) continue;
      const auto before = states.find(doc->Serial);
      if (before != states.end() && before->second == state) form->SetWindowState(state);
    }
  }
}

TDisabledReason CanChoose(const TCommandCall& call) {
  return ChooseOpenDocument ? NeedsDocument(call) : drNotAvailable;
}

TCheckState IsBeyondTheNumbered(const TCommandCall& call) {
  // Positions 0 to MaxNumberedWindows - 1 have commands of their own; the mark goes to this one
  // when the active document stands further down the list. Documents is tested here because the
  // table's condition for this command names just Activate.
  return CommandHost.Documents && CommandHost.Documents().IndexOf(call.Target) >= MaxNumberedWindows ? csOn : csOff;
}

void ActivateChosen(const TCommandCall& call) {
  if (TDoc* doc = ChooseOpenDocument("Fenêtre de document à activer", nullptr)) CommandHost.Activate(*doc);
}

TDisabledReason HasNumber(const TCommandCall& call) {
  // Ids follow the order of the list, counted from 0: cmFirstWindow + 2 is the third document and
  // needs a count of at least 3.
  return call.Id - cmFirstWindow < CommandHost.Documents().Count()
             ? Enabled
             : "ce nombre n'est associé à aucun des documents ouverts";
}

TDisabledReason HasOtherState(const TCommandCall& call) {
  // This test must come first, as the next line reads the form of the target document.
  if (!call.Target) return drNoDocument;
  // The ids follow the values of TWindowState, so the difference is a state. The command in the
  // table casts the same difference back; both break if the ids are put in another order.
  return FormOf(call.Doc())->GetWindowState() == call.Id - cmFirstWindowState
             ? "la fenêtre du document actif est déjà dans cet état"
             : Enabled;
}

// --- Side by side

TDisabledReason NeedsPair(const TCommandCall& call) {
  // Without a document that reason wins, even though there is no pair either.
  return !call.Target     ? drNoDocument
         : IsSideBySide() ? Enabled
                          : "aucun document n'est affiché côte à côte avec un autre";
}

TDisabledReason HasSeveralDocuments(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  return CommandHost.Documents().Count() > 1 ? Enabled : drOneDocument;
}

void ToggleSideBySide(const TCommandCall& call) {
  // Two null documents end the comparison. That is why cmCloseSideBySide can share this function:
  // NeedsPair lets it run only while a pair is shown, so it can't start one.
  if (IsSideBySide()) return CompareSideBySide(nullptr, nullptr);
  const TList<TDoc*>& docs = CommandHost.Documents();
  TDoc* other = nullptr;
  if (docs.Count() == 2) {
    // The comparison serves as the index: if the active document is docs[0] it gives 1, otherwise
    // 0, so the result is the other one of the two.
    other = docs[docs[0] == call.Target];
  } else if (docs.Count() > 2 && ChooseOpenDocument) {
    // With three or more documents the user chooses, and the active one is left out of the choice.
    // Giving up returns null, and then nothing is compared.
    other = ChooseOpenDocument("Côte à côte avec ...", call.Target);
  }
  if (other) CompareSideBySide(call.Target, other);
}

void ToggleScrollingTogether(const TCommandCall& call) {
  // The flag is flipped before the call, since TieSideBySideScrolling gets no argument and can
  // learn the new setting only from the options.
  GeneralOptions.Flags ^= gfScrollTogether;
  TieSideBySideScrolling();
}

void SetDirection(const TCommandCall& call) {
  // Two commands share one bit. It is cleared for both and set again for cmOneAboveTheOther, so
  // choosing the same direction twice changes nothing, unlike a toggle.
  GeneralOptions.Flags &= ~gfOneAboveTheOther;
  if (call.Id == cmOneAboveTheOther) GeneralOptions.Flags |= gfOneAboveTheOther;
  ArrangeSideBySide();
}

TCheckState HasDirection(const TCommandCall& call) {
  // Compares two truths, so one function marks both commands: with the bit clear,
  // cmOneBesideTheOther gives false == false and is on, while cmOneAboveTheOther gives false ==
  // true and is off. The conversion to bool matters, as the masked bit need not be 1.
  return bool(GeneralOptions.Flags & gfOneAboveTheOther) == (call.Id == cmOneAboveTheOther) ? csOn : csOff;
}

}  // namespace

void AddWindowCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{cmCascade, cmTileHorizontally, cmTileVertically}, NeedsDocument, Arrange},
      {{cmMinimizeAll}, With<&Host::Documents, CanMinimize>, MinimizeAll},
      {{cmRestoreAll}, With<&Host::Documents, CanRestore>, RestoreAll},
      {Numbers(cmFirstWindow, cmFirstWindow + MaxNumberedWindows - 1),
       With<&Host::Activate, With<&Host::Documents, HasNumber>>,
       [](const TCommandCall& call) { CommandHost.Activate(*CommandHost.Documents()[call.Id - cmFirstWindow]); },
       [](const TCommandCall& call) {
         const TList<TDoc*>& docs = CommandHost.Documents();
         const int index = call.Id - cmFirstWindow;
         // The mark may be asked for while fewer documents are open than there are numbers, so the
         // index is checked before it is used.
         return index < docs.Count() && docs[index] == call.Target ? csOn : csOff;
       }},
      {{cmChooseWindow}, With<&Host::Activate, CanChoose>, ActivateChosen, IsBeyondTheNumbered},
      {Numbers(cmFirstWindowState, int{cmFirstWindowState} + wsMaximized), HasOtherState,
       [](const TCommandCall& call) {
         FormOf(call.Doc())->SetWindowState(TWindowState(call.Id - cmFirstWindowState));
       }},
      {{cmSideBySide},
       With<&Host::Documents, HasSeveralDocuments>,
       ToggleSideBySide,
       [](const TCommandCall&) { return IsSideBySide() ? csOn : csOff; }},
      {{cmScrollTogether},
       NeedsDocument,
       ToggleScrollingTogether,
       [](const TCommandCall&) { return GeneralOptions.Flags & gfScrollTogether ? csOn : csOff; }},
      {{cmOneAboveTheOther, cmOneBesideTheOther}, NeedsDocument, SetDirection, HasDirection},
      {{cmResetSideBySide}, NeedsPair, [](const TCommandCall&) { ArrangeSideBySide(); }},
      {{cmSwapSideBySide}, NeedsPair, [](const TCommandCall&) { SwapSideBySide(); }},
      {{cmCloseSideBySide}, NeedsPair, ToggleSideBySide},
  };
  AddCommands(commands);
}
