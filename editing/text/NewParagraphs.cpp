/*
 * Builds paragraphs in a list of their own, where they can be changed before they enter the
 * document. Rearrange, for one, takes copies from CopyPars, gives them other ends with SetEndMark
 * and then puts them in place of the originals.
 */
#include "editing/text/NewParagraphs.h"

#include "editing/DocEditing.h"
#include "editing/places/ChapterPages.h"
#include "editing/places/CollapsedText.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/PartedBreaks.h"

TPar* AddCellPar(TDocEditing& doc, TParList& pars, const TParFormat& format, const TCharFormat& charFormat,
                 TTableRow* rowEnd) {
  TPar* par = pars.Add(std::make_unique<TPar>(doc));
  par->Content.AddFirstFormat(charFormat);
  if (rowEnd)
    par->Content.AddTag(tkRowEnd, rowEnd->Handle());
  else
    par->Content.AddTag(tkCellEnd);
  par->Format = format;
  // The format may come from a collapsed paragraph, and the new one must not take that over.
  par->Format.Set(ppCollapsed, 0);
  return par;
}

TParList CopyPars(TDocEditing& doc, int first, int last) {
  TParList pars;
  for (int p = first; p <= last; p++) {
    TPar* copy = pars.Add(std::make_unique<TPar>(doc));
    copy->Content = doc.Pars[p]->Content;
    copy->Format = doc.Pars[p]->Format;
    // Only these flags are carried over; others stay as a new paragraph has them.
    copy->Flags |= doc.Pars[p]->Flags & (pfFolded | pfMapSelected | uint32_t{pfPartedBreak} | pfEndsForOthers |
                                         pfAddedForOthers | pfCameWithOthers | pfBeginning | pfFold);
  }
  return pars;
}

void SetEndMark(TPar& par, int kind, uint32_t value) {
  // Searches from the back for the first item of length 1 and steps over others behind it. Without
  // such an item nothing changes.
  for (int32_t unit = par.Content.UnitCount(); unit > 0;) {
    const TContentItem item = par.Content.ItemBefore(unit);
    if (item.Length() == 1) {
      par.Content.Delete(item.Unit, TContent::TagUnits);
      par.Content.InsertTag(item.Unit, kind, value);
      par.ContentChanged();
      return;
    }
    unit = item.Unit;
  }
}
