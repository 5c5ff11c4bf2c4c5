// What follows an edit, an undo or a redo: pages are laid out again as far as the window shows them, caret and
// selection are put where the edit wants them, the window scrolls and is painted. Nothing else in this room lays out or
// paints.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/PageBuilder.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SpellWatcher.h"
#include "editing/DocEditing.h"
#include "editing/text/BreakFormat.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"

namespace {

constexpr int PagesAhead = 5;         // of those that the window shows; the others follow in the background
constexpr int ScrollTargetSize = 50;  // pixels

// The point that an edit wants to be seen, on the surface.
std::optional<POINT> GetScrollTarget(const TDocEditing& doc, const TPostActions& asked) {
  if (asked.ScrollX == TPostActions::None || asked.ScrollPar >= doc.Pars.Count()) return {};
  const TPar& par = *doc.Pars[asked.ScrollPar];
  const TLine* line = par.IsPlaced() ? par.Lines[par.LineAtOffset(asked.ScrollOffset)] : nullptr;
  if (!line || !line->Box) return {};
  return line->Box->GetAbsolutePixelPos(
      {doc.TwipsToPixelsX(asked.ScrollX), doc.TwipsToPixelsY(line->Top + asked.ScrollY)});
}

// The caret leaves a header that is not being edited any more.
void CaretIntoPageText(TDocEditing& doc) {
  const int page = std::clamp(doc.PostActions.Caret.Page, 0, std::max(0, doc.PageCount() - 1));
  const TLine* line = doc.Pages.empty() ? nullptr : doc.Pages[static_cast<size_t>(page)]->FirstLine(1 << stMainText);
  doc.Caret = line ? TDocPos{line->Par->GetIndex(), line->FirstChar} : TDocPos();
}

void PlaceCaretAfterEdit(TDocEditing& doc, bool repaginated) {
  TDocPos& wanted = doc.PostActions.Caret;
  const bool wasInHeader = doc.EditedField && wanted.Par >= doc.GetStoryStart(stHeadersFooters);
  // What an undo brings back may be another page's.
  if (doc.EditedField && (repaginated || doc.StateFlags[sfUndoRedo])) {
    doc.EditedPage = std::clamp(doc.EditedPage, 0, std::max(0, doc.PageCount() - 1));
    doc.SyncEditedHeaderFooter();
  }
  wanted.Par = std::clamp(wanted.Par, 0, doc.Pars.Count() - 1);
  const bool inHeaders = wasInHeader || doc.GetStory(wanted.Par) == stHeadersFooters;
  const bool leaves = doc.EditedField && !PosInFragmentClosed(wanted, doc.GetEditedFieldRange());
  if (leaves) doc.EditedField = nullptr;
  doc.Caret = wanted;
  if (inHeaders && !doc.EditedField) CaretIntoPageText(doc);
  if (leaves || (inHeaders && !doc.EditedField)) {
    doc.PostActions.RepaintRange = {};
    doc.PostActions.Selection.Reset();
    doc.SelectedShapes.Clear();
  }
  doc.Caret.Offset = std::clamp(doc.Caret.Offset, 0, std::max(0, doc.GetParLength(doc.Caret.Par) - 1));
  if (doc.IsVMergeContinuation(doc.Caret.Par)) doc.Caret = {doc.GetVMergeOriginPar(doc.Caret.Par), 0};
}

// True when a part of the selection is on the screen already.
bool SelectAfterEdit(TDocEditing& doc) {
  // Selected numbers stay selected while there are some. Their text never was.
  const bool numbers = doc.StateFlags[sfListNumberSelection] && doc.Selection == doc.PostActions.Selection;
  if (numbers && GetSelectionToFormat(doc).IsCaretOnly()) doc.PostActions.Selection.Reset();
  if (doc.Selection != doc.PostActions.Selection || doc.HasSelection()) doc.PostActions.RepaintRange = {};
  doc.Selection = doc.PostActions.Selection;
  if (doc.Selection.Last().End == TDocPos{doc.Pars.Count(), 0})
    doc.Selection.Last().End = doc.GetParEndPos(doc.Pars.Count() - 1);
  if (doc.Selection.GetBounds().End.Par >= doc.Pars.Count()) doc.Selection.Reset();  // its text is gone
  bool visible = false;
  if (doc.HasSelection()) {
    doc.AdjustSelectionToTables();
    doc.Anchor = doc.Selection[0].Start;
    visible = doc.IsRangeVisible(doc.Selection);
    if (!visible && !doc.StateFlags[sfKeepSelectionCaret]) {
      // A window scrolled sideways away from the selection goes back to what stands beside it, not to the beginning.
      doc.Caret = doc.Selection[std::max(0, doc.FindVisibleRange(doc.Selection, true))].Start;
    }

    // Under collapsed headings: what is all hidden is laid open, else the caret finds a place that shows.
    const auto hidden = [&](const TDocPos& pos) { return doc.GetVisibleParBefore(pos.Par) != pos.Par; };
    const auto open = std::find_if(doc.Selection.begin(), doc.Selection.end(),
                                   [&](const TFragment& range) { return !hidden(range.Start) || !hidden(range.End); });
    if (open == doc.Selection.end()) {
      for (TFragment& range : doc.Selection) {
        doc.LocatePos(range.Start);
        doc.LocatePos(range.End);
      }
    } else if (hidden(doc.Caret)) {
      doc.Caret = hidden(open->Start) ? open->End : open->Start;
    }
  }
  doc.SelectionChanged();
  if (numbers && doc.HasSelection()) SelectListNumbers(doc);
  return visible;
}

// False when the window has found something else to show than the caret.
bool ScrollAfterEdit(TDocEditing& doc, bool wanted) {
  const auto show = [&](const RECT& rect) {
    const POINT origin = doc.GetScrollPosForRect(rect, spMinimal);
    doc.ScrollTo(origin.x, origin.y);
    return false;
  };
  if (!doc.HasSelection() && !doc.SelectedShapes.IsEmpty()) {
    RECT all{};
    for (TShape* shape : doc.SelectedShapes) {
      if (!shape->GetAnchorLine() || !shape->PlacedPage) continue;
      RECT rect = shape->GetPixelRect();
      OffsetRect(&rect, shape->PlacedPage->PixelRect.left, shape->PlacedPage->PixelRect.top);
      UnionRect(&all, &all, &rect);
    }
    return !IsRectEmpty(&all) && !doc.IsUserDragging() && !doc.StateFlags[sfNoCaretScroll] && show(all);
  }
  if (doc.StateFlags[sfScrollWithContext]) {
    doc.ScrollCaretIntoView(spWithContext);
  } else if (wanted) {
    if (const auto target = GetScrollTarget(doc, doc.PostActions)) {
      return show({target->x - ScrollTargetSize, target->y - ScrollTargetSize, target->x, target->y});
    }
    doc.ScrollCaretIntoView(doc.StateFlags[sfTypingScroll] ? spSideMargin : spMinimal);
  }
  return wanted;
}

}  // namespace

bool TDocEditing::LayOutEdit() {
  const TPostActions& asked = PostActions;
  if (asked.FirstPage == TPostActions::None || EditedField || StateFlags[sfCaretUnplaced]) return false;
  StateFlags.reset(sfDraftMetricsValid);
  const int par = GetVisibleParBefore(std::clamp(asked.Caret.Par, 0, GetStoryEnd(stMainText)));
  const TDocPos caret = par == asked.Caret.Par ? asked.Caret : GetParEndPos(par);
  Paginate(asked.FirstPage, asked.FirstPage);
  for (int pages = 2; !StateFlags[sfPaginated] && !IsPlaced(*this, caret); pages += pages / 2) {
    ReportProgress(FindLastMainLine(*this).Par);
    Paginate(PageCount(), PageCount() + pages);
  }
  return true;
}

void TDocEditing::AfterEdit(bool laidOut) {
  const TProgressWatch unseen;  // nobody stops it half way
  const TFlagScope refresh(*this, {sfInRefresh, sfDeferWindowUpdate, sfNoCaretFormatRefresh, sfKeepWindowLayout},
                           {sfCaretActive});
  TPostActions& asked = PostActions;
  StateFlags.reset(sfFloatingShapesCached);
  if (!Occurrences.IsCaretOnly() || !FindHits.IsCaretOnly()) asked.RepaintRange = {};
  ClearOccurrences();
  FindHits.Reset();
  ResetFindStart();
  EditCount++;
  if (EditedField && !FieldObjects.Contains(EditedField)) EditedField = nullptr;
  const bool repaintsAll = IsFragmentEmpty(asked.RepaintRange);
  if (StateFlags[sfListsStale]) RenumberLists();
  if (repaintsAll) asked.RepaintRange = {};  // new numbers alone are not enough

  const bool repaginated = asked.FirstPage != TPostActions::None;
  if (repaginated) {
    StateFlags.reset(sfDraftMetricsValid);
    Caret = {std::clamp(Caret.Par, 0, Pars.Count() - 1), Caret.Offset, Caret.Page};
    const int last = std::max({asked.FirstPage, GetLastVisiblePage(), EditedField ? EditedPage : 0});
    Paginate(laidOut ? PageCount() : asked.FirstPage, last + (IsDraft() && HasFloatingShapes() ? 0 : PagesAhead));
  }
  PlaceCaretAfterEdit(*this, repaginated);
  bool scrolls = !SelectAfterEdit(*this) && !StateFlags[sfNoCaretScroll];
  LocatePos(Caret);
  if (SpellWatcher) SpellWatcher->EditedText(*this);

  if (Window) {
    if (asked.FirstPage == 0 && ZoomMode != zmPercent && GetFitZoom() != Zoom) SetZoom(GetFitZoom());  // other pages
    const POINT origin{ScrollX, ScrollY};
    if (Window->HasFocus()) Window->DestroyCaret();
    PrepareCaret();
    UpdateCaretPixelPos();
    ScrollTo(ScrollX, ScrollY);  // the surface may have shrunk
    scrolls = ScrollAfterEdit(*this, scrolls);
    if (!StateFlags[sfNoRefreshPaint]) {
      InvalidateSpot();
      const bool moved = origin.x != ScrollX || origin.y != ScrollY;
      const TFragment range = asked.RepaintRange;
      const TFlagScope unlocked(*this, {}, {sfPaintLocked});
      if (IsFragmentEmpty(range) || moved || IsSpotMode())
        Repaint();
      else
        RepaintFragment(range);
    }
  }
  asked.Reset();
  {
    const TFlagScope caret(*this, {sfCaretActive}, {sfDeferWindowUpdate, sfNoCaretFormatRefresh, sfNoCaretScroll});
    StateFlags.set(sfNoCaretScroll, !scrolls);
    SetCaretPos(Caret);
  }
  for (const TDocStateFlag flag : {sfKeepSelectionCaret, sfKeepShapeSelection, sfScrollWithContext, sfSpotStale}) {
    StateFlags.reset(flag);
  }
  StateFlags.set(sfInactivePaneStale);
  Host().RequestUIUpdate();
}

// A heading was collapsed or opened, which is no step of the history.
void TDocEditing::OutlineChanged(int caretPar) {
  if (IsRecording() || StateFlags[sfUndoRedo]) return;  // the refresh of the action follows
  AcceptPreview(false);
  PostActions.Caret = caretPar < 0 ? Caret : GetTextStart(*this, caretPar);
  PostActions.Selection = caretPar < 0 ? Selection : TCompoundFragment();
  const TFlagScope still(*this, {sfNoCaretScroll, sfKeepSelectionCaret});
  AfterEdit();
}
