// Prints a document: on a printer of the desktop, or into a PDF file. What the print dialog lets one choose is a plain
// record here, and what it has to ask meanwhile an interface, so that printing needs no window.
//
//   PrintDocument(doc, {.Printer = u"/home/jo/letter.pdf", .Title = u"letter"});
#pragma once

#include <climits>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/printing/DuplexInfo.h"
#include "document/view/DocView.h"
#include "platform/Printing.h"

enum TPagesPrinted : uint8_t { ppAllPages, ppOddPages, ppEvenPages };

struct TPrintSetup {
  std::u16string Printer;  // a path that ends in ".pdf" names a file to write
  std::u16string Title;    // of the job
  DEVMODEW Mode;           // further wishes to the printer

  std::vector<std::pair<int, int>> Pages;  // first and last, from 0, in the order wanted; none: all
  TPagesPrinted Filter = ppAllPages;
  bool Reverse = false;  // the last side first, each as it would be otherwise
  int Copies = 1;
  bool Collate = true;

  int PagesPerSide = 1;  // 1, 2, 4, 6, 8 or 16
  int Paper = -1;        // index in PaperSizes; -1 the page's own format

  bool TwoSided = false;
  TPrinterDuplexInfo Duplex;
  bool QueueChoosesSides = false;  // nobody was asked
  bool Booklet = false;
  int BookletSize = INT_MAX;  // pages
  bool CutLines = true;       // between booklets on one sheet
};

struct TPrintQuestions {
  virtual ~TPrintQuestions() = default;
  enum TScaling { ScaleDown, AsItIs, GiveUp };
  // The printer can't reach as far as the margins of this section (from 1; 0 when the sheet was chosen) want.
  virtual TScaling AskScaling(int section) { return AsItIs; }
  virtual bool AskTurnPaper(bool secondPass, int sheets) { return true; }
  virtual void TellBookletNeedsPortrait() {}
};

// The date of printing is its callers' (PrintWithDate). False when the user gave up. Raises an exception when the
// printer can't be used or the file can't be written.
bool PrintDocument(TDocView& doc, const TPrintSetup& setup, TPrintQuestions* questions = nullptr);

// --- The order of printing

struct TPrintSide {
  std::vector<int> Cells;  // indices in the list of pages; beyond its end: an empty cell
  bool CutLines = false;
};
struct TPrintPass {
  std::vector<TPrintSide> Sides;
  int Sheets = 0;  // to be put in by hand before it; 0: nothing to ask
};
std::vector<int> ListPages(const TPrintSetup& setup, int pageCount);
std::vector<TPrintPass> PlanPasses(const TPrintSetup& setup, int count, int columns);
std::vector<int> BuildBookletCells(int count, int pagesPerSide, int columns, int bookletSize);
