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

// What a zoom keeps in its place, as it was before.
struct TKeptPlace {
  int32_t Doc;                   // its serial number
  std::optional<POINT> Pointed;  // by the mouse, in the window
  TDocPos Caret;
  bool CaretSeen;  // then it stays in sight, unless the mouse has pointed elsewhere
  POINT Place;     // on the surface
  int Page;
  RECT PageRect;
  std::optional<TReadingPlace> Line;  // in the text view
  POINT Origin{};                     // where the zoom has scrolled to
};
std::optional<TKeptPlace> lastZoom;  // round a point

// What stands in the window's top left corner, or at the point to keep.
TKeptPlace FindPlaceToKeep(TDocView& doc, SIZE window, const POINT* keepPoint) {
  const POINT held = keepPoint ? *keepPoint : POINT{0, 0}, origin{doc.ScrollX, doc.ScrollY};
  TKeptPlace kept{.Doc = doc.Serial, .Caret = doc.Caret, .Place = {origin.x + held.x, origin.y + held.y}};
  if (keepPoint && held != POINT{window.cx / 2, window.cy / 2}) kept.Pointed = held;
  // Where all pages show, another one may stand at the point. Who zooms on wants back what was there at first.
  if (lastZoom && lastZoom->Doc == kept.Doc) {
    const TKeptPlace last = *std::exchange(lastZoom, std::nullopt);
    if (keepPoint && last.Pointed == kept.Pointed && last.Caret == kept.Caret && last.Origin == origin) return last;
  }
  kept.CaretSeen = !kept.Pointed && doc.Window && doc.StateFlags[sfCaretActive] && doc.IsCaretVisible();
  kept.Page = keepPoint || !ShowsWholePages(doc) ? FindPageNear(doc, kept.Place)
              : kept.CaretSeen                   ? FindPageNear(doc, {doc.CaretX, doc.CaretY})
                                                 : doc.GetBestVisiblePage();
  kept.PageRect = doc.GetPageRect(kept.Page);
  if (doc.ViewMode == vmDraftNoLayout && !doc.StateFlags[sfDetached]) kept.Line.emplace(doc);
  return kept;
}

}  // namespace

void TDocView::ApplyZoom(int percent, const POINT* keepPoint) {
  TKeptPlace kept = FindPlaceToKeep(*this, GetWindowSize(), keepPoint);
  const POINT held = keepPoint ? *keepPoint : POINT{0, 0}, point = kept.Place;
  const RECT before = kept.PageRect;
  const int page = kept.Page, oldZoom = std::max(1, Zoom);
  const bool wholePages = !keepPoint && ShowsWholePages(*this), laidOut = page < PageCount();
  const bool startsHidden = laidOut && !keepPoint && ScrollX > FindTextEdges(*this, page).Left;

  Zoom = std::clamp(percent, 10, 500);
  if (Window && !StateFlags[sfOffscreen]) Zoom = GetFitZoom();
  DpiX = DpiY = ScreenPixelsPerInch * Zoom / 100;
  if (StateFlags[sfDetached]) return;
  if (kept.Line && Zoom != oldZoom) {  // lines are as wide as the window
    const TFlagScope quiet(*this, {sfDeferWindowUpdate});
    StateFlags.reset(sfDraftMetricsValid);
    RewrapAll();
    FreePages();
    LocatePos(Caret);
    kept.Line->Restore();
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
    if (kept.CaretSeen && Zoom != oldZoom) {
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
  if (keepPoint) {
    kept.Origin = {ScrollX, ScrollY};
    lastZoom.emplace(kept);
  }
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
