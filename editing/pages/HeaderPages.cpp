#include "editing/pages/HeaderPages.h"

#include <algorithm>

#include "document/layout/ResultPlaces.h"
#include "foundation/core/Host.h"

bool OpenHeaderFooter(TDocEditing& doc, TField& header) {
  if (doc.EditedField == &header) return true;
  doc.SetViewMode(vmPageLayout);
  const auto find = [&] {
    return std::ranges::find_if(
        doc.Pages, [&](const auto& page) { return page->HeaderField == &header || page->FooterField == &header; });
  };
  if (find() == doc.Pages.end()) doc.PaginateAll();
  const auto found = find();
  if (found == doc.Pages.end()) return false;
  const int page = static_cast<int>(found - doc.Pages.begin());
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
  const int moved = doc.GetFieldRange(*header).Start.Par - before;
  range = {results.Now(range.Start), results.Now(range.End)};
  range.Start.Par += moved;
  range.End.Par += moved;
  return true;
}
