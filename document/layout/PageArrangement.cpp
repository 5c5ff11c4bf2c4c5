// Places the pages on the surface that the window scrolls over.
#include "document/layout/DocLayout.h"
#include "document/model/StateFlags.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/User.h"

namespace {

constexpr int32_t Gap = 10;          // between pages, pixels
constexpr int32_t TightGap = 2;      // when the white space between them is hidden
constexpr int32_t CropMargin = 100;  // twips of it that stay
constexpr int32_t DraftRoom = 57;    // beside the text of a draft: two margins and the rulers' markers
constexpr int32_t MinZoom = 10, MaxZoom = 500;

// Drafts and print preview never hide it, whatever the option says.
bool HidesBlanks(const TDocLayout& doc) {
  return !doc.IsDraft() && !doc.PrintPreview && (ViewOptions.Flags & voHideWhiteSpace);
}

// In the zoom that shows two pages, the title page stands alone on the right.
bool PutsTitleAlone(const TDocLayout& doc) {
  const bool sideBySide = !doc.IsDraft() && doc.ZoomMode == zmTwoPages && doc.PageCount() > 1;
  return sideBySide && (GeneralOptions.FlagsDOn & goTitlePageAlone);
}

}  // namespace

// The pages are asked as they stand: the zoom may be about to change.
int TDocLayout::TitleOffset() const {
  // With the title alone, page 1 starts the second row on the left while page 0 stands on the
  // right, so comparing their left edges tells whether a slot was skipped.
  return pagesPerRow_ == 2 && PageCount() > 1 && Pages[1]->PixelRect.left < Pages[0]->PixelRect.left ? 1 : 0;
}

// Chooses the pages per row, then walks the slots row by row, giving each page its rectangle and
// each row its top. RowAt and the visible-page methods rely on what is left in pagesPerRow_,
// rowTops_ and rowsToCome_.
void TDocLayout::ArrangePages() {
  // The window keeps the rulers of the view that it goes on showing.
  if (!StateFlags[sfKeepWindowLayout] && !StateFlags[sfTemporaryViewMode]) LayoutViewArea();
  const SIZE window = GetWindowSize();
  const TPageExtent widest = GetMaxPageExtent();
  const bool draft = IsDraft(), hideBlanks = HidesBlanks(*this), paginated = StateFlags[sfPaginated];
  const int32_t oldWidth = ViewWidth, oldHeight = ViewHeight;
  const int32_t pageWidth =
      draft ? TwipsToPixelsX(2 * GetDraftMetrics().Margin + GetDraftMetrics().Width) : widest.PixelWidth;
  const int title = PutsTitleAlone(*this) ? 1 : 0, oldPagesPerRow = pagesPerRow_;

  const bool oneColumn =
      draft || (GeneralOptions.FlagsDOff & goOnePageColumn) || (paginated && PageCount() == 1);  // nothing beside it
  // In percent zoom as many pages as fit stand side by side: a window of 1000 and pages of 300
  // give (1000 - 10) / 310 = 3. The zooms that fit a single page always use one column.
  pagesPerRow_ = oneColumn || (ZoomMode != zmPercent && ZoomMode != zmTwoPages) ? 1
                 : ZoomMode == zmTwoPages                                       ? 2
                                          : std::max(1, std::min(PageCount(), (window.cx - Gap) / (pageWidth + Gap)));
  ViewWidth = std::max(window.cx, draft ? pageWidth : (pageWidth + Gap) * pagesPerRow_ + Gap);

  int32_t firstX = Gap;
  if (draft) {
    const bool centred = ViewMode == vmDraftNoLayout || (ViewOptions.Flags & voCenterDraft);
    firstX = centred ? (ViewWidth - pageWidth) / 2 : TwipsToPixelsX(GetDraftMetrics().Margin);
  } else if (GeneralOptions.FlagsDOn & goCenterPages) {
    // The pages with the gaps between them are centred as a block: three of 300 in a view of 1000
    // begin at (1000 - 900 - 20) / 2 = 40.
    firstX = (ViewWidth - pagesPerRow_ * widest.PixelWidth - (pagesPerRow_ - 1) * Gap) / 2;
  }
  // Half a screen is added above the pages and again below them, so that the first and last lines
  // can be scrolled to the middle.
  const int32_t spotRoom =
      SpotMode && !PrintPreview && ViewOptions.Spotlight & soCentre ? GetSystemMetrics(SM_CYSCREEN) / 2 : 0;
  int32_t top = spotRoom + (hideBlanks ? 3 : 0), rowHeight = 0, x = firstX;
  if (draft && IsInTable(0)) top += Gap;  // room for the table's handle
  const int32_t rowGap = hideBlanks ? TightGap : draft ? 0 : Gap;
  rowTops_.clear();
  for (int slot = 0; slot < PageCount() + title; slot++) {
    const int index = slot - title;
    // The empty slot before a title page is measured as page 0, so it doesn't change the height of
    // the row.
    const int32_t height = MeasureSlot(std::max(0, index), hideBlanks);
    if (slot % pagesPerRow_ == 0) {
      // At the first slot rowHeight is still 0, so only the gap is added. A height of -TightGap
      // cancels the gap, and the next row begins at the same top.
      top += rowHeight + rowGap;
      rowTops_.push_back(top);
      rowHeight = height;
      x = firstX;
    }
    rowHeight = std::max(rowHeight, height);
    if (index >= 0) {
      RECT& rect = Pages[static_cast<size_t>(index)]->PixelRect;
      const int32_t width = rect.right - rect.left;
      // Only in a single column can a narrow page be centred by itself; in a grid it keeps to its
      // column.
      const bool centred = !draft && pagesPerRow_ == 1 && width < widest.PixelWidth && width < window.cx - 2 * Gap;
      const int32_t left = centred ? (window.cx - 2 * Gap - width) / 2 : x;
      rect = {left, top, left + width, top + height};
    }
    x += widest.PixelWidth + Gap;
  }
  rowsToCome_ = {};
  if (!paginated) {  // as many as the scroll bar promised before, and at least one
    // At least 1, so that the pitch can be divided by.
    const int32_t height = std::max(1, MeasureSlot(PageCount(), hideBlanks)), pitch = height + rowGap;
    top += rowHeight + rowGap;
    rowHeight = height;
    // How many further rows fit into the old height. With an old height of 5000, rows of 900 at a
    // pitch of 910 and the first to come at 1820, (5000 - 10 - 900 - 1820) / 910 = 2, so 3 rows
    // are promised.
    const int32_t more = std::max(0, (oldHeight - spotRoom - Gap - height - top) / pitch);
    rowsToCome_ = {{firstX, top, firstX + widest.PixelWidth, top + height}, pitch, more + 1};
    top += more * pitch;
  }
  ViewHeight = std::max(top + rowHeight + (hideBlanks ? 5 : Gap), window.cy) + spotRoom;
  // Until all pages are made the view may grow but not shrink, or the scroll bar would jump.
  if (!paginated) ViewHeight = std::max(ViewHeight, oldHeight);
  // The window was laid out for the old width and had to be left alone above, so that is put off
  // until idle.
  if (ViewWidth != oldWidth && StateFlags[sfKeepWindowLayout]) StateFlags[sfRelayoutWindowAtIdle] = true;
  if (pagesPerRow_ != oldPagesPerRow) ViewChanged();
  PagesArranged();
}

// The height of a page's place in pixels. A page to come is taken to be like the last one.
int32_t TDocLayout::MeasureSlot(int index, bool hideBlanks) {
  if (Pages.empty()) return TwipsToPixelsY(Sections[0]->PageSetup.Height);
  if (index >= PageCount()) {
    const size_t last = Pages.size() - 1;
    // A last page without lines may be cropped to nothing, so the one before it is the better
    // model.
    const TPage& model = *Pages[last > 0 && Pages[last]->HasNoLines() ? last - 1 : last];
    return model.PixelRect.bottom - model.PixelRect.top;
  }
  TPage& page = *Pages[static_cast<size_t>(index)];
  int32_t cut = 0;
  const int32_t height = CropPage(page, hideBlanks, cut);
  // Zero and negative heights pass unconverted: -TightGap is in pixels already.
  const int32_t pixels = height > 0 ? TwipsToPixelsY(height) - (IsDraft() ? 1 : 0) : height;
  // Nothing has to move while neither the resolution nor the cut has changed, so arranging again
  // is cheap.
  if (page.ArrangedDpi == DpiY && page.TopCut == cut) return pixels;

  page.UpdatePixelRects();
  page.ArrangedDpi = DpiY;
  for (TShape* shape : page.Shapes) {
    // Shape rectangles still carry the old cut, so they move by the difference only: from a cut of
    // 0 to 1340 they go up by 1340, and back down when it returns to 0.
    shape->Rect.top += page.TopCut - cut;
    shape->Rect.bottom += page.TopCut - cut;
  }
  page.TopCut = cut;
  const int32_t up = TwipsToPixelsY(cut);
  for (TBox* child : page) {
    // The boxes move by the whole cut, since their pixel rectangles were renewed just before.
    child->PixelRect.top -= up;
    child->PixelRect.bottom -= up;
  }
  return pixels;
}

// What is shown of a page, and how much is cut off above. Twips; a page without text takes back the gap before it.
int32_t TDocLayout::CropPage(TPage& page, bool hideBlanks, int32_t& cut) {
  // The cut isn't touched here, so the caller's 0 stands.
  if (!IsDraft() && !hideBlanks) return page.Height();
  if (IsDraft()) {
    if (page.IsEmpty()) return 0;
    cut = page[0]->Bounds.top + page[0]->Margins.top;
    int32_t bottom = page.Last()->Bounds.bottom - page.Last()->Margins.bottom;
    // The shapes were moved up by the old cut; adding it back makes them comparable with the
    // bounds of the boxes.
    for (const TShape* shape : page.Shapes) bottom = std::max(bottom, shape->Rect.bottom + page.TopCut);
    return bottom - cut;
  }

  // Only the text itself is left.
  page.DropHeaderAndFooter();
  if (page.HasNoLines()) return page.Shapes.IsEmpty() ? -TightGap : page.Height();
  // Text that begins at 1440 twips gives a cut of 1340, leaving CropMargin above it. Text closer
  // to the edge than that cuts nothing.
  cut = std::max(0, page[0]->Bounds.top + page[0]->Margins.top - CropMargin);
  const int32_t bottom = std::min(page.Last()->Bounds.bottom - page.Last()->Margins.bottom + CropMargin, page.Height());
  const bool last = StateFlags[sfPaginated] && &page == Pages.back().get();
  // The last page of a finished document is shown down to its lower edge, even when its text ends
  // early.
  return std::max(bottom - cut, last ? page.Height() - cut : 0);
}

// --- What the window shows

int TDocLayout::RowAt(int32_t y) const {
  const TRowsToCome& rest = rowsToCome_;
  if (rest.Count > 0 && y >= rest.First.top) {
    // Rows to come have no entry in rowTops_, but are evenly spaced, so a division finds them;
    // below the last of them the last one is returned.
    return static_cast<int>(rowTops_.size()) + std::min((y - rest.First.top) / rest.Pitch, rest.Count - 1);
  }
  // Finds the last row that begins at or above y, so the gap below a row belongs to that row.
  const auto next = std::upper_bound(rowTops_.begin(), rowTops_.end(), y);
  return std::max(0, static_cast<int>(next - rowTops_.begin()) - 1);
}

// With two pages per row and a lone title, row 1 begins with page 2 - 1 = 1; in row 0 the result
// would be -1, hence the maximum.
int TDocLayout::GetFirstVisiblePage() const { return std::max(0, RowAt(ScrollY) * pagesPerRow_ - TitleOffset()); }

// Can lie beyond the last page, for rows to come or a last row that isn't full, so check it before
// using it as an index into Pages.
int TDocLayout::GetLastVisiblePage() const {
  const int32_t bottom = ScrollY + std::max(1, int{GetWindowSize().cy});
  return std::max(0, (RowAt(bottom - 1) + 1) * pagesPerRow_ - 1 - TitleOffset());
}

RECT TDocLayout::GetPageRect(int page) const {
  if (page < PageCount()) return Pages[static_cast<size_t>(page)]->PixelRect;
  if (rowsToCome_.Count == 0) return Pages.empty() ? RECT{} : Pages.back()->PixelRect;
  const int slot = page + TitleOffset(), row = slot / pagesPerRow_, rows = static_cast<int>(rowTops_.size());
  RECT rect = rowsToCome_.First;
  // A page to come may still belong in the last row already begun; then the distance is negative
  // and leads back up to that row.
  const int32_t down = row < rows ? rowTops_[static_cast<size_t>(row)] - rect.top
                                  : std::min(row - rows, rowsToCome_.Count - 1) * rowsToCome_.Pitch;
  OffsetRect(&rect, slot % pagesPerRow_ * (rect.right - rect.left + Gap), down);
  return rect;
}

// The one that fills the window best, preferably shown whole.
int TDocLayout::GetBestVisiblePage() const {
  const int first = GetFirstVisiblePage(), last = GetLastVisiblePage();
  const int32_t bottom = ScrollY + GetWindowSize().cy;
  int best = first;
  int64_t smallest = INT64_MAX;
  for (int page = first; page <= last; page++) {
    const RECT rect = GetPageRect(page);
    // Adds up how far the page's top and bottom are from those of the window. On a tie the earlier
    // page stays.
    const int64_t distance = std::abs(int64_t{rect.top} - ScrollY) + std::abs(int64_t{rect.bottom} - bottom);
    if (distance >= smallest) continue;
    smallest = distance;
    best = page;
    if (rect.top >= ScrollY && rect.bottom < bottom) break;
  }
  return best;
}

int TDocLayout::GetFitZoom() {
  const SIZE window = GetWindowSize();
  if (window.cx <= 0 || ZoomMode == zmPercent) return Zoom;
  const TPageExtent page = GetMaxPageExtent();
  // A page of 12240 twips in 816 pixels at 96 per inch gives 816 * 144000 / (12240 * 96) = 100.
  // The products would overflow 32 bits.
  const auto percent = [&](int32_t pixels, int32_t twips) {
    return static_cast<int>(int64_t{pixels} * 1440 * 100 / (int64_t{std::max(1, twips)} * ScreenPixelsPerInch));
  };
  int zoom = Zoom;
  if (IsDraft()) {
    if (ViewMode == vmDraftPartial && ZoomMode == zmTextWidth) {
      zoom = percent(window.cx - ScaleDialogUnit(DraftRoom), page.TextWidth);
    }
  } else if (ZoomMode == zmPageWidth) {
    zoom = percent(window.cx - 2 * Gap, page.Width);
  } else if (ZoomMode == zmTextWidth) {
    zoom = percent(window.cx - 4 * Gap, page.TextWidth);
  } else {
    const int across = ZoomMode == zmTwoPages ? 2 : 1;
    // The smaller zoom wins, so that the pages fit both across and down.
    zoom = std::min(percent(window.cx - (across + 1) * Gap - (across - 1) * 3, across * page.Width),
                    percent(window.cy - 2 * Gap, page.Height));
  }
  return std::clamp(zoom, MinZoom, MaxZoom);
}
