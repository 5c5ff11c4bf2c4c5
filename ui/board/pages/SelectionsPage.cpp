// The page of the selected ranges; when the document has protected ones, of those.
#include "commands/text/ProtectionCommands.h"
#include "document/model/StateFlags.h"
#include "foundation/core/Host.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/board/BoardList.h"
#include "ui/board/BoardText.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"

namespace {

// Counts characters from the start of a range, so a long range costs its row no more than a short
// one.
constexpr int32_t LongestText = 100;

class TSelectionsPage : public TBoardPage {
 public:
  explicit TSelectionsPage(TComponent* owner) : TBoardPage(owner) {
    list_->EmptyText = "<Aucune sélection>";
    list_->ItemText = [this](int index) { return GetText(index); };
    list_->OnDrawItem = [this](int index, RECT rect) {
      rect.left = list_->DrawLabel(rect, Utf8ToWide(std::to_string(index + 1) + ". "), 0, true);
      list_->DrawLabel(rect, GetText(index));
    };
    list_->OnChange = [](TDoc&) { Host().RequestUIUpdate(); };
    list_->OnActivate = [this](TDoc&) { GoToRange(); };
    list_->OnHover = [this](TDoc&, int index) { PreviewRange(index); };
  }

  // Compares the ranges, the kind of ranges and the document's state with what was listed last,
  // and refills the list when any of them differs. ranges_ and state_ are stored together because
  // GetDocument takes state_ as proof that ranges_ still fits the text.
  void Refresh(TDoc& doc) override {
    doc.UpdateFieldIndex();
    const bool protectedOnes = !doc.ProtectedRanges.IsCaretOnly();
    const TCompoundFragment& ranges = protectedOnes ? doc.ProtectedRanges : doc.Selection;
    const int count = ranges.IsCaretOnly() ? 0 : ranges.Count();
    const std::pair state(doc.Serial, doc.EditCount);
    if (!count && !list_->GetCount()) return;
    // MultiSelect doubles as the record of which kind is listed: true for protected ranges, false
    // for the selection.
    if (state == state_ && ranges == ranges_ && protectedOnes == list_->MultiSelect) return;
    const bool otherList = state.first != state_.first || protectedOnes != list_->MultiSelect;
    state_ = state;
    ranges_ = ranges;
    list_->MultiSelect = protectedOnes;
    list_->SetCount(count);
    // After an edit in the same document the chosen row stays; another document or another kind of
    // range makes the old index meaningless.
    if (otherList) list_->SetItemIndex(-1);
    label_->SetCaption(count ? Fill(FragmentLabels[protectedOnes], {std::to_string(count)}) : "");
    LayoutControls(GetWidth(), GetHeight());
  }

  void LayoutControls(int, int) override {
    TPageLayout page(*this);
    label_->SetVisible(list_->GetCount() > 0);
    if (label_->GetVisible()) page.AddLine({label_});
    page.Add(list_, page.GetRoom());
  }

  // Refreshes first so that the row numbers match the document as it is now, except during a
  // preview, when the list stays as it was. Rows of the plain selection yield no marks.
  TList<TField*> GetChosenMarks(TDoc& doc) {
    TList<TField*> marks;
    if (!doc.IsPreviewShown()) Refresh(doc);
    if (!list_->MultiSelect) return marks;
    for (TField* mark : doc.ProtectedMarks) {
      // Several marks can lie in one listed range, so one selected row may yield more than one
      // mark.
      const int index = ranges_.IndexOfContaining({mark->Start, mark->End});
      if (index >= 0 && list_->IsSelected(index)) marks.Add(mark);
    }
    return marks;
  }

 private:
  TDoc* GetDocument() const {  // null when the ranges are of the past
    TDoc* doc = CommandHost.ActiveDocument();
    return doc && state_ == std::pair(doc->Serial, doc->EditCount) ? doc : nullptr;
  }

  std::u16string GetText(int index) const {
    TDoc* doc = GetDocument();
    if (!doc) return {};
    const TFragment& range = ranges_[index];
    // A range that goes on into later paragraphs is cut at the end of its first one, before the
    // last character counted in the paragraph's length. With a start at 20 and a length of 300,
    // end is 299 and the clamp below makes it 120.
    const int32_t end = range.End.Par == range.Start.Par ? range.End.Offset : doc->GetParLength(range.Start.Par) - 1;
    const int32_t to = std::clamp(end, range.Start.Offset, range.Start.Offset + LongestText);
    return doc->GetText(MakeParFragment(range.Start.Par, range.Start.Offset, to), stNames);
  }

  void GoToRange() {
    TDoc* doc = GetDocument();
    if (!doc) return;
    doc->CancelPreview();
    const TDocPos start = ranges_[list_->GetItemIndex()].Start;
    if (list_->MultiSelect) doc->LeaveHeaderFooter();
    {
      // The flags hold for this block alone; were they still set below, sfNoCaretScroll would
      // stand against the scroll to the middle.
      const TFlagScope still(*doc, {sfDeferWindowUpdate, sfNoCaretScroll});
      doc->SetCaretAt(start.Par, start.Offset, INT32_MAX, list_->MultiSelect ? cfClearSelection : 0);
    }
    doc->ScrollCaretIntoView(spMiddle);
    doc->Repaint();
    FocusDocument();
  }

  void PreviewRange(int index) {
    TDoc* doc = GetDocument();
    if (!doc) return;
    // A click can leave the header or footer first, but merely hovering must not, so protected
    // ranges get no preview while a field is being edited.
    const bool outOfReach = list_->MultiSelect && doc->EditedField;
    if (index >= 0 && WantsHoverPreviews() && !outOfReach)
      doc->StartPreview(ranges_[index]);
    else
      doc->CancelPreview();
  }

  TLabel* const label_ = AddHeading(*this, "");
  TBoardList* const list_ = CreateControl<TBoardList>(this);
  TCompoundFragment ranges_;
  std::pair<int32_t, int32_t> state_;  // the document and its edits
};

}  // namespace

void InstallSelectionsPage() {
  RegisterPage(
      pnSelections, NewPage<TSelectionsPage>,
      {cmProtectSelection, cmAddProtected, cmRemoveProtected, cmDeleteProtected, cmCopyProtected, cmSelectProtected});
  // The protection commands get an empty list while this page isn't shown.
  ChosenProtectedMarks = [](TDoc& doc) {
    auto* page = ShownPage<TSelectionsPage>(pnSelections);
    return page ? page->GetChosenMarks(doc) : TList<TField*>();
  };
}
