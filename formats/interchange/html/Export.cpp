/*
 * Gets a document ready to be written as a web page. An export works on a copy that is loaded off
 * screen, while the other functions turn formats and graphics into what a browser can use.
 * ResolvedParFormat brings these steps together for a paragraph: it takes a copy of its format,
 * settles indents for drop caps and frames, then the space around it, and last the line spacing,
 * so the paragraph itself stays unchanged. Lengths are in twips, and pixels count as 96 to the
 * inch.
 */
#include "formats/interchange/html/Export.h"

#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "formats/FileFormats.h"
#include "formats/Writing.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/Errors.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/PNG.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/NumberText.h"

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

// Browsers know of no "at least", and count in sizes of letters, while a single line is as high as its font wants.
void ResolveLineSpacing(const TPar& par, TParFormat& format) {
  constexpr int32_t Single = 240;
  const int32_t spacing = format[ppLineSpacing];
  const bool multiple = format[ppLineSpacingMultiple] == 1;
  // Single spacing and exact heights, which are negative, can be written as they are.
  if (multiple ? spacing == Single : spacing < 0) return;
  TFrequencyMemList<int32_t> heights;  // of its lines, in thousandths of the size
  int32_t highest = 0;                 // in twips
  for (const TFormatRun& run : SplitIntoRuns(par, 0, par.Length())) {
    // The first run counts whatever it is, so a paragraph that holds just a picture has a height
    // too.
    if (highest > 0 && !run.Item.IsText()) continue;
    const int32_t height = FontManager->SelectFont(run.Format, WholeSize).Height;
    // Weighted by length, so the font of most of the text decides and not that of a single sign.
    heights.Add(height, std::max(1, run.Item.Length()));
    // The size is in half-points of 10 twips each: at 24, a font that is 1.15 times as high as its
    // size makes lines of 276 twips.
    highest = std::max(highest, MulDiv(height, run.Format[cpSize] * 10, WholeSize));
  }
  if (multiple) {
    // From here on a positive value that isn't a multiple means thousandths of the size and no
    // longer "at least". Spacing of 360, one and a half lines, gives 1150 * 360 / 240 = 1725 with
    // such a font. It is kept above 0, as negative values mean exact heights.
    OverrideParProps(format, {{ppLineSpacing, std::max(1, MulDiv(spacing, *heights.MostFrequent(), Single))},
                              {ppLineSpacingMultiple, 0}});
  } else if (spacing > highest) {
    // No line reaches the least height, so all of them get just that, and it can be written as an
    // exact one. Otherwise the highest line already fills it, and single spacing does.
    format.Set(ppLineSpacing, -spacing);
  } else {
    OverrideParProps(format, {{ppLineSpacing, Single}, {ppLineSpacingMultiple, 1}});
  }
}

}  // namespace

std::unique_ptr<TDoc> LoadExportCopy(std::string_view rtf, int format, bool completed) {
  auto copy = std::make_unique<TDoc>();
  // The flags have to be set before the bytes are loaded, as they steer the loading.
  copy->StateFlags.set(sfOffscreen).set(sfQuietLoad).set(sfEndWithParMark, completed);
  if (!copy->LoadBytes(rtf, format)) throw Exception("Le document ne peut pas être exporté.");
  copy->UpdateFieldIndex();
  // The numbers follow the order of the fields after UpdateFieldIndex, so they are given last.
  for (int i = 0; i < copy->Fields.Count(); i++) copy->Fields[i]->FileNumber = i;
  return copy;
}

std::unique_ptr<TDoc> MakeExportCopy(TDocFiles& doc) {
  std::unique_ptr<TDoc> copy =
      LoadExportCopy(doc.WriteDocument({.ToMemory = false, .Flags = soCopy}), FormatOfCopy(doc));
  // The copy comes from bytes, so it has to be told the name of the file.
  copy->FileName = doc.FileName;
  return copy;
}

int32_t SpaceBeside(TDocModel& doc, int par, TParProp side) {
  constexpr int32_t Automatic = 280;
  const TParFormat& format = doc.Pars[par]->Format;
  const TStory story = doc.GetStory(par);
  const int neighbour = side == ppSpaceBefore ? par - 1 : par + 1;
  const bool beside = neighbour >= doc.GetStoryStart(story) && neighbour <= doc.GetStoryEnd(story);
  // Contextual spacing drops the space between neighbours of the same style, but not at the edge
  // of a story, where there is no neighbour.
  if (beside && format[ppContextualSpacing] == 1 && doc.Pars[neighbour]->Format[ppStyle] == format[ppStyle]) return 0;
  // Automatic space is 14 points, except above the first paragraph of a story, where it is 0.
  return format[side] != AutoSpace ? format[side] : beside || side == ppSpaceAfter ? Automatic : 0;
}

TParFormat ResolvedParFormat(TDocModel& doc, int par) {
  TParFormat format = doc.Pars[par]->Format;
  if (doc.Pars[par]->GetDropCap()) {  // the first line's own indent would part the letter from its word elsewhere
    // A hanging indent moves into the left one: 720 with a first line of -360 becomes 360 and 0. A
    // positive first indent is dropped.
    format.Set(ppLeftIndent, format[ppLeftIndent] + std::min(0, format[ppFirstIndent]));
    format.Set(ppFirstIndent, 0);
  }
  if (StandsInFrame(format)) {
    format.Set(ppLeftIndent, format[ppLeftIndent] - FrameIndent(doc.Pars[par]->Format));
    format.Set(ppRightIndent, 0);
  }
  // This range is empty, so without borders neither end equals par and both spaces are kept. With
  // them, it becomes the group of paragraphs that share a frame.
  int first = par + 1, last = par - 1;
  if (format[ppBorders] > 0) doc.GetBorderGroupRange(par, first, last);
  format.Set(ppSpaceBefore, par == first ? 0 : SpaceBeside(doc, par, ppSpaceBefore));  // the frame has those round it
  format.Set(ppSpaceAfter, par == last ? 0 : SpaceBeside(doc, par, ppSpaceAfter));
  ResolveLineSpacing(*doc.Pars[par], format);
  return format;
}

// Gives 1 for the highest outline level and 0 for what is no heading. Notes and the ends of table
// rows aren't headings, whatever their format says.
int HeadingLevel(TDocModel& doc, int par) {
  const int level = doc.Pars[par]->Format[ppOutlineLevel];
  return level >= 0 && level < BodyText && !doc.IsNotePar(par) && !doc.IsRowEnd(par) ? level + 1 : 0;
}

TPictureData WebPictureOf(TShape& shape) {
  TDocGraphic& graphic = *shape.Graphic;
  TPictureData picture{graphic.Kind == pkMetafile ? graphic.GetPngData() : graphic.ReadData(), u".png"};
  // Judged by the bytes and not by the kind that the graphic states.
  const TPictureKind kind = KindOfPicture(picture.Bytes);
  if (kind == pkJpeg) picture.Extension = u".jpg";
  if (kind == pkNone) {  // files of other programs hold other kinds under these names
    const std::unique_ptr<TBitmap> bitmap = graphic.GetBitmap();
    // An unknown kind is drawn and saved anew. If it can't be drawn, the bytes stay empty, which
    // the caller has to expect.
    picture.Bytes = bitmap ? PngOf(*bitmap) : "";
  }
  // The bytes have been taken by now, so the graphic can give up its memory.
  if (PicturesMemoryExceeded()) graphic.Unload();
  return picture;
}

SIZE ShownPixels(const TShape& shape) {
  const RECT& rect = shape.Props.RelRect;
  // A floating shape with a set position is as large as its rectangle; others are asked for their
  // size. 720 twips give 48 pixels.
  const bool placed = !shape.IsInline() && rect.left != Unset;
  const SIZE size = placed ? SIZE{rect.right - rect.left, rect.bottom - rect.top} : shape.GetSize();
  return {MulDiv(96, size.cx, 1440), MulDiv(96, size.cy, 1440)};
}

// The letter's black on white says how much of each pixel it covers with its own colour.
std::string DrawSymbol(const TCharFormat& format, char16_t code) {
  TPNGImage picture;
  picture.SetPixelFormat24();
  // From half-points to pixels: 24 is 12 points and so 16 pixels.
  TSharedFont& font = FontManager->SelectFont(format, MulDiv(std::max(1, format[cpSize] / 2), 96, 72));
  picture.SetSize(std::max(1, font.GetCharWidth(code)), std::max<int>(1, font.Metrics.tmHeight));
  const HDC dc = picture.GetCanvas().GetHandle();
  const HGDIOBJ before = SelectObject(dc, font.Handle);
  SetTextColor(dc, Black);
  TextOutW(dc, 0, 0, &code, 1);
  SelectObject(dc, before);
  // Negative colours, which name no colour of their own, are drawn as black.
  const auto color = static_cast<COLORREF>(std::max(0, format[cpColor]));
  std::vector<uint8_t> alpha;
  for (uint8_t* row : picture.GetScanLineList()) {
    for (int x = 0; x < picture.GetWidth(); x++, row += 3) {
      // Black gives 255 and white 0. The mean of the three channels evens out the coloured edges
      // that smoothed text can have.
      const int share = 255 - (row[0] + row[1] + row[2]) / 3;
      // Rows of 24-bit bitmaps hold blue first.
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
