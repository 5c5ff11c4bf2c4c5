// The paper in a printer, and the borders that it can't print on. Lengths are twips.
#pragma once

#include <string>
#include <vector>

#include "document/model/Sections.h"
#include "document/printing/DuplexInfo.h"
#include "platform/Printing.h"

class TPrinterPaper {
 public:
  TPrinterPaper(HDC dc, std::u16string printer, const DEVMODEW& mode);
  std::optional<TBinding> Binding;  // when the printer is to turn the sheets

  // Asks for a sheet of this size, or else for the smallest of the printer's own that holds it. Between pages only.
  void Use(int32_t width, int32_t height, bool landscape);

  int32_t Width = 0, Height = 0;  // as asked for
  bool Landscape = false;
  RECT MinMargins{};  // left, top, right, bottom: the widths of the borders

 private:
  SIZE FindNearest(SIZE size, bool& exact) const;  // tenths of a millimetre, portrait
  const HDC dc_;
  const std::u16string printer_;
  DEVMODEW mode_;
  std::vector<POINT> papers_;  // that the printer lists, the same way
};

RECT GetMinMargins(HDC printer);
// The least margins of the default printer for a page; nothing when there is no such printer.
RECT GetMinMargins(const TPageSetup& setup);
void ForgetDefaultPrinter();  // the next question looks for it again
