// Printers, their paper, and device contexts that print.
//
// The printer PdfFilePrinter is always there; it writes the file that StartDocW names. A printer whose name is a path
// ending in ".pdf" writes that file. The others are the queues of CUPS. Pages hold real text, with the used parts of
// the fonts inside.
//
//   HDC dc = CreateDCW(nullptr, u"/tmp/letter.pdf", nullptr, nullptr);
//   DOCINFOW info{.lpszDocName = u"Letter"};
//   if (StartDocW(dc, &info) > 0) { StartPage(dc); ...; EndPage(dc); EndDoc(dc); }
//   DeleteDC(dc);
#pragma once

#include "platform/Gdi.h"

// No queue has a blank in its name. "PDF" means the same where no queue is called so.
inline constexpr const WCHAR* PdfFilePrinter = u"Fichier PDF";
bool PrintsToFile(std::u16string_view printer);

using HPRINTER = struct HPRINTER_*;

constexpr DWORD DM_ORIENTATION = 1, DM_PAPERSIZE = 2, DM_PAPERLENGTH = 4, DM_PAPERWIDTH = 8, DM_COPIES = 0x100,
                DM_PRINTQUALITY = 0x400, DM_COLOR = 0x800, DM_DUPLEX = 0x1000, DM_YRESOLUTION = 0x2000,
                DM_COLLATE = 0x8000, DM_FORMNAME = 0x10000;  // dmFields
constexpr short DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2;
constexpr short DMDUP_SIMPLEX = 1, DMDUP_VERTICAL = 2, DMDUP_HORIZONTAL = 3;  // one side, long edge, short edge
// With none of these the queue prints as it is set to.
constexpr short DMCOLOR_MONOCHROME = 1, DMCOLOR_COLOR = 2, DMCOLLATE_FALSE = 0, DMCOLLATE_TRUE = 1;
constexpr short DMPAPER_LETTER = 1, DMPAPER_LEGAL = 5, DMPAPER_A3 = 8, DMPAPER_A4 = 9, DMPAPER_A5 = 11,
                DMPAPER_USER = 256;

// How a job is to be printed. dmFields tells which of the others count.
struct DEVMODEW {
  WCHAR dmDeviceName[32] = {};
  WORD dmSpecVersion = 0x401, dmDriverVersion = 0, dmSize = sizeof(DEVMODEW), dmDriverExtra = 0;
  DWORD dmFields = 0;
  short dmOrientation = 0, dmPaperSize = 0, dmPaperLength = 0, dmPaperWidth = 0;  // 0.1 mm
  short dmScale = 0, dmCopies = 0, dmDefaultSource = 0, dmPrintQuality = 0, dmColor = 0, dmDuplex = 0,
        dmYResolution = 0, dmTTOption = 0, dmCollate = 0;
  WCHAR dmFormName[32] = {};
  WORD dmLogPixels = 0;
  DWORD dmBitsPerPel = 0, dmPelsWidth = 0, dmPelsHeight = 0, dmDisplayFlags = 0, dmDisplayFrequency = 0,
        dmICMMethod = 0, dmICMIntent = 0, dmMediaType = 0, dmDitherType = 0, dmReserved1 = 0, dmReserved2 = 0,
        dmPanningWidth = 0, dmPanningHeight = 0;
};
static_assert(sizeof(DEVMODEW) == 220);

// ---------------------------------------------------------------------------------------------------------------------
// Printing a document. Sizes and offsets of the sheet: GetDeviceCaps. Nothing is drawn outside StartPage and EndPage.

HDC CreateDCW(const WCHAR* driver, const WCHAR* device, const WCHAR* port,
              const DEVMODEW* mode);         // device: the printer
HDC ResetDCW(HDC dc, const DEVMODEW* mode);  // between pages: another paper, orientation or side

struct DOCINFOW {
  int cbSize = sizeof(DOCINFOW);
  const WCHAR* lpszDocName = nullptr;
  const WCHAR* lpszOutput = nullptr;  // a PDF file to write instead of printing
  const WCHAR* lpszDatatype = nullptr;
  DWORD fwType = 0;
  const WCHAR* lpszTitle = nullptr;  // that a PDF file shows; without one it shows the document's name
};
constexpr DWORD DI_KEEP_ORDER = 1;            // fwType: the pages come out in this order, whatever the queue is set to
int StartDocW(HDC dc, const DOCINFOW* info);  // > 0, or SP_ERROR: all four
// Asks the user where PdfFilePrinter is to write (StartDocW calls it when told no file); an empty answer gives up.
// Without it the file goes to the user's documents, named after the document.
extern std::u16string (*ChoosePdfFile)(std::u16string_view title);
int StartPage(HDC dc);
int EndPage(HDC dc);
int EndDoc(HDC dc);    // the file is complete, or the jobs handed over: one for each change of paper
int AbortDoc(HDC dc);  // nothing is left of it
constexpr int SP_ERROR = -1;
// Until RestoreDC, what is drawn lies a quarter turn counter-clockwise, from the origin that is now at this place.
void TurnDrawing(HDC dc, int x, int y);
// Pages take a photograph as its file has it, where that isn't finer than paper can show. False when `dc` is no page,
// or the file can't be read: then its pixels have to be drawn.
bool PrintJpeg(HDC dc, const RECT& rect, std::string_view file);

// ---------------------------------------------------------------------------------------------------------------------
// Printers. Functions that fill a buffer tell the bytes needed and fail when it is too small.

struct PRINTER_INFO_2W {
  WCHAR *pServerName = nullptr, *pPrinterName = nullptr, *pShareName = nullptr, *pPortName = nullptr,
        *pDriverName = nullptr, *pComment = nullptr, *pLocation = nullptr;
  DEVMODEW* pDevMode = nullptr;
  DWORD Attributes = 0, Status = 0, cJobs = 0;
};
constexpr DWORD PRINTER_ENUM_LOCAL = 2, PRINTER_ENUM_CONNECTIONS = 4, PRINTER_ATTRIBUTE_DEFAULT = 4;
constexpr DWORD PRINTER_STATUS_ERROR = 2, PRINTER_STATUS_PRINTING = 0x400;  // 0: ready
BOOL EnumPrintersW(DWORD flags, const WCHAR* name, DWORD level, BYTE* buffer, DWORD size, DWORD* needed,
                   DWORD* count);                     // level 2
BOOL GetDefaultPrinterW(WCHAR* name, DWORD* length);  // units with the final zero

BOOL OpenPrinterW(const WCHAR* name, HPRINTER* printer, void* defaults);
BOOL ClosePrinter(HPRINTER printer);

// Without a mode: the size of the printer's device mode. With DM_OUT_BUFFER: the printer's settings, changed by what
// `input` asks for (DM_IN_BUFFER) as far as the printer can. It shows no dialog.
constexpr DWORD DM_OUT_BUFFER = 2, DM_IN_BUFFER = 8;
LONG DocumentPropertiesW(HWND owner, HPRINTER printer, const WCHAR* device, DEVMODEW* output, const DEVMODEW* input,
                         DWORD mode);

constexpr WORD DC_FIELDS = 1, DC_PAPERS = 2, DC_PAPERSIZE = 3, DC_DUPLEX = 7, DC_COPIES = 18, DC_PAPERNAMES = 16,
               DC_COLLATE = 22, DC_COLORDEVICE = 32;
// The count, or the answer itself; `output` takes WORDs (DC_PAPERS), POINTs in 0.1 mm (DC_PAPERSIZE) or names of 64
// units (DC_PAPERNAMES) when it isn't nullptr. -1 for what it can't tell.
int DeviceCapabilitiesW(const WCHAR* device, const WCHAR* port, WORD capability, WCHAR* output, const DEVMODEW* mode);

// Paper forms, in 0.001 mm. Added forms live as long as the program.
constexpr DWORD FORM_USER = 0;
struct FORM_INFO_1W {
  DWORD Flags = FORM_USER;
  const WCHAR* pName = nullptr;
  SIZE Size;
  RECT ImageableArea;
};
BOOL AddFormW(HPRINTER printer, DWORD level, const BYTE* form);
BOOL DeleteFormW(HPRINTER printer, const WCHAR* name);
