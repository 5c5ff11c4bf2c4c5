// Drop caps: making, changing, selecting and removing them.
#include <bit>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/LastChoices.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"

namespace {

TDisabledReason CanInsert(const TCommandCall& call) {
  const TDisabledReason reason = CanInsertBreak(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  // Asked after the general conditions for a break, so the user sees the more basic reason first.
  if (doc.GetCaretParFormat()[ppInTable] == 1) return drTables;
  // Everything up to the space counts as unfit: a tab is 9 and fails against 32, while "A" is 65
  // and passes. A selection that already holds drop caps is accepted regardless, since those can
  // be changed.
  const bool letter = doc.Pars[GetFirstSelectedPar(doc)]->GetChar(0) > u' ';
  return letter || !doc.GetSelectionContext().DropCaps.IsEmpty()
             ? Enabled
             : "le premier paragraphe sélectionné est vide ou commence par un blanc ou un caractère spécial";
}

// Removal takes no list and works through the document's own action. Otherwise the list tells what
// to change: Edit passes the drop caps it found, Insert an empty list.
void Apply(TDoc& doc, const TList<TField*>& dropCaps, const TDropCapRequest& request) {
  if (request.Position == dpNone)
    doc.Do.RemoveDropCaps();
  else
    doc.Do.FormatDropCaps(dropCaps, request);
}

// What the selected ones have in common is shown.
void Edit(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TList<TField*> dropCaps = doc.GetSelectionContext().DropCaps;
  if (dropCaps.IsEmpty()) return;
  const auto describe = [&](const TField& field) {
    // The record in the field has no font, so the name is taken from the first character of the
    // paragraph in which the field starts.
    const TCharFormat format = doc.Pars[doc.GetFieldRange(field).Start.Par]->GetPlainFormat(0);
    const TDropCap& record = field.DropCap;
    return TDropCapRequest{record.Position, record.Lines, record.Distance, FontManager->FontOf(format)->Name};
  };
  TDropCapRequest request = describe(*dropCaps[0]);
  for (const TField* field : dropCaps) {
    const TDropCapRequest other = describe(*field);
    for (const auto member : {&TDropCapRequest::Position, &TDropCapRequest::Lines, &TDropCapRequest::Distance}) {
      // A member on which the drop caps differ becomes Unset and stays so: lines of 3, 2 and 3
      // give Unset at the second, and the third can't bring the 3 back. An empty font name plays
      // the same part below.
      if (request.*member != other.*member) request.*member = Unset;
    }
    if (request.Font != other.Font) request.Font.clear();
  }
  // Kept for comparison, so that accepting the dialog without a change starts no action.
  const TDropCapRequest shown = request;
  const bool accepted = CommandHost.EditDropCap(request, doc.GetText(doc.GetFieldRange(*dropCaps[0])));
  if (accepted && request != shown) Apply(doc, dropCaps, request);
}

// The dialog begins with the choice of last time, which the options keep as the bytes of a TDropCap.
void Insert(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // With just a caret in a paragraph that has a drop cap, inserting means changing the one that is
  // there.
  if (!doc.HasSelection() && doc.Pars[doc.Caret.Par]->GetDropCap()) return Edit(call);
  // The cast compiles only while the option and TDropCap have the same size, and changing the
  // order of the members would change how stored bytes are read.
  TDropCap last = std::bit_cast<TDropCap>(LastChoices.DropCapProps);
  TDropCapRequest request{last.Position, last.Lines, last.Distance, LastChoices.DropCapFont};
  if (!CommandHost.EditDropCap(request, doc.GetText(MakeCharFragment(GetFirstSelectedPar(doc), 0)))) return;
  // Only a complete choice is remembered. Choosing none would otherwise replace the last useful
  // settings, and an Unset number would be cut down by the casts to a false value. The request
  // itself is applied in either case.
  if (request.Position > dpNone && request.Lines != Unset && request.Distance != Unset) {
    last = {static_cast<uint8_t>(request.Position), static_cast<uint8_t>(request.Lines),
            static_cast<int16_t>(request.Distance)};
    LastChoices.DropCapProps = std::bit_cast<decltype(LastChoices.DropCapProps)>(last);
    LastChoices.DropCapFont = request.Font;
  }
  Apply(doc, {}, request);
}

void Select(const TCommandCall& call) { SelectFieldList(call.Doc(), call.Doc().GetSelectionContext().DropCaps); }

}  // namespace

void AddDropCapCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{cmInsertDropCap}, With<&Host::EditDropCap, CanInsert>, Insert},
      {{cmDropCapFormat}, With<&Host::EditDropCap>, Edit},
      {{cmSelectDropCap}, NeedsDocument, Select},
      {{cmDeleteDropCap}, NeedsDocument, [](const TCommandCall& call) { call.Doc().Do.RemoveDropCaps(); }},
  };
  AddCommands(commands);
}
