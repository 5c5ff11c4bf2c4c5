// Selecting while the button is held: by characters, words, sentences, lines, paragraphs or cells, and as a rectangle.
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/sounds/SoundEvents.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/OutgoingDrag.h"
#include "ui/docwindow/TableDrag.h"
#include "ui/docwindow/rulers/Ruler.h"
#include "ui/framework/Host.h"

// Runs whatever the mouse does while a button is held, as a small state machine around work_.
// StartWork enters a state and captures the mouse, MouseMoved hands each move to the code for that
// state, and CancelMouse clears the shared drag state again. Selecting starts from Doc.Anchor and
// unit_: each move builds the range from the anchor to the mouse anew, and since changing the
// selection may move the anchor, the drag methods put it back afterwards. What has to outlast
// CancelMouse must be copied before it is called.
void TDocForm::StartWork(TMouseWork work) {
  work_ = work;
  autoScrollStart_ = 0;
  if (work != mwDropOver) SetMouseCapture(true);
  UpdateCaretVisibility();
}

// The ruler must be set before work_ is, as MouseMoved calls it without a test. A ruler follows
// from the first pixel, so the distance that other drags must cover first counts as covered.
void TDocForm::StartRulerDrag(TRuler& ruler) {
  draggedRuler_ = &ruler;
  leftPressPoint_ = true;
  StartWork(mwRulerDrag);
  SetControlCursor(*this, ruler.GetCursor());
}

// A painting of the document must find none.
void TDocForm::ShowDragMarks(TDragMarks marks) {
  // After the swap the parameter holds the old marks. Inverting the same pixels twice restores
  // them, so the old ones are drawn once more at their old origin, then the new ones at the
  // present origin, which is kept for the next time.
  std::swap(marks, dragMarks_);
  if (marks.IsEmpty() && dragMarks_.IsEmpty()) return;
  const HDC dc = GetDrawingDC();
  marks.Invert(dc, ViewRect, dragMarksOrigin_);
  dragMarks_.Invert(dc, ViewRect, dragMarksOrigin_ = DocToViewPixels({0, 0}));
  ReleaseDrawingDC(dc);
}

void TDocForm::HideCaretMarks() { ShowDragMarks({}); }

// Ends any mouse action without carrying it out; methods that finish one call it too, after
// copying what they need. Without an action it does nothing.
void TDocForm::CancelMouse() {
  if (work_ == mwNone) return;
  HideCaretMarks();
  // Cleared this early so that a call that comes back here finds nothing to do, and
  // StartAutoScroll and RefreshPointer below see no action.
  const TMouseWork work = std::exchange(work_, mwNone);
  // Must be asked before the dragged anchor is reset below, or its mark would stay on the screen.
  if (work == mwWheelScroll || work == mwWrapPoint || Doc.DraggedAnchorPar >= 0) Doc.ScheduleRepaint(0);  // marks go
  if (work == mwHand) InterfaceHost().PlayEventSound(esHandRelease);
  if (work == mwRulerDrag) keys_.AltClicked |= IsKeyDown(VK_MENU);
  if (TRuler* ruler = std::exchange(draggedRuler_, nullptr)) ruler->CancelDrag();
  tableDrag_.reset();
  draggedShapes_.clear();
  shapeAnchor_.reset();
  dropPos_.reset();
  dragAnnounced_ = false;
  Doc.DraggedAnchorPar = -1;
  Doc.DraggedWrapPolygon.clear();
  StartAutoScroll();  // ends it
  // Another window may have taken the capture meanwhile; then it isn't released here. A drop from
  // outside had none from StartWork.
  if (work != mwDropOver && HandleAllocated() && GetCapture() == ExistingHandle()) SetMouseCapture(false);
  DocFormHost().ShowStatusText({});
  if (work == mwSelecting) Doc.UpdateAnchor();
  UpdateCaretVisibility();
  if (IsReady()) RefreshPointer();
}

// Places the caret without scrolling to it. The move is counted even if the caret already stands
// there.
void TDocForm::MoveCaretTo(const TDocPos& pos, bool clearSelection) {
  TDocPos target = Doc.ClampToVisible(pos);
  Doc.LocatePos(target, true);
  const TFlagScope still(Doc, {sfNoCaretScroll});
  Doc.CaretMoves++;
  Doc.SetCaretPos(target, cfOnlyIfChanged | (clearSelection ? cfClearSelection : 0));
}

// The place is kept twice: Doc.Anchor can change with the selection, while clickPos_ lets
// DragSelection return to where the button went down.
void TDocForm::StartSelecting(TSelectUnit unit, const TDocPos& anchor) {
  unit_ = unit;
  Doc.Anchor = clickPos_ = anchor;
  StartWork(mwSelecting);
}

// The column break in front of a title is no part of it: who types another one doesn't mean the break.
TFragment TDocForm::GetClickedPar(int par) const {
  TFragment range = Doc.GetParRange(par);
  const TPar& clicked = *Doc.Pars[par];
  // A paragraph of nothing but breaks keeps them; the loop below would otherwise run through it.
  // With one break before the text, the start moves from offset 0 to 1 and stops.
  const bool hasText = !clicked.OnlyBreaksBefore(clicked.Length() - 1);
  while (hasText && clicked.OnlyBreaksBefore(range.Start.Offset + 1)) range.Start.Offset++;
  return WithoutCellOrSectionEnd(Doc, range);
}

// Selects a range, or adds it to the selection; a drag goes on by whole units of its kind.
void TDocForm::SelectAndDrag(const TFragment& range, TSelectUnit unit, bool add) {
  // Has to come before Select, which changes the selection.
  if (add) Doc.RememberSelection();
  Doc.Select(range, add ? slAdd : 0);
  TDocPos caret = range.Start;
  // The line isn't known yet; LocatePos finds it from the paragraph and offset.
  caret.Line = INT32_MAX;
  Doc.LocatePos(caret);
  MoveCaretTo(caret, false);
  if (unit == suParagraph || unit == suLine) NoteWholePars(Doc);
  // Last, so that the anchor is the start of the range, whatever the selection and caret moves did
  // to it.
  StartSelecting(unit, range.Start);
}

void TDocForm::SetSelection(const TCompoundFragment& ranges) {
  // Drags call this on every move, mostly with the same ranges; then nothing is repainted.
  if (ranges == Doc.Selection) return;
  Doc.Selection = ranges;
  Doc.SelectionChanged();
  Doc.Repaint();
  Host().RequestUIUpdate();
  UpdateCaretVisibility();
}

void TDocForm::RemoveFromSelection(const TCompoundFragment& ranges) {
  TCompoundFragment pieces = Doc.Selection, rest;
  // Split first, so that taking out one cell leaves its neighbours as pieces of their own.
  Doc.SplitAtCells(pieces);
  pieces.Subtract(ranges);
  for (TFragment piece : pieces) {
    Doc.OrderRange(piece, false);
    if (IsFragmentEmpty(piece)) continue;
    // The end of a row stays only with all of its cells.
    const bool bareEnd =
        Doc.IsRowEnd(piece.Start.Par) && std::any_of(ranges.begin(), ranges.end(), [&](const TFragment& gone) {
          return IntersectFragments(gone, Doc.GetRowRange(piece.Start.Par)).has_value();
        });
    if (!bareEnd) rest.Gather(piece);
  }
  Doc.NormalizeSelection(rest);
  SetSelection(rest);
  Doc.UpdateAnchor();
}

// The line of the position is used as an index, so it must have been located before.
TFragment TDocForm::GetLineRange(const TDocPos& pos) const {
  TFragment range = WithoutCellOrSectionEnd(Doc, Doc.Pars[pos.Par]->Lines[pos.Line]->GetFragment());
  // The end of a wrapped line has the same offset as the start of the next one; naming the line
  // tells them apart.
  range.Start.Line = range.End.Line = pos.Line;
  return range;
}

void TDocForm::MouseMoved(const TWndMessage& message) {
  if (!IsReady() || DocFormHost().IsBlocked()) return;
  const POINT point = message.Point();
  POINT mouse;
  GetCursorPos(&mouse);
  const auto isFar = [&](POINT start) {
    return std::abs(mouse.x - start.x) >= GetSystemMetrics(SM_CXDRAG) ||
           std::abs(mouse.y - start.y) >= GetSystemMetrics(SM_CYDRAG);
  };
  if (doubleClickTime_ && isFar(doubleClickPoint_)) doubleClickTime_ = 0;
  // A press with a shaking hand is no drag: until the mouse has gone the system's drag distance
  // nothing happens. Once passed, the distance counts as passed even if the mouse comes back.
  if (work_ != mwNone && !leftPressPoint_) {
    if (!isFar(pressPoint_)) return;
    leftPressPoint_ = true;
  }
  // HoldShapes takes the point where a shape is grabbed from here.
  dragPoint_ = point;
  if (work_ == mwHand) return HandScrollTo(point);
  if (work_ == mwWheelScroll) return ShowPointer({});
  // Reached after hand and wheel scrolling have returned, as these move the view themselves.
  if (work_ != mwNone) StartAutoScroll();
  if (work_ == mwRulerDrag) return draggedRuler_->DragTo(point);
  if (work_ == mwTableDrag) return DragTable(point);

  // Outside the text the nearest place counts.
  const POINT inside{std::clamp(point.x, ViewRect.left, std::max(ViewRect.left, ViewRect.right - 1)),
                     std::clamp(point.y, ViewRect.top, std::max(ViewRect.top, ViewRect.bottom - 1))};
  // Without an action the true point is tested, so that outside the text counts as outside. The
  // inner maximum above keeps the clamp's bounds in order when the view has no width or height.
  const POINT tested = work_ == mwNone ? point : inside;
  const THitInfo hit = HitTest(tested.x, tested.y);
  // Desktops that move windows by Alt and the mouse only leave it to us once the button is down.
  if (work_ == mwSelecting && unit_ == suCharacter && IsKeyDown(VK_MENU) && !Doc.EditedField) {
    // The button is still down, so the drag goes on as a rectangle from the same anchor; letting
    // go of Alt doesn't turn it back here.
    work_ = mwColumnBlock;
    keys_.AltClicked = true;
  }
  if (work_ == mwSelecting) {
    DragSelection(hit);
  } else if (work_ == mwColumnBlock) {
    DragColumnBlock(hit);
  } else if (work_ == mwTextDrag) {
    return DragText(point, hit);
  } else if (work_ == mwDropOver) {
    const TDocEditing* source = OutgoingDrag ? OutgoingDrag->Source.GetDoc() : nullptr;
    return ShowDropPlace(hit, source && GoesBetweenWords(*source, OutgoingDrag->Source.GetRanges()));
  } else if (work_ == mwShapeMove || work_ == mwShapeResize || work_ == mwWrapPoint) {
    DragShapes(point);
  } else if (work_ == mwAnchorMove) {
    DragAnchor(point);
  } else if (work_ == mwNone) {
    UpdateHover(hit);
  }
  ShowPointer(hit);
}

void TDocForm::DragSelection(const THitInfo& hit) {
  // A selection can't run from one story to another, such as from the main text into a header;
  // such places are passed over.
  if (!hit.HasPos || Doc.GetStory(hit.Pos.Par) != Doc.GetStory(Doc.Anchor.Par)) return;
  const TFlagScope keep(Doc, {sfKeepShapeSelection, sfNoCaretScroll});
  // A press on a list number has selected the paragraph by its number. As long as the mouse stays
  // on that number this holds; leaving it starts a text selection at the place of the press.
  if (Doc.StateFlags[sfListNumberSelection]) {
    if (hit.OnListNumber && hit.Pos.Par == clickPos_.Par) return;
    Doc.ClearSelection();
    Doc.Anchor = clickPos_;
  }
  CaretKeys.ForgetColumn();
  const TDocPos anchor = Doc.Anchor, target = hit.Pos;
  const bool ahead = target >= anchor;
  const int flags = IsKeyDown(VK_CONTROL) ? slAdd : 0;
  // Both units whole, and everything between them.
  const auto span = [&](const TFragment& from, const TFragment& to) {
    const TFragment range{std::min(from.Start, to.Start), std::max(from.End, to.End)};
    if (Doc.Selection.Count() != 1 || Doc.Selection[0] != range || flags) Doc.Select(range, flags);
    Doc.Anchor = anchor;
    TDocPos caret = ahead ? to.End : to.Start;
    // Going ahead, the end may also be the start of the next line, so the mouse's own line is
    // offered first.
    caret.Line = ahead ? target.Line : INT32_MAX;
    Doc.LocatePos(caret);
    Doc.SetCaretPos(caret, cfOnlyIfChanged | cfNoLineEndStep);
  };
  // Columns, cells and rows apply within the table where the drag began; outside it the selection
  // goes on as text.
  const auto inOwnTable = [&] { return PosInFragmentClosed(target, Doc.GetTableRange(anchorCellPar_)); };
  switch (unit_) {
    case suCharacter:
    case suWord:
      return ExtendSelectionTo(target);
    case suSentence:
      return span(GetSentenceAt(Doc, anchor), GetSentenceAt(Doc, target));
    case suParagraph:
      return span(GetClickedPar(anchor.Par), GetClickedPar(target.Par));
    case suLine: {
      // The anchor's line may be unknown or out of date, and GetLineRange uses it as an index.
      TDocPos start = anchor;
      start.Line = INT32_MAX;
      Doc.LocatePos(start);
      return span(GetLineRange(start), GetLineRange(target));
    }
    case suColumn:
      if (!inOwnTable()) return ExtendSelectionTo(target);
      return SelectColumns(anchorCellPar_, target.Par);
    case suCell:
    case suRow: {
      if (!inOwnTable()) return ExtendSelectionTo(target);
      if (unit_ == suCell) return span(Doc.GetCellRange(anchorCellPar_), Doc.GetCellRange(target.Par));
      // The flag must hold while span selects, which it does up to the end of this block.
      const TFlagScope whole(Doc, {sfWholeRowSelection});
      return span(Doc.GetRowRange(anchorCellPar_), Doc.GetRowRange(target.Par));
    }
  }
}

// The selection reaches from its anchor to a place. A drag that leaves its first word takes whole words; when it turns
// back inside the last one, single characters again.
void TDocForm::ExtendSelectionTo(const TDocPos& target) {
  const bool adds = IsKeyDown(VK_CONTROL);
  const TDocPos anchor = Doc.Anchor;
  const bool ahead = target >= anchor;
  TFragment range{std::min(anchor, target), std::max(anchor, target)};
  if (unit_ == suWord || EditOptions.Flags & eoWholeWords) {
    const auto wordAt = [&](const TDocPos& pos) { return MakeFragmentFromSpan(GetWordAt(Doc, pos)); };
    // The word of a double click was kept when it was made; otherwise the word around the anchor
    // counts.
    const TFragment first = unit_ == suWord ? wordAnchor_ : wordAt(anchor), last = wordAt(target);
    // Turning back is seen within the last word alone: the mouse is nearer to the anchor than the
    // place noted last.
    const bool turnedBack = unit_ == suCharacter && lastWordTarget_.Par == target.Par &&
                            PosInFragmentClosed(lastWordTarget_, last) &&
                            (ahead ? target < lastWordTarget_ : target > lastWordTarget_);
    // With words at 0-4, 4-8 and 8-13, from 2 to 11: the range 2-11 grows to 0-13. Back at 10 it
    // is 0-10, the first word still whole. While both places lie in one word, single characters
    // are taken.
    if (unit_ == suWord || first != last) {
      // An anchor at the far edge of its word, such as the end when going ahead, doesn't pull that
      // word in; nor does a target that just touches the near edge of the last word.
      const bool atEdge = unit_ == suCharacter && anchor == (ahead ? first.End : first.Start);
      if (!atEdge) range = {std::min(range.Start, first.Start), std::max(range.End, first.End)};
      const bool reachesWord = target != (ahead ? last.Start : last.End);
      if (!turnedBack && reachesWord) {
        if (ahead)
          range.End = std::max(range.End, last.End);
        else
          range.Start = std::min(range.Start, last.Start);
      }
    }
    // Not changed while turned back, so that reaching this place again brings whole words back.
    if (!turnedBack) lastWordTarget_ = target;
  }
  if (Doc.Selection.Count() != 1 || Doc.Selection[0] != range || adds) Doc.Select(range, adds ? slAdd : 0);
  Doc.Anchor = anchor;
  TDocPos caret = ahead ? range.End : range.Start;
  caret.Line = target.Line;
  if (caret != target) Doc.LocatePos(caret);
  Doc.SetCaretPos(caret, cfOnlyIfChanged | (Doc.HasSelection() ? cfNoLineEndStep : 0));
  UpdateCaretVisibility();
}

// ---- Columns of a table

// All cells that stand in the columns from one cell to another.
TCompoundFragment TDocForm::GetColumnCells(int fromPar, int toPar) {
  const TTable& table = Doc.GetTable(fromPar);
  // Goes to the table's last paragraph before any extent is asked, as cells from every row are
  // measured below.
  Doc.LocateParEnd(table.Last);
  int32_t left1 = 0, right1 = 0, left2 = 0, right2 = 0;
  if (!Doc.GetCellExtent(fromPar, left1, right1) || !Doc.GetCellExtent(toPar, left2, right2)) return {};
  const int32_t left = std::min(left1, left2), right = std::max(right1, right2);
  TCompoundFragment cells;
  for (const TTable::TCell& cell : table.Cells) {
    int32_t cellLeft = 0, cellRight = 0;
    if (!Doc.GetCellExtent(cell.First, cellLeft, cellRight)) continue;
    // A cell that sticks out on either side is left out: for columns from 1000 to 3000, a merged
    // cell from 0 to 3000 isn't taken.
    if (WidthDiff(cellLeft, left) < 0 || WidthDiff(cellRight, right) > 0) continue;
    cells.Gather({{cell.First, 0}, Doc.GetParEndPos(cell.Last)});
  }
  return cells;
}

void TDocForm::SelectColumns(int fromPar, int toPar) {
  TCompoundFragment cells = GetColumnCells(fromPar, toPar);
  if (cells.IsCaretOnly()) return;
  // Columns kept from before are joined to those of this drag; they may overlap, which is why the
  // result is normalized.
  if (!keptColumns_.IsCaretOnly()) {
    for (const TFragment& range : keptColumns_) cells.Gather(range);
    Doc.NormalizeSelection(cells);
  }
  SetSelection(cells);
}

// ---- A rectangle of text

void TDocForm::DragColumnBlock(const THitInfo& hit) {
  const TDocPos anchor = Doc.Anchor;
  if (!hit.HasPos || Doc.GetStory(hit.Pos.Par) != Doc.GetStory(anchor.Par)) return;
  const bool inTable = Doc.IsInTable(anchor.Par) || Doc.IsInTable(hit.Pos.Par);
  // In a table a rectangle stays within one cell; with one end outside it, the last block stands.
  if (inTable && !Doc.InSameCell(anchor.Par, hit.Pos.Par)) return;
  const TDocPos first = std::min(anchor, hit.Pos), last = std::max(anchor, hit.Pos);
  TCompoundFragment block;
  for (int par = first.Par; par <= last.Par; par++) {
    if (Doc.IsParHidden(par)) continue;
    for (const TLine* line : Doc.Pars[par]->Lines) {
      if (par == first.Par && line->Index < first.Line) continue;
      if (par == last.Par && line->Index > last.Line) break;
      int32_t from = 0, to = 0;
      // The two x places are the rectangle's sides and may come in either order as the mouse
      // crosses the anchor. A line that gets no characters between them adds no piece.
      line->GetColumnBlockChars(blockAnchorX_, hit.LineX, from, to);
      if (to > from) block.Gather(MakeParFragment(par, line->FirstChar + from, line->FirstChar + to));
    }
  }
  // A single piece is an ordinary selection.
  block.ColumnBlock = block.Count() > 1;
  SetSelection(block);
  Doc.Anchor = anchor;
}

// ---- Paragraphs by their numbers

void TDocForm::SelectListNumbers(const TDocPos& pos, int clicks, bool toggle) {
  TList<int32_t> pars;
  // A click on the number of a paragraph amid selected text takes the numbers of all that is selected.
  const bool numbers = Doc.StateFlags[sfListNumberSelection];
  const bool converts = clicks == 1 && !numbers && Doc.HasSelection() && Doc.IsPosSelected(pos);
  if (converts || (numbers && toggle)) {
    for (const TFragment& range : Doc.Selection) {
      for (int par = range.Start.Par; par <= range.End.Par; par++) {
        // A paragraph can be touched by several ranges, such as by rectangles, but is listed once.
        if (Doc.Pars[par]->GetList() && !pars.Contains(par)) pars.Add(par);
      }
    }
  }
  const TAutoList* list = Doc.Pars[pos.Par]->GetList();
  const int32_t level = Doc.Pars[pos.Par]->Format[ppListLevel];
  // A toggling click on a number that is already selected takes it out; on another one it adds it.
  if (toggle && pars.Contains(pos.Par)) {
    pars.Remove(pos.Par);
  } else if (clicks == 1) {
    if (!pars.Contains(pos.Par)) pars.Add(pos.Par);
  } else {  // the whole list, or its paragraphs of this level
    const TFragment range = GetCaretStoryRange(Doc);
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TPar& item = *Doc.Pars[par];
      if (item.GetList() == list && (clicks == 3 || list->SingleLevel || item.Format[ppListLevel] == level))
        pars.Add(par);
    }
  }
  // This clears the selection, so it can't come before the loops above.
  MoveCaretTo(pos);
  std::sort(pars.begin(), pars.end());
  TCompoundFragment selection;
  for (const int par : pars) selection.Gather(Doc.GetParRange(par));
  Doc.ExpandCollapsed(selection);
  Doc.Selection = selection;
  Doc.SelectionChanged();
  // When the last number was toggled off, there is nothing to mark as a selection of numbers.
  if (!pars.IsEmpty()) {
    ::SelectListNumbers(Doc);
    Doc.Anchor = Doc.Selection[0].Start;
  }
  UpdateCaretVisibility();
  Host().RequestUIUpdate();
  Doc.Repaint();
}
