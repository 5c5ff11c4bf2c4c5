// Section breaks, what a section takes from the one before it, and page numbers.
#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectedSections.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/settings/LastChoices.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ViewCommandIds.h"

namespace {

// NeedsText speaks first, so the paragraph at the caret is looked up only when that check has
// passed. SetBreakKind and RemoveBreak are registered with this test and don't check for the break
// again.
TDisabledReason NeedsBreak(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  return call.Doc().Pars[call.Doc().Caret.Par]->GetSectionBreak() ? Enabled : drNoSectionBreak;
}

void InsertBreak(const TCommandCall& call) {
  const TFlagScope language(call.Doc(), {sfKeepLanguage});
  // The kind is the distance of the command from the first one, so the ids must run in the order
  // of TBreakKind: the id two above cmInsertContinuousBreak gives TBreakKind(2).
  call.Doc().Do.InsertSectionBreak(TBreakKind(call.Id - cmInsertContinuousBreak));
  PlayEventSound(esBreak);
}

void SetBreakKind(const TCommandCall& call) {
  call.Doc().Do.SetSectionBreak(call.Doc().Caret.Par, TBreakKind(call.Id - cmFirstBreakKind));
}

TCheckState HasBreakKind(const TCommandCall& call) {
  // The menu asks for the check mark even where the command is disabled, so the test is repeated
  // here. Without a break no kind is checked, although the section has a BreakKind of its own.
  if (NeedsBreak(call) != Enabled) return csOff;
  return call.Doc().GetSection(call.Doc().Caret.Par)->Format.BreakKind == call.Id - cmFirstBreakKind ? csOn : csOff;
}

// NeedsBreak has made sure that the caret's paragraph carries the break, so this paragraph and the
// next one lie in the two sections that are to become one. Both are found before the join. The two
// commands differ only in the order in which they pass the sections to JoinSections.
void RemoveBreak(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TSection& before = *doc.GetSection(doc.Caret.Par);
  TSection& behind = *doc.GetSection(doc.Caret.Par + 1);
  if (call.Id == cmRemoveBreakKeepPrevious)
    doc.Do.JoinSections(behind, before);
  else
    doc.Do.JoinSections(before, behind);
}

// --- The header or footer being edited

TDisabledReason CanLink(const TCommandCall& call) {
  // The target comes first, because the other tests need its document.
  if (!call.Target) return drNoDocument;
  return !call.Doc().EditedField ? drNoHeader
         : call.Doc().CanLinkHeader()
             ? Enabled
             : "l'en-tête ou pied de page actif est le premier en-tête ou pied de page de ce document";
}

void Link(const TCommandCall& call) {
  const char* const text =
      "Voulez-vous supprimer cet en-tête ou pied de page et utiliser en remplacement celui de la section précédente ?";
  // The question is asked only when the section has a header or footer of its own to lose. One
  // that is inherited already goes straight to LinkToPrevious, and any answer but yes changes
  // nothing.
  if (call.Doc().IsHeaderInherited() ||
      Host().ShowOptionalMessageBox(omLinkToPrevious, text, bkConfirmation, bbYes | bbNo) == mrYes) {
    call.Doc().Do.LinkToPrevious();
  }
}

// --- Page numbers

void EditPageNumbering(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TList<TSection*> sections = GetNumberedSections(doc);
  // The dialog starts from what the sections have in common. The first one gives the values, and a
  // value that differs in a later one becomes Unset: starts of 1, 1 and 5 leave the start unset,
  // while a format shared by all three stays. The list must hold at least one section.
  TPageNumbering numbering{sections[0]->PageNumberFormat, sections[0]->PageNumberStart};
  for (const TSection* section : sections) {
    if (section->PageNumberFormat != numbering.Format) numbering.Format = Unset;
    if (section->PageNumberStart != numbering.Start) numbering.Start = Unset;
  }
  if (CommandHost.EditPageNumbering(numbering)) doc.Do.SetPageNumbering(numbering);
}

void InsertPageNumbers(const TCommandCall& call) {
  // These names are references into LastChoices, so assigning to them below is what remembers the
  // choice.
  auto& [inFooter, alignment, onFirstPage] = LastChoices.InsPgNum;
  TPageNumberPlace place{inFooter != 0, TPageNumberAlignment(alignment), onFirstPage != 0};
  // Leaving here on cancel keeps the choices of the last confirmed insertion.
  if (!CommandHost.AskPageNumberPlace(place)) return;
  inFooter = place.InFooter;
  alignment = static_cast<uint8_t>(place.Alignment);
  onFirstPage = place.OnFirstPage;
  call.Doc().Do.InsertPageNumbers(place);
}

}  // namespace

void AddSectionCommands() {
  using Host = TCommandHost;
  // One handler serves both commands that open a list; the host tells them apart by the id.
  const auto dropDown = [](const TCommandCall& call) { CommandHost.DropDown(call.Id); };
  // Both ranges of ids end at their first id plus sbOddPage, to match the subtraction in
  // InsertBreak and SetBreakKind. A kind behind sbOddPage would need both ranges extended.
  const TCommand commands[] = {
      {Numbers(cmInsertContinuousBreak, int{cmInsertContinuousBreak} + sbOddPage), CanInsertBreak, InsertBreak},
      {{cmSameAsPrevious},
       CanLink,
       Link,
       [](const TCommandCall& call) { return call.Target && call.Doc().IsHeaderInherited() ? csOn : csOff; }},
      {{cmSectionBreakKind}, With<&Host::DropDown, NeedsBreak>, dropDown},
      {{cmRemoveBreakKeepPrevious, cmRemoveBreakKeepNext}, NeedsBreak, RemoveBreak},
      {Numbers(cmFirstBreakKind, int{cmFirstBreakKind} + sbOddPage), NeedsBreak, SetBreakKind, HasBreakKind},
      {{cmInsertSectionBreak}, With<&Host::DropDown, CanInsertBreak>, dropDown},
      {{cmPageNumberFormat}, With<&Host::EditPageNumbering>, EditPageNumbering},
      {{cmInsertPageNumbers}, With<&Host::AskPageNumberPlace>, InsertPageNumbers},
  };
  AddCommands(commands);
}
