/*
 * Finds a page that shows a given header or footer and opens it there, or brings the user to the
 * story in which a range lies. Opening a header can lay out pages and insert header paragraphs, so
 * a range is noted before the switch and shifted afterwards by as much as its header moved.
 */
#include "editing/pages/HeaderPages.h"

#include <algorithm>

#include "document/layout/ResultPlaces.h"
#include "foundation/core/Host.h"

int FindPageShowing(const TDocEditing& doc, const TField* header) {
  const auto found = std::ranges::find_if(
      doc.Pages, [&](const auto& page) { return page->HeaderField == header || page->FooterField == header; });
  return found == doc.Pages.end() ? -1 : static_cast<int>(found - doc.Pages.begin());
}

bool OpenHeaderFooter(TDocEditing& doc, TField& header) {
  if (doc.EditedField == &header) return true;
  doc.SetViewMode(vmPageLayout);
  // The pages laid out so far may not reach the header, so it gets a second look once the rest are
  // there.
  if (FindPageShowing(doc, &header) < 0) doc.PaginateAll();
  const int page = FindPageShowing(doc, &header);
  if (page < 0) return false;
  // With a header open, toggling would leave it instead of changing to the other one.
  if (doc.EditedField)
    doc.EnterHeaderFooterEditing(&header, page);
  else
    doc.ToggleHeaderFooterEditing(&header, page);
  return doc.EditedField == &header;
}

bool OpenStoryOf(TDocEditing& doc, TFragment& range) {
  if (doc.GetStory(range.Start.Par) != stHeadersFooters) {
    doc.LeaveHeaderFooter();
    return true;
  }
  TField* header = doc.FindMarkOfKind(range.Start, fkHeaderFooter);
  const int before = header ? doc.GetFieldRange(*header).Start.Par : 0;
  TResultPlaces results(doc);  // of the page that was painted last
  results.Note({{range.Start.Par, 0}, range.End});
  if (!header || !OpenHeaderFooter(doc, *header)) {
    Host().ShowMessageBox("Aucune page ne montre cet en-tête ou ce pied de page.", bkInformation, bbOk);
    return false;
  }
  // A header that began at paragraph 40 and now begins at 42 moves both ends of the range by 2.
  const int moved = doc.GetFieldRange(*header).Start.Par - before;
  range = {results.Now(range.Start), results.Now(range.End)};
  range.Start.Par += moved;
  range.End.Par += moved;
  return true;
}
