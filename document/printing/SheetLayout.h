// Places pages on the sheets of a printer: one or several a side, scaled to their cells, turned where that fits better.
#pragma once

#include "document/printing/PrintJob.h"
#include "document/printing/PrinterPaper.h"

class TSheetLayout {
 public:
  TSheetLayout(TDocView& doc, const TPrintSetup& setup, HDC dc, const std::vector<int>& pages);

  bool Plan(TPrintQuestions& questions);  // false when the user gave up
  int GetColumns() const { return columns_; }
  void PreparePaper(int page);  // before a side is started
  void PrintPage(int page, int cell);
  void DrawCutLines();

 private:
  struct TCell {  // a page in its cell, turned if need be; twips
    double Width, Height, Scale;
  };
  const TPageSetup& SetupOf(int page) const;
  bool IsTurned(const TPageSetup& setup) const;
  TCell FitPage(const TPageSetup& setup) const;
  void ChooseGrid();
  double FitMargins(int page) const;
  RECT GetSheetRect() const;
  void SetResolution(double scale);

  TDocView& doc_;
  const TPrintSetup& setup_;
  const HDC dc_;
  const std::vector<int>& pages_;
  TPrinterPaper paper_;
  int columns_ = 1, rows_ = 1;
  int32_t sheetWidth_ = 0, sheetHeight_ = 0;  // for several pages a side
  bool sheetLandscape_ = false, allLandscape_ = true;
  double extraScale_ = 1;  // so that the margins can be printed
};
