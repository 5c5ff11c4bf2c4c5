/*
 * Places document pages in the cells of a printer's sheets and paints them there. Plan comes
 * first: it picks the grid for several pages a side, then finds the smallest shrink that keeps
 * what lies within the margins off the printer's white borders. That factor, extraScale_, is
 * shared by the pages printed afterwards. For each side PreparePaper sets the sheet, and PrintPage
 * then sets the document's resolution so that its pixels are the printer's dots and hands the page
 * to a TPagePainter. Planning is done in twips, GetSheetRect and the drawing in dots.
 */
#include "document/printing/SheetLayout.h"

#include <algorithm>
#include <cmath>

#include "document/layout/Statistics.h"
#include "document/model/UnusedHeaders.h"
#include "document/view/PagePainter.h"
#include "foundation/text/Units.h"

namespace {

struct TGrid {
  int Columns, Rows;
};
// Columns come first, so {1, 2} is two pages one above the other. A number that isn't listed here
// gets a single cell.
std::vector<TGrid> GetGrids(int pagesPerSide) {
  switch (pagesPerSide) {
    case 2:
      return {{1, 2}, {2, 1}};
    case 4:
      return {{2, 2}};
    case 6:
      return {{2, 3}, {3, 2}};
    case 8:
      return {{2, 4}, {4, 2}};
    case 16:
      return {{2, 8}, {4, 4}, {8, 2}};
    default:
      return {{1, 1}};
  }
}

}  // namespace

// The setup and the list of pages are kept by reference, so both must outlive this object.
TSheetLayout::TSheetLayout(TDocView& doc, const TPrintSetup& setup, HDC dc, const std::vector<int>& pages)
    : doc_(doc), setup_(setup), dc_(dc), pages_(pages), paper_(dc, setup.Printer, setup.Mode) {
  if ((setup.TwoSided || setup.Booklet) && setup.Duplex.IsDuplex) paper_.Binding = setup.Duplex.Binding;
}

const TPageSetup& TSheetLayout::SetupOf(int page) const { return doc_.GetPageSection(page)->PageSetup; }

// Landscape pages among portrait ones take a quarter turn, so that all cells can be alike.
bool TSheetLayout::IsTurned(const TPageSetup& setup) const {
  // Depends on allLandscape_, which ChooseGrid sets. When all pages are landscape none is turned,
  // as the sheet itself can lie across.
  return setup_.PagesPerSide > 1 && setup.Landscape == 1 && !allLandscape_;
}

// Reads the paper's present size, so PreparePaper has to come first. The tighter direction decides
// the scale, which may be above 1 when the sheet is larger than the page.
TSheetLayout::TCell TSheetLayout::FitPage(const TPageSetup& setup) const {
  double width = setup.Width, height = setup.Height;
  if (IsTurned(setup)) std::swap(width, height);
  return {width, height, std::min(paper_.Width / width / columns_, paper_.Height / height / rows_)};
}

bool TSheetLayout::Plan(TPrintQuestions& questions) {
  if (pages_.empty()) return true;
  // Must precede the loop: PreparePaper takes the sheet's size from here, and FitPage the columns
  // and rows.
  if (setup_.PagesPerSide > 1) ChooseGrid();
  int section = 0;
  for (const int page : pages_) {
    if (HoldsEnvelope(*doc_.Pages[static_cast<size_t>(page)])) continue;  // its margins of 0 mean nothing
    PreparePaper(page);
    const double fit = FitMargins(page);
    // The page that needs the most shrinking decides for the whole job. With equal pages the first
    // one's section is kept, counted from 1.
    if (fit >= extraScale_) continue;
    extraScale_ = fit;
    section = doc_.GetPageSection(page)->Index + 1;
  }
  // An exact comparison will do, since the factor stays at its initial 1 until a smaller fit
  // replaces it.
  if (extraScale_ == 1) return true;
  const bool chosenSheet = setup_.Paper >= 0 || setup_.PagesPerSide > 1;
  // The section is passed on only when the sheets follow the pages' own sizes; otherwise the
  // question gets 0.
  const TPrintQuestions::TScaling answer = questions.AskScaling(chosenSheet ? 0 : section);
  if (answer == TPrintQuestions::AsItIs) extraScale_ = 1;
  return answer != TPrintQuestions::GiveUp;
}

// The way of dividing the sheet that leaves the pages largest.
void TSheetLayout::ChooseGrid() {
  // Needed before the loop, where IsTurned already reads it.
  allLandscape_ = std::all_of(pages_.begin(), pages_.end(), [&](int page) { return SetupOf(page).Landscape == 1; });
  // The largest width and the largest height are taken separately, so that one cell size suits all
  // pages. Starting at 1 keeps the divisions below from meeting a zero.
  int32_t width = 1, height = 1;
  for (const int page : pages_) {
    const TPageSetup& setup = SetupOf(page);
    width = std::max(width, IsTurned(setup) ? setup.Height : setup.Width);
    height = std::max(height, IsTurned(setup) ? setup.Width : setup.Height);
  }
  const TPageSetup& first = SetupOf(pages_.front());
  // Without a chosen paper, the first page's size serves for all sheets.
  const TPaperSize own{first.Width, first.Height, 0, ""};
  const TPaperSize& sheet = setup_.Paper >= 0 ? PaperSizes[static_cast<size_t>(setup_.Paper)] : own;
  const auto [low, high] = std::minmax(sheet.Width, sheet.Height);
  double best = 0;
  for (const bool landscape : {false, true}) {
    const int32_t across = landscape ? high : low, down = landscape ? low : high;
    for (const TGrid& grid : GetGrids(setup_.PagesPerSide)) {
      // Two Letter pages of 12240 x 15840 get at most 0.5 on an upright sheet. Lying across, {2,
      // 1} gives min(15840 / 12240 / 2, 12240 / 15840) = 0.647 and wins.
      const double scale = std::min(double{1} * across / width / grid.Columns, double{1} * down / height / grid.Rows);
      // On a tie the earlier choice stays, so an upright sheet is preferred.
      if (scale <= best) continue;
      best = scale;
      columns_ = grid.Columns;
      rows_ = grid.Rows;
      sheetWidth_ = across;
      sheetHeight_ = down;
      sheetLandscape_ = landscape;
    }
  }
}

void TSheetLayout::PreparePaper(int page) {
  if (setup_.PagesPerSide > 1) {
    paper_.Use(sheetWidth_, sheetHeight_, sheetLandscape_);
    return;
  }
  const TPageSetup& setup = SetupOf(page);
  // The sizes decide here, not the Landscape setting that IsTurned looks at.
  const bool landscape = setup.Width > setup.Height;
  if (setup_.Paper < 0) {
    paper_.Use(setup.Width, setup.Height, landscape);
    return;
  }
  const TPaperSize& sheet = PaperSizes[static_cast<size_t>(setup_.Paper)];
  const auto [low, high] = std::minmax(sheet.Width, sheet.Height);
  if (landscape)
    paper_.Use(high, low, true);
  else
    paper_.Use(low, high, false);
}

// How far the page must shrink so that nothing inside its margins falls on the border that stays white.
double TSheetLayout::FitMargins(int index) const {
  const TPageSetup& setup = SetupOf(index);
  const TPage& page = *doc_.Pages[static_cast<size_t>(index)];
  const TCell cell = FitPage(setup);
  const double left = setup.Left, right = setup.Right;
  const auto isUsed = [this](const TField* header) { return header && !IsUnusedHeader(doc_, *header); };
  // A header in use begins above the text, so its distance from the edge counts instead of the top
  // margin.
  const double top = isUsed(page.HeaderField) ? setup.HeaderDistance : setup.Top;
  const double bottom = isUsed(page.FooterField) ? setup.FooterDistance : setup.Bottom;
  const bool turned = IsTurned(setup);  // counter-clockwise: its top lies on the left
  // In the order left, top, right, bottom as seen on the sheet, the same as in unreached below.
  const double margins[] = {turned ? top : left, turned ? right : top, turned ? bottom : right, turned ? left : bottom};
  const double across = paper_.Width, down = paper_.Height;
  // PrintPage centres the page in its cell, so half of the room left over adds to the margin on
  // either side.
  const double freeX = (across / columns_ - cell.Width * cell.Scale) / 2;
  const double freeY = (down / rows_ - cell.Height * cell.Scale) / 2;
  const RECT& borders = paper_.MinMargins;
  const double unreached[] = {1.0 * borders.left, 1.0 * borders.top, 1.0 * borders.right, 1.0 * borders.bottom};
  double fit = 1;
  for (int side = 0; side < 4; side++) {
    const double blank = (side % 2 == 0 ? freeX : freeY) + margins[side] * cell.Scale;
    const double half = (side % 2 == 0 ? across : down) / 2;  // the sheet shrinks about its centre
    // Half a twip is allowed for rounding. A border reaching the centre is passed over, as no
    // positive factor could clear it. With a half sheet of 6120, a border of 360 and a blank of
    // 240, the factor is 5760 / 5880 = 0.98, which moves the contents to just 360 from the edge.
    if (unreached[side] > blank + 0.5 && unreached[side] < half)
      fit = std::min(fit, (half - unreached[side]) / (half - blank));
  }
  return fit;
}

// A twip of the document becomes as many of the printer's dots as it should.
void TSheetLayout::SetResolution(double scale) {
  const double slack = extraScale_ < 1 ? 0 : 0.5;  // what has to shrink is never rounded up
  // For 600 dots an inch and a scale of 0.6477, 388.62 becomes 389 with the slack and 388 without.
  // At least 1 is kept, so that the resolution can't become zero.
  doc_.DpiX = std::max(1, static_cast<int32_t>(GetDeviceCaps(dc_, LOGPIXELSX) * scale + slack));
  doc_.DpiY = std::max(1, static_cast<int32_t>(GetDeviceCaps(dc_, LOGPIXELSY) * scale + slack));
}

// What the cells share: the whole sheet, or less about its centre. In the printer's dots.
RECT TSheetLayout::GetSheetRect() const {
  const double width = 1.0 * paper_.Width * GetDeviceCaps(dc_, LOGPIXELSX) / 1440;
  const double height = 1.0 * paper_.Height * GetDeviceCaps(dc_, LOGPIXELSY) / 1440;
  // Side -1 gives the near edge and 1 the far one: 1000 dots at a factor of 0.9 run from 50 to
  // 950.
  const auto edge = [&](double length, int side) {
    return static_cast<int>(std::lround(length * (1 + side * extraScale_) / 2));
  };
  RECT rect{edge(width, -1), edge(height, -1), edge(width, 1), edge(height, 1)};
  // A printer's drawing origin is the corner of its printable area, not of the paper, so left and
  // top may become negative.
  OffsetRect(&rect, -GetDeviceCaps(dc_, PHYSICALOFFSETX), -GetDeviceCaps(dc_, PHYSICALOFFSETY));
  return rect;
}

void TSheetLayout::PrintPage(int index, int number) {
  TPage& page = *doc_.Pages[static_cast<size_t>(index)];
  const TPageSetup& setup = SetupOf(index);
  const TCell cell = FitPage(setup);
  // The resolution must be set before the page's pixel rectangles are worked out from it.
  SetResolution(cell.Scale * extraScale_);
  page.UpdatePixelRects();
  page.ArrangedDpi = 0;  // the screen's measures must be worked out again

  const int width = page.PixelRect.right - page.PixelRect.left, height = page.PixelRect.bottom - page.PixelRect.top;
  const bool turned = IsTurned(setup);
  const RECT sheet = GetSheetRect();
  // Twice the cell's centre less the page's size, then halved. Cell 1 of 2 columns on 1000 dots
  // gives 1500; a page 400 wide then starts at (1500 - 400) / 2 = 550. Cells are numbered along
  // the rows.
  const int x =
      sheet.left +
      (MulDiv(sheet.right - sheet.left, 2 * (number % columns_) + 1, columns_) - (turned ? height : width)) / 2;
  const int y = sheet.top +
                (MulDiv(sheet.bottom - sheet.top, 2 * (number / columns_) + 1, rows_) - (turned ? width : height)) / 2;
  if (!turned) {
    TPagePainter(doc_, dc_, {x, y, x + width, y + height}).PaintPage(page, x, y);
    return;
  }
  SaveDC(dc_);
  // Turned counter-clockwise, the page's own top left corner comes to the lower left of its place,
  // hence y + width.
  TurnDrawing(dc_, x, y + width);
  TPagePainter(doc_, dc_, {0, 0, width, height}).PaintPage(page, 0, 0);
  RestoreDC(dc_, -1);
}

// Dots along which the stack of sheets is cut: between the spreads, and round them where the sheet is larger.
void TSheetLayout::DrawCutLines() {
  if (setup_.PagesPerSide <= 2) return;
  const RECT sheet = GetSheetRect();
  const int left = sheet.left, top = sheet.top, width = sheet.right - left, height = sheet.bottom - top;
  const int dot = std::max(1, GetDeviceCaps(dc_, LOGPIXELSX) / 200), step = 8 * dot;
  const HBRUSH brush = CreateSolidBrush(0);
  const auto line = [&](int position, bool vertical) {
    const int length = vertical ? height : width;
    for (int at = 0; at <= length; at += step) {
      const int x = left + (vertical ? position : at), y = top + (vertical ? at : position);
      const RECT rect{x, y, x + dot, y + dot};
      FillRect(dc_, &rect, brush);
    }
  };
  // Two neighbouring columns make a spread and stay together: four columns get one line in the
  // middle, two get none.
  for (int i = 1; i < columns_ / 2; i++) line(2 * i * width / columns_, true);
  for (int i = 1; i < rows_; i++) line(i * height / rows_, false);
  if (setup_.Paper >= 0 || extraScale_ < 1) {
    // The far lines are moved in by one dot so that they still lie within the sheet.
    for (const int x : {0, width - dot}) line(x, true);
    for (const int y : {0, height - dot}) line(y, false);
  }
  DeleteObject(brush);
}
