/*
 * Shows one document in two panes, of which one is live and the other is a picture of a resting
 * view. The document itself holds the state of the live view; the resting one is kept as a
 * snapshot, and to paint it the document is lent to that snapshot and then given back. A layout
 * change marks the picture as stale, Idle turns the mark into a timer, and Refresh paints anew
 * unless the document is busy. A press in the resting pane exchanges the two views.
 */
#include "ui/docwindow/SplitView.h"

#include "document/model/StateFlags.h"
#include "editing/places/FollowedSelection.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/ServiceBitmap.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "platform/MousePresses.h"
#include "ui/ViewCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/rulers/RulerFace.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int BarSize = 4;  // pixels
// Hundredths of a percent: the bar snaps to half percents, and neither pane gets less than 20%.
constexpr int RatioStep = 50, LeastRatio = 2000;
// Milliseconds from a change to the new picture. One that takes another layout of the text waits for a pause.
constexpr int QuickDelay = 50, SlowDelay = 500;

int Width(const RECT& rect) { return rect.right - rect.left; }
int Height(const RECT& rect) { return rect.bottom - rect.top; }

// Paints at a place of any device.
void PaintAt(HDC dc, const RECT& place, const std::function<void()>& paint) {
  if (IsRectEmpty(&place)) return;
  const int saved = SaveDC(dc);
  // The clip comes before the new origin, because it is given in the coordinates of the old one.
  IntersectClipRect(dc, place.left, place.top, place.right, place.bottom);
  SetViewportOrgEx(dc, place.left, place.top, nullptr);
  paint();
  RestoreDC(dc, saved);
}

// A scroll bar that is hidden and serves only to paint its likeness into the picture.
struct TPaintedBar : TScrollBarEx {
  TPaintedBar(TDocForm& form, bool vertical) : TScrollBarEx(nullptr, vertical) {
    Hide();
    SetParent(&form);
  }
  void PaintInto(HDC dc, const RECT& place, int extent, int page, int position) {
    SetBounds(0, 0, Width(place), Height(place));
    SetScroll(0, extent - 1, page, position);
    PaintAt(dc, place, [&] { PaintWindow(dc); });
  }
};

void Dim(TServiceBitmap& screen, const RECT& area) {
  const RECT rect = screen.ClipRect(area);
  for (int y = rect.top; y < rect.bottom; y++) {
    auto* row = reinterpret_cast<uint8_t*>(screen.Bits + static_cast<ptrdiff_t>(y) * screen.Width);
    // Counts bytes, four to a pixel; the fourth is left alone. The others lose a sixth: 240
    // becomes 200.
    for (int i = 4 * rect.left; i < 4 * rect.right; i++) {
      if (i % 4 != 3) row[i] = static_cast<uint8_t>(row[i] * 10 / 12);
    }
  }
}

}  // namespace

// What the two panes have of their own. Building one takes a snapshot of the document as it
// stands.
struct TSplitView::TPaneView {
  explicit TPaneView(TDoc& doc)
      : Selection(doc),
        Origin{doc.ScrollX, doc.ScrollY},
        Zoom(doc.Zoom),
        ZoomMode(doc.ZoomMode),
        ViewMode(doc.ViewMode) {}
  TFollowedSelection Selection;
  POINT Origin;
  int32_t Zoom;
  TZoomMode ZoomMode;
  TViewMode ViewMode;
};

// ---- The two controls

class TSplitView::TPane : public TCustomControl {
 public:
  explicit TPane(TSplitView& split) : TCustomControl(&split.form_), split_(split) {
    StyleFlags = csOpaque;
    NoEraseBackground = true;
    SetParent(&split.form_);
  }

 protected:
  void Paint() override {
    // A misplaced picture is made anew on the spot if that takes no new layout of the text. If it
    // does, or the document is busy, the pane stays blank until a later Refresh.
    if (split_.misplaced_ && !split_.NeedsRewrap()) split_.Refresh();
    if (!split_.picture_ || split_.misplaced_) return Canvas.FillRectWithColor(Look().Window, GetClientRect());
    // The picture is as large as the form's client area, so the bounds of the pane are also the
    // place to copy from.
    Canvas.CopyRect(GetClientRect(), split_.picture_->GetCanvas(), GetBoundsRect());
  }

  void Dispatch(TWndMessage& message) override {
    if (message.Msg != WM_LBUTTONDOWN && message.Msg != WM_RBUTTONDOWN) return TCustomControl::Dispatch(message);
    if (!split_.form_.BeginPress()) return;
    split_.SwitchPane(false);
    RepeatLastPress();  // so that the next one may be its double click
  }

 private:
  TSplitView& split_;
};

// While it is dragged, the bar itself goes with the mouse; the panes follow when it is let go.
class TSplitView::TBar : public TCustomControl {
 public:
  explicit TBar(TSplitView& split) : TCustomControl(&split.form_), split_(split) {
    StyleFlags = csOpaque | csClickEvents | csDoubleClicks | csCaptureMouse;
    SetParent(&split.form_);
  }

 protected:
  void Paint() override {
    RECT rect = GetClientRect();
    const TColorPalette& palette = ColorManager->ActivePalette();
    Canvas.FillRectWithColor(hint_ ? Look().Accent : palette[crPageOutline], rect);
    InflateRect(&rect, split_.sideBySide_ ? -1 : 0, split_.sideBySide_ ? 0 : -1);
    if (!hint_) Canvas.FillRectWithColor(palette[crPaper], rect);
  }

  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override {
    if (button != mbLeft || shift & ssDouble || DocFormHost().IsBlocked()) return;
    grab_ = split_.sideBySide_ ? x : y;
    pressed_ = true;
  }

  // A click leaves it where it is: the second one of a double click must still find it.
  void MouseMove(TShiftState, int x, int y) override {
    const bool beside = split_.sideBySide_;
    // The hint doubles as the sign that a drag has begun. From then on a return to the starting
    // point counts as a move too.
    if (!pressed_ || (!hint_ && (beside ? x : y) == grab_)) return;
    if (!hint_) {
      hint_ = std::make_unique<THintWindow>();
      hint_->SetColor(SystemColor(COLOR_INFOBK));
      BringToFront();
    }
    const RECT client = split_.form_.GetClientRect();
    const int room = (beside ? Width(client) : Height(client)) - LookPixels(BarSize);
    const int wanted = MulDiv((beside ? GetLeft() + x : GetTop() + y) - grab_, Whole, std::max(1, room));
    // Rounds to the nearest step: 3333 plus 25 makes 3358, or 67 whole steps of 50, so 3350, shown
    // as 33.5%.
    ratio_ = std::clamp((wanted + RatioStep / 2) / RatioStep * RatioStep, LeastRatio, Whole - LeastRatio);
    // Placed by the rounded ratio with the formula of Divide, so the bar does not jump when it is
    // let go.
    const int place = MulDiv(room, ratio_, Whole);
    if (beside)
      SetLeft(place);
    else
      SetTop(place);
    Invalidate();

    const std::string text = DecimalText(ratio_ / 100.0) + "%";
    RECT rect = hint_->CalcHintRect(GetScreenRect().right, text);
    const POINT at = ClientToScreen(beside ? POINT{2 * GetWidth(), (GetHeight() - rect.bottom) / 2}
                                           : POINT{(GetWidth() - rect.right) / 2, 2 * GetHeight()});
    OffsetRect(&rect, at.x, at.y);
    hint_->ActivateHint(rect, text);
  }

  void MouseUp(TMouseButton button, TShiftState, int, int) override {
    if (button != mbLeft) return;
    pressed_ = false;
    if (!std::exchange(hint_, nullptr)) return;
    Invalidate();
    split_.SetRatio(ratio_);
  }

  void DblClick() override { DocFormHost().RunCommand(cmRemoveSplit); }

  void Dispatch(TWndMessage& message) override {
    const bool givenUp = message.Msg == WM_CANCELMODE && std::exchange(hint_, nullptr);
    if (message.Msg == WM_CANCELMODE) pressed_ = false;
    TCustomControl::Dispatch(message);  // lets go of the mouse
    if (!givenUp) return;
    Invalidate();
    // The split still has its old ratio, so this puts the bar back. It has to wait until the mouse
    // is let go, as PlaceControls leaves the bounds of a bar with capture alone.
    split_.PlaceControls();
  }

 private:
  TSplitView& split_;
  bool pressed_ = false;
  std::unique_ptr<THintWindow> hint_;  // while it is dragged
  int grab_ = 0, ratio_ = 0;
};

// ---- Where the panes lie

TSplitView::TSplitView(TDocForm& form) : form_(form) {}
TSplitView::~TSplitView() = default;

TSplitView::TAreas TSplitView::Divide(const RECT& client) const {
  if (!IsOn()) return {client};
  RECT first = client, bar = client, second = client;
  const auto near = sideBySide_ ? &RECT::left : &RECT::top, far = sideBySide_ ? &RECT::right : &RECT::bottom;
  const int room = std::max(0, client.*far - client.*near - LookPixels(BarSize));
  // With 1004 pixels and a bar of 4, the room is 1000; at half of it the first pane ends at 500,
  // and the second starts at 504.
  first.*far = bar.*near = client.*near + MulDiv(room, ratio_, Whole);
  second.*near = bar.*far = bar.*near + LookPixels(BarSize);
  return secondActive_ ? TAreas{second, bar, first} : TAreas{first, bar, second};
}

bool TSplitView::IsInInactivePane(POINT point, int inset) const {
  RECT pane = Divide(form_.GetClientRect()).Inactive;
  InflateRect(&pane, -inset, -inset);
  return IsOn() && PtInRect(&pane, point);
}

void TSplitView::PlaceControls() {
  if (!IsOn() && !pane_) return;
  if (!pane_) pane_ = new TPane(*this), bar_ = new TBar(*this);
  const TAreas areas = Divide(form_.GetClientRect());
  if (IsOn()) pane_->SetBoundsRect(areas.Inactive);
  if (IsOn() && !bar_->IsMouseCapture()) bar_->SetBoundsRect(areas.Bar);
  bar_->SetCursor(sideBySide_ ? crSizeWE : crSizeNS);
  pane_->SetVisible(IsOn());
  bar_->SetVisible(IsOn());
}

void TSplitView::LayoutChanged() {
  if (!IsOn() || !pane_) return;
  misplaced_ = true;
  form_.Doc.StateFlags.set(sfInactivePaneStale);
  pane_->Invalidate();
}

// A caret that could be seen stays in view.
void TSplitView::Rearranged() {
  const bool seen = form_.Doc.IsCaretVisible();
  form_.Resized();
  if (seen) form_.Doc.ScrollCaretIntoView();
}

void TSplitView::Toggle() {
  TDoc& doc = form_.Doc;
  doc.CancelPreview();
  doc.LeaveHeaderFooter();
  // Turning the split on starts both panes from the same view; turning it off drops the resting
  // one and keeps the live one.
  resting_ = IsOn() ? nullptr : std::make_unique<TPaneView>(doc);
  if (resting_) resting_->Origin.x = 0;
  picture_.reset();
  sideBySide_ = ViewOptions.Flags & voSplitVertically;
  secondActive_ = false;
  ratio_ = Whole / 2;
  Rearranged();
}

void TSplitView::SetSideBySide(bool value) {
  sideBySide_ = value;
  Rearranged();
}

void TSplitView::SetRatio(int ratio) {
  ratio_ = ratio;
  Rearranged();
}

void TSplitView::SwapPanes() {
  secondActive_ = !secondActive_;
  // The ratio is the share of the first pane, so each view keeps its size: a live first pane with
  // 30% becomes a second one beside 70%.
  SetRatio(Whole - ratio_);
}

// ---- The two views

bool TSplitView::NeedsRewrap() const {
  const TDoc& doc = form_.Doc;
  if (!IsOn() || doc.ViewMode != resting_->ViewMode) return IsOn();
  const TAreas areas = Divide(form_.GetClientRect());
  // In this view mode the lines depend on the zoom and the width of the pane, so a difference in
  // either means wrapping anew.
  return doc.ViewMode == vmDraftNoLayout &&
         (doc.Zoom != resting_->Zoom || Width(areas.Active) != Width(areas.Inactive));
}

// Shows a view in the pane that is active by now. Nothing is painted.
void TSplitView::Show(const TPaneView& view) {
  TDoc& doc = form_.Doc;
  const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfPaintLocked, sfNoZoomRepaint, sfKeepScrollOrigin},
                         {sfCaretActive});
  const int width = Width(form_.ViewRect);
  const bool otherMode = std::exchange(doc.ViewMode, view.ViewMode) != view.ViewMode;
  doc.ZoomMode = view.ZoomMode;
  if (otherMode) doc.StateFlags.reset(sfDraftMetricsValid);
  form_.LayoutViewArea(form_.GetClientRect());
  if (otherMode || (doc.ViewMode == vmDraftNoLayout && width != Width(form_.ViewRect))) {
    doc.StateFlags.reset(sfDraftMetricsValid);
    doc.RewrapAll();
    doc.FreePages();
  }
  doc.SetZoom(view.Zoom);
  const int32_t bottom = view.Origin.y + Height(form_.ViewRect);
  // Pages are made only as far as the bottom of the view needs them. The upper bound grows with
  // the number there are, such as 40 to 50, and the loop ends if a round adds none.
  while (!doc.StateFlags[sfPaginated] && (doc.Pages.empty() || doc.Pages.back()->PixelRect.top < bottom)) {
    const int count = doc.PageCount();
    doc.Paginate(count, count + count / 4);
    if (doc.PageCount() == count) break;
  }
  POINT origin = view.Origin;
  doc.ClampScrollPos(origin);
  doc.ScrollX = origin.x;
  doc.ScrollY = origin.y;
}

// Paints the view with its rulers and scroll bars.
void TSplitView::PaintLiveView() {
  TDoc& doc = form_.Doc;
  const RECT client = form_.GetClientRect(), area = Divide(client).Active, view = form_.ViewRect;
  if (IsRectEmpty(&view)) return;
  if (!picture_) picture_ = std::make_unique<TBitmap>();
  picture_->SetSize(client.right, client.bottom);
  const HDC dc = picture_->GetCanvas().GetHandle();
  const TFlagScope still(doc, {}, {sfSpotStale});
  doc.Paint(dc);
  const TPaneLayout& parts = form_.pane_;
  for (const bool vertical : {false, true}) {
    const RECT& ruler = vertical ? parts.VertRuler : parts.HorzRuler;
    PaintAt(dc, ruler, [&] {
      TCanvas canvas(dc);
      TRulerFace(TakeRulerState(doc, vertical, ruler)).Paint(canvas);
      canvas.UnselectObjects();
    });
  }
  TPaintedBar upright(form_, true), level(form_, false);
  upright.SetParts(parts.VertBarParts);
  upright.PaintInto(dc, parts.VertBar, doc.ViewHeight, Height(view), doc.ScrollY);
  level.PaintInto(dc, parts.HorzBar, doc.ViewWidth, Width(view), doc.ScrollX);

  if (ViewOptions.Flags & voDimInactivePane) {
    ServiceBitmap->EnsureSize(client.right, client.bottom);
    // The dimming needs direct access to the pixels, so the area goes through the service bitmap
    // and back.
    BitBlt(ServiceBitmap->DC, area.left, area.top, Width(area), Height(area), dc, area.left, area.top, SRCCOPY);
    Dim(*ServiceBitmap, area);
    BitBlt(dc, area.left, area.top, Width(area), Height(area), ServiceBitmap->DC, area.left, area.top, SRCCOPY);
  }
  misplaced_ = false;
}

// The live view is left exactly as it was, and its window hears nothing of it.
void TSplitView::PaintRestingView() {
  TDoc& doc = form_.Doc;
  const TPaneView live(doc);
  const TFlagScope lent(doc, {sfRenderingInactivePane});
  {
    // Makes the resting pane count as the active one, so that Show and the painting use its area.
    const TValueScope other(secondActive_, !secondActive_);
    Show(*resting_);
    const TCompoundFragment ranges = resting_->Selection.GetRanges();
    // These scopes put the live selection, shapes and caret back at the end of the block, before
    // the live view is shown again.
    const TValueScope selection(doc.Selection, ranges);
    const TValueScope shapes(doc.SelectedShapes, {}), anchored(doc.ShapesInSelection, {});
    const TValueScope caret(doc.Caret, resting_->Selection.GetCaret());
    PaintLiveView();
  }
  Show(live);
  // Layout and zoom may have changed twice by now, so the place of the caret is worked out again.
  doc.LocatePos(doc.Caret);
  doc.UpdateCaretPixelPos();
}

void TSplitView::Idle() {
  if (!IsOn() || !form_.Doc.StateFlags[sfInactivePaneStale]) return;
  form_.Doc.StateFlags.reset(sfInactivePaneStale);
  // A misplaced picture leaves the pane blank, so it gets the short delay even if the text has to
  // be wrapped.
  const bool slow = NeedsRewrap() && !misplaced_;
  // A slow one sets the timer anew at each change and so waits for a pause; a quick one leaves a
  // running timer alone.
  if (!std::exchange(timerRuns_, true) || slow) form_.AddTimer(TDocForm::tmInactivePane, slow ? SlowDelay : QuickDelay);
}

void TSplitView::Refresh() {
  TDoc& doc = form_.Doc;
  form_.RemoveTimer(TDocForm::tmInactivePane);
  timerRuns_ = false;
  if (!IsOn() || !form_.IsReady()) return;
  TStateFlags& flags = doc.StateFlags;
  // Painting the resting view changes scroll position, zoom, selection and perhaps the layout for
  // a while, which must not happen in the middle of these.
  const bool busy = flags[sfPaintLocked] || flags[sfInEditAction] || flags[sfUndoRedo] || flags[sfSaving] ||
                    flags[sfPrinting] || flags[sfTemporaryViewMode] || flags[sfRenderingInactivePane] ||
                    doc.IsUserDragging() || (doc.EditedField && NeedsRewrap());
  // While it is busy the mark stays, so that Idle asks again later.
  flags.set(sfInactivePaneStale, busy);
  if (busy) return;
  PaintRestingView();
  form_.UpdateScrollBars();
  pane_->Invalidate();
}

void TSplitView::SwitchPane(bool keepSelection) {
  TDoc& doc = form_.Doc;
  if (!IsOn()) return;
  doc.CancelPreview();
  doc.LeaveHeaderFooter();
  form_.HideCaretMarks();
  {
    const TValueScope shapes(doc.SelectedShapes, {});
    // Done while the document still shows this pane: it is the picture that stays behind when the
    // pane goes to rest.
    PaintLiveView();
  }
  const std::unique_ptr<TPaneView> waking = std::exchange(resting_, std::make_unique<TPaneView>(doc));
  secondActive_ = !secondActive_;
  Show(*waking);
  // Keeping it carries the current selection and caret over to the other pane; otherwise that pane
  // gets back the one it had.
  if (keepSelection)
    doc.LocatePos(doc.Caret);
  else
    waking->Selection.Restore();
  form_.CaretKeys.ForgetColumn();
  // Show held back the window updates, so size, caret, rulers and picture catch up here.
  form_.UpdateSize();
  form_.RecreateCaret();
  form_.UpdateRulers();
  form_.Invalidate();
  pane_->Invalidate();
  Host().RequestUIUpdate();
}
