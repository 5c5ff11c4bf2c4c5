// Pictures from files: what a document keeps of them.
#include <algorithm>
#include <cmath>

#include "document/model/Pictures.h"
#include "formats/DocFiles.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/JPEG.h"
#include "foundation/graphics/Metafile.h"
#include "foundation/graphics/PNG.h"
#include "foundation/text/Encoding.h"
#include "platform/PictureImport.h"

namespace {

constexpr int32_t UsualPixelsPerInch = 96, TwipsPerPixel = 1440 / UsualPixelsPerInch;
constexpr int LargestSide = 1 << 16;  // pixels

void SetNaturalSize(TShape& shape, int width, int height) {
  // The limit also keeps the product within 32 bits: 65536 * 15 is 983040. A width of 800 pixels
  // gives 12000 twips.
  shape.Props.NaturalWidth = std::min(width, LargestSide) * TwipsPerPixel;
  shape.Props.NaturalHeight = std::min(height, LargestSide) * TwipsPerPixel;
}

// Stores a picture in one of the kinds that a document keeps: metafile, JPEG or PNG, into which
// others are converted. The size is checked before the graphic is changed, so an unreadable
// picture leaves the shape as it was.
bool SetOwnKind(TShape& shape, std::string_view bytes, TPhotoStand stand) {
  try {
    TCustomMemoryStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
    const std::unique_ptr<TGraphic> picture = LoadPicture(stream);
    auto* photo = dynamic_cast<TJPEGImage*>(picture.get());
    // Before the size is taken, because a quarter turn swaps width and height.
    if (photo && stand == psUpright) photo->TurnUpright();
    const int width = picture->GetWidth(), height = picture->GetHeight();
    if (width <= 0 || height <= 0) return false;
    TDocGraphic& graphic = *shape.Graphic;
    graphic.IsWindowsMetafile = false;
    if (auto* metafile = dynamic_cast<TMetafile*>(picture.get())) {
      TMemoryStream enhanced;
      // Windows metafiles are converted too, which is why the flag above can be false for all.
      metafile->Enhanced = true;
      metafile->SaveToStream(enhanced);
      graphic.Kind = pkMetafile;
      graphic.StoreData(enhanced.Bytes());
    } else if (photo) {
      TMemoryStream file;
      photo->SaveToStream(file);  // as it was, when it wasn't turned
      graphic.Kind = pkJpeg;
      graphic.StoreData(file.Bytes());
    } else if (dynamic_cast<TPNGImage*>(picture.get())) {
      graphic.Kind = pkPng;
      // The bytes are kept as they came, with their density, which SetInsertedPicture reads later.
      graphic.StoreData(bytes);
    } else {
      const std::string png = ToPng(*picture);
      graphic.Kind = pkPng;
      graphic.StoreData(png);
    }
    SetNaturalSize(shape, width, height);
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

bool SetPicture(TShape& shape, std::string_view bytes, TPhotoStand stand) {
  if (SetOwnKind(shape, bytes, stand)) return true;
  const TImportedPicture imported = ImportPicture(bytes);
  if (imported.Png.empty() || !SetOwnKind(shape, imported.Png, stand)) return false;
  // The size that the import tells replaces the one taken from the pixels of its PNG.
  SetNaturalSize(shape, imported.Width, imported.Height);
  return true;
}

bool SetInsertedPicture(TShape& shape, std::string_view bytes) {
  if (bytes.starts_with("BM")) {  // our own reader of bitmaps drops their density
    // A PNG doesn't begin with BM, so this calls itself just once. When the import gives nothing,
    // the bitmap goes the usual way.
    if (const std::string png = ImportPicture(bytes).Png; !png.empty()) return SetInsertedPicture(shape, png);
  }
  if (!SetPicture(shape, bytes)) return false;
  TShapeProps& props = shape.Props;
  props.SetProp(spLockAspectRatio, 1);
  // A photo that was turned has lost its density, and other kinds have kept theirs as they became PNG.
  const bool own = KindOfPicture(bytes) != pkNone;
  const auto density = static_cast<int32_t>(std::lround(PixelsPerInch(own ? bytes : shape.Graphic->ReadData())));
  // 600 pixels are 9000 twips; at 300 to the inch they become 2880, which is two inches.
  // PixelsPerInch gives at least 10, so the divisor is never 0.
  props.NaturalWidth = std::max(1, MulDiv(props.NaturalWidth, UsualPixelsPerInch, density));
  props.NaturalHeight = std::max(1, MulDiv(props.NaturalHeight, UsualPixelsPerInch, density));
  return true;
}

TShape* TDocFiles::CreatePictureShape(std::u16string_view fileName, bool quiet) {
  auto shape = std::make_unique<TShape>(*this);
  // The list takes the shape over only on success; otherwise it is destroyed on return.
  if (SetInsertedPicture(*shape, LoadFileBytes(fileName))) return Shapes.Add(std::move(shape));
  if (!quiet) Host().ShowMessageBox("Impossible d'ouvrir l'image \"" + WideToUtf8(fileName) + "\".", bkError, bbOk);
  return nullptr;
}
