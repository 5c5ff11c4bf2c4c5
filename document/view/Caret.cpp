// Moving the caret, and where it appears.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/DocView.h"
#include "document/view/PagePainter.h"
#include "document/view/SpellWatcher.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Tables.h"
#include "platform/Keys.h"

// Goes one character back and returns false only at the document's beginning, leaving pos as it
// was. From offset 0 it lands before the mark of the paragraph above: if that one has length 6, at
// offset 5.
bool TDocView::PrevPos(TDocPos& pos) const {
  if (pos.Offset > 0) {
    pos.Offset--;
    return true;
  }
  if (pos.Par == 0) return false;
  pos = {pos.Par - 1, GetParLength(pos.Par - 1) - 1};
  return true;
}

void TDocView::SetCaretAt(int par, int32_t offset, int32_t lineHint, int flags) {
  par = std::clamp(par, 0, Pars.Count() - 1);
  // A continuation of a vertically merged cell can't hold the caret, so it goes on to the next
  // paragraph that can. The offset belonged to the paragraph left behind and starts again at 0.
  while (par + 1 < Pars.Count() && IsVMergeContinuation(par)) {
    par++;
    offset = 0;
  }
  TDocPos pos{par, std::clamp(offset, 0, GetParLength(par)), 0, lineHint};
  LocatePos(pos);
  SetCaretPos(pos, flags);
}

void TDocView::DeactivateOvertypeMulSelection() {
  if (OvertypePlaces.empty()) return;
  OvertypePlaces.clear();
  ScheduleRepaint(0);
}

// The other ways to move the caret in these functions end here. The old place is kept in a local
// first, because the later steps compare with it to decide on refreshing, repainting fields and
// telling the spell watcher.
void TDocView::SetCaretPos(const TDocPos& pos, int flags) {
  DeactivateOvertypeMulSelection();
  if (!StateFlags[sfKeepShapeSelection]) {
    if (!SelectedShapes.IsEmpty()) {
      SelectedShapes.Clear();
      ScheduleRepaint(0);
    }
    DropWrapEditingShape();
  }
  const TDocPos before = Caret;
  Caret = pos;
  const bool clears = HasSelection() && flags & cfClearSelection;
  if (clears) ClearSelection(slNoUpdate);

  TPar& par = *Pars[Caret.Par];
  if (const TField* dropCap = par.GetDropCap();
      dropCap && Caret.Line == 0 && Caret == GetFieldRange(*dropCap).End && par.GetLineCount() > 1) {
    Caret.Line = 1;
  }
  // Behind a break there is no place on its line.
  const bool adjusts = !HasSelection() || (Window && Window->IsMouseSelecting());
  // If the line ends at 10 and character 9 is a break, the caret goes to 9 and is located again.
  // With a selection that isn't being made by mouse it stays behind the break.
  if (!(flags & cfNoLineEndStep) && adjusts && Caret.Line < par.GetLineCount() && Caret.Offset > 0) {
    const TLine& line = *par.Lines[Caret.Line];
    if (Caret.Offset == line.EndChar() && InternalCodeChars.Contains(par.GetChar(Caret.Offset - 1))) {
      Caret.Offset--;
      LocatePos(Caret);
    }
  }

  if (!(flags & cfNoRefresh)) {
    bool refresh = !(flags & cfOnlyIfChanged) || clears || Caret != before || Caret.Line != before.Line;
    if (!refresh) {
      // IsCaretVisible reads CaretX and CaretY, so they are brought up to date before it is asked.
      // A caret that hasn't moved may still have been scrolled out of view.
      UpdateCaretPixelPos();
      refresh = !IsCaretVisible();
    }
    if (refresh) RefreshCaret();
  }
  if (!StateFlags[sfNoCaretScroll] && SpotMoved()) Repaint();
  // The paragraph of the old place may be gone after a deletion, hence the check of its index
  // before a field is looked up there.
  if (ViewOptions.FldShading == fsSelected && Caret != before && before.Par < Pars.Count()) {
    const TField* left = FindMarkOfKind(before, fkField);
    if (left != FindMarkOfKind(Caret, fkField)) ScheduleRepaint(0);
  }
  if (SpellWatcher && Caret != before) SpellWatcher->CaretMoved(*this);
  StateFlags.reset(sfFreshDocument);
}

// The order matters: the system caret goes before its bitmap is redrawn and is created again from
// the new one. PrepareCaret also sets the size, hot spot and rise from which the pixel position
// follows, and scrolling comes before placing, which subtracts the scroll position.
void TDocView::RefreshCaret() {
  if (!HasSelection()) {
    LeaveNextFormat(*this);
    StateFlags.reset(sfFieldContextValid);
  }
  const bool focused = Window && Window->HasFocus();
  if (focused) Window->DestroyCaret();
  if (!StateFlags[sfNoCaretFormatRefresh]) PrepareCaret();
  if (focused) CreateSystemCaret();
  UpdateCaretPixelPos();
  ScrollCaretIntoView(StateFlags[sfTypingScroll] ? spSideMargin : spMinimal);
  POINT origin{ScrollX, ScrollY};
  if (ClampScrollPos(origin) && origin.x != ScrollX) ScrollTo(origin.x, origin.y);
  if (focused) {
    PlaceSystemCaret();
    Window->UpdateCaretVisibility();
  }
  Host().RequestUIUpdate();
}

void TDocView::MoveCaret(const TDocPos& target, TMoveMode mode, int key) {
  InvalidateSpot();
  CaretMoves++;
  TDocPos pos = target;
  while (pos.Par + 1 < Pars.Count() && IsParHidden(pos.Par)) pos = {pos.Par + 1, 0};
  // The virtual key codes from VK_END to VK_DOWN are End, Home and the four arrows.
  const bool navigates = key >= VK_END && key <= VK_DOWN;
  const bool ahead = EditOptions.Flags & eoScrollAhead && navigates;
  const TFlagScope scroll(*this, {sfNoBarRoom});
  StateFlags.set(sfAnticipateScroll, ahead);
  LocatePos(pos, true);
  if (mode == mmExtend) {
    const bool had = HasSelection();
    if (!had) Anchor = Caret;
    // Down from a paragraph's last line takes the rest of it, not the beginning of the next.
    const bool headOfNext =
        pos.Offset == 0 && pos.Par > Anchor.Par && (!IsInTable(pos.Par) || InSameCell(pos.Par - 1, pos.Par));
    const bool merged = IsVMergeContinuation(target.Par);  // a block of cells may end there, the caret can't
    const int par = merged ? target.Par : headOfNext ? pos.Par - 1 : pos.Par;
    // The anchor is put back after Select, so that the next extension starts from the same end.
    const TDocPos anchor = Anchor;
    // With the anchor in paragraph 3 and the target at the head of 4, this selects up to the end
    // of 3.
    Select(anchor.Par, anchor.Offset, par, headOfNext ? INT32_MAX : pos.Offset, slNoUpdate);
    Anchor = anchor;
    // The selection has shrunk to nothing, so the caret returns to the anchor, located anew for
    // its line.
    if (had && !HasSelection()) {
      TDocPos back = Anchor;
      LocatePos(back);
      SetCaretPos(back);
    } else {
      SetCaretPos(pos, cfOnlyIfChanged);
    }
    if (had != HasSelection()) Host().RequestUIUpdate();
  } else {
    SetCaretPos(pos, cfOnlyIfChanged | (mode == mmMove ? cfClearSelection : 0));
  }
  StateFlags.reset(sfAnticipateScroll);
  if (StateFlags[sfSpotStale]) {
    if (SpotMoved()) {
      Repaint();
    } else {
      StateFlags.reset(sfSpotStale);
    }
  }
  if (mode == mmExtend) StartOccurrenceCount();
}

void TDocView::GoToSelectionStart() {
  Anchor = Selection[0].Start;
  SetCaretAt(Anchor.Par, Anchor.Offset);
}

// Gives the top left corner of the caret's picture in document pixels. Without a laid out line the
// old values stay. With the baseline at 100, a rise of 12 and a hot spot 3 down, CaretY is 85.
void TDocView::UpdateCaretPixelPos() {
  const TPar& par = *Pars[Caret.Par];
  if (Caret.Line >= par.GetLineCount()) return;
  const TLine& line = *par.Lines[Caret.Line];
  if (!line.Box) return;
  const POINT origin = GetLineOrigin(line);
  CaretX = origin.x + line.GetPixelX(std::clamp(Caret.Offset - line.FirstChar, 0, line.CharCount)) - CaretHotSpot.x;
  CaretY = origin.y + GetBaseline(line) - caretRise_ - CaretHotSpot.y;
}

RECT TDocView::GetCaretRect() const {
  RECT rect{CaretX, CaretY, CaretX + CaretSize.cx, CaretY + CaretSize.cy};
  InflateRect(&rect, CaretRoom.cx, CaretRoom.cy);
  return rect;
}

bool TDocView::IsCaretVisible() const {
  const RECT rect = GetCaretRect();
  const SIZE view = GetWindowSize();
  return rect.left >= ScrollX && rect.top >= ScrollY && rect.right <= ScrollX + view.cx &&
         rect.bottom <= ScrollY + view.cy;
}

// Inverting is its own reverse: a second call at the same place with the same picture restores the
// pixels.
void TDocView::InvertCaret(HDC dc) const {
  if (!caretPicture_) return;
  const POINT origin = GetTextViewOrigin();
  BitBlt(dc, origin.x + CaretX, origin.y + CaretY, CaretSize.cx, CaretSize.cy, caretPicture_->GetCanvas().GetHandle(),
         0, 0, SRCINVERT);
}

void TDocView::PlaceSystemCaret() {
  if (!Window) return;
  const RECT view = Window->GetTextViewRect();
  Window->PlaceCaret(view.left + CaretX - ScrollX, view.top + CaretY - ScrollY);
}
