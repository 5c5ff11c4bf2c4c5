// Zoom, and the kinds of view: pages as printed, drafts, the preview before printing.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/view/DocView.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/settings/Options.h"

void TDocView::ApplyZoom(int percent, const POINT* keepPoint) {
  // What stands in the window's top left corner, or at the point to keep, in hundredths of its place at 100 %.
  const SIZE view = GetWindowSize();
  const POINT held = keepPoint ? *keepPoint : POINT{0, 0};
  const int oldZoom = std::max(1, Zoom);
  const int64_t x = int64_t{ScrollX + held.x} * 100 / oldZoom, y = int64_t{ScrollY + held.y} * 100 / oldZoom;
  const int page = GetFirstVisiblePage();

  Zoom = std::clamp(percent, 10, 500);
  if (Window && !StateFlags[sfOffscreen]) Zoom = GetFitZoom();
  DpiX = DpiY = ScreenPixelsPerInch * Zoom / 100;
  if (StateFlags[sfDetached]) return;
  {
    const TFlagScope quiet(*this, {sfDeferWindowUpdate});
    if (ViewMode == vmDraftNoLayout && Zoom != oldZoom) {
      StateFlags.reset(sfDraftMetricsValid);
      RewrapAll();
      FreePages();
      Paginate(0, page);
      LocatePos(Caret);
    } else {
      ArrangePages();
    }
    if (!StateFlags[sfKeepScrollOrigin]) {
      if (StateFlags[sfScrollToPageTop] && page < PageCount()) {
        StateFlags.reset(sfScrollToPageTop);
        const RECT rect = GetPageRect(page);
        ScrollTo(ScrollX, rect.top - 10);
      } else {
        int32_t left = static_cast<int32_t>(x * Zoom / 100) - held.x;
        if (!keepPoint && ViewWidth > view.cx && oldZoom != Zoom) left = (ViewWidth - view.cx) / 2;
        ScrollTo(left, static_cast<int32_t>(y * Zoom / 100) - held.y);
      }
    }
  }
  if (StateFlags[sfCaretActive] && Window) {
    PrepareCaret();
    UpdateCaretPixelPos();
    Window->RecreateCaret();
  }
  if (PrintPreview && Window) PreviewOptions = {Zoom, ZoomMode};
  InvalidateSpot();
  if (!StateFlags[sfNoZoomRepaint]) Repaint();
}

void TDocView::InvalidateSpot() {
  if (IsSpotMode() && GlobalOptions.View.Spotlight & 0x40) StateFlags.set(sfSpotStale);
}

void TDocView::SetViewMode(TViewMode mode) {
  if (mode == ViewMode) return;
  ViewMode = mode;
  const bool text = Format == dfTXT;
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
  SetCaretPos(Caret);
  Repaint();
  Host().RequestUIUpdate();
}

TTemporaryViewMode::TTemporaryViewMode(TDocView& doc, TViewMode mode)
    : doc_(doc), mode_(doc.ViewMode), origin_{doc.ScrollX, doc.ScrollY} {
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
  {
    const TFlagScope quiet(*this, {sfDeferWindowUpdate, sfNoZoomRepaint});
    PrintPreview = on;
    if (on) {
      beforePreview_ = {ViewMode, Zoom, ZoomMode, {ScrollX, ScrollY}};
      const TPreviewOptions wanted = PreviewOptions;
      ZoomMode = static_cast<TZoomMode>(wanted.ZoomKind);
      SetViewMode(vmPageLayout);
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
