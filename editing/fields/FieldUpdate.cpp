#include "editing/fields/FieldUpdate.h"

#include "editing/DocEditing.h"

namespace {

void Update(TDocEditing& doc, const TFragment& range) {
  const TFlagScope still(doc, {sfNoCaretScroll, sfKeepSelectionCaret});
  doc.Do.UpdateFields(range);
}

}  // namespace

void UpdateFieldsForPrinting(TDocEditing& doc) {
  if (GeneralOptions.Flags & gfUpdateFieldsAtPrinting) Update(doc, doc.GetMainTextRange());
}

void UpdatePreviewFields(TDocEditing& doc) {
  doc.StateFlags.set(sfPreviewFields);
  doc.UpdateFieldIndex();
  if (doc.Fields.IsEmpty()) return;
  doc.Paginate(0, 0);
  const TLine* last = doc.PageCount() > 0 ? doc.Pages[0]->LastLine(1 << stMainText) : nullptr;
  if (last) Update(doc, {{0, 0}, doc.GetParEndPos(last->Par->GetIndex())});
}
