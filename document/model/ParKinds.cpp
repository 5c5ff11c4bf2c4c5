/*
 * Asks from break to heading to list item, and the first test that holds decides; a paragraph with
 * no text before its mark is never a break.
 */
#include "document/model/ParKinds.h"

#include "document/model/Par.h"
#include "foundation/managers/Styles.h"

TParKind KindOf(const TPar& par) {
  const int32_t text = par.Length() - 1;  // without the mark
  if (text > 0 && par.OnlyBreaksBefore(text)) return mkBreak;
  const TStyle* style = par.GetStyle();
  if (par.Format[ppOutlineLevel] < BodyText || (style && (style->IsHeading() || style->StoredName == u"Title")))
    return mkHeading;
  return par.GetList() ? mkItem : mkText;
}
