/*
 * Picks the class for a picture from the first bytes of its data, lets a new object of that class
 * read the stream, and keeps the result in a holder that owns it. SetGraphic is the one place
 * where the holder's picture is replaced; it also ties the picture's OnChange to the holder's own.
 * Loading therefore reaches the holder only after the new picture has been read.
 */
#include "foundation/graphics/Picture.h"

#include "foundation/core/Errors.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/GIF.h"
#include "foundation/graphics/JPEG.h"
#include "foundation/graphics/Metafile.h"
#include "foundation/graphics/PNG.h"
#include "platform/PictureImport.h"

void TGraphic::SetTransparent(bool value) {
  if (value == transparent_) return;
  transparent_ = value;
  Changed();
}

void TGraphic::LoadFromFile(std::u16string_view name) {
  TFileStream stream(name, OpenForRead | ShareDenyWrite);
  if (!stream.IsOpen()) throw EAbort();
  LoadFromStream(stream);
}

void TGraphic::SaveToFile(std::u16string_view name) {
  TReplaceFileStream stream(name);
  SaveToStream(stream);
  stream.Commit();
}

std::unique_ptr<TGraphic> LoadPicture(TStream& stream) {
  struct TKind {
    std::string_view Signature;
    std::unique_ptr<TGraphic> (*Create)();
  };
  static constexpr TKind kinds[] = {
      {"\x89PNG", []() -> std::unique_ptr<TGraphic> { return std::make_unique<TPNGImage>(); }},
      {"\xFF\xD8", []() -> std::unique_ptr<TGraphic> { return std::make_unique<TJPEGImage>(); }},
      {"GIF8", []() -> std::unique_ptr<TGraphic> { return std::make_unique<TGIFImage>(); }},
      {"BM", []() -> std::unique_ptr<TGraphic> { return std::make_unique<TBitmap>(); }},
      {"", []() -> std::unique_ptr<TGraphic> { return std::make_unique<TMetafile>(); }},
  };
  char start[4] = {};
  const int64_t position = stream.GetPosition();
  stream.Read(start, sizeof start);
  // The probe is undone because the chosen class reads its data from the signature on. With fewer
  // than four bytes in the stream, the rest of start stays zero and is compared as such.
  stream.SetPosition(position);
  for (const TKind& kind : kinds) {
    if (!std::string_view(start, sizeof start).starts_with(kind.Signature)) continue;
    std::unique_ptr<TGraphic> graphic = kind.Create();
    graphic->LoadFromStream(stream);
    if (graphic->IsEmpty()) break;
    return graphic;
  }
  throw EAbort();
}

void TPicture::LoadFromFile(std::u16string_view name) {
  const std::string bytes = LoadFileBytes(name);
  const auto load = [&](std::string_view picture) {
    TCustomMemoryStream stream(picture.data(), static_cast<int64_t>(picture.size()));
    SetGraphic(LoadPicture(stream));
  };
  try {
    load(bytes);
  } catch (const EAbort&) {
    // Only EAbort leads to the import; other exceptions go on to the caller. If the import or the
    // second load raises too, SetGraphic has not run.
    load(ImportPicture(bytes).Png);
  }
}

void TPicture::SetGraphic(std::unique_ptr<TGraphic> graphic) {
  graphic_ = std::move(graphic);
  // This replaces a handler the graphic had before.
  if (graphic_) graphic_->OnChange = [this] { Changed(); };
  Changed();
}

// The copy is finished before the old picture is released, so the holder's own graphic may be
// passed. Null empties the holder.
void TPicture::SetGraphic(const TGraphic* graphic) {
  std::unique_ptr<TGraphic> copy;
  if (graphic) {
    copy = graphic->NewInstance();
    copy->Assign(graphic);
  }
  SetGraphic(std::move(copy));
}

TBitmap& TPicture::GetBitmap() {
  // Descendants such as TPNGImage pass the cast and stay. The returned reference lasts until the
  // next SetGraphic.
  if (!dynamic_cast<TBitmap*>(graphic_.get())) SetGraphic(std::make_unique<TBitmap>());
  return static_cast<TBitmap&>(*graphic_);
}

void TPicture::Assign(const TPersistent* source) {
  if (auto* picture = dynamic_cast<const TPicture*>(source)) {
    SetGraphic(picture->GetGraphic());
  } else if (auto* graphic = dynamic_cast<const TGraphic*>(source); graphic || !source) {
    SetGraphic(graphic);
  } else {
    TPersistent::Assign(source);
  }
}

void TPicture::AssignTo(TPersistent& destination) const {
  if (graphic_) destination.Assign(graphic_.get());
}
