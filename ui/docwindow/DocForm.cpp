/*
 * Joins a document to its window: lays out text, bars and rulers, routes window messages, and
 * keeps caret, scroll bars and active window in step with the document. Dispatch receives the
 * messages and either handles them here or hands them to the mouse, key and scroll methods.
 * LayoutViewArea and ArrangePane compute ViewRect, which painting, scrolling and the conversions
 * between window and document points then read. Work that can wait is flagged in Doc.StateFlags
 * and done by DoIdle. Most entry points ask IsReady first, and what the window needs from the
 * application goes through DocFormHost().
 */
#include "ui/docwindow/DocForm.h"

#include "document/model/StateFlags.h"
#include "document/view/ReadingPlace.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/text/Encoding.h"
#include "platform/DragDrop.h"
#include "platform/FileIcons.h"
#include "platform/Look.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/TableDrag.h"
#include "ui/docwindow/rulers/Ruler.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Host.h"

namespace {

constexpr int MinSize = 100;    // of the window, pixels
constexpr int FrameMargin = 6;  // round a new one in its frame
constexpr int PageGaps = 20;    // left and right of a page

TDocFormHost silentHost;
TDocFormHost* host = &silentHost;
// Set by Activated for a window inside the main one and by WM_ACTIVATE for one that stands alone.
// The destructor clears it, so that ActiveDocForm() doesn't return a window that is gone.
TDocForm* active = nullptr;

}  // namespace

TDocFormHost& DocFormHost() { return *host; }
// Null puts the silent host back, so callers of DocFormHost() needn't test for null. The host is
// not owned and must outlive its use here.
void SetDocFormHost(TDocFormHost* newHost) { host = newHost ? newHost : &silentHost; }
TDocForm* ActiveDocForm() { return active; }

bool TDocForm::Overtyping = false;

const TClassInfo& TDocForm::Published() {
  static const TClassInfo info = Describe<This>("TDocForm", TForm::Published(), {});
  return info;
}

TDocForm::TDocForm(TComponent* owner, TDoc& doc) : TForm(owner), Doc(doc) {
  SetBorderStyle(bsSizeable);
  SetAutoScroll(false);
  HotKeysEnabled = true;
  NoEraseBackground = true;
  StyleFlags = csAcceptsControls | csDoubleClicks | csOpaque;
  CreateScrollBars();
  ruler_ = new TRuler(*this, false);
  vertRuler_ = new TRuler(*this, true);
  OnWheel = [this](TShiftState shift, int distance, int lines, int direction) {
    Wheel(shift, distance, lines, direction);
  };
  OnCloseQuery = [this](TComponent*, bool& canClose) { AskToClose(canClose); };
  OnClose = [this](TComponent*, TCloseAction& action) {
    action = caNone;  // the document's end is the window's
    // The window may end together with its document in this call, so nothing after it may touch a
    // member.
    DocFormHost().CloseDoc(Doc);
    InterfaceHost().PlayEventSound(esClosed);
  };
  // IsReady compares this pointer, so until here messages leave the document alone.
  Doc.Window = this;
  Doc.StateFlags.set(sfCaretActive);
}

TDocForm::~TDocForm() {
  // Destroying the handle sends further messages. With the state set first, IsReady fails and they
  // don't reach the document.
  SetDestroying();
  if (active == this) active = nullptr;
  HidePageHint();
  // Done here and not left to the base destructor, where a virtual call would no longer reach the
  // override that revokes the drop target.
  if (ExistingHandle()) DestroyWindowHandle();
  if (Doc.Window == this) Doc.Window = nullptr;
}

bool TDocForm::IsReady() const {
  return App && !App->Terminated && !(State & csDestroying) && HandleAllocated() && Doc.Window == this;
}

void TDocForm::CreateParams(TCreateParams& params) {
  TForm::CreateParams(params);
  // Keeps the window's own painting off the bars and rulers, which are its children.
  params.Style |= WS_CLIPCHILDREN;
}

void TDocForm::CreateWnd() {
  TForm::CreateWnd();
  AcceptDrops();
  // Placed before the layout, so that Resized measures the final size.
  if (GetFormStyle() == fsMDIChild) PlaceInFrame();
  Resized();
}

void TDocForm::DestroyWindowHandle() {
  // Needs a living handle, so it comes before the base destroys it.
  RevokeDragDrop(ExistingHandle());
  TForm::DestroyWindowHandle();
}

// A maximized window has no title bar to show it.
void TDocForm::UpdateWindowIcon() {
  // While the window is maximized the test stops before the exchange, so iconFor_ keeps the old
  // name and the icon is still loaded once the window is restored. Otherwise a name is tried once,
  // even when no picture is found for it.
  if (GetWindowState() == wsMaximized || std::exchange(iconFor_, Doc.FileName) == Doc.FileName) return;
  const TPicture32& picture = LoadFileTypeIcon(Doc.FileName, LookPixels(16));
  if (picture.IsEmpty()) return;
  const HICON before = std::exchange(FormIcon, CreateIconFrom(picture));
  for (const WPARAM size : {ICON_SMALL, ICON_BIG}) Perform(WM_SETICON, size, reinterpret_cast<LPARAM>(FormIcon));
  // Only now, when the window has been given the new icon and no longer shows this one.
  if (before) DestroyIcon(before);
}

void TDocForm::ComeToFront() {
  if (GetFormStyle() != fsMDIChild) return BringToFront();
  // The MDI client does the switching, and the child then hears of it through its own
  // WM_MDIACTIVATE, which leads to Activated.
  SendMessage(App->MainForm->ClientHandle, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(GetHandle()), 0);
}

// As far as a new window reaches.
POINT TDocForm::CornerOfFrame() const {
  RECT area;
  ::GetClientRect(::GetParent(ExistingHandle()), &area);
  // In a client area of 1000 by 700 this gives 988, 688: one margin for the side where windows
  // begin and one for the far side.
  return {area.right - 2 * FrameMargin, area.bottom - 2 * FrameMargin};
}

// New windows stand in a cascade, and begin anew before they get too small.
void TDocForm::PlaceInFrame() {
  static POINT offset;
  const POINT corner = CornerOfFrame();
  const int step = GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYSIZE);
  offset = App->MainForm->GetMDIChildCount() <= 1 ? POINT{0, 0} : POINT{offset.x + step, offset.y + step};
  // All windows share the offset, and their lower right corner stays put, so each step makes the
  // next one smaller. With the corner at y = 600, an offset of 390 is kept and leaves a height of
  // 204, while 400 starts again at 0.
  if (2 * MinSize + offset.x >= corner.x || 2 * MinSize + offset.y >= corner.y) offset = {0, 0};
  WINDOWPLACEMENT placement;
  GetWindowPlacement(ExistingHandle(), &placement);
  placement.rcNormalPosition = {offset.x + FrameMargin, offset.y + FrameMargin, corner.x, corner.y};
  SetWindowPlacement(ExistingHandle(), &placement);
  filledTo_ = corner;
}

// Board and bars take room from the documents, and give it back. A window that the user has changed stays as it is.
void TDocForm::FollowFrame() {
  if (!HandleAllocated()) return;
  WINDOWPLACEMENT placement;
  GetWindowPlacement(ExistingHandle(), &placement);
  RECT& place = placement.rcNormalPosition;
  const POINT corner = CornerOfFrame();
  // The lower right corner tells whether the user has resized or moved the window: if it isn't
  // where this code last put it, the window is left alone.
  if (corner == filledTo_ || POINT{place.right, place.bottom} != filledTo_) return;
  place.right = std::max<LONG>(corner.x, place.left + MinSize);
  place.bottom = std::max<LONG>(corner.y, place.top + MinSize);
  // Takes the corner after the minimum size was applied, not the frame's. Otherwise a window held
  // at MinSize would look changed by the user next time and stop following.
  filledTo_ = {place.right, place.bottom};
  SetWindowPlacement(ExistingHandle(), &placement);
}

// ---- What lies where

void TDocForm::LayoutViewArea(const RECT& client) {
  // Moving and showing the controls below can bring a size message back here, and a nested layout
  // would change pane_ while it is being applied.
  if (layingOut_) return;
  const TValueScope layingOut(layingOut_, true);
  customizing_ = DocFormHost().IsCustomizing();
  ArrangePane(Split.Divide(client).Active);
  // ViewRect and pane_ are now set for the other pane, which is enough to render it; the real
  // controls stay with the active one.
  if (Doc.StateFlags[sfRenderingInactivePane]) return;
  vertBar_->SetParts(pane_.VertBarParts);
  const std::pair<TControl*, RECT> places[] = {
      {horzBar_, pane_.HorzBar}, {vertBar_, pane_.VertBar}, {ruler_, pane_.HorzRuler}, {vertRuler_, pane_.VertRuler}};
  for (const auto& [control, place] : places) {
    if (!IsRectEmpty(&place)) control->SetBoundsRect(place);
    control->SetVisible(!IsRectEmpty(&place));
  }
  Split.PlaceControls();
}

void TDocForm::ArrangePane(const RECT& area) {
  const TViewControls& controls = Doc.PrintPreview ? PreviewControls : NormalControls;
  const uint8_t bars = customizing_ || HiddenByFullScreen(feScrollBars) ? 0 : controls.ScrollBars;
  const bool rulers = !customizing_ && !HiddenByFullScreen(feRulers) && Doc.ViewMode != vmDraftNoLayout;
  // A reference, so each line below narrows ViewRect itself. The clamps keep a tiny window from
  // giving inverted rectangles.
  RECT& view = ViewRect = area;
  if (bars & vcVerticalBar) view.right = std::max(view.left, view.right - GetSystemMetrics(SM_CXVSCROLL));
  if (rulers && controls.HorizontalRuler) view.top = std::min(view.bottom, view.top + GetRulerThickness());
  if (rulers && controls.VerticalRuler && !Doc.IsDraft())
    view.left = std::min(view.right, view.left + GetRulerThickness());
  // Must follow the vertical bar and ruler, because IsTextWiderThanView reads the width that they
  // have left.
  const bool horizontal = bars & vcHorizontalBar && IsTextWiderThanView();
  if (horizontal) view.bottom = std::max(view.top, view.bottom - GetSystemMetrics(SM_CYHSCROLL));

  const bool buttons = GeneralOptions.FlagsDOn & goBrowseButtons;
  // With an area of 800 by 600, bars of 17 and rulers of 20, the view is 20, 20, 783, 583. The
  // horizontal ruler takes 0, 0, 783, 20 and the vertical bar 783, 0, 800, 600, including the
  // corner beside the horizontal bar. A part that is off gets no width or height, and
  // LayoutViewArea hides it by that.
  pane_ = {.HorzRuler = {area.left, area.top, view.right, view.top},
           .VertRuler = {area.left, view.top, view.left, view.bottom},
           .HorzBar = {area.left, view.bottom, view.right, area.bottom},
           .VertBar = {view.right, area.top, area.right, area.bottom},
           .VertBarParts = static_cast<uint8_t>(ScrollBarArrows | (buttons ? ScrollBarButtons : 0) |
                                                (horizontal ? ScrollBarCorner : 0))};
}

bool TDocForm::IsTextWiderThanView() const {
  if (!Doc.IsDraft() && Doc.ZoomMode != zmPercent) return false;  // it was made to fit
  const int width = Doc.IsDraft() ? Doc.TwipsToPixelsX(2 * Doc.GetDraftMetrics().Margin + Doc.GetDraftMetrics().Width)
                                  : Doc.GetMaxPageExtent().PixelWidth + PageGaps;
  // A page 600 pixels wide needs 620 with its gaps: a view of 620 gets no bar, one of 619 does.
  return width > ViewRect.right - ViewRect.left;
}

void TDocForm::UpdateSize() {
  if (!IsReady()) return;
  LayoutViewArea(GetClientRect());
  UpdateScrollBars();
}

void TDocForm::UpdateRulers() {
  // A call that is refused during an edit is made up for by DoIdle, which refreshes the rulers
  // each time.
  if (!IsReady() || Doc.StateFlags[sfRenderingInactivePane] || Doc.StateFlags[sfInEditAction]) return;
  ruler_->Refresh();
  vertRuler_->Refresh();
}

void TDocForm::SyncSplitPane() {
  if (IsSplit() && ViewOptions.Flags & voLinksInOtherPane) Split.SwitchPane(true);
}

void TDocForm::UpdateScrollBars() {
  if (Doc.StateFlags[sfRenderingInactivePane]) return;
  const int width = ViewRect.right - ViewRect.left, height = ViewRect.bottom - ViewRect.top;
  vertBar_->SetScroll(0, Doc.ViewHeight - 1, height, Doc.ScrollY);
  horzBar_->SetScroll(0, Doc.ViewWidth - 1, width, Doc.ScrollX);
}

void TDocForm::Relayout() {
  if (!IsReady()) return;
  {
    const TFlagScope quiet(Doc, {sfNoZoomRepaint}, {sfCaretActive});
    // Comes before SetZoom, since a fitting zoom has to measure the new view and not the old one.
    LayoutViewArea(GetClientRect());
    Doc.SetZoom(Doc.Zoom);  // a zoom that fits the page to the window is another one now
  }
  Split.LayoutChanged();
  Invalidate();
  RecreateCaret();
  UpdateRulers();
}

void TDocForm::Resized() {
  if (!IsReady()) return;
  const int width = ViewRect.right - ViewRect.left;
  // Asked before anything is laid out; afterwards the caret may already lie outside the smaller
  // view.
  const bool seen = Doc.StateFlags[sfCaretActive] && Doc.IsCaretVisible();
  if (Doc.ViewMode == vmDraftNoLayout) {
    LayoutViewArea(GetClientRect());
    if (ViewRect.right - ViewRect.left != width) {  // lines are as wide as the window
      const TFlagScope quiet(Doc, {sfDeferWindowUpdate});
      // Has to be made while the old lines still stand, since the rewrapping moves the text that
      // it is to find again.
      TReadingPlace place(Doc);
      Doc.StateFlags.reset(sfDraftMetricsValid);
      Doc.RewrapAll();
      Doc.FreePages();
      place.Restore();
    }
  }
  Relayout();
  // Undoes an earlier shift if nobody has scrolled since. If the caret moved the view from 500 to
  // 620, lowered_ is (500, 620): at 620 the view returns to 500, but a user who went on to 700
  // stays there.
  if (lowered_ && lowered_->second == Doc.ScrollY) Doc.ScrollTo(Doc.ScrollX, lowered_->first);
  const int32_t scrollY = Doc.ScrollY;
  if (seen) Doc.ScrollCaretIntoView();  // also in a lower window
  // Noted only when the caret really forced a scroll. If there is room again, the pair is dropped
  // and the restored place stands.
  lowered_ = Doc.ScrollY != scrollY ? std::optional(std::pair(scrollY, Doc.ScrollY)) : std::nullopt;
  if (Doc.CentresSpot()) Doc.StateFlags.set(sfSpotScrollPending);
  Host().RequestUIUpdate();
}

POINT TDocForm::ViewToDocPixels(POINT point) const {
  // With the view beginning at x = 20 and the document scrolled by 100, the client point 50 is 130
  // on the surface. DocToViewPixels is the exact inverse.
  return {point.x - ViewRect.left + Doc.ScrollX, point.y - ViewRect.top + Doc.ScrollY};
}
POINT TDocForm::DocToViewPixels(POINT point) const {
  return {point.x + ViewRect.left - Doc.ScrollX, point.y + ViewRect.top - Doc.ScrollY};
}

// ---- Painting

HDC TDocForm::GetDrawingDC() { return GetDC(ExistingHandle()); }
void TDocForm::ReleaseDrawingDC(HDC dc) { ReleaseDC(ExistingHandle(), dc); }

void TDocForm::PaintWindow(HDC dc) {
  if (IsReady() && !Doc.StateFlags[sfPaintLocked]) Doc.Paint(dc, paintRegion_);
}

void TDocForm::ScrollContents(int dx, int dy) {
  if (!IsReady()) return;
  ScrollWindowEx(ExistingHandle(), dx, dy, &ViewRect, &ViewRect, nullptr, nullptr, SW_INVALIDATE);
  if (work_ != mwWheelScroll) return;
  RECT mark = GetScrollMarkRect();  // went with the text
  // The mark belongs to a fixed place in the window, but its pixels were shifted. Growing the
  // rectangle by the distance covers both that place and the stray copy: after a scroll by -30,
  // the copy lies 30 pixels higher.
  InflateRect(&mark, std::abs(dx), std::abs(dy));
  ::InvalidateRect(ExistingHandle(), &mark, false);
}

void TDocForm::UpdateNow() { Update(); }

bool TDocForm::DoIdle() {
  if (!IsReady()) return false;
  TStateFlags& flags = Doc.StateFlags;
  // Relayout stores the new customizing state in customizing_, so a change is acted on once.
  if (flags[sfRelayoutWindowAtIdle] || customizing_ != DocFormHost().IsCustomizing()) {
    flags.reset(sfRelayoutWindowAtIdle);
    Relayout();
  }
  if (flags[sfSpotScrollPending] && work_ == mwNone && !spotWaits_) CentreSpot();
  if (flags[sfRepaintScheduled] && GetTickCountPositive() >= Doc.RepaintDeadline) {
    flags.reset(sfRepaintScheduled);
    Doc.Repaint();
  }
  if (flags[sfResetScrollBarsAtIdle]) {
    flags.reset(sfResetScrollBarsAtIdle);
    UpdateScrollBars();
  }
  if (flags[sfDraftWidthChanged] && work_ == mwNone) {
    Doc.FreePages();
    RecreateCaret();
    flags.reset(sfDraftWidthChanged);
    Doc.Repaint();
  }
  if (flags[sfRevealCaretAtIdle]) {
    flags.reset(sfRevealCaretAtIdle);
    RecreateCaret();
    Doc.ScrollCaretIntoView(spWithContext);
  }
  constexpr int64_t HighlightLasts = 1200;  // milliseconds
  // Zero means no highlight. The absolute difference also ends it when the tick count has jumped
  // back, which would otherwise leave it on for a long time.
  if (Doc.CaretHighlightTime != 0 && std::abs(GetTickCountPositive() - Doc.CaretHighlightTime) > HighlightLasts) {
    Doc.CaretHighlightTime = 0;
    RecreateCaret();
  }
  UpdateRulers();
  UpdateWindowIcon();
  Split.Idle();
  return flags[sfRepaintScheduled] || Doc.CaretHighlightTime != 0;
}

// ---- The caret

bool TDocForm::HasFocus() const { return HandleAllocated() && GetFocus() == ExistingHandle(); }
bool TDocForm::IsActive() const { return active == this; }

void TDocForm::DestroyCaret() {
  if (!caretExists_) return;
  caretExists_ = caretShown_ = false;
  ::DestroyCaret();
}

void TDocForm::CreateCaret(HBITMAP picture) {
  // Windows creates a caret hidden, so this must be false, or UpdateCaretVisibility would think it
  // is showing already.
  caretShown_ = false;
  caretExists_ = ::CreateCaret(ExistingHandle(), picture, 0, 0);
}

void TDocForm::PlaceCaret(int x, int y) {
  if (caretExists_) ::SetCaretPos(x, y);
}

void TDocForm::UpdateCaretVisibility() {
  if (Doc.StateFlags[sfRenderingInactivePane]) return;
  const bool held = work_ != mwNone && work_ != mwSelecting;
  const bool hidden = customizing_ || (Doc.IsSpotMode() && ViewOptions.Spotlight & soHideCaret);
  const bool shown = caretExists_ && HasFocus() && !held && !hidden && !Doc.HasSelection() &&
                     Doc.SelectedShapes.IsEmpty() && !Doc.StateFlags[sfOffscreen];
  // Windows counts calls of HideCaret, and two of them need two of ShowCaret. Calling either only
  // on a change keeps the count even.
  if (shown == caretShown_) return;
  caretShown_ = shown;
  if (shown)
    ::ShowCaret(ExistingHandle());
  else
    ::HideCaret(ExistingHandle());
}

void TDocForm::RecreateCaret() {
  if (!IsReady() || Doc.StateFlags[sfPaintLocked]) return;
  const bool focused = HasFocus();
  if (focused) DestroyCaret();
  Doc.PrepareCaret();
  Doc.LocatePos(Doc.Caret);
  Doc.UpdateCaretPixelPos();
  // The document's caret position is brought up to date in any case, but the system caret is one
  // for the whole thread and belongs to the window with the focus.
  if (!focused) return;
  Doc.CreateSystemCaret();
  Doc.PlaceSystemCaret();
  UpdateCaretVisibility();
}

int TDocForm::GetOverlayHeight() const {
  const std::optional<int> bottom = DocFormHost().GetOverlayBottom();
  if (!bottom || !HandleAllocated()) return 0;
  POINT top{0, GetTextViewRect().top};
  ::ClientToScreen(ExistingHandle(), &top);
  // Both are screen coordinates. A view that begins at 200 under an overlay that ends at 260 loses
  // 60 pixels; an overlay that ends above the view gives 0.
  return std::max<int>(0, *bottom - top.y);
}

void TDocForm::HeaderEntered() { DocFormHost().CloseSearchWindows(); }

void TDocForm::SelectionMoved() {
  if (Doc.StateFlags[sfRenderingInactivePane]) return;
  UpdateCaretVisibility();
  DocFormHost().HideTypingPopups();
}

void TDocForm::FocusArrived() {
  ApplyDocViewControls(&Doc);
  if (!IsReady()) return;
  if (Doc.StateFlags[sfInEditAction]) Doc.StateFlags.set(sfCaretLostInAction);  // it can't be shown before that ends
  RecreateCaret();
  Host().RequestUIUpdate();
}

void TDocForm::FocusLeft() {
  keys_.AltDigits.clear();
  keys_.DeadKey = false;
  CountCtrlTap(false);
  // Stands before the test of IsReady, because a window that is closing must give up the caret
  // too.
  DestroyCaret();
  if (!IsReady()) return;
  CancelMouse();
  DocFormHost().HideTypingPopups();
}

// ---- Activation and the end

void TDocForm::Activated(TWndMessage& message) {
  const auto handle = reinterpret_cast<LPARAM>(ExistingHandle());
  // Both windows of a switch get this message, with the newly active one in LParam. Null there
  // means that no document is active any more, and nobody else would report that.
  if (message.LParam != handle) {
    if (IsReady()) Doc.CancelPreview();
    if (message.LParam) return;  // the other one reports
    active = nullptr;
    return DocFormHost().DocActivated(nullptr);
  }
  if (!IsReady()) return;
  active = this;
  Doc.StateFlags.set(sfDocMapStale);
  DocFormHost().DocActivated(&Doc);
  if (!Doc.StateFlags[sfLoading]) DocFormHost().ShowStatusText({});
  SetFocus();
  const bool plain = IsPlainText(Doc.Format);
  if (GeneralOptions.FlagsDOn & (plain ? goLastViewModeTXT : goLastViewMode)) {
    (plain ? GlobalOptions.ViewModeTXT : GlobalOptions.ViewMode) = Doc.GetOwnViewMode();
  }
  if (Doc.PrintPreview) PreviewOptions = {Doc.Zoom, Doc.ZoomMode};
  Host().RequestUIUpdate();
}

// Marks alone are nothing that a user would mind losing.
bool TDocForm::HasChangesToLose() const {
  if (!Doc.Modified || Doc.StateFlags[sfClipNotesDoc]) return false;
  if (Doc.StateFlags[sfRecovered]) return true;
  const auto& steps = Doc.UndoSteps;
  // The steps between the saved state and the present one, in either direction. Saved at 5 and
  // undone to 3, these are steps 4 and 5: first is 4 and end is 6.
  const int first = std::min(Doc.SavedStep, Doc.UndoIndex) + 1, end = std::max(Doc.SavedStep, Doc.UndoIndex) + 1;
  // The steps can't answer here: the document is modified though no step lies between, or the
  // saved state is outside the list. It then counts as changed.
  if (first < 0 || first == end || end > std::ssize(steps)) return true;
  return !std::all_of(steps.begin() + first, steps.begin() + end, [](const auto& step) { return step->IsMarkOnly(); });
}

void TDocForm::AskToClose(bool& canClose) {
  if (DocFormHost().IsBlocked()) {
    canClose = false;
    return;
  }
  if (Host().IsClosing() || !HasChangesToLose()) return;
  ComeToFront();  // the question is about what the user sees
  const std::u16string name = Doc.StateFlags[sfUntitled] ? GetTextW() : Doc.FileName;
  const std::string question =
      "Le document \"" + WideToUtf8(name) + "\" a changé. Voulez-vous enregistrer les modifications ?";
  const int answer = Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel);
  // Cancel, and a save that fails or is given up, keep the window open.
  canClose = answer == IDNO || (answer == IDYES && DocFormHost().SaveDoc(Doc));
}

// ---- Messages

void TDocForm::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_PAINT: {
      // Fetched before the base paints, because BeginPaint empties the update region. With a DC in
      // WParam there is no such region, and paintRegion_ stays null.
      const HRGN region = message.WParam ? nullptr : CreateRectRgn(0, 0, 0, 0);
      if (region) GetUpdateRgn(ExistingHandle(), region, false);
      paintRegion_ = region;
      TForm::Dispatch(message);
      paintRegion_ = nullptr;
      if (region) DeleteObject(region);
      return;
    }
    case WM_ERASEBKGND:
      // Says that the background is done, which avoids a flash before the painting. Paint must
      // therefore fill the whole area itself.
      message.Result = 1;
      return;
    case WM_GETMINMAXINFO:
      TForm::Dispatch(message);
      // Set after the base, so that its values don't replace these.
      message.Object<MINMAXINFO>()->ptMinTrackSize = {MinSize, MinSize};
      return;
    case WM_SIZE:
      TForm::Dispatch(message);
      // A minimized window has no client area, and laying out for it would rewrap or zoom the text
      // to nothing.
      if (message.WParam != SIZE_MINIMIZED) Resized();
      return;
    case WM_SETFOCUS:
      TForm::Dispatch(message);
      return FocusArrived();
    case WM_KILLFOCUS:
      TForm::Dispatch(message);
      return FocusLeft();
    case WM_ACTIVATE:
      TForm::Dispatch(message);
      // Windows in the main frame report through WM_MDIACTIVATE instead. Losing activation leaves
      // active as it is, so the document stays the current one while another window is in front.
      if (GetFormStyle() != fsMDIChild && LOWORD(message.WParam) != WA_INACTIVE && active != this) {
        active = this;
        DocFormHost().DocActivated(&Doc);
      }
      return;
    case WM_MDIACTIVATE:
      TForm::Dispatch(message);
      return Activated(message);
    case WM_CANCELMODE:
      CancelMouse();
      return TForm::Dispatch(message);
    case WM_TIMER:
      // Timers with other numbers go on to the base.
      if (message.WParam == tmAutoScroll) return AutoScroll();
      if (message.WParam == tmSpot) return CentreSpot();
      if (message.WParam == tmInactivePane) return Split.Refresh();
      break;
    case WM_MOUSEHWHEEL:
      message.Result = 1;
      return WheelSideways(GET_WHEEL_DELTA_WPARAM(message.WParam));

    case CN_KEYDOWN:
      return KeyArrived(message);
    case CN_SYSKEYDOWN:
      return SystemKeyArrived(message);
    case CN_CHAR:
      return CharacterArrived(message);
    case WM_KEYDOWN:
      return KeyPressed(message);
    case WM_KEYUP:
    case WM_SYSKEYUP:
      return KeyReleased(message);
    case WM_DEADCHAR:
      keys_.DeadKey = true;
      return TForm::Dispatch(message);

    case WM_LBUTTONDOWN:
      return LeftDown(message);
    case WM_LBUTTONDBLCLK:
      return LeftDoubleClick(message);
    case WM_LBUTTONUP:
      return LeftUp(message);
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
      return RightDown(message);
    case WM_RBUTTONUP:
      if (IsReady()) CancelMouse();
      return;
    case WM_MBUTTONDOWN:
    case WM_MBUTTONDBLCLK:
      return MiddleDown(message);
    case WM_MBUTTONUP:
      if (IsReady()) CancelMouse();
      return;
    case WM_MOUSEMOVE:
      return MouseMoved(message);
    case CM_HINT_SHOW:
      return ShowHint(*message.Object<THintInfo>(), message.Result);
  }
  TForm::Dispatch(message);
}
