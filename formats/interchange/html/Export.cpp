#include "formats/interchange/html/Export.h"

#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "formats/FileFormats.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/Errors.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/PNG.h"
#include "foundation/managers/Fonts.h"

namespace html {
namespace {

std::string PngOf(const TBitmap& bitmap) {
  TPNGImage picture;
  picture.Assign(&bitmap);
  CompactBitmapColors(picture);
  TMemoryStream file;
  picture.SaveToStream(file);
  return std::string(file.Bytes());
}

}  // namespace

std::unique_ptr<TDoc> LoadExportCopy(std::string_view rtf, int format, bool completed) {
  auto copy = std::make_unique<TDoc>();
  copy->StateFlags.set(sfOffscreen).set(sfQuietLoad).set(sfEndWithParMark, completed);
  if (!copy->LoadBytes(rtf, format)) throw Exception("Le document ne peut pas être exporté.");
  copy->UpdateFieldIndex();
  for (int i = 0; i < copy->Fields.Count(); i++) copy->Fields[i]->FileNumber = i;
  return copy;
}

std::unique_ptr<TDoc> MakeExportCopy(TDocFiles& doc) {
  std::unique_ptr<TDoc> copy =
      LoadExportCopy(doc.WriteDocument({.ToMemory = false, .Flags = soCopy}), FormatOfCopy(doc));
  copy->FileName = doc.FileName;
  return copy;
}

TParFormat ResolvedParFormat(TDocModel& doc, int par) {
  constexpr int32_t Automatic = 280;
  TParFormat format = doc.Pars[par]->Format;
  if (doc.Pars[par]->GetDropCap()) {  // the first line's own indent would part the letter from its word elsewhere
    format.Set(ppLeftIndent, format[ppLeftIndent] + std::min(0, format[ppFirstIndent]));
    format.Set(ppFirstIndent, 0);
  }
  if (StandsInFrame(format)) {
    format.Set(ppLeftIndent, format[ppLeftIndent] - FrameIndent(doc.Pars[par]->Format));
    format.Set(ppRightIndent, 0);
  }
  const TStory story = doc.GetStory(par);
  for (const auto& [prop, neighbour] : {std::pair{ppSpaceBefore, par - 1}, std::pair{ppSpaceAfter, par + 1}}) {
    const bool beside = neighbour >= doc.GetStoryStart(story) && neighbour <= doc.GetStoryEnd(story);
    if (format[prop] == AutoSpace) format.Set(prop, beside || prop == ppSpaceAfter ? Automatic : 0);
    if (beside && format[ppContextualSpacing] == 1 && doc.Pars[neighbour]->Format[ppStyle] == format[ppStyle]) {
      format.Set(prop, 0);
    }
  }
  return format;
}

TPictureData WebPictureOf(TShape& shape) {
  TDocGraphic& graphic = *shape.Graphic;
  TPictureData picture{graphic.Kind == pkMetafile ? graphic.GetPngData() : graphic.ReadData(), u".png"};
  const TPictureKind kind = KindOfPicture(picture.Bytes);
  if (kind == pkJpeg) picture.Extension = u".jpg";
  if (kind == pkNone) {  // files of other programs hold other kinds under these names
    const std::unique_ptr<TBitmap> bitmap = graphic.GetBitmap();
    picture.Bytes = bitmap ? PngOf(*bitmap) : "";
  }
  if (PicturesMemoryExceeded()) graphic.Unload();
  return picture;
}

SIZE ShownPixels(const TShape& shape) {
  const RECT& rect = shape.Props.RelRect;
  const bool placed = !shape.IsInline() && rect.left != Unset;
  const SIZE size = placed ? SIZE{rect.right - rect.left, rect.bottom - rect.top} : shape.GetSize();
  return {MulDiv(96, size.cx, 1440), MulDiv(96, size.cy, 1440)};
}

// The letter's black on white says how much of each pixel it covers with its own colour.
std::string DrawSymbol(const TCharFormat& format, char16_t code) {
  TPNGImage picture;
  picture.SetPixelFormat24();
  TSharedFont& font = FontManager->SelectFont(format, MulDiv(std::max(1, format[cpSize] / 2), 96, 72));
  picture.SetSize(std::max(1, font.GetCharWidth(code)), std::max<int>(1, font.Metrics.tmHeight));
  const HDC dc = picture.GetCanvas().GetHandle();
  const HGDIOBJ before = SelectObject(dc, font.Handle);
  SetTextColor(dc, Black);
  TextOutW(dc, 0, 0, &code, 1);
  SelectObject(dc, before);
  const auto color = static_cast<COLORREF>(std::max(0, format[cpColor]));
  std::vector<uint8_t> alpha;
  for (uint8_t* row : picture.GetScanLineList()) {
    for (int x = 0; x < picture.GetWidth(); x++, row += 3) {
      const int share = 255 - (row[0] + row[1] + row[2]) / 3;
      const BYTE channels[] = {GetBValue(color), GetGValue(color), GetRValue(color)};
      for (int c = 0; c < 3; c++) row[c] = static_cast<uint8_t>(255 - (255 - channels[c]) * share / 255);
      alpha.push_back(static_cast<uint8_t>(share));
    }
  }
  picture.SetAlpha(std::move(alpha));
  TMemoryStream file;
  picture.SaveToStream(file);
  return std::string(file.Bytes());
}

}  // namespace html
