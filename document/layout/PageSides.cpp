/*
 * Derives a page's side from its number, even being left, and there swaps mirrored margins: Left
 * 1000, Right 600 become 600, 1000.
 */
#include "document/layout/PageSides.h"

#include "document/layout/FieldResults.h"

bool IsLeftPage(const TPage& page) { return GetPageNumber(*page.Doc, page.PageIndex) % 2 == 0; }

TSideMargins GetSideMargins(const TPage& page) {
  const TPageSetup& setup = page.Section->PageSetup;
  if (setup.MirrorMargins && IsLeftPage(page)) return {setup.Right, setup.Left};
  return {setup.Left, setup.Right};
}
