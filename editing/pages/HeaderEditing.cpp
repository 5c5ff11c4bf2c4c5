// Headers and footers are edited on the page that shows them. Their text exists once, so while this goes on it stands
// on that page; the others show it from a copy of its layout.
#include <algorithm>

#include "document/layout/ResultPlaces.h"
#include "document/model/StateFlags.h"
#include "document/model/UnusedHeaders.h"
#include "editing/DocEditing.h"
#include "editing/pages/HeaderTabs.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/FollowedSelection.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/ViewOptions.h"

namespace {

// Part of a step that changes nothing worth saving: a document that is as its file on one side of it is so on the
// other.
class TStaySavedStep : public TSubOperation {
 public:
  using TSubOperation::TSubOperation;
  void Undo() override { Doc.SavedStep -= Doc.SavedStep == Doc.UndoIndex; }
  void Redo() override { Doc.SavedStep += Doc.SavedStep == Doc.UndoIndex; }
};

// What the document remembers of places in the header stays with its text.
void KeepPlaces(TDocEditing& doc, const TResultPlaces& results) {
  TPostActions& asked = doc.PostActions;
  for (const auto& [old, end] : results.Changes()) {
    TFollowedSelection::TextReplaced(doc, old, end);
    for (TDocPos* pos : {&doc.Caret, &doc.Anchor, &asked.Caret}) KeepPlace(*pos, old, end);
    for (TDocPos& pos : doc.OvertypePlaces) KeepPlace(pos, old, end);
    if (doc.FindStart) KeepPlace(*doc.FindStart, old, end);
    for (TCompoundFragment* ranges : {&doc.Selection, &asked.Selection, &doc.Occurrences, &doc.FindHits}) {
      for (TFragment& range : *ranges) {
        KeepPlace(range.Start, old, end);
        KeepPlace(range.End, old, end);
      }
    }
  }
}

}  // namespace

// The first section has all of them, if only empty ones: what a later section lacks it takes from there. They stand
// where they can be printed.
void TDocEditing::AddMissingHeaders() {
  TSection& section = *Sections[0];
  std::array<TField*, HeaderSlotCount> fields = section.HeaderFooters;
  std::vector<std::pair<TSection*, bool>> atEdge;
  for (const auto& each : Sections) {
    for (const bool footers : {false, true}) {
      if (StandAtEdge(*each, footers) && ShowsNone(*this, *each, footers)) atEdge.emplace_back(each.get(), footers);
    }
  }
  const bool complete = std::find(fields.begin(), fields.end(), nullptr) == fields.end();
  if (complete && atEdge.empty()) return;
  const TProgressWatch unseen;  // no action takes it back
  std::unique_ptr<TOperation> step = BeginOperation(ukHeaderFooter);
  const TCompoundFragment selection = Selection;
  const TDocPos caret = Caret;
  {
    const TFlagScope work(*this, {sfPaintLocked});
    for (const auto& [each, footers] : atEdge) MoveFromEdge(*this, *each, footers);
    if (!complete) {
      EnsureHeaderFooterStyles();
      TParList pars;
      for (size_t slot = 0; slot < fields.size(); slot++) {
        if (fields[slot]) continue;
        fields[slot] = NewField(fkHeaderFooter, AddedEmpty);
        TParList empty = EmptyHeader(*this, *fields[slot], slot);
        TParFormat& format = empty[0]->Format;
        format.Set(ppTabs, FitTabsOfNewHeader(format[ppTabs], section.PageSetup.TextWidth()));
        // A cover without a header beside pages that have one shows no line of it either.
        if (std::ranges::any_of(Sections, [&](const auto& other) { return other->HeaderFooters[slot]; })) {
          format.Set(ppBorders, 0);
          format.Set(ppShading, AutoColor);
        }
        pars.InsertList(pars.Count(), std::move(empty));
      }
      ReplacePars(GetStoryStart(stHeadersFooters), 0, std::move(pars), stHeadersFooters);
      SetSectHeaders(section, fields);
    }
  }
  EndOperation();
  PostActions.Caret = caret;
  PostActions.Selection = selection;
  {
    const TFlagScope still(*this, {sfNoCaretScroll, sfNoRefreshPaint});
    AfterEdit();
  }
  const bool modified = Modified, saved = SavedStep == UndoIndex;
  step->Steps.push_back(std::make_unique<TStaySavedStep>(*this));
  CommitOperation(std::move(step));
  if (saved) SavedStep = UndoIndex;
  SetModified(modified);
}

void TDocEditing::ToggleHeaderFooterEditing(TField* field, int page) {
  if (EditedField) {
    {
      const TFlagScope quiet(*this, {sfNoSelectionRepaint, sfDeferWindowUpdate});
      ClearSelection();
      EditedField = nullptr;
      SetCaretAt(caretInText_.Par, caretInText_.Offset);
    }
    Repaint();
    Host().RequestUIUpdate();
    return;
  }
  if (page < 0) page = std::clamp(Caret.Page, 0, std::max(0, PageCount() - 1));
  if (PrintPreview) SetPrintPreview(false);
  SetViewMode(vmPageLayout);
  if (ViewOptions.Flags & voHideWhiteSpace) {  // the margins are needed
    ViewOptions.Flags &= ~uint32_t{voHideWhiteSpace};
    FreePages();
    Paginate(0, page);
  }
  caretInText_ = Caret;
  AddMissingHeaders();
  EnterHeaderFooterEditing(field, page);
}

void TDocEditing::LeaveHeaderFooter() {
  if (EditedField) ToggleHeaderFooterEditing();
}

void TDocEditing::EnterHeaderFooterEditing(TField* field, int page) {
  if (page >= PageCount()) Paginate(PageCount(), page);
  if (PageCount() == 0) return;
  page = std::clamp(page, 0, PageCount() - 1);
  TPage& shown = *Pages[static_cast<size_t>(page)];
  if (field != shown.FooterField) field = shown.HeaderField;
  if (!field) return;
  if (Window) Window->HeaderEntered();
  {
    const TFlagScope quiet(*this, {sfNoSelectionRepaint, sfDeferWindowUpdate});
    ClearSelection();
    EditedField = field;
    EditedPage = page;
    shown.LayoutHeaderFooter(field);
    InvalidateSpot();
    const TDocPos start = GetFieldRange(*field).Start;
    {
      const TFlagScope still(*this, {sfNoCaretScroll});
      SetCaretAt(start.Par, start.Offset);
    }
    if (StateFlags[sfScrollCaretTop]) ScrollCaretIntoView(spTop);
    if (StateFlags[sfScrollCaretBottom]) ScrollCaretIntoView(spBottom);
    const TPage& now = *Pages[static_cast<size_t>(std::min(page, PageCount() - 1))];  // it may have been made anew
    const TBox* box = field == now.HeaderField ? now.HeaderBox : now.FooterBox;
    if (!box) return;
    RECT rect = box->PixelRect;
    OffsetRect(&rect, now.PixelRect.left, now.PixelRect.top);
    const int room = std::min(50, static_cast<int>(GetWindowSize().cy / 8));
    const POINT origin = GetScrollPosForRect({ScrollX, rect.top - room, ScrollX + 15, rect.bottom + room}, spMinimal);
    ScrollTo(ScrollX, origin.y);
  }
  Repaint();
  if (Window) Window->RecreateCaret();
  Host().RequestUIUpdate();
}

void TDocEditing::SyncEditedHeaderFooter() {
  if (!EditedField) return;
  TPage* page = EditedPage < PageCount() ? Pages[static_cast<size_t>(EditedPage)].get() : nullptr;
  if (page && (page->HeaderField == EditedField || page->FooterField == EditedField)) {
    TResultPlaces results(*this);
    results.Note(GetEditedFieldRange());
    page->LayoutHeaderFooter(EditedField);
    KeepPlaces(*this, results);
  } else {
    EditedField = nullptr;
  }
}
