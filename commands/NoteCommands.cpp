// Footnotes and endnotes.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/NavigationCommands.h"

namespace {

// The note whose text holds the caret; null outside notes.
TField* NoteAtCaret(TDoc& doc) {
  // The paragraph is tested first, so no mark is looked for in the other stories.
  return doc.IsNotePar(doc.Caret.Par) ? doc.FindMarkOfKind(doc.Caret, fkNote) : nullptr;
}

constexpr bool IsEndnoteCommand(int id) {
  // Of the numbers in the table below, the rest mean footnotes, except 5062, which takes both
  // kinds. This function says false for it, so callers must test 5062 first.
  return id == 5064 || id == 5066 || id == 5076 || id == 5081 || id == 5086 || id == 5052;
}

// The references that the command is about: those selected, or that of the note with the caret.
std::vector<TField*> References(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TFieldContext& context = doc.GetSelectionContext();
  const TList<TField*>& marks = call.Id == 5062             ? context.Notes
                                : IsEndnoteCommand(call.Id) ? context.Endnotes
                                                            : context.Footnotes;
  std::vector<TField*> references;
  for (TField* mark : marks) {
    // The selection can touch a note at three marks. The reference counts as it is, the note leads
    // to its reference through Related, and the mark within the note's text first needs the note
    // around it.
    TField* reference = mark->Kind == fkNoteRef ? mark : mark->Kind == fkNote ? mark->Related : nullptr;
    if (mark->Kind == fkNoteMark) {
      const TField* note = doc.FindMarkOfKind(doc.GetFieldRange(*mark).Start, fkNote);
      reference = note ? note->Related : nullptr;
    }
    // Two marks of one note lead to the same reference, which is kept once.
    if (reference && std::find(references.begin(), references.end(), reference) == references.end())
      references.push_back(reference);
  }
  const TField* own = NoteAtCaret(doc);
  // The caret's own note counts only when the selection gave nothing, and only if its kind suits
  // the command: 5063 in an endnote finds none.
  if (references.empty() && own && own->Related && (call.Id == 5062 || own->Endnote == IsEndnoteCommand(call.Id)))
    references.push_back(own->Related);
  return references;
}

TDisabledReason HasNotes(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  if (!References(call).empty()) return Enabled;
  return call.Id == 5062 ? drNoNote : IsEndnoteCommand(call.Id) ? drNoEndnote : drNoFootnote;
}

void Insert(const TCommandCall& call) { call.Doc().Do.InsertNote(IsEndnoteCommand(call.Id)); }

// From the reference to the note, or back.
void GoToOtherEnd(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // HasNotes has made sure that there is at least one. Of several, the first is taken.
  const TField& reference = *References(call)[0];
  // With the caret in a note the way leads back to the reference, otherwise to the note.
  const TField& target = NoteAtCaret(doc) || !reference.Related ? reference : *reference.Related;
  GoTo(doc, doc.GetFieldRange(target).Start);
}

TCompoundFragment RangesOf(TDoc& doc, const std::vector<TField*>& references, bool notes) {
  TCompoundFragment ranges;
  // The flag chooses between the notes' own text and the references to them.
  for (const TField* reference : references) ranges.Gather(doc.GetFieldRange(notes ? *reference->Related : *reference));
  ranges.Normalize();
  return ranges;
}

void Select(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // 5085 and 5086 select the text of the notes, 5080 and 5081 the references.
  doc.Selection = RangesOf(doc, References(call), call.Id >= 5085);
  doc.SelectionChanged();
  doc.GoToSelectionStart();
  doc.Repaint();
}

// A note goes with its reference.
void Delete(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.Do.DeleteText(RangesOf(doc, References(call), false));
  PlayEventSound(esDeleted);
}

}  // namespace

void AddNoteCommands() {
  // Inserting asks only whether a break may stand here; the other commands need a note to work on.
  static const TCommand commands[] = {
      {{5051, 5052}, CanInsertBreak, Insert},
      {{5062, 5063, 5064}, HasNotes, Delete},
      {{5065, 5066, 5075, 5076}, HasNotes, GoToOtherEnd},
      {{5080, 5081, 5085, 5086}, HasNotes, Select},
  };
  AddCommands(commands);
}
