/*
 * Builds a separate document from the selection by writing it out in the copy format and loading
 * it back. The new document then gets the title, page and section settings of the original, and
 * its list and note numbers are carried over so that they read as in the whole text.
 */
#include "ui/dialogs/printing/SelectedText.h"

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/ShownNumbers.h"
#include "formats/paste/Copy.h"
#include "foundation/core/Errors.h"

namespace {

void KeepNoteNumbers(TDoc& part, TDoc& doc) {
  doc.UpdateFieldIndex();
  for (const bool endnotes : {false, true}) {
    const TField* first = nullptr;
    for (int i = 0; i < doc.FieldObjects.Count(); i++) {
      const TField* field = doc.FieldObjects[i];
      const bool counts = field->Kind == fkNoteRef && field->Flags & ffAutoNumber && field->Related &&
                          field->Related->Endnote == endnotes && doc.Selection.ContainsPos(field->Start);
      // Compared by position, so the order of the index doesn't matter.
      if (counts && (!first || field->Start < first->Start)) first = field;
    }
    TNoteOptions& options = endnotes ? part.Sections[0]->EndnoteOptions : part.Sections[0]->FootnoteOptions;
    // If the first selected footnote is number 4, the part starts at 4. Notes that restart
    // elsewhere keep their own start.
    if (first && options.Restart == nrContinuous) options.StartAt = first->Counter;
  }
}

}  // namespace

void LoadSelection(TDoc& part, TDoc& doc) {
  part.StateFlags.set(sfQuietLoad);
  if (!part.LoadBytes(doc.WriteRanges(GetCopiedRanges(doc)), FormatOfCopy(doc)))
    throw Exception("Impossible d'imprimer la sélection.");
  part.Props.Title = doc.Props.Title;
  const int first = GetFirstSelectedPar(doc);
  TSectionSettings settings = *doc.GetSection(first);
  settings.PageSetup = doc.GetPageSetupSection(first)->PageSetup;
  if (doc.GetStory(first) == stHeadersFooters) settings.Format = {};  // they span the columns
  part.Sections[0]->AssignFormat(settings);
  ShowNumbers(part, GetShownNumbers(doc));
  // Comes after AssignFormat, as it reads the note options of that section.
  KeepNoteNumbers(part, doc);
  part.StructureChanged();
}
