/*
 * Copies the note options of the section where the selection starts into each section that comes.
 */
#include "formats/paste/ComingNotes.h"

#include "formats/DocFiles.h"

void NumberNotesAlike(TDocFiles& doc, TDocFiles& content) {
  const TSection& here = *doc.GetSection(doc.GetSelStartPos().Par);
  for (const auto& section : content.Sections) {
    section->FootnoteOptions = here.FootnoteOptions;
    section->EndnoteOptions = here.EndnoteOptions;
  }
}
