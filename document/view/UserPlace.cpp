/*
 * Puts back the caret, anchor and selection kept at construction, then repaints; when caret and
 * selection are unchanged it does nothing, whatever the anchor.
 */
#include "document/view/UserPlace.h"

#include "document/model/StateFlags.h"
#include "foundation/core/Host.h"

void TUserPlace::GoBack(TDocView& doc) const {
  if (doc.Caret == caret_ && doc.Selection == selection_) return;
  const TFlagScope still(doc, {sfKeepShapeSelection, sfNoCaretScroll});
  doc.Selection = selection_;
  doc.SetCaretAt(caret_.Par, caret_.Offset, caret_.Line);
  doc.Anchor = anchor_;
  doc.SelectionChanged();
  doc.Repaint();
  Host().RequestUIUpdate();
}
