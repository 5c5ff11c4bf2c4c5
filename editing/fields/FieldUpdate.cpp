#include "editing/fields/FieldUpdate.h"

#include "editing/DocEditing.h"
#include "foundation/settings/Options.h"

namespace {

void UpdateMainText(TDocEditing& doc) {
  const TFlagScope still(doc, {sfNoCaretScroll, sfKeepSelectionCaret});
  doc.Do.UpdateFields(doc.GetMainTextRange());
}

}  // namespace

void UpdateFieldsForPrinting(TDocEditing& doc) {
  if (GeneralOptions.Flags & gfUpdateFieldsAtPrinting) UpdateMainText(doc);
}

void UpdatePreviewFields(TDocEditing& doc) {
  doc.StateFlags.set(sfPreviewFields);
  UpdateMainText(doc);
}
