// Inserting a field; and the fields, tables of contents and indexes that stand in the text: updated, changed, selected,
// copied, deleted.
#include "commands/inserting/FieldCommands.h"

#include <algorithm>
#include <set>

#include "commands/CommandTables.h"
#include "commands/clipboard/ClipboardCommands.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/model/FieldTypes.h"
#include "document/model/UpdatableFields.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/Refusals.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/generated/Index.h"
#include "editing/generated/StaleTables.h"
#include "editing/generated/TableOfContents.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Text.h"
#include "ui/EditCommandIds.h"

// The first reason found wins: the edited header or footer matters only when CanFormatText has no
// objection.
TDisabledReason CanInsertMark(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  return reason == Enabled && call.Doc().EditedField ? drEditingHeader : reason;
}

TDisabledReason CanInsertGenerated(const TCommandCall& call) {
  const TDisabledReason reason = CanInsertMark(call);
  return reason == Enabled && SelectionInNotes(call.Doc()) ? drInNotes : reason;
}

// When several tables are selected, the first stands for them all. Callers that use the result
// without a check rely on HasToc having been asked before.
TField* GetSelectedToc(TDoc& doc) {
  const TList<TField*>& tables = doc.GetSelectionContext().Tocs;
  return tables.IsEmpty() ? nullptr : tables[0];
}

TField* GetSelectedIndex(TDoc& doc) {
  const TList<TField*>& indexes = doc.GetSelectionContext().Indexes;
  return indexes.IsEmpty() ? nullptr : indexes[0];
}

TDisabledReason HasToc(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (!GetSelectedToc(call.Doc())) return "aucune table des matières n'est sélectionnée";
  // Only the commands up to cmRebuildToc are refused in notes; those with higher ids still work
  // there. The order of the ids is therefore part of the rule.
  return SelectionInNotes(call.Doc()) && call.Id <= cmRebuildToc ? drInNotes : Enabled;
}

TDisabledReason HasTocOfHeadings(const TCommandCall& call) {
  const TDisabledReason reason = HasToc(call);
  // The table can be used without a null check here, because HasToc returns Enabled only when
  // there is one.
  return reason == Enabled && !IsTocOfHeadings(call.Doc(), GetSelectedToc(call.Doc())->Code) ? drTocOfCaptions : reason;
}

TDisabledReason HasIndex(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (!GetSelectedIndex(call.Doc())) return "aucun index n'est sélectionné";
  // As in HasToc, the order of the ids decides: those up to cmUpdateIndex are refused in notes,
  // later ones are not.
  return SelectionInNotes(call.Doc()) && call.Id <= cmUpdateIndex ? drInNotes : Enabled;
}

// Copying works on the selection, so the fields are selected for a moment and the old selection is
// put back afterwards. The document is told of both changes; the first also has to come before the
// test of cmCopy, which would otherwise judge by the user's own selection.
void CopyFieldList(TDoc& doc, const TList<TField*>& fields, std::u16string_view plainText) {
  const TCompoundFragment selection = std::exchange(doc.Selection, RangesOfFields(doc, fields));
  doc.SelectionChanged();
  if (IsCommandEnabled(cmCopy)) CopyWithSound(doc, plainText);
  doc.Selection = selection;
  doc.SelectionChanged();
}

void DeleteFieldList(TDoc& doc, const TList<TField*>& fields) {
  // The ranges are worked out while the fields still exist, because DeleteFields takes away the
  // objects that they are found by.
  TCompoundFragment ranges = RangesOfFields(doc, fields);
  doc.ExtendOverCollapsedRanges(ranges);  // as if they had been selected
  doc.ExtendOverFollowingCollapsed(ranges);
  // Tested before anything is changed, so a refusal leaves both the fields and their text whole.
  if (std::ranges::any_of(ranges, [&](const TFragment& range) { return RangeHasNoteEndMark(doc, range); })) {
    Host().ShowMessageBox(NoteEndSelected, bkInformation, bbOk);
    return;
  }
  // Both steps run as one action: the first removes the fields and leaves their results as text,
  // the second deletes that text. MakeText does the first step alone.
  doc.Do.Run(daDeleteText, [&] {
    doc.Do.DeleteFields(fields);
    doc.DeleteText(ranges, EditOptions.Flags & eoSmartSpacing ? dfAdjustSpaces : dfNone);
  });
  PlayEventSound(esDeleted);
}

int CountLostFields(TDoc& doc) {
  const TList<TField*> fields = doc.CollectFields(doc.GetDocumentRange(), fkField);
  return static_cast<int>(
      std::ranges::count_if(fields, [&](TField* field) { return FindFieldFlaw(doc, *field) == flLeadsNowhere; }));
}

std::string DescribeLostFields(int64_t count) {
  return count == 1
             ? "Un champ renvoie à un endroit qui n'existe plus ou n'a plus de numéro."
             : std::to_string(count) + " champs renvoient à des endroits qui n'existent plus ou n'ont plus de numéro.";
}

namespace {

// --- Fields

// The fields that the context menu was opened on, else those like the first one at the caret or in the selection.
TList<TField*> SelectedFields(TDoc& doc) {
  // Fields named by the context menu go before whatever the caret or the selection would give.
  if (const TList<TField*>& clicked = doc.GetSelectionContext().Requested; !clicked.IsEmpty()) return clicked;
  std::set<uint8_t> tried;  // types
  for (const TField* field :
       doc.CollectFieldsInRange(doc.HasSelection() ? doc.Selection.GetBounds() : TFragment{doc.Caret, doc.Caret})) {
    // A type is asked about only once, and the first type with an answer ends the search. With two
    // PAGE fields and a DATE field in the range, the second PAGE field is skipped.
    if (!CanUpdateField(*field) || !tried.insert(field->Type).second) continue;
    if (const TList<TField*>& alike = doc.GetSelectionContext(field->Type).Requested; !alike.IsEmpty()) return alike;
  }
  return {};
}

// What the update could do nothing about is told, and the first of it selected: one that leads nowhere, if there is
// any. The numbers of captions are only counted: most are right, and the next key would overwrite the selected one.
void TellFlaws(TDoc& doc, const TList<TField*>& fields) {
  int lost = 0, uncomputed = 0;
  TField *first = nullptr, *firstLost = nullptr;
  for (TField* field : fields) {
    // This has to stand before any look into the field, since the update may have removed it and
    // left the pointer in the list.
    if (!doc.FieldObjects.Contains(field)) continue;  // it was a part of another one's result
    const TFieldFlaw flaw = FindFieldFlaw(doc, *field);
    if (flaw == flNone) continue;
    // Counted before the tests below, so the message also covers flawed fields that can't be
    // selected, such as those in a header that isn't being edited.
    lost += flaw == flLeadsNowhere;
    uncomputed += flaw == flNotComputed;
    const TDocPos place = doc.GetFieldRange(*field).Start;
    const bool inHeader = doc.GetStory(place.Par) == stHeadersFooters;
    if (inHeader && !(doc.EditedField && PosInFragmentClosed(place, doc.GetEditedFieldRange()))) continue;
    if (IsFragmentEmpty(doc.GetFieldRange(*field))) continue;  // there is nothing to select
    // SEQ is passed over only here. A SEQ field that leads nowhere can still be selected through
    // firstLost.
    if (!first && field->GetTypeName() != "SEQ") first = field;
    if (!firstLost && flaw == flLeadsNowhere) firstLost = field;
  }
  if (lost + uncomputed == 0) return;
  // A field that leads nowhere goes before one that couldn't be computed, even if it comes later
  // in the text.
  if (firstLost) first = firstLost;
  std::string text = lost > 0 ? DescribeLostFields(lost) : "";
  if (uncomputed > 0) {
    text += text.empty() ? "" : "\r";
    text += uncomputed == 1
                ? "Un champ que Veltrano ne sait pas calculer garde son résultat."
                : std::to_string(uncomputed) + " champs que Veltrano ne sait pas calculer gardent leur résultat.";
  }
  // With a single flaw there is no first one to speak of, so the sentence appears from two on: one
  // lost and one uncomputed field are enough.
  if (first && lost + uncomputed > 1) text += "\r\rLe premier est sélectionné.";
  // A field outside headers and footers can't be selected while one of them is being edited, so
  // that is left first.
  if (first && doc.GetStory(doc.GetFieldRange(*first).Start.Par) != stHeadersFooters) doc.LeaveHeaderFooter();
  if (first) SelectFieldList(doc, {first});
  Host().ShowMessageBox(text, bkInformation, bbOk);
}

// A selection that no field stands in, nor round, means nothing here; nor does the field that TellFlaws has selected.
bool SelectsFields(TDoc& doc) {
  // Selecting the whole main text counts as selecting nothing, so that UpdateAll takes the way
  // that also updates the tables.
  if (!doc.HasSelection() || doc.Selection == doc.GetMainTextRange()) return false;
  return std::ranges::any_of(doc.CollectFields(doc.Selection, fkField), [&](TField* field) {
    const bool isFlawed = FindFieldFlaw(doc, *field) != flNone;
    // A flawed field counts unless the selection is exactly that field. Giving the command again
    // right after the message therefore updates the whole document and not just the field that
    // TellFlaws selected.
    return isFlawed ? doc.Selection != doc.GetFieldRange(*field) : CanUpdateField(*field);
  });
}

void UpdateAll(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (SelectsFields(doc)) {
    UpdateFieldsOnRequest(doc, doc.Selection);
    // The fields are collected anew after the update, which may have replaced those that were
    // there before.
    return TellFlaws(doc, doc.CollectFields(doc.Selection, fkField));
  }
  UpdateTablesAndFields(doc);
  TellFlaws(doc, doc.CollectFields(doc.GetDocumentRange(), fkField));
}

void UpdateSelected(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TList<TField*> fields = SelectedFields(doc);
  if (fields.IsEmpty()) return;
  // The ranges may hold other fields inside them; the type limits the update to the kind that was
  // chosen.
  UpdateFieldsOnRequest(doc, RangesOfFields(doc, fields), fields[0]->Type);
  TellFlaws(doc, fields);
}

std::u16string ArgumentsOf(const TField& field) {
  // From "PAGEREF _Toc1 \h" this leaves "_Toc1 \h". A code without a space has no arguments: find
  // then gives npos, which min turns into the length, so that substr returns an empty string and
  // doesn't throw.
  std::u16string arguments = field.Code.substr(std::min(field.Code.find(u' '), field.Code.size()));
  TrimSpacesW(arguments);
  return arguments;
}

// The dialog may have put a bookmark on a note: that is undone with what it was for.
void AskAndChange(TDoc& doc, int& type, std::u16string& arguments, const std::function<void()>& change) {
  // The id is taken before the dialog opens. Taken later, it would count the dialog's own bookmark
  // among the earlier operations, and undoing would leave that behind.
  const int32_t before = doc.GetLastOperationId();
  if (CommandHost.AskField(doc, type, arguments)) doc.Do.RunOrChain(before, ukInsertField, change);
}

void Insert(const TCommandCall& call) {
  int type = 0;
  std::u16string arguments;
  AskAndChange(call.Doc(), type, arguments, [&] { call.Doc().Do.InsertField(type, arguments); });
}

// The dialog shows the first one. Unless the user chose another bookmark, references keep theirs.
void Edit(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TList<TField*> fields = SelectedFields(doc);
  if (fields.IsEmpty()) return;
  const TField& first = *fields[0];
  int type = first.Type;
  std::u16string arguments = ArgumentsOf(first);
  const auto target = [](const TField& field) { return QuoteIfNeeded(ParseBookmarkRefField(field.Code).Bookmark); };
  AskAndChange(doc, type, arguments, [&] {
    // Confirming the dialog without a change must not create an operation to undo.
    if (type == first.Type && arguments == ArgumentsOf(first)) return;
    const bool reference = type == first.Type && (type == ftPageRef || type == ftNoteRef);
    // The space added on both sides makes the bookmark match as a whole word: "_Toc1" is not found
    // at the start of "_Toc12 \h".
    const bool keepsTargets = reference && (arguments + u" ").starts_with(target(first) + u" ");
    std::vector<std::u16string> each;
    for (const TField* field : fields) {
      // Only the part behind the first field's bookmark is shared. If "_Toc1 \h" becomes "_Toc1 \h
      // \p", a field that points to _Toc7 gets "_Toc7 \h \p". Where the targets aren't kept, every
      // field gets the same arguments.
      each.push_back(keepsTargets ? target(*field) + arguments.substr(target(first).size()) : arguments);
    }
    const TUndoNameScope name(doc, ukInsertField);
    doc.Do.ChangeFieldProps(fields, type, each);
  });
}

// --- Tables of contents

TDisabledReason HasRebuildableToc(const TCommandCall& call) {
  const TDisabledReason reason = HasToc(call);
  return reason == Enabled && !CanRebuildToc(call.Doc(), GetSelectedToc(call.Doc())->Code) ? drTocOfCaptions : reason;
}

// Updating the pages needs PAGEREF fields inside the table; page numbers that are plain text give
// it nothing to work on.
TDisabledReason HasTocPages(const TCommandCall& call) {
  const TDisabledReason reason = HasToc(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  return doc.CollectFields(doc.GetFieldRange(*GetSelectedToc(doc)), fkField, ftPageRef).IsEmpty()
             ? "cette table des matières ne contient aucun renvoi de page automatique"
             : Enabled;
}

void UpdateTocPages(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Limited to the page references, so the entries themselves stay as they are. Rebuilding the
  // table is a command of its own.
  UpdateFieldsOnRequest(doc, doc.GetFieldRange(*GetSelectedToc(doc)), ftPageRef);
}

void DeleteToc(const TCommandCall& call) {
  // Serves two commands: the last argument is true for cmDeleteToc and false for cmTocToText.
  DeleteTableOfContents(call.Doc(), *GetSelectedToc(call.Doc()), call.Id == cmDeleteToc);
}

// --- Whichever the command is about

TList<TField*> Chosen(const TCommandCall& call) {
  // The ids tell what a command is about: up to cmDeleteToc a table of contents, from cmEditIndex
  // on an index, and fields in between. A new command has to be numbered within its group. The
  // tables and indexes are not checked for null, since HasToc and HasIndex have been asked before.
  if (call.Id >= cmEditIndex) return {GetSelectedIndex(call.Doc())};
  return call.Id <= cmDeleteToc ? TList<TField*>{GetSelectedToc(call.Doc())} : SelectedFields(call.Doc());
}

void Select(const TCommandCall& call) { SelectFieldList(call.Doc(), Chosen(call)); }
void Copy(const TCommandCall& call) { CopyFieldList(call.Doc(), Chosen(call)); }
void MakeText(const TCommandCall& call) { call.Doc().Do.DeleteFields(Chosen(call)); }

void UpdateIndex(const TCommandCall& call) {
  TField* index = GetSelectedIndex(call.Doc());
  // The index is generated again from its own code, and the old field is passed along as the one
  // concerned.
  InsertIndex(call.Doc(), index->Code, index);
}

}  // namespace

void AddFieldCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{cmInsertField}, With<&Host::AskField, NeedsText>, Insert},
      {{cmUpdateFields}, NeedsDocument, UpdateAll},
      {{cmUpdateField}, NeedsText, UpdateSelected},
      {{cmEditField}, With<&Host::AskField, NeedsText>, Edit},
      {{cmSelectField}, NeedsText, Select},
      {{cmCopyField}, NeedsText, Copy},
      {{cmFieldToText}, NeedsText, MakeText},
      {{cmDeleteField}, NeedsText, [](const TCommandCall& call) { DeleteFieldList(call.Doc(), Chosen(call)); }},

      {{cmRebuildToc},
       HasRebuildableToc,
       [](const TCommandCall& call) { RebuildTableOfContents(call.Doc(), *Chosen(call)[0]); }},
      {{cmUpdateTocPages}, HasTocPages, UpdateTocPages},
      {{cmSelectToc}, HasToc, Select},
      {{cmCopyToc}, HasToc, Copy},
      {{cmTocToText, cmDeleteToc}, HasToc, DeleteToc},

      {{cmUpdateIndex}, HasIndex, UpdateIndex},
      {{cmSelectIndex}, HasIndex, Select},
      {{cmCopyIndex}, HasIndex, Copy},
      {{cmIndexToText}, HasIndex, MakeText},
      {{cmDeleteIndex}, HasIndex, [](const TCommandCall& call) { DeleteIndex(call.Doc(), *Chosen(call)[0]); }},
  };
  AddCommands(commands);
}
