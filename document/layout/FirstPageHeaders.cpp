/*
 * The constructor saves the header and footer paragraphs that hold fields before new results are
 * written into them, and the destructor moves the saved state back by paragraph index, so no
 * paragraph may be added or removed in between.
 */
#include "document/layout/FirstPageHeaders.h"

#include <set>

#include "document/layout/Box.h"
#include "document/layout/FieldResults.h"

TFirstPageHeaders::TFirstPageHeaders(TDocLayout& doc) : doc_(doc), still_(doc, {sfPaintLocked}) {
  if (doc.PostActions.FirstPage != TPostActions::None) return;  // pages that wait to be made anew may name what is gone
  std::set<const TField*> done;
  for (const auto& page : doc.Pages) {
    for (TField* field : {page->HeaderField, page->FooterField}) {
      if (field && done.insert(field).second) Exchange(*field, page->PageIndex);
    }
  }
}

TFirstPageHeaders::~TFirstPageHeaders() {
  for (TSaved& saved : saved_) {
    TPar& par = *doc_.Pars[saved.Par];
    par.Content = std::move(saved.Content);
    par.Flags = saved.Flags;
    par.Spelling = std::move(saved.Spelling);
    doc_.FieldsMoved(saved.Par, saved.Par);
  }
  doc_.ViewChanged();
}

void TFirstPageHeaders::Exchange(TField& headerFooter, int page) {
  const TFragment range = doc_.GetFieldRange(headerFooter);
  for (int index = range.Start.Par; index <= range.End.Par; index++) {
    TPar& par = *doc_.Pars[index];
    // Content is copied, as the update still works on it, while the spelling state is moved out
    // and comes back at the end.
    if (par.Has(pfFields)) saved_.push_back({index, par.Content, par.Flags, std::move(par.Spelling)});
  }
  UpdateHeaderFields(doc_, headerFooter, page);
}
