// The gallery of tables: the documents in the folder "Tableaux" of the user's clips, each shown by its first rows.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipLibrary.h"
#include "commands/tables/NewTables.h"
#include "commands/toolbars/Galleries.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Colors.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/docwindow/DocPreviewer.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int PreviewWidth = 250, PreviewHeight = 100, PreviewMargin = 6, FadeHeight = 40;  // at 96 pixels per inch

COLORREF GetPaper() { return ColorManager->ActivePalette()[crPaper]; }

// The lowest rows of a long table fade into the paper.
void FadeOut(TBitmap& bitmap) {
  const int rows = LookPixels(FadeHeight);
  // Blue, green, red is the byte order of a 24-bit scan line, so i % 3 picks the matching part of
  // the paper colour.
  const uint8_t paper[] = {GetBValue(GetPaper()), GetGValue(GetPaper()), GetRValue(GetPaper())};
  // Row 0 is the lowest and becomes pure paper; higher rows keep row / rows of their difference
  // from it. With 40 rows, paper 255 and a byte of 55, row 10 gives 255 - 200 * 10 / 40 = 205. The
  // bitmap must be at least this many rows high.
  for (int row = 0; row < rows; row++) {
    uint8_t* bytes = bitmap.GetScanLine(bitmap.GetHeight() - 1 - row);
    for (int i = 0; i < 3 * bitmap.GetWidth(); i++)
      bytes[i] = static_cast<uint8_t>(paper[i % 3] + (bytes[i] - paper[i % 3]) * row / rows);
  }
}

// Blank for a file that can't be read.
std::shared_ptr<TBitmap> RenderPreview(const std::u16string& file) {
  auto bitmap = std::make_shared<TBitmap>(LookPixels(PreviewWidth), LookPixels(PreviewHeight), pf24bit);
  TCanvas& canvas = bitmap->GetCanvas();
  canvas.FillRectWithColor(GetPaper(), {0, 0, bitmap->GetWidth(), bitmap->GetHeight()});
  TDocPreviewer previewer;
  // The bitmap is already filled with paper, so this early return gives a blank picture and not a
  // null pointer.
  if (!previewer.Load(file)) return bitmap;
  TDoc& doc = *previewer.Doc;
  doc.ShowsGridlines = true;
  const TPageSetup& page = doc.Sections[0]->PageSetup;
  const int margin = LookPixels(PreviewMargin);
  // The text width is made to fill the bitmap less one and a half margins at either side. At 96
  // pixels per inch that is 250 - 18 = 232, so text measured as 464 pixels gets zoom 50. The lower
  // limit of 1 keeps the divisor from being zero.
  doc.SetZoom(MulDiv(100, bitmap->GetWidth() - 3 * margin, std::max(1, doc.TwipsToPixelsX(page.TextWidth()))));
  // These conversions must follow SetZoom, as they depend on the zoom. The page is shifted so that
  // its text, not its paper edge, starts at the margin: at (9, 6) for a margin of 6.
  doc.PaintPage(0, canvas.GetHandle(), margin * 3 / 2 - doc.TwipsToPixelsX(page.Left),
                margin - doc.TwipsToPixelsY(page.Top));
  FadeOut(*bitmap);
  return bitmap;
}

// Kept for as long as the file, the colours and the scale stay the same.
std::shared_ptr<TBitmap> GetPreview(const std::u16string& file) {
  using TState = std::tuple<TDateTime, COLORREF, int>;
  // Entries stay until the program ends, one for each path asked for, even if the file has gone
  // since.
  static std::map<std::u16string, std::pair<TState, std::shared_ptr<TBitmap>>> previews;
  auto& [state, bitmap] = previews[file];
  const TState now{GetFileModifiedTime(file), GetPaper(), Look().PixelsPerInch};
  // The new state is stored before rendering, so a file that can't be read keeps its blank picture
  // and is not tried again until its state changes. A menu that still holds the old bitmap keeps
  // it alive through its own shared pointer.
  if (std::exchange(state, now) != now) bitmap = RenderPreview(file);
  return bitmap;
}

// It takes the font of the text round it. Selected text becomes a table of that kind.
void InsertGalleryTable(const std::u16string& file) {
  TDoc* doc = GetCommandTargetDoc();
  if (doc && doc->HasSelection())
    ConvertToTable(*doc, file);
  else if (doc)
    PlaceInsert(*doc, file);
  Host().RequestUIUpdate();
}

std::vector<std::u16string> ListTables() {
  std::vector<std::u16string> files;
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    std::ranges::move(ListFiles(GetTableClipsFolder(), u"*" + std::u16string(DocFormats[format].Extension())),
                      std::back_inserter(files));
  }
  return files;
}

}  // namespace

void AddTableGallery(TMenuItem& items, const TDropDownCall& call) {
  const SIZE size{LookPixels(PreviewWidth), LookPixels(PreviewHeight)};
  const int rows = CountGalleryRows(GetGalleryEntryHeight(size.cy, true), call.Button);
  const RECT area = GetWorkArea();
  // At 96 pixels per inch an entry takes 250 + 12 pixels, so a work area 1920 wide has 7 columns.
  const int columns = std::max<int>(1, (area.right - area.left) / (size.cx + LookPixels(2 * PreviewMargin)));
  std::vector<std::u16string> files = ListTables();
  // Without tables nothing is added, not even the entry for the library.
  if (files.empty()) return;
  // With 3 rows and 7 columns, 20 tables fit beside the library entry. One table is kept even
  // where there is room for a single entry.
  const auto room = static_cast<size_t>(std::max(1, rows * columns - 1));  // the last place leads to the library
  const bool more = files.size() > room;
  // Sorting comes before the cut, so the tables left out are the last by name, whatever their
  // format.
  std::ranges::sort(files);
  if (more) files.resize(room);
  for (const std::u16string& file : files) {
    // The preview is fetched while the menu is built, and the entry shares ownership of it;
    // painting just copies pixels.
    const auto paint = [preview = GetPreview(file)](TCanvas& canvas, const RECT& picture) {
      canvas.Draw(picture.left, picture.top, preview.get());
    };
    AddGalleryEntry(
        items, {size, paint, ChangeFileExt(ExtractFileName(file), u""), false, [file] { InsertGalleryTable(file); }});
  }
  const auto paintLibrary = [](TCanvas& canvas, RECT picture) {
    const int side = LookPixels(48);
    // The amounts are negative, so the rectangle shrinks round its centre: a picture of 250 by 100
    // loses 101 pixels at the left and right and 26 at the top and bottom, which leaves a square
    // of 48.
    InflateRect(&picture, (side - (picture.right - picture.left)) / 2, (side - (picture.bottom - picture.top)) / 2);
    DrawCommandImage(canvas, picture, cmInsertTable, true);
  };
  AddGalleryEntry(items, {size, paintLibrary, more ? u"Plus..." : u"Modifier la tableauthèque...", false,
                          [] { ExecuteCommand(cmTableLibrary); }});
  ArrangeMenuColumns(items, rows);
}
