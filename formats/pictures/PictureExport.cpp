/*
 * Turns a shape's picture into the bytes of a chosen file type and saves them. PictureFileBytes
 * takes the shortest way that serves: stored bytes as they are, a metafile recorded or converted,
 * or else pixels handed to an encoder. SavePicture writes the result and reports a failure to the
 * user, so callers of PictureFileBytes alone have to deal with its exceptions.
 */
#include "formats/pictures/PictureExport.h"

#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/Shapes.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/GIF.h"
#include "foundation/graphics/JPEG.h"
#include "foundation/graphics/Metafile.h"
#include "foundation/graphics/PNG.h"
#include "foundation/text/Encoding.h"

namespace {

std::string BytesOf(TGraphic& graphic) {
  TMemoryStream stream;
  graphic.SaveToStream(stream);
  return std::string(stream.Bytes());
}

template <class TImage>
std::string BytesAs(const TBitmap& bitmap) {
  TImage image;
  image.Assign(&bitmap);
  return BytesOf(image);
}

// A metafile has no pixels of its own: it gets those that it takes in the document.
std::unique_ptr<TBitmap> ToBitmap(TShape& shape) {
  if (shape.Graphic->Kind != pkMetafile) return shape.Graphic->GetBitmap();
  // 15 twips a pixel are 96 pixels to the inch: a width of 2880 twips gives 192 pixels. At least
  // one pixel is kept, for a shape without extent.
  constexpr int twipsPerPixel = 15, largest = 8192;
  const SIZE size = shape.GetSize();
  const RECT rect = {0, 0, std::clamp<int>(size.cx / twipsPerPixel, 1, largest),
                     std::clamp<int>(size.cy / twipsPerPixel, 1, largest)};
  auto bitmap = std::make_unique<TBitmap>();
  bitmap->SetSize(rect.right, rect.bottom);
  // White shows wherever the metafile draws nothing.
  bitmap->GetCanvas().Brush.SetColor(RGB(255, 255, 255));
  bitmap->GetCanvas().FillRect(rect);
  shape.Graphic->Load()->Draw(bitmap->GetCanvas(), rect);
  return bitmap;
}

std::string AsMetafile(TDocGraphic& graphic, bool enhanced) {
  TMetafile metafile;
  if (graphic.Kind == pkMetafile) {
    metafile.Assign(graphic.Load());
  } else {
    const std::unique_ptr<TBitmap> bitmap = graphic.GetBitmap();
    metafile.SetPixelSize(bitmap->GetWidth(), bitmap->GetHeight());
    // The canvas records the drawing and is destroyed with this block, before the metafile is
    // saved.
    TMetafileCanvas canvas(metafile);
    bitmap->Draw(canvas, {0, 0, bitmap->GetWidth(), bitmap->GetHeight()});
  }
  metafile.Enhanced = enhanced;
  return BytesOf(metafile);
}

bool IsStoredAs(const TDocGraphic& graphic, TPictureFileType type) {
  // PNG and JPEG are told by the stored bytes, not by Kind. A BMP, GIF or WMF is never taken as
  // stored, so those are converted.
  return type == pfPng    ? KindOfPicture(graphic.ReadData()) == pkPng
         : type == pfJpeg ? KindOfPicture(graphic.ReadData()) == pkJpeg
                          : type == pfEmf && graphic.Kind == pkMetafile && !graphic.IsWindowsMetafile;
}

}  // namespace

TPictureFileType OwnFileType(const TDocGraphic& picture) {
  for (const TPictureFileType type : {pfPng, pfJpeg, pfEmf}) {
    if (IsStoredAs(picture, type)) return type;
  }
  return picture.Kind == pkMetafile ? pfWmf : pfPng;
}

std::string PictureFileBytes(TShape& shape, TPictureFileType type) {
  TDocGraphic& graphic = *shape.Graphic;
  // Loading first makes an unreadable picture end here, before anything uses it.
  if (!graphic.Load()) throw EAbort();
  if (IsStoredAs(graphic, type)) return graphic.ReadData();
  if (type == pfEmf || type == pfWmf) return AsMetafile(graphic, type == pfEmf);
  const std::unique_ptr<TBitmap> bitmap = ToBitmap(shape);
  return type == pfJpeg  ? BytesAs<TJPEGImage>(*bitmap)
         : type == pfGif ? BytesAs<TGIFImage>(*bitmap)
         : type == pfPng ? BytesAs<TPNGImage>(*bitmap)
                         : BytesAs<TBitmap>(*bitmap);
}

bool SavePicture(TShape& shape, std::u16string_view fileName, TPictureFileType type) {
  const char* failure = "Impossible de convertir l'image pour le fichier ";
  try {
    const std::string bytes = PictureFileBytes(shape, type);
    if (PicturesMemoryExceeded()) shape.Graphic->Unload();
    // The text changes with the step, so that the message names the one that failed.
    failure = "Impossible de créer le fichier ";
    SaveFileBytes(fileName, bytes);
  } catch (const std::exception&) {
    Host().ShowMessageBox(failure + Quoted(fileName) + ".", bkError, bbOk);
    return false;
  }
  NoteFileSaved(fileName);
  return true;
}
