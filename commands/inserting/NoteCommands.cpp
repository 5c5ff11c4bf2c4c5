// Footnotes and endnotes: inserting, converting, selecting and deleting them, and going from one to the next.
#include "commands/inserting/NoteCommands.h"

#include <algorithm>

#include "commands/CommandTables.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "foundation/text/Tables.h"
#include "ui/EditCommandIds.h"

// Finds the notes that the selection or the caret touches, and converts, deletes or selects them,
// or leads from a note to its reference and back. Note and reference are two fields joined by
// Related, and notes without a partner are passed over, so the rest can follow Related unchecked.
// The kind of note and the direction are template arguments, which gives each entry of the table a
// function of its own. Functions that take the first selected note rely on the test beside them in
// the table.
TDisabledReason CanEditNotes(const TCommandCall& call) {
  return call.Target && call.Doc().EditedField ? drEditingHeader : NeedsText(call);
}

namespace {

enum TNoteKinds { Footnotes, Endnotes, AllNotes };

// Selected themselves or by their references, or at the caret.
TList<TField*> SelectedNotes(TDoc& doc, TNoteKinds kind) {
  const TFieldContext& context = doc.GetSelectionContext();
  TList<TField*> notes;
  for (TField* note : kind == AllNotes ? context.Notes : kind == Endnotes ? context.Endnotes : context.Footnotes) {
    // This is what lets ReferencesOf and the commands below use Related without asking for null.
    if (note->Related) notes.Add(note);
  }
  return notes;
}

TList<TField*> ReferencesOf(TList<TField*> notes) {
  // Overwrites its own copy of the list, so the caller's notes stay as they are.
  for (TField*& note : notes) note = note->Related;
  return notes;
}

// The note whose text holds the caret; null outside notes.
TField* NoteAtCaret(TDoc& doc) {
  return doc.IsNotePar(doc.Caret.Par) ? doc.FindMarkOfKind(doc.Caret, fkNote) : nullptr;
}

template <TNoteKinds Kind>
TDisabledReason Has(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (!SelectedNotes(call.Doc(), Kind).IsEmpty()) return Enabled;
  return Kind == AllNotes ? drNoNote : Kind == Endnotes ? drNoEndnote : drNoFootnote;
}

template <TNoteKinds Kind>
TDisabledReason HasOnly(const TCommandCall& call) {
  constexpr TNoteKinds Other = Kind == Endnotes ? Footnotes : Endnotes;
  // Converting needs one kind alone. With a footnote and an endnote selected, both conversions are
  // refused and cmSwapNotes remains. Without a document Has<Kind> gives the reason.
  if (Has<Other>(call) != Enabled) return Has<Kind>(call);
  return Kind == Endnotes ? drNoEndnote : drNoFootnote;
}

template <TNoteKinds Kind>
TDisabledReason HasOne(const TCommandCall& call) {
  const TDisabledReason reason = Has<Kind>(call);
  // Counted only once Has has found a document. Enabled therefore means exactly one note, which
  // SwapNoteAndReference needs.
  return reason == Enabled && SelectedNotes(call.Doc(), Kind).Count() > 1 ? drSeveralNotes : reason;
}

// From inside a note the same key leads back to the text.
void Insert(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!SelectionInNotes(doc)) return doc.Do.InsertNote(call.Id == cmInsertEndnote);
  // Either command leads back, whatever the kind of the note, and the caret lands behind the
  // reference. A note without one leaves it where it is.
  const TField* note = doc.FindMarkOfKind(doc.GetSelStartPos(), fkNote);
  if (note && note->Related) GoTo(doc, doc.GetFieldRange(*note->Related).End);
}

// Takes both kinds; the tests in the table decide which mixtures get here.
void Convert(const TCommandCall& call) { call.Doc().Do.ConvertNotes(SelectedNotes(call.Doc(), AllNotes)); }

// A note goes with its reference.
template <TNoteKinds Kind>
void Delete(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Only the references are named for deletion, all in one call.
  doc.Do.DeleteText(RangesOfFields(doc, ReferencesOf(SelectedNotes(doc, Kind))));
  PlayEventSound(esDeleted);
}

template <TNoteKinds Kind>
void SelectNotes(const TCommandCall& call) {
  SelectFieldList(call.Doc(), SelectedNotes(call.Doc(), Kind));
}

template <TNoteKinds Kind>
void SelectReferences(const TCommandCall& call) {
  SelectFieldList(call.Doc(), ReferencesOf(SelectedNotes(call.Doc(), Kind)));
}

template <TNoteKinds Kind>
void SwapNoteAndReference(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TField& note = *SelectedNotes(doc, Kind)[0];
  // NoteAtCaret merely tells on which side the caret is; the note itself comes from the selection.
  GoTo(doc, doc.GetFieldRange(NoteAtCaret(doc) ? *note.Related : note).Start);
}

// The place behind the note's number, where one goes on writing.
TDocPos TextStart(TDoc& doc, const TField& note) {
  const TField* mark = doc.FindMarkOfKind(note.Start, fkNoteMark);
  TDocPos start = mark ? mark->End : note.Start;
  const std::u16string text = doc.Pars[start.Par]->GetText();
  // Never passes the last character, even if it is blank: with three characters and the number's
  // end at 1, two blanks move the start to 2 and no further.
  while (start.Offset + 1 < std::ssize(text) && BlankOrTabChars.Contains(text[static_cast<size_t>(start.Offset)])) {
    start.Offset++;
  }
  return start;
}

// A step goes from note to note, or in the text from reference to reference, and stops at the first and the last.
// Without one the way leads from a note to its reference, and from the text into the nearest note ahead.
template <TNoteKinds Kind, int Step>
void GoToNote(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Comes first, as the caret is compared with the references below.
  doc.LeaveHeaderFooter();
  std::vector<const TField*> notes;
  for (const TField* note : doc.CollectFields(doc.GetStoryRange(Kind == Endnotes ? stEndnotes : stFootnotes), fkNote)) {
    if (note->Related && note->Endnote == (Kind == Endnotes)) notes.push_back(note);
  }
  if (notes.empty()) return;
  // Outside notes NoteAtCaret is null, which isn't in the list, so the index equals the size. A
  // caret in a note of the other kind gives the same.
  auto index = std::ranges::find(notes, NoteAtCaret(doc)) - notes.begin();
  const bool inNotes = index < std::ssize(notes);
  const auto count = [&](auto passed) { return std::ranges::count_if(notes, passed, &TField::Related); };
  if (inNotes) {
    index += Step;
  } else if (Step < 0) {
    // The number of references passed serves as an index, which needs notes in the order of their
    // references. With references at 10, 20 and 30 and the caret at 25, two lie before it, and
    // index 1 is the one at 20.
    index = count([&](const TField* reference) { return reference->Start < doc.Caret; }) - 1;
  } else {
    // With the same caret the count is 2, the reference at 30. One that starts right at the caret
    // counts as passed, so a step moves on from it.
    index = count([&](const TField* reference) { return reference->Start <= doc.Caret; });
    // A caret still within or just behind a reference means that one: if it runs from 20 to 21 and
    // the caret is at 21, index 2 goes back to 1.
    if (Step == 0 && index > 0 && doc.Caret <= notes[static_cast<size_t>(index) - 1]->Related->End) index--;
  }
  // Brings -1 to the first note and the size to the last; the list isn't empty here.
  const TField& note = *notes[static_cast<size_t>(std::clamp<ptrdiff_t>(index, 0, std::ssize(notes) - 1))];
  // Stepping stays on its side, and without a step the side changes. So the target is a note when
  // stepping in notes or jumping from the text, otherwise a reference.
  GoTo(doc, inNotes == (Step != 0) ? TextStart(doc, note) : note.Related->Start);
}

}  // namespace

void AddNoteCommands() {
  static const TCommand commands[] = {
      {{cmInsertFootnote, cmInsertEndnote}, CanEditNotes, Insert},
      {{cmConvertToFootnotes}, HasOnly<Endnotes>, Convert},
      {{cmConvertToEndnotes}, HasOnly<Footnotes>, Convert},
      {{cmSwapNotes}, Has<AllNotes>, Convert},
      {{cmDeleteNotes}, Has<AllNotes>, Delete<AllNotes>},
      {{cmDeleteFootnotes}, Has<Footnotes>, Delete<Footnotes>},
      {{cmDeleteEndnotes}, Has<Endnotes>, Delete<Endnotes>},
      {{cmGoToFootnote}, NeedsText, GoToNote<Footnotes, 0>},
      {{cmGoToEndnote}, NeedsText, GoToNote<Endnotes, 0>},
      {{cmPreviousFootnote}, NeedsText, GoToNote<Footnotes, -1>},
      {{cmNextFootnote}, NeedsText, GoToNote<Footnotes, 1>},
      {{cmPreviousEndnote}, NeedsText, GoToNote<Endnotes, -1>},
      {{cmNextEndnote}, NeedsText, GoToNote<Endnotes, 1>},
      {{cmFootnoteOrReference}, HasOne<Footnotes>, SwapNoteAndReference<Footnotes>},
      {{cmEndnoteOrReference}, HasOne<Endnotes>, SwapNoteAndReference<Endnotes>},
      {{cmSelectFootnoteRefs}, Has<Footnotes>, SelectReferences<Footnotes>},
      {{cmSelectEndnoteRefs}, Has<Endnotes>, SelectReferences<Endnotes>},
      {{cmSelectFootnotes}, Has<Footnotes>, SelectNotes<Footnotes>},
      {{cmSelectEndnotes}, Has<Endnotes>, SelectNotes<Endnotes>},
  };
  AddCommands(commands);
}
