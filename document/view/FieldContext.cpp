// The fields, notes and headings that the caret or the selection touches.
#include <unordered_set>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/DocView.h"

// Looks up what menus and commands ask about the current place, from the caret when nothing is
// selected and otherwise from the selected ranges. The full answer is gathered into a local
// context, then moved into fieldContext_ and marked valid by a state flag, so that repeated
// general questions cost little. Callers get a reference to that one member, whose contents the
// next rebuild replaces. The single-field lookup bypasses this store and turns to the start of the
// first range when the caret lies outside the selection.
TField* TDocView::FindFieldAtCaret(int type) {
  const bool elsewhere = HasSelection() && !Selection.ContainsPosClosed(Caret);
  return FindFieldOfType(elsewhere ? Selection[0].Start : Caret, type);
}

const TFieldContext& TDocView::GetSelectionContext(int requestedType) {
  UpdateFieldIndex();
  // A request for a particular type always rebuilds, since the stored Requested list may have been
  // filled for another type.
  if (StateFlags[sfFieldContextValid] && requestedType == Any) return fieldContext_;
  TFieldContext context;
  std::unordered_set<const TField*> seen, notes;  // a note is met as itself and through its reference
  const auto add = [](TList<TField*>& list, TField* field) {
    if (field) list.Add(field);
  };
  const auto addNote = [&](TField* note) {
    if (note && notes.insert(note).second) add(note->Endnote ? context.Endnotes : context.Footnotes, note);
  };
  const auto addHeading = [&](int par) {
    const bool heading = GetStory(par) == stMainText && Pars[par]->Format[ppOutlineLevel] < BodyText;
    // Two ranges within paragraph 7 add it once: comparing with the last entry is enough while
    // paragraphs come in ascending order.
    if (!heading || (!context.Headings.IsEmpty() && context.Headings.Last() == par)) return;
    int first, last;
    if (!FindCollapsedRange(par, first, last)) context.Headings.Add(par);
  };
  // A caret right behind a field still stands at it, unless another one begins there.
  const auto findNear = [&](const TDocPos& pos, int kind, int type = Any) {
    if (TField* field = FindFieldAt(pos, kind, type)) return field;
    const TFlagScope closed(*this, {sfClosedFieldTest});
    return FindFieldAt(pos, kind, type);
  };

  if (HasSelection()) {
    for (const TFragment& fragment : Selection) {
      for (TField* field : CollectFieldsInRange(fragment)) {
        // The overlap is tested before the field is marked as seen; otherwise one that merely
        // borders this range would be lost to a later range that does overlap it.
        if (!IntersectFragments(fragment, {field->Start, field->End}) || !seen.insert(field).second) continue;
        if (field->IsField(ftHyperlink)) add(context.Hyperlinks, field);
        if (field->IsField(requestedType)) add(context.Requested, field);
        if (field->Kind == fkNote) addNote(field);
        if (field->Kind == fkNoteRef) addNote(field->Related);
        if (field->Kind == fkDropCap && Pars[field->Start.Par]->Has(pfDropCap)) add(context.DropCaps, field);
      }
      if (GetStory(fragment.Start.Par) != stMainText) continue;
      for (int par = fragment.Start.Par; par <= fragment.End.Par; par++) addHeading(par);
    }
    // Unlike the lists above, these look only at the start of the first range, so each gets one
    // entry at most.
    add(context.Tocs, FindFieldOfType(Selection[0].Start, ftToc));
    add(context.Indexes, FindFieldOfType(Selection[0].Start, ftIndex));
  } else {
    if (requestedType != Any) add(context.Requested, findNear(Caret, fkField, requestedType));
    add(context.Hyperlinks, findNear(Caret, fkField, ftHyperlink));
    const TField* reference = findNear(Caret, fkNoteRef);
    // Without a reference here, the caret may stand in the text of the note itself.
    addNote(reference ? reference->Related : FindMarkOfKind(Caret, fkNote));
    add(context.Tocs, findNear(Caret, fkField, ftToc));
    add(context.Indexes, findNear(Caret, fkField, ftIndex));
    addHeading(Caret.Par);
    add(context.DropCaps, Pars[Caret.Par]->GetDropCap());
  }

  // A note without a reference is ordered by its own start.
  const auto referencePos = [](const TField* note) { return note->Related ? note->Related->Start : note->Start; };
  const auto byReference = [&](const TField* a, const TField* b) {
    return ComparePos(referencePos(a), referencePos(b));
  };
  context.Footnotes.Sort(byReference);
  context.Endnotes.Sort(byReference);
  context.Notes = context.Footnotes;
  context.Notes.AddList(context.Endnotes);
  // Endnotes were appended behind the footnotes: references at 10 and 30, then 20, become 10, 20,
  // 30.
  context.Notes.Sort(byReference);
  fieldContext_ = std::move(context);
  StateFlags.set(sfFieldContextValid);
  return fieldContext_;
}
