// The clipboard, in formats that other programs on the desktop understand.
// A format is a number. The standard ones and the well-known registered names travel as MIME types: "Rich Text Format"
// as text/rtf, "HTML Format" as text/html, "PNG" as image/png; any other registered name is understood by this program
// only. Data are always bytes:
//   CF_UNICODETEXT   UTF-16, lines ended by CR LF, without a final zero
//   CF_BITMAP, CF_DIB   a device-independent bitmap: BITMAPINFOHEADER, colours, rows
//   CF_ENHMETAFILE   the metafile's bits
//   CF_HDROP         paths in UTF-8, each followed by a zero
//   CF_LOCALE        four bytes, the locale id
//   "HTML Format"    UTF-8 with its header of offsets, in both directions
#pragma once

#include <string>
#include <vector>

#include "platform/Types.h"

constexpr UINT CF_BITMAP = 2, CF_DIB = 8, CF_UNICODETEXT = 13, CF_ENHMETAFILE = 14;
constexpr UINT CF_HDROP = 15, CF_LOCALE = 16;

UINT RegisterClipboardFormatW(const WCHAR* name);
std::u16string GetClipboardFormatNameW(UINT format);

// Data offered in several formats: the clipboard's, or those of a drag.
class DataObject {
 public:
  virtual ~DataObject() = default;
  // In the order of the source's preference.
  virtual std::vector<UINT> GetFormats() = 0;
  // Empty when the format is not offered or its data could not be had.
  virtual std::string GetData(UINT format) = 0;
};

// Between opening and closing nobody else changes the clipboard within this program. Fails while it is open already.
bool OpenClipboard(HWND owner);
bool CloseClipboard();
// Makes the opener the owner.
bool EmptyClipboard();
HWND GetClipboardOwner();  // nullptr when another program's data are on it

bool SetClipboardData(UINT format, std::string data);
// For data that take time: render makes them of the other formats, once, when they are first asked for.
bool SetClipboardRenderer(UINT format, std::string (*render)(DataObject& others));
std::string GetClipboardData(UINT format);
std::vector<UINT> GetClipboardFormats();
bool IsClipboardFormatAvailable(UINT format);

// Changes with every change of the content, by whomever.
DWORD GetClipboardSequenceNumber();
// The window gets WM_CLIPBOARDUPDATE after each change.
bool AddClipboardFormatListener(HWND window);

// The paths in CF_HDROP data.
std::vector<std::u16string> GetDroppedFiles(std::string_view data);
