/*
 * Finds where the caret lands when it moves by a word. Inside a paragraph the word borders come
 * from TWordText, corrected for numbers and, with eoWholeAddresses, for web addresses; at a
 * paragraph's edge the step goes to a neighbouring one, past hidden ones.
 */
#include "document/view/WordSteps.h"

#include <algorithm>

#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/EditOptions.h"

TDocPos GetPrevWordStart(TDocView& doc, const TDocPos& pos) {
  if (pos.Offset <= 0) {
    const int first = GetNavigationRange(doc).Start.Par;
    int par = pos.Par - 1;
    while (par > first && doc.IsParHidden(par)) par--;
    if (par < first) return pos;
    // The place before the paragraph mark; an empty paragraph gives 0.
    return {par, std::max(0, doc.GetParLength(par) - 1)};
  }
  const TWordText text(*doc.Pars[pos.Par]);
  int start = text.PrevWordStart(std::min(pos.Offset, doc.GetParLength(pos.Par)));
  // A border inside a number doesn't count: the search goes on until it has left the number.
  while (IsWithinNumber(text.Text(), start) || IsWithinNumber(text.Text(), start - 1))
    start = text.PrevWordStart(IsWithinNumber(text.Text(), start) ? start : start - 1);
  if (EditOptions.Flags & eoWholeAddresses) {
    const TDocSpan address = GetUrlAt(doc, {pos.Par, start});
    if (address.Length > 0 && address.Pos.Offset < start) return address.Pos;
  }
  return {pos.Par, start};
}

TDocPos GetNextWordStart(TDocView& doc, const TDocPos& pos) {
  const int last = GetNavigationRange(doc).End.Par;
  const int mark = doc.GetParLength(pos.Par) - 1;
  if (pos.Offset >= mark) {
    int par = pos.Par + 1;
    while (par < last && doc.IsParHidden(par)) par++;
    // Nothing follows, so the caret goes behind the last mark, and never backwards.
    if (par > last) return {pos.Par, std::max(pos.Offset, mark + 1)};
    return {par, 0};
  }
  const TWordText text(*doc.Pars[pos.Par]);
  int start = text.NextWordStart(pos.Offset);
  while (IsWithinNumber(text.Text(), start) || IsWithinNumber(text.Text(), start - 1))
    start = text.NextWordStart(start + IsWithinNumber(text.Text(), start));
  if (EditOptions.Flags & eoWholeAddresses) {
    const TDocSpan address = GetUrlAt(doc, pos);
    const int end = address.Pos.Offset + address.Length;
    // Searching from the address's last character finds the word after it.
    if (address.Length > 0 && end > start) start = text.NextWordStart(end - 1);
  }
  return {pos.Par, start};
}
