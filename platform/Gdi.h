// Drawing: device contexts, pens, brushes, fonts, text, regions, bitmaps and metafiles.
//
// A device context draws on a window, a bitmap, a page of a printer or into a metafile, always with the same calls.
// Nothing here needs a window or an application object, except what draws on a window. One thread draws.
//
// Colours are 0x00BBGGRR; pixels of bitmaps of 32 bits are 0x00RRGGBB in memory order blue, green, red, and their
// fourth byte means nothing: mask it before comparing. Rectangles leave out their right and bottom edges, and a line
// leaves out its last point.
#pragma once

#include "platform/Types.h"

// ---------------------------------------------------------------------------------------------------------------------
// Device contexts

// The context of a window's client area, or of the screen for nullptr (for measuring; drawing on it shows nothing).
HDC GetDC(HWND window);
HDC GetWindowDC(HWND window);  // the window with its frame
int ReleaseDC(HWND window, HDC dc);

// A context in memory. It draws nowhere until a bitmap is selected into it.
HDC CreateCompatibleDC(HDC dc);
BOOL DeleteDC(HDC dc);

// Saves all settings, selected objects and the clip region. RestoreDC takes what SaveDC returned, or -1 for the last.
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int saved);

constexpr int HORZSIZE = 4, VERTSIZE = 6;  // millimetres
constexpr int HORZRES = 8, VERTRES = 10;   // pixels
constexpr int BITSPIXEL = 12, PLANES = 14;
constexpr int NUMCOLORS = 24;                    // -1 on true-colour devices
constexpr int LOGPIXELSX = 88, LOGPIXELSY = 90;  // pixels per inch
constexpr int PHYSICALWIDTH = 110, PHYSICALHEIGHT = 111, PHYSICALOFFSETX = 112, PHYSICALOFFSETY = 113;  // of a sheet
constexpr int TECHNOLOGY = 2, DT_RASPRINTER = 2, DT_METAFILE = 5;  // and two of its answers
int GetDeviceCaps(HDC dc, int index);

// Coordinates: device = (logical - window origin) * viewport extent / window extent + viewport origin.
constexpr int MM_TEXT = 1, MM_LOMETRIC = 2, MM_HIMETRIC = 3, MM_LOENGLISH = 4, MM_HIENGLISH = 5, MM_TWIPS = 6,
              MM_ISOTROPIC = 7, MM_ANISOTROPIC = 8;
int SetMapMode(HDC dc, int mode);
BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* old);
BOOL GetViewportOrgEx(HDC dc, POINT* origin);
BOOL OffsetViewportOrgEx(HDC dc, int dx, int dy, POINT* old);
BOOL SetViewportExtEx(HDC dc, int width, int height, SIZE* old);
BOOL SetWindowOrgEx(HDC dc, int x, int y, POINT* old);
BOOL SetWindowExtEx(HDC dc, int width, int height, SIZE* old);
BOOL LPtoDP(HDC dc, POINT* points, int count);

// ---------------------------------------------------------------------------------------------------------------------
// Objects. An object that is selected somewhere must not be deleted; stock objects never are.

constexpr int WHITE_BRUSH = 0, LTGRAY_BRUSH = 1, GRAY_BRUSH = 2, DKGRAY_BRUSH = 3, BLACK_BRUSH = 4, NULL_BRUSH = 5,
              WHITE_PEN = 6, BLACK_PEN = 7, NULL_PEN = 8, OEM_FIXED_FONT = 10, ANSI_FIXED_FONT = 11, ANSI_VAR_FONT = 12,
              SYSTEM_FONT = 13, DEVICE_DEFAULT_FONT = 14, DEFAULT_PALETTE = 15, SYSTEM_FIXED_FONT = 16,
              DEFAULT_GUI_FONT = 17;
HGDIOBJ GetStockObject(int index);

HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);  // the one it replaces
BOOL DeleteObject(HGDIOBJ object);

constexpr UINT OBJ_PEN = 1, OBJ_BRUSH = 2, OBJ_PAL = 5, OBJ_FONT = 6, OBJ_BITMAP = 7;
HGDIOBJ GetCurrentObject(HDC dc, UINT type);

// Writes the LOGPEN, LOGBRUSH, LOGFONTW, BITMAP, DIBSECTION or (palettes) WORD count that describes the object, at most
// `size` bytes. The bytes written, or needed when `data` is nullptr; 0 for what is no object. A BITMAP asked of a DIB
// section has its bits' address.
int GetObjectW(HGDIOBJ object, int size, void* data);

constexpr UINT PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_DASHDOT = 3, PS_DASHDOTDOT = 4, PS_NULL = 5,
               PS_INSIDEFRAME = 6;
struct LOGPEN {
  UINT lopnStyle = PS_SOLID;
  POINT lopnWidth;  // x counts; 0 and 1 are one pixel
  COLORREF lopnColor = 0;
};
HPEN CreatePen(int style, int width, COLORREF color);
HPEN CreatePenIndirect(const LOGPEN* pen);

constexpr UINT BS_SOLID = 0, BS_NULL = 1, BS_HATCHED = 2, BS_PATTERN = 3;
constexpr int HS_HORIZONTAL = 0, HS_VERTICAL = 1, HS_FDIAGONAL = 2, HS_BDIAGONAL = 3, HS_CROSS = 4, HS_DIAGCROSS = 5;
struct LOGBRUSH {
  UINT lbStyle = BS_SOLID;
  COLORREF lbColor = 0;
  uintptr_t lbHatch = 0;  // an HS_ value, or the bitmap of a pattern
};
HBRUSH CreateSolidBrush(COLORREF color);
HBRUSH CreateBrushIndirect(const LOGBRUSH* brush);

constexpr int COLOR_SCROLLBAR = 0, COLOR_BACKGROUND = 1, COLOR_ACTIVECAPTION = 2, COLOR_INACTIVECAPTION = 3,
              COLOR_MENU = 4, COLOR_WINDOW = 5, COLOR_WINDOWFRAME = 6, COLOR_MENUTEXT = 7, COLOR_WINDOWTEXT = 8,
              COLOR_CAPTIONTEXT = 9, COLOR_ACTIVEBORDER = 10, COLOR_INACTIVEBORDER = 11, COLOR_APPWORKSPACE = 12,
              COLOR_HIGHLIGHT = 13, COLOR_HIGHLIGHTTEXT = 14, COLOR_BTNFACE = 15, COLOR_BTNSHADOW = 16,
              COLOR_GRAYTEXT = 17, COLOR_BTNTEXT = 18, COLOR_INACTIVECAPTIONTEXT = 19, COLOR_BTNHIGHLIGHT = 20,
              COLOR_3DDKSHADOW = 21, COLOR_3DLIGHT = 22, COLOR_INFOTEXT = 23, COLOR_INFOBK = 24, COLOR_HOTLIGHT = 26,
              COLOR_GRADIENTACTIVECAPTION = 27, COLOR_GRADIENTINACTIVECAPTION = 28, COLOR_MENUHILIGHT = 29,
              COLOR_MENUBAR = 30;
COLORREF GetSysColor(int index);
HBRUSH GetSysColorBrush(int index);                                        // a stock object; it follows the colour
BOOL SetSysColors(int count, const int* indexes, const COLORREF* colors);  // for this program

// ---------------------------------------------------------------------------------------------------------------------
// Settings of a context

COLORREF SetTextColor(HDC dc, COLORREF color);
COLORREF GetTextColor(HDC dc);
COLORREF SetBkColor(HDC dc, COLORREF color);

constexpr int TRANSPARENT = 1, OPAQUE = 2;
int SetBkMode(HDC dc, int mode);

// How a pen or brush mixes with what is there.
constexpr int R2_BLACK = 1, R2_NOTMERGEPEN = 2, R2_MASKNOTPEN = 3, R2_NOTCOPYPEN = 4, R2_MASKPENNOT = 5, R2_NOT = 6,
              R2_XORPEN = 7, R2_NOTMASKPEN = 8, R2_MASKPEN = 9, R2_NOTXORPEN = 10, R2_NOP = 11, R2_MERGENOTPEN = 12,
              R2_COPYPEN = 13, R2_MERGEPENNOT = 14, R2_MERGEPEN = 15, R2_WHITE = 16;
int SetROP2(HDC dc, int mode);

constexpr int ALTERNATE = 1, WINDING = 2;

// ---------------------------------------------------------------------------------------------------------------------
// Regions and clipping. A region's rectangles never overlap; they are sorted by top, then left.

constexpr int ERROR_REGION = 0, NULLREGION = 1, SIMPLEREGION = 2, COMPLEXREGION = 3;  // what operations return
constexpr int RGN_AND = 1, RGN_OR = 2, RGN_XOR = 3, RGN_DIFF = 4, RGN_COPY = 5;

HRGN CreateRectRgn(int left, int top, int right, int bottom);
HRGN CreateRectRgnIndirect(const RECT* rect);
HRGN CreatePolygonRgn(const POINT* points, int count, int fillMode);
BOOL DeleteObject(HRGN region);
int CombineRgn(HRGN result, HRGN a, HRGN b, int mode);  // RGN_COPY takes a; the result may be one of the two
int OffsetRgn(HRGN region, int dx, int dy);
int GetRgnBox(HRGN region, RECT* box);
BOOL PtInRegion(HRGN region, int x, int y);

constexpr DWORD RDH_RECTANGLES = 1;
struct RGNDATAHEADER {
  DWORD dwSize = sizeof(RGNDATAHEADER), iType = RDH_RECTANGLES, nCount = 0, nRgnSize = 0;
  RECT rcBound;
};
struct RGNDATA {
  RGNDATAHEADER rdh;
  RECT Buffer[1];  // nCount of them
};
DWORD GetRegionData(HRGN region, DWORD size, RGNDATA* data);  // the bytes needed when data is nullptr; 0 if too few

int SelectClipRgn(HDC dc, HRGN region);  // a copy, in device units; nullptr lifts the clipping
int ExtSelectClipRgn(HDC dc, HRGN region, int mode);
int IntersectClipRect(HDC dc, int left, int top, int right, int bottom);
int ExcludeClipRect(HDC dc, int left, int top, int right, int bottom);
int GetClipBox(HDC dc, RECT* box);
BOOL RectVisible(HDC dc, const RECT* rect);

// ---------------------------------------------------------------------------------------------------------------------
// Lines and shapes: outlined with the pen, filled with the brush

BOOL MoveToEx(HDC dc, int x, int y, POINT* old);
BOOL LineTo(HDC dc, int x, int y);
BOOL Polyline(HDC dc, const POINT* points, int count);
BOOL Polygon(HDC dc, const POINT* points, int count);
BOOL PolyPolygon(HDC dc, const POINT* points, const int* counts, int polygons);
BOOL Rectangle(HDC dc, int left, int top, int right, int bottom);
BOOL RoundRect(HDC dc, int left, int top, int right, int bottom, int ellipseWidth, int ellipseHeight);
BOOL Ellipse(HDC dc, int left, int top, int right, int bottom);
COLORREF SetPixel(HDC dc, int x, int y, COLORREF color);
BOOL SetPixelV(HDC dc, int x, int y, COLORREF color);
COLORREF GetPixel(HDC dc, int x, int y);  // CLR_INVALID outside the clip region and on devices that can't be read
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF, CLR_NONE = 0xFFFFFFFF;

int FillRect(HDC dc, const RECT* rect, HBRUSH brush);   // also a COLOR_ value + 1 cast to a brush
int FrameRect(HDC dc, const RECT* rect, HBRUSH brush);  // one pixel wide, inside the rectangle
BOOL InvertRect(HDC dc, const RECT* rect);
BOOL DrawFocusRect(HDC dc, const RECT* rect);  // dots; drawn twice it vanishes

// ---------------------------------------------------------------------------------------------------------------------
// Bitmaps. A device bitmap has 32 bits a pixel, or one (monochrome); a DIB section has what its header says.

struct BITMAP {
  LONG bmType = 0, bmWidth = 0, bmHeight = 0, bmWidthBytes = 0;
  WORD bmPlanes = 0, bmBitsPixel = 0;
  void* bmBits = nullptr;  // of a DIB section
};
struct RGBQUAD {
  BYTE rgbBlue = 0, rgbGreen = 0, rgbRed = 0, rgbReserved = 0;
  bool operator==(const RGBQUAD&) const = default;
};
constexpr DWORD BI_RGB = 0, BI_RLE8 = 1, BI_RLE4 = 2, BI_BITFIELDS = 3, BI_JPEG = 4, BI_PNG = 5;
struct BITMAPINFOHEADER {
  DWORD biSize = 40;
  LONG biWidth = 0, biHeight = 0;  // a negative height: the top row comes first
  WORD biPlanes = 1, biBitCount = 0;
  DWORD biCompression = BI_RGB, biSizeImage = 0;
  LONG biXPelsPerMeter = 0, biYPelsPerMeter = 0;
  DWORD biClrUsed = 0, biClrImportant = 0;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);
// A header is followed in memory by three masks (BI_BITFIELDS) or by its colours.
struct BITMAPINFO {
  BITMAPINFOHEADER bmiHeader;
  RGBQUAD bmiColors[1];
};
struct DIBSECTION {
  BITMAP dsBm;
  BITMAPINFOHEADER dsBmih;
  DWORD dsBitfields[3] = {};
  void* dshSection = nullptr;
  DWORD dsOffset = 0;
};

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits);  // rows of whole words
HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);  // monochrome on a context with a monochrome bitmap

constexpr UINT DIB_RGB_COLORS = 0, DIB_PAL_COLORS = 1;
// Pixels that the caller reads and writes directly, after GdiFlush. Rows are whole 32-bit units, zero at first.
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, UINT usage, void** bits);
// A device bitmap made from pixels of any usual layout, RLE included.
constexpr DWORD CBM_INIT = 4;
HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD init, const void* bits, const BITMAPINFO* info,
                       UINT usage);
// Rows as the header asks for them (bits per pixel, height's sign); only the header is filled in when bits is nullptr.
int GetDIBits(HDC dc, HBITMAP bitmap, UINT start, UINT lines, void* bits, BITMAPINFO* info, UINT usage);
int SetDIBits(HDC dc, HBITMAP bitmap, UINT start, UINT lines, const void* bits, const BITMAPINFO* info, UINT usage);
UINT SetDIBColorTable(HDC dc, UINT start, UINT count, const RGBQUAD* colors);
BOOL GdiFlush();  // what was drawn has reached the pixels

constexpr DWORD SRCCOPY = 0x00CC0020, SRCPAINT = 0x00EE0086, SRCAND = 0x008800C6, SRCINVERT = 0x00660046,
                SRCERASE = 0x00440328, NOTSRCCOPY = 0x00330008, NOTSRCERASE = 0x001100A6, MERGECOPY = 0x00C000CA,
                MERGEPAINT = 0x00BB0226, PATCOPY = 0x00F00021, PATPAINT = 0x00FB0A09, PATINVERT = 0x005A0049,
                DSTINVERT = 0x00550009, BLACKNESS = 0x00000042, WHITENESS = 0x00FF0062;
// Any of the 256 raster operations works. From a monochrome bitmap to a colour one, 0 becomes the destination's text
// colour and 1 its background colour; to a monochrome one, pixels of the source's background colour become 1.
BOOL BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation);
BOOL StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, DWORD operation);
BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation);
// The operation for pixels where the mask is 1 (foreground) and where it is 0 (background).
constexpr DWORD MAKEROP4(DWORD foreground, DWORD background) {
  return ((background << 8) & 0xFF000000) | (foreground & 0x00FFFFFF);
}
BOOL MaskBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, HBITMAP mask, int maskX,
             int maskY, DWORD operation);

constexpr int BLACKONWHITE = 1, COLORONCOLOR = 3, HALFTONE = 4;  // HALFTONE averages pixels
int SetStretchBltMode(HDC dc, int mode);

// Puts a picture with transparency on any device. With AC_SRC_ALPHA the source is a bitmap of 32 bits whose fourth
// bytes are the opacity, and whose colours are already multiplied by it.
constexpr BYTE AC_SRC_OVER = 0, AC_SRC_ALPHA = 1;
struct BLENDFUNCTION {
  BYTE BlendOp = AC_SRC_OVER, BlendFlags = 0, SourceConstantAlpha = 255, AlphaFormat = AC_SRC_ALPHA;
};
BOOL AlphaBlend(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend);

// ---------------------------------------------------------------------------------------------------------------------
// Palettes. Devices have true colours; a palette only carries colours from picture to picture.

struct PALETTEENTRY {
  BYTE peRed = 0, peGreen = 0, peBlue = 0, peFlags = 0;
  bool operator==(const PALETTEENTRY&) const = default;
};
struct LOGPALETTE {
  WORD palVersion = 0x300, palNumEntries = 0;
  PALETTEENTRY palPalEntry[1];  // palNumEntries of them
};
HPALETTE CreatePalette(const LOGPALETTE* palette);
HPALETTE SelectPalette(HDC dc, HPALETTE palette, BOOL background);

// ---------------------------------------------------------------------------------------------------------------------
// Icons

struct ICONINFO {
  BOOL fIcon = 1;  // 0: a cursor, with a hot spot
  DWORD xHotspot = 0, yHotspot = 0;
  HBITMAP hbmMask = nullptr;   // monochrome; 1 leaves the background
  HBITMAP hbmColor = nullptr;  // with 32 bits and any fourth byte other than 0, these bytes are the opacity
};
HICON CreateIconIndirect(const ICONINFO* info);  // copies the bitmaps
BOOL DestroyIcon(HICON icon);
constexpr UINT DI_MASK = 1, DI_IMAGE = 2, DI_NORMAL = 3;
BOOL DrawIconEx(HDC dc, int x, int y, HICON icon, int width, int height, UINT step, HBRUSH flickerFree, UINT flags);

// ---------------------------------------------------------------------------------------------------------------------
// Fonts

constexpr BYTE ANSI_CHARSET = 0, DEFAULT_CHARSET = 1, SYMBOL_CHARSET = 2, SHIFTJIS_CHARSET = 128, HANGUL_CHARSET = 129,
               JOHAB_CHARSET = 130, GB2312_CHARSET = 134, CHINESEBIG5_CHARSET = 136, GREEK_CHARSET = 161,
               TURKISH_CHARSET = 162, VIETNAMESE_CHARSET = 163, HEBREW_CHARSET = 177, ARABIC_CHARSET = 178,
               BALTIC_CHARSET = 186, RUSSIAN_CHARSET = 204, THAI_CHARSET = 222, EASTEUROPE_CHARSET = 238,
               OEM_CHARSET = 255;
constexpr int FW_DONTCARE = 0, FW_NORMAL = 400, FW_SEMIBOLD = 600, FW_BOLD = 700;
constexpr BYTE DEFAULT_QUALITY = 0, DRAFT_QUALITY = 1, PROOF_QUALITY = 2,  // as the desktop is set
    NONANTIALIASED_QUALITY = 3, ANTIALIASED_QUALITY = 4, CLEARTYPE_QUALITY = 5, CLEARTYPE_NATURAL_QUALITY = 6;
constexpr BYTE FIXED_PITCH = 1, VARIABLE_PITCH = 2, FF_DONTCARE = 0, FF_ROMAN = 0x10, FF_SWISS = 0x20, FF_MODERN = 0x30;
constexpr int LF_FACESIZE = 32, LF_FULLFACESIZE = 64;

struct LOGFONTW {
  LONG lfHeight = 0;                         // < 0: size of the em; > 0: ascent and descent together; 0: a default size
  LONG lfWidth = 0;                          // average width; stretches horizontally only; 0: as designed
  LONG lfEscapement = 0, lfOrientation = 0;  // tenths of a degree, counter-clockwise
  LONG lfWeight = FW_DONTCARE;
  BYTE lfItalic = 0, lfUnderline = 0, lfStrikeOut = 0, lfCharSet = DEFAULT_CHARSET, lfOutPrecision = 0,
       lfClipPrecision = 0, lfQuality = DEFAULT_QUALITY, lfPitchAndFamily = 0;
  WCHAR lfFaceName[LF_FACESIZE] = {};
};
static_assert(sizeof(LOGFONTW) == 92);
// A family that isn't installed is replaced by one with the same widths if there is one, else by a near relative.
HFONT CreateFontIndirectW(const LOGFONTW* font);

constexpr BYTE TMPF_FIXED_PITCH = 1, TMPF_VECTOR = 2, TMPF_TRUETYPE = 4;  // 1 set: widths vary
struct TEXTMETRICW {
  LONG tmHeight = 0, tmAscent = 0, tmDescent = 0, tmInternalLeading = 0, tmExternalLeading = 0, tmAveCharWidth = 0,
       tmMaxCharWidth = 0, tmWeight = 0, tmOverhang = 0, tmDigitizedAspectX = 0, tmDigitizedAspectY = 0;
  WCHAR tmFirstChar = 0, tmLastChar = 0, tmDefaultChar = 0, tmBreakChar = 0;
  BYTE tmItalic = 0, tmUnderlined = 0, tmStruckOut = 0, tmPitchAndFamily = 0, tmCharSet = 0;
};
BOOL GetTextMetricsW(HDC dc, TEXTMETRICW* metrics);

struct PANOSE {
  BYTE bFamilyType = 0, bSerifStyle = 0, bWeight = 0, bProportion = 0, bContrast = 0, bStrokeVariation = 0,
       bArmStyle = 0, bLetterform = 0, bMidline = 0, bXHeight = 0;
};
struct OUTLINETEXTMETRICW {
  UINT otmSize = 0;
  TEXTMETRICW otmTextMetrics;
  BYTE otmFiller = 0;
  PANOSE otmPanoseNumber;
  UINT otmfsSelection = 0, otmfsType = 0;
  int otmsCharSlopeRise = 0, otmsCharSlopeRun = 0, otmItalicAngle = 0;
  UINT otmEMSquare = 0;
  int otmAscent = 0, otmDescent = 0;  // the descent is negative
  UINT otmLineGap = 0, otmsCapEmHeight = 0, otmsXHeight = 0;
  RECT otmrcFontBox;
  int otmMacAscent = 0, otmMacDescent = 0;  // the descent is negative
  UINT otmMacLineGap = 0, otmusMinimumPPEM = 0;
  POINT otmptSubscriptSize, otmptSubscriptOffset, otmptSuperscriptSize, otmptSuperscriptOffset;
  UINT otmsStrikeoutSize = 0;
  int otmsStrikeoutPosition = 0, otmsUnderscoreSize = 0, otmsUnderscorePosition = 0;
};
UINT GetOutlineTextMetricsW(HDC dc, UINT size, OUTLINETEXTMETRICW* metrics);  // the names that may follow are left out

// A table of the font file ("cmap" as it stands in memory: MAKEFONTTAG('c','m','a','p')), or the whole file for tag 0.
constexpr DWORD GDI_ERROR = 0xFFFFFFFF;
constexpr DWORD MAKEFONTTAG(char a, char b, char c, char d) {
  return static_cast<DWORD>(static_cast<BYTE>(a)) | static_cast<DWORD>(static_cast<BYTE>(b)) << 8 |
         static_cast<DWORD>(static_cast<BYTE>(c)) << 16 | static_cast<DWORD>(static_cast<BYTE>(d)) << 24;
}
DWORD GetFontData(HDC dc, DWORD table, DWORD offset, void* buffer, DWORD size);  // the size when buffer is nullptr

struct KERNINGPAIR {
  WORD wFirst = 0, wSecond = 0;
  int iKernAmount = 0;  // logical units
};
DWORD GetKerningPairsW(HDC dc, DWORD count, KERNINGPAIR* pairs);  // sorted; the number when pairs is nullptr

struct ENUMLOGFONTEXW {
  LOGFONTW elfLogFont;
  WCHAR elfFullName[LF_FULLFACESIZE] = {}, elfStyle[LF_FACESIZE] = {}, elfScript[LF_FACESIZE] = {};
};
constexpr DWORD RASTER_FONTTYPE = 1, TRUETYPE_FONTTYPE = 4;
using FONTENUMPROCW = int (*)(const LOGFONTW* font, const TEXTMETRICW* metrics, DWORD type, LPARAM param);
// Without a face name: one face of each family and character set; with one: all faces of the family. The callback gets
// an ENUMLOGFONTEXW and stops with 0.
int EnumFontFamiliesExW(HDC dc, const LOGFONTW* font, FONTENUMPROCW callback, LPARAM param, DWORD flags);

int AddFontResourceW(const WCHAR* file);  // for this program only; the number of faces, 0 when it can't be read
BOOL RemoveFontResourceW(const WCHAR* file);

// Character sets, code pages and what a font covers.
struct FONTSIGNATURE {
  DWORD fsUsb[4] = {}, fsCsb[2] = {};
};
struct CHARSETINFO {
  UINT ciCharset = 0, ciACP = 0;
  FONTSIGNATURE fs;
};
constexpr DWORD TCI_SRCCHARSET = 1, TCI_SRCCODEPAGE = 2;
BOOL TranslateCharsetInfo(DWORD charsetOrCodePage, CHARSETINFO* info, DWORD flags);

// ---------------------------------------------------------------------------------------------------------------------
// Text. A character that the font lacks is measured and drawn with a font that has it. The two units of a pair beyond
// U+FFFF are one glyph, as wide as both advances together. Advances are design units, scaled and rounded.

constexpr UINT TA_LEFT = 0, TA_RIGHT = 2, TA_CENTER = 6, TA_TOP = 0, TA_BOTTOM = 8, TA_BASELINE = 24, TA_UPDATECP = 1;
UINT SetTextAlign(HDC dc, UINT align);

BOOL TextOutW(HDC dc, int x, int y, const WCHAR* text, int length);
constexpr UINT ETO_OPAQUE = 2, ETO_CLIPPED = 4, ETO_GLYPH_INDEX = 0x10;
// With `advances`, one for each unit: the distance from its origin to the next one's.
BOOL ExtTextOutW(HDC dc, int x, int y, UINT options, const RECT* rect, const WCHAR* text, UINT length,
                 const int* advances);

BOOL GetTextExtentPoint32W(HDC dc, const WCHAR* text, int length, SIZE* size);
// How many units fit into maxExtent, and the extent after each unit.
BOOL GetTextExtentExPointW(HDC dc, const WCHAR* text, int length, int maxExtent, int* fit, int* extents, SIZE* size);

struct ABC {
  int abcA = 0;   // space before the ink
  UINT abcB = 0;  // the ink
  int abcC = 0;   // space after it; the sum of all three is the advance
};
BOOL GetCharABCWidthsW(HDC dc, UINT first, UINT last, ABC* widths);  // code points, also beyond U+FFFF

// The glyph of each unit in the selected face itself, 0xFFFF (or 0, without the flag) where it has none; a pair has its
// glyph at the first unit and 0xFFFF at the second.
constexpr DWORD GGI_MARK_NONEXISTING_GLYPHS = 1;
DWORD GetGlyphIndicesW(HDC dc, const WCHAR* text, int count, WORD* glyphs, DWORD flags);

constexpr UINT DT_LEFT = 0, DT_CENTER = 1, DT_RIGHT = 2, DT_VCENTER = 4, DT_BOTTOM = 8, DT_WORDBREAK = 0x10,
               DT_SINGLELINE = 0x20, DT_EXPANDTABS = 0x40, DT_TABSTOP = 0x80, DT_NOCLIP = 0x100,
               DT_EXTERNALLEADING = 0x200, DT_CALCRECT = 0x400, DT_NOPREFIX = 0x800, DT_EDITCONTROL = 0x2000,
               DT_PATH_ELLIPSIS = 0x4000, DT_END_ELLIPSIS = 0x8000, DT_WORD_ELLIPSIS = 0x40000,
               DT_HIDEPREFIX = 0x100000, DT_PREFIXONLY = 0x200000;
int DrawTextW(HDC dc, const WCHAR* text, int length, RECT* rect, UINT format);  // the height of the text

// ---------------------------------------------------------------------------------------------------------------------
// Metafiles: drawings kept as records

// Frames are in 0.01 mm. The handle of a recording context is the metafile's own; CloseEnhMetaFile ends it.
HDC CreateEnhMetaFileW(HDC reference, const WCHAR* file, const RECT* frame, const WCHAR* description);
HENHMETAFILE CloseEnhMetaFile(HDC dc);
HENHMETAFILE CopyEnhMetaFileW(HENHMETAFILE metafile, const WCHAR* file);
BOOL DeleteEnhMetaFile(HENHMETAFILE metafile);
// Draws the picture into the rectangle, its right and bottom edges included.
BOOL PlayEnhMetaFile(HDC dc, HENHMETAFILE metafile, const RECT* rect);

struct ENHMETAHEADER {
  DWORD iType = 1, nSize = 0;
  RECT rclBounds, rclFrame;  // reference pixels; 0.01 mm
  DWORD dSignature = 0x464D4520, nVersion = 0x10000, nBytes = 0, nRecords = 0;
  WORD nHandles = 0, sReserved = 0;
  DWORD nDescription = 0, offDescription = 0, nPalEntries = 0;
  SIZE szlDevice, szlMillimeters;  // of the reference device
  DWORD cbPixelFormat = 0, offPixelFormat = 0, bOpenGL = 0;
  SIZE szlMicrometers;
};
static_assert(sizeof(ENHMETAHEADER) == 108);
UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header);
UINT GetEnhMetaFilePaletteEntries(HENHMETAFILE metafile, UINT count, PALETTEENTRY* entries);

UINT GetEnhMetaFileBits(HENHMETAFILE metafile, UINT size, BYTE* bits);  // the size when bits is nullptr
HENHMETAFILE SetEnhMetaFileBits(UINT size, const BYTE* bits);           // nullptr when they are no metafile

// The old 16-bit format, without the placeable header.
struct METAFILEPICT {
  LONG mm = MM_ANISOTROPIC, xExt = 0, yExt = 0;  // extents in 0.01 mm
  void* hMF = nullptr;
};
UINT GetWinMetaFileBits(HENHMETAFILE metafile, UINT size, BYTE* bits, int mapMode, HDC reference);
HENHMETAFILE SetWinMetaFileBits(UINT size, const BYTE* bits, HDC reference, const METAFILEPICT* picture);
