/*
 * Turns a document and a print setup into sides of paper and sends them to a printer. ListPages
 * picks the pages, PlanPasses spreads their indices over cells, sides and passes, with
 * BuildBookletCells ordering them for folding, and PrintDocument draws that plan side by side. A
 * cell holds an index in the list of pages, not a page number. Scope objects change view, flags,
 * palette and resolution meanwhile; destroyed in reverse order, they bring the window back last,
 * on return and on exception alike.
 */
#include "document/printing/PrintJob.h"

#include <algorithm>
#include <span>

#include "document/layout/FieldResults.h"
#include "document/model/StateFlags.h"
#include "document/printing/SheetLayout.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Progress.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"

namespace {

int DivideUp(int value, int divisor) { return (value + divisor - 1) / divisor; }

// The last side may stay short: 5 cells at 2 a side give 2, 2 and 1.
std::vector<TPrintSide> MakeSides(const std::vector<int>& cells, int pagesPerSide) {
  std::vector<TPrintSide> sides;
  for (size_t i = 0; i < cells.size(); i++) {
    if (i % static_cast<size_t>(pagesPerSide) == 0) sides.emplace_back();
    sides.back().Cells.push_back(cells[i]);
  }
  return sides;
}

// What the document is while it is printed, whatever happens.
class TPrintingState {
 public:
  explicit TPrintingState(TDocView& doc)
      : doc_(doc), flags_(doc, {sfDetached, sfOffscreen, sfPrinting}), dpiX_(doc.DpiX), dpiY_(doc.DpiY) {
    ColorManager->UsePrintPalette();
  }
  // flags_ is destroyed after this body, so the document still counts as printing while its
  // resolution is put back.
  ~TPrintingState() {
    ColorManager->UseModePalette();
    doc_.DpiX = dpiX_;
    doc_.DpiY = dpiY_;
  }
  TPrintingState(const TPrintingState&) = delete;
  TPrintingState& operator=(const TPrintingState&) = delete;

 private:
  TDocView& doc_;
  const TFlagScope flags_;
  const int32_t dpiX_, dpiY_;
};

// The window shows the pages again, of which there may be fewer now. Lives longer than what keeps the window out.
class TArrangedAfterwards {
 public:
  explicit TArrangedAfterwards(TDocView& doc) : doc_(doc) {}
  ~TArrangedAfterwards() {
    if (doc_.Window) doc_.ArrangePages();
  }
  TArrangedAfterwards(const TArrangedAfterwards&) = delete;
  TArrangedAfterwards& operator=(const TArrangedAfterwards&) = delete;

 private:
  TDocView& doc_;
};

// Whole pages, with their headers: where the white space between pages is hidden they have none.
class TWholePages {
 public:
  explicit TWholePages(TDocView& doc) : doc_(doc), hidesWhite_(ViewOptions.Flags & voHideWhiteSpace) {
    if (!hidesWhite_) return;
    ViewOptions.Flags &= ~uint32_t{voHideWhiteSpace};
    // Pages laid out under the other setting must go, here and again in the destructor; for
    // printing, PaginateAll then makes them anew.
    doc.FreePages();
  }
  ~TWholePages() {
    if (!hidesWhite_) return;
    ViewOptions.Flags |= voHideWhiteSpace;
    doc_.FreePages();
    if (doc_.Window) doc_.LocatePos(doc_.Caret);
  }
  TWholePages(const TWholePages&) = delete;
  TWholePages& operator=(const TWholePages&) = delete;

 private:
  TDocView& doc_;
  const bool hidesWhite_;
};

// A printer's context, and the print document that is open on it. What isn't finished leaves nothing.
class TPrinterContext {
 public:
  explicit TPrinterContext(const TPrintSetup& setup) : setup_(setup) {
    DC = CreateDCW(nullptr, setup.Printer.c_str(), nullptr, &setup.Mode);
    if (!DC) throw Exception("Impossible d'initialiser l'imprimante.");
  }
  ~TPrinterContext() {
    if (started_) AbortDoc(DC);
    DeleteDC(DC);
  }
  TPrinterContext(const TPrinterContext&) = delete;
  TPrinterContext& operator=(const TPrinterContext&) = delete;

  void Start(const std::u16string& title, bool byHand) {
    DOCINFOW info{.fwType = byHand ? DI_KEEP_ORDER : 0, .lpszTitle = title.c_str()};
    info.lpszDocName = setup_.Title.c_str();
    if (StartDocW(DC, &info) <= 0) {
      if (setup_.Printer == PdfFilePrinter) throw EAbort();  // it asked for a file, and got none
      throw Exception("Impossible d'écrire sur l'imprimante ou dans le fichier.");
    }
    started_ = true;
  }
  void Finish() {
    // Cleared before EndDoc, so that the destructor doesn't abort a document that has already been
    // ended when this raises an exception.
    started_ = false;
    if (EndDoc(DC) > 0) return;
    throw Exception("L'impression a échoué : " + Quoted(setup_.Printer) + " n'a pas accepté le document.");
  }
  HDC DC;

 private:
  const TPrintSetup& setup_;
  bool started_ = false;
};

}  // namespace

// --- The order of printing

std::vector<int> ListPages(const TPrintSetup& setup, int pageCount) {
  std::vector<int> pages;
  const std::vector<std::pair<int, int>> all{{0, pageCount - 1}};
  for (const auto& [first, last] : setup.Pages.empty() ? all : setup.Pages) {
    // Ranges are clipped to the document: one wholly outside gives nothing, and overlapping ones
    // repeat their pages.
    for (int page = std::max(0, first); page <= std::min(last, pageCount - 1); page++) {
      // Page 0 is the reader's page 1: of five pages the odd ones are 0, 2 and 4, the even ones 1
      // and 3.
      const bool odd = page % 2 == 0;  // as readers count
      if (setup.Filter == ppAllPages || odd == (setup.Filter == ppOddPages)) pages.push_back(page);
    }
  }
  return pages;
}

// Sheets that are cut, stacked and folded give one booklet after the other.
std::vector<int> BuildBookletCells(int count, int pagesPerSide, int columns, int bookletSize) {
  constexpr int Empty = INT_MAX;
  std::vector<int> spreads;  // left and right page
  for (int base = 0; base < count;) {
    // Only the last booklet is rounded up to whole folded sheets, so the indices this adds lie
    // past the list and print blank. Eight pages give the pairs 7 0, 1 6, 5 2 and 3 4.
    const int pages = bookletSize < count - base ? bookletSize : DivideUp(count - base, 4) * 4;
    for (int i = 0; i < pages / 2; i++) {
      const int outer = base + pages - 1 - i, inner = base + i;
      spreads.push_back(i % 2 == 0 ? outer : inner);
      spreads.push_back(i % 2 == 0 ? inner : outer);
    }
    base += pages;
  }
  while (spreads.size() % static_cast<size_t>(2 * pagesPerSide) != 0) spreads.push_back(Empty);

  const int perRow = columns / 2, spreadsPerSide = pagesPerSide / 2;
  // The number of entries in each stack after cutting. With 16 pages in one booklet, 4 a side in 2
  // columns, it is 8: the first side takes entries 0, 1, 8 and 9, which are pages 15, 0, 11 and 4.
  // Each stack so carries on where the one before it ends.
  const int distance = static_cast<int>(spreads.size()) / spreadsPerSide;
  std::vector<int> cells;
  const auto at = [&](int index) { return spreads[static_cast<size_t>(index)]; };
  for (int side = 0; side < static_cast<int>(spreads.size()) / pagesPerSide; side++) {
    for (int i = 0; i < spreadsPerSide; i++) {
      // With two spreads in a row, places 0 1 2 3 become 1 0 3 2.
      const int place = side % 2 == 0 ? i : i + perRow - 2 * (i % perRow) - 1;  // the back of a sheet is mirrored
      cells.push_back(at(side * 2 + place * distance));
      cells.push_back(at(side * 2 + place * distance + 1));
    }
  }
  return cells;
}

std::vector<TPrintPass> PlanPasses(const TPrintSetup& setup, int count, int columns) {
  std::vector<int> all(static_cast<size_t>(count));
  for (int i = 0; i < count; i++) all[static_cast<size_t>(i)] = i;
  if (setup.Booklet && count > 1) all = BuildBookletCells(count, setup.PagesPerSide, columns, setup.BookletSize);
  std::vector<TPrintSide> sides = MakeSides(all, setup.PagesPerSide);
  const int copies = std::max(1, setup.Copies);
  const bool collate = setup.Collate || setup.PagesPerSide > 1;
  // What is repeated is all, or else so many sides at a time.
  const auto add = [&](TPrintPass& pass, const std::vector<TPrintSide>& wanted, size_t together = 1) {
    if (collate) together = wanted.size();
    // Three sides in two copies come as 0 1 2 0 1 2 when collated, else as 0 0 1 1 2 2. For a
    // printer that turns the sheets the groups are of two, so that a front stays with its back.
    for (size_t from = 0; from < wanted.size(); from += together) {
      const auto group = std::span(wanted).subspan(from, std::min(together, wanted.size() - from));
      for (int copy = 0; copy < copies; copy++) pass.Sides.insert(pass.Sides.end(), group.begin(), group.end());
    }
  };

  const bool both = setup.TwoSided || setup.Booklet, turns = both && setup.Duplex.IsDuplex;
  const bool byHand = both && !turns && sides.size() > 1;
  // Three sides need a blank fourth here. Without it a second copy would start on the back of the
  // first one's last sheet, and reversing would put sides 2 and 1 on one sheet instead of 1 and 0.
  const bool needsBack = byHand || (turns && (copies > 1 || setup.Reverse));
  if (sides.size() % 2 != 0 && needsBack) sides.emplace_back();  // that of the last sheet
  if (setup.Reverse) std::reverse(sides.begin(), sides.end());
  if (!byHand) {
    for (size_t i = 0; setup.Booklet && i < sides.size(); i += 2) sides[i].CutLines = setup.CutLines;
    std::vector<TPrintPass> passes(1);
    add(passes[0], sides, turns ? 2 : 1);
    return passes;
  }

  // First one side of all sheets, then the other; which, and in what order, depends on how the printer takes and gives
  // them.
  const bool frontsFirst = !(setup.Duplex.FeedCode & fcComesOutFaceUp);
  // Six sides in one copy, by FeedCode: 0 gives 4 2 0, then 5 3 1; 1 gives 0 2 4, then 5 3 1; 2
  // gives 1 3 5, then 4 2 0; 3 gives 5 3 1, then 4 2 0.
  const bool backwards = frontsFirst != bool(setup.Duplex.FeedCode & fcPrintsOnTop);
  std::vector<TPrintSide> first, second;
  for (size_t i = 0; i < sides.size(); i++) ((i % 2 == 0) == frontsFirst ? first : second).push_back(sides[i]);
  if (backwards) std::reverse(first.begin(), first.end());
  std::reverse(second.begin(), second.end());
  for (TPrintSide& side : second) side.CutLines = setup.Booklet && setup.CutLines;
  std::vector<TPrintPass> passes(2);
  add(passes[0], first);
  add(passes[1], second);
  // The blank back added above makes both halves equally long, so the count from the first holds
  // for either pass.
  for (TPrintPass& pass : passes) pass.Sheets = static_cast<int>(first.size()) * copies;
  return passes;
}

// --- The job

bool PrintDocument(TDocView& doc, const TPrintSetup& wanted, TPrintQuestions* questions) {
  TPrintQuestions silent;
  if (!questions) questions = &silent;
  TPrintSetup setup = wanted;
  if (PrintsToFile(setup.Printer)) setup.Duplex.IsDuplex = true;  // it has no sheets to be turned
  if (setup.Booklet) setup.Duplex.Binding = bnBook;               // as its fold needs
  // Has to be settled before TPrinterContext is made, which hands Mode to CreateDCW.
  if (!setup.QueueChoosesSides) {
    setup.Mode.dmFields |= DM_DUPLEX;
    setup.Mode.dmDuplex = DMDUP_SIMPLEX;
  }
  doc.LeaveHeaderFooter();  // one that is being edited belongs to the window, not to its page
  const TArrangedAfterwards window(doc);
  const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfNoZoomRepaint, sfPaintLocked});
  const TTemporaryViewMode layout(doc, vmPageLayout);
  const TWholePages whole(doc);
  doc.PaginateAll();
  UpdatePageFields(doc);
  // New results of page fields can change the length of lines, so the pages are laid out once more
  // before they are counted.
  doc.PaginateAll();
  const std::vector<int> pages = ListPages(setup, doc.PageCount());
  if (pages.empty()) return false;

  const TPrintingState state(doc);
  TPrinterContext printer(setup);
  TSheetLayout sheets(doc, setup, printer.DC, pages);
  if (!sheets.Plan(*questions)) return false;
  // BuildBookletCells halves the number of columns and relies on its being even, so this comes
  // before PlanPasses.
  if (setup.Booklet && sheets.GetColumns() % 2 != 0) {
    questions->TellBookletNeedsPortrait();
    return false;
  }
  const std::vector<TPrintPass> passes = PlanPasses(setup, static_cast<int>(pages.size()), sheets.GetColumns());
  int64_t total = 0, done = 0;
  for (const TPrintPass& pass : passes) {
    for (const TPrintSide& side : pass.Sides) total += static_cast<int64_t>(side.Cells.size());
  }
  const TProgressScope progress(total, u"Impression...");
  for (size_t i = 0; i < passes.size(); i++) {
    // Each pass is a print document of its own: giving up at the second question leaves the first
    // pass printed.
    if (passes[i].Sheets > 0 && !questions->AskTurnPaper(i > 0, passes[i].Sheets)) return false;
    printer.Start(doc.Props.Title, passes.size() > 1);
    for (const TPrintSide& side : passes[i].Sides) {
      const auto pageAt = [&](int cell) {
        return static_cast<size_t>(cell) < pages.size() ? pages[static_cast<size_t>(cell)] : -1;
      };
      const auto first =
          std::find_if(side.Cells.begin(), side.Cells.end(), [&](int cell) { return pageAt(cell) >= 0; });
      // The format comes from the first cell that holds a page, and is set before StartPage
      // because GDI takes no ResetDC inside a page. A side without pages still goes out, so that
      // fronts and backs stay matched.
      if (first != side.Cells.end()) sheets.PreparePaper(pageAt(*first));
      if (StartPage(printer.DC) <= 0) throw Exception("L'impression a échoué.");
      for (size_t cell = 0; cell < side.Cells.size(); cell++) {
        if (const int page = pageAt(side.Cells[cell]); page >= 0) sheets.PrintPage(page, static_cast<int>(cell));
        // Blank cells count too, as they do in total.
        ReportProgress(++done);
      }
      if (side.CutLines) sheets.DrawCutLines();
      EndPage(printer.DC);
    }
    printer.Finish();
  }
  return true;
}
