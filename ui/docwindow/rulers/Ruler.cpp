/*
 * Turns mouse messages on a ruler into changes of tab stops, margins, indents and columns. Refresh
 * takes a snapshot of the document into state_, and painting, hit tests and hints work from that
 * snapshot through TRulerFace. A press either adds a tab stop at once or creates a drag that
 * changes state_ and marks_ in place. The form then calls DragTo for each move, and ends with
 * Drop, which writes to the document, or CancelDrag, which reads the old values back from it.
 */
#include "ui/docwindow/rulers/Ruler.h"

#include "foundation/core/Host.h"
#include "foundation/sounds/SoundEvents.h"
#include "platform/Look.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"

namespace {

void CycleTabKind() {
  CurrentTabKind = (CurrentTabKind + 1) % (tkBar + 1);  // the rulers of other windows follow at idle time
  InterfaceHost().PlayEventSound(esTabKind);
}

TCursor ChoosePointer(TRulerZone zone) {
  if (zone == rzTopMarginEdge || zone == rzBottomMarginEdge) return crSizeNS;
  const bool edge = zone == rzLeftMarginEdge || zone == rzRightMarginEdge;
  // The comparison relies on the column zones standing together in TRulerZone, from rzColumnEnd to
  // rzColumnStart.
  return edge || (zone >= rzColumnEnd && zone <= rzColumnStart) ? crSizeWE : crArrow;
}

}  // namespace

TRuler::TRuler(TDocForm& form, bool vertical) : TCustomControl(&form), Vertical(vertical), form_(form) {
  StyleFlags = csOpaque | csDoubleClicks;
  NoEraseBackground = true;
  SetVisible(false);
  SetParent(&form);
}

void TRuler::Refresh() {
  if (!GetVisible()) return;
  TRulerState now = TakeRulerState(form_.Doc, Vertical, GetBoundsRect());
  if (drag_) {  // it follows nothing but the scrolling
    const auto [start, end] = std::pair(now.PageStart, now.PageEnd);
    // state_ holds dragged values that the document doesn't have yet; taking the new snapshot
    // whole would undo the drag on screen.
    now = state_;
    now.PageStart = start;
    now.PageEnd = end;
  }
  if (now == state_) return;
  state_ = std::move(now);
  Invalidate();
}

void TRuler::Paint() {
  if (state_.Size.cx > 0) TRulerFace(state_).Paint(Canvas, marks_);
}

void TRuler::Dispatch(TWndMessage& message) {
  // While the form isn't ready or the host is blocked, messages get only the base class's
  // treatment, so no drag or command starts here.
  if (!form_.IsReady() || DocFormHost().IsBlocked()) return TCustomControl::Dispatch(message);
  switch (message.Msg) {
    case WM_LBUTTONDOWN:
      return Press(message.Point());
    case WM_LBUTTONDBLCLK:
      return DoubleClick(message.Point());
    case WM_RBUTTONUP:
      return DocFormHost().ShowContextMenu(form_, {Vertical ? "VRULER" : "RULER"}, ClientToScreen(message.Point()),
                                           nullptr);
    case WM_MOUSEMOVE:
      Hover(message.Point());
      break;
    case CM_MOUSE_LEAVE:
      ShowNewTab(Unset);
      break;
    case CM_HINT_SHOW:
      return ShowHint(*message.Object<THintInfo>(), message.Result);
  }
  TCustomControl::Dispatch(message);
}

// --- Before a click

void TRuler::Hover(POINT point) {
  const TCursor pointer = ChoosePointer(TRulerFace(state_).HitTest(point).Zone);
  if (pointer != GetCursor()) SetControlCursor(*this, pointer);
  ShowNewTab(GetNewTabPos(point));
}

void TRuler::ShowNewTab(int32_t position) {
  // Painting is asked for only when the position differs, as this runs at every mouse move.
  if (std::exchange(marks_.NewTabPos, position) != position) Invalidate();
}

int32_t TRuler::GetNewTabPos(POINT point) const {
  const TRulerFace face(state_);
  if (Vertical || state_.RowEndOnly || face.HitTest(point).Zone != rzText) return Unset;
  const int32_t position = SnapRulerPos(face.LengthAt(point.x), Unset, {});
  // Snapping can carry a point inside the text zone to 0, past the column's width or onto an
  // existing stop, so the result is checked again.
  return position > 0 && position <= face.Column.Width && !face.GetTabs().HasStopAt(position) ? position : Unset;
}

void TRuler::ShowHint(THintInfo& info, LRESULT& refused) {
  const TRulerFace face(state_);
  const bool adds = marks_.NewTabPos != Unset;
  info.HintText = adds ? "ajouter un nouveau taquet : " + FormatMeasurement(marks_.NewTabPos)
                       : face.GetHint(face.HitTest(info.MouseAt));
  info.ShowAt.y += LookPixels(5);
  // The identity comes from the text, so it changes as the measurement shown changes.
  info.Identity = static_cast<intptr_t>(std::hash<std::string>()(info.HintText));
  refused = info.HintText.empty();
  info.AskAgainAfter = refused ? 0 : adds ? 250 : 500;  // it follows the mouse along the ruler
}

// --- Clicks

void TRuler::Press(POINT point) {
  App->CancelHint();
  if (!form_.BeginPress()) return;
  // The hit test below must see the document as it is now, not as it was at the last refresh.
  Refresh();
  ShowNewTab(Unset);
  const TRulerHit hit = TRulerFace(state_).HitTest(point);
  if (hit.Zone == rzTabKind) CycleTabKind();
  if (hit.Zone == rzText && !Vertical && !state_.RowEndOnly) return AddTab(point);
  // The drag keeps references to state_ and marks_, so both must stay in place until it is gone.
  drag_ = TRulerDrag::Start(hit, state_, marks_);
  if (!drag_) return Refresh();
  // DragTo subtracts this, so that the line doesn't jump to the mouse: caught 3 pixels beyond the
  // line, a mouse at 103 puts it at 100.
  grab_ = hit.Offset;
  form_.StartRulerDrag(*this);
  ShowFeedback();
}

void TRuler::AddTab(POINT point) {
  TTabTable stops = TRulerFace(state_).GetTabs();
  if (stops.Count() >= TTabTable::MaxStops) {
    Host().ShowMessageBox("Taquets de tabulation trop nombreux.", bkInformation, bbOk);
    return;
  }
  // The position is worked out afresh from the point, as Press has already cleared the one in
  // marks_.
  const int32_t position = GetNewTabPos(point);
  if (position == Unset) return;
  stops.AddStop(position, TTabKind(CurrentTabKind));
  SetTabStops(form_.Doc, std::move(stops));
  Refresh();
}

void TRuler::DoubleClick(POINT point) {
  const TRulerHit hit = TRulerFace(state_).HitTest(point);
  const TRulerZone zone = hit.Zone;
  // The second click of a quick pair arrives as a double click; treated as a press, it also moves
  // on to the next kind.
  if (zone == rzTabKind) return Press(point);
  if (!Vertical && (zone == rzText || zone == rzTabStop || zone == rzTextColumn)) {
    const int32_t stop = zone == rzTabStop ? TRulerFace(state_).GetTabs()[hit.Index].Position : Unset;
    DocFormHost().RunParamCommand(cmTabsAtStop, stop);
    return;
  }
  // These ranges, too, depend on the order of the zones in TRulerZone.
  DocFormHost().RunCommand(zone >= rzFirstIndent && zone <= rzRightIndent ? cmParagraph
                           : zone >= rzColumnGap && zone <= rzColumnStart ? cmColumns
                           : zone == rzTableCell                          ? cmTableProps
                                                                          : cmPageSetup);
}

// --- Dragging

void TRuler::DragTo(POINT point) {
  const std::string before = drag_->GetFeedback().Text;
  const POINT own{point.x - GetLeft(), point.y - GetTop()};
  // Leaving the ruler is judged by height alone; for a tab stop that means removal.
  drag_->MoveTo((Vertical ? own.y : own.x) - grab_, own.y >= 0 && own.y < GetHeight());
  // The text stands for the value: moves that snap to the same measurement stay silent.
  if (drag_->GetFeedback().Text != before) InterfaceHost().PlayEventSound(drag_->GetSound());
  ShowFeedback();
}

void TRuler::ShowFeedback() {
  Invalidate();
  const TRulerDrag::TFeedback feedback = drag_->GetFeedback();
  TDragMarks marks;
  for (const int place : feedback.Lines) {
    // The place is put into both coordinates, and only the one along the ruler is used below.
    const POINT at = form_.ViewToDocPixels({GetLeft() + place, GetTop() + place});
    // The last value is false for the first line and true for those after it, which makes them the
    // fainter ones.
    marks.Lines.push_back({!Vertical, Vertical ? at.y : at.x, !marks.Lines.empty()});
  }
  form_.ShowDragMarks(std::move(marks));
  if (feedback.Lines.empty()) return dragHint_.reset();

  if (!dragHint_) {
    dragHint_ = std::make_unique<THintWindow>();
    dragHint_->SetColor(SystemColor(COLOR_INFOBK));
  }
  RECT rect = dragHint_->CalcHintRect(GetScreenRect().right, feedback.Text);
  // With several lines the hint is centred on the first; a single line has it 4 scaled pixels
  // further on.
  const int along = feedback.Lines[0] + (feedback.Lines.size() > 1 ? -rect.right / 2 : LookPixels(4));
  const int across = GetRulerThickness() + LookPixels(20);
  const POINT corner = ClientToScreen(Vertical ? POINT{across, along} : POINT{along, across});
  OffsetRect(&rect, corner.x, corner.y);
  dragHint_->ActivateHint(rect, feedback.Text);
}

void TRuler::Drop() {
  // Taken out before CancelMouse: should that lead to CancelDrag, it finds no drag and returns
  // before refreshing, and state_ keeps the values that Commit reads.
  const std::unique_ptr<TRulerDrag> drag = std::move(drag_);
  form_.CancelMouse();
  drag->Commit(form_.Doc);
  // Not before Commit, because a dragged tab stop keeps its position in marks_.
  marks_ = {};
  Refresh();
}

// After a drop, the state is still needed.
void TRuler::CancelDrag() {
  dragHint_.reset();
  Invalidate();
  // drag_ has to be empty before Refresh, which would otherwise keep the dragged values instead of
  // the document's.
  if (!std::exchange(drag_, nullptr)) return;
  marks_ = {};
  Refresh();
}

POINT TRuler::GetOvershoot(POINT point) const {
  const RECT bounds = GetBoundsRect();
  if (!Vertical) return {point.x - std::clamp(point.x, bounds.left, bounds.right - 1), 0};
  constexpr int Reach = 20;  // pixels round the page
  // Zero inside the ruler, else the signed distance: with a bottom of 600, a point at 610 gives
  // 610 - 599 = 11.
  const int beyond = point.y - std::clamp(point.y, bounds.top, bounds.bottom - 1);
  // Upwards counts only while the page starts less than 20 pixels down the ruler, downwards only
  // while it ends less than 20 pixels above the ruler's end.
  return {0, (beyond < 0 ? state_.PageStart < Reach : state_.PageEnd > GetHeight() - Reach) ? beyond : 0};
}
