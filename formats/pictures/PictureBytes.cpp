#include "formats/pictures/PictureBytes.h"

#include "foundation/graphics/PNG.h"
#include "foundation/streams/Streams.h"

TPictureKind KindOfPicture(std::string_view bytes) {
  return bytes.starts_with("\x89PNG") ? pkPng : bytes.starts_with("\xFF\xD8") ? pkJpeg : pkNone;
}

std::string ToPng(const TGraphic& graphic) {
  TPNGImage png;
  png.Assign(&graphic);
  TMemoryStream stream;
  png.SaveToStream(stream);
  return std::string(stream.Bytes());
}

std::string DibToPng(std::string_view bytes) {
  try {
    TCustomMemoryStream dib(bytes.data(), std::ssize(bytes));
    TPNGImage picture;
    picture.ReadDIB(dib, dib.Size());
    TMemoryStream png;
    picture.SaveToStream(png);
    return std::string(png.Bytes());
  } catch (const std::exception&) {
    return std::string(bytes);
  }
}
