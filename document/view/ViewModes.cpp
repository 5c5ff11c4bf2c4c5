// Zoom, and the kinds of view: pages as printed, drafts, the preview before printing.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/PageSides.h"
#include "document/model/StateFlags.h"
#include "document/printing/PrinterPaper.h"
#include "document/view/DocView.h"
#include "document/view/ReadingPlace.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/SpotOptions.h"

namespace {

// The visible page that lies nearest to a point of the surface.
int FindPageNear(const TDocView& doc, POINT point) {
  int page = doc.GetFirstVisiblePage();
  const int last = std::min(doc.GetLastVisiblePage(), doc.PageCount() - 1);  // a row may have places without a page
  for (int next = page + 1; next <= last; next++) {
    const RECT rect = doc.GetPageRect(next);
    if (rect.top <= point.y && (rect.left <= point.x || rect.top > doc.GetPageRect(page).top)) page = next;
  }
  return page;
}

// A place along a page that gets another size. The gaps round pages keep theirs.
int32_t FollowPage(int32_t at, int32_t oldStart, int32_t oldEnd, int32_t start, int32_t end) {
  const int32_t inside = std::clamp(at, oldStart, std::max(oldStart, oldEnd));
  return start + MulDiv(inside - oldStart, end - start, std::max(1, oldEnd - oldStart)) + at - inside;
}

struct TTextEdges {
  int32_t Left, Right;  // on the surface
};

TTextEdges FindTextEdges(TDocView& doc, int page) {
  const RECT rect = doc.GetPageRect(page);
  const TPageSetup& first = doc.Sections[0]->PageSetup;
  const TSideMargins margins = doc.IsDraft() ? TSideMargins{doc.GetDraftMetrics().Margin, doc.GetDraftMetrics().Margin}
                               : page < doc.PageCount() ? GetSideMargins(*doc.Pages[static_cast<size_t>(page)])
                                                        : TSideMargins{first.Left, first.Right};
  return {rect.left + doc.TwipsToPixelsX(margins.Left), rect.right - doc.TwipsToPixelsX(margins.Right)};
}

// The page in the middle of the window, but with its lines from their first letter on; or farther to the right, where
// they go on.
int32_t FindScrollX(TDocView& doc, int page, int32_t width, int32_t wished) {
  constexpr int32_t gap = 20;  // that shows beside the text
  const TTextEdges text = FindTextEdges(doc, page);
  const int32_t start = text.Left - gap, end = text.Right + gap - width;
  return std::clamp(wished, std::min(start, std::max((doc.ViewWidth - width) / 2, end)), std::max(start, end));
}

// What several zooms round one point of the window keep there, as it was before the first of them.
struct TZoomedPlace {
  int32_t Doc;                   // its serial number
  std::optional<POINT> Pointed;  // in the window; none for its middle
  POINT Place;                   // on the surface
  int Page;
  RECT PageRect;
  std::optional<TReadingPlace> Line;  // in the text view
  bool CaretSeen;
  TDocPos Caret;
  POINT Origin;  // where the last of them has scrolled to
};
std::optional<TZoomedPlace> zoomedPlace;

}  // namespace

void TDocView::ApplyZoom(int percent, const POINT* keepPoint) {
  // What stands in the window's top left corner, or at the point to keep, is found again on its page.
  const POINT held = keepPoint ? *keepPoint : POINT{0, 0};
  POINT point{ScrollX + held.x, ScrollY + held.y};
  const bool wholePages = !keepPoint && ShowsWholePages(*this);
  // Who points at a place wants to see that one. Round the middle of the window, the caret stays in sight too.
  const SIZE window = GetWindowSize();
  std::optional<POINT> pointed;
  if (keepPoint && held != POINT{window.cx / 2, window.cy / 2}) pointed = held;
  bool caretSeen = !pointed && Window && StateFlags[sfCaretActive] && IsCaretVisible();
  const int oldZoom = std::max(1, Zoom);
  int page = !wholePages ? FindPageNear(*this, point)
             : caretSeen ? FindPageNear(*this, {CaretX, CaretY})
                         : GetBestVisiblePage();
  RECT before = GetPageRect(page);
  // Where all pages show, another one may stand at the point. Who zooms on wants back what was there at first.
  const std::optional<TZoomedPlace> last = std::exchange(zoomedPlace, std::nullopt);
  std::optional<TReadingPlace> place;
  if (ViewMode == vmDraftNoLayout && !StateFlags[sfDetached]) place.emplace(*this);
  if (keepPoint && last && last->Doc == Serial && last->Pointed == pointed && last->Origin == POINT{ScrollX, ScrollY} &&
      last->Caret == Caret) {
    point = last->Place;
    page = last->Page;
    before = last->PageRect;
    if (last->Line) place.emplace(*last->Line);
    caretSeen = last->CaretSeen;
  }
  const bool laidOut = page < PageCount();
  const bool startsHidden = laidOut && !keepPoint && ScrollX > FindTextEdges(*this, page).Left;

  Zoom = std::clamp(percent, 10, 500);
  if (Window && !StateFlags[sfOffscreen]) Zoom = GetFitZoom();
  DpiX = DpiY = ScreenPixelsPerInch * Zoom / 100;
  if (StateFlags[sfDetached]) return;
  if (place && Zoom != oldZoom) {  // lines are as wide as the window
    const TFlagScope quiet(*this, {sfDeferWindowUpdate});
    StateFlags.reset(sfDraftMetricsValid);
    RewrapAll();
    FreePages();
    LocatePos(Caret);
    place->Restore();
  } else {
    const TFlagScope quiet(*this, {sfDeferWindowUpdate});
    ArrangePages();
    const RECT now = GetPageRect(page);
    POINT origin{ScrollX, ScrollY};
    if (laidOut) origin.x = FollowPage(point.x, before.left, before.right, now.left, now.right) - held.x;
    if (!keepPoint)
      origin.x = oldZoom == Zoom ? ScrollX : FindScrollX(*this, page, GetWindowSize().cx, startsHidden ? origin.x : 0);
    if (laidOut && point.y > 0) origin.y = FollowPage(point.y, before.top, before.bottom, now.top, now.bottom) - held.y;
    if (laidOut && wholePages) origin.y = now.top - 10;
    if (!StateFlags[sfKeepScrollOrigin]) ScrollTo(origin.x, origin.y);
  }
  if (StateFlags[sfCaretActive] && Window) {
    PrepareCaret();
    UpdateCaretPixelPos();
    if (caretSeen && Zoom != oldZoom) {
      const TFlagScope quiet(*this, {sfDeferWindowUpdate});
      const RECT caret = GetCaretRect();
      const int32_t height = GetWindowSize().cy;
      if (keepPoint)
        ScrollCaretIntoView();
      else if (caret.top < ScrollY || caret.bottom > ScrollY + height)
        ScrollToY((caret.top + caret.bottom - height) / 2);
    }
    Window->RecreateCaret();
  }
  if (keepPoint)
    zoomedPlace.emplace(
        TZoomedPlace{Serial, pointed, point, page, before, place, caretSeen, Caret, {ScrollX, ScrollY}});
  if (PrintPreview && Window) PreviewOptions = {Zoom, ZoomMode};
  InvalidateSpot();
  if (!StateFlags[sfNoZoomRepaint]) Repaint();
}

bool TDocView::CentresSpot() const { return IsSpotMode() && ViewOptions.Spotlight & soCentre; }

void TDocView::InvalidateSpot() {
  if (CentresSpot()) StateFlags.set(sfSpotStale);
}

void TDocView::SetViewMode(TViewMode mode) {
  if (mode == ViewMode) return;
  ViewMode = mode;
  const bool text = IsPlainText(Format);
  if (Window && !PrintPreview && GeneralOptions.FlagsDOn & (text ? goLastViewModeTXT : goLastViewMode)) {
    (text ? GlobalOptions.ViewModeTXT : GlobalOptions.ViewMode) = mode;  // of the next new documents
  }
  {
    const TFlagScope quiet(*this, {sfDeferWindowUpdate, sfKeepWindowLayout, sfNoZoomRepaint, sfKeepShapeSelection});
    StateFlags.reset(sfDraftMetricsValid);
    RewrapAll();
    FreePages();
    if (Window) Window->UpdateSize();
    SetZoom(Zoom);
    LocatePos(Caret);
  }
  {
    const TFlagScope shapes(*this, {sfKeepShapeSelection});
    SetCaretPos(Caret);
  }
  Repaint();
  Host().RequestUIUpdate();
}

TTemporaryViewMode::TTemporaryViewMode(TDocView& doc, TViewMode mode)
    : doc_(doc), mode_(doc.ViewMode), origin_{doc.ScrollX, doc.ScrollY} {
  if (mode != vmPageLayout) doc.LeaveHeaderFooter();
  if (mode_ == mode) return;
  doc.ViewMode = mode;
  doc.StateFlags.reset(sfDraftMetricsValid);
  doc.StateFlags.set(sfTemporaryViewMode);
  doc.RewrapAll();
  doc.FreePages();
}

TTemporaryViewMode::~TTemporaryViewMode() {
  if (doc_.ViewMode == mode_) return;
  const TFlagScope quiet(doc_, {sfDeferWindowUpdate, sfKeepWindowLayout, sfNoZoomRepaint});
  doc_.ViewMode = mode_;
  doc_.StateFlags.reset(sfDraftMetricsValid);
  doc_.StateFlags.reset(sfTemporaryViewMode);
  doc_.RewrapAll();
  doc_.FreePages();
  if (!doc_.Window) return;
  doc_.LocatePos(doc_.Caret);
  doc_.ScrollTo(origin_.x, origin_.y);
}

void TDocView::SetPrintPreview(bool on) {
  if (on == PrintPreview) return;
  ForgetDefaultPrinter();
  {
    TReadingPlace place(*this);
    const TFlagScope quiet(*this, {sfDeferWindowUpdate, sfNoZoomRepaint});
    PrintPreview = on;
    if (ViewOptions.Flags & voHideWhiteSpace) {  // the preview has whole pages
      FreePages();
      LocatePos(Caret);
    }
    if (on) {
      beforePreview_ = {ViewMode, Zoom, ZoomMode, {ScrollX, ScrollY}};
      const TPreviewOptions wanted = PreviewOptions;
      ZoomMode = static_cast<TZoomMode>(wanted.ZoomKind);
      SetViewMode(vmPageLayout);
      if (beforePreview_.ViewMode != vmPageLayout || ViewOptions.Flags & voHideWhiteSpace) place.Restore();
      SetZoom(wanted.Zoom);
    } else {
      ZoomMode = beforePreview_.ZoomMode;
      SetViewMode(beforePreview_.ViewMode);
      SetZoom(beforePreview_.Zoom);
      ScrollTo(beforePreview_.Origin.x, beforePreview_.Origin.y);
    }
    if (Window) Window->UpdateSize();
  }
  Repaint();
  Host().RequestUIUpdate();
}
