// What follows an edit, an undo or a redo: pages are laid out again as far as the window shows them, caret and
// selection are put where the edit wants them, the window scrolls and is painted. Nothing else in this room lays out or
// paints.
#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/core/Host.h"

// The caret leaves a header that is not being edited any more.
void TDocEditing::CaretIntoPageText() {
  const int page = std::clamp(PostActions.Caret.Page, 0, std::max(0, PageCount() - 1));
  for (int par = 0; par <= GetStoryEnd(stMainText); par++) {
    TDocPos pos{par, 0};
    LocatePos(pos);
    if (pos.Page >= page) {
      Caret = pos;
      break;
    }
  }
  PostActions.Selection.Reset();
  SelectedShapes.Clear();
}

void TDocEditing::AfterEdit() {
  const TFlagScope refresh(*this, {sfInRefresh, sfDeferWindowUpdate, sfNoCaretFormatRefresh, sfKeepWindowLayout},
                           {sfCaretActive});
  StateFlags.reset(sfFloatingShapesCached);
  if (StateFlags[sfListsStale]) RenumberLists();
  StateFlags.reset(sfDraftMetricsValid);

  TPostActions& asked = PostActions;
  const bool repaginated = asked.FirstPage != TPostActions::None;
  if (repaginated) {
    const TFlagScope repaginating(*this, {sfRepaginating});
    const TDocPos caret = Caret;
    const int last = std::max({asked.FirstPage, GetLastVisiblePage(), EditedField ? EditedPage : 0});
    Paginate(asked.FirstPage, last + (IsDraft() && HasFloatingShapes() ? 0 : 5));
    Caret = caret;
    SyncEditedHeaderFooter();
  }

  // The caret, perhaps in a header that is edited in place.
  asked.Caret.Par = std::clamp(asked.Caret.Par, 0, Pars.Count() - 1);
  const bool inHeaders = GetStory(asked.Caret.Par) == stHeadersFooters;
  if (EditedField && !PosInFragmentClosed(asked.Caret, GetEditedFieldRange())) {
    EditedField = nullptr;
    asked.RepaintRange = {};
    inHeaders ? CaretIntoPageText() : void(Caret = asked.Caret);
  } else if (inHeaders && !EditedField) {
    CaretIntoPageText();
  } else {
    Caret = asked.Caret;
  }
  Caret.Offset = std::clamp(Caret.Offset, 0, std::max(0, GetParLength(Caret.Par) - 1));
  if (IsVMergeContinuation(Caret.Par)) Caret = {GetVMergeOriginPar(Caret.Par), 0};

  const TFragment none;
  if (Selection != asked.Selection) asked.RepaintRange = none;
  bool scrolls = !StateFlags[sfNoCaretScroll];
  Selection = asked.Selection;
  if (Selection.GetBounds().End.Par >= Pars.Count()) Selection.Reset();  // its text is gone
  if (HasSelection()) {
    AdjustSelectionToTables();
    Anchor = Selection[0].Start;
    if (Window && IsRangeVisible(Selection[0])) {
      scrolls = false;
    } else if (!StateFlags[sfKeepSelectionCaret]) {
      Caret = Selection[0].Start;
    }
  }
  SelectionChanged();
  LocatePos(Caret);

  const POINT origin{ScrollX, ScrollY};
  if (Window) {
    if (Window->HasFocus()) Window->DestroyCaret();
    PrepareCaret();
    UpdateCaretPixelPos();
    if (StateFlags[sfScrollWithContext]) {
      StateFlags.reset(sfScrollWithContext);
      ScrollCaretIntoView(spWithContext);
    } else if (scrolls) {
      ScrollCaretIntoView(StateFlags[sfTypingScroll] ? spSideMargin : spMinimal);
    }
    if (!StateFlags[sfNoRefreshPaint]) {
      InvalidateSpot();
      const bool moved = origin.x != ScrollX || origin.y != ScrollY;
      const TFragment range = asked.RepaintRange;
      const TFlagScope unlocked(*this, {}, {sfPaintLocked});
      if (IsFragmentEmpty(range) || moved || IsSpotMode()) {
        Repaint();
      } else {
        RepaintFragment(range);
      }
    }
  }
  asked.Reset();
  {
    const TFlagScope caret(*this, {}, {sfDeferWindowUpdate, sfNoCaretFormatRefresh});
    StateFlags.set(sfCaretActive);
    if (scrolls) {
      SetCaretPos(Caret);
    } else {
      const TFlagScope still(*this, {sfNoCaretScroll});
      SetCaretPos(Caret);
    }
  }
  for (const TDocStateFlag flag : {sfKeepInsertFormat, sfKeepSelectionCaret, sfKeepShapeSelection, sfSpotStale}) {
    StateFlags.reset(flag);
  }
  StateFlags.set(sfInactivePaneStale);
  Host().RequestUIUpdate();
}
