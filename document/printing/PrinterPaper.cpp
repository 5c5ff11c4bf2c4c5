/*
 * Chooses the sheet a printer is asked for and measures the margins it can't print on.
 * TPrinterPaper fetches the printer's paper sizes once; Use then sets a page's format on the
 * context, checks what the printer made of it and falls back to the nearest listed sheet. The
 * margins for a page setup come from the default printer and are remembered by format. Paper sizes
 * are in tenths of a millimetre, pages and margins in twips.
 */
#include "document/printing/PrinterPaper.h"

#include <algorithm>

#include "platform/Gdi.h"

namespace {

constexpr int32_t OneMillimetre = 10;

// An inch is 1440 twips or 254 tenths of a millimetre, hence 127 / 720.
int32_t ToTenths(int32_t twips) { return MulDiv(twips, 127, 720); }
int32_t ToTwips(int32_t tenths) { return MulDiv(tenths, 720, 127); }

// Paper is given upright; the orientation is said beside it.
void SetPaper(DEVMODEW& mode, SIZE size, bool landscape) {
  // A paper given by number or form name could contradict the width and length, so both marks are
  // cleared.
  mode.dmFields &= ~DWORD{DM_PAPERSIZE | DM_FORMNAME};
  mode.dmFields |= DM_ORIENTATION | DM_PAPERWIDTH | DM_PAPERLENGTH;
  mode.dmOrientation = landscape ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT;
  mode.dmPaperWidth = static_cast<short>(size.cx);
  mode.dmPaperLength = static_cast<short>(size.cy);
}

bool defaultPrinterKnown = false;

}  // namespace

RECT GetMinMargins(HDC dc) {
  const auto twips = [dc](int dots, int resolution) {
    return MulDiv(dots, 1440, std::max(1, GetDeviceCaps(dc, resolution)));
  };
  const int left = GetDeviceCaps(dc, PHYSICALOFFSETX), top = GetDeviceCaps(dc, PHYSICALOFFSETY);
  // What remains beside the left offset and the printable dots: 4960 - 100 - 4760 = 100 dots,
  // which at 600 dpi are 240 twips.
  const int right = GetDeviceCaps(dc, PHYSICALWIDTH) - left - GetDeviceCaps(dc, HORZRES);
  const int bottom = GetDeviceCaps(dc, PHYSICALHEIGHT) - top - GetDeviceCaps(dc, VERTRES);
  return {twips(left, LOGPIXELSX), twips(top, LOGPIXELSY), twips(std::max(0, right), LOGPIXELSX),
          twips(std::max(0, bottom), LOGPIXELSY)};
}

void ForgetDefaultPrinter() { defaultPrinterKnown = false; }

RECT GetMinMargins(const TPageSetup& setup) {
  struct TKnown {
    int32_t Width, Height, Landscape;
    RECT Margins;
  };
  static std::u16string printer;
  static std::vector<TKnown> known;  // of that printer: asking it takes a while
  WCHAR name[256];
  DWORD length = 256;
  // The flag is set even when the question fails, so the system is asked again only after
  // ForgetDefaultPrinter. Known margins are dropped only when the name has changed.
  if (!std::exchange(defaultPrinterKnown, true) && GetDefaultPrinterW(name, &length) && printer != name) {
    printer = name;
    known.clear();
  }
  for (const TKnown& entry : known) {
    if (entry.Width == setup.Width && entry.Height == setup.Height && entry.Landscape == setup.Landscape) {
      return entry.Margins;
    }
  }
  DEVMODEW mode;
  const auto [low, high] = std::minmax(setup.Width, setup.Height);
  SetPaper(mode, {ToTenths(low), ToTenths(high)}, setup.Landscape == 1);
  RECT margins{};
  if (const HDC dc = CreateDCW(nullptr, printer.c_str(), nullptr, &mode)) {
    margins = GetMinMargins(dc);
    DeleteDC(dc);
  }
  // Zero margins are remembered too when no context could be made, so that isn't tried again at
  // each call.
  known.push_back({setup.Width, setup.Height, setup.Landscape, margins});
  return margins;
}

TPrinterPaper::TPrinterPaper(HDC dc, std::u16string printer, const DEVMODEW& mode)
    : dc_(dc), printer_(std::move(printer)), mode_(mode) {
  if (PrintsToFile(printer_)) return;  // its pages have any size
  const int count = DeviceCapabilitiesW(printer_.c_str(), nullptr, DC_PAPERSIZE, nullptr, nullptr);
  if (count <= 0) return;
  papers_.resize(static_cast<size_t>(count));
  DeviceCapabilitiesW(printer_.c_str(), nullptr, DC_PAPERSIZE, reinterpret_cast<WCHAR*>(papers_.data()), nullptr);
}

SIZE TPrinterPaper::FindNearest(SIZE size, bool& exact) const {
  exact = false;
  const POINT* best = nullptr;
  for (const POINT& paper : papers_) {
    // A sheet may be up to a millimetre too small. Of those that fit, the smallest sum of sides
    // wins: for 2000 by 2800, A4 (5070) comes before A3 (7170).
    if (paper.x < size.cx - OneMillimetre || paper.y < size.cy - OneMillimetre) continue;
    if (best && paper.x + paper.y >= best->x + best->y) continue;
    best = &paper;
    exact |= std::abs(paper.x - size.cx) <= OneMillimetre && std::abs(paper.y - size.cy) <= OneMillimetre;
  }
  return best ? SIZE{best->x, best->y} : size;
}

void TPrinterPaper::Use(int32_t width, int32_t height, bool landscape) {
  if (width == Width && height == Height && landscape == Landscape) return;
  Width = width;
  Height = height;
  Landscape = landscape;
  const auto [low, high] = std::minmax(width, height);
  const SIZE own{ToTenths(low), ToTenths(high)};
  bool exact;
  const SIZE nearest = FindNearest(own, exact);
  // DMDUP_VERTICAL turns at the long edge, as an upright book and a landscape tablet need; the
  // other two pairs turn at the short one.
  if (Binding) mode_.dmDuplex = (*Binding == bnTablet) == landscape ? DMDUP_VERTICAL : DMDUP_HORIZONTAL;
  SetPaper(mode_, exact ? nearest : own, landscape);
  ResetDCW(dc_, &mode_);
  // A printer that only knows its own sheets has kept the one it had.
  const auto isNear = [&](int size, int resolution, int32_t wanted) {
    return std::abs(MulDiv(GetDeviceCaps(dc_, size), 1440, GetDeviceCaps(dc_, resolution)) - wanted) <
           ToTwips(OneMillimetre);
  };
  const int32_t across = landscape ? high : low, down = landscape ? low : high;
  // The tolerance is 57 twips. When no listed sheet is large enough, nearest equals own and the
  // same size is asked for again.
  if (!isNear(PHYSICALWIDTH, LOGPIXELSX, across) || !isNear(PHYSICALHEIGHT, LOGPIXELSY, down)) {
    SetPaper(mode_, nearest, landscape);
    ResetDCW(dc_, &mode_);
  }
  MinMargins = GetMinMargins(dc_);
}
