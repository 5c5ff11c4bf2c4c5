// The page of the document's lists, each shown by a few of its items, and the commands for the chosen one.
#include "commands/CommandTable.h"
#include "commands/formatting/ListCommands.h"
#include "commands/formatting/ListGallery.h"
#include "document/view/FoundRanges.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "foundation/core/Host.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/board/BoardList.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"

namespace {

// Also the index of the last choice in the box of kinds, so the index chosen there can be stored
// as it is.
constexpr int AllKinds = 3;  // ViewOptions.LstManType, behind the TListKind
// Unscaled; every use goes through LookPixels.
constexpr int CellWidth = 92, CellHeight = 96, CellMargin = 5, CaptionHeight = 18;

bool ListMatchesKindFilter(const TAutoList& list) {
  return ViewOptions.LstManType == AllKinds || ViewOptions.LstManType == list.GetListKind();
}

// Only paragraphs of the text and the notes are gathered. CanSelect tests the same reach, so that
// SelectList has at least one paragraph to select.
TCompoundFragment RangesOf(TDoc& doc, const TAutoList& list) {
  TCompoundFragment ranges;
  const TFragment reach = GetTextAndNotesRange(doc);
  for (const int par : doc.CollectListParagraphs(list, reach.Start.Par, reach.End.Par))
    ranges.Gather(doc.GetParRange(par));
  return AsSelection(doc, ranges);
}

// Shows one cell for each list of the document that passes the filter of kinds. Entries hold
// handles and not pointers, and Find is tested for null wherever a cell is drawn, hinted or
// previewed. entries_ belongs to the document whose number is in serial_, so whoever uses them for
// a given document must compare the two.
class TListsPage : public TBoardPage {
 public:
  explicit TListsPage(TComponent* owner) : TBoardPage(owner) {
    list_->EmptyText = "<Aucune liste dans ce document>";
    list_->CellWidth = LookPixels(CellWidth);
    list_->RowHeight = LookPixels(CellHeight);
    list_->OnDrawItem = [this](int index, const RECT& rect) { DrawList(At(index), rect); };
    list_->ItemHint = [this](int index) {
      const TAutoList* list = At(index).Find();
      return list ? std::string("Liste ") + ListKinds[list->GetListKind()] : "";
    };
    list_->OnChange = [this](TDoc& doc) {
      doc.CancelPreview();  // it selects the items of the list, to which the list needn't be applied
      // AtCaret stays as it was, so GetChosen keeps this choice while the caret remains in the
      // same list.
      memories_[doc].Chosen = At(list_->GetItemIndex()).Handle;
      Host().RequestUIUpdate();
    };
    list_->OnActivate = [](TDoc&) { ExecuteCommand(cmEditChosenList); };
    list_->OnDelete = [](TDoc&) { ExecuteCommand(cmDeleteChosenList); };
    list_->OnHover = [this](TDoc& doc, int index) { PreviewList(doc, index); };
  }

  // The one chosen here holds until the caret goes to another list, or out of one.
  TAutoList* GetChosen(TDoc& doc) {
    TMemory& memory = memories_[doc];
    // A format without a list may hold a negative value; it becomes 0, which stands for no list.
    const auto atCaret = static_cast<uint32_t>(std::max(0, doc.GetCaretParFormat()[ppList]));
    // The exchange runs only when no preview is shown, so a preview changes neither value. With
    // AtCaret 5 and list 8 chosen by a click, 8 holds while the caret stays in list 5; once it
    // reaches plain text, 0 differs from 5 and the choice becomes 0.
    if (!doc.IsPreviewShown() && atCaret != std::exchange(memory.AtCaret, atCaret)) memory.Chosen = atCaret;
    const auto entry = std::ranges::find(entries_, memory.Chosen, &TEntry::Handle);
    // Null also when the filter hides the chosen list, or when the entries are those of another
    // document.
    return entry == entries_.end() || serial_ != doc.Serial ? nullptr : entry->Find();
  }

  void Refresh(TDoc& doc) override {
    ShowChoices(*kinds_, {"Listes à puces", "Listes numérotées", "Listes hiérarchisées", "Toutes les listes"},
                ViewOptions.LstManType);
    // Collected at each refresh, but the control is refilled only if something differs, so its
    // scroll position survives ordinary refreshes.
    std::vector<TEntry> entries = CollectLists(doc);
    if (entries != entries_ || serial_ != doc.Serial) {
      // The position belongs to the document shown until now, known only by its number; this must
      // come before serial_ changes. If that document is no longer open, nothing is stored.
      for (TDoc* open : CommandHost.Documents()) {
        if (open->Serial == serial_) memories_[*open].TopRow = list_->GetTopRow();
      }
      serial_ = doc.Serial;
      entries_ = std::move(entries);
      list_->SetCount(static_cast<int>(entries_.size()));
      list_->SetTopRow(memories_[doc].TopRow);
    }
    // Only after entries_ and serial_ are up to date, since GetChosen searches the one and tests
    // the other.
    const TAutoList* chosen = GetChosen(doc);
    // GetChosen returns only lists that it found in entries_, so this search can't run past the
    // end.
    const int index =
        !chosen ? -1
                : static_cast<int>(std::ranges::find(entries_, chosen->Handle(), &TEntry::Handle) - entries_.begin());
    // Scrolls only when the choice has changed; otherwise each refresh would undo the user's own
    // scrolling.
    if (index != list_->GetItemIndex()) list_->ScrollIntoView(index);
    list_->SetItemIndex(index);
    if (doc.EditCount != std::exchange(editCount_, doc.EditCount)) RequestSteps();
  }

  // A list may look different after an edit.
  bool Step(TDoc&) override {
    // An edit of the format alone leaves handle, style and count equal, so Refresh sees no
    // difference and the cells must be redrawn here.
    list_->Invalidate();
    return false;
  }

  void LayoutControls(int, int) override {
    TPageLayout page(*this);
    page.AddField(kinds_);
    page.Add(list_, page.GetRoom());
  }

 private:
  struct TEntry {
    uint32_t Handle;
    std::u16string Style;  // that rules it
    int Items = 0;
    TAutoList* Find() const { return TAutoList::FromHandle(Handle); }
    // Compares the count and the style name too, so adding one item to a list is enough for
    // Refresh to refill.
    bool operator==(const TEntry&) const = default;
  };
  struct TMemory {
    uint32_t Chosen = 0, AtCaret = 0;
    int TopRow = 0;
  };
  const TEntry& At(int index) const { return entries_[static_cast<size_t>(index)]; }

  // The lists in the order of their first paragraphs; then those that only styles have.
  static std::vector<TEntry> CollectLists(TDoc& doc) {
    std::vector<TEntry> entries;
    // From handle to position in entries. Paragraphs with the handles 7, 9, 7 give two entries: 7
    // with two items, then 9 with one.
    std::unordered_map<int32_t, size_t> places;
    // The reference holds only until the next call, which may grow the vector; use it at once.
    const auto entryOf = [&](int32_t handle) -> TEntry& {
      const auto [place, added] = places.try_emplace(handle, entries.size());
      if (added) entries.push_back({static_cast<uint32_t>(handle)});
      return entries[place->second];
    };
    for (int par = 0; par < doc.Pars.Count(); par++) {
      if (const int32_t handle = doc.Pars[par]->Format[ppList]; handle > 0) entryOf(handle).Items++;
    }
    // The first style that has a list gives it its name; later ones leave it. A list met only here
    // keeps 0 items.
    for (int i = 0; i < doc.Styles.Count(); i++) {
      const TStyle& style = *doc.Styles[i];
      if (style.HasList() && entryOf(style.ParFormat[ppList]).Style.empty())
        entryOf(style.ParFormat[ppList]).Style = style.DisplayName;
    }
    // Has to come last, as erasing shifts the positions kept in places. Find is tested first
    // because the filter needs a list.
    std::erase_if(entries, [](const TEntry& entry) { return !entry.Find() || !ListMatchesKindFilter(*entry.Find()); });
    return entries;
  }

  void DrawList(const TEntry& entry, RECT rect) {
    InflateRect(&rect, -LookPixels(CellMargin), -LookPixels(CellMargin));
    // Taken before the bottom moves up. In a cell of 92 by 96 at scale 1, the margin leaves 5 to
    // 91 in height; the caption takes 75 to 93 and the preview ends at 73.
    const RECT caption{rect.left + Look().Line, rect.bottom - LookPixels(CaptionHeight - 2), rect.right,
                       rect.bottom + LookPixels(2)};
    rect.bottom -= LookPixels(CaptionHeight);
    list_->Canvas.Font = Font;
    if (const TAutoList* list = entry.Find()) DrawListPreview(list_->Canvas, rect, list);
    // French keeps the singular for 0 as well as for 1.
    const std::u16string items = Utf8ToWide(std::to_string(entry.Items) + (entry.Items > 1 ? " éléments" : " élément"));
    list_->DrawLabel(caption, entry.Style.empty() ? items : entry.Style, 0, true);
  }

  void PreviewList(TDoc& doc, int index) {
    // The pointer may be on no cell, or the cells may still be those of another document; either
    // way there is no list, the ranges stay empty and any preview is cancelled.
    const TAutoList* list = index >= 0 && WantsHoverPreviews() && serial_ == doc.Serial ? At(index).Find() : nullptr;
    const TCompoundFragment ranges = list ? RangesOf(doc, *list) : TCompoundFragment();
    if (ranges.IsCaretOnly())
      doc.CancelPreview();
    else
      doc.StartPreview(ranges);
  }

  TComboBox* const kinds_ = AddChoice(*this, [](int index) { ViewOptions.LstManType = static_cast<uint8_t>(index); });
  TBoardList* const list_ = CreateControl<TBoardList>(this);
  std::vector<TEntry> entries_;
  int32_t serial_ = 0, editCount_ = 0;
  TPerDocument<TMemory> memories_;
};

// --- Commands

TAutoList* Chosen(const TCommandCall& call) {
  // Null when the page isn't shown or nothing is chosen. The commands below follow it untested,
  // and rely on the checks paired with them in the table.
  auto* page = ShownPage<TListsPage>(pnLists);
  return page ? page->GetChosen(call.Doc()) : nullptr;
}

TDisabledReason NeedsChosen(const TCommandCall& call) {
  return !call.Target   ? drNoDocument
         : Chosen(call) ? Enabled
                        : "aucune liste n'est sélectionnée sur le pupitre de commande ci-dessus";
}

TDisabledReason CanSelect(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsChosen(call); reason != Enabled) return reason;
  const TFragment reach = GetTextAndNotesRange(call.Doc());
  // A list that only styles have can be chosen, yet has no paragraph to select.
  return call.Doc().CollectListParagraphs(*Chosen(call), reach.Start.Par, reach.End.Par).empty()
             ? "aucun paragraphe du texte ne fait partie de la liste sélectionnée ci-dessus"
             : Enabled;
}

TDisabledReason CanApply(const TCommandCall& call) {
  TDisabledReason reason = CanFormatText(call);
  if (reason == Enabled) reason = NeedsChosen(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  // Looks at the caret alone. That is enough to refuse joining; copying is refused only if
  // ListCoveredBySelection holds too, so that part of a list can be split off.
  const bool inList = doc.GetCaretParFormat()[ppList] == static_cast<int32_t>(Chosen(call)->Handle());
  if (call.Id == cmJoinChosenList)
    return inList ? "la sélection faite dans le document fait déjà partie de la liste sélectionnée sur le pupitre de "
                    "commande ci-dessus"
                  : Enabled;
  return inList && doc.ListCoveredBySelection(*Chosen(call), Unset)
             ? "tous les éléments de liste sélectionnés sur le pupitre de commande ci-dessus le sont aussi dans la "
               "fenêtre de document"
             : Enabled;
}

void SelectList(const TCommandCall& call) {
  call.Doc().SelectRanges(RangesOf(call.Doc(), *Chosen(call)));
  FocusDocument();
}

void ApplyList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TAutoList& list = *Chosen(call);
  if (!CheckStyleControlledList(doc)) return;
  // Copying comes first because it is open to lists ruled by styles as well; only joining such a
  // list is turned down.
  if (call.Id == cmCopyChosenList) {
    doc.Do.SplitAutoList(list);
  } else if (doc.IsStyleList(list)) {
    Host().ShowMessageBox(
        "Désolé, mais vous ne pouvez pas inclure la présente sélection dans une liste qui est sous le contrôle des "
        "styles.",
        bkInformation, bbOk);
  } else {
    doc.Do.ApplyOwnList(list);
  }
  FocusDocument();
}

void NewList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!CheckStyleControlledList(doc)) return;
  const TAutoList* chosen = Chosen(call);
  // The filter decides, then the chosen list, then bullets: with all kinds shown and a numbered
  // list chosen, the new one starts as numbered.
  const TListKind kind = ViewOptions.LstManType != AllKinds ? TListKind(ViewOptions.LstManType)
                         : chosen                           ? chosen->GetListKind()
                                                            : lkBullets;
  const TListGallery& gallery = LoadListGallery();
  std::unique_ptr<TAutoList> list;
  // Without a default for the kind, the dialog gets a null list.
  if (gallery.DefaultIndex(kind) >= 0)
    (list = std::make_unique<TAutoList>())->AssignLevels(gallery.Get(kind, gallery.DefaultIndex(kind)));
  int level = 0;
  // The dialog can be accepted and still leave no list. The document gets its own only after this
  // test, so cancelling adds none.
  if (!CommandHost.EditList(doc, "Nouveau format de liste", list, level, nullptr) || !list) return;
  TAutoList& own = *doc.NewAutoList();
  own.AssignWithPictures(*list, doc);
  doc.Do.ApplyOwnList(own);
  FocusDocument();
}

void EditList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TAutoList& list = *Chosen(call);
  // The dialog changes a copy; the list itself is altered only through doc.Do, once the dialog is
  // accepted.
  std::unique_ptr<TAutoList> changed = CopyAsUsed(doc, list);
  int level = 0;
  if (!CommandHost.EditList(doc, "Modifier le format de liste", changed, level, nullptr)) return;
  // Accepted with the list gone means that the format was taken away, so the list is removed.
  if (changed)
    doc.Do.FormatAutoList(list, *changed);
  else
    doc.Do.RemoveAutoList(list);
}

void DeleteList(const TCommandCall& call) {
  call.Doc().Do.RemoveAutoList(*Chosen(call));
  FocusDocument();
}

}  // namespace

void InstallListsPage() {
  RegisterPage(
      pnLists, NewPage<TListsPage>,
      {cmNewListFormat, cmCopyChosenList, cmEditChosenList, cmDeleteChosenList, cmJoinChosenList, cmSelectChosenList});
  static const TCommand commands[] = {
      {{cmSelectChosenList}, CanSelect, SelectList},   {{cmJoinChosenList, cmCopyChosenList}, CanApply, ApplyList},
      {{cmNewListFormat}, CanFormatText, NewList},     {{cmEditChosenList}, NeedsChosen, EditList},
      {{cmDeleteChosenList}, NeedsChosen, DeleteList},
  };
  AddCommands(commands);
}
