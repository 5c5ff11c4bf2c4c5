// Footnotes and endnotes: a reference in the text, and a text of its own in the story of the notes, where the notes
// stand in the order of their references.
#include <algorithm>

#include "editing/DocEditing.h"

// In front of which paragraph the text of a note goes whose reference stands there.
int TDocEditing::FindNotePlace(const TDocPos& reference, bool endnote) {
  const TStory story = endnote ? stEndnotes : stFootnotes;
  // Positions are compared below, so the index has to be current.
  UpdateFieldIndex();
  for (const TField* field : Fields) {
    // The comparison is strict, so a reference that was just inserted at this position does not
    // find itself.
    if (field->Kind != fkNoteRef || !(reference < field->Start) || !field->Related) continue;
    if (field->Related->Endnote == endnote) return field->Related->Start.Par;
  }
  // No later reference of this kind: the note goes behind the last one.
  return GetStoryEnd(story) + 1;
}

// Inserts the reference at the end of the selection or at the caret, builds the note's paragraph,
// and places it among the other notes. The caret ends up in the new note.
void TDocEditing::InsertNote(bool endnote) {
  SkipRowEndAtCaret();
  if (GetStory(Caret.Par) != stMainText) return;  // notes have no notes
  const TDocPos pos = HasSelection() ? Selection[0].End : Caret;
  Selection.Reset();
  Caret = pos;
  EnsureBuiltinStyle(endnote ? siEndnoteText : siFootnoteText);
  UpdateInsertFormat(pos);

  TField* reference = NewField(fkNoteRef);
  TField* note = NewField(fkNote);
  reference->Flags = ffAutoNumber;
  note->Endnote = endnote;
  // Ties the note to its reference; FindNotePlace follows this link from reference to note.
  note->Relate(reference);
  TTextBlock block;
  TCharFormat raised = InsertFormat;
  OverrideCharProps(raised, endnote ? EndnoteRefFormat : FootnoteRefFormat);
  block.Tail.AddTag(tkFieldBegin, reference->Handle());
  block.Tail.AddFormat(raised, TCharFormat());
  block.Tail.AddTag(tkChar, scNoteMark);
  block.Tail.AddTag(tkFieldEnd, reference->Handle());
  InsertBlock(std::move(block), pos);

  TField* mark = NewField(fkNoteMark);
  TParList pars;
  TPar* par = pars.Add(std::make_unique<TPar>(*this));
  TCharFormat charFormat = DefaultCharFormat();
  if (const int style = Styles.IndexOfId(endnote ? siEndnoteText : siFootnoteText); style >= 0) {
    Styles[style]->ResolveFormat(&charFormat, &par->Format, TStyle::ListIndents);
    par->Format.Set(ppStyle, style);
    FillUnsetParProps(par->Format, DefaultParFormat());
  }
  // The note continues in the language of the place it was inserted from.
  charFormat[cpLanguage] = InsertFormat[cpLanguage];
  raised = charFormat;
  OverrideCharProps(raised, endnote ? EndnoteRefFormat : FootnoteRefFormat);
  TContent& text = par->Content;
  text.AddTag(tkFieldBegin, note->Handle());
  text.AddTag(tkFieldBegin, mark->Handle());
  text.AddFormat(raised, DefaultCharFormat());
  text.AddTag(tkChar, scNoteMark);
  text.AddTag(tkFieldEnd, mark->Handle());
  // Ends the format of the mark, so that the blank and the text of the note do not inherit it.
  text.AddFormat(charFormat, raised);
  text.AddText(u" ");
  text.AddTag(tkChar, scParEnd);
  // Closed behind the paragraph end, so the note's field encloses the whole paragraph.
  text.AddTag(tkFieldEnd, note->Handle());
  // The place depends on where the reference stands now, so the reference has to be in the text
  // already.
  const int place = FindNotePlace(GetFieldRange(*reference).Start, endnote);
  ReplacePars(place, 0, std::move(pars), endnote ? stEndnotes : stFootnotes);
  Caret = {place, GetParLength(place) - 1};
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}
