#include "document/layout/PageSides.h"

#include "document/layout/FieldResults.h"

bool IsLeftPage(const TPage& page) { return GetPageNumber(*page.Doc, page.PageIndex) % 2 == 0; }

TSideMargins GetSideMargins(const TPage& page) {
  const int likeFirst = 0, likeSecond = 1;
  return GetPageSideMargins(page.Section->PageSetup, IsLeftPage(page) ? likeSecond : likeFirst);
}
