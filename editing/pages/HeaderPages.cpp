#include "editing/pages/HeaderPages.h"

#include <algorithm>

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
  doc.EditedField ? doc.EnterHeaderFooterEditing(&header, page) : doc.ToggleHeaderFooterEditing(&header, page);
  return doc.EditedField == &header;
}
