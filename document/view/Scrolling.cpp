// Which part of the surface the window shows, and how far it moves so that something can be seen.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/PageSides.h"
#include "document/model/StateFlags.h"
#include "document/view/DocView.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"

// Zero in both directions without a window.
SIZE TDocView::GetWindowSize() const {
  if (!Window) return {};
  const RECT view = Window->GetTextViewRect();
  return {view.right - view.left, view.bottom - view.top};
}

// Corrects the origin in place and tells whether it had to. The upper limit is applied before the
// lower one, so a surface smaller than the window ends at 0: with ViewHeight 500 and a window of
// 600, min gives at most -100 and max makes it 0.
bool TDocView::ClampScrollPos(POINT& origin) const {
  const SIZE view = GetWindowSize();
  const POINT before = origin;
  const int page = GetFirstVisiblePage();
  if (!IsDraft() && ZoomMode == zmTextWidth && page < PageCount()) {  // the text just fits: it stays where it is
    const TPage& shown = *Pages[static_cast<size_t>(page)];
    const int32_t text = GetSideMargins(shown).Left;
    // The wanted x is ignored here. A page at 10 with a left margin of 96 pixels gives 86, so 20
    // pixels of the margin remain in sight.
    origin.x = std::max(0, int{shown.PixelRect.left} + TwipsToPixelsX(text) - 20);
  } else {
    origin.x = std::max(0, std::min(origin.x, ViewWidth - view.cx));
  }
  origin.y = std::max(0, std::min(origin.y, ViewHeight - view.cy));
  return !(origin == before);
}

// The window stays within the surface, and the caret on its page. Who switches the caret off sees to both himself.
void TDocView::PagesArranged() {
  if (!Window) return;
  Window->UpdateScrollBars();
  // In these states only the scroll bars follow the new pages; origin and caret stay untouched.
  for (const TDocStateFlag busy : {sfPaintLocked, sfPrinting, sfTemporaryViewMode, sfKeepScrollOrigin}) {
    if (StateFlags[busy]) return;
  }
  if (!StateFlags[sfCaretActive] || Caret.Par >= Pars.Count()) return;
  UpdateCaretPixelPos();
  const POINT before{ScrollX, ScrollY};
  const TFlagScope later(*this, {sfDeferWindowUpdate});
  // Scrolling to the present place looks idle, but ScrollTo clamps it, which pulls the window back
  // when the surface has shrunk. Painting is deferred and asked for below, only if the origin
  // moved.
  ScrollTo(ScrollX, ScrollY);
  if (before != POINT{ScrollX, ScrollY}) ScheduleRepaint(0);
}

// The wanted origin is clamped first, so callers may pass places beyond the surface. Under
// sfDeferWindowUpdate the origin changes but nothing is painted, and the caller must see to that.
void TDocView::ScrollTo(int32_t x, int32_t y) {
  POINT origin{x, y};
  ClampScrollPos(origin);
  const int32_t dx = ScrollX - origin.x, dy = ScrollY - origin.y;
  if (dx != 0 || dy != 0) {
    const SIZE view = GetWindowSize();
    const bool along = (dx == 0) != (dy == 0);
    // Moving the contents pays only along one axis and by less than 85 percent of the window. In a
    // window 800 high, 679 pixels are shifted, while 680 lead to a full repaint.
    const bool near = std::abs(dx) < view.cx * 17 / 20 && std::abs(dy) < view.cy * 17 / 20;
    ScrollX = origin.x;
    ScrollY = origin.y;
    if (Window && !StateFlags[sfDeferWindowUpdate]) {
      if (along && near && !IsSpotMode() && !Window->IsSplit()) {
        Window->ScrollContents(dx, dy);
        Window->UpdateRulers();
        Window->UpdateNow();
      } else {
        Repaint();
      }
    }
    Host().RequestUIUpdate();
  }
  if (!Window) return;
  Window->UpdateScrollBars();
  // Done even if the origin did not change, since the caret itself may have moved.
  if (StateFlags[sfCaretActive] && Window->HasFocus()) {
    PlaceSystemCaret();
    Window->UpdateCaretVisibility();
  }
}

int TDocView::GetOverlayHeight() const { return Window && !StateFlags[sfNoBarRoom] ? Window->GetOverlayHeight() : 0; }

// Only computes an origin and scrolls nothing. Where CentresSpot holds, it gives back the present
// one, so a caller that must move has to switch spot mode off before.
POINT TDocView::GetScrollPosForRect(const RECT& target, TScrollPlacement placement) {
  const SIZE view = GetWindowSize();
  POINT origin{ScrollX, ScrollY};
  if (CentresSpot()) return origin;
  const int32_t margin = placement == spSideMargin && ZoomMode != zmTextWidth ? view.cx / 5 : 0;
  if (target.left < ScrollX) {
    origin.x = target.left - margin;
  } else if (target.right > ScrollX + view.cx) {
    // What is wider than the window shows its left edge. Otherwise the right edge just comes in,
    // plus the margin: in a window 1000 wide at 0, a right edge at 1100 gives 100, or 300 with
    // spSideMargin.
    origin.x = target.right - target.left < view.cx ? target.right - view.cx + margin : target.left;
  }

  const int32_t height = target.bottom - target.top;
  // A target above the window goes to its top whatever the placement; the placements below apply
  // only to one that begins at or under the top.
  if (target.top < ScrollY) {
    origin.y = target.top;
  } else if (placement == spMiddle || placement == spTop) {
    // The room is the distance from the top of the window to the bottom of the target. In a window
    // 800 high, a target 20 high that ends at 1000 gives 600 for spMiddle and 960 for spTop. The
    // max keeps both from scrolling up.
    const int32_t room = placement == spMiddle ? view.cy / 2 : std::max(view.cy / 20, height);
    origin.y = std::max(ScrollY, target.bottom - room);
  } else if (target.bottom > ScrollY + view.cy) {
    origin.y = height < view.cy ? target.bottom - view.cy : target.top;
  }
  if (StateFlags[sfAnticipateScroll] && height < view.cy) {
    if (origin.y < ScrollY) {
      // Goes a third of the spare height further, so that the next few moves need no scrolling: a
      // target 200 high in a window of 800 adds 200.
      origin.y -= (view.cy - height) / 3;
    } else if (target.bottom >= ScrollY + view.cy) {
      origin.y += (view.cy - height) / 3;
    }
  }
  origin.x = std::max(0, std::min(origin.x, ViewWidth - view.cx));
  origin.y = std::max(0, std::min(origin.y, ViewHeight - view.cy));
  return origin;
}

void TDocView::ScrollCaretIntoView(TScrollPlacement placement) {
  if (StateFlags[sfNoCaretScroll] || !Window) return;
  // No scrolling now; the flag only records that it is still to be done.
  if (CentresSpot()) {
    StateFlags.set(sfSpotScrollPending);
    return;
  }
  const SIZE view = GetWindowSize();
  const RECT caret = GetCaretRect();
  RECT target = caret;
  const int32_t height = target.bottom - target.top;
  switch (placement) {
    case spWithContext:
      // Two caret heights above and below come into sight as well.
      target.top -= 2 * height;
      target.bottom += 2 * height;
      break;
    case spPageUp:
      // Up to six caret heights more, but no more than fills the window, or the target could not
      // fit.
      target.top -= std::min(view.cy - height, 6 * height);
      break;
    case spPageDown:
      target.bottom += std::min(view.cy - height, 6 * height);
      break;
    case spBottom:
      // Makes the target exactly as tall as the window, so that GetScrollPosForRect takes its top
      // as origin and the caret stands at the foot.
      target.top = target.bottom - view.cy;
      break;
    default:
      target.bottom += 4;
      break;
  }
  const TPar& par = *Pars[Caret.Par];
  if (Caret.Line < par.GetLineCount()) {
    // The whole line shows, not only the letter at the caret; and the number in front of it, or the selected word.
    const TLine& line = *par.Lines[Caret.Line];
    // The ascent and a tenth more, at most nine tenths of the window. An ascent of 30 pixels gives
    // 33; a picture taller than a window of 800 is cut to 720.
    const int32_t above = std::min(view.cy * 9 / 10, MeasureToPixels(line.Ascent) * 11 / 10);
    target.top = std::min(target.top, caret.bottom - above);
    // Of a picture that begins the document and fills the window, the top shows, not the caret at its foot.
    if (Caret == TDocPos{0, 0} && above == view.cy * 9 / 10 && !IsCaretVisible()) target.top = target.bottom = 0;
    const std::optional<TFragment> selected =
        placement == spWithContext ? IntersectFragments(line.GetFragment(), Selection.GetBounds()) : std::nullopt;
    // Only when the selected part of this line begins at the caret does the target grow to the
    // right, and by no more than eight tenths of the window.
    if (selected && selected->Start.Offset == Caret.Offset) {
      const int32_t width =
          line.GetPixelX(selected->End.Offset - line.FirstChar) - line.GetPixelX(Caret.Offset - line.FirstChar);
      target.right += std::min(view.cx * 8 / 10, width);
    }
    if (Caret.Offset == 0 && line.ShowsListNumber() && par.NumberPar && par.NumberPar->GetLineCount() > 0) {
      const TLine& number = *par.NumberPar->Lines[0];
      target.left -= std::min(view.cx * 9 / 10, number.GetPixelX(number.CharCount));
    }
  }
  // The overlay covers the top of the window, so the target is made taller by its height. With
  // spBottom the target already fills the window, and growing it would push the caret off the
  // foot.
  if (placement != spBottom) target.top -= GetOverlayHeight();
  const bool visible = target.left >= ScrollX && target.top >= ScrollY && target.right <= ScrollX + view.cx &&
                       target.bottom <= ScrollY + view.cy;
  // A target in full sight moves nothing, except for the two placements that ask for a certain
  // height and not merely for being seen.
  if (visible && placement != spMiddle && placement != spTop) return;
  const POINT origin = GetScrollPosForRect(target, placement);
  ScrollTo(origin.x, origin.y);
}

// Gives the index of the first range met going down the visible pages line by line, or -1 if none
// shows or there is no window. With beside, a range also counts when it lies to the left or right
// of the window.
int TDocView::FindVisibleRange(const TCompoundFragment& ranges, bool beside) {
  if (!Window) return -1;
  const int lastPage = GetLastVisiblePage();
  // Pages that the window reaches but that are not laid out yet would hide their ranges from the
  // search.
  if (PageCount() <= lastPage && !IsLayoutComplete()) Paginate(PageCount(), lastPage + 1);
  const SIZE view = GetWindowSize();
  const auto shows = [&](const TLine& line, const TFragment& range) {
    const std::optional<TFragment> part = IntersectFragments(line.GetFragment(), range);
    if (!part) return false;
    const POINT corner = GetLineOrigin(line);
    const int32_t left = corner.x + line.GetPixelX(part->Start.Offset - line.FirstChar);
    const int32_t right = corner.x + line.GetPixelX(part->End.Offset - line.FirstChar);
    const int32_t height = line.GetPixelHeight(), inset = std::min(10, (right - left) / 5);
    return (beside || (left + inset < ScrollX + view.cx && right - inset > ScrollX)) &&
           corner.y + height / 5 < ScrollY + view.cy && corner.y + height - height / 5 > ScrollY;
  };
  for (int index = GetFirstVisiblePage(); index <= std::min(lastPage, PageCount() - 1); index++) {
    TList<TLine*> lines;
    Pages[static_cast<size_t>(index)]->CollectLines(0, lines);
    for (const TLine* line : lines) {
      int first, last;
      line->FindSelectedFragments(ranges, first, last);
      for (int i = first; i <= last; i++) {
        if (shows(*line, ranges[i])) return i;
      }
    }
  }
  return -1;
}

RECT TDocView::GetSurfaceRect(const TShape& shape) {
  if (!shape.PlacedPage && shape.AnchorPar) GetSurfaceRect(GetParEndPos(shape.AnchorPar->GetIndex()));  // lays it out
  // A shape that still has no page yields an empty rectangle at 0, which callers have to expect.
  if (!shape.PlacedPage) return {};
  RECT rect = shape.GetPixelRect();
  // The shape's own rectangle is relative to its page; adding the corner of the page makes it one
  // on the surface.
  OffsetRect(&rect, shape.PlacedPage->PixelRect.left, shape.PlacedPage->PixelRect.top);
  return rect;
}

// Gives an upright line without width, as tall as the text line that holds the position, or an
// empty rectangle if that line is not placed on the surface.
RECT TDocView::GetSurfaceRect(TDocPos pos) {
  pos.Line = INT32_MAX;
  LocatePos(pos);
  const TPar& par = *Pars[pos.Par];
  if (pos.Line >= par.GetLineCount() || !par.Lines[pos.Line]->Box) return {};
  TLine& line = *par.Lines[pos.Line];
  const POINT corner = GetLineOrigin(line);
  // An offset outside the line is held at its edge: with FirstChar 40 and 30 characters, offset 75
  // is taken as 30, the end of the line.
  const int32_t x = corner.x + line.GetPixelX(std::clamp(pos.Offset - line.FirstChar, 0, line.CharCount));
  return {x, corner.y, x, corner.y + line.GetPixelHeight()};
}

bool TDocView::IsShapeVisible(const TShape& shape) {
  const SIZE view = GetWindowSize();
  const RECT rect = GetSurfaceRect(shape);
  // Touching an edge is not enough. The empty rectangle of an unplaced shape fails too, since its
  // right side 0 is not greater than ScrollX.
  return rect.left < ScrollX + view.cx && rect.right > ScrollX && rect.top < ScrollY + view.cy && rect.bottom > ScrollY;
}

// Everything selected must be visible, ranges and shapes alike. With nothing selected the answer
// is true.
bool TDocView::IsSelectionVisible() {
  for (const TFragment& range : Selection) {
    if (HasSelection() && !IsRangeVisible(range)) return false;
  }
  return std::all_of(SelectedShapes.begin(), SelectedShapes.end(),
                     [&](const TShape* shape) { return IsShapeVisible(*shape); });
}

// Not the opposite of IsSelectionVisible: with nothing selected, both are true.
bool TDocView::IsSelectionOffScreen() {
  PaginateAll();
  if (HasSelection() && IsRangeVisible(Selection)) return false;
  return std::none_of(SelectedShapes.begin(), SelectedShapes.end(),
                      [&](const TShape* shape) { return IsShapeVisible(*shape); });
}

// Called again and again, it walks through all that is selected; behind the last piece comes the first.
void TDocView::ScrollSelectionIntoView() {
  if (!Window) return;
  // Must come before any place is read, as pieces far down have none until their pages are laid
  // out.
  PaginateAll();
  const int32_t top = ScrollY, height = GetWindowSize().cy, bottom = top + height;
  struct TPiece {
    RECT Start;
    int32_t End;
    bool Visible;
  };
  std::vector<TPiece> pieces;
  for (const TFragment& range : HasSelection() ? Selection : TCompoundFragment()) {
    if (range.Start == range.End) continue;
    TDocPos last = range.End;
    // The end lies behind the last character; without the step back, a range that ends at a
    // paragraph's start would seem to reach into that paragraph.
    PrevPos(last);
    const RECT end = GetSurfaceRect(last);
    // The middle of the last line counts as the end, so a line more than half in sight at the foot
    // needs no further scrolling.
    pieces.push_back({GetSurfaceRect(range.Start), (end.top + end.bottom) / 2, IsRangeVisible(range)});
  }
  for (const TShape* shape : SelectedShapes) {
    pieces.push_back({GetSurfaceRect(*shape), GetSurfaceRect(*shape).bottom, IsShapeVisible(*shape)});
  }
  // A piece in sight that goes on below is read first. The window moves down by nine tenths, from
  // 1000 to 1720 if it is 800 high, so a tenth stays as a link. At the end of the surface it
  // cannot move, and the search below takes over.
  if (std::ranges::any_of(pieces, [&](const TPiece& piece) { return piece.Visible && piece.End > bottom; })) {
    ScrollToY(top + height * 9 / 10);
    if (ScrollY != top) return;
  }

  // Hidden below the window, hidden elsewhere, cut off at the top; then all is in sight.
  const auto rank = [&](const TPiece& piece) {
    // Lower ranks go first, and within a rank the topmost piece. For a window at 1000 and hidden
    // pieces at 300 and 2500, the ranks are 1 and 0, so 2500 comes next; from there only 300 lies
    // hidden, and the walk begins again.
    return std::pair{piece.Visible ? 2 + (piece.Start.top >= top) : piece.Start.top < top, piece.Start.top};
  };
  const auto target = std::ranges::min_element(pieces, {}, rank);
  // The test for the end comes first, because without pieces there is nothing to rank.
  if (target == pieces.end() || rank(*target).first == 3) return;
  // Has to stand before the origin is computed, as GetScrollPosForRect does not move while the
  // spot is centred. The old mode returns when the method ends.
  const TValueScope anywhere(SpotMode, false);
  RECT rect = target->Start;
  InflateRect(&rect, CaretRoom.cx, CaretRoom.cy);
  rect.top -= GetOverlayHeight();
  const POINT origin = GetScrollPosForRect(rect, spMiddle);
  {
    const TFlagScope later(*this, {sfDeferWindowUpdate});
    ScrollTo(origin.x, origin.y);
  }
  // A centring still waiting from ScrollCaretIntoView is dropped, so that it does not undo the
  // place just chosen.
  StateFlags.reset(sfSpotStale).reset(sfSpotScrollPending);
  // Makes up for the painting that was deferred while scrolling.
  ScheduleRepaint(0);
}
