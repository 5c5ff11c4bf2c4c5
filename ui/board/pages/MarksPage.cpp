/*
 * Keeps a list control in step with the marks of a document, and remembers for each document the
 * chosen mark and the scroll position. Refresh compares the marks with inText_ and calls Refill
 * only when they, their order, the document or the sorting differ. Refill builds shown_, which
 * every row index refers to, so an index holds only until the next refill; what must outlast it is
 * kept as a handle.
 */
#include "ui/board/pages/MarksPage.h"

#include <set>

#include "commands/Commands.h"
#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"

TMarksPage::TMarksPage(TComponent* owner, TGeneralFlag sortFlag, int goToCommand, int deleteCommand)
    : TBoardPage(owner), List(CreateControl<TBoardList>(this)), sortFlag_(sortFlag) {
  List->MultiSelect = true;
  List->ItemText = [this](int index) { return NameOf(index); };
  List->OnHover = [this](TDoc& doc, int index) { PreviewMark(doc, index); };
  List->OnChange = [this](TDoc& doc) {
    memories_[doc].Chosen = shown_[static_cast<size_t>(List->GetItemIndex())].Handle;
    Host().RequestUIUpdate();
  };
  List->OnActivate = [goToCommand](TDoc& doc) {
    doc.AcceptPreview(true);
    ExecuteCommand(goToCommand);
  };
  List->OnDelete = [deleteCommand](TDoc&) { ExecuteCommand(deleteCommand); };
}

void TMarksPage::Refresh(TDoc& doc) {
  const TList<TField*>& marks = CollectMarks(doc);
  // The stored pointer is only compared, never followed, as its field may be gone; the handle
  // tells a new field at the same address from the old one.
  const auto same = [](const TField* field, const TMark& mark) {
    return field->Handle() == mark.Handle && field == mark.Field && field->Code == mark.Code;
  };
  const bool sorted = GeneralOptions.Flags & sortFlag_;
  if (serial_ == doc.Serial && sorted == sorted_ &&
      std::equal(marks.begin(), marks.end(), inText_.begin(), inText_.end(), same)) {
    return;
  }
  sorted_ = sorted;
  Refill(doc, marks);
}

void TMarksPage::Refill(TDoc& doc, const TList<TField*>& marks) {
  for (TDoc* open : CommandHost.Documents()) {
    // Before serial_ changes, for the rows still belong to the document it names.
    if (open->Serial == serial_) memories_[*open].TopRow = List->GetTopRow();
  }
  const bool sameDocument = std::exchange(serial_, doc.Serial) == doc.Serial;
  TMemory& memory = memories_[doc];
  std::set<uint32_t> known;
  for (const TMark& mark : std::exchange(inText_, {})) known.insert(mark.Handle);
  // The first mark, if the caret stands before them all; otherwise the last that starts at or
  // before it. With marks at 10, 40 and 90 and the caret at 50, it is the one at 40.
  uint32_t nearest = marks.IsEmpty() ? 0 : marks[0]->Handle();
  for (TField* mark : marks) {
    inText_.push_back({mark, mark->Handle(), mark->Code, GetName(*mark)});
    // Not on a change of document, where every mark would seem new. Of several new ones the last
    // is chosen.
    if (sameDocument && !known.contains(mark->Handle())) memory.Chosen = mark->Handle();  // a new one
    if (mark->Start <= doc.Caret) nearest = mark->Handle();
  }
  shown_ = inText_;
  if (sorted_) std::ranges::stable_sort(shown_, [this](auto& a, auto& b) { return ComesBefore(a.Name, b.Name); });
  if (std::ranges::find(shown_, memory.Chosen, &TMark::Handle) == shown_.end()) memory.Chosen = nearest;

  List->SetCount(static_cast<int>(shown_.size()));
  // After the count is set, since an override may loop over the rows.
  MarksChanged();
  List->SetItemIndex(static_cast<int>(std::ranges::find(shown_, memory.Chosen, &TMark::Handle) - shown_.begin()));
  List->SetTopRow(memory.TopRow);
  List->ScrollIntoView(List->GetItemIndex());
}

void TMarksPage::Choose(const TDoc& doc, int index) {
  memories_[doc].Chosen = shown_[static_cast<size_t>(index)].Handle;
  List->SetItemIndex(index);
  List->ScrollIntoView(index);
}

TList<TField*> TMarksPage::GetSelected() const {
  TList<TField*> marks;
  for (const int index : List->GetSelection()) marks.Add(&GetMark(index));
  return marks;
}

void TMarksPage::RememberNeighbour(TDoc& doc) {
  // Takes the first unselected row from the current one down, else the nearest above. Of five rows
  // with 3 and 4 selected, it runs to 5, then back to 2; with all selected it ends at -1 and
  // stores 0.
  int index = List->GetItemIndex();
  while (index < List->GetCount() && List->IsSelected(index)) index++;
  if (index == List->GetCount()) {
    do index--;
    while (index >= 0 && List->IsSelected(index));
  }
  memories_[doc].Chosen = index < 0 ? 0 : shown_[static_cast<size_t>(index)].Handle;
}

// A mark without text shows with the characters beside it.
void TMarksPage::PreviewMark(TDoc& doc, int index) {
  // May change the number of rows, so the index is tested only afterwards.
  Refresh(doc);
  if (index < 0 || index >= List->GetCount() || !WantsHoverPreviews() || doc.EditedField) return doc.CancelPreview();
  TFragment range = doc.GetFieldRange(GetMark(index));
  if (range.Start == (doc.IsPreviewShown() ? doc.Preview.Caret : doc.Caret)) return doc.CancelPreview();
  if (IsFragmentEmpty(range)) {
    // Each comparison counts as 0 or 1. In a paragraph of length 10, a mark at 4 widens to 3 to 5,
    // one at 0 to 0 to 1, and one at 9 to 8 to 9.
    range.Start.Offset -= range.Start.Offset > 0;
    range.End.Offset += range.End.Offset + 1 < doc.GetParLength(range.End.Par);
  }
  doc.StartPreview(range, true);
}
