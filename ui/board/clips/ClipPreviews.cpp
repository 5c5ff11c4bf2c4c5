/*
 * Turns clips into small bitmaps for the board. GetThumbnail keeps one entry per path and draws
 * again only when the TClipFile it is given differs from the stored one; RenderClip keeps nothing
 * and draws at each call. Both load documents through a TDocPreviewer, while picture files are
 * scaled from the picture itself. GetHint reads the size that GetThumbnail stored, so it has
 * something to tell only after that call.
 */
#include "ui/board/clips/ClipPreviews.h"

#include "foundation/files/Files.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/docwindow/DocPreviewer.h"
#include "ui/framework/viewers/PreviewView.h"

namespace {

constexpr int SymbolPoints = 18, Border = 6;

COLORREF GetPaper() { return ColorManager->ActivePalette()[crPaper]; }

std::shared_ptr<TBitmap> DrawFirstCharacter(const std::u16string& path) {
  TDocPreviewer previewer;
  // Besides a failed load, a first paragraph shorter than two units gives null.
  if (!previewer.Load(path) || previewer.Doc->GetParLength(0) < 2) return nullptr;
  TDoc& doc = *previewer.Doc;
  // A high surrogate needs its second half, or half a character would be drawn: 0xD83D & 0xFC00 is
  // 0xD800, so two units are taken, while a plain letter takes one.
  const int32_t units = (doc.Pars[0]->GetChar(0) & 0xFC00) == 0xD800 ? 2 : 1;
  const std::u16string text = doc.GetText(MakeParFragment(0, 0, units), stPlain | stNoBreakSpace | stHyphens);
  const TCharFormat format = doc.Pars[0]->GetPlainFormat(0);
  const int size = LookPixels(TInlinePreviewCache::ThumbnailSize);
  auto bitmap = std::make_shared<TBitmap>(size, size, pf24bit);
  TCanvas& canvas = bitmap->GetCanvas();
  const RECT whole{0, 0, size, size};
  canvas.FillRectWithColor(Look().Field, whole);
  // When no face is found for the handle, the canvas keeps the font name it has.
  if (const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(format[cpFont])))
    canvas.Font.SetNameW(face->Name);
  canvas.Font.SetSize(SymbolPoints);
  // Only values above zero switch a style on, so zero and negative ones both count as off.
  canvas.Font.SetStyle((format[cpBold] > 0 ? fsBold : 0) | (format[cpItalic] > 0 ? fsItalic : 0) |
                       (format[cpUnderline] > 0 ? fsUnderline : 0));
  // A colour set in the document is adapted to the field behind it; the automatic one takes the
  // text colour of the look.
  canvas.Font.SetColor(format[cpColor] == AutoColor
                           ? Look().Text
                           : AdaptColorToBackground(static_cast<COLORREF>(format[cpColor]), Look().Field));
  canvas.Brush.SetStyle(bsClear);
  canvas.TextOutW((size - canvas.TextWidthW(text)) / 2, canvas.TextTopInRect(whole), text);
  return bitmap;
}

// What is not of the paper's colour, with a little of the paper round it.
std::shared_ptr<TBitmap> TrimBitmapMargins(TBitmap& page) {
  // The top left pixel stands for the paper, so it must not be part of the ink.
  std::vector<uint32_t> row(static_cast<size_t>(page.GetWidth()));
  page.GetRow(0, row.data());
  const auto isInk = [paper = row[0]](uint32_t pixel) { return pixel != paper; };
  RECT ink{};
  for (int y = 0; y < page.GetHeight(); y++) {
    page.GetRow(y, row.data());
    // With ink in columns 10 to 19 the line runs from 10 to 20, as the right edge is exclusive. A
    // blank row of a page 100 wide gives left 100 and right 0, which is an empty rectangle.
    const RECT line{static_cast<int>(std::find_if(row.begin(), row.end(), isInk) - row.begin()), y,
                    static_cast<int>(row.rend() - std::find_if(row.rbegin(), row.rend(), isInk)), y + 1};
    // UnionRect ignores empty rectangles, so blank rows add nothing. If the whole page is blank,
    // ink stays empty and only the border is left of the result.
    UnionRect(&ink, &ink, &line);
  }
  const int border = LookPixels(Border), width = ink.right - ink.left, height = ink.bottom - ink.top;
  auto trimmed = std::make_shared<TBitmap>(width + 2 * border, height + 2 * border, pf24bit);
  trimmed->GetCanvas().FillRectWithColor(GetPaper(), {0, 0, trimmed->GetWidth(), trimmed->GetHeight()});
  trimmed->GetCanvas().CopyRect({border, border, border + width, border + height}, page.GetCanvas(), ink);
  return trimmed;
}

}  // namespace

std::shared_ptr<TBitmap> TInlinePreviewCache::GetThumbnail(const TClipLibFolder& folder, const TClipFile& file) {
  const std::u16string path = folder.Path + file.Name;
  TEntry& entry = entries_[path];
  if (entry.File == file) return entry.Thumbnail;
  // This also clears the old size and thumbnail. Since the file is stored before drawing, a clip
  // that can't be read stays null and isn't tried again until its TClipFile changes.
  entry = {file};
  if (!IsPictureFile(path)) return entry.Thumbnail = DrawFirstCharacter(path);
  if (const std::shared_ptr<TGraphic> picture = LoadPreviewPicture(path)) {
    const int room = LookPixels(IsInClipFolder(path, SymbolsFolder) ? SymbolPictureSize : ThumbnailSize);
    entry.PictureSize = {picture->GetWidth(), picture->GetHeight()};
    entry.Thumbnail = ScaledCopy(*picture, FitSize(entry.PictureSize, {room, room}), RGB(255, 255, 255));
  }
  return entry.Thumbnail;
}

std::string TInlinePreviewCache::GetHint(const std::u16string& path) const {
  const auto entry = entries_.find(path);
  // A width of zero marks a document, or a picture that couldn't be loaded; neither has a hint.
  if (entry == entries_.end() || !entry->second.PictureSize.cx) return {};
  const SIZE size = entry->second.PictureSize;
  return WideToUtf8(ExtractFileName(path)) + "\rTaille : " + std::to_string(size.cx) + "x" + std::to_string(size.cy) +
         " pixels";
}

std::shared_ptr<TBitmap> RenderClip(const std::u16string& path, int width) {
  TDocPreviewer previewer;
  if (!previewer.Load(path)) return nullptr;
  // For a width of 300 the page starts as 300 by 600. For 0 it starts as 1 by 1, and the false
  // flag leaves the size to RenderFirstPage.
  TBitmap page(std::max(1, width), std::max(1, 2 * width), pf24bit);
  previewer.RenderFirstPage(page, width > 0);
  return TrimBitmapMargins(page);
}
