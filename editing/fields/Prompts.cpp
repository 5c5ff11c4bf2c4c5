/*
 * Widens a caret or single selection that stands in a MACROBUTTON field to the field's whole
 * range, so that what is written next replaces the prompt.
 */
#include "editing/fields/Prompts.h"

#include "editing/DocEditing.h"

void SelectPrompt(TDocEditing& doc) {
  if (doc.Selection.Count() > 1) return;
  const bool selected = doc.HasSelection();
  const TFragment place = selected ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret};
  for (const TField* field : doc.CollectFieldsInRange(place)) {
    if (field->Kind != fkField || field->GetTypeName() != "MACROBUTTON") continue;
    const TFragment prompt = doc.GetFieldRange(*field);
    // A bare caret counts only strictly inside: at either edge it stays a caret.
    const bool within = selected ? prompt.Start <= place.Start && place.End <= prompt.End
                                 : prompt.Start < place.Start && place.End < prompt.End;
    if (within) doc.Selection = TCompoundFragment(prompt);
  }
}
